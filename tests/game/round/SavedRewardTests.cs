using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>If the game is killed, rewards that a window has shown are neither lost nor given twice.</summary>
public class SavedRewardTests
{
    readonly string _folder = Directory.CreateTempSubdirectory("earned").FullName;

    /// <summary>Lists what the player owns and has reached, except his energy, which changes with time.</summary>
    static string Everything()
    {
        var lines = new List<string>();
        foreach (var item in G.Character.Inventory.GetAllItems().Concat(G.Character.Equipment.Slots.Select(slot => slot.Item)))
            if (!item.IsEmpty() && item.ProtoId != (uint)EnumStock.ENERGY)
                lines.Add($"{item.Amount} of {item.Conf!.strid} {item.Grade} {item.CraftLevel} {string.Join(',', item.Affixes.ToArray())}");
        foreach (var location in Save.Progress.Locations)
            lines.Add($"{location.Conf.strid}: {location.GetCompletedLevels()} levels, {location.GetStars()} stars, "
                + (Save.Chests.GetChest(EnumChestPlacement.SAGA_PROGRESS, location.ProtoID) is { } chest ? $"chest {chest.Progress}/{chest.MaxProgress}" : ""));
        return string.Join('\n', lines);
    }

    /// <summary>Returns a copy of the game's folder, as a killed process would leave it.</summary>
    string CopyFolder() => CopyFolder(_folder);

    internal static string CopyFolder(string folder)
    {
        string copy = Directory.CreateTempSubdirectory("killed").FullName;
        foreach (string file in Directory.GetFiles(folder, "*", SearchOption.AllDirectories))
            if (Path.GetFileName(file) != "running")        // locked while the game runs
            {
                string target = Path.Combine(copy, Path.GetRelativePath(folder, file));
                Directory.CreateDirectory(Path.GetDirectoryName(target)!);
                File.Copy(file, target);
            }
        return copy;
    }

    /// <summary>Starts the game from a folder and checks what the player has, before the menu can give him more.</summary>
    static void CheckNextStart(string folder, string expected, Action<GameDriver>? goOn = null)
    {
        using var driver = new GameDriver(folder);
        driver.Until("the saved game is loaded", 20, () => G.ECS != null);
        Assert.Equal(expected, Everything());
        goOn?.Invoke(driver);
    }

    static void AwaitMenu(GameDriver driver) => driver.Until("the menu", 20, () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);

    [Fact]
    public void Rewards_that_were_shown_are_still_there_after_the_next_start()
    {
        string won, withChest, rewarded, last, killedInWin, killedInChest, killedInLevelUp;
        uint energy;
        using (var driver = new GameDriver(_folder))
        {
            CompleteGameTests.Begin(driver);
            driver.Play();
            CompleteGameTests.Win(driver);
            killedInWin = CopyFolder();
            won = Everything();
            energy = EnergyHelper.GetCurrentEnergy();
            Assert.Contains("1 levels, ", won);

            driver.Press("WinWindow", "Next", 20);
            driver.Until("the second level", 15, GameDriver.IsInLevel);
            G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, (uint)(G.Character.GetRequiredExpForLevel() - G.Character.GetTotalExpCount())));
            CompleteGameTests.Win(driver);
            driver.Until("the chest opens", 20, () => GameDriver.Sees("ChestsOpenWindow"));
            (killedInChest, withChest) = (CopyFolder(), Everything());

