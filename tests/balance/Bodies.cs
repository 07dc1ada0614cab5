/*
 * Replays the given levels through Games.Watch with a BodyWatch for each, and boils the records of
 * the watches down to a console report. Run prints the details level by level first, then merges
 * the records of all levels for the totals. Say turns a list of measurements into a median, a 90 %
 * mark and a maximum. Falls into an object and too fast turns make the exit code 1; the other
 * figures are only there to be read.
 */
namespace Korvel.Vosk.Tests;

/// <summary>Measures how units fall, turn and run in fights, and how far the player's head sticks out of cover.</summary>
static class Bodies
{
    /// <summary>An enemy counts as standing still if it moves less than this many metres in half a second.</summary>
    const float Still = 0.01f;

    public static int Run(int[] levels)
    {
        // The loop below pairs all[i] with levels[i], so the watches must come back in the order
        // of the levels.
        var all = Games.Watch<BodyWatch>(levels, static watch => watch.Look());
        for (int i = 0; i < levels.Length; i++)
        {
            Console.WriteLine($"level {levels[i]}, {(all[i].End is { } end ? $"victory window {end:0.00} s after the last hit" : "no victory")}");
            foreach (var fallen in all[i].Fallen.Where(static fallen => fallen.Parts.Length > 0))
                Console.WriteLine($"       {fallen.Who}, {fallen.Fall}: {fallen.Parts}");
            foreach (var turns in all[i].Turns.GroupBy(static turn => (turn.Who, turn.State)))
                Console.WriteLine($"       {turns.Key.Who} in \"{turns.Key.State}\" turned too fast {turns.Count()} times, by up to {turns.Max(static turn => turn.Degrees):0} degrees per frame");
        }
        var falls = all.SelectMany(static watch => watch.Fallen).ToList();
        Console.WriteLine($"{falls.Count} units fell, {falls.Count(static fallen => fallen.Parts.Length > 0)} of them into an object:");
        foreach (var kind in falls.GroupBy(static fallen => fallen.Fall))
            Console.WriteLine($"{kind.Key,16} {kind.Count(),4}, {kind.Count(static fallen => fallen.Parts.Length > 0)} into an object");
        var eyes = all.SelectMany(static watch => watch.Eyes).ToList();
        // Reloading takes precedence: a sample that is both reloading and in danger counts only
        // under reloading, so the three groups do not overlap.
        Say("eyes above the cover, in m: calm", eyes.Where(static eye => !eye.Reloads && !eye.IsInDanger).Select(static eye => eye.Height));
        Say("   in danger", eyes.Where(static eye => !eye.Reloads && eye.IsInDanger).Select(static eye => eye.Height));
        Say("   reloading", eyes.Where(static eye => eye.Reloads).Select(static eye => eye.Height));
        Say("shot while running, slid during the fall, in m", all.SelectMany(static watch => watch.Runners).Select(static runner => runner.Falling));
        Say("   slid after the fall", all.SelectMany(static watch => watch.Runners).Select(static runner => runner.Lying));
        var moves = all.SelectMany(static watch => watch.Moves).ToList();
        Console.WriteLine($"{moves.Count(static move => move.Way < Still) * 100f / moves.Count:0.0} % of the time, an enemy out of cover did not move for half a second:");
        var states = moves.Where(static move => move.Way < Still).GroupBy(static move => (move.Who, move.State));
        foreach (var still in states.OrderByDescending(static same => same.Count()).Take(8))
            Console.WriteLine($"{still.Count(),16} {still.Key.Who} in \"{still.Key.State}\"");
        Say("running feet slide, in m/s", all.SelectMany(static watch => watch.Slides));
        return falls.Exists(static fallen => fallen.Parts.Length > 0) || all.Any(static watch => watch.Turns.Count > 0) ? 1 : 0;
    }

    static void Say(string what, IEnumerable<float> values)
    {
        // The sorted array is indexed directly, without interpolation: of 20 values, the median is
        // sorted[10] and the 90 % mark sorted[18], while a single value serves as all three. An
        // empty list prints nothing.
        float[] sorted = [.. values.Order()];
        if (sorted.Length > 0)
            Console.WriteLine($"{what,-47} median {sorted[sorted.Length / 2]:0.00}, 90 % below {sorted[sorted.Length * 9 / 10]:0.00}, maximum {sorted[^1]:0.00}");
    }
}
