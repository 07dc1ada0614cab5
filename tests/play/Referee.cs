using System.Numerics;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Finds faults that players would notice in a fight, such as units that walk through walls.</summary>
sealed class Referee
{
    const float Knee = 0.5f,        // height in metres at which a unit's path is tested for walls
        LongestDetour = 20,         // metres by which a unit's path may be longer than the direct distance
        MostPlaced = 0.45f;         // metres that a unit may move in one frame

    /// <summary>Seconds for which an enemy may fire without being visible.</summary>
    const float LongestUnseen = 0.5f;

    /// <summary>Height in metres below which the boss Heron is hidden under water. A script may then move her to another place in one frame.</summary>
    const float Unseen = -2;

    /// <summary>Points around the crosshair, in pixels. If all of them are on one enemy, a shot is sure to hit it.</summary>
    static readonly Vector2[] Around = [new(-10, 0), new(10, 0), new(0, -10), new(0, 10)];

    readonly Dictionary<Entity, Walk> _walks = [];
    Entity _aimedAt;
    float _health;
    int _magazine;

    public List<string> Faults { get; } = [];

    /// <summary>Notes what is under the crosshair. Must be called before each frame.</summary>
    public void Before()
    {
        _aimedAt = default;
        if (GameDriver.State(GameDriver.Unit) != "fire")        // no shot is possible in the next frame
            return;
        var aimedAt = UnderAim(default);
        _magazine = Magazine;
        if (IsSurelyHit(aimedAt))
            _aimedAt = aimedAt;
        _health = _aimedAt.IsAlive ? HealthOf(_aimedAt) : 0;
    }

    static bool IsSurelyHit(Entity aimedAt) => Around.All(aside => UnderAim(aside) == aimedAt);

    /// <summary>Whether the health bar of the boss shows that he cannot be hurt now.</summary>
    static bool IsLocked => UI.GetWindow<GoalsWindow>() is { } goals && goals.Transform.FindRecursive("Locked") is { Object.ActiveInScene: true };

    /// <summary>Adds everything that went wrong in the last frame to <see cref="Faults"/>. Must be called after each frame.</summary>
    public void After()
    {
        foreach (var unit in (List<Entity>)[GameDriver.Unit, .. GameDriver.Enemies])
            if (unit.IsAlive && unit.Get<ecs.UnitView>().Model!.GetComponent<Animator>()?.GetBool("IsPilot") != true)       // pilots are moved by their machines
                Follow(unit);
        bool hasShot = Magazine < _magazine;
        if (!hasShot || IsLocked)
            return;
        if (_aimedAt.IsAlive && GameDriver.State(_aimedAt) != "beaten")
            CheckHit();
    }

    void CheckHit()
    {
        // After a hit, the enemy has less health, or more if a medic has just revived it.
        if (HealthOf(_aimedAt) == _health && IsSurelyHit(_aimedAt))
            Faults.Add($"{NameOf(_aimedAt)} was hit in state \"{GameDriver.State(_aimedAt)}\", but nothing happened");
    }

    void Follow(Entity unit)
    {
        var at = unit.Get<ecs.TRS>().pos;
        bool runs = GameDriver.State(unit) == "run";
        var walk = _walks.GetValueOrDefault(unit);
        bool begins = runs && walk is not { Runs: true };
        if (walk == null || begins)
            _walks[unit] = walk = new() { From = at, At = at };
        CheckStep(unit, walk.At, at);
        walk.Length += Vector3.Distance(walk.At, at);
        bool hasArrived = walk.Runs && !runs;
        if (hasArrived && walk.Length > Vector3.Distance(walk.From, at) + LongestDetour)
            Faults.Add($"{NameOf(unit)} ran {walk.Length:0} m from {walk.From:0.0} to {at:0.0}");
        walk.At = at;
        walk.Runs = runs;
        if (unit == GameDriver.Unit)
            return;
        CheckScript(unit, walk);
        CheckIsVisible(unit, walk);
    }

    void CheckStep(Entity unit, Vector3 from, Vector3 to)
    {
        var way = to - from;
        float length = way.Length();
        if (length > 0.001f && Physics.Raycast(from + Vector3.UnitY * Knee, way, out var hit, length, Layers.MaskOf("Wall")) && IsFixed(hit.Collider!))
            Faults.Add($"{NameOf(unit)} walked through {hit.Collider!.Name} at {hit.Point:0.0} in state \"{GameDriver.State(unit)}\"");
        // In the state "beaten", a script moves the boss Havrik to another place while he is off the screen.
        bool mayJump = GameDriver.State(unit) is "jump" or "beaten" || from.Y <= Unseen;
        if (length > MostPlaced && !mayJump)
            Faults.Add($"{NameOf(unit)} jumped from {from:0.0} to {to:0.0}");
    }

    void CheckScript(Entity unit, Walk walk)
    {
        bool isIdle = unit.Get<ecs.State>() is { name: "fire", current_script_entity.IsAlive: false };
        if (isIdle && !walk.IsIdle)
            Faults.Add($"{NameOf(unit)} does nothing any more: the script of its state \"fire\" has ended without another state");
        walk.IsIdle = isIdle;
    }

