using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>Measures how long the player can stay in cover before a warning sign appears.</summary>
static class Hiding
{
    const float Longest = 500, StaysDown = 45;

    public static int Run(int[] levels)
    {
        Console.WriteLine("level   longest seconds without a warning sign in each stage, with several enemies and with the last one");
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
            bool isDue = enemies > 1 ? !hasHidden : enemies == 1 && hasHidden && !hasHiddenFromLast;
            if (GameDriver.State(GameDriver.Unit) == "run")
                hasHidden = hasHiddenFromLast = false;
            else if (isDue && GameDriver.State(GameDriver.Unit) == "cover")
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

    /// <summary>Keeps the player in cover. Returns the longest time without a sign that warns him of an attack.</summary>
    static string MostPeace(GameDriver driver)
    {
        float peace = 0, most = 0;
        for (float seconds = 0; seconds < StaysDown && IsInFight(); seconds += GameDriver.Frame)
        {
            GameDriver.Heal();
            driver.Hide();
            peace = Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.IsWarning) ? 0 : peace + GameDriver.Frame;
            most = Math.Max(most, peace);
        }
        return most > StaysDown - 1 ? "NEVER warned" : $"{most:0}";
    }

    static bool IsInFight() => GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive && GameDriver.Enemies.Count > 0;
}
