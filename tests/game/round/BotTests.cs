using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Settings;

namespace Korvel.Vosk.Tests;

public class BotTests
{
    /// <summary>Started by the finger, as a developer would.</summary>
    [Fact]
    public void The_bot_succeeds_in_all_its_tests()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("bot").FullName);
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
}
