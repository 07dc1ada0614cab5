// Objects in a level that act by themselves, such as falling crates and walls that break.
using Korvel.Vosk.EntityConversion;

namespace Korvel.Vosk;

/// <summary>An object that kills the units on which it falls.</summary>
public sealed class DamagingProp : Component
{
    const float SlowestFall = -3;

    readonly HashSet<Entity> _met = [];
    RigidBody _rb = null!;
    Collider _collider = null!;

    protected override void OnCreated()
    {
        _rb = Object.AsComponent<RigidBody>();
        _collider = Object.AsComponent<Collider>();
    }

    protected override void OnFirstRun()
    {
        foreach (var model in Scenes.FindAll<UnitModelController>())
            foreach (var part in model.GetHitColliders())
                Physics.IgnoreCollision(_collider, part);
    }

    protected override void OnTriggerEntered(Collider other)
    {
        var unit = other.GetComponentInParent<EntityProvider>()?.Entity ?? default;
        if (!unit.Has<ecs.UnitView>() || _rb.Velocity.Y > SlowestFall)
            return;
        if (!_met.Add(unit))                // a unit has several colliders, but is hit only once
            return;
        var health = unit.Get<ecs.Health>();
        unit.World!.NewEntity().Set(new ecs.DamageEvent
        {
            receiver = unit,
            inflictor = GetComponent<EntityProvider>()?.Entity ?? default,
            data = new()
            {
                Amount = MathF.Max(health.Current, health.Max), Collider = unit.Get<ecs.UnitView>().Model?.GetColliderFromEffector("Chest"),
                Point = other.ClosestPoint(_rb.Position), Force = _rb.Velocity, NoAnim = true,
            },
        });
        if (FindWeaponCollider(unit) is { } weapon)
            Physics.IgnoreCollision(_collider, weapon);
    }

    static Collider? FindWeaponCollider(Entity unit)
    {
        if (!unit.TryGet(out ecs.ActiveWeapon held) || !held.Entity.TryGet(out ecs.WeaponView weapon) || !weapon.Model.TryGet(out ecs.TRS model))
            return null;
        return model.tfm.OrNull()?.GetComponentInChildren<Collider>(inactive: true);
    }
}

/// <summary>A wall that breaks into pieces when something runs into it.</summary>
public sealed class DestructibleWall : Component
{
    const float Strength = 200;

    bool _isDestructed;
    List<RigidBody> _childs = [];
    Collider? _collider;

    public void Destruct(Vector3 point, float force)
    {
        foreach (var piece in _childs)
        {
            piece.IsKinematic = false;
            Physics.Explode(piece, force, point);
        }
    }

    protected override void OnCreated()
    {
        _childs = GetComponentsInChildren<RigidBody>(inactive: true);
        _collider = GetComponent<Collider>();
    }

    protected override void OnCollisionEntered(Collider other, Vector3 point)
    {
        if (_isDestructed)
            return;
        _isDestructed = true;
        if (_collider.IsAlive())
            _collider.Enabled = false;
        Destruct(point, Strength);
    }
}

public enum TriggerZoneId
{
    none = 0,
    z1 = 1,
    z2 = 2,
    z3 = 3,
    z4 = 4,
}

public sealed class TriggerZone : Component
{
    [Authored] public TriggerZoneId id;

    public event Action<Collider>? OnTrigger;

    /// <summary>Returns a different color for each zone, for developers.</summary>
    public static Color GetColor(TriggerZoneId id) => id switch
    {
        TriggerZoneId.z1 => new(0, 0, 1),
        TriggerZoneId.z2 => new(0, 1, 0),
        TriggerZoneId.z3 => new(1, 0, 0),
        TriggerZoneId.z4 => new(1, 235 / 255f, 4 / 255f),
        _ => Color.White,
    };

    protected override void OnTriggerEntered(Collider other) => OnTrigger?.Invoke(other);
}

