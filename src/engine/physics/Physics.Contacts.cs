// Who touches whom: areas that notice what comes in and goes out, bodies that bump into something, and pairs that pass
// through each other.
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;

namespace Korvel.Engine;

public sealed partial class Physics
{
    readonly int _limp = Layers.IndexOf("Ragdoll"), _ground = Layers.IndexOf("Ground");
    readonly HashSet<(Collider Area, Collider Other)> _inside = [];
    readonly List<(Collider Area, Collider Other)> _changes = [];
    readonly List<(RigidBody Body, object Other)> _bumps = [];
    readonly HashSet<(object, object)> _ignoredPairs = [];

    /// <summary>These two no longer stop each other. Rays and areas still meet both.</summary>
    public static void IgnoreCollision(Collider one, Collider other)
    {
        var pairs = Host.Current.Store<Physics>()._ignoredPairs;
        pairs.Add((one, other));
        pairs.Add((other, one));
    }

    internal void Forget(Collider collider) => _ignoredPairs.RemoveWhere(pair => ReferenceEquals(pair.Item1, collider) || ReferenceEquals(pair.Item2, collider));

    /// <summary>Pushes a body away from a point, weaker with the distance up to the radius; 0 reaches everywhere with full strength.</summary>
    public static void Explode(RigidBody body, float force, Vector3 center, float radius = 0)
    {
        var way = body.Position - center;
        float part = radius > 0 ? 1 - Maths.Clamp01(way.Length() / radius) : 1;
        body.AddForce((way == Vector3.Zero ? Vector3.UnitY : Vector3.Normalize(way)) * force * part);
    }

    internal void NoteBump(RigidBody body, Arbiter contact)
    {
        object? other = ReferenceEquals(contact.Body1.Tag, body) ? contact.Body2.Tag : contact.Body1.Tag;
        if (other is not Component met || body.Object.Layer == _limp && met.Object.Layer == _ground)
            return;         // nobody wants to hear of every limb that touches the ground
        _bumps.Add((body, met));
    }

    /// <summary>Tells components who touches whom; has to be called after the simulation has moved everything.</summary>
    void TellContacts()
    {
        foreach (var (body, met) in _bumps)
        {
            var (mine, other) = (body.OrNull()?.GetComponent<Collider>(), met as Collider ?? (met as RigidBody).OrNull()?.GetComponent<Collider>());
            if (!body.IsAlive() || !other.IsAlive())
                continue;
            var point = other.ClosestPoint(body.Position);
            Tell(body.Object, "OnCollisionEntered", component => component.OnCollisionEntered(other, point));
            if (mine.IsAlive() && other.IsAlive())
                Tell(other.Object, "OnCollisionEntered", component => component.OnCollisionEntered(mine, point));
        }
        _bumps.Clear();
        TellAreas();
    }

    void TellAreas()
    {
        _changes.Clear();
        foreach (var pair in _inside)
            if (!Touches(pair.Area, pair.Other))
                _changes.Add(pair);
        foreach (var area in Colliders)
            if (area.IsTrigger)
                foreach (var other in Colliders)
                    if (!other.IsTrigger && !_inside.Contains((area, other)) && Touches(area, other))
                        _changes.Add((area, other));
        foreach (var (area, other) in _changes)
        {
            bool comes = _inside.Add((area, other));
            if (!comes)
                _inside.Remove((area, other));
            if (!area.IsAlive() || !other.IsAlive())
                continue;
            if (comes)
                Tell(area.Object, "OnTriggerEntered", component => component.OnTriggerEntered(other));
            else
                Tell(area.Object, "OnTriggerLeft", component => component.OnTriggerLeft(other));
        }
    }

    /// <summary>
    /// Going back and forth between the nearest points of two shapes ends where they are nearest to each other.
    /// </summary>
    static bool Touches(Collider one, Collider other)
    {
        const float contact = 0.002f;
        if (!one.IsAlive() || !other.IsAlive() || !one.IsActiveAndEnabled || !other.IsActiveAndEnabled
            || ReferenceEquals(one.Object, other.Object))
            return false;
        var (a, b) = (one.Bounds, other.Bounds);
        if (a.Min.X > b.Max.X || a.Max.X < b.Min.X || a.Min.Y > b.Max.Y || a.Max.Y < b.Min.Y || a.Min.Z > b.Max.Z || a.Max.Z < b.Min.Z)
            return false;
        var point = a.Center;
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

    static void Tell(SceneObject subject, string what, Action<Component> call)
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

    /// <summary>Bodies pass through areas and through what they are told to ignore.</summary>
    sealed class Filter(Physics physics) : IBroadPhaseFilter
    {
        readonly int _drops = Layers.IndexOf("DropLoot");

        bool IBroadPhaseFilter.Filter(IDynamicTreeProxy proxyA, IDynamicTreeProxy proxyB)
        {
            if ((proxyA as RigidBodyShape)?.RigidBody?.Tag is not Component a || (proxyB as RigidBodyShape)?.RigidBody?.Tag is not Component b)
                return true;
            if (!CanMeet(a) || !CanMeet(b))
                return false;
            var (layerA, layerB) = (a.Object.Layer, b.Object.Layer);
            if (layerA == _drops && layerB != physics._ground || layerB == _drops && layerA != physics._ground)
                return false;
            if (layerA == physics._limp && layerB == physics._limp)
                return false;       // limbs lie over each other; between those of one body there is no room
            return physics._ignoredPairs.Count == 0 || !physics._ignoredPairs.Contains((ColliderOf(a)!, ColliderOf(b)!));
        }

        /// <summary>A free body is met itself; everything else is met through its colliders.</summary>
        static bool CanMeet(Component part) => part is RigidBody body ? !body.IsKinematic
            : part is Collider { IsTrigger: false } collider && collider.AttachedBody is null or { IsKinematic: true };

        static object? ColliderOf(Component part) => part as Collider ?? part.GetComponent<Collider>();
    }
}
