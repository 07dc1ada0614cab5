using System.Diagnostics;
using System.Runtime.CompilerServices;
using Korvel.Autogen;
using Korvel.Logs;
using Korvel.MetaData;

namespace Korvel.Data.Tests;

public sealed class SaveTests : IDisposable
{
    const string Endless = "SAVE_WITHOUT_END", Phrase = "a phrase";

    readonly string _folder = Directory.CreateTempSubdirectory("save").FullName;

    string Game => Path.Combine(_folder, "data", "game.dat");

    public void Dispose() => Directory.Delete(_folder, recursive: true);

    static PersistError Load(DataSave into, string file, string phrase = Phrase) =>
        SekretDataPersister.LoadFromFile(into, file, phrase, AutogenBundle.createById);

    [Fact]
    public void A_saved_game_is_loaded_completely_and_saving_leaves_no_other_files()
    {
        Assert.Equal(PersistCode.NO_FILE, Load(new(), Game).Code);
        var game = Records.Filled<DataSave>(3);
        for (int i = 0; i < 2; i++)
        {
            var saved = SekretDataPersister.SaveToFile(game, Game, Phrase);
            Assert.Equal($"OK, {saved.Bytes} bytes", saved.ToString());
            Assert.Equal([Game], Directory.GetFiles(_folder, "*", SearchOption.AllDirectories));
        }
        var loaded = Records.Filled<DataSave>(4);
        Assert.True(Load(loaded, Game).IsOk);
        Assert.Null(Records.Difference(game, loaded));
    }

    [Fact]
    public void The_checksum_reveals_damage_in_a_file_that_can_still_be_read()
    {
        var game = new DataSave();
        game.local.ext_id = "precious";
        Assert.True(SekretDataPersister.SaveToFile(game, Game, Phrase).IsOk);
        var plain = new MemoryStream();
        AES.Decrypt(File.OpenRead(Game), plain, Phrase);
        byte[] bytes = plain.ToArray();
        int length = (int)Load(new(), Game).Bytes, at = bytes.AsSpan().IndexOf("precious"u8);
        bytes[at] = (byte)'P';
        Assert.Equal((true, "Precious"), Read(bytes));
        Assert.Equal((false, "Precious"), Read(bytes[..length]));       // older files have no checksum

        (bool, string) Read(byte[] record)
        {
            using (var file = File.Create(Game))
                AES.Encrypt(new MemoryStream(record), file, Phrase);
            var read = new DataSave();
            return (Load(read, Game).IsDamaged, read.local.ext_id);
        }
    }

    [Theory]
    [InlineData("ext_id", false)]
    [InlineData("from_tomorrow", true)]
    public void Unknown_and_missing_fields_do_not_count_as_damage(string field, bool isUnknown)
    {
        var writer = new sheaf.MsgPackDataWriter();
        writer.Advance("");
        writer.PushStruct(1);
        writer.Advance("local");
        writer.PushStruct(1);
        writer.Advance(field);
        writer.SetString("precious");
        writer.PopStruct();
        writer.PopStruct();
        Directory.CreateDirectory(Path.GetDirectoryName(Game)!);
        using (var file = File.Create(Game))
            AES.Encrypt(new MemoryStream([.. writer.Written, .. BitConverter.GetBytes(Crc32.Compute(writer.Written))]), file, Phrase);
        var read = new DataSave();
        var result = Load(read, Game);
        Assert.Equal((true, false, isUnknown), (result.IsOk, result.IsDamaged, result.HasUnknown));
        Assert.Equal(isUnknown ? "" : "precious", read.local.ext_id);
    }

