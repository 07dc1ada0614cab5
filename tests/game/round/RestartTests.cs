using Korvel.Autogen;
using Korvel.Logs;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public class RestartTests
{
    [Fact]
    public void A_player_counts_as_new_until_he_has_answered_the_first_question()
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
                driver.Until("the question at the first start", 10, static () => GameDriver.Sees("GDPRWindow"));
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
    public void Every_section_of_the_saved_game_is_listed_in_SavedSections()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        // ITimeReward is left out, because it is saved only if the build switches it on.
        var sections = typeof(G).Assembly.GetTypes().Where(static type => type.IsClass && type.IsAssignableTo(typeof(IPersistent)) && !type.IsAssignableTo(typeof(ITimeReward)));
        Assert.Empty(sections.Except(G.SavedSections.Select(static section => section.GetType())).Select(static type => $"{type.Name} is not in G.SavedSections"));
    }

    [Fact]
    public void Unclaimed_season_rewards_are_shown_in_the_menu_after_the_season_has_ended()
    {
        string folder = Directory.CreateTempSubdirectory("season").FullName;
        long money;
        using (var driver = new GameDriver(folder))
        {
            CompleteGameTests.Begin(driver);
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
            driver.Press("RewardOpenWindow", "Next", 15);
            driver.Press("RewardOpenWindow", "Next");
            driver.Press("RewardOpenWindow", "Claim");
            driver.Wait(2);
            Assert.False(GameDriver.Sees("RewardOpenWindow"));
            Assert.Equal(money + 50, Money());
        }
    }

    static long Money() => G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);
}
