using System.Diagnostics;
using System.Globalization;
using System.Text.RegularExpressions;
using Korvel.Autogen;
using Korvel.Data.Tests;
using Korvel.MetaData;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

public class SaveTests
{
    sealed class Section : IPersistent
    {
        public string Text = "";
        public bool Fails;

        public void Load(DataGame data) => Text = Fails ? throw new FormatException("on purpose") : data.ext_id;

        public void Save(DataGame data) => data.ext_id = Text;
    }

    readonly ModelHost _host = new();
    readonly string _file = Path.Combine(Directory.CreateTempSubdirectory("save").FullName, "game.dat");

    GameData New(params IPersistent[] sections)
    {
        var data = new GameData("1", _file);
        data.RegisterPersistentStructures(sections);
        return data;
    }

    [Fact]
    public void Sections_are_saved_and_loaded_and_each_ban_on_saving_has_to_be_lifted()
    {
        var section = new Section();
        var data = New(section);
        Assert.Equal((LoadOrCreateStatus.NEW, PersistCode.NO_FILE), (data.TryLoadOrCreateNew() is var made ? made.Status : 0, made.PersistError.Code));
        section.Text = "first";
        data.ForbidSaves();
        data.ForbidSaves();
        data.AllowSaves();
        Assert.True(data.SaveLocal().IsOk && !File.Exists(_file));
        data.AllowSaves();
        data.AllowSaves();
        Assert.True(data.SaveLocal().IsOk && File.Exists(_file));
        Assert.Equal("first", GameData.GetLastSuccessfulSaveExtId());

        var again = new Section();
        Assert.Equal(LoadOrCreateStatus.LOAD, New(again).TryLoadOrCreateNew().Status);
        Assert.Equal("first", again.Text);

        data.ResetProgress(preserveIdentity: false);
        section.Text = "late";
        Assert.True(data.SaveLocal().IsOk);
        New(again).TryLoadOrCreateNew();
        Assert.Equal("", again.Text);
    }

