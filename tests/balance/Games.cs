using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>Many games side by side, each in a folder of its own, which goes when the game ends.</summary>
static class Games
{
    static readonly ParallelOptions AtOnce = new() { MaxDegreeOfParallelism = Math.Clamp(Environment.ProcessorCount / 2, 1, 3) };

    /// <summary>Returns what came of each game, in the order of their seeds.</summary>
    /// <param name="play">Is given the folder and the seed.</param>
    public static T[] Play<T>(int count, Func<string, int, T> play, int firstSeed = 1)
    {
        var results = new T[count];
        Parallel.For(0, count, AtOnce, i =>
        {
            string folder = Directory.CreateTempSubdirectory("balance").FullName;
            try
            {
                results[i] = play(folder, firstSeed + i);
            }
            finally
            {
                Directory.Delete(folder, recursive: true);
            }
        });
        return results;
    }

    /// <summary>Plays each of these levels once, with a player who does not fall, and so sees their ends.</summary>
    /// <param name="look">Is called where a frame is drawn.</param>
    public static T[] Watch<T>(int[] levels, Action<T> look) where T : new() => Play(levels.Length, (folder, i) =>
    {
        const float Longest = 200;
        var watch = new T();
        using var driver = new GameDriver(folder, levels[i]);
        driver.Begin(levels[i]);
        var person = new HumanBot(driver, levels[i]);
        Host.Current.Draw = () => look(watch);      // a person who moves his finger lets a frame pass, too
        for (float seconds = 0; !GameDriver.Sees("WinWindow") && !GameDriver.Sees("ReviveWindow") && seconds < Longest; seconds += GameDriver.Frame)
        {
            if (GameDriver.Unit is { IsAlive: true } unit && unit.Get<ecs.Health>() is { IsAlive: true } health && health.Current < health.Max * 0.4f)
                health.Current = health.Max * 0.6f;
            if (GameDriver.Sees("PlayerWindow"))    // the view rides to a boss
                person.Fight();
            driver.Step();
        }
        Host.Current.Draw = null;
        return watch;
    }, firstSeed: 0);

    /// <summary>
    /// Fights until the level is over. The player gets all of his health back after each frame, so nobody's blows hide those of the next.
    /// </summary>
    /// <param name="look">Is given the part of a full bar that he has lost in a frame.</param>
    /// <returns>How many seconds it took.</returns>
    public static float FightUndying(GameDriver driver, int seed, float longest, Action<float> look, bool isSlow = false)
    {
        var person = new HumanBot(driver, seed) { Switches = true, UsesAbilities = true, IsSlow = isSlow };
        float seconds = 0;
        for (; GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive && seconds < longest; seconds += GameDriver.Frame)
        {
            person.Fight();
            driver.Step();
            if (!GameDriver.Unit.IsAlive)
                break;
            ref var health = ref GameDriver.Unit.Get<ecs.Health>();
            look(1 - health.Normalize);
            if (!health.IsAlive)
                break;
            health.Current = health.Max;
        }
        return seconds;
    }
}
