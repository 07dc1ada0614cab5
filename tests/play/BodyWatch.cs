using System.Numerics;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

/// <summary>
/// Measures what bodies do in a fight: where the dead come to rest, how fast the living turn, how far the player looks out of his
/// cover, and how much their feet slide.
/// </summary>
sealed class BodyWatch
{
    /// <summary>After so many seconds a body lies still and has not gone yet.</summary>
    const float Rests = 2.6f;

    /// <summary>Degrees in a frame that look like a turn and not like another picture.</summary>
    public const float FastestTurn = 12;

    /// <summary>Seconds from the end of a run until he is down behind his cover.</summary>
    const float GetsDown = 0.5f;

    /// <summary>Balls that lie well inside a body: cloth and straps may touch a wall.</summary>
    static readonly (Bone Bone, Vector3 Middle, float Radius)[] Flesh =
    [
        (Bone.Head, new(0, 0.1f, 0), 0.1f), (Bone.Chest, new(0, 0.12f, 0), 0.1f), (Bone.Hips, default, 0.1f),
        (Bone.LeftThigh, new(0, -0.3f, 0), 0.04f), (Bone.LeftShin, new(0, -0.2f, 0), 0.04f), (Bone.LeftFoot, default, 0.03f),
        (Bone.RightThigh, new(0, -0.3f, 0), 0.04f), (Bone.RightShin, new(0, -0.2f, 0), 0.04f), (Bone.RightFoot, default, 0.03f),
        (Bone.LeftForearm, default, 0.03f), (Bone.LeftHand, default, 0.03f), (Bone.RightForearm, default, 0.03f), (Bone.RightHand, default, 0.03f),
        (Bone.Weapon, default, 0.02f), (Bone.Weapon, new(0, 0, 0.3f), 0.02f),
    ];

    /// <summary>From then on a body that is not in the movement of a fall lies, and what moves over the ground slides.</summary>
    const float HasFallen = 0.6f;

    static readonly Bone[] Moving = [Bone.Head, Bone.Chest, Bone.LeftHand, Bone.RightHand];

    readonly Dictionary<Entity, Body> _bodies = [];
    float _hides, _sinceHit;

    /// <summary>Seconds from the last hit to the window of the victory, if there was one.</summary>
    public float? End { get; private set; }

    /// <summary>How each one fell, and what of him lies in which thing.</summary>
    public List<(string Who, string Fall, string Parts)> Fallen { get; } = [];

    /// <summary>Turns that were too fast.</summary>
    public List<(string Who, string State, float Degrees)> Turns { get; } = [];

    /// <summary>Metres from the edge of his cover up to the player's eyes while he hides, and what he does meanwhile.</summary>
    public List<(float Height, bool Reloads, bool IsInDanger)> Eyes { get; } = [];

    /// <summary>Metres a second at which feet that stand on the ground slide over it while their body runs.</summary>
    public List<float> Slides { get; } = [];

    /// <summary>Metres that those who were shot as they ran moved over the ground in their fall, and after it.</summary>
    public List<(float Falling, float Lying)> Runners { get; } = [];

    /// <summary>Metres by which what moves most of a living enemy is elsewhere half a second later, and what he did. Who hides is not seen.</summary>
    public List<(string Who, string State, float Way)> Moves { get; } = [];

    /// <summary>What no player should see of them. The boxes around things are a little larger than these: one limb alone may lie in the air there.</summary>
    public IEnumerable<string> Faults => Fallen.Where(static fall => fall.Parts.Contains(',')).Select(static fall => $"{fall.Who} fell ({fall.Fall}) and lies with {fall.Parts}")
        .Concat(Turns.Select(static turn => $"{turn.Who} turned by {turn.Degrees:0} degrees in a frame ({turn.State})").Distinct());

