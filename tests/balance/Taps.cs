using System.Numerics;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>What lies between a victory and the next fight, or the arsenal: each window that comes, and how often it has to be touched.</summary>
static class Taps
{
    static readonly (string Window, string Path)[] Ways = [.. Journey.Ways.Where(static way => way.Window != "WinWindow" && way != ("ChestsOpenWindow", "Next")), ("RewardOpenWindow", "Claim"), ("DailyWindow", "Card/Take")];

    public static int Run(int levels)
    {
        foreach (string way in (string[])["Next", "Arsenal"])
            Games.Play(1, (folder, seed) => Play(folder, seed, way, levels));
        return 0;
    }

    static bool Play(string folder, int seed, string way, int levels)
    {
        using var driver = Journey.Begin(folder, seed);
        Journey.BeginLevel(driver, 1);
        Console.WriteLine($"\nto {(way == "Next" ? "the next fight" : "the arsenal")}");
        for (int level = 1; level <= levels; level++)
        {
            driver.Wait(3);
            string scene = Scenes.Active.Name;
            foreach (var entity in new Korvel.Engine.Entities.FilterQuery().With<ecs.LevelTag>().In(GameDriver.Level))
                entity.Set(new ecs.IsVictoryTag());
            var seen = new List<string>();
            int taps = 0;
            float seconds = 0, quiet = 0;
            EnergyHelper.AddCurrentEnergy(20);
            while (way == "Next" ? !GameDriver.Sees("PlayerWindow") || Scenes.Active.Name == scene || GameDriver.Sees("LoadLevelWindow") : quiet < 3)
            {
                bool touched = false;
                if (UI.GetVisibleStack().Count > 0)
                    foreach (var (window, path) in Ways.Append(("WinWindow", way)))
                        if (GameDriver.Sees(window) && GameDriver.IsHit(GameDriver.Find(window, path)) && Journey.TryTouch(driver, window, path))
                        {
                            taps++;
                            seen.Add($"{window}/{path}");
                            touched = true;
                            break;
                        }
                driver.Wait(0.25f);
                seconds += 0.25f;
                quiet = touched || !GameDriver.Sees("MainWindow") ? 0 : quiet + 0.25f;
                if (seconds > 120)
                    throw new TimeoutException(string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name)));
            }
            Console.WriteLine($"level {level}: {taps} taps, {seconds:0} s   {string.Join(", ", seen)}");
            if (way == "Arsenal" && level < levels)
                Journey.BeginLevel(driver, level + 1);
        }
        return true;
    }
}
