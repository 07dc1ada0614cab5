namespace Korvel.Vosk.Tests;

/// <summary>
/// The people of <see cref="Life"/> fight a level again, with what they really had before it, or with a weapon that they had not. So
/// a change of a level or a weapon is judged in minutes, and not by another campaign.
/// </summary>
static class Trial
{
    /// <param name="saves">The folder that their campaigns have left.</param>
    /// <param name="weapon">Or "slow": then they have their own, and are slow.</param>
    public static int Run(string saves, int[] levels, int runs, string? weapon) =>
        weapon == "slow" ? Wins.Run(levels, runs, Begin(saves), areSlow: true) : Wins.Run(levels, runs, Begin(saves, weapon));

    /// <summary>Returns what begins a level for one of these people after another.</summary>
    public static Func<string, int, int, GameDriver> Begin(string saves, string? weapon = null)
    {
        string[] people = [.. Directory.GetDirectories(saves).Order(StringComparer.Ordinal)];
        return (folder, level, seed) =>
        {
            Life.Copy(Path.Combine(people[seed % people.Length], $"{level}"), folder);
            var driver = Journey.Begin(folder, seed);
            if (weapon != null)
                Belongings.GiveOnly(weapon);
            Journey.GoHome(driver);                 // a new level of the player would lie over the fight
            Journey.BeginLevel(driver, level);
            return driver;
        };
    }
}
