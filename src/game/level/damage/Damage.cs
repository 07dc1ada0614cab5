// A script decides how much damage a hit does, and creates a DamageEvent. Systems then reduce the unit's health and show the damage.
// Scripts use the public members by name, so do not rename them.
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
                Reduce(receiver, data);
            hit.Add<NeedDestroy>();
        }
    }

    static void Reduce(Entity receiver, in DamageData data)
    {
        receiver.Get<LastDamageData>().Data = data;
        ref var health = ref receiver.Get<Health>();
        float left = health.Current <= data.Amount ? 0 : health.Current - (int)MathF.Round(data.Amount);
        if (receiver.TryGet(out ImmortalHealthActivator limit))
            left = MathF.Max(left, MathF.Min(health.Current, limit.HealthForActivate));
        health.Current = left;
    }
}

public abstract class BaseDamageEventSystem : EntitySystem
{
    Filter _hits = null!;

    public override void Init() => _hits = new FilterQuery().With<DamageEvent>().In(World);

    public override void Run()
    {
        foreach (var hit in _hits)
            Run(hit.Get<DamageEvent>(), hit.Get<DamageEvent>().receiver);
    }

    /// <summary>Also called for a target that is already destroyed.</summary>
    protected abstract void Run(in DamageEvent hit, Entity target);
}

/// <summary>Does nothing, because scripts already make units react to hits.</summary>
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

    /// <summary>Stores which unit (origin) threw or fired an object (dest).</summary>
    public static void AddTo(Entity origin, Entity dest) => AddTo(origin, origin.Get<Party>(), dest);

    public static void AddTo(Entity origin, Party party, Entity dest) => AddTo(new Inflictor { entity = origin, party = party.type }, dest);

    public static void AddTo(Inflictor src, Entity dest) => dest.Set(src);
}

public struct DamageableTag;

public struct DamageableColliders
{
    public Korvel.HList<Collider> Colliders;
}

/// <summary>Lets a script wait until a unit is hit.</summary>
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
                request.result_inflictor = damage.inflictor;
                request.Data = damage.data;
                isHit = true;
            }
            if (isHit)
                wait.Add<DoneTag>();
        }
    }
}
