// How the view moves while the player runs from cover to cover: tests/reel runs [LEVEL..] plays these levels, or all of them, without
// their fights, and says of each run
//
//   turns      how far the view turns from its first frame to its last, in degrees
//   back       how far it turns to one side only to come back: more than a few degrees are a swing that nobody has asked for
//   fastest    degrees in a second at most
//   left       how far it still has to turn when the player could shoot, and the seconds until it stands
//
// It fails where a view comes back by more than back=15. frames=yes lists each frame of them.
using Korvel.Autogen;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

sealed class Runs(int level, int seed, float longest, bool listsFrames)
{
    /// <summary>Seconds after a run in which the view still counts as part of it, and from the arrival until whoever is there falls.</summary>
    const float Arriving = 0.5f, Standing = 1.5f;

    /// <summary>Degrees to where it belongs, from which on it stands.</summary>
    const float Near = 3;

    readonly List<float> _turns = [];

    readonly RunWatch _run = new(Arriving);

    float _second, _begin, _left;
    float? _settled;
    float _worst;

    public static int Report(string[] words, IReadOnlyDictionary<string, string> options)
    {
        int[] levels = words.Length > 0 ? [.. words.Select(int.Parse)] : [.. LevelList.Numbers];
        float most = float.Parse(options.GetValueOrDefault("back", "15"));
        bool isGood = true;
        Console.WriteLine("level  second  lasts  turns   back  fastest  left  stands after");
        foreach (int level in levels)
        {
            var runs = new Runs(level, int.Parse(options.GetValueOrDefault("seed", "1")), float.Parse(options.GetValueOrDefault("seconds", "120")), options.ContainsKey("frames"));
            new Reel(level, runs.Seed, runs.Longest, new(360, 640)) { Stands = true }.Play(runs.Look);
            isGood &= runs._worst <= most;
        }
        return isGood ? 0 : 1;
    }

    int Seed => seed;

    float Longest => longest;

    void Look(int frame)
    {
        if (!G.ECS!.Has(EnumWorld.LEVEL) || GameDriver.Unit is not { IsAlive: true } unit)
            return;
        _second = frame * GameDriver.Frame;
        string state = GameDriver.State(unit);
        _run.Look(state);
        if (_run.Begins && _turns.Count == 0)
            (_begin, _settled) = (_second, null);
        if (_run.Lasted > 0 && _run.Rested > Standing && !WorldNavigator.Levels[level - 1].is_boss)
            GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy));
        if (!_run.IsRunning && _turns.Count == 0)
            return;
        var camera = CameraManager.Main.Transform;
        float angle = MathF.Atan2(camera.Forward.X, camera.Forward.Z) / Maths.DegreesToRadians;
        _turns.Add(_turns.Count == 0 ? angle : _turns[^1] + Maths.DeltaAngle(_turns[^1], angle));
        float left = unit.Has<ecs.CurrentCover>() && unit.Get<ecs.CurrentCover>().Entity is { IsAlive: true } cover && cover.Has<ecs.CoverLink>()
            && cover.Get<ecs.CoverLink>().CameraPoint is { } seat ? Maths.Angle(camera.Forward, seat.Forward) : 0;
        if (listsFrames)
        {
            var (at, seen) = (unit.Get<ecs.TRS>().pos, CameraManager.Main.WorldToViewport(unit.Get<ecs.TRS>().pos + Vector3.UnitY));
            Console.WriteLine($"       {_second,6:0.00} {state,-5} view {_turns[^1],6:0} deg  to go {left,3:0}  he is at {at.X,5:0.0} {at.Z,5:0.0}, eye {camera.Position.X,5:0.0} {camera.Position.Y,4:0.0} {camera.Position.Z,5:0.0}  seen at {seen.X:0.00}");
        }
        if (_run.IsRunning)
        {
            _left = left;
            return;
        }
        _settled ??= left < Near ? _run.Rested : null;
        if (_run.IsArriving)
            return;
        float back = Back(), fastest = _turns.Zip(_turns.Skip(1), static (from, to) => MathF.Abs(to - from)).DefaultIfEmpty().Max() / GameDriver.Frame;
        _worst = MathF.Max(_worst, back);
        Console.WriteLine($"{level,5} {_begin,7:0.0} {_run.Lasted,6:0.0} {_turns[^1] - _turns[0],6:0} {back,6:0} {fastest,8:0} {_left,5:0}  {(_settled is { } seconds ? $"{seconds:0.00}" : "later")}");
        _turns.Clear();
    }

    /// <summary>The farthest that the view goes to one side and comes back from.</summary>
    float Back()
    {
        float most = 0;
        for (int middle = 1; middle < _turns.Count; middle++)
        {
            var (before, after) = (_turns[..middle], _turns[middle..]);
            float at = _turns[middle];
            most = MathF.Max(most, MathF.Max(MathF.Min(at - before.Min(), at - after.Min()), MathF.Min(before.Max() - at, after.Max() - at)));
        }
        return most;
    }
}
