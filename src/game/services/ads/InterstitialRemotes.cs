// When a video may come between, and where. Whoever runs the game can change both from afar.

namespace InterstitialRemotes;

/// <summary>-1 as the last level or the daily cap means that there is none.</summary>
public struct InterstitialSettings
{
    public int start_level;

    /// <summary>Seconds between two videos.</summary>
    public float interval;

    public int max_level, daily_cap;

    public static InterstitialSettings Default => new() { start_level = 2, interval = 180, max_level = 50, daily_cap = 50 };

    public static InterstitialSettings Get() => RemoteRule.Get(RemoteConfigs.INTERSTITIAL_SETTING, Default, "InterstitialSettings");

    /// <summary>The level is the number of those that were won.</summary>
    public readonly bool CanShow(int currentLevel, double timeFromLastShow, int showedToday) =>
        start_level < currentLevel && (currentLevel < max_level || max_level == -1)
        && interval < timeFromLastShow
        && (daily_cap == -1 || showedToday < daily_cap);
}

/// <summary>Whoever owns a placement looks at its switch before asking for a video.</summary>
public struct InterstitialPlacements
{
    public bool LevelEnd, StartLevel, WinExit, LevelExit, MenuButtons;

    public static InterstitialPlacements Default => new() { LevelEnd = true };

    public static InterstitialPlacements Get() => RemoteRule.Get(RemoteConfigs.INTERSTITIAL_PLACEMENTS, Default, "InterstitialPlacements");
}