            TakeChest(driver);
            driver.Until("the reward for the profile level", 20, () => GameDriver.Sees("ProfileUpWindow"));
            (killedInLevelUp, rewarded) = (CopyFolder(), Everything());
            FillDiskAndTakeItAway(driver);
            last = Everything();
        }
        CheckNextStart(_folder, last);

        CheckNextStart(killedInWin, won, driver => Assert.Equal(energy, EnergyHelper.GetCurrentEnergy()));
        File.WriteAllText(Path.Combine(killedInWin, "preferences.json"), "{\"damaged");
        CheckNextStart(killedInWin, won);
        File.Delete(Path.Combine(killedInWin, "preferences.json"));
        CheckNextStart(killedInWin, won);

        CheckNextStart(killedInChest, withChest, driver =>
        {
            Assert.Equal(1, G.Character.GetLevelsToReward());
            AwaitMenu(driver);
            driver.Until("the reward that the closed game had not shown", 5, () => GameDriver.Sees("ProfileUpWindow"));
            Assert.Equal(0, G.Character.GetLevelsToReward());
            Assert.False(GameDriver.Sees("ChestsOpenWindow"));
        });
        CheckNextStart(killedInLevelUp, rewarded, driver =>
        {
            AwaitMenu(driver);
            driver.Wait(1);
            Assert.False(GameDriver.Sees("ProfileUpWindow"));
            Assert.Equal(rewarded, Everything());
        });
    }

    [Fact]
    public void The_first_clothes_won_are_better_than_those_in_the_market()
    {
        using var driver = new GameDriver(_folder);
        CompleteGameTests.Begin(driver);
        foreach (var (won, sold) in new[] { ("@loot/chest_with_vest", "@outfits/vest/market"), ("@loot/yard_boss", "@outfits/helmet/market") })
        {
            var bought = LootSpawn.Create(G.Configs.Get<ConfBase>(sold).id, 1);
            var sheet = G.Configs.Get<ConfLootSheet>(won);
            var clothes = Enumerable.Range(0, 40).SelectMany(_ => new LootGenerator(sheet).GetLoots()).Where(static item => item.OutfitEquipment != null).ToList();
            Assert.NotEmpty(clothes);
            Assert.All(clothes, item => Assert.True(item.CalculatePower() > bought.CalculatePower()));
        }
    }

    /// <summary>The map shows the power of the helmet that the player can win. If he falls, the offer of a second life shows it again.</summary>
    [Fact]
    public void The_first_boss_gives_the_helmet_that_the_map_promised()
    {
        string promised = "";
        using var driver = new GameDriver(_folder)
        {
            Prepare = () =>
            {
                var own = LootSpawn.Create(G.Configs.Get<ConfBase>("@outfits/helmet/market").id, 1);
                own.SetCraftLevel(2);
                G.Character.Equipment.EquipInSlot(own, EnumUnitEquipmentSlot.HEAD);
                var card = UI.GetWindow<MainWindow>()!.GetLevelSection()!;
                card.Init();
                promised = PowerIn(card);
            },
        };
        Assert.True(driver.Begin("yard_6"));
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 10, static () => GameDriver.Sees("ReviveWindow"));
        Assert.Equal(promised, PowerIn(UI.GetWindow<ReviveWindow>()!));

        var won = LootHelper.GenerateLoot(G.Configs.Get<ConfLootSheet>("@loot/yard_boss")).Single(static item => item.OutfitEquipment != null);
        Assert.Contains($"{won.CalculatePower()}", promised);

        static string PowerIn(Component part) =>
            part.GetComponentsInChildren<Label>().Select(static label => label.Text).Single(static text => text.Contains("PWR", StringComparison.Ordinal));
    }

    /// <summary>The game may be closed in any frame between the last hit and the victory window.</summary>
    [Fact]
    public void A_victory_is_saved_right_after_the_last_hit()
    {
        var states = new List<(int Frame, string Folder)>();
        string won;
        using (var driver = new GameDriver(_folder))
        {
            CompleteGameTests.Begin(driver);
            driver.Play();
            driver.Until("all enemies are beaten", 150, () => !GameDriver.Sees("PlayerWindow"), () => driver.Fight("Head"));
            string? last = null;
            int frame = 0;
            driver.Until("the victory window", 10, () => GameDriver.Sees("WinWindow"), () =>
            {
                string file = Path.Combine(_folder, "data", "game.dat"), now = File.Exists(file) ? Convert.ToHexString(File.ReadAllBytes(file)) : "";
                if (now != last)
                    states.Add((frame, CopyFolder()));
                (last, frame) = (now, frame + 1);
            });
            won = Everything();
            Assert.True(frame > 40, "the victory window came too soon to close the game before it");
        }
        Assert.InRange(states[^1].Frame, 0, 3);         // the last save came at most 3 frames after the last hit
        CheckNextStart(states[^1].Folder, won);
    }

    /// <summary>The player has left a location with enough points to open two chests, and three points more.</summary>
    [Fact]
    public void Full_location_chests_open_in_the_menu_and_spare_points_move_to_the_current_location()
    {
        List<uint> points;
        using (var driver = new GameDriver(_folder))
        {
            CompleteGameTests.Begin(driver);
            points = G.Configs.Get<ConfSagaChests>("@loot/saga_chests").chests.ConvertAll(chest => chest.points);
            Save.Chests.SaveChest(EnumChestPlacement.SAGA_PROGRESS, G.Configs.Get<ConfLootChest>("@chests/yard").id,
                WorldNavigator.GetLocationsId()[1], points[0] + points[1] + 3, points[0]);
            driver.Focus(false);
        }
        using (var driver = new GameDriver(_folder))
        {
            AwaitMenu(driver);
            for (uint opened = 1; opened <= 2; opened++)
            {
                driver.Until("a chest", 5, () => GameDriver.Sees("ChestsOpenWindow"));
                Assert.Equal(opened, Save.Chests.SagaChestIndex);
                TakeChest(driver);
            }
            driver.Wait(1);
            Assert.False(GameDriver.Sees("ChestsOpenWindow"));
            Assert.Equal(UiText.Number(G.Character.Inventory.GetTotalAmount(EnumStock.MONEY)), GameDriver.Text("StockCountersWindow", "Money/Number"));
            Assert.Equal($"3 / {points[2]}", GameDriver.Text("MainWindow", "Pages/Content/Level/Chest/View/Count"));
            Assert.Null(Save.Chests.GetChest(EnumChestPlacement.SAGA_PROGRESS, WorldNavigator.GetLocationsId()[1]));
        }
    }

    [Fact]
    public void Replaying_an_old_level_fills_the_chest_of_the_current_location()
    {
        using var driver = new GameDriver(_folder);
        CompleteGameTests.Begin(driver);
        var (yard, town) = (WorldNavigator.Locations[0], WorldNavigator.Locations[1]);
        for (uint i = yard.start_level_index; i <= yard.finish_level_index; i++)
            Save.Progress.SetCompleted(yard.id, WorldNavigator.Levels[(int)i].id, true);
        Save.Chests.SaveChest(EnumChestPlacement.SAGA_PROGRESS, G.Configs.Get<ConfLootChest>("@chests/town").id, town.id, 7, 30);
        GameEventsService.MakeEvent("Level_Play", quill.Val.NewInt(G.VM, yard.id), quill.Val.NewInt(G.VM, WorldNavigator.Levels[0].id));
        driver.Until("the level", 15, GameDriver.IsInLevel);
        CompleteGameTests.Win(driver);
        driver.Until("the exit buttons", 20, () => GameDriver.Find("WinWindow", "Map").Object.ActiveInScene);
        Assert.Equal("17 / 30", GameDriver.Text("WinWindow", "Card/Chest/View/Count"));
        driver.Press("WinWindow", "Map");
        AwaitMenu(driver);
        Assert.Equal("17 / 30", GameDriver.Text("MainWindow", "Pages/Content/Level/Chest/View/Count"));
    }

    [Fact]
    public void Rewards_of_quests_and_seasons_are_given_only_once()
    {
        string quest, season, withQuest, withSeason;
        using (var driver = new GameDriver(_folder))
        {
            CompleteGameTests.Begin(driver);
            var yard = Save.Progress.Locations[0];
            foreach (uint id in WorldNavigator.GetLevelsId())
                if (yard.GetLevel(id) is { } level)
                    level.StarOne = level.StarTwo = level.StarThree = true;
            var view = Scenes.FindAll<LocationQuestView>().First();
            view.SetQuest(QuestOf(yard));
            view.OnCollectButtonClick();
            (quest, withQuest) = (CopyFolder(), Everything());
            Save.BattlePass.RollTimestamp = DateTime.UtcNow;            // the first season begins
            G.Season.AddExp(10_000);
            G.Season.Collect(1, isFree: true);
            (season, withSeason) = (CopyFolder(), Everything());
            Assert.NotEqual(withQuest, withSeason);
        }
        CheckNextStart(quest, withQuest, _ => Assert.Equal(1, QuestOf(Save.Progress.Locations[0]).GetActiveStageIndex()));
        CheckNextStart(season, withSeason, _ => Assert.True(Save.BattlePass.IsFreeRewardCollected(1)));

        static LocationStarQuest QuestOf(Progress.Location location) => G.Quests.GetQuest(location.Conf.quest_id)!;
    }

    [Fact]
    public void Purchases_and_upgrades_are_still_there_after_the_next_start()
    {
        var killed = new List<(string Folder, string Left)>();
        using (var driver = new GameDriver(_folder))
        {
            CompleteGameTests.Begin(driver);
            Save.Progress.SetCompleted(WorldNavigator.GetFirstLocation(), WorldNavigator.Levels[0].id, true);
            Save.Tutorial.AddCompleted("Arsenal");
            G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 5000));
            driver.Press("MainWindow", "Menu/Market");
            driver.Wait(1.5f);
            driver.Press("MainWindow", "Pages/Content/Market/Upgrade/Buy/Button");
            killed.Add((CopyFolder(), Owned()));
            new MarketOffer(G.Configs.All<ConfMarketOffer>().First(static offer => offer.price.amount is > 0 and < 4000 && offer.price.proto_id == (uint)EnumStock.MONEY)).Buy();
            killed.Add((CopyFolder(), Owned()));
            driver.Press("MainWindow", "Menu/Arsenal");
            driver.Wait(1.5f);
            driver.Press("MainWindow", "Pages/Content/Arsenal/Pistol/Item/Cell");
            driver.Press("MainWindow", "Pages/Content/Arsenal/Chosen/Item/Selection/Info");
            driver.Wait(0.5f);
            driver.Touch(GameDriver.Find("ItemInfoWindow", "Card/Upgrade"));
            killed.Add((CopyFolder(), Owned()));
        }
        Assert.Equal(3, killed.Select(static state => state.Left).Distinct().Count());
        foreach (var (folder, left) in killed)
            using (var driver = new GameDriver(folder))
            {
                driver.Until("the saved game is loaded", 20, () => G.ECS != null);
                Assert.Equal(left, Owned());
            }

        static string Owned() => $"{Everything()}\nupgraded: {string.Join(',', G.Configs.Get<ConfGameUpgrades>("@game_upgrades").all.Select(Save.Upgrades.GetLevel))}";
    }

    [Fact]
    public void The_loot_of_a_level_that_plays_itself_raises_the_profile_level_and_its_energy_stays_spent()
    {
        string killed, given;
        uint energy;
        using (var driver = new GameDriver(_folder))
        {
            CompleteGameTests.Begin(driver);
            var location = Save.Progress.EnsureLocation(WorldNavigator.GetFirstLocation());
            var level = location.GetLevel(WorldNavigator.Levels[0].id)!;
            level.SetCompleted(true);
            level.StarOne = level.StarTwo = level.StarThree = true;
            Save.Tutorial.AddCompleted("Arsenal");
            G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, (uint)G.Character.GetRequiredExpForLevel() - 50));      // the loot brings the last 50 points for the next profile level
            UI.Show<LevelInfoWindow, uint, (int, Progress.Level)>(location.ProtoID, (1, level));
            EnergyHelper.DecreaseCurrentEnergy(EnergyHelper.GetCurrentEnergy() - EnergyHelper.GetMaxEnergy());
            G.Character.EnergyRegeneration.TimerStartTime = DateTime.UtcNow.AddHours(-5);       // as if the player's energy had been full for five hours
            driver.Press("LevelInfoWindow", "Card/Auto1");
            driver.Until("the loot", 5, () => GameDriver.Sees("RewardOpenWindow"));
            killed = CopyFolder();
            given = Everything();
            energy = EnergyHelper.GetCurrentEnergy();
            Assert.Equal((2, 0), (G.Character.ProfileLevel, G.Character.GetLevelsToReward()));
            Assert.NotEqual(0u, EnergyHelper.GetEnergyDeficit());
            while (!GameDriver.Find("RewardOpenWindow", "Claim").Object.ActiveInScene)
                driver.Press("RewardOpenWindow", "Next");
            driver.Press("RewardOpenWindow", "Claim");
            driver.Press("ProfileUpWindow", "Take");
        }
        CheckNextStart(killed, given, _ => Assert.Equal(energy, EnergyHelper.GetCurrentEnergy()));
    }

    [Fact]
    public void The_energy_for_a_fight_stays_paid_if_the_game_is_killed()
    {
        string inLevel, inOperation;
        uint afterLevel, afterOperation;
        using (var driver = new GameDriver(_folder))
        {
            driver.Begin("town_3");
            (inLevel, afterLevel) = (CopyFolder(), EnergyHelper.GetCurrentEnergy());
            driver.LeaveForMenu();
            driver.PlayOperation("DeadCalm");
            (inOperation, afterOperation) = (CopyFolder(), EnergyHelper.GetCurrentEnergy());
        }
        Assert.True(afterOperation < afterLevel);
        Assert.Equal((afterLevel, afterOperation), (EnergyAtStart(inLevel), EnergyAtStart(inOperation)));

        static uint EnergyAtStart(string folder)
        {
            using var driver = new GameDriver(folder);
            driver.Until("the saved game is loaded", 20, () => G.ECS != null);
            return EnergyHelper.GetCurrentEnergy();
        }
    }

    [Fact]
    public void A_disk_that_is_full_when_a_fight_begins_is_reported_after_the_fight()
    {
        Assert.SkipUnless(File.Exists("/dev/full"), "There is no /dev/full, a device that is always full");
        string unfinished = Path.Combine(_folder, "data", "game.dat.new");
        bool isFull = false;
        using var driver = new GameDriver(_folder) { Expected = "ended with error", Prepare = () => isFull = true, Around = FillAndStep };
        driver.Begin(2);
        driver.LeaveForMenu();
        Assert.True(GameDriver.Sees("SimpleConfirmationWindow"));

        void FillAndStep(Action step)
        {
            if (isFull && !File.Exists(unfinished))
                File.CreateSymbolicLink(unfinished, "/dev/full");
            step();
        }
    }

    static void TakeChest(GameDriver driver)
    {
        while (!GameDriver.Find("ChestsOpenWindow", "Claim").Object.ActiveInScene)
        {
            driver.Wait(0.5f);
            driver.Press("ChestsOpenWindow", "Next");
        }
        driver.Press("ChestsOpenWindow", "Claim");
    }

    /// <summary>Fills the disk, then moves the saved game away. The game has to go on.</summary>
    void FillDiskAndTakeItAway(GameDriver driver)
    {
        if (!File.Exists("/dev/full"))
            return;
        driver.Press("ProfileUpWindow", "Take");
        driver.Press("WinWindow", "Arsenal", 20);
        AwaitMenu(driver);
        driver.Expected = "ended with error";
        Storage.Current.Preferences.Flush();        // waits for the thread that may be writing the preferences
        for (int i = 0; i < 2; i++)
        {
            foreach (string file in (string[])["data/game.dat.new", "preferences.json.new"])
                File.CreateSymbolicLink(Path.Combine(_folder, file), "/dev/full");
            Storage.Current.Preferences.SetInt("changed", i);
            driver.Focus(false);
            driver.Focus(true);
            driver.Wait(1);
            Assert.Equal(i == 0, GameDriver.Sees("SimpleConfirmationWindow"));
            if (i == 0)
                driver.Press("SimpleConfirmationWindow", "Card/Answers/Yes");
            Assert.Empty(Directory.GetFiles(_folder, "*.new", SearchOption.AllDirectories));
        }
        driver.Focus(false);                        // the disk has room again, so the game is saved when the player leaves its window
        string data = Path.Combine(_folder, "data"), away = data + ".away";
        Directory.Move(data, away);
        driver.Focus(false);
        driver.Focus(true);
        driver.Wait(1);
        driver.Press("SimpleConfirmationWindow", "Card/Answers/Yes");
        Assert.False(Directory.Exists(data));
        Directory.Move(away, data);
        driver.Expected = null;
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 7));
        driver.Quit();
        Assert.Equal(1, new Storage(_folder).Preferences.GetInt("changed"));
    }
}