    void CheckIsVisible(Entity unit, Walk walk)
    {
        float before = walk.Unseen;
        walk.Unseen = AimsUnseen(unit) ? walk.Unseen + GameDriver.Frame : 0;
        if (before <= LongestUnseen && walk.Unseen > LongestUnseen)
            Faults.Add($"{NameOf(unit)} fires at {GameDriver.Unit.Get<ecs.TRS>().pos:0.0} from {unit.Get<ecs.TRS>().pos:0.0}, but is hidden by {NameOfWhatHides(unit)}");
    }

    static bool AimsUnseen(Entity unit)
    {
        if (!GameDriver.Sees("PointAimWindow") || !unit.Has<ecs.IsAimTag>())        // the window is closed while the camera shows a boss or the end of the fight
            return false;
        bool isPlayerInPosition = GameDriver.State(GameDriver.Unit) is "cover" or "fire";
        return isPlayerInPosition && GameDriver.Look(unit) == null && !IsBehindWhatMoves(unit);
    }

    static string NameOfWhatHides(Entity unit)
    {
        var (eye, chest) = (CameraManager.Main.Transform.Position, unit.Get<ecs.TRS>().pos + Vector3.UnitY * 1.3f);
        return Physics.Raycast(eye, chest - eye, out var hit, Vector3.Distance(eye, chest)) ? $"{hit.Collider!.Name} at {hit.Point:0.0}" : "the edge of the screen";
    }

    /// <summary>Whether the object is fixed in its place. "Door" is a shield that some enemies carry.</summary>
    static bool IsFixed(Collider thing) => thing.Name != "Door" && !Drives(thing) && !IsLoose(thing);

    /// <summary>Whether the object belongs to a vehicle.</summary>
    public static bool Drives(Collider thing) => thing.GetComponentInParent<SplineFollower>() != null;

    /// <summary>Whether the physics engine moves the object, such as a falling crate.</summary>
    public static bool IsLoose(Collider thing) => thing.GetComponentInParent<RigidBody>() is { IsKinematic: false };

    /// <summary>Whether a vehicle or another unit hides the enemy from the camera.</summary>
    static bool IsBehindWhatMoves(Entity unit)
    {
        var (eye, chest) = (CameraManager.Main.Transform.Position, unit.Get<ecs.TRS>().pos + Vector3.UnitY);
        if (!Physics.Raycast(eye, chest - eye, out var hit, Vector3.Distance(eye, chest)))
            return false;
        return Drives(hit.Collider!) || IsSomebodyElse(hit.Collider!);

        bool IsSomebodyElse(Collider part) => part.GetComponentInParent<UnitModelController>() is { } body
            && !ReferenceEquals(body, unit.Get<ecs.UnitView>().Model) && !ReferenceEquals(body, GameDriver.Unit.Get<ecs.UnitView>().Model);
    }

    /// <summary>Returns the health of a unit, including its armour.</summary>
    static float HealthOf(Entity unit)
    {
        float health = unit.Get<ecs.Health>().Current;
        if (unit.Has<ecs.Dresses>())
            foreach (var slot in (ReadOnlySpan<EnumUnitEquipmentSlot>)[EnumUnitEquipmentSlot.HEAD, EnumUnitEquipmentSlot.BODY])
                if (unit.Get<ecs.Dresses>().GetClothesWithType(slot) is { IsAlive: true } piece)
                    health += piece.Get<ecs.Health>().Current;
        return health;
    }

    static string NameOf(Entity unit) => unit.Get<ecs.TRS>().tfm!.Name;

    /// <summary>The bullets in the player's magazine. 0 for a rocket launcher, whose shots are not checked.</summary>
    static int Magazine
    {
        get
        {
            if (GameDriver.Unit is not { IsAlive: true } unit || unit.Get<ecs.ActiveWeapon>().Entity is not { IsAlive: true } weapon)
                return 0;
            bool firesRockets = weapon.Get<ecs.Weapon>().Proto!.type == Korvel.Autogen.EnumItemType.ROCKET_LAUNCHER;
            return firesRockets ? 0 : weapon.Get<ecs.WeaponClip>().Current;
        }
    }

    /// <param name="aside">The offset from the crosshair, in pixels.</param>
    static Entity UnderAim(Vector2 aside)
    {
        if (UI.GetWindow<PointAimWindow>() is not { } window || !GameDriver.Unit.IsAlive)
            return default;
        var aim = window.GetScreenAimPos();
        var ray = CameraManager.Main.ScreenRay(new Vector2(aim.X, aim.Y) + aside);
        var own = GameDriver.Unit.Get<ecs.UnitView>().Model!;
        foreach (var hit in Physics.RaycastAll(ray.Origin, ray.Direction))
        {
            var body = hit.Collider!.GetComponentInParent<UnitModelController>();
            if (ReferenceEquals(body, own))
                continue;
            if (hit.Collider.Object.Layer == Layers.IndexOf("Wall"))       // a wall, or the shield that an enemy carries
                return default;
            return GameDriver.Enemies.Find(enemy => ReferenceEquals(enemy.Get<ecs.UnitView>().Model, body));
        }
        return default;
    }

    sealed class Walk
    {
        public Vector3 From, At;
        public float Length, Unseen;
        public bool Runs, IsIdle;
    }
}
