using Korvel.Autogen;
using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>Saved games of the first versions, which had eleven levels. They are in the folder "earlier" beside this file.</summary>
public class EarlierGameTests
{
    [Theory]
    [InlineData("two-levels-of-the-town", 15, "@levels/yard_5", "Yard5")]            // yard_5 did not exist yet when this game was saved
    [InlineData("all-eleven-levels", 30, "@levels/yard_5", "Yard5")]
    public void Players_of_early_versions_keep_everything_and_continue_with_the_first_new_level(string game, int stars, string next, string scene)
    {
        string folder = Directory.CreateTempSubdirectory("earlier").FullName, saved = Path.Combine(AppContext.BaseDirectory, "save", "earlier", game);
        Directory.CreateDirectory(Path.Combine(folder, "data"));
        File.Copy(Path.Combine(saved, "game.dat"), Path.Combine(folder, "data", "game.dat"));
        File.Copy(Path.Combine(saved, "preferences.json"), Path.Combine(folder, "preferences.json"));

        using var driver = new GameDriver(folder);
        driver.Until("the menu", 10, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
        Assert.Equal(stars, Save.Progress.Locations.Sum(static location => location.GetStars()));
        Assert.Equal(Enumerable.Range(0, 5), Save.Progress.Locations.Select(static location => BossHelper.GetBossIndex(location.BossConf)));
        Assert.Equal(next, G.Configs.Get<ConfLevel>(Save.Progress.EnsureLocation(WorldNavigator.GetCurrentLocation().id).GetEnabledLevel()).strid);

        var character = G.Character;
        string[] has = [.. character.Equipment.Slots.Where(static slot => slot.Occupied).Select(static slot => slot.Item)
            .Concat(character.Inventory.GetAllItems()).Select(static item => item.Equipment?.strid ?? "")];
        foreach (string thing in new[] { "@weapons/pistol/tier_1", "@weapons/rifle/tier_1", "@weapons/shotgun/tier_1", "@outfits/helmet/tier_1", "@outfits/vest/tier_1" })
            Assert.Contains(thing, has);

        driver.Until("no window covers the menu", 40, static () => !GameDriver.Sees("ChestsOpenWindow") && !GameDriver.Sees("ProfileUpWindow"), () =>
        {
            foreach (var (window, path) in new[] { ("ChestsOpenWindow", "Claim"), ("ChestsOpenWindow", "Next"), ("ProfileUpWindow", "Take") })
                if (GameDriver.Sees(window) && GameDriver.Find(window, path) is { Object.ActiveInScene: true } button && button.GetComponentInChildren<Button>() is { CanBePressed: true })
                {
                    driver.Touch(button);
                    break;
                }
        });
        driver.Play();
        Assert.Equal(scene, Scenes.Active.Name);
    }
}