    [Fact]
    public void A_file_that_cannot_be_read_is_kept_under_another_name()
    {
        File.WriteAllText(_file, "no game");
        File.WriteAllText(_file + ".unread1", "an older one");
        var section = new Section();
        var data = New(section);
        Assert.Equal(LoadOrCreateStatus.NEW, data.TryLoadOrCreateNew().Status);
        Assert.Equal("no game", File.ReadAllText(_file));
        section.Text = "new";
        Assert.True(data.SaveLocal().IsOk);
        Assert.Equal("no game", File.ReadAllText(_file + ".unread2"));
        Assert.Equal("an older one", File.ReadAllText(_file + ".unread1"));
        Assert.True(data.SaveLocal().IsOk);
        Assert.Equal(4, Directory.GetFiles(Path.GetDirectoryName(_file)!).Length);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_folder_or_a_pipe_in_the_place_of_a_file_is_renamed_to_make_room(bool isPipe)
    {
        if (isPipe && OperatingSystem.IsWindows())
            return;
        string[] places = [_file, _file + ".copy", Path.Combine(Storage.Current.DataFolder, "installation"), Path.Combine(Storage.Current.Root, "preferences.json")];
        Storage.Current = new Storage(Storage.Current.Root);
        string unfinished = _file + ".new";
        foreach (string place in places.Append(unfinished))
        {
            File.Delete(place);
            if (isPipe)
                Process.Start("mkfifo", [place]).WaitForExit();
            else
                Directory.CreateDirectory(Path.Combine(place, "full"));
        }
        var section = new Section { Text = "won" };
        var data = New(section);
        data.TryLoadOrCreateNew();
        section.Text = "won";
        Assert.True(data.SaveLocal().IsOk);
        Assert.All(places, place => Assert.True(new FileInfo(place).Length > 0 && Path.Exists(place + (isPipe ? ".unread1" : ".unread1/full"))));
        Assert.False(Path.Exists(unfinished));
        New(section = new()).TryLoadOrCreateNew();
        Assert.Equal("won", section.Text);
    }

    [Fact]
    public void The_copy_replaces_a_missing_file()
    {
        var section = new Section();
        var data = New(section);
        data.TryLoadOrCreateNew();
        section.Text = "won";
        Assert.True(data.SaveLocal().IsOk);
        foreach (bool isLink in new[] { false, !OperatingSystem.IsWindows() })
        {
            File.Delete(_file);
            if (isLink)
                File.CreateSymbolicLink(_file, "/nowhere/at/all");
            Assert.Equal(LoadOrCreateStatus.LOAD, (data = New(section = new())).TryLoadOrCreateNew().Status);
            Assert.Equal("won", section.Text);
            Assert.True(data.SaveLocal().IsOk && File.Exists(_file) && !File.Exists(_file + ".copy.unread1"));
        }

        File.Delete(_file);
        File.WriteAllText(_file + ".copy", "no game");
        Assert.Equal(LoadOrCreateStatus.NEW, (data = New(section)).TryLoadOrCreateNew().Status);
        Assert.True(data.SaveLocal().IsOk);
        Assert.Equal("no game", File.ReadAllText(_file + ".copy.unread1"));
    }

    /// <summary>The game must not create a missing folder again, because its disk may be unplugged.</summary>
    [Fact]
    public void Saving_fails_while_the_folder_is_missing_or_another_game_uses_it()
    {
        if (OperatingSystem.IsWindows())            // Windows cannot move a folder that is in use
            return;
        var section = new Section();
        var data = New(section);
        data.TryLoadOrCreateNew();
        Assert.True(Storage.Current.TryClaim() && data.SaveLocal().IsOk);
        string folder = Storage.Current.DataFolder, away = folder + ".away";
        section.Text = "won";
        Directory.Move(folder, away);
        Assert.False(data.SaveLocal().IsOk);
        Assert.False(Directory.Exists(folder));

        Directory.Move(away, folder);
        var other = new Storage(Storage.Current.Root);
        Assert.True(other.TryClaim());
        Assert.False(data.SaveLocal().IsOk);
        other.Release();
        Assert.True(data.SaveLocal().IsOk);
        Assert.False(other.TryClaim());
        New(section = new()).TryLoadOrCreateNew();
        Assert.Equal("won", section.Text);
    }

    /// <summary>In a fight, the game does not wait until the disk has stored the file. A power failure could destroy it, so the older copy must stay.</summary>
    [Fact]
    public void Saving_during_a_fight_does_not_change_the_copy()
    {
        var (section, read) = (new Section(), new Section());
        var data = New(section);
        data.TryLoadOrCreateNew();
        foreach (string text in new[] { "first", "won" })       // the first save creates the file and its copy, the second must change only the file
        {
            section.Text = text;
            Assert.True(data.SaveLocal(isQuick: true).IsOk);
            New(read).TryLoadOrCreateNew();
            Assert.Equal(text, read.Text);
        }
        File.Delete(_file);
        New(read).TryLoadOrCreateNew();
        Assert.Equal("first", read.Text);
        File.Delete(_file + ".copy");
        Assert.True(data.SaveLocal(isQuick: true).IsOk && File.Exists(_file + ".copy"));        // a copy that has disappeared is replaced
    }

    [Fact]
    public void The_first_save_after_the_start_replaces_a_damaged_copy()
    {
        var section = new Section();
        var data = New(section);
        data.TryLoadOrCreateNew();
        section.Text = "won";
        Assert.True(data.SaveLocal().IsOk);
        File.WriteAllText(_file + ".copy", "");
        data = New(section);
        data.TryLoadOrCreateNew();
        Assert.True(data.SaveLocal(isQuick: true).IsOk);
        File.Delete(_file);
        New(section = new()).TryLoadOrCreateNew();
        Assert.Equal("won", section.Text);
    }

    [Fact]
    public void A_saved_game_that_is_too_old_is_reset_and_kept_under_another_name()
    {
        var old = New(new GlobalTime { FirstEntryTime = new(2026, 1, 2) }, new Section { Text = "old" });
        Assert.True(old.SaveLocal().IsOk);
        byte[] before = File.ReadAllBytes(_file);
        var section = new Section();
        var data = New(new Migration(), section);
        Assert.Equal(LoadOrCreateStatus.LOAD, data.TryLoadOrCreateNew().Status);
        Assert.Equal("", section.Text);
        Assert.True(data.SaveLocal().IsOk && data.SaveLocal().IsOk);
        Assert.Equal(before, File.ReadAllBytes(_file + ".unread1"));
        Assert.False(File.Exists(_file + ".unread2"));
    }

    /// <summary>Unknown records may come from a newer version of the game. They must not get lost when this version saves the game.</summary>
    [Fact]
    public void A_saved_game_with_unknown_records_is_kept_once_under_another_name()
    {
        IPersistent[] Sections() => [G.LMemory, Save.Progress, Save.Chests, G.Character];
        var newer = New(Sections());
        newer.TryLoadOrCreateNew();
        G.Character.Inventory.AddItem(LootSpawn.Create(ModelHost.Rifle, 1));
        Save.Chests.SaveChest(EnumChestPlacement.LOOT, ModelHost.ChestId, ModelHost.Location, 1, 2);
        Save.Progress.SetCompleted(ModelHost.Location, ModelHost.Level + 5, true);
        Assert.True(newer.SaveLocal().IsOk);
        byte[] before = File.ReadAllBytes(_file);
        string secret = newer.AESSekret;

        foreach (uint gone in (uint[])[0, ModelHost.Rifle, ModelHost.ChestId, ModelHost.Level + 5])
        {
            using var older = new ModelHost(gone);
            File.WriteAllBytes(_file, before);
            for (int start = 0; start < 2; start++)
            {
                var data = New(Sections());
                data.AESSekret = secret;
                Assert.Equal(LoadOrCreateStatus.LOAD, data.TryLoadOrCreateNew().Status);
                Assert.True(data.SaveLocal().IsOk);
            }
            Assert.Equal(gone != 0, File.Exists(_file + ".unread1") && before.AsSpan().SequenceEqual(File.ReadAllBytes(_file + ".unread1")));
            Assert.False(File.Exists(_file + ".unread2"));
            File.Delete(_file + ".unread1");
        }
    }

    [Fact]
    public void A_section_that_fails_to_load_keeps_the_saved_game_from_being_overwritten()
    {
        var good = New(new Section { Text = "good" });
        Assert.True(good.SaveLocal().IsOk);
        byte[] before = File.ReadAllBytes(_file);
        var data = New(new Section(), new Section { Fails = true }, new Section());
        Assert.Throws<FormatException>(() => data.TryLoadOrCreateNew());
        Assert.True(data.SaveLocal().IsOk);
        Assert.Equal(before, File.ReadAllBytes(_file));
    }

    [Fact]
    public void Progress_in_an_unknown_location_stays_in_the_saved_game()
    {
        var saved = new DataGame();
        saved.progress.locations.Add(new() { id = 9999, boss_index = 2, levels = [new() { id = 5, is_completed = true, star_2 = true }] });
        saved.progress.locations.Add(new() { id = ModelHost.Location, levels = [new() { id = ModelHost.Level, is_completed = true }] });
        Save.Progress.Load(saved);
        Assert.Equal(ModelHost.Location, Assert.Single(Save.Progress.Locations).ProtoID);
        Assert.Equal(1, Save.Progress.GetCompletedLevels());
        var written = new DataGame();
        Save.Progress.Save(written);
        var kept = written.progress.locations.Single(location => location.id == 9999);
        Assert.True(kept.boss_index == 2 && kept.levels.Single() is { id: 5, is_completed: true, star_2: true });
        _host.Dispose();
    }

    /// <summary>Most fields get random values. Times and ids have to be valid, so the test chooses them.</summary>
    [Fact]
    public void Every_saved_field_is_loaded_again()
    {
        string[] passed = ["ext_id", "player", "buffs", "questsData", "quests", "completed_tasks", "inventory.id", "globalTime.lastEntryTime"];  // fields that are not compared: unused ones, and the time of saving
        var lost = new SortedSet<string>();
        for (int seed = 0; seed < 8; seed++)
        {
            using var host = new ModelHost();
            var saved = Records.Filled<DataGame>(seed);
            DataGame written = new(), tags = new();
            Save.Migration.Load(new());
            Save.Migration.Save(tags);
            saved.migration.tags = [.. tags.migration.tags, "one more"];
            saved.globalTime.firstEntryTime = Time(1);
            saved.globalTime.lastEntryTime = Time(2);
            saved.timeRewards.offline.lastEntryTime = Time(3);
            saved.timeRewards.daily.lastEntryTime = Time(4);
            saved.timeRewards.daily.nextRewardTime = Time(5);
            saved.timeRewards.daily.dayIndex = 1;
            saved.energy.last_time_of_give = DateTime.UtcNow.AddSeconds(-5).ToFileTimeUtc();
            saved.inventory.total_slots = 23;
            saved.chests.chests = [saved.chests.chests[0] with { proto_id = ModelHost.ChestId }];
            var location = saved.progress.locations[0];
            saved.progress.locations = [location with { id = ModelHost.Location, boss_index = 1, levels = [location.levels[0] with { id = ModelHost.Level + 5 }, new() { id = ModelHost.Level + 4 }] }];
            (saved.battle_pass_progress, saved.battle_pass_last) = (Season(saved.battle_pass_progress, 6), Season(saved.battle_pass_last, 7));
            saved.lmemory = [.. saved.lmemory.DistinctBy(static variable => variable.id), new() { id = PVar.REWARDED_PROFILE_LEVEL.n, num = 1, str = "" }];
            saved.items = [ItemOf(1, ModelHost.Rifle, EnumItemList.INVENTORY), ItemOf(0, ModelHost.Body, EnumItemList.EQUIP), ItemOf(1, ModelHost.Pistol, EnumItemList.EQUIP)];
            var before = new DataGame();
            saved.CloneTo(ref before);

            IPersistent[] sections = [.. G.SavedSections.Where(static section => section is not NullTimeReward), new DailyReward(new() { days = [new(), new()] }), new OfflineReward(new())];
            Array.ForEach(sections, section => section.Load(saved));
            Array.ForEach(sections, section => section.Save(written));
            written.items.RemoveAll(static item => item.protoId == Item.RESERVED_SLOT_ID);      // placeholders that the game adds for equipped items
            if (Math.Abs(written.energy.last_time_of_give - before.energy.last_time_of_give) < TimeSpan.TicksPerSecond)
                written.energy.last_time_of_give = before.energy.last_time_of_give;         // the game rounds this time
            lost.UnionWith(Records.Differences(before, written).Select(static difference => Regex.Replace(difference.Split(':')[0].TrimStart('.'), @"\[\d+\]", "")));

            DataItem ItemOf(int i, uint proto, EnumItemList list) => saved.items[0] with
            {
                id = Item.Uid(i), protoId = proto, list = (uint)list, amount = 1, level = 3, craft_level = 2, grade = EnumItemQuality.EPIC, color_mark = EnumColorMarkType.BLUE,
                affixes = [saved.items[0].affixes[0] with { proto_id = ModelHost.Affix, level = 1, quality = EnumItemQuality.RARE }],
            };
        }
        lost.RemoveWhere(field => Array.Exists(passed, name => field == name || field.StartsWith(name + ".", StringComparison.Ordinal)));
        Assert.True(lost.Count == 0, $"Load or Save of a section lacks {string.Join(", ", lost)}");

        static string Time(int day) => new DateTime(2026, 1, day).ToString(CultureInfo.InvariantCulture);

        static DataBattlePassProgress Season(DataBattlePassProgress season, long time) => season with { roll_timestamp = time, start_timestamp = time + 1, end_timestamp = time + 2 };
    }

    [Fact]
    public void Variables_of_scripts_are_saved_as_numbers_and_texts()
    {
        var types = new Types();
        G.VM = new VM(types, new ModuleLoader(types, ModuleLoader.Pack([])));
        VarName number = new("number"), text = new("text"), missing = new("missing");
        var memory = new PersistentMemory();
        double heard = 0;
        memory.OnSet += (key, value) => heard += key.n == number.n ? value.num : 0;
        memory.Set(number, Val.NewFlt(G.VM, 2.5));
        Assert.Equal(2.5, heard);
        memory.Set(text, Val.NewStr(G.VM, "abc"));
        memory.Set(new("share"), 0.25f);
        var saved = new DataGame();
        memory.Save(saved);
        var again = new PersistentMemory();
        again.Load(saved);
        Assert.Equal((2.5, "abc", 0.25), (again.Get(number).num, again.Get(text).str, again.Get(new("share")).num));
        Assert.False(again.TryGet(missing, out _));
        Assert.Equal((2.5, 7), (again.GetOr(number, Val.NewFlt(G.VM, 7)).num, again.GetOr(missing, Val.NewFlt(G.VM, 7)).num));
        Assert.Contains($"missing(h:{missing.n})", Assert.Throws<KeyNotFoundException>(() => again.Get(missing)).Message);
    }

    [Fact]
    public void The_diagnosis_of_a_file_names_its_version_its_path_and_the_error()
    {
        var data = New(new Section());
        Assert.True(data.SaveLocal().IsOk);
        var told = data.Diagnose(new(PersistCode.DATA_ERR, "cut"));
        Assert.False(told.IsOk);
        Assert.Equal($"last version: 1, file: {_file}, exists: True, dir writable: True, last file: {_file}, persist.error: DATA_ERR(cut), "
            + $"device ids: {GameData.DeviceID} vs {GameData.DeviceID}.", told.ToString());
    }
}
