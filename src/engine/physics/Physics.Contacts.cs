// Reports contacts: colliders that enter or leave trigger areas, and bodies
// that hit something. Also decides which bodies pass through each other.
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;

namespace Korvel.Engine;

public sealed partial class Physics
{
    readonly int _limp = Layers.IndexOf("Ragdoll"), _ground = Layers.IndexOf("Ground");
    readonly HashSet<(Collider Area, Collider Other)> _inside = [];
    readonly List<(Collider Area, Collider Other)> _changes = [];
    readonly List<(RigidBody Body, object Other)> _collisions = [];
    readonly HashSet<(object, object)> _ignoredPairs = [];

    /// <summary>Lets two colliders pass through each other. Rays and trigger areas still notice both.</summary>
    public static void IgnoreCollision(Collider one, Collider other)
    {
        var pairs = Host.Current.Store<Physics>()._ignoredPairs;
        pairs.Add((one, other));
        pairs.Add((other, one));
    }

    internal void Forget(Collider collider) => _ignoredPairs.RemoveWhere(pair => ReferenceEquals(pair.Item1, collider) || ReferenceEquals(pair.Item2, collider));

    /// <summary>Pushes a body away from a point, less if it is further away. With radius 0, the distance has no effect.</summary>
    public static void Explode(RigidBody body, float force, Vector3 center, float radius = 0)
    {
        var offset = body.Position - center;
        float part = radius > 0 ? 1 - Maths.Clamp01(offset.Length() / radius) : 1;
        body.AddForce((offset == Vector3.Zero ? Vector3.UnitY : Vector3.Normalize(offset)) * force * part);
    }

    internal void NoteCollision(RigidBody body, Arbiter contact)
    {
        object? other = ReferenceEquals(contact.Body1.Tag, body) ? contact.Body2.Tag : contact.Body1.Tag;
        if (other is not Component met)
            return;
        if (body.Object.Layer == _limp && met.Object.Layer == _ground)
            return;         // fallen units touch the ground all the time, and nothing reacts to that
        _collisions.Add((body, met));
    }

    /// <summary>Calls the collision and trigger callbacks of components. Has to be called after all bodies have moved.</summary>
    void ReportContacts()
    {
        foreach (var (body, met) in _collisions)
        {
            var mine = body.OrNull()?.GetComponent<Collider>();
            var other = met as Collider ?? (met as RigidBody).OrNull()?.GetComponent<Collider>();
            if (!body.IsAlive() || !other.IsAlive())
                continue;
            var point = other.ClosestPoint(body.Position);
            Call(body.Object, "OnCollisionEntered", component => component.OnCollisionEntered(other, point));
            if (mine.IsAlive() && other.IsAlive())
                Call(other.Object, "OnCollisionEntered", component => component.OnCollisionEntered(mine, point));
        }
        _collisions.Clear();
        ReportAreas();
    }

    void ReportAreas()
    {
        _changes.Clear();
        foreach (var pair in _inside)
            if (!Touches(pair.Area, pair.Other))
                _changes.Add(pair);
        foreach (var area in Colliders)
            if (area.IsTrigger)
                foreach (var other in Colliders)
                    if (!_inside.Contains((area, other)) && Touches(area, other))
                        _changes.Add((area, other));
        foreach (var (area, other) in _changes)
        {
            bool comes = _inside.Add((area, other));
            if (!comes)
                _inside.Remove((area, other));
            if (!area.IsAlive() || !other.IsAlive())
                continue;
            if (comes)
                Call(area.Object, "OnTriggerEntered", component => component.OnTriggerEntered(other));
            else
                Call(area.Object, "OnTriggerLeft", component => component.OnTriggerLeft(other));
        }
    }

    /// <summary>Whether two colliders touch. Finds their nearest points by approximation.</summary>
    static bool Touches(Collider one, Collider other)
    {
        const float contact = 0.002f;
        if (!one.IsActiveAndEnabled || !other.IsActiveAndEnabled || ReferenceEquals(one.Object, other.Object))
            return false;
        var bounds = one.Bounds;
        if (!bounds.Overlaps(other.Bounds))
            return false;
        var point = bounds.Center;
        for (int i = 0; i < 12; i++)
        {
            var there = other.ClosestPoint(point);
            var back = one.ClosestPoint(there);
            if (Vector3.DistanceSquared(there, back) < contact * contact)
                return true;
            if (Vector3.DistanceSquared(back, point) < 1e-10f)
                return false;
            point = back;
        }
        return false;
    }

    static void Call(SceneObject subject, string what, Action<Component> call)
    {
        foreach (var component in subject.GetComponents<Component>())
            try
            {
                if (component.IsActiveAndEnabled)
                    call(component);
            }
            catch (Exception failure)
            {
                Host.Current.Report(failure, $"{component.GetType().Name}.{what} of \"{component.Name}\"");
            }
    }

    /// <summary>Decides which bodies can touch each other at all.</summary>
    sealed class Filter(Physics physics) : IBroadPhaseFilter
    {
        readonly int _drops = Layers.IndexOf("DropLoot");

        bool IBroadPhaseFilter.Filter(IDynamicTreeProxy proxyA, IDynamicTreeProxy proxyB)
        {
            if ((proxyA as RigidBodyShape)?.RigidBody?.Tag is not Component a || (proxyB as RigidBodyShape)?.RigidBody?.Tag is not Component b)
                return true;
            if (!CanCollide(a) || !CanCollide(b))
                return false;
            var (layerA, layerB) = (a.Object.Layer, b.Object.Layer);
            if (layerA == _drops && layerB != physics._ground)
                return false;
            if (layerB == _drops && layerA != physics._ground)
                return false;
            if (layerA == physics._limp && layerB == physics._limp)
                return false;       // the limbs of fallen units pass through each other, because neighbouring limbs always overlap
            return physics._ignoredPairs.Count == 0 || !physics._ignoredPairs.Contains((ColliderOf(a)!, ColliderOf(b)!));
        }

        static bool CanCollide(Component part)
        {
            if (part is RigidBody body)
                return !body.IsKinematic;
            if (part is not Collider { IsTrigger: false } collider)
                return false;
            bool isPartOfBody = collider.AttachedBody is { IsKinematic: false };
            return !isPartOfBody;       // the rigid body already collides, with the same shape
        }

        static object? ColliderOf(Component part) => part as Collider ?? part.GetComponent<Collider>();
    }
}
