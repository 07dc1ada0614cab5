using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>Plays several games at the same time, each with its own temporary data folder.</summary>
static class Games
{
    static readonly ParallelOptions AtOnce = new() { MaxDegreeOfParallelism = Math.Clamp(Environment.ProcessorCount / 2, 1, 3) };

    /// <summary>Plays games with consecutive seeds, and returns their results in the same order.</summary>
    /// <param name="play">Plays one game. Called with the data folder and the seed of this game.</param>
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

    /// <summary>Plays each level once, and heals the player so that he reaches its end.</summary>
    /// <param name="look">Called once per frame. The frames are not drawn.</param>
    public static T[] Watch<T>(int[] levels, Action<T> look) where T : new() => Play(levels.Length, (folder, i) =>
    {
        const float Longest = 200;
        var watch = new T();
        using var driver = new GameDriver(folder, levels[i]);
        driver.Begin(levels[i]);
        var person = new HumanBot(driver, levels[i]);
        Host.Current.Draw = () => look(watch);      // a call after driver.Step() would miss the frames that person.Fight() runs
        for (float seconds = 0; !GameDriver.Sees("WinWindow") && !GameDriver.Sees("ReviveWindow") && seconds < Longest; seconds += GameDriver.Frame)
        {
            if (GameDriver.Unit is { IsAlive: true } unit)
                HealIfWeak(ref unit.Get<ecs.Health>());
            if (GameDriver.Sees("PlayerWindow"))    // not while the camera shows a boss
                person.Fight();
            driver.Step();
        }
        Host.Current.Draw = null;
        return watch;
    }, firstSeed: 0);

    static void HealIfWeak(ref ecs.Health health)
    {
        if (health.IsAlive && health.Current < health.Max * 0.4f)
            health.Current = health.Max * 0.6f;
    }

    /// <summary>Fights until the level ends, and heals the player completely after each frame.</summary>
    /// <param name="look">Called after each frame with the health that the player lost in it, from 0 (nothing) to 1 (his full health).</param>
    /// <returns>The length of the fight in seconds.</returns>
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
