// Every hit is an event that lives for one run of the level's systems: it lowers the health of whom it meets, shows its number
// and answers the scripts that wait for it, in this order. Scripts ask for it with a request, once they know how hard it is.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

[Referable]
public struct DamageEvent
{
    public Entity inflictor;
    public Entity receiver;
    public DamageData data;
}

public sealed class DamageSystem : EntitySystem
{
    Filter _hits = null!;

    public override void Init() => _hits = new FilterQuery().With<DamageEvent>().Without<NeedDestroy>().In(World);

    public override void Run()
    {
        foreach (var hit in _hits)
        {
            var (receiver, data) = (hit.Get<DamageEvent>().receiver, hit.Get<DamageEvent>().data);
            if (!receiver.IsAlive)
                continue;
            if (!receiver.Get<Health>().IsImmortal)
            {
                receiver.Get<LastDamageData>().Data = data;
                ref var health = ref receiver.Get<Health>();
                float left = health.Current <= data.Amount ? 0 : health.Current - (int)MathF.Round(data.Amount);
                // Here, and not where a hit is asked for: a shotgun's shot is many hits in one frame.
                if (receiver.Has<ImmortalHealthActivator>())
                    left = MathF.Max(left, MathF.Min(health.Current, receiver.Get<ImmortalHealthActivator>().HealthForActivate));
                health.Current = left;
            }
            hit.Add<NeedDestroy>();
        }
    }
}

/// <summary>For systems that do something at each hit.</summary>
public abstract class BaseDamageEventSystem : EntitySystem
{
    Filter _hits = null!;

    public override void Init() => _hits = new FilterQuery().With<DamageEvent>().In(World);

    public override void Run()
    {
        foreach (var hit in _hits)
            Run(hit.Get<DamageEvent>(), hit.Get<DamageEvent>().receiver);
    }

    /// <summary>The target may be gone.</summary>
    protected abstract void Run(in DamageEvent hit, Entity target);
}

/// <summary>Holds its place in the list, and changes nothing: what is seen of a hit is up to the script of whom it meets.</summary>
public sealed class UnitHitFeedbackSystem : BaseDamageEventSystem
{
    protected override void Run(in DamageEvent hit, Entity target) { }
}

public struct DamageRequest
{
    public Entity receiver;
    public Entity inflictor;
    public DamageData data;
}

public struct DamageResolver
{
    public ConfQuill? Resolver;
}

public struct DamageResult
{
    public Korvel.HList<Entity> requests;
    public DamageData originalData;
}

public struct LastDamageData
{
    public DamageData Data;
}

public struct Inflictor
{
    public Entity entity;
    public EnumParty party;

    public void AssignFrom(Entity origin) => (entity, party) = (origin, origin.Get<Party>().type);

    /// <summary>Keeps the side on which the origin stands now, whatever becomes of it.</summary>
    public static void AddTo(Entity origin, Entity dest) => AddTo(origin, origin.Get<Party>(), dest);

    public static void AddTo(Entity origin, Party party, Entity dest) => AddTo(new Inflictor { entity = origin, party = party.type }, dest);

    public static void AddTo(Inflictor src, Entity dest) => dest.Set(src);
}

/// <summary>Can be hurt through its colliders.</summary>
public struct DamageableTag;

public struct DamageableColliders
{
    public Korvel.HList<Collider> Colliders;
}

/// <summary>A script waits until this unit is hit; the last hit of the frame is the answer.</summary>
public struct DamageWaitRequest
{
    public Entity waiter;
    public Entity result_inflictor;
    public DamageData Data;
}

public sealed class DamageWaitSystem : EntitySystem
{
    Filter _waits = null!, _hits = null!;

    public override void Init()
    {
        _waits = new FilterQuery().With<DamageWaitRequest>().Without<DoneTag>().In(World);
        _hits = new FilterQuery().With<DamageEvent>().In(World);
    }

    public override void Run()
    {
        if (_hits.Count == 0)
            return;
        foreach (var wait in _waits)
        {
            ref var request = ref wait.Get<DamageWaitRequest>();
            bool isHit = false;
            foreach (var hit in _hits)
            {
                ref var damage = ref hit.Get<DamageEvent>();
                if (!damage.receiver.SameAs(request.waiter))
                    continue;
                (request.result_inflictor, request.Data, isHit) = (damage.inflictor, damage.data, true);
            }
            if (isHit)
                wait.Add<DoneTag>();
        }
    }
}
