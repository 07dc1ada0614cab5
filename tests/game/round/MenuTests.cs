using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public class MenuTests
{
    [Fact]
    public void Energy_can_be_bought_after_a_victory_and_its_window_closes_before_the_next_level()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        driver.Press("MainWindow", "Pages/Content/Level/Card/Play");
        driver.Until("the level", 15, GameDriver.IsInLevel);
        CompleteGameTests.Win(driver);
        driver.Until("the exit buttons", 20, () => GameDriver.Find("WinWindow", "Next").Object.ActiveInScene);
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

    /// <summary>The first tap opens a window that sells energy. Its buy button is where PLAY was, but the next taps must not press it.</summary>
    [Theory]
    [InlineData(2)]
    [InlineData(5)]
    public void Tapping_PLAY_several_times_without_energy_does_not_buy_any(int taps)
    {
        const string operation = "Pages/Content/Operations/List/Cards/LongWatch/PlayOperationButton_2";
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        foreach (var level in WorldNavigator.Levels[..18])
            Save.Progress.SetCompleted(WorldNavigator.GetLocationOf(level)!.id, level.id, true);
        driver.Press("MainWindow", "Menu/Operations");
        driver.Wait(1);
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 1000));
        EnergyHelper.DecreaseCurrentEnergy(EnergyHelper.GetCurrentEnergy());
        long coins = G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);
        var play = GameDriver.PixelOf(GameDriver.Find("MainWindow", operation));
        driver.Press("MainWindow", operation);
        for (int i = 1; i < taps; i++)
        {
            driver.Wait(0.1f);
            driver.Touch(play);
        }
        Assert.True(GameDriver.Sees("EnergyAddWindow"));
        Assert.Equal(coins, G.Character.Inventory.GetTotalAmount(EnumStock.MONEY));
        driver.Wait(1);
        driver.Touch(play);
        Assert.True(G.Character.Inventory.GetTotalAmount(EnumStock.MONEY) < coins, "The price is no longer where PLAY was: choose another PLAY button for this test");
    }

    [Fact]
    public void The_player_is_asked_for_a_rating_once_and_only_on_the_map_after_a_victory()
    {
        using var driver = new GameDriver();
        driver.Begin("town_4");
        Win(driver);
        G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, (uint)G.Character.GetRequiredExpForLevel()));
        driver.Press("ProfileUpWindow", "Take", 20);
        driver.Press("WinWindow", "Next", 20);
        driver.Until("the next level", 15, GameDriver.IsInLevel, static () => Assert.False(GameDriver.Sees("RateUsWindow")));
        Assert.Equal(0, G.Character.GetLevelsToReward());
        GoBack();
        AssertNotAsked();

        WinFirstLevel(driver, "Arsenal");
        driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow"));
        AssertNotAsked();
        driver.Press("MainWindow", "Menu/Campaign");
        AssertNotAsked();
        WinFirstLevel(driver, "Map");
        driver.Until("the question for a rating", 30, static () => GameDriver.Sees("RateUsWindow"), CloseChest);
        driver.Press("RateUsWindow", "Card/Close");
        WinFirstLevel(driver, "Map");
        AssertNotAsked();

        void AssertNotAsked()
        {
            for (float left = 4; left > 0; left -= GameDriver.Frame)
            {
                CloseChest();
                driver.Step();
                Assert.False(GameDriver.Sees("RateUsWindow"));
            }
        }

        void GoBack()
        {
            GameEventsService.MakeEvent("LevelPauseWnd_GoMenuClick", quill.Val.NewInt(G.VM, 1));
            driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow"));
        }
    }

    [Fact]
    public void A_player_who_closes_the_game_after_his_tenth_level_is_asked_for_a_rating_after_his_next_victory()
    {
        string folder = Directory.CreateTempSubdirectory("menu").FullName;
        using (var driver = new GameDriver(folder))
        {
            driver.Begin("town_4");
            Win(driver);
        }
        using (var driver = new GameDriver(folder))
        {
            driver.Press("ProfileUpWindow", "Take", 20);
            WinFirstLevel(driver, "Map");
            driver.Until("the question for a rating", 30, static () => GameDriver.Sees("RateUsWindow"), CloseChest);
        }
    }

    static void Win(GameDriver driver)
    {
        GameDriver.Unit.Get<ecs.Health>().IsImmortal = true;        // CompleteGameTests.Win never hides from enemies, so they might defeat the player
        CompleteGameTests.Win(driver);
    }

    /// <summary>Plays the first level again, and leaves its victory window by the given button.</summary>
    static void WinFirstLevel(GameDriver driver, string button)
    {
        GameEventsService.MakeEvent("Level_Play", quill.Val.NewInt(G.VM, WorldNavigator.GetFirstLocation()), quill.Val.NewInt(G.VM, WorldNavigator.Levels[0].id));
        driver.Until("the first level", 15, GameDriver.IsInLevel);
        Win(driver);
        driver.Wait(6);
        CloseChest();
        driver.Wait(2);
        UI.GetWindow<ProfileUpWindow>()?.Close();
        driver.Press("WinWindow", button, 20);
    }

    /// <summary>Closes the chest that opens after every second victory.</summary>
    static void CloseChest() => UI.GetWindow<ChestsOpenWindow>()?.Close();

    /// <summary>The level must not begin before the chest's window is closed, because the window would cover the fight.</summary>
    [Fact]
    public void A_chest_that_opens_as_the_player_taps_PLAY_delays_the_level()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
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
    public void A_window_opened_in_the_same_frame_as_PLAY_closes_before_the_fight()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        driver.Wait(1);
        foreach (string button in (string[])["Card/Play", "Settings"])                   // two taps in one frame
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

    /// <summary>Finds the window classes by reflection, so that new windows are tested, too.</summary>
    [Fact]
    public void All_windows_of_the_menu_close_before_a_fight()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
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
    public void A_lesson_leads_to_better_equipment_and_a_free_upgrade_once_and_again_after_a_defeat()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        Save.Progress.SetCompleted(WorldNavigator.GetFirstLocation(), WorldNavigator.Levels[0].id, true);
        Own("@outfits/vest/tier_1", "@outfits/helmet/tier_1");
        driver.Until("the lesson", 5, static () => GameDriver.Pointed != null);
        Assert.Equal(8, driver.FollowLesson());                     // one tap opens the page, each of the two items takes two taps, and the upgrade takes three
        Assert.True(Save.Tutorial.IsCompleted("FreeImprovement"));
        Assert.False(GameDriver.Sees("TutorialWindow"));
        driver.Press("ItemInfoWindow", "Card/Close");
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
        driver.Press("MainWindow", "Menu/Campaign");                                    // the player ignores the lesson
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
            driver.Until("the lesson about better equipment", 10, static () => GameDriver.Sees("LoseWindow") && GameDriver.Pointed != null);
            driver.Wait(1);
        }
    }

    [Fact]
    public void A_lesson_leads_to_the_free_upgrade_again_whenever_the_player_comes_back_to_the_arsenal()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        Save.Progress.SetCompleted(WorldNavigator.GetFirstLocation(), WorldNavigator.Levels[0].id, true);
        driver.Until("the lesson", 5, static () => GameDriver.Pointed != null);
        driver.Touch(GameDriver.Pointed!);
        for (int visit = 0; visit < 33; visit++)                    // more often than scripts can nest calls
        {
            driver.Wait(1);
            driver.Press("MainWindow", "Menu/Campaign");
            driver.Wait(3);
            Assert.False(GameDriver.Sees("TutorialWindow"));
            driver.Press("MainWindow", "Menu/Arsenal");
            driver.Until("the lesson", 3, static () => GameDriver.Pointed != null);
        }
        Assert.Equal(3, driver.FollowLesson());                     // the rifle, "Info" and "Upgrade"
        Assert.True(Save.Tutorial.IsCompleted("FreeImprovement"));
    }

    [Fact]
    public void The_lesson_about_the_season_waits_until_the_one_about_the_arsenal_is_over()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        Save.Progress.SetCompleted(WorldNavigator.GetFirstLocation(), WorldNavigator.Levels[0].id, true);
        Save.BattlePass.RollTimestamp = DateTime.UtcNow;            // otherwise, the first season would begin ten minutes later
        G.Season.AddExp(100);
        driver.Until("the lesson about the arsenal", 5, static () => GameDriver.Pointed != null);
        driver.Wait(5);
        Assert.Equal(Localization.Translate("Teach/Arsenal"), GameDriver.Text("TutorialWindow", "Place/Lesson/Text"));
        Assert.Equal(4, driver.FollowLesson());
        driver.Press("ItemInfoWindow", "Card/Close");
        driver.Press("MainWindow", "Menu/Campaign");
        driver.Until("the lesson about the season", 5, static () => GameDriver.Pointed != null);
        Assert.Equal(1, driver.FollowLesson());
        Assert.Equal(4, UI.GetWindow<MainWindow>()!.GetActiveScreen());
    }

    [Fact]
    public void The_lesson_goes_on_when_the_player_has_no_energy_for_a_level()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        Save.Progress.SetCompleted(WorldNavigator.GetFirstLocation(), WorldNavigator.Levels[0].id, true);
        G.Character.Inventory.ConsumeItem((uint)EnumStock.ENERGY, EnergyHelper.GetCurrentEnergy());
        foreach (float seconds in (float[])[0, 0, 0.8f, 3, 3])
        {
            driver.Press("MainWindow", "Pages/Content/Level/Card/Play");
            driver.Press("EnergyAddWindow", "Card/Close");
            driver.Wait(seconds);
        }
        Assert.True(GameDriver.Sees("TutorialWindow"));
        Assert.Equal(4, driver.FollowLesson());
        Assert.False(GameDriver.Sees("TutorialWindow"));
    }

    [Fact]
    public void The_loading_screen_names_the_level_even_if_an_operation_was_refused_for_lack_of_energy()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        foreach (var level in WorldNavigator.Levels.TakeWhile(static level => level.strid != "@levels/town_3"))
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
    public void The_card_of_a_boss_says_that_he_is_beaten_and_promises_no_second_reward()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        var yard = WorldNavigator.Locations[0];
        foreach (bool isBeaten in new[] { false, true })
        {
            Save.Progress.SetCompleted(yard.id, WorldNavigator.Levels[(int)yard.finish_level_index].id, isBeaten);
            driver.Press("MainWindow", "Pages/Content/Level/Boss");
            driver.Until("the card of the boss", 5, static () => GameDriver.Sees("BossDescriptionWindow"));
            Assert.Equal((isBeaten, !isBeaten), (IsSeen("Card/Strips"), IsSeen("Card/Facts/Reward")));
            driver.Press("BossDescriptionWindow", "Card/Close");
            driver.Wait(0.5f);
        }

        static bool IsSeen(string part) => GameDriver.Find("BossDescriptionWindow", part).Object.ActiveInScene;
    }

    [Fact]
    public void Going_back_to_the_map_before_a_boss_costs_no_energy()
    {
        using var driver = new GameDriver { Prepare = CompleteGameTests.Promote };
        driver.Begin("yard_5");
        driver.Until("the victory window", 200, static () => GameDriver.Sees("WinWindow"), static () =>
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
    public void The_victory_card_never_covers_the_offer_of_a_video()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        uint location = WorldNavigator.GetFirstLocation(), level = WorldNavigator.Levels[0].id;
        var upright = Host.Current.ScreenSize;
        G.TaskTracker.Track(Save.Progress.GetLevel(location, level)!);
        Host.Current.ScreenSize = new(upright.Y, upright.X);
        var window = UI.Show<WinWindow>();
        window.ShowAppear(location, level, []);                         // does not offer a video, because none is loaded yet
        driver.Until("videos", 10, Advertising.Ads.CanShow);
        driver.Wait(5);
        Assert.False(window.Transform.Find("Video")!.Object.ActiveSelf);
        window.ShowAppear(location, level, []);
        driver.Wait(5);
        Host.Current.ScreenSize = upright;
        driver.Wait(1);
        Assert.True(EdgeOf("Video", 0) > EdgeOf("Card", 1));

        float EdgeOf(string part, float height)
        {
            var rect = (RectTransform)window.Transform.Find(part)!;
            return rect.ToWorldPoint(new(0, rect.Rect.Y + rect.Rect.Height * height, 0)).Y;
        }
    }
}
