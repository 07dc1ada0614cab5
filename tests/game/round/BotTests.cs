using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Settings;

namespace Korvel.Vosk.Tests;

public class BotTests
{
    /// <summary>The bot plays the game by itself. Developers start it in the cheats window.</summary>
    [Fact]
    public void The_bot_succeeds_in_all_its_tests()
    {
        using var driver = new GameDriver();
        BuildSettings.CHEATS_ENABLE = true;
        CompleteGameTests.Begin(driver);
        driver.Press("CheatsWindow", "Open");
        var bot = CheatsBotSection.Bot;
        foreach (var test in G.Configs.Get<ConfBot>("@bot/bot").tests.AsEnumerable().Reverse())    // "Win a level" comes last, because it leaves windows open
            bot.Tests.Add(new(test));
        driver.Press("CheatsWindow", "Menu/Bot/Speed");
        driver.Press("CheatsWindow", "Menu/Bot/Start");
        Assert.True(bot.IsActivated);
        driver.Until("the bot has finished", 300, () => !bot.IsActivated);
        Assert.All(bot.Tests, static test => Assert.Equal((test.Config.name, EnumResult.SUCCESS), (test.Config.name, test.Result)));
        Assert.Equal(1, Clock.Scale);
    }

    [Fact]
    public void The_bot_marks_a_broken_test_as_failed_and_runs_the_next_one()
    {
        using var driver = new GameDriver { Expected = "bot." };
        BuildSettings.CHEATS_ENABLE = true;
        CompleteGameTests.Begin(driver);
        driver.Press("CheatsWindow", "Open");
        var (bot, known) = (CheatsBotSection.Bot, G.Configs.Get<ConfBot>("@bot/bot").tests);
        bot.Tests.Add(new(known[0], [99], true));                                 // there is no level 99
        foreach (string name in new[] { "Shoot", "Nowhere" })                     // "Shoot" fails in the menu, "Nowhere" does not exist
            bot.Tests.Add(new(new() { name = name, script = new() { module = "bot", fn = "bot." + name } }));
        bot.Tests.Add(new(known[1], [], isActive: false));
        bot.Tests.Add(new(known[1]));
        driver.Press("CheatsWindow", "Menu/Bot/Start");
        driver.Until("the bot has finished", 30, () => !bot.IsActivated);
        Assert.Equal([EnumResult.FAIL, EnumResult.FAIL, EnumResult.FAIL, EnumResult.NONE, EnumResult.SUCCESS], bot.Tests.Select(static test => test.Result));
    }

