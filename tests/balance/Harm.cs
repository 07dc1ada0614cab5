namespace Korvel.Vosk.Tests;

/// <summary>Lists how much health each kind of enemy takes from the player.</summary>
static class Harm
{
    const float Longest = 300;

    /// <param name="begin">Starts a game and begins a level. Called with the game's data folder, the level and a seed.</param>
    public static int Run(int[] levels, int runs, Func<string, int, int, GameDriver> begin, bool areSlow = false)
    {
        foreach (int level in levels)
        {
            var fights = Games.Play(runs, (folder, seed) => Play(begin, folder, level, seed, areSlow));
            var lost = fights.Select(static fight => fight.By.Values.Sum()).Order().Select(static sum => sum.ToString("0.0"));
            Console.WriteLine($"level {level}: {fights.Average(static fight => fight.Seconds):0} s; full health lost in each fight: {string.Join(' ', lost)}");
            foreach (var same in fights.SelectMany(static fight => fight.By).GroupBy(static pair => pair.Key, static pair => pair.Value).OrderByDescending(Enumerable.Sum))
                Console.WriteLine($"{same.Sum() / runs,8:0.00}  {same.Key}");
        }
        return 0;
    }

    static (Dictionary<string, float> By, float Seconds) Play(Func<string, int, int, GameDriver> begin, string folder, int level, int seed, bool isSlow)
    {
        using var driver = begin(folder, level, seed);
        var by = new Dictionary<string, float>();
        var blows = new Blows();
        float seconds = Games.FightUndying(driver, seed, Longest, lost =>
        {
            if (lost > 0)
            {
                string key = $"{blows.NameOfLast()}, the player in \"{GameDriver.State(GameDriver.Unit)}\"";
                by[key] = by.GetValueOrDefault(key) + lost;
            }
            blows.Look();
        }, isSlow);
        return (by, seconds);
    }
}
