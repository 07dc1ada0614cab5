namespace Korvel.Vosk.Tests;

/// <summary>Plays single levels with saved games that the command "life" has written.</summary>
static class Trial
{
    /// <param name="saves">A folder with saved games from the command "life".</param>
    /// <param name="weapon">The only weapon that players get, or null if they keep their own. With "slow", they keep their own and aim slowly.</param>
    public static int Run(string saves, int[] levels, int runs, string? weapon) =>
        weapon == "slow" ? Wins.Run(levels, runs, Begin(saves), areSlow: true) : Wins.Run(levels, runs, Begin(saves, weapon));

    /// <summary>Returns a function that begins a level. It takes the game's data folder, the level, and a seed that chooses the saved game.</summary>
    public static Func<string, int, int, GameDriver> Begin(string saves, string? weapon = null)
    {
        string[] people = [.. Directory.GetDirectories(saves).Order(StringComparer.Ordinal)];
        return (folder, level, seed) =>
        {
            Life.Copy(Path.Combine(people[seed % people.Length], $"{level}"), folder);
            var driver = Journey.Begin(folder, seed);
            if (weapon != null)
                Belongings.GiveOnly(weapon);
            Journey.GoHome(driver);                 // closes the window for a new profile level, which would cover the fight
            Journey.BeginLevel(driver, level);
            return driver;
        };
    }
}
