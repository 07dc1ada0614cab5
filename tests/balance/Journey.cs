using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>What happens between the levels of a campaign, whoever plays it: the way home, special operations, the first season.</summary>
static class Journey
{
    /// <summary>Operations by the level after which they open.</summary>
    static readonly Dictionary<int, (string Card, int Number)> Operations = new() { [8] = ("DeadCalm", 1), [14] = ("LongWatch", 2), [18] = ("HoldTheMast", 3) };

    /// <summary>How one gets past each window, in this order.</summary>
    public static readonly (string Window, string Path)[] Ways =
    [
        ("ChestsOpenWindow", "Claim"), ("ChestsOpenWindow", "Next"), ("UnlockWeaponWindow", "Buttons/Take"), ("UnlockFeaturesWindow", "Close"),
        ("BossDescriptionWindow", "Take"), ("BossDescriptionWindow", "Card/Close"), ("ProfileUpWindow", "Take"), ("RateUsWindow", "Card/Close"),
        ("CampaignEndWindow", "Close"), ("WinWindow", "Map"), ("WinWindow", "Customize"), ("LoseWindow", "Ways/Map"), ("EnergyAddWindow", "Card/Close"),
    ];

    /// <summary>
    /// Begins a game there, or goes on with one. Its first season does not begin by the clock of the computer: on a slow one it would
    /// have begun before <see cref="BeginSeason"/>, which would then end it.
    /// </summary>
    public static GameDriver Begin(string folder, int seed)
    {
        DelaySeason(folder);
        var driver = new GameDriver(folder, seed);
        driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible, () => TryTouch(driver, "GDPRWindow", "Card/Accept"));
        return driver;
    }

    public static void DelaySeason(string folder) =>
        File.WriteAllText(Path.Combine(folder, Remote.FileRemoteService.FileName), $"{RemoteConfigs.TIME_UNTIL_FIRST_BATTLE_PASS} = 999:00:00:00");

    /// <summary>Begins a level from the menu, also one that has been won before.</summary>
    public static void BeginLevel(GameDriver driver, int level)
    {
        var conf = WorldNavigator.Levels[level - 1];
        GameEventsService.MakeEvent("Level_Play", quill.Val.NewInt(G.VM, WorldNavigator.GetLocationOf(conf)!.id), quill.Val.NewInt(G.VM, conf.id));
        driver.Until($"level {level}", 40, GameDriver.IsInLevel,
            () => TryTouch(driver, "BossDescriptionWindow", "Card/Close"));
    }

    /// <summary>Past everything that the game shows on the way to its menu.</summary>
    public static void GoHome(GameDriver driver)
    {
        float quiet = 0;
        for (float left = 90; quiet < 2; left -= 0.1f)
        {
            if (left <= 0)
                throw new TimeoutException($"The way to the menu ends at {string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name))}");
            driver.Wait(0.1f);
            UI.GetWindow<RewardOpenWindow>()?.Close();
            bool isHome = GameDriver.Sees("MainWindow") && !Ways.Any(static way => GameDriver.Sees(way.Window));
            quiet = isHome ? quiet + 0.1f : 0;
            foreach (var (window, path) in Ways)
                if (TryTouch(driver, window, path))
                    break;
        }
    }

    /// <summary>False while the button is not there, lies under something else, or cannot be pressed yet.</summary>
    public static bool TryTouch(GameDriver driver, string window, string path)
    {
        if (!GameDriver.Sees(window) || UI.GetVisibleStack().Single(seen => seen.Name == window).Transform.Find(path) is not { Object.ActiveInScene: true } button
            || button.GetComponentInChildren<Button>() is not { CanBePressed: true } || !GameDriver.IsHit(button))
            return false;
        driver.Touch(button);
        return true;
    }

    /// <summary>The first season begins after ten minutes of play, the others when the one before them is over.</summary>
    public static void BeginSeason()
    {
        if (Save.BattlePass.IsActiveState())
        {
            Save.BattlePass.EndTimestamp = DateTime.UtcNow.AddSeconds(-1);
            G.Season.Roll();
        }
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        G.Season.Roll();
    }

    /// <summary>Plays the operation that opens after this level, if one does, up to its pay.</summary>
    public static void PlayOperation(GameDriver driver, int level, Action<Func<bool>> fightWhile)
    {
        if (!Operations.TryGetValue(level, out var operation))
            return;
        driver.Press("MainWindow", "Menu/Operations");
        driver.Press("MainWindow", $"Pages/Content/Operations/List/Cards/{operation.Card}/PlayOperationButton_{operation.Number}");
        driver.Until("the operation", 15, static () => GameDriver.Sees("OperationWindow") && !GameDriver.Sees("LoadLevelWindow"));
        fightWhile(static () => GameDriver.Sees("OperationWindow") && !GameDriver.Text("OperationWindow", "Goal/Header").EndsWith(" 7", StringComparison.Ordinal));
        driver.Press("LevelPauseWindow", "Pause");
        driver.Press("LevelPauseWindow", "Panel/Card/Map");
        driver.Until("the pay", 20, static () => GameDriver.Sees("RewardOpenWindow"));          // it is won, so he is not asked
        GoHome(driver);
    }

    /// <summary>Where it is about what somebody earns, he never falls; but whoever would have fallen has no star for his health.</summary>
    public static void Mend()
    {
        if (!GameDriver.Unit.IsAlive)
            return;
        foreach (var hurt in new[] { GameDriver.Unit, GameDriver.Unit.Get<ecs.CurrentCover>().Entity })
            if (hurt.IsAlive && hurt.Has<ecs.Health>() && hurt.Get<ecs.Health>() is { IsAlive: true } health && health.Current < health.Max * 0.35f)
                hurt.Get<ecs.Health>().Current = health.Max * 0.45f;
    }

    /// <summary>The last of his abilities, from behind the cover.</summary>
    public static void UseAbility(GameDriver driver)
    {
        if (!driver.IsDown && GameDriver.State(GameDriver.Unit) == "cover" && Scenes.FindAll<BoosterView>().LastOrDefault(static view => view.Object.ActiveInScene) is { } ability)
            driver.Touch(ability.Transform);
    }
}
