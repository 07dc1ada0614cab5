namespace Korvel.Vosk.Tests;

/// <summary>Plays special operations up to their sixth wave, as soon as they are open: how often a person wins them, and how long that takes.</summary>
static class Operations
{
    const float Longest = 400;

    /// <param name="only">The card of one of them.</param>
    public static int Run(int runs, string? only)
    {
        Console.WriteLine("operation     won   wanted     seconds (half of the runs): a hand needs half as long again");
        foreach (var (card, opens) in (ReadOnlySpan<(string, int)>)[("DeadCalm", 8), ("LongWatch", 14), ("HoldTheMast", 18)])
        {
            if (only != null && only != card)
                continue;
            var results = Games.Play(runs, (folder, seed) => Play(folder, card, opens, seed));
            float[] seconds = [.. results.Where(static result => result.Won).Select(static result => result.Seconds).Order()];
            int endless = results.Count(static result => !result.Won && result.Seconds >= Longest);
            Console.WriteLine($"{card,-12}{seconds.Length * 100 / runs,4} %   80-90 %"
                + (seconds.Length == 0 ? "" : $"   {seconds[seconds.Length / 2],5:0}  ({seconds[seconds.Length / 4]:0} to {seconds[seconds.Length * 3 / 4]:0})") + (endless == 0 ? "" : $"   {endless} without an end"));
        }
        return 0;
    }

    static (bool Won, float Seconds) Play(string folder, string card, int opens, int seed)
    {
        using var driver = new GameDriver(folder, seed);
        driver.BeginOperation(card, opens);
        var person = new HumanBot(driver, seed);
        float seconds = 0;
        for (; GameDriver.Sees("OperationWindow") && seconds < Longest; seconds += GameDriver.Frame)
        {
            if (GameDriver.Text("OperationWindow", "Goal/Header").EndsWith(" 7", StringComparison.Ordinal))
                return (true, seconds);
            person.Fight();
            driver.Step();
        }
        return (false, seconds);
    }
}
