namespace Korvel.Vosk.Tests;

/// <summary>Every level of the campaign, played by a person who goes by the picture.</summary>
public class FightTests
{
    const float LongestLevel = 300;

    [Fact]
    public void Nobody_walks_through_walls_or_gets_lost_and_every_hit_that_is_seen_counts()
    {
        var faults = new List<string>();
        int played = 0;
        Parallel.For(1, 100, new() { MaxDegreeOfParallelism = 2 }, (level, rest) =>
        {
            string folder = Directory.CreateTempSubdirectory("fight").FullName;
            var referee = new Referee();
            using (var driver = new GameDriver(folder, seed: level))
            {
                if (!driver.Begin(level))
                {
                    rest.Break();
                    return;
                }
                var person = new HumanBot(driver, level);
                for (float seconds = 0; GameDriver.Sees("PlayerWindow") && seconds < LongestLevel; seconds += GameDriver.Frame)
                {
                    person.Fight();
                    referee.Before();
                    driver.Step();
                    referee.After();
                }
            }
            Directory.Delete(folder, recursive: true);
            lock (faults)
            {
                played++;
                faults.AddRange(referee.Faults.Select(fault => $"Level {level}: {fault}"));
            }
        });
        Assert.True(faults.Count == 0, string.Join('\n', faults));
        Assert.True(played >= 11);
    }
}
