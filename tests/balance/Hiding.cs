using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>
/// For how long somebody who only hides is left in peace. The person stays down for a while when enemies have come, and again when only
/// one of them is left.
/// </summary>
static class Hiding
{
    const float Longest = 500, StaysDown = 45;

    public static int Run(int[] levels)
    {
        Console.WriteLine("level   seconds in peace: most in each stage, beside several enemies and beside the last one");
        string[] lines = Games.Play(levels.Length, (folder, i) => Play(folder, levels[i]), firstSeed: 0);
        for (int i = 0; i < levels.Length; i++)
            Console.WriteLine($"{levels[i],5}   {lines[i]}");
        return 0;
    }

    static string Play(string folder, int level)
    {
        using var driver = new GameDriver(folder, level);
        driver.Begin(level);
        var person = new HumanBot(driver, level);
        var found = new List<string>();
        bool hasHidden = false, hasHiddenFromLast = false;
        for (float seconds = 0; seconds < Longest && GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive; seconds += GameDriver.Frame)
        {
            GameDriver.Heal();
            int enemies = GameDriver.Enemies.Count;
            if (GameDriver.State(GameDriver.Unit) == "run")
                hasHidden = hasHiddenFromLast = false;
            else if (GameDriver.State(GameDriver.Unit) == "cover" && (enemies > 1 && !hasHidden || enemies == 1 && hasHidden && !hasHiddenFromLast))
            {
                (hasHidden, hasHiddenFromLast) = (true, enemies == 1);
                found.Add((enemies == 1 ? "last " : "") + MostPeace(driver));
            }
            else
                person.Fight();
            driver.Step();
        }
        return string.Join(", ", found);
    }

    /// <summary>From one yellow sign to the next; some levels are lost before that.</summary>
    static string MostPeace(GameDriver driver)
    {
        float peace = 0, most = 0;
        for (float seconds = 0; seconds < StaysDown && GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive && GameDriver.Enemies.Count > 0; seconds += GameDriver.Frame)
        {
            GameDriver.Heal();
            driver.Hide();
            peace = Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.IsWarning) ? 0 : peace + GameDriver.Frame;
            most = Math.Max(most, peace);
        }
        return most > StaysDown - 1 ? "NEVER called" : $"{most:0}";
    }
}
