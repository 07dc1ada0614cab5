using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Settings;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public class BotTests
{
    /// <summary>Started by the finger, as a developer would.</summary>
    [Fact]
    public void The_bot_succeeds_in_all_its_tests()
    {
        using var driver = new GameDriver();
        BuildSettings.CHEATS_ENABLE = true;
        RoundTests.Begin(driver);
        driver.Press("CheatsWindow", "Open");
        var bot = CheatsBotSection.Bot;
        foreach (var test in G.Configs.Get<ConfBot>("@bot/bot").tests.AsEnumerable().Reverse())    // levels last: they leave windows open
            bot.Tests.Add(new(test));
        driver.Press("CheatsWindow", "Menu/Bot/Speed");
        driver.Press("CheatsWindow", "Menu/Bot/Start");
        Assert.True(bot.IsActivated);
        driver.Until("the bot is done", 300, () => !bot.IsActivated);
        Assert.All(bot.Tests, static test => Assert.Equal((test.Config.name, EnumResult.SUCCESS), (test.Config.name, test.Result)));
        Assert.Equal(1, Clock.Scale);
    }

    [Fact]
    public void A_test_that_breaks_or_cannot_begin_has_failed_and_the_next_one_runs()
    {
        using var driver = new GameDriver { Expected = "bot." };
        BuildSettings.CHEATS_ENABLE = true;
        RoundTests.Begin(driver);
        driver.Press("CheatsWindow", "Open");
        var (bot, known) = (CheatsBotSection.Bot, G.Configs.Get<ConfBot>("@bot/bot").tests);
        bot.Tests.Add(new(known[0], [99], true));
        foreach (string name in new[] { "Shoot", "Nowhere" })                     // fails in the menu; there is none
            bot.Tests.Add(new(new() { name = name, script = new() { module = "bot", fn = "bot." + name } }));
        bot.Tests.Add(new(known[1], [], isActive: false));
        bot.Tests.Add(new(known[1]));
        driver.Press("CheatsWindow", "Menu/Bot/Start");
        driver.Until("the bot is done", 30, () => !bot.IsActivated);
        Assert.Equal([EnumResult.FAIL, EnumResult.FAIL, EnumResult.FAIL, EnumResult.NONE, EnumResult.SUCCESS], bot.Tests.Select(static test => test.Result));
    }

    /// <summary>Every level one after the other, with all windows between them: nothing may hold a player up.</summary>
    [Fact]
    public void The_bot_plays_the_whole_campaign()
    {
        using var driver = new GameDriver();
        BuildSettings.CHEATS_ENABLE = true;
        RoundTests.Begin(driver);
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.ENERGY, 1000));
        var (bot, levels) = (CheatsBotSection.Bot, WorldNavigator.Levels.Count);
        driver.Press("CheatsWindow", "Open");
        for (int i = 0; i < levels; i++)
            bot.Tests.Add(new(G.Configs.Get<ConfBot>("@bot/bot").tests[0], [0], true));
        driver.Press("CheatsWindow", "Menu/Bot/Start");
        driver.Until("the bot is done", 60 * levels, () => !bot.IsActivated || bot.Tests.Exists(static test => test.Result == EnumResult.FAIL));
        Assert.Equal(levels, Save.Progress.GetCompletedLevels());
    }

    /// <summary>The bosses' levels have scripts of their own, which wait for what then never comes.</summary>
    [Theory]
    [InlineData("yard_1")]
    [InlineData("town_6")]
    [InlineData("snow_6")]
    [InlineData("river_5")]
    [InlineData("deep_4")]
    public void Who_falls_on_the_way_to_a_stage_can_still_lose_the_level(string level)
    {
        using var driver = new GameDriver();
        driver.Begin(level);
        Assert.Equal("run", GameDriver.State(GameDriver.Unit));
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the second life", 10, static () => GameDriver.Sees("ReviveWindow"));
        driver.Until("the defeat", 20, static () => GameDriver.Sees("LoseWindow"));
    }

    /// <summary>He is told how to come out in time, not to hide.</summary>
    [Fact]
    public void Who_only_hides_falls_to_a_grenade_and_learns_why()
    {
        using var driver = new GameDriver();
        driver.Begin("yard_5");
        driver.Until("the second life", 200, static () => GameDriver.Sees("ReviveWindow"));
        driver.Until("the defeat", 20, static () => GameDriver.Sees("LoseWindow"));
        Assert.Equal(Localization.Translate("Lose/Grenade/Hint"), GameDriver.Text("LoseWindow", "Card/Hint"));
    }

    /// <summary>Havrik's armour would burst while the player is still asked whether he gets up.</summary>
    [Fact]
    public void Who_falls_just_before_a_part_of_the_last_boss_can_still_lose_the_level()
    {
        using var driver = new GameDriver();
        driver.Begin("deep_4");
        driver.Until("the first part", 60, static () => GameDriver.Enemies.Exists(IsBoss));
        GameDriver.Strike(GameDriver.Enemies.Find(IsBoss));
        driver.Step();
        driver.Until("the second part", 60, static () => GameDriver.Enemies.Exists(IsBoss));
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the second life", 10, static () => GameDriver.Sees("ReviveWindow"));
        GameDriver.Strike(GameDriver.Enemies.Find(IsBoss));          // a grenade that was in the air
        driver.Until("the defeat", 30, static () => GameDriver.Sees("LoseWindow"));

        // As long as he can lose health.
        static bool IsBoss(Entity enemy) => enemy.Get<ecs.Unit>().proto!.strid == "@units/havrik"
            && enemy.Has<ecs.ImmortalHealthActivator>() && enemy.Get<ecs.ImmortalHealthActivator>().HealthForActivate < enemy.Get<ecs.Health>().Current;
    }

    /// <summary>What belongs to the fight is sliding out of the picture then, and the boss's name comes in.</summary>
    [Fact]
    public void Who_leaves_while_the_view_rides_to_a_boss_can_pause_the_next_level()
    {
        using var driver = new GameDriver();
        RideToBoss(driver);
        Keyboard.Current.Press(Keyboard.Escape);
        driver.Press("LevelPauseWindow", "Panel/Card/Map");
        driver.Press("SimpleConfirmationWindow", "Card/Answers/Yes");
        driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow"));
        Assert.False(GameDriver.Sees("TransformContainerWindow"));
        driver.Play();
        driver.Press("LevelPauseWindow", "Pause");
    }

    [Fact]
    public void After_a_boss_was_met_hits_show_their_numbers()
    {
        using var driver = new GameDriver();
        float height = RideToBoss(driver);
        Assert.False(GameDriver.Sees("FloatTextWindow"));
        driver.Until("its end", 20, () => PauseHeight < height + 1);
        Assert.True(GameDriver.Sees("FloatTextWindow"));
    }

    static float PauseHeight => GameDriver.Find("LevelPauseWindow", "Pause").Position.Y;

    /// <summary>Begins the first boss's level and stops as the view rides to him. Returns how high the button for a pause stands otherwise.</summary>
    static float RideToBoss(GameDriver driver)
    {
        driver.Begin("yard_6");
        float height = PauseHeight;
        driver.Until("the ride", 60, () => PauseHeight > height + 20);
        return height;
    }

    [Fact]
    public void Who_tries_a_boss_again_needs_not_see_his_card_again()
    {
        using var driver = new GameDriver();
        driver.Begin("yard_6");
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the defeat", 30, static () => GameDriver.Sees("LoseWindow"));
        driver.Press("LoseWindow", "Restart");
        driver.Until("the level", 15, GameDriver.IsInLevel);
    }
}
