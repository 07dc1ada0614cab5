using System.Diagnostics;
using Korvel.Autogen;
using Korvel.Config;
using Korvel.Engine;
using Korvel.Settings;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Starts the game with damaged saved games, and with settings that cannot be read.</summary>
public class DamagedSaveTests
{
    readonly string _folder = Directory.CreateTempSubdirectory("damage").FullName;
    readonly Configs _configs = new(AutogenBundle.createById, AutogenBundle.id2type);

    public DamagedSaveTests()
    {
        using var host = new Host(new() { Content = FolderContent.OfGame() });
        _configs.Load(Platform.ReadResourceBytes("ext_config/configs/packed_bundle", strict: true)!);
    }

    string SaveFile => Path.Combine(_folder, "data", BuildSettings.DATA_FILE);

    /// <summary>Starts only the parts of the game that are needed to load a saved game.</summary>
    Host Start()
    {
        var host = new Host(new() { Storage = new Storage(_folder) });
        G.Configs = _configs;
        G.Character = new();
        WorldNavigator.Init([.. _configs.All<ConfLevel>()]);
        G.LoadGameState();
        WorldNavigator.EnsureSave();
        return host;
    }

    /// <summary>Brings the player into the middle of the second location, with the items that he would have by then.</summary>
    static void Play()
    {
        foreach (var level in WorldNavigator.Levels.Take(5))
        {
            var location = Save.Progress.Locations.First(location => location.GetLevel(level.id) != null);
            var reached = location.GetLevel(level.id)!;
            reached.IsCompleted = true;
            reached.StarOne = true;
            reached.StarTwo = level.level_id % 2 == 0;
        }
        foreach (string sheet in (string[])["common", "uncommon", "rare", "epic", "legend"])
            for (int i = 0; i < 4; i++)
                G.Character.Inventory.AddItem(new LootGenerator(Sheet(sheet)).GenerateEquipment(Sheet(sheet), 0));
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 1234));
        G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, 250));
        Save.Chests.SaveChest(EnumChestPlacement.SAGA_PROGRESS, G.Configs.Get<ConfLootChest>("@chests/yard").id, WorldNavigator.GetFirstLocation(), 3, 8);
        Save.Tutorial.AddCompleted("FirstFight");

        static ConfLootSheet Sheet(string quality) => G.Configs.Get<ConfLootSheet>("@loot/generate_sheet/generate_item_any_" + quality);
    }

    /// <summary>Lists the player's items, levels and location chests.</summary>
    static List<string> Everything()
    {
        var lines = new List<string>();
        foreach (var item in G.Character.Inventory.GetAllItems().Concat(G.Character.Equipment.Slots.Select(slot => slot.Item)))
            if (!item.IsEmpty() && !item.IsReserved())
                lines.Add($"{item.Amount} of {item.Conf!.strid} {item.Grade} {item.Color} {item.Level} {item.CraftLevel} {string.Join(',', item.Affixes.ToArray())}");
        foreach (var location in Save.Progress.Locations)
            for (int i = 0; i < WorldNavigator.Levels.Count; i++)
                if (location.GetLevel(WorldNavigator.Levels[i].id) is { } level)
                    lines.Add($"{level.Conf.strid} {level.IsCompleted} {level.StarOne} {level.StarTwo} {level.StarThree}");
        foreach (uint id in WorldNavigator.GetLocationsId())
            if (Save.Chests.GetChest(EnumChestPlacement.SAGA_PROGRESS, id) is { } chest)
                lines.Add($"chest {id} {chest.Progress} {chest.MaxProgress}");
        return lines;
    }

    /// <summary>Reading a pipe waits until another program writes into it. The start must not wait for that.</summary>
    [Fact]
    public async Task Pipes_in_the_place_of_settings_files_do_not_block_the_start()
    {
        if (OperatingSystem.IsWindows())
            return;
        string[] names = [LocalSettings.ServicesFile, Remote.FileRemoteService.FileName];
        using (var make = Process.Start("mkfifo", names.Select(name => Path.Combine(_folder, name))))
            make.WaitForExit();
        var ended = TestContext.Current.CancellationToken;
        await Task.Run(() =>
        {
            using var driver = new GameDriver(_folder);
            driver.Press("GDPRWindow", "Card/Accept");
            driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
        }, ended).WaitAsync(TimeSpan.FromMinutes(1), ended);
    }

    /// <summary>The game keeps a copy of the saved game. The test damages one of the two files, or both.</summary>
    [Fact]
    public void One_damaged_file_loses_nothing_and_two_do_not_prevent_the_start()
    {
        List<string> whole;
        using (Start())
        {
            Play();
            Assert.True(G.SaveGameState());
        }
        using (Start())
            whole = Everything();
        byte[] good = File.ReadAllBytes(SaveFile);
        var random = new Random(17);
        for (int copy = 0; copy < 2000; copy++)
        {
            int bytes = random.Next(1, 4);
            bool isTwice = copy % 2 == 1;
            byte[] damaged = Damage();
            File.WriteAllBytes(SaveFile, damaged);
            File.WriteAllBytes(SaveFile + ".copy", isTwice ? Damage() : good);
            using (Start())
            {
                int lost = whole.Except(Everything()).Count();
                Assert.True(isTwice || lost == 0, $"copy {copy}: {lost} items, levels or chests are lost");
                if (lost == 0)
                    continue;
                Assert.True(G.SaveGameState());
                Assert.Equal(damaged, File.ReadAllBytes(SaveFile + ".unread1"));
                File.Delete(SaveFile + ".unread1");
                File.Delete(SaveFile + ".copy.unread1");
            }

            byte[] Damage()
            {
                byte[] some = [.. good];
                for (int i = 0; i < bytes; i++)
                    some[random.Next(some.Length)] ^= (byte)(1 << random.Next(8));
                return some;
            }
        }
    }
}
