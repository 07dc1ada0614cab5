// Measures how the camera moves while the player runs from cover to cover. For each run, it prints:
//
//   turns        the angle between the first and the last direction of the camera, in degrees
//   back         how many degrees it swings to one side and back again; at best 0
//   fastest      its highest speed, in degrees per second
//   left         how many degrees it still has to turn when the run ends
//   still after  seconds from the end of the run until the camera stands still
//
//   tests/reel runs [LEVEL..]     tests these levels, or all of them. Enemies are soon killed, so that the player runs on
//   back=15                       the test fails if "back" is more than this
//   frames=yes                    lists every frame
using Korvel.Autogen;
using Korvel.Engine.Entities;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

sealed class Runs(int level, int seed, float longest, bool listsFrames)
{
    const float Arriving = 0.5f,    // seconds for which the camera's movement is still measured after the player has reached a cover
        Standing = 1.5f;            // seconds that the player spends at a cover before the test kills all enemies, so that he runs on

    /// <summary>The camera counts as standing still if it is less than this many degrees from its final direction.</summary>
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
        Console.WriteLine("level  second  lasts  turns   back  fastest  left  still after");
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
        float left = LeftToTurn(unit, camera);
        if (listsFrames)
        {
            var at = unit.Get<ecs.TRS>().pos;
            var seen = CameraManager.Main.WorldToViewport(at + Vector3.UnitY);
            Console.WriteLine($"       {_second,6:0.00} {state,-5} camera turned to {_turns[^1],6:0} degrees, {left,3:0} left, at {camera.Position.X,5:0.0} {camera.Position.Y,4:0.0} {camera.Position.Z,5:0.0}"
                + $"   player at {at.X,5:0.0} {at.Z,5:0.0}, on the screen at {seen.X:0.00}");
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

    /// <summary>Returns the degrees between the camera's direction and its final direction at the player's cover.</summary>
    static float LeftToTurn(Entity unit, Transform camera)
    {
        if (!unit.TryGet(out ecs.CurrentCover current) || !current.Entity.TryGet(out ecs.CoverLink link) || link.CameraPoint is not { } seat)
            return 0;
        return Maths.Angle(camera.Forward, seat.Forward);
    }

    /// <summary>Returns the largest angle in degrees by which the camera turned to one side and back again.</summary>
    float Back()
    {
        float most = 0;
        for (int middle = 1; middle < _turns.Count; middle++)
        {
            List<float> before = _turns[..middle], after = _turns[middle..];
            float at = _turns[middle];
            float upAndBack = MathF.Min(at - before.Min(), at - after.Min()), downAndBack = MathF.Min(before.Max() - at, after.Max() - at);
            most = MathF.Max(most, MathF.Max(upAndBack, downAndBack));
        }
        return most;
    }
}
