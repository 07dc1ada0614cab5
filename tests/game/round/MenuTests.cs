using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>The menu and its windows while the game goes on behind them.</summary>
public class MenuTests
{
    [Fact]
    public void Energy_can_be_bought_after_a_won_level_and_its_window_does_not_come_along_into_the_next()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        driver.Press("MainWindow", "Pages/Content/Level/Card/Play");
        driver.Until("the level", 15, GameDriver.IsInLevel);
        RoundTests.Win(driver);
        driver.Until("the buttons", 20, () => GameDriver.Find("WinWindow", "Next").Object.ActiveInScene);
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 600));
        uint energy = EnergyHelper.GetCurrentEnergy();
        driver.Press("StockCountersWindow", "Energy/Add");
        driver.Press("EnergyAddWindow", "Card/Buy");
        Assert.True(EnergyHelper.GetCurrentEnergy() > energy);
        driver.Press("EnergyAddWindow", "Card/Close");

        driver.Press("WinWindow", "Next");
        driver.Touch(GameDriver.Find("StockCountersWindow", "Energy/Add"));
        driver.Until("the next level", 15, GameDriver.IsInLevel);
        Assert.False(GameDriver.Sees("EnergyAddWindow"));
    }

    /// <summary>The price lies where PLAY lay a moment ago.</summary>
    [Theory]
    [InlineData(2)]
    [InlineData(5)]
    public void Whoever_touches_PLAY_several_times_without_energy_buys_none(int taps)
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        Save.Progress.SetCompleted(WorldNavigator.Locations[0].id, WorldNavigator.Levels[0].id, true);
        driver.Press("MainWindow", "Pages/Content/Level/Map/Yard(Clone)/Level1");
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 1000));
        EnergyHelper.DecreaseCurrentEnergy(EnergyHelper.GetCurrentEnergy());
        long coins = G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);
        driver.Press("LevelInfoWindow", "Card/Play");
        var play = GameDriver.PixelOf(GameDriver.Find("LevelInfoWindow", "Card/Play"));
        for (int i = 1; i < taps; i++)
        {
            driver.Wait(0.1f);
            driver.Touch(play);
        }
        Assert.True(GameDriver.Sees("EnergyAddWindow"));
        Assert.Equal(coins, G.Character.Inventory.GetTotalAmount(EnumStock.MONEY));
        driver.Press("EnergyAddWindow", "Card/Buy");
        Assert.True(G.Character.Inventory.GetTotalAmount(EnumStock.MONEY) < coins);
    }

    [Fact]
    public void Who_goes_on_to_the_next_level_was_promoted_before_and_is_asked_for_his_opinion_once_when_he_comes_to_the_map_from_a_victory()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        driver.Begin(10);
        Win();
        G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, (uint)G.Character.GetRequiredExpForLevel()));
        driver.Press("ProfileUpWindow", "Take", 20);
        driver.Press("WinWindow", "Next", 20);
        driver.Until("the next level", 15, GameDriver.IsInLevel, static () => Assert.False(GameDriver.Sees("RateUsWindow")));
        Assert.Equal(0, G.Character.GetLevelsToReward());
        GoBack();
        IsNotAsked();

        Win("Arsenal");
        driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow"));
        IsNotAsked();
        driver.Press("MainWindow", "Menu/Campaign");
        IsNotAsked();
        Win("Map");
        driver.Until("the question", 30, static () => GameDriver.Sees("RateUsWindow"), CloseChest);
        driver.Press("RateUsWindow", "Card/Close");
        Win("Map");
        IsNotAsked();

        void Win(string? way = null)
        {
            if (way != null)
            {
                GameEventsService.MakeEvent("Level_Play", quill.Val.NewInt(G.VM, WorldNavigator.GetFirstLocation()), quill.Val.NewInt(G.VM, WorldNavigator.Levels[0].id));
                driver.Until("the first level", 15, GameDriver.IsInLevel);
            }
            GameDriver.Unit.Get<ecs.Health>().IsImmortal = true;        // he wears nothing yet
            RoundTests.Win(driver);
            if (way == null)
                return;
            driver.Wait(6);
            CloseChest();
            driver.Wait(2);
            UI.GetWindow<ProfileUpWindow>()?.Close();
            driver.Press("WinWindow", way, 20);
        }

        void IsNotAsked()
        {
            for (float left = 4; left > 0; left -= GameDriver.Frame)
            {
                CloseChest();
                driver.Step();
                Assert.False(GameDriver.Sees("RateUsWindow"));
            }
        }

        // Every other victory fills one.
        static void CloseChest() => UI.GetWindow<ChestsOpenWindow>()?.Close();

        void GoBack()
        {
            GameEventsService.MakeEvent("LevelPauseWnd_GoMenuClick", quill.Val.NewInt(G.VM, 1));
            driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow"));
        }
    }

    /// <summary>Otherwise it would lie over the fight, with the pause button in front of it.</summary>
    [Fact]
    public void A_chest_that_opens_in_the_moment_of_the_touch_is_looked_at_before_the_level()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        GameEventsService.MakeEvent("Level_Play");
        var chest = G.Configs.Get<ConfLootChest>("@chests/yard");
        UI.GetOrCreate<ChestsOpenWindow>().InitChest(chest, [LootSpawn.Create((uint)EnumStock.MONEY, 5)]);
        UI.Show<ChestsOpenWindow>();
        driver.Wait(2);
        Assert.False(GameDriver.Sees("LoadLevelWindow"));
        UI.Close<ChestsOpenWindow>();
        driver.Until("the level", 15, GameDriver.IsInLevel);
    }

    [Fact]
    public void What_was_touched_together_with_PLAY_does_not_lie_over_the_fight()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        driver.Wait(1);
        foreach (string button in (string[])["Card/Play", "Settings"])                   // in one frame
        {
            var pixel = WindowStage.PixelOf((RectTransform)GameDriver.Find("MainWindow", $"Pages/Content/Level/{button}"));
            Pointer.Current.Press(pixel);
            Pointer.Current.Release(pixel);
        }
        driver.Step();
        Assert.True(GameDriver.Sees("SettingsWindow"));
        driver.Until("the level", 15, GameDriver.IsInLevel);
        Assert.False(GameDriver.Sees("SettingsWindow"));
    }

    /// <summary>Whatever the menu can open: also a window that is made only tomorrow.</summary>
    [Fact]
    public void No_window_of_the_menu_lies_over_the_fight()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        driver.Wait(1);
        GameEventsService.MakeEvent("Level_Play");
        foreach (var type in typeof(MainWindow).Assembly.GetTypes().Where(static type => type.IsSubclassOf(typeof(Window)) && !type.IsAbstract && !type.IsAssignableTo(typeof(INews))))
            if (UI.GetOrCreate(type) is { ZOrder: < -2 and > -19 } window)
                window.Show(immediate: true);
        var over = UI.GetCovers(UI.GetWindow<MainWindow>()!).ToList();
        Assert.Contains(over, static window => window is ItemInfoWindow);
        driver.Until("the level", 15, GameDriver.IsInLevel);
        Assert.DoesNotContain(over, static window => window.IsAlive());
    }

    [Fact]
    public void A_lesson_leads_to_what_is_better_once_and_after_a_defeat()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        Save.Progress.SetCompleted(WorldNavigator.GetFirstLocation(), WorldNavigator.Levels[0].id, true);
        Own("@outfits/vest/tier_1", "@outfits/helmet/tier_1");
        driver.Until("the lesson", 5, static () => GameDriver.Pointed != null);
        Assert.Equal(5, driver.FollowLesson());                                         // the page; a thing and its button, twice
        Assert.False(GameDriver.Sees("TutorialWindow"));
        Assert.False(G.Character.Inventory.HasBestItemForEquip(G.Character.Equipment));

        Own("@outfits/belt/tier_1");
        driver.Press("MainWindow", "Menu/Campaign");
        driver.Wait(3);
        Assert.False(GameDriver.Sees("TutorialWindow"));
        Lose();
        driver.Press("LoseWindow", "Restart");
        driver.Until("the level", 20, GameDriver.IsInLevel);
        Lose();
        Assert.Equal(1, driver.FollowLesson());
        driver.Until("the lesson", 10, static () => GameDriver.Pointed != null);
        driver.Touch(GameDriver.Pointed!);
        driver.Wait(1);
        driver.Press("MainWindow", "Menu/Campaign");                                    // he changes his mind
        driver.Wait(3);
        Assert.False(GameDriver.Sees("TutorialWindow"));

        static void Own(params string[] things) => Array.ForEach(things, static thing => G.Character.Inventory.AddItem(LootSpawn.Create(G.Configs.Get<ConfBase>(thing).id, 1)));

        void Lose()
        {
            if (!GameDriver.HasLevel)
                driver.Play();
            driver.AwaitEnemies();
            GameDriver.Strike(GameDriver.Unit);
            driver.Press("ReviveWindow", "No");
            driver.Until("the way to what is better", 10, static () => GameDriver.Sees("LoseWindow") && GameDriver.Pointed != null);
            driver.Wait(1);
        }
    }

    [Fact]
    public void Who_has_no_energy_for_a_level_goes_on_with_the_lesson()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        Save.Progress.SetCompleted(WorldNavigator.GetFirstLocation(), WorldNavigator.Levels[0].id, true);
        G.Character.Inventory.ConsumeItem((uint)EnumStock.ENERGY, EnergyHelper.GetCurrentEnergy());
        foreach (float seconds in (float[])[0, 0, 0.8f, 3, 3])
        {
            driver.Press("MainWindow", "Pages/Content/Level/Card/Play");
            driver.Press("EnergyAddWindow", "Card/Close");
            driver.Wait(seconds);
        }
        Assert.True(GameDriver.Sees("TutorialWindow"));
        Assert.Equal(1, driver.FollowLesson());
        Assert.False(GameDriver.Sees("TutorialWindow"));
    }

    [Fact]
    public void An_operation_that_there_was_no_energy_for_does_not_lend_its_name_to_the_next_level()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        foreach (var level in WorldNavigator.Levels.Take(8))
            Save.Progress.SetCompleted(WorldNavigator.GetLocationOf(level)!.id, level.id, true);
        Save.Tutorial.AddCompleted("Arsenal");
        G.Character.Inventory.ConsumeItem((uint)EnumStock.ENERGY, EnergyHelper.GetCurrentEnergy());
        driver.Wait(1.5f);
        driver.Press("MainWindow", "Menu/Operations");
        driver.Press("MainWindow", "Pages/Content/Operations/List/Cards/DeadCalm/PlayOperationButton_1");
        driver.Press("EnergyAddWindow", "Card/Close");
        EnergyHelper.AddCurrentEnergy(20);
        driver.Press("MainWindow", "Menu/Campaign");
        driver.Wait(1);
        driver.Press("MainWindow", "Pages/Content/Level/Card/Play");
        driver.Until("the level loads", 5, static () => GameDriver.Sees("LoadLevelWindow"));
        Assert.Equal(Localization.Translate(WorldNavigator.GetCurrentLocation().name).ToUpperInvariant(), GameDriver.Text("LoadLevelWindow", "Title"));
    }

    [Fact]
    public void A_boss_who_is_beaten_is_shown_so_and_promises_no_second_reward()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        var yard = WorldNavigator.Locations[0];
        foreach (bool isBeaten in new[] { false, true })
        {
            Save.Progress.SetCompleted(yard.id, WorldNavigator.Levels[(int)yard.finish_level_index].id, isBeaten);
            driver.Press("MainWindow", "Pages/Content/Level/Boss");
            driver.Until("his card", 5, static () => GameDriver.Sees("BossDescriptionWindow"));
            Assert.Equal((isBeaten, !isBeaten), (IsSeen("Card/Strips"), IsSeen("Card/Facts/Reward")));
            driver.Press("BossDescriptionWindow", "Card/Close");
            driver.Wait(0.5f);
        }

        static bool IsSeen(string part) => GameDriver.Find("BossDescriptionWindow", part).Object.ActiveInScene;
    }

    [Fact]
    public void Whoever_goes_back_to_the_map_before_a_boss_has_spent_no_energy()
    {
        using var driver = new GameDriver { Prepare = RoundTests.Promote };
        driver.Begin("yard_5");
        driver.Until("the victory", 200, static () => GameDriver.Sees("WinWindow"), static () =>
        {
            if (GameDriver.Unit.IsAlive)
                GameDriver.Heal();
            GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy));
        });
        uint energy = EnergyHelper.GetCurrentEnergy();
        GameEventsService.MakeEvent("LevelWinWnd_GoNextLevelClick");
        GoBack();
        driver.Press("MainWindow", "Pages/Content/Level/Card/Play", 20);
        GoBack();
        driver.Press("MainWindow", "Pages/Content/Level/Card/Play", 20);
        driver.Press("BossDescriptionWindow", "Card/Close");
        driver.Until("the level", 20, GameDriver.IsInLevel);
        Assert.Equal(energy - 5, EnergyHelper.GetCurrentEnergy());

        void GoBack()
        {
            driver.Press("BossDescriptionWindow", "Card/Back");
            driver.Until("the map", 20, static () => GameDriver.Sees("MainWindow") && !GameDriver.Sees("BossDescriptionWindow"));
            Assert.Equal(energy, EnergyHelper.GetCurrentEnergy());
        }
    }

    [Fact]
    public void The_card_of_a_won_level_never_covers_its_video()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("menu").FullName);
        RoundTests.Begin(driver);
        var (location, level, upright) = (WorldNavigator.GetFirstLocation(), WorldNavigator.Levels[0].id, Host.Current.ScreenSize);
        G.TaskTracker.Track(Save.Progress.GetLevel(location, level)!);
        Host.Current.ScreenSize = new(upright.Y, upright.X);
        var window = UI.Show<WinWindow>();
        window.ShowAppear(location, level, []);                         // there are no videos yet
        driver.Until("videos", 10, Advertising.Ads.CanShow);
        driver.Wait(5);
        Assert.False(window.Transform.Find("Video")!.Object.ActiveSelf);
        window.ShowAppear(location, level, []);
        driver.Wait(5);
        Host.Current.ScreenSize = upright;                              // somebody makes the game's window higher
        driver.Wait(1);
        Assert.True(EdgeOf("Video", 0) > EdgeOf("Card", 1));

        float EdgeOf(string part, float height)
        {
            var rect = (RectTransform)window.Transform.Find(part)!;
            return rect.ToWorldPoint(new(0, rect.Rect.Y + rect.Rect.Height * height, 0)).Y;
        }
    }
}
