using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class CombatNatives
{
    const float ShotLength = 100;
    const int MostHits = 10, MostOverlaps = 50;

    static readonly FilterQuery Damageable = new FilterQuery().With<ecs.DamageableTag>().With<ecs.DamageableColliders>();

    static readonly int ShotLayers = ~Layers.MaskOf("DestructibleWall", "Ignore Raycast");

    /// <summary>Applies the requested damage later in this frame. The script has to destroy the request.</summary>
    public static void MakeDamageEvent(Entity request)
    {
        if (!request.TryGet(out ecs.DamageRequest asked) || !asked.receiver.IsAlive)
            throw new InvalidOperationException("MakeDamageEvent: the request has no receiver");
        if (!asked.receiver.Get<ecs.Health>().IsAlive)
            Log.Error("LOL, DAMAGE EVENT FOR DIED RECEIVER");
        request.World!.NewEntity().Set(new ecs.DamageEvent { receiver = asked.receiver, inflictor = asked.inflictor, data = asked.data });
    }

    public static Coroutine WaitDamage(VM vm, Entity agent)
    {
        ScriptValue.Require(agent);
        return CoroutinePool.New<DamageWait>(vm).In(agent.World!, new() { waiter = agent });
    }

    /// <summary>Waits until a unit fires. If <paramref name="targetShooter"/> is null, this can be any unit.</summary>
    public static Coroutine WaitShootEvent(VM vm, Entity targetShooter)
    {
        if (!targetShooter.IsNull)
            ScriptValue.Require(targetShooter);
        return CoroutinePool.New<ShootEventWait>(vm).In(Worlds.Level, new() { TargetShooter = targetShooter });
    }

    public static void Projectile_SetForce(Transform projectile_tfm, Vector3 force) => projectile_tfm.GetComponent<ProjectileMover>()!.SetForce(force);

    public static bool HasDeadlyProjectile() => new FilterQuery().With<ecs.Projectile>().With<ecs.DeadlyTag>().In(Worlds.Level).Count > 0;

    public static (Collider? Collider, Vector3 Point) RaycastGetCollider(Vector3 start_point, Vector3 direction) =>
        Physics.Raycast(start_point, direction, out var hit, ShotLength, ShotLayers) ? (hit.Collider, hit.Point) : default;

    public static List<RayHit> RaycastGetColliders(Vector3 start_point, Vector3 direction) =>
        [.. Physics.RaycastAll(start_point, direction, float.MaxValue, ShotLayers).OrderBy(hit => hit.Distance).Take(MostHits)];

    public static List<Collider> OverlapSphereGetColliders(Vector3 start_point, float radius) =>
        [.. Physics.OverlapSphere(start_point, radius, ShotLayers)
            .OrderBy(collider => Vector3.Distance(collider.ClosestPoint(start_point), start_point)).Take(MostOverlaps)];

    /// <summary>Returns the entity that is damaged when this collider is hit, or no entity.</summary>
    public static Entity GetDamageableEntityWithCollider(Collider? collider)
    {
        if (collider.IsAlive())
            foreach (var entity in Damageable.In(Worlds.Level))
                if (entity.Get<ecs.DamageableColliders>().Colliders.Contains(collider))
                    return entity;
        return default;
    }

    public static List<Entity> GetActiveDamageableEntities() => new FilterQuery().With<ecs.IsActiveTag>().With<ecs.DamageableTag>().ToList(Worlds.Level);

    public static List<Entity> GetShootableEntity() => new FilterQuery().With<ecs.TRS>().With<ecs.Shootable>().Without<ecs.DisabledTag>().ToList(Worlds.Level);

    public static bool IsVisibleFor(Entity unit, Entity target)
    {
        var (seer, seen) = (unit.Get<ecs.UnitView>().Model!, target.Get<ecs.UnitView>().Model!);
        var sensor = seer.Sensor!;
        var way = seen.GetColliderFromEffector("Chest")!.Bounds.Center - sensor.Transform.Position;
        float length = way.Length();
        sensor.IsWorldDirection = true;
        sensor.Direction = length > 1e-5f ? way / length : default;
        sensor.Length = length;
        sensor.Cast();
        return seen.GetHitColliders().Any(collider => sensor.IsDetected(collider.Object));
    }

    public static Entity GetAimPoint(int id)
    {
        foreach (var point in new FilterQuery().With<ecs.AimPoint>().In(Worlds.Level))
            if (point.Get<ecs.AimPoint>().ID == id)
                return point;
        return default;
    }

    public static Coroutine Combat_FindTarget(VM vm, Entity agent)
    {
        var party = agent.Get<ecs.Party>().type;
        return CoroutinePool.New<FindTargetWait>(vm).In(agent.World!, new() { inflictor = agent, party = party });
    }

    public static Coroutine Combat_FindTargetAttackPos(VM vm, Entity agent, Entity target)
    {
        ScriptValue.Require(agent);
        ScriptValue.Require(target);
        return CoroutinePool.New<FindAttackPosWait>(vm).In(agent.World!, new() { inflictor = agent, target = target });
    }

    public static bool Combat_IsInAttackRadius(Entity agent, Entity target) =>
        ecs.CombatUtils.IsInAttackRadius(agent, target);

    public static bool Combat_IsInRadius(Entity agent, float radius, Entity target) => ecs.CombatUtils.IsInAttackRadius(agent, radius, target);

    public static float Combat_GetRadius(Entity agent) => agent.Get<ecs.Combatant>().radius;

    /// <summary>Returns the radius that the unit had before.</summary>
    public static float Combat_SetAttackRadius(Entity agent, float value)
    {
        ref var combatant = ref agent.Get<ecs.Combatant>();
        float before = combatant.attack_radius;
        combatant.attack_radius = value;
        return before;
    }

    public static void Combat_SetTarget(Entity agent, Entity target) => agent.Get<ecs.Combatant>().Target = target;

    public static Entity Combat_GetTarget(Entity agent) => agent.Get<ecs.Combatant>().Target;

    sealed class DamageWait : RequestWait<ecs.DamageWaitRequest>
    {
        protected override void Answer(in ecs.DamageWaitRequest request, VM.Frame frame, VM.ExecState exec) =>
            exec.stack.Push(Val.NewObj(frame.vm, request.Data, (IType)frame.vm.types.ResolveNamedByPath("DamageData")!));
    }

    sealed class ShootEventWait : RequestWait<ecs.WaitShootEventRequest>;

    sealed class FindTargetWait : RequestWait<ecs.FindTargetRequest>
    {
        protected override void Answer(in ecs.FindTargetRequest request, VM.Frame frame, VM.ExecState exec) =>
            exec.stack.Push(request.found_target.ToVal(frame.vm));
    }

    sealed class FindAttackPosWait : RequestWait<ecs.FindAttackPosRequest>
    {
        protected override void Answer(in ecs.FindAttackPosRequest request, VM.Frame frame, VM.ExecState exec)
        {
            var position = Val.New(frame.vm);
            ScriptValue.Set(position, request.attack_pos, null);
            exec.stack.Push(position);
            exec.stack.Push(Val.NewBool(frame.vm, request.attack_pos_valid));
        }
    }
}

[Natives("RaycastHit")]
public static class RaycastHitMembers
{
    public static Vector3 point(RayHit self) => self.Point;

    public static Collider? collider(RayHit self) => self.Collider;

    public static float distance(RayHit self) => self.Distance;
}
