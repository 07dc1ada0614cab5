using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Logs;
using Korvel.Settings;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>What happens between two runs of the game.</summary>
public class ReturnTests
{
    [Fact]
    public void Who_leaves_at_the_first_question_counts_as_new_until_he_has_answered()
    {
        string folder = Directory.CreateTempSubdirectory("question").FullName;
        var counted = new List<string>();
        for (int run = 0; run < 3; run++)
        {
            using var driver = new GameDriver(folder);
            Log.OnInfo = line =>
            {
                if (line.Contains("first_enter", StringComparison.Ordinal))
                    counted.Add($"run {run}");
            };
            if (run < 2)
                driver.Until("the question", 10, static () => GameDriver.Sees("GDPRWindow"));
            if (run == 1)
                driver.Press("GDPRWindow", "Card/Accept");
            if (run > 0)
                driver.Until("the menu", 10, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
            driver.Quit();
            Log.OnInfo = null;
        }
        Assert.Equal(["run 1"], counted);
    }

    [Fact]
    public void Every_section_is_saved()
    {
        using var driver = new GameDriver();
        RoundTests.Begin(driver);
        // A build need not have the rewards for coming back.
        var sections = typeof(G).Assembly.GetTypes().Where(static type => type.IsClass && type.IsAssignableTo(typeof(IPersistent)) && !type.IsAssignableTo(typeof(ITimeReward)));
        Assert.Empty(sections.Except(G.SavedSections.Select(static section => section.GetType())).Select(static type => $"{type.Name} is not in G.SavedSections"));
    }

    [Fact]
    public void What_was_left_of_a_season_that_ended_meanwhile_is_shown_in_the_menu()
    {
        string folder = Directory.CreateTempSubdirectory("season").FullName;
        long money;
        using (var driver = new GameDriver(folder))
        {
            RoundTests.Begin(driver);
            Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
            driver.Until("the season", 3, static () => Save.BattlePass.IsActiveState());
            G.Season.AddExp(10);
            money = Money();
            Save.BattlePass.EndTimestamp = DateTime.UtcNow.AddSeconds(1);
            driver.Quit();
        }
        Thread.Sleep(1000);
        using (var driver = new GameDriver(folder))
        {
            driver.Press("RewardOpenWindow", "Next", 15);               // two things, one after the other
            driver.Press("RewardOpenWindow", "Next");
            driver.Press("RewardOpenWindow", "Claim");
            driver.Wait(2);
            Assert.False(GameDriver.Sees("RewardOpenWindow"));
            Assert.Equal(money + 50, Money());
        }
    }

    /// <summary>Only developers get these, until the rewards are wanted for all.</summary>
    [Fact]
    public void A_developer_who_comes_back_is_paid_for_the_hours_and_the_day_and_plays_on()
    {
        string folder = Directory.CreateTempSubdirectory("away").FullName;
        using (var driver = new GameDriver(folder))
        {
            BuildSettings.CHEATS_ENABLE = true;
            RoundTests.Begin(driver);
            driver.Wait(2);                                             // nothing for who comes for the first time
            long money = Money();
            driver.Press("CheatsWindow", "Open");
            for (int i = 0; i < 3; i++)
                driver.Press("CheatsWindow", "Menu/Coins");
            Assert.Equal(money + 3000, Money());
            driver.Quit();
        }
        using (var driver = new GameDriver(folder))
        {
            BuildSettings.CHEATS_ENABLE = true;
            driver.Until("the saved game", 10, static () => G.ECS != null);
            Save.GlobalTime.LastEntryTime = Save.GlobalTime.LastEntryTime.AddHours(-3.01);
            long money = Money();
            driver.Until("the menu", 15, static () => GameDriver.Sees("MainWindow"));
            UI.Show<EnergyAddWindow>();
            driver.Until("the menu stands", 15, static () => !G.MainLoaderIsVisible);
            driver.Wait(1);
            Assert.False(GameDriver.Sees("OfflineWindow"));             // one thing at a time
            driver.Press("EnergyAddWindow", "Card/Close");
            driver.Press("OfflineWindow", "Card/Choice/Video/Button", 15);
            VideoTests.Watch(driver);
            driver.Press("DailyWindow", "Card/Choice/Take/Button", 15);
            Assert.Contains(Money() - money, new long[] { 150, 120 });  // thirty, five times or four
            driver.Press("MainWindow", "Pages/Content/Level/Card/Play", 15);
            driver.Until("the level", 15, GameDriver.IsInLevel);
        }
    }

    static long Money() => G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);
}