/// <summary>An area without rain and snow, for example under a roof.</summary>
public sealed class WeatherFXBlocker : Component
{
    const string Weather = "WeatherFX";

    readonly HashSet<SceneObject> _affectedVFX = [];

    protected override void OnTriggerEntered(Collider other)
    {
        if (other.Object.Tag != Weather || !_affectedVFX.Add(other.Object))
            return;
        other.GetComponent<ParticleSystem>()?.Stop();
    }

    protected override void OnTriggerLeft(Collider other)
    {
        if (_affectedVFX.Remove(other.Object))
            other.GetComponent<ParticleSystem>()?.Play();
    }
}

/// <summary>Hides its object if the player has chosen one of the _disabledPresets.</summary>
public sealed class ObjectQualityDisabler : Component
{
    [Authored] QualityPreset[] _disabledPresets = [];

    protected override void OnFirstRun()
    {
        if (G.QualityPresetController is { } controller && _disabledPresets.Contains(controller.CurrentPreset))
            Object.SetActive(false);
    }
}

/// <summary>Not in use. Enemies appear at an <see cref="ecs.Spawner"/>.</summary>
public sealed class Spawner : Component
{
    [Authored] SceneObject? _player;

    protected override void OnFirstRun()
    {
        var player = Assets.Create(_player).Transform;
        (player.Position, player.Rotation) = (Transform.Position, Quaternion.Identity);
    }
}

/// <summary>Moves its object along with a target. The object does not turn with the target.</summary>
public sealed class AimForward : Component
{
    [Authored] Transform? _targetFollow;

    /// <summary>Not in use.</summary>
    [Authored] public Dictionary<EnumPlayerViewType, Transform> ViewPoints = [];

    public void SetTargetFollow(Transform? target) => _targetFollow = target;

    protected override void OnLateUpdate()
    {
        if (_targetFollow.IsAlive())
            Transform.Position = _targetFollow.Position;
    }
}

public sealed class Rope : Component
{
    [Authored] Transform[] _points = [];

    LineView _rope = null!;

    public void SetPoints()
    {
        for (int i = 0; i < _points.Length; i++)
            _rope[i] = _points[i].Position;
    }

    protected override void OnCreated()
    {
        _rope = Object.AsComponent<LineView>();
        _rope.Count = _points.Length;
    }

    protected override void OnUpdate() => SetPoints();
}

/// <summary>Has no effect, because the limbs of fallen units always pass through each other.</summary>
public sealed class SetPhysicsLayersMatrix : Component;

/// <summary>A rectangle in which units can appear. Despite its name, nothing collides with it.</summary>
public sealed class BoxCollider2D : Component
{
    [Authored] public Vector2 Size = Vector2.One, Offset;
}

public sealed class CircleCollider2D : Component
{
    [Authored] public float Radius = 0.5f;
    [Authored] public Vector2 Offset;
}

public static class ColliderExtensions
{
    public static Vector2 GetRandomPoint(this BoxCollider2D box) =>
        InWorld(box, box.Offset + box.Size * new Vector2(Dice.Float(-0.5f, 0.5f), Dice.Float(-0.5f, 0.5f)));

    /// <summary>Returns a random point in the circle. All points are equally likely.</summary>
    public static Vector2 GetRandomPoint(this CircleCollider2D circle)
    {
        var (sin, cos) = MathF.SinCos(Dice.Float(0, MathF.Tau));
        return InWorld(circle, circle.Offset + new Vector2(cos, sin) * circle.Radius * MathF.Sqrt(Dice.Float()));
    }

    public static Vector3 GetRandomPoint(this BoxCollider box) => box.Transform.ToWorldPoint(
        box.Center + box.Size * new Vector3(Dice.Float(-0.5f, 0.5f), Dice.Float(-0.5f, 0.5f), Dice.Float(-0.5f, 0.5f)));

    static Vector2 InWorld(Component area, Vector2 point)
    {
        var found = area.Transform.ToWorldPoint(new(point, 0));
        return new(found.X, found.Y);
    }
}
