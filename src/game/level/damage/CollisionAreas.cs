// Areas on the ground, and the units that stand in them.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

[AuthoredRecord]
public struct CollisionRect
{
    [Authored] public Vector3 pos;
    [Authored] public Vector3 fwd;
    [Authored] public float width;
    [Authored] public float length;
}

public struct CollisionCircle
{
    public Vector3 pos;
    public Vector3 fwd;
    public float radius;
    public float sector;
}

public struct CollisionFilter
{
    List<Entity>? _forgotten, _contacts;

    /// <summary>The area finds all units except enemies of this party.</summary>
    public EnumParty party;

    /// <summary>The units that are in the collision area now.</summary>
    [NotForScripts] public List<Entity>? ActualContacts;

    /// <summary>Returns the units that are in the collision area now, without those that were passed to ForgetContact.</summary>
    public List<Entity> GetContacts()
    {
        _contacts ??= [];
        _contacts.Clear();
        foreach (var contact in ActualContacts ?? [])
            if (!ContactIsForgotten(contact))
                _contacts.Add(contact);
        return _contacts;
    }

    public void ForgetContact(Entity entity)
    {
        if (!ContactIsForgotten(entity))
            (_forgotten ??= []).Add(entity);
    }

    public readonly bool ContactIsForgotten(Entity entity) => _forgotten?.Contains(entity) == true;

    public readonly bool ContactIsActual(Entity entity) => ActualContacts?.Contains(entity) == true;
}

/// <summary>Finds the units in each collision area.</summary>
public sealed class CollisionSystem : EntitySystem
{
    Filter _circles = null!, _rectangles = null!, _targets = null!;

    public override void Init()
    {
        _circles = new FilterQuery().With<CollisionFilter>().With<CollisionCircle>().In(World);
        _rectangles = new FilterQuery().With<CollisionFilter>().With<CollisionRect>().In(World);
        _targets = new FilterQuery().With<Party>().With<CollisionCircle>().Without<DisabledTag>().In(World);
    }

    public override void Run()
    {
        foreach (var area in _circles)
            Collect(ref area.Get<CollisionFilter>(), area.Get<CollisionCircle>());
        foreach (var area in _rectangles)
            Collect(ref area.Get<CollisionFilter>(), area.Get<CollisionRect>());
    }

    void Collect(ref CollisionFilter filter, in CollisionCircle area)
    {
        var found = Clear(ref filter);
        foreach (var target in _targets)
        {
            if (!target.Get<Party>().IsEnemy(filter.party) && IsInside(target.Get<CollisionCircle>(), area))
                found.Add(target);
        }

        static bool IsInside(in CollisionCircle body, in CollisionCircle area)
        {
            var (center, position) = (area.pos.WithY(0), body.pos.WithY(0));
            return area.sector <= 0 ? Collision.TestSpheres(center, area.radius, position, body.radius)
                : Collision.TestSector(center, area.radius, position, body.radius, area.fwd.WithY(0), area.sector);
        }
    }

    void Collect(ref CollisionFilter filter, in CollisionRect area)
    {
        var found = Clear(ref filter);
        float angle = Maths.SignedAngle(Vector3.UnitZ, area.fwd.WithY(0), Vector3.UnitY);
        foreach (var target in _targets)
        {
            var body = target.Get<CollisionCircle>();
            if (!target.Get<Party>().IsEnemy(filter.party)
                && Collision.TestRectVsCircle(new(area.pos.X, area.pos.Z), area.width, area.length, angle, new(body.pos.X, body.pos.Z), body.radius))
                found.Add(target);
        }
    }

    static List<Entity> Clear(ref CollisionFilter filter)
    {
        filter.ActualContacts ??= [];
        filter.ActualContacts.Clear();
        return filter.ActualContacts;
    }
}

/// <summary>Moves collision areas along with their objects. Does not turn the areas.</summary>
public sealed class SyncCollisionAreaWithTRSSystem : EntitySystem
{
    Filter _rectangles = null!, _circles = null!;

    public override void Init()
    {
        _rectangles = new FilterQuery().With<CollisionRect>().With<TRS>().With<CollisionAreaSyncPosWithTRSTag>().In(World);
        _circles = new FilterQuery().With<CollisionCircle>().With<TRS>().With<CollisionAreaSyncPosWithTRSTag>().In(World);
    }

    public override void Run()
    {
        foreach (var area in _rectangles)
            area.Get<CollisionRect>().pos = area.Get<TRS>().pos;
        foreach (var area in _circles)
            area.Get<CollisionCircle>().pos = area.Get<TRS>().pos;
    }
}

public struct EntitiesInTrigger
{
    public List<Entity>? Entities;
}
