namespace Korvel.Vosk.Tests;

/// <summary>Measures how often players win an operation that they have just unlocked, how long that takes, and which faults they would notice.</summary>
static class Operations
{
    const float Longest = 400;

    /// <param name="only">The only operation to play, such as "LongWatch", or null for all.</param>
    public static int Run(int runs, string? only)
    {
        Console.WriteLine("operation     won   planned    seconds (middle half of the runs); people need 1.5 times as long");
        foreach (var (card, opens) in (ReadOnlySpan<(string, int)>)[("DeadCalm", 8), ("LongWatch", 14), ("HoldTheMast", 18)])
        {
            if (only != null && only != card)
                continue;
            var results = Games.Play(runs, (folder, seed) => Play(folder, card, opens, seed));
            float[] seconds = [.. results.Where(static result => result.Won).Select(static result => result.Seconds).Order()];
            int endless = results.Count(static result => !result.Won && result.Seconds >= Longest);
            Console.Write($"{card,-12}{seconds.Length * 100 / runs,4} %   80-90 %");
            if (seconds.Length > 0)
                Console.Write($"   {seconds[seconds.Length / 2],5:0}  ({seconds[seconds.Length / 4]:0} to {seconds[seconds.Length * 3 / 4]:0})");
            Console.WriteLine(endless == 0 ? "" : $"   {endless} did not end");
            foreach (var same in results.SelectMany(static result => result.Faults).GroupBy(static fault => fault).OrderByDescending(static same => same.Count()).Take(12))
                Console.WriteLine($"       {same.Count(),3} x {same.Key}");
        }
        return 0;
    }

    static (bool Won, float Seconds, List<string> Faults) Play(string folder, string card, int opens, int seed)
    {
        using var driver = new GameDriver(folder, seed);
        driver.BeginOperation(card, opens);
        var person = new HumanBot(driver, seed) { IsSlow = true };
        var referee = new Referee();
        float seconds = 0;
        for (; GameDriver.Sees("OperationWindow") && seconds < Longest; seconds += GameDriver.Frame)
        {
            if (GameDriver.Text("OperationWindow", "Goal/Header").EndsWith(" 7", StringComparison.Ordinal))
                return (true, seconds, referee.Faults);
            person.Fight();
            referee.Before();
            driver.Step();
            referee.After();
        }
        return (false, seconds, referee.Faults);
    }
}