    [Fact]
    public void Failures_to_save_or_load_are_reported_and_leave_the_old_file_unchanged()
    {
        Assert.True(SekretDataPersister.SaveToFile(Records.Filled<DataSave>(5), Game, Phrase).IsOk);
        byte[] before = File.ReadAllBytes(Game);
        Assert.Equal("NO_SECRET(Sekret is empty)", SekretDataPersister.SaveToFile(new DataSave(), Game, "").ToString());
        var broken = new DataSave { local = new() { items = null! } };
        broken.local.quests = [new() { quest_tasks = [.. new DataQuestTask[3]] }];
        Assert.True(SekretDataPersister.SaveToFile(broken, Path.Combine(_folder, "other"), Phrase).IsOk);
        Assert.Equal(PersistCode.DATA_ERR, SekretDataPersister.SaveToFile(new Faulty(), Game, Phrase).Code);
        Assert.Equal(PersistCode.IO_ERR, SekretDataPersister.DoSaveToFile(new DataSave(), Game, Path.Combine(Game, "below"), Phrase).Code);
        Assert.Equal(before, File.ReadAllBytes(Game));

        Assert.Equal(PersistCode.NO_SECRET, Load(new(), Game, "").Code);
        Assert.Equal(PersistCode.DATA_ERR, Load(new(), Game, "another phrase").Code);
        File.WriteAllBytes(Game, before[..17]);
        Assert.Equal(PersistCode.IO_ERR, Load(new(), Game).Code);
        Directory.CreateDirectory(Path.Combine(_folder, "taken", "full"));
        Assert.Equal(PersistCode.IO_ERR, SekretDataPersister.SaveToFile(new DataSave(), Path.Combine(_folder, "taken"), Phrase).Code);
        Assert.Empty(Directory.GetFiles(_folder, "*.new", SearchOption.AllDirectories));
    }

    /// <summary>A record that cannot be saved, because it declares a field that it does not write.</summary>
    sealed class Faulty : sheaf.BaseMetaStruct
    {
        public override int GetFieldsCount() => 1;
    }

    [Fact]
    public void A_full_disk_is_reported_as_such()
    {
        Assert.SkipUnless(File.Exists("/dev/full"), "There is no /dev/full, a device that is always full");
        var result = SekretDataPersister.DoSaveToFile(new DataSave(), Game, Path.Combine(_folder, "data", "full"), Phrase);
        Assert.True(result.IsOk);
        File.CreateSymbolicLink(Path.Combine(_folder, "full"), "/dev/full");
        result = SekretDataPersister.DoSaveToFile(new DataSave(), Game, Path.Combine(_folder, "full"), Phrase);
        Assert.Equal(PersistCode.IO_ERR_DISK_FULL, result.Code);
    }

    [Fact]
    public void The_saved_game_is_complete_even_if_the_program_is_killed_while_saving()
    {
        var random = new Random(6);
        uint last = 0;
        for (int run = 0; run < 12; run++)
        {
            var start = new ProcessStartInfo(Path.Combine(AppContext.BaseDirectory, "Data.Tests")) { RedirectStandardOutput = true };
            start.Environment[Endless] = Game;
            using var writer = Process.Start(start)!;
            Assert.Equal("saving", writer.StandardOutput.ReadLine());
            Thread.Sleep(random.Next(30));
            writer.Kill();
            writer.WaitForExit();

            var game = new DataSave();
            Assert.Equal(PersistCode.OK, Load(game, Game).Code);
            Assert.Equal(3000, game.local.items.Count);
            uint round = game.local.items[0].amount;
            Assert.All(game.local.items, item => Assert.Equal(round, item.amount));
            Assert.True(round > last);
            last = round;
        }
    }

    /// <summary>Saves a game again and again. Runs only in the process that the test above starts and kills.</summary>
    [ModuleInitializer]
    internal static void SaveWithoutEnd()
    {
        if (Environment.GetEnvironmentVariable(Endless) is not { } file)
            return;
        Log.Sink = (_, _) => { };
        var game = new DataSave();
        Load(game, file);
        uint round = game.local.items.Count > 0 ? game.local.items[0].amount : 0;
        for (bool told = false; ; told = true)
        {
            round++;
            game.local.items = [.. Enumerable.Range(0, 3000).Select(i => new DataItem { id = (uint)i, amount = round, affixes = [] })];
            if (!SekretDataPersister.SaveToFile(game, file, Phrase).IsOk)
                Environment.Exit(1);
            if (!told)
                Console.WriteLine("saving");
        }
    }
}
