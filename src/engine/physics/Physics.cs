// Rays, searches for colliders, and falling bodies. Before a ray is cast, all colliders move to
// the current positions of their objects, so that the ray hits what the player sees.
using System.Runtime.CompilerServices;
using Jitter2;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Korvel.Engine;

/// <summary>A point where a ray hits a collider. The default value stands for a ray that hits nothing.</summary>
public readonly record struct RayHit(Collider? Collider, Vector3 Point, float Distance)
{
    public bool IsHit => Collider is not null;
}

public sealed partial class Physics : IDisposable
{
    const int AllLayers = -1;

    /// <summary>Simulates falling bodies on another thread, so that .NET compiles the physics code now, and not during a fight.</summary>
    static readonly Task FirstFall = Task.Run(static () =>
    {
        using var world = new World { SolveMode = SolveMode.Deterministic };
        var ground = world.CreateRigidBody();
        ground.AddShape(new BoxShape(4, 1, 4));
        ground.MotionType = MotionType.Static;
        var limbs = new Jitter2.Dynamics.RigidBody[3];
        for (int i = 0; i < limbs.Length; i++)
        {
            limbs[i] = world.CreateRigidBody();
            limbs[i].AddShape(new CapsuleShape(0.1f, 0.3f));
            limbs[i].Position = new JVector(0, 0.6f + i * 0.4f, 0);
            if (i > 0)
                Joints.Hinge(world, limbs[i - 1], limbs[i], new(0, 0.4f + i * 0.4f, 0), Vector3.UnitX, Vector3.UnitY, Vector3.UnitY, 30);
        }
        for (int step = 0; step < 10; step++)
            world.Step(0.02f, multiThread: false);
    });

    // Created in advance, so that Cast allocates no memory.
    readonly DynamicTree.RayCastFilterPre _considers;
    readonly DynamicTree.RayCastFilterPost _collects;
    readonly List<RayHit> _hits = [];
    Vector3 _origin, _direction;
    int _mask;
    bool _triggers;

    public Physics()
    {
        World.BroadPhaseFilter = new Filter(this);
        _considers = proxy => ColliderOf(proxy) is { } collider && IsWanted(collider, _mask, _triggers);
        _collects = result =>
        {
            if (result.Lambda > 0 && ColliderOf(result.Entity) is { } collider)
                _hits.Add(new(collider, _origin + _direction * result.Lambda, result.Lambda));
            return false;
        };
        MakeRoom();
        _ = FirstFall;
    }

    internal World World { get; } = new() { SolveMode = SolveMode.Deterministic };       // the same seed gives the same fight

    internal List<Collider> Colliders { get; } = [];

    internal List<RigidBody> Bodies { get; } = [];

    /// <summary>Finds the nearest collider on these layers. Ignores colliders that contain the start of the ray.</summary>
    public static bool Raycast(Vector3 origin, Vector3 direction, out RayHit hit, float length = float.MaxValue,
        int layers = AllLayers, bool triggers = false)
    {
        var hits = RaycastAll(origin, direction, length, layers, triggers);
        hit = hits.Count > 0 ? hits[0] : default;
        return hits.Count > 0;
    }

    /// <summary>Returns all colliders that a ray hits, nearest first. The next ray overwrites the list.</summary>
    public static IReadOnlyList<RayHit> RaycastAll(Vector3 origin, Vector3 direction, float length = float.MaxValue,
        int layers = AllLayers, bool triggers = false) =>
        Host.Current.Store<Physics>().Cast(origin, direction, length, layers, triggers);

    public static List<Collider> OverlapSphere(Vector3 center, float radius, int layers = AllLayers, bool triggers = false)
    {
        var physics = Host.Current.Store<Physics>();
        var found = new List<Collider>();
        foreach (var collider in physics.Colliders)
            if (IsWanted(collider, layers, triggers) && Vector3.Distance(collider.ClosestPoint(center), center) <= radius)
                found.Add(collider);
        return found;
    }

    public void Dispose() => World.Dispose();

