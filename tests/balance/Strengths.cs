using System.Globalization;
using Korvel.Autogen;

namespace Korvel.Vosk.Tests;

/// <summary>Finds how strong enemies have to be (damage_mult) so that a level is won as often as planned.</summary>
static class Strengths
{
    const float Longest = 300;

    /// <summary>Returns how often the level should be won, in percent.</summary>
    public static (int Least, int Most) Wanted(int level, bool areSlow)
    {
        if (level <= 3)
            return (100, 100);
        return LevelList.IsBoss(level) ? (70, areSlow ? 90 : 100) : (85, 100);
    }

    /// <param name="begin">Starts a game and begins a level. Called with the game's data folder, the level and a seed.</param>
    public static int Run(int[] levels, int runs, Func<string, int, int, GameDriver> begin, bool areSlow = false)
    {
        Console.WriteLine("level   won    planned    seconds   lost otherwise   damage_mult      to win as planned   power");
        foreach (int level in levels)
        {
            var fights = Games.Play(runs, (folder, seed) => Play(begin, folder, level, seed, areSlow));
            var (least, most) = Wanted(level, areSlow);
            var (_, _, strength, power) = fights[0];
            float[] hurts = [.. fights.Select(static fight => fight.LostHealth).Order()];
            float middle = hurts[Math.Min(hurts.Length - 1, (least + most) * hurts.Length / 200)];
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{level,5}  {hurts.Count(static hurt => hurt < 1) * 100 / runs,3} %  {least,3}-{most,3} %{fights.Average(static fight => fight.Seconds),10:0}")
                + string.Create(CultureInfo.InvariantCulture, $"{hurts.Count(float.IsPositiveInfinity),17}{strength,14:0.00}{strength / middle,23:0.00}{power,8}"));
        }
        return 0;
    }

    /// <summary>Plays a level, and heals the player all the time. LostHealth is 2 if he lost his full health twice, and infinity without a victory.</summary>
    internal static (float LostHealth, float Seconds, float Strength, int Power) Play(Func<string, int, int, GameDriver> begin, string folder, int level, int seed, bool isSlow = false)
    {
        using var driver = begin(folder, level, seed);
        float hurt = 0;
        float seconds = Games.FightUndying(driver, seed, Longest, lost => hurt += lost, isSlow);
        for (float end = 0; end < 15 && !GameDriver.Sees("WinWindow") && !GameDriver.Sees("LoseWindow"); end += GameDriver.Frame)
            driver.Step();
        return (GameDriver.Sees("WinWindow") ? hurt : float.PositiveInfinity, seconds, G.Configs.Get<ConfLevelDifficulty>($"@difficulty/level_{level}").damage_mult, G.Character.GetTotalPower());
    }
}
