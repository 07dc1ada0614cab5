namespace Korvel.Vosk.Tests;

/// <summary>Measures how much health the player has left if he goes into cover only to reload.</summary>
static class Standing
{
    const float Longest = 300;

    /// <param name="begin">Starts a game and begins a level. Called with the game's data folder, the level and a seed.</param>
    public static int Run(int[] levels, int runs, Func<string, int, int, GameDriver> begin)
    {
        Console.WriteLine("level   won   lowest health (middle half)       after the first stage");
        foreach (int level in levels)
        {
            var fights = Games.Play(runs, (folder, seed) => Play(begin, folder, level, seed));
            float[] least = [.. fights.Select(static fight => fight.Least).Order()], first = [.. fights.Select(static fight => fight.First).Order()];
            Console.WriteLine($"{level,5}  {fights.Count(static fight => fight.Least > 0) * 100 / runs,3} %{At(least, 0.5f),11:0} %  ({At(least, 0.25f):0} to {At(least, 0.75f):0}){At(first, 0.5f),20:0} %  ({At(first, 0.25f):0} to {At(first, 0.75f):0})");
        }
        return 0;

        float At(float[] sorted, float part) => sorted[(int)(part * (runs - 1))] * 100;
    }

    static (float Least, float First) Play(Func<string, int, int, GameDriver> begin, string folder, int level, int seed)
    {
        using var driver = begin(folder, level, seed);
        var person = new HumanBot(driver, seed) { Hides = false };
        float least = 1, first = -1;
        bool hasFought = false;
        for (float seconds = 0; GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive && seconds < Longest; seconds += GameDriver.Frame)
        {
            person.Fight();
            driver.Step();
            if (!GameDriver.Unit.IsAlive)
                break;
            var health = GameDriver.Unit.Get<ecs.Health>();
            least = Math.Min(least, health.Normalize);
            if (!health.IsAlive)
                return (0, first < 0 ? 0 : first);
            bool runs = GameDriver.State(GameDriver.Unit) == "run";
            if (hasFought && runs && first < 0)
                first = least;
            hasFought |= !runs && GameDriver.Enemies.Count > 0;
        }
        return (least, first < 0 ? least : first);
    }
}
