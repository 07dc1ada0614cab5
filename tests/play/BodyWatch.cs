using System.Numerics;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

/// <summary>Measures how units fall, turn and run in one fight, and how far the player's head sticks out of cover.</summary>
sealed class BodyWatch
{
    /// <summary>Seconds from the fall of a unit until its body is measured. By then, the body lies still.</summary>
    const float Rests = 2.6f;

    /// <summary>If a unit turns by more degrees than this in one frame, it is reported as a fault.</summary>
    public const float FastestTurn = 12;

    /// <summary>Seconds that it takes the player to duck behind his cover.</summary>
    const float GetsDown = 0.5f;

    /// <summary>A sphere in each part of a body, to find the parts that are inside a wall.</summary>
    static readonly (Bone Bone, Vector3 Middle, float Radius)[] Flesh =
    [
        (Bone.Head, new(0, 0.1f, 0), 0.1f), (Bone.Chest, new(0, 0.12f, 0), 0.1f), (Bone.Hips, default, 0.1f),
        (Bone.LeftThigh, new(0, -0.3f, 0), 0.04f), (Bone.LeftShin, new(0, -0.2f, 0), 0.04f), (Bone.LeftFoot, default, 0.03f),
        (Bone.RightThigh, new(0, -0.3f, 0), 0.04f), (Bone.RightShin, new(0, -0.2f, 0), 0.04f), (Bone.RightFoot, default, 0.03f),
        (Bone.LeftForearm, default, 0.03f), (Bone.LeftHand, default, 0.03f), (Bone.RightForearm, default, 0.03f), (Bone.RightHand, default, 0.03f),
        (Bone.Weapon, default, 0.02f), (Bone.Weapon, new(0, 0, 0.3f), 0.02f),
    ];

    /// <summary>Seconds that a fall takes, unless its animation is longer.</summary>
    const float HasFallen = 0.6f;

    static readonly Bone[] Moving = [Bone.Head, Bone.Chest, Bone.LeftHand, Bone.RightHand];

    readonly Dictionary<Entity, Body> _bodies = [];
    float _hides, _sinceHit;

    /// <summary>Seconds from the last hit to the victory window, or null without a victory.</summary>
    public float? End { get; private set; }

    /// <summary>For each fallen unit: the name of its pose, and the parts of its body that are inside other objects.</summary>
    public List<(string Who, string Fall, string Parts)> Fallen { get; } = [];

    /// <summary>Units that turned too fast, with the degrees by which they turned in one frame.</summary>
    public List<(string Who, string State, float Degrees)> Turns { get; } = [];

    /// <summary>How high the player's eyes are above the edge of his cover, in metres, for each frame in which he hides.</summary>
    public List<(float Height, bool Reloads, bool IsInDanger)> Eyes { get; } = [];

    /// <summary>Metres per second at which feet slide over the ground while a unit runs.</summary>
    public List<float> Slides { get; } = [];

    /// <summary>How many metres the bodies of running units moved after they were shot: during the fall, and after it.</summary>
    public List<(float Falling, float Lying)> Runners { get; } = [];

    /// <summary>Metres that an enemy's head, chest or hands moved within half a second. Enemies in cover are left out.</summary>
    public List<(string Who, string State, float Way)> Moves { get; } = [];

    /// <summary>Fallen bodies with more than one part inside other objects, and turns that were too fast.</summary>
    public IEnumerable<string> Faults => Fallen.Where(static fall => fall.Parts.Contains(',')).Select(static fall => $"{fall.Who} fell ({fall.Fall}) and lies with {fall.Parts}")
        .Concat(Turns.Select(static turn => $"{turn.Who} turned by {turn.Degrees:0} degrees in a frame ({turn.State})").Distinct());

    /// <summary>Measures the bodies of all units. Must be called after each frame.</summary>
    public void Look()
    {
        _sinceHit += GameDriver.Frame;
        if (GameDriver.Sees("WinWindow"))
            End ??= _sinceHit;
        foreach (var unit in new FilterQuery().With<ecs.Unit>().With<ecs.UnitView>().In(GameDriver.Level))
            if (unit.Get<ecs.UnitView>().Model is { } model && model.IsAlive() && model.GetComponentInChildren<FigureBody>() is { } figure)
                Look(unit, figure);
        bool hides = GameDriver.Unit is { IsAlive: true } player && GameDriver.State(player) == "cover";
        _hides = hides ? _hides + GameDriver.Frame : 0;
        if (_hides > GetsDown)
            LookAtCover(GameDriver.Unit);
    }

    void Look(Entity unit, FigureBody figure)
    {
        var at = unit.Get<ecs.TRS>().pos;
        var ahead = figure[Bone.Chest].Forward.WithY(0);
        Vector3[] feet = [figure[Bone.LeftFoot].Position, figure[Bone.RightFoot].Position];
        if (!_bodies.TryGetValue(unit, out var body))
            _bodies[unit] = body = new() { Ahead = ahead, At = at, Feet = feet };
        if (Vector3.Distance(at, body.At) <= 0.5f)      // a larger distance means that a script has moved the unit
        {
            MeasureTurn(unit, figure, body.Ahead, ahead);
            MeasureFeet(unit, figure, body.Feet, feet);
        }
        body.Ahead = ahead;
        body.At = at;
        body.Feet = feet;
        MeasureMovement(unit, figure, body);

        var health = unit.Get<ecs.Health>();
        if (health.Current < body.Health && !unit.Has<ecs.IsPlayerControlTag>())
            _sinceHit = 0;
        body.Health = health.Current;
        MeasureFall(unit, figure, body);
    }

