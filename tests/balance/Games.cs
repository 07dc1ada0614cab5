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
}