    /// <summary>Has to be called after each frame.</summary>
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
        var pose = unit.Get<ecs.TRS>();
        string name = pose.tfm!.Name, state = GameDriver.State(unit);
        var ahead = figure[Bone.Chest].Forward.WithY(0);
        Vector3[] feet = [figure[Bone.LeftFoot].Position, figure[Bone.RightFoot].Position];
        if (!_bodies.TryGetValue(unit, out var body))
            _bodies[unit] = body = new() { Ahead = ahead, At = pose.pos, Feet = feet };
        float turn = MathF.Acos(Math.Clamp(Vector3.Dot(ahead.Normalized(), body.Ahead.Normalized()), -1, 1)) * 180 / MathF.PI;
        bool isMovedAway = Vector3.Distance(pose.pos, body.At) > 0.5f, isUpright = MathF.Min(ahead.Length(), body.Ahead.Length()) > 0.6f;
        if (turn > FastestTurn && !isMovedAway && isUpright && unit.Get<ecs.Health>().IsAlive && !unit.Get<ecs.UnitView>().Model!.InHitProgress())
            Turns.Add((name, $"{state}, {figure.PoseName}", turn));
        if (state == "run" && figure.PoseName is "run" or "sprint" && !isMovedAway)
            for (int i = 0; i < 2; i++)
                if (MathF.Max(feet[i].Y, body.Feet[i].Y) - pose.pos.Y < 0.12f)
                    Slides.Add((feet[i] - body.Feet[i]).WithY(0).Length() / GameDriver.Frame);
        (body.Ahead, body.At, body.Feet) = (ahead, pose.pos, feet);

        body.Since += GameDriver.Frame;
        if (body.Since >= 0.5f)
        {
            Vector3[] parts = [.. Moving.Select(bone => figure[bone].Position)];
            if (unit.Get<ecs.Health>().IsAlive && !unit.Has<ecs.IsPlayerControlTag>() && state != "cover" && body.Parts.Length > 0)
                Moves.Add((name, $"{state}, {figure.PoseName}", parts.Zip(body.Parts, Vector3.Distance).Max()));
            (body.Since, body.Parts) = (0, parts);
        }
        float health = unit.Get<ecs.Health>().Current;
        if (health < body.Health && !unit.Has<ecs.IsPlayerControlTag>())
            _sinceHit = 0;
        body.Health = health;
        bool isDead = !unit.Get<ecs.Health>().IsAlive;
        var hips = figure[Bone.Hips].Position.WithY(0);
        if (!isDead)
            body.Runs = state == "run";
        else if (body.Lies < HasFallen || figure.IsMoving)
            body.Falling += Vector3.Distance(hips, body.Hips);
        else if (body.Lies < Rests)
            body.Lying += Vector3.Distance(hips, body.Hips);
        body.Hips = hips;
        body.Lies = isDead ? body.Lies + GameDriver.Frame : 0;
        if (isDead && body.Lies >= Rests && body.Lies - GameDriver.Frame < Rests)
        {
            Fallen.Add((name, figure.PoseName, PartsInThings(figure)));
            if (body.Runs)
                Runners.Add((body.Falling, body.Lying));
        }
    }

    /// <summary>Metres by which whoever lies on a roof may touch it: he is in something only where he would be higher up, too.</summary>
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

    /// <summary>What drives or falls comes over those who lie there already.</summary>
    static bool IsSolid(Collider thing) => thing.Object.Layer == Layers.IndexOf("Wall") && thing.GetComponentInParent<UnitModelController>() == null
        && thing.GetComponentInParent<RigidBody>() is not { IsKinematic: false } && thing.GetComponentInParent<SplineFollower>() == null;

    void LookAtCover(Entity player)
    {
        var pose = player.Get<ecs.TRS>();
        var ahead = player.Get<ecs.CurrentCover>().Entity.Get<ecs.TRS>().tfm!.Forward;
        float edge = 0;
        foreach (float way in (ReadOnlySpan<float>)[0.5f, 0.7f, 0.9f])
            if (Physics.Raycast(pose.pos + ahead * way + new Vector3(0, 1.5f, 0), -Vector3.UnitY, out var top, 1.5f, Layers.MaskOf("Wall")))
                edge = MathF.Max(edge, top.Point.Y);
        if (edge - pose.pos.Y < 0.6f)
            return;             // it is broken, or he stands behind a corner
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
