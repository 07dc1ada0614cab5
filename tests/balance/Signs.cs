namespace Korvel.Vosk.Tests;

/// <summary>Plays levels once and says how much of what is written on the screen could not be read, because other words lay on it.</summary>
static class Signs
{
    public static int Run(int[] levels)
    {
        var all = Games.Watch<SignWatch>(levels, static watch => watch.Look());
        for (int i = 0; i < levels.Length; i++)
        {
            Console.WriteLine($"level {levels[i],2}: words over the fight for {all[i].Seconds:0.0} s, on each other for {all[i].Unreadable:0.00} s ({100 * all[i].Unreadable / all[i].Seconds:0.0} %)");
            foreach (var ((below, above), seconds) in all[i].Overlaps.OrderByDescending(static pair => pair.Value).Take(12))
                Console.WriteLine($"         {seconds:0.00} s  \"{above}\" on \"{below}\"");
        }
        return 0;
    }
}