    internal void Step(float seconds)
    {
        if (Bodies.Count > 0)
        {
            foreach (var collider in Colliders)
                collider.Follow();
            foreach (var body in Bodies)
                body.BeforeStep();
            World.Step(seconds, multiThread: false);
            foreach (var body in Bodies)
                body.AfterStep();
        }
        ReportContacts();
    }

    List<RayHit> Cast(Vector3 origin, Vector3 direction, float length, int layers, bool triggers)
    {
        _hits.Clear();
        direction = direction.Normalized();
        if (direction == Vector3.Zero || length <= 0)
            return _hits;
        foreach (var collider in Colliders)
            collider.Follow();
        _origin = origin;
        _direction = direction;
        _mask = layers;
        _triggers = triggers;
        World.DynamicTree.RayCast(new JVector(origin.X, origin.Y, origin.Z), new JVector(direction.X, direction.Y, direction.Z),
            MathF.Min(length, 10_000), _considers, _collects, out _, out _, out _);
        _hits.Sort(static (a, b) => a.Distance.CompareTo(b.Distance));
        return _hits;
    }

    /// <summary>Makes the physics library enlarge its lists of contacts now, and not during a fight.</summary>
    void MakeRoom()
    {
        const int contacts = 400;
        var body = World.CreateRigidBody();
        for (int i = 0; i < contacts; i++)
            World.GetOrCreateArbiter(World.RequestId(), World.RequestId(), body, World.NullBody, out _);
        // The first step fills the lists of contacts, and the second one empties them. Later contacts then need no new memory.
        for (int i = 0; i < 2; i++)
            World.Step(0.001f, multiThread: false);
        World.Remove(body);
    }

    internal static void MakeRoom(Jitter2.Dynamics.RigidBody body, int contacts) => ContactsOf(body).EnsureCapacity(contacts);

    [UnsafeAccessor(UnsafeAccessorKind.Field, Name = "InternalContacts")]
    static extern ref HashSet<Arbiter> ContactsOf(Jitter2.Dynamics.RigidBody body);

    static bool IsWanted(Collider collider, int layers, bool triggers)
    {
        if (collider.IsTrigger && !triggers)
            return false;
        return (layers & 1 << collider.Object.Layer) != 0;
    }

    static Collider? ColliderOf(IDynamicTreeProxy? proxy) => (proxy as RigidBodyShape)?.RigidBody?.Tag as Collider;
}

/// <summary>Casts a ray when <see cref="Cast"/> is called, and keeps the hits until the next call.</summary>
public sealed class RaySensor : Component
{
    readonly List<RayHit> _hits = [];

    [Authored] public float Length = 100;
    [Authored] public Vector3 Direction = Vector3.UnitZ;
    [Authored] public bool IsWorldDirection;

    /// <summary>The layers that the sensor reports, and the layers at which its ray ends. One bit for each layer.</summary>
    [Authored] public int DetectsLayers = -1, BlockingLayers = -1;

    /// <summary>Objects that the ray passes through, together with all their children.</summary>
    public List<SceneObject> Ignored { get; } = [];

    /// <summary>What the ray has hit, nearest first.</summary>
    public IReadOnlyList<RayHit> Hits => _hits;

    public void Cast()
    {
        _hits.Clear();
        var direction = IsWorldDirection ? Direction : Transform.ToWorldDirection(Direction);
        var met = Physics.RaycastAll(Transform.Position, direction, Length, DetectsLayers | BlockingLayers);
        for (int i = 0; i < met.Count; i++)
        {
            var hit = met[i];
            var collider = hit.Collider!;
            if (IsIgnored(collider.Transform))
                continue;
            int layer = 1 << collider.Object.Layer;
            if ((DetectsLayers & layer) != 0)
                _hits.Add(hit);
            if ((BlockingLayers & layer) != 0)
                break;
        }
    }

    public bool IsDetected(SceneObject subject)
    {
        foreach (var hit in _hits)
            if (hit.Collider.IsAlive() && hit.Collider.Object == subject)
                return true;
        return false;
    }

    bool IsIgnored(Transform at)
    {
        for (var above = at; above is not null; above = above.Parent)
            if (Ignored.Contains(above.Object))
                return true;
        return false;
    }
}
