using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Counts the taps from a victory to the next fight, or to the arsenal.</summary>
static class Taps
{
    const float Look = 0.25f, Longest = 120;

    static readonly (string Window, string Path)[] Cards =
        [.. Journey.Ways.Where(static way => way.Window != "WinWindow"), ("RewardOpenWindow", "Claim"), ("RewardOpenWindow", "Next")];

    public static int Run(int levels)
    {
        Games.Play(1, (folder, seed) => Play(folder, seed, "Next", levels));
        Games.Play(1, (folder, seed) => Play(folder, seed, "Arsenal", levels));
        return 0;
    }

    static int Play(string folder, int seed, string way, int levels)
    {
        Console.WriteLine($"\nWinWindow/{way}");
        using var driver = Journey.Begin(folder, seed);
        Journey.BeginLevel(driver, 1);
        int all = 0;
        for (int level = 1; level <= levels; level++)
        {
            driver.Wait(3);
            EnergyHelper.AddCurrentEnergy(20);
            string scene = Scenes.Active.Name;
            new FilterQuery().With<ecs.LevelTag>().In(GameDriver.Level).First.Set(new ecs.IsVictoryTag());
            var touched = new List<string>();
            float seconds = 0;
            for (float quiet = 0; way == "Next" ? !IsInAnother(scene) : quiet < 3; seconds += Look)
            {
                if (seconds > Longest)
                    throw new TimeoutException($"These windows do not close: {string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name))}");
                int before = touched.Count;
                foreach (var (window, path) in Cards.Append(("WinWindow", way)))
                    if (GameDriver.Sees(window) && GameDriver.IsHit(GameDriver.Find(window, path)) && Journey.TryTouch(driver, window, path))
                    {
                        touched.Add($"{window}/{path}");
                        break;
                    }
                driver.Wait(Look);
                quiet = touched.Count > before || !GameDriver.Sees("MainWindow") ? 0 : quiet + Look;
            }
            all += touched.Count;
            Console.WriteLine($"level {level}: {touched.Count} taps in {seconds:0} s   {string.Join(", ", touched)}");
            if (way == "Arsenal" && level < levels)
                Journey.BeginLevel(driver, level + 1);
        }
        Console.WriteLine($"{all} taps in total");
        return all;
    }

    static bool IsInAnother(string scene) => GameDriver.IsInLevel() && Scenes.Active.Name != scene;
}