    void MeasureTurn(Entity unit, FigureBody figure, Vector3 before, Vector3 ahead)
    {
        float degrees = MathF.Acos(Math.Clamp(Vector3.Dot(ahead.Normalized(), before.Normalized()), -1, 1)) * 180 / MathF.PI;
        bool isUpright = MathF.Min(ahead.Length(), before.Length()) > 0.6f;
        if (degrees <= FastestTurn || !isUpright)
            return;
        if (unit.Get<ecs.Health>().IsAlive && !unit.Get<ecs.UnitView>().Model!.InHitProgress())
            Turns.Add((NameOf(unit), StateOf(unit, figure), degrees));
    }

    void MeasureFeet(Entity unit, FigureBody figure, Vector3[] before, Vector3[] feet)
    {
        if (GameDriver.State(unit) != "run" || figure.PoseName is not ("run" or "sprint"))
            return;
        float ground = unit.Get<ecs.TRS>().pos.Y;
        for (int i = 0; i < 2; i++)
            if (MathF.Max(feet[i].Y, before[i].Y) - ground < 0.12f)
                Slides.Add((feet[i] - before[i]).WithY(0).Length() / GameDriver.Frame);
    }

    void MeasureMovement(Entity unit, FigureBody figure, Body body)
    {
        body.Since += GameDriver.Frame;
        if (body.Since < 0.5f)
            return;
        Vector3[] parts = [.. Moving.Select(bone => figure[bone].Position)];
        bool isVisibleEnemy = unit.Get<ecs.Health>().IsAlive && !unit.Has<ecs.IsPlayerControlTag>() && GameDriver.State(unit) != "cover";
        if (isVisibleEnemy && body.Parts.Length > 0)
            Moves.Add((NameOf(unit), StateOf(unit, figure), parts.Zip(body.Parts, Vector3.Distance).Max()));
        body.Since = 0;
        body.Parts = parts;
    }

    void MeasureFall(Entity unit, FigureBody figure, Body body)
    {
        var hips = figure[Bone.Hips].Position.WithY(0);
        float moved = Vector3.Distance(hips, body.Hips);
        body.Hips = hips;
        if (unit.Get<ecs.Health>().IsAlive)
        {
            body.Runs = GameDriver.State(unit) == "run";
            body.Lies = 0;
            return;
        }
        if (body.Lies < HasFallen || figure.IsMoving)
            body.Falling += moved;
        else if (body.Lies < Rests)
            body.Lying += moved;
        float before = body.Lies;
        body.Lies += GameDriver.Frame;
        if (body.Lies < Rests || before >= Rests)
            return;
        Fallen.Add((NameOf(unit), figure.PoseName, PartsInThings(figure)));
        if (body.Runs)
            Runners.Add((body.Falling, body.Lying));
    }

    static string NameOf(Entity unit) => unit.Get<ecs.TRS>().tfm!.Name;

    static string StateOf(Entity unit, FigureBody figure) => $"{GameDriver.State(unit)}, {figure.PoseName}";

    /// <summary>How many metres a fallen body may sink into the objects below it.</summary>
    const float Pressed = 0.1f;

    static string PartsInThings(FigureBody figure)
    {
        var parts = new List<string>();
        foreach (var (bone, at, radius) in Flesh)
            foreach (var thing in Physics.OverlapSphere(figure[bone].ToWorldPoint(at) + Vector3.UnitY * Pressed, radius))
                if (IsSolid(thing))
                    parts.Add($"{bone} in {thing.Name}");
        return string.Join(", ", parts.Distinct());
    }

    /// <summary>Whether the object is a part of the level that does not move.</summary>
    static bool IsSolid(Collider thing)
    {
        if (thing.Object.Layer != Layers.IndexOf("Wall") || thing.GetComponentInParent<UnitModelController>() != null)
            return false;
        return !Referee.IsLoose(thing) && !Referee.Drives(thing);
    }

    void LookAtCover(Entity player)
    {
        var pose = player.Get<ecs.TRS>();
        var ahead = player.Get<ecs.CurrentCover>().Entity.Get<ecs.TRS>().tfm!.Forward;
        float edge = 0;
        foreach (float way in (ReadOnlySpan<float>)[0.5f, 0.7f, 0.9f])
            if (Physics.Raycast(pose.pos + ahead * way + new Vector3(0, 1.5f, 0), -Vector3.UnitY, out var top, 1.5f, Layers.MaskOf("Wall")))
                edge = MathF.Max(edge, top.Point.Y);
        if (edge - pose.pos.Y < 0.6f)
            return;             // no edge to look over: the cover is broken, or the player stands behind a corner
        var figure = player.Get<ecs.UnitView>().Model!.GetComponentInChildren<FigureBody>()!;
        var weapon = player.Get<ecs.ActiveWeapon>().Entity;
        bool reloads = weapon.IsAlive && weapon.Get<ecs.ReloadingProgress>() is { Current: > 0, IsCompleted: false };
        bool isAimedAt = GameDriver.Enemies.Exists(static enemy => GameDriver.State(enemy) == "fire");
        Eyes.Add((figure[Bone.Head].ToWorldPoint(new(0, 0.08f, 0.1f)).Y - edge, reloads, isAimedAt || player.Get<ecs.Health>().Normalize < 0.35f));
    }

    sealed class Body
    {
        public Vector3 Ahead, At, Hips;
        public Vector3[] Feet = [], Parts = [];
        public float Lies, Health, Falling, Lying, Since;
        public bool Runs;
    }
}
