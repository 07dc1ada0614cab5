using System.Numerics;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>
/// Watches a fight for what no player should see: bodies that walk through walls or lose their way, shots at a visible enemy
/// that do nothing, shots from somebody who cannot be seen, enemies who have nothing left to do.
/// </summary>
sealed class Referee
{
    const float Knee = 0.5f, LongestDetour = 20, MostPlaced = 0.45f, LongestUnseen = 0.5f;

    /// <summary>The body moves within the frame of a shot: only who is under all of these was surely hit.</summary>
    static readonly Vector2[] Around = [new(-10, 0), new(10, 0), new(0, -10), new(0, 10)];

    readonly Dictionary<Entity, Walk> _walks = [];
    Entity _aimedAt;
    float _health;
    int _magazine;

    public List<string> Faults { get; } = [];

    /// <summary>Notes what stands where; has to be called before each frame.</summary>
    public void Before()
    {
        if (GameDriver.State(GameDriver.Unit) != "fire")        // no shot can come now
        {
            _aimedAt = default;
            return;
        }
        var aimedAt = UnderAim(default);
        (_aimedAt, _magazine) = (Around.All(aside => UnderAim(aside) == aimedAt) ? aimedAt : default, Magazine);
        _health = _aimedAt.IsAlive ? HealthOf(_aimedAt) : 0;
    }

    /// <summary>The health of a boss tells that shots do nothing now.</summary>
    static bool IsLocked => UI.GetWindow<GoalsWindow>() is { } goals && goals.Transform.FindRecursive("Locked") is { Object.ActiveInScene: true };

    public void After()
    {
        foreach (var unit in (List<Entity>)[GameDriver.Unit, .. GameDriver.Enemies])
            if (unit.IsAlive && unit.Get<ecs.UnitView>().Model!.GetComponent<Animator>()?.GetBool("IsPilot") != true)       // others ride
                Follow(unit);
        // Whoever was got up by a Medic in this frame has more health than before, although he was hit.
        if (Magazine >= _magazine || !_aimedAt.IsAlive || GameDriver.State(_aimedAt) == "beaten" || IsLocked || HealthOf(_aimedAt) != _health || !Around.All(aside => UnderAim(aside) == _aimedAt))
            return;
        Faults.Add($"{NameOf(_aimedAt)} was hit in state \"{GameDriver.State(_aimedAt)}\", and nothing happened");
    }

    /// <summary>Whoever is below this has sunk into the mist, and comes up elsewhere.</summary>
    const float Unseen = -2;

    void Follow(Entity unit)
    {
        var at = unit.Get<ecs.TRS>().pos;
        bool runs = GameDriver.State(unit) == "run";
        if (!_walks.TryGetValue(unit, out var walk) || runs && !walk.Runs)
            _walks[unit] = walk = new() { From = at, At = at };
        var way = at - walk.At;
        if (way.Length() > 0.001f && Physics.Raycast(walk.At + Vector3.UnitY * Knee, way, out var hit, way.Length(), Layers.MaskOf("Wall"))
            && hit.Collider!.Name != "Door" && !Drives(hit.Collider) && !IsLoose(hit.Collider))       // a shield, a truck that came by
            Faults.Add($"{NameOf(unit)} walked through {hit.Collider!.Name} at {hit.Point:0.0} in state \"{GameDriver.State(unit)}\"");
        walk.Length += way.Length();
        // Who is beaten kneels down elsewhere, as the view cuts to him.
        if (way.Length() > MostPlaced && GameDriver.State(unit) is not ("jump" or "beaten") && walk.At.Y > Unseen)
            Faults.Add($"{NameOf(unit)} jumped from {walk.At:0.0} to {at:0.0}");
        if (walk.Runs && !runs && walk.Length > Vector3.Distance(walk.From, at) + LongestDetour)
            Faults.Add($"{NameOf(unit)} ran {walk.Length:0} m from {walk.From:0.0} to {at:0.0}");
        (walk.At, walk.Runs) = (at, runs);
        bool isLost = unit != GameDriver.Unit && unit.Get<ecs.State>() is { name: "fire", current_script_entity.IsAlive: false };
        if (isLost && !walk.IsLost)
            Faults.Add($"{NameOf(unit)} does nothing any more: the script of his state \"fire\" has ended without another state");
        walk.IsLost = isLost;
        bool looksOn = !GameDriver.Sees("PointAimWindow");       // the view has left him for a while
        bool isUnseen = unit != GameDriver.Unit && !looksOn && unit.Has<ecs.IsAimTag>() && GameDriver.State(GameDriver.Unit) is "cover" or "fire" && GameDriver.Look(unit) == null && !IsBehindWhatMoves(unit);
        float before = walk.Unseen;
        walk.Unseen = isUnseen ? walk.Unseen + GameDriver.Frame : 0;
        if (before <= LongestUnseen && walk.Unseen > LongestUnseen)
            Faults.Add($"{NameOf(unit)} fires at {GameDriver.Unit.Get<ecs.TRS>().pos:0.0} from {at:0.0}, where {NameOfWhatHides(unit)} hides him");
    }

    static string NameOfWhatHides(Entity unit)
    {
        var (eye, chest) = (CameraManager.Main.Transform.Position, unit.Get<ecs.TRS>().pos + Vector3.UnitY * 1.3f);
        return Physics.Raycast(eye, chest - eye, out var hit, Vector3.Distance(eye, chest)) ? $"{hit.Collider!.Name} at {hit.Point:0.0}" : "the edge of the picture";
    }

    static bool Drives(Collider thing) => thing.GetComponentInParent<SplineFollower>() != null;

    /// <summary>What has come down lies where bodies step over it.</summary>
    static bool IsLoose(Collider thing) => thing.GetComponentInParent<RigidBody>() is { IsKinematic: false };

    /// <summary>Between him and the eye a machine passes, or one of his own: it will not stay.</summary>
    static bool IsBehindWhatMoves(Entity unit)
    {
        var (eye, chest) = (CameraManager.Main.Transform.Position, unit.Get<ecs.TRS>().pos + Vector3.UnitY);
        return Physics.Raycast(eye, chest - eye, out var hit, Vector3.Distance(eye, chest)) && (Drives(hit.Collider!) || IsSomebodyElse(hit.Collider!));

        bool IsSomebodyElse(Collider part) => part.GetComponentInParent<UnitModelController>() is { } body
            && !ReferenceEquals(body, unit.Get<ecs.UnitView>().Model) && !ReferenceEquals(body, GameDriver.Unit.Get<ecs.UnitView>().Model);
    }

    /// <summary>With that of his armour, which is hit in his place.</summary>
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

    /// <summary>0 for a launcher: what it fires is still on its way.</summary>
    static int Magazine => GameDriver.Unit is { IsAlive: true } unit && unit.Get<ecs.ActiveWeapon>().Entity is { IsAlive: true } weapon
        && weapon.Get<ecs.Weapon>().Proto!.type != Korvel.Autogen.EnumItemType.ROCKET_LAUNCHER
        ? weapon.Get<ecs.WeaponClip>().Current : 0;

    /// <param name="aside">Pixels beside the aim.</param>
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
            if (hit.Collider.Object.Layer == Layers.IndexOf("Wall"))       // a door that somebody carries
                return default;
            var enemy = GameDriver.Enemies.Find(enemy => ReferenceEquals(enemy.Get<ecs.UnitView>().Model, body));
            return enemy;
        }
        return default;
    }

    sealed class Walk
    {
        public Vector3 From, At;
        public float Length, Unseen;
        public bool Runs, IsLost;
    }
}
