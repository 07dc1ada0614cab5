using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Does what players do between the levels of a campaign.</summary>
static class Journey
{
    /// <summary>For each level that unlocks an operation: the name of the operation's card, and the number of its button.</summary>
    static readonly Dictionary<int, (string Card, int Number)> Operations = new() { [8] = ("DeadCalm", 1), [14] = ("LongWatch", 2), [18] = ("HoldTheMast", 3) };

    /// <summary>The buttons that close windows on the way to the menu, in the order in which they are tried.</summary>
    public static readonly (string Window, string Path)[] Ways =
    [
        ("ChestsOpenWindow", "Claim"), ("ChestsOpenWindow", "Next"), ("UnlockWeaponWindow", "Buttons/Take"), ("UnlockFeaturesWindow", "Close"),
        ("BossDescriptionWindow", "Take"), ("BossDescriptionWindow", "Card/Close"), ("ProfileUpWindow", "Take"), ("RateUsWindow", "Card/Close"),
        ("CampaignEndWindow", "Close"), ("WinWindow", "Map"), ("WinWindow", "Customize"), ("LoseWindow", "Ways/Map"), ("EnergyAddWindow", "Card/Close"),
    ];

    /// <summary>Starts a new or a saved game, and waits for the menu. Seasons begin only when <see cref="BeginSeason"/> is called.</summary>
    public static GameDriver Begin(string folder, int seed)
    {
        DelaySeason(folder);
        var driver = new GameDriver(folder, seed);
        driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible, () => TryTouch(driver, "GDPRWindow", "Card/Accept"));
        return driver;
    }

    public static void DelaySeason(string folder) =>
        File.WriteAllText(Path.Combine(folder, Remote.FileRemoteService.FileName), $"{RemoteConfigs.TIME_UNTIL_FIRST_BATTLE_PASS} = 999:00:00:00");

    /// <summary>Begins a level from the menu, even if it was won before.</summary>
    public static void BeginLevel(GameDriver driver, int level)
    {
        var conf = WorldNavigator.Levels[level - 1];
        GameEventsService.MakeEvent("Level_Play", quill.Val.NewInt(G.VM, WorldNavigator.GetLocationOf(conf)!.id), quill.Val.NewInt(G.VM, conf.id));
        driver.Until($"level {level}", 40, GameDriver.IsInLevel,
            () => TryTouch(driver, "BossDescriptionWindow", "Card/Close"));
    }

    /// <summary>Closes all windows in front of the menu, and waits until no more appear.</summary>
    public static void GoHome(GameDriver driver)
    {
        float quiet = 0;
        for (float left = 90; quiet < 2; left -= 0.1f)
        {
            if (left <= 0)
                throw new TimeoutException($"The menu cannot be reached from {string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name))}");
            driver.Wait(0.1f);
            UI.GetWindow<RewardOpenWindow>()?.Close();
            bool isHome = GameDriver.Sees("MainWindow") && !Ways.Any(static way => GameDriver.Sees(way.Window));
            quiet = isHome ? quiet + 0.1f : 0;
            foreach (var (window, path) in Ways)
                if (TryTouch(driver, window, path))
                    break;
        }
    }

    /// <summary>Taps a button. Returns false if the button is missing, covered or disabled.</summary>
    public static bool TryTouch(GameDriver driver, string window, string path)
    {
        if (!GameDriver.Sees(window))
            return false;
        if (UI.GetVisibleStack().Single(seen => seen.Name == window).Transform.Find(path) is not { Object.ActiveInScene: true } button)
            return false;
        if (button.GetComponentInChildren<Button>() is not { CanBePressed: true } || !GameDriver.IsHit(button))
            return false;
        driver.Touch(button);
        return true;
    }

    /// <summary>Ends the current season, and begins the next one at once.</summary>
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

    /// <summary>Plays the operation that this level unlocks, if there is one, and takes its reward.</summary>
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
        driver.Until("the reward", 20, static () => GameDriver.Sees("RewardOpenWindow"));
        GoHome(driver);
    }

    /// <summary>Heals the player and his cover if they have little health.</summary>
    public static void Mend()
    {
        if (!GameDriver.Unit.IsAlive)
            return;
        foreach (var hurt in new[] { GameDriver.Unit, GameDriver.Unit.Get<ecs.CurrentCover>().Entity })
            if (hurt.TryGet(out ecs.Health health) && health.IsAlive && health.Current < health.Max * 0.35f)
                hurt.Get<ecs.Health>().Current = health.Max * 0.45f;      // less than half, because a victory with half of his health earns the player a star
    }

    /// <summary>Uses the last ability or booster in the row of buttons, if the player is in cover.</summary>
    public static void UseAbility(GameDriver driver)
    {
        if (driver.IsDown || GameDriver.State(GameDriver.Unit) != "cover")
            return;
        if (Scenes.FindAll<BoosterView>().LastOrDefault(static view => view.Object.ActiveInScene) is { } ability)
            driver.Touch(ability.Transform);
    }
}
