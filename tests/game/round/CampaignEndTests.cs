using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public class CampaignEndTests
{
    [Fact]
    public void A_window_announces_the_end_of_the_campaign_and_every_level_can_be_played_again()
    {
        using var driver = new GameDriver(scene: new("kind-breaker"));
        Assert.True(driver.Begin(LevelList.Numbers.Last()));
        Assert.Equal(LevelList.Numbers.Count(), WorldNavigator.Levels.Count);
        CompleteGameTests.Win(driver);
        driver.Press("BossDescriptionWindow", "Take", 20);
        driver.Press("ProfileUpWindow", "Take");
        driver.Press("WinWindow", "Customize", 20);
        Assert.False(GameDriver.Sees("LoadLevelWindow"));
        driver.Press("CampaignEndWindow", "Close");

        // The menu offers the last level again.
        AwaitMenu(driver);
        driver.Play();
        GameEventsService.MakeEvent("LevelPauseWnd_GoMenuClick", 1);
        AwaitMenu(driver);

        // All earlier levels can be chosen on the maps.
        for (int i = 1; i < WorldNavigator.Locations.Count; i++)
            driver.Press("MainWindow", "Pages/Content/Level/Earlier");
        driver.Touch(GameDriver.Find("MainWindow", "Pages/Content/Level/Map").GetComponentsInChildren<MapLevelView>()[1].Transform);
        driver.Press("LevelInfoWindow", "Card/Play");
        driver.Until("the loading screen", 5, static () => GameDriver.Sees("LoadLevelWindow"));
        Assert.Equal("NORDKAI YARD", GameDriver.Text("LoadLevelWindow", "Title"));
        driver.Until("the level", 15, GameDriver.IsInLevel);
        Assert.Equal("Yard2", Scenes.Active.Name);
    }

    static void AwaitMenu(GameDriver driver)
    {
        driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow"));
        driver.Wait(1.5f);
        while (GameDriver.Sees("ProfileUpWindow"))
        {
            driver.Press("ProfileUpWindow", "Take");
            driver.Wait(1.5f);
        }
    }
}
