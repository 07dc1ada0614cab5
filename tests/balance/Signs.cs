namespace Korvel.Vosk.Tests;

/// <summary>Measures for how many seconds texts on the screen overlap in a fight.</summary>
static class Signs
{
    public static int Run(int[] levels)
    {
        var all = Games.Watch<SignWatch>(levels, static watch => watch.Look());
        for (int i = 0; i < levels.Length; i++)
        {
            Console.WriteLine($"level {levels[i],2}: texts from hits for {all[i].Seconds:0.0} s, covered texts for {all[i].Unreadable:0.00} s ({100 * all[i].Unreadable / all[i].Seconds:0.0} %)");
            foreach (var ((below, above), seconds) in all[i].Overlaps.OrderByDescending(static pair => pair.Value).Take(12))
                Console.WriteLine($"         {seconds:0.00} s  \"{above}\" covers \"{below}\"");
        }
        return 0;
    }
}
