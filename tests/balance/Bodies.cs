namespace Korvel.Vosk.Tests;

/// <summary>
/// Plays levels once and says what their bodies did: how many of the dead lie in something, who turned too fast, how far the player looked out.
/// Also how soon the window of a victory follows the last hit.
/// </summary>
static class Bodies
{
    /// <summary>Metres that are less than a point of the picture where enemies stand.</summary>
    const float Still = 0.01f;

    public static int Run(int[] levels)
    {
        var all = Games.Watch<BodyWatch>(levels, static watch => watch.Look());
        for (int i = 0; i < levels.Length; i++)
        {
            Console.WriteLine($"level {levels[i]}, {(all[i].End is { } end ? $"the window {end:0.00} s after the last hit" : "lost")}");
            foreach (var fallen in all[i].Fallen.Where(static fallen => fallen.Parts.Length > 0))
                Console.WriteLine($"       {fallen.Who}, {fallen.Fall}: {fallen.Parts}");
            foreach (var turns in all[i].Turns.GroupBy(static turn => (turn.Who, turn.State)))
                Console.WriteLine($"       {turns.Key.Who} in \"{turns.Key.State}\" turned {turns.Count()} times too fast, by up to {turns.Max(static turn => turn.Degrees):0} degrees a frame");
        }
        var falls = all.SelectMany(static watch => watch.Fallen).ToList();
        Console.WriteLine($"{falls.Count} fell, {falls.Count(static fallen => fallen.Parts.Length > 0)} of them into something:");
        foreach (var kind in falls.GroupBy(static fallen => fallen.Fall))
            Console.WriteLine($"{kind.Key,16} {kind.Count(),4}, {kind.Count(static fallen => fallen.Parts.Length > 0)} into something");
        var eyes = all.SelectMany(static watch => watch.Eyes).ToList();
        Say("hiding, calm", eyes.Where(static eye => !eye.Reloads && !eye.IsInDanger).Select(static eye => eye.Height));
        Say("hiding, in danger", eyes.Where(static eye => !eye.Reloads && eye.IsInDanger).Select(static eye => eye.Height));
        Say("reloading", eyes.Where(static eye => eye.Reloads).Select(static eye => eye.Height));
        Say("fell in a run", all.SelectMany(static watch => watch.Runners).Select(static runner => runner.Falling));
        Say("slid after it", all.SelectMany(static watch => watch.Runners).Select(static runner => runner.Lying));
        var moves = all.SelectMany(static watch => watch.Moves).ToList();
        Console.WriteLine($"{moves.Count(static move => move.Way < Still) * 100f / moves.Count:0.0} % of the time an enemy out of his cover stood still for half a second:");
        foreach (var still in moves.Where(static move => move.Way < Still).GroupBy(static move => (move.Who, move.State)).OrderByDescending(static same => same.Count()).Take(8))
            Console.WriteLine($"{still.Count(),16} {still.Key.Who} in \"{still.Key.State}\"");
        Say("feet on the ground", all.SelectMany(static watch => watch.Slides));
        return falls.Exists(static fallen => fallen.Parts.Length > 0) || all.Any(static watch => watch.Turns.Count > 0) ? 1 : 0;
    }

    static void Say(string what, IEnumerable<float> values)
    {
        float[] sorted = [.. values.Order()];
        if (sorted.Length > 0)
            Console.WriteLine($"{what,-20} half {sorted[sorted.Length / 2]:0.00}, 90 % {sorted[sorted.Length * 9 / 10]:0.00}, at most {sorted[^1]:0.00}");
    }
}