    /// <summary>Plays all levels in turn, with the windows between them. No window may block the player.</summary>
    [Fact]
    public void The_bot_plays_the_whole_campaign()
    {
        using var driver = new GameDriver();
        BuildSettings.CHEATS_ENABLE = true;
        CompleteGameTests.Begin(driver);
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.ENERGY, 1000));
        var (bot, levels) = (CheatsBotSection.Bot, WorldNavigator.Levels.Count);
        driver.Press("CheatsWindow", "Open");
        for (int i = 0; i < levels; i++)
            bot.Tests.Add(new(G.Configs.Get<ConfBot>("@bot/bot").tests[0], [0], true));
        driver.Press("CheatsWindow", "Menu/Bot/Start");
        driver.Until("the bot has finished", 60 * levels, () => !bot.IsActivated || bot.Tests.Exists(static test => test.Result == EnumResult.FAIL));
        Assert.Equal(levels, Save.Progress.GetCompletedLevels());
    }

    /// <summary>If the player falls, the script of the level must stop waiting for the next stage.</summary>
    [Theory]
    [InlineData("yard_1")]          // an ordinary level; the other four have a boss and their own scripts
    [InlineData("town_6")]
    [InlineData("snow_6")]
    [InlineData("river_5")]
    [InlineData("deep_4")]
    public void A_player_who_falls_on_the_run_to_a_stage_loses_the_level(string level)
    {
        using var driver = new GameDriver();
        driver.Begin(level);
        Assert.Equal("run", GameDriver.State(GameDriver.Unit));
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 10, static () => GameDriver.Sees("ReviveWindow"));
        driver.Until("the defeat", 20, static () => GameDriver.Sees("LoseWindow"));
    }

    /// <summary>After the defeat, the game has to show its hint about grenades, not the one that tells players to hide.</summary>
    [Fact]
    public void A_player_who_only_hides_falls_to_a_grenade_and_reads_why()
    {
        using var driver = new GameDriver();
        driver.Begin("yard_5");
        driver.Until("the offer of a second life", 200, static () => GameDriver.Sees("ReviveWindow"));
        driver.Until("the defeat", 20, static () => GameDriver.Sees("LoseWindow"));
        Assert.Equal(Localization.Translate("Lose/Grenade/Hint"), GameDriver.Text("LoseWindow", "Card/Hint"));
    }

    /// <summary>A grenade that the player threw before he fell can still end a part of the fight against Havrik, the last boss.</summary>
    [Fact]
    public void A_player_who_falls_just_before_a_part_of_the_last_fight_ends_loses_the_level()
    {
        using var driver = new GameDriver();
        driver.Begin("deep_4");
        driver.Until("the first part of the boss", 60, static () => GameDriver.Enemies.Exists(IsBoss));
        GameDriver.Strike(GameDriver.Enemies.Find(IsBoss));
        driver.Step();
        driver.Until("the second part of the boss", 60, static () => GameDriver.Enemies.Exists(IsBoss));
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 10, static () => GameDriver.Sees("ReviveWindow"));
        GameDriver.Strike(GameDriver.Enemies.Find(IsBoss));
        driver.Until("the defeat", 30, static () => GameDriver.Sees("LoseWindow"));

        // Whether the enemy is Havrik, and can lose health now.
        static bool IsBoss(Entity enemy) => enemy.Get<ecs.Unit>().proto!.strid == "@units/havrik"
            && enemy.TryGet(out ecs.ImmortalHealthActivator end) && end.HealthForActivate < enemy.Get<ecs.Health>().Current;
    }

    /// <summary>While the camera moves to a boss, all buttons slide off the screen. The pause button has to be back in the next level.</summary>
    [Fact]
    public void The_next_level_can_be_paused_after_leaving_one_while_the_camera_moved_to_a_boss()
    {
        using var driver = new GameDriver();
        PlayUntilBossAppears(driver);
        Keyboard.Current.Press(Keyboard.Escape);
        driver.Press("LevelPauseWindow", "Panel/Card/Map");
        driver.Press("SimpleConfirmationWindow", "Card/Answers/Yes");
        driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow"));
        Assert.False(GameDriver.Sees("TransformContainerWindow"));
        driver.Play();
        driver.Press("LevelPauseWindow", "Pause");
    }

    /// <summary>While the camera moves to a boss, an invisible window waits for a tap. This window has to close with the level.</summary>
    [Fact]
    public void Leaving_a_level_while_the_camera_moves_to_a_boss_leads_to_the_menu()
    {
        using var driver = new GameDriver();
        driver.Begin("yard_6");
        driver.Until("the camera moves to the boss", 200, static () => GameDriver.Sees("ScreenTouchWindow"), () => driver.Fight());
        GameEventsService.MakeEvent("LevelPauseWnd_GoMenuClick", 1);
        driver.Until("the menu", 15, static () => GameDriver.Sees("MainWindow"));
        Assert.False(GameDriver.Sees("ScreenTouchWindow"));
    }

    [Fact]
    public void Hits_show_their_numbers_again_after_the_camera_has_shown_a_boss()
    {
        using var driver = new GameDriver();
        float height = PlayUntilBossAppears(driver);
        Assert.False(GameDriver.Sees("FloatTextWindow"));
        driver.Until("the camera is back", 20, () => PauseHeight < height + 1);
        Assert.True(GameDriver.Sees("FloatTextWindow"));
    }

    static float PauseHeight => GameDriver.Find("LevelPauseWindow", "Pause").Position.Y;

    /// <summary>Plays until the first boss appears and the pause button slides away. Returns the button's usual y coordinate.</summary>
    static float PlayUntilBossAppears(GameDriver driver)
    {
        driver.Begin("yard_6");
        float height = PauseHeight;
        driver.Until("the camera moves to the boss", 60, () => PauseHeight > height + 20);
        return height;
    }

    [Fact]
    public void Restarting_a_boss_level_does_not_show_his_card_again()
    {
        using var driver = new GameDriver();
        driver.Begin("yard_6");
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the defeat", 30, static () => GameDriver.Sees("LoseWindow"));
        driver.Press("LoseWindow", "Restart");
        driver.Until("the level", 15, GameDriver.IsInLevel);
    }
}
