// Rules for full-screen advertisements: when they may appear, and where.
namespace InterstitialRemotes;

/// <summary>Says when full-screen advertisements may appear. A max_level or daily_cap of -1 means no limit.</summary>
public struct InterstitialSettings
{
    public int start_level;

    /// <summary>Seconds that must pass between two advertisements.</summary>
    public float interval;

    public int max_level, daily_cap;

    public static InterstitialSettings Default => new() { start_level = 2, interval = 180, max_level = 50, daily_cap = 50 };

    public static InterstitialSettings Get() => RemoteRule.Get(RemoteConfigs.INTERSTITIAL_SETTING, Default, "InterstitialSettings");

    /// <param name="currentLevel">Number of levels that the player has won.</param>
    public readonly bool CanShow(int currentLevel, double timeFromLastShow, int showedToday)
    {
        if (currentLevel <= start_level || timeFromLastShow <= interval)
            return false;
        bool isBelowLastLevel = max_level == -1 || currentLevel < max_level;
        bool isBelowCap = daily_cap == -1 || showedToday < daily_cap;
        return isBelowLastLevel && isBelowCap;
    }
}

/// <summary>The places in the game where full-screen advertisements may appear. The code at each place has to check its field.</summary>
public struct InterstitialPlacements
{
    public bool LevelEnd, StartLevel, WinExit, LevelExit, MenuButtons;

    public static InterstitialPlacements Default => new() { LevelEnd = true };

    public static InterstitialPlacements Get() => RemoteRule.Get(RemoteConfigs.INTERSTITIAL_PLACEMENTS, Default, "InterstitialPlacements");
}
