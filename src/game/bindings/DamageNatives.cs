// From a shot to the one who is hurt: rays, who owns a collider, the damage itself, and objects from pools for what is seen.
using Korvel.Logs;
using quill;

namespace Korvel.Vosk.Bindings;

/// <summary>A hit that a projectile reports.</summary>
[ScriptType]
public struct CollisionData
{
    public Collider? Collider;
    public Vector3 Point;
}

[ScriptType]
public readonly record struct ContactPoint(Vector3 point);

[Natives("Collider")]
public static class ColliderMembers
{
    public static bool enabled(Collider self) => self.Enabled;

    public static void set_enabled(Collider self, bool value) => self.Enabled = value;

    public static Transform transform(Collider self) => self.Transform;

    /// <summary>Of the box around it in the world.</summary>
    public static Vector3 center(Collider self) => self.Bounds.Centre;

    public static Vector3 ClosestPoint(Collider self, Vector3 point) => self.ClosestPoint(point);
}

[Natives]
public static class DamageNatives
{
    const float ShotLength = 100;
    const int MostHits = 10, MostOverlaps = 50;

    static readonly int ShotLayers = ~Layers.MaskOf("DestructibleWall", "Ignore Raycast");

    public static Transform SpawnObject(string path, Transform? parent = null) =>
        (parent.IsAlive() ? Assets.Create<SceneObject>(path, parent) : Assets.Create<SceneObject>(path)).Transform;

    /// <summary>It lies where it was when somebody gave it back; the script places it.</summary>
    [Named("GetFromPool", "Reuse")]
    public static Transform GetFromPool(string path) => Assets.Reuse(Assets.Load<SceneObject>(path)).Transform;

    public static void Release(Transform tfm) => Assets.Release(tfm.Object);

    public static void PlayParticleSystem(Entity ent) => ParticlesOf(ent)?.Play();

    /// <summary>What already flies may finish.</summary>
    public static void StopParticleSystem(Entity ent) => ParticlesOf(ent)?.Stop();

    /// <summary>
    /// The level's damage system applies it in its next run: in this frame, for scripts of the level. The request stays.
    /// </summary>
    public static void MakeDamageEvent(Entity request)
    {
        if (!request.IsAlive || !request.Has<ecs.DamageRequest>() || !request.Get<ecs.DamageRequest>().receiver.IsAlive)
            throw new InvalidOperationException("MakeDamageEvent: nobody is there to be hurt");
        var asked = request.Get<ecs.DamageRequest>();
        if (!asked.receiver.Get<ecs.Health>().IsAlive)
            Log.Error("LOL, DAMAGE EVENT FOR DIED RECEIVER");
        request.World!.NewEntity().Set(new ecs.DamageEvent { receiver = asked.receiver, inflictor = asked.inflictor, data = asked.data });
    }

    public static Coroutine WaitShootEvent(VM vm, Entity targetShooter) =>
        CoroutinePool.New<ShootEventWait>(vm).In(Worlds.Level, new() { TargetShooter = targetShooter });

    public static Entity GetAimPoint(int id)
    {
        foreach (var point in new FilterQuery().With<ecs.AimPoint>().In(Worlds.Level))
            if (point.Get<ecs.AimPoint>().ID == id)
                return point;
        return default;
    }

    /// <summary>Only what is listed as a way to hurt somebody counts, not what lies above or below it.</summary>
    public static Entity GetDamageableEntityWithCollider(Collider? collider)
    {
        if (collider.IsAlive())
            foreach (var entity in new FilterQuery().With<ecs.DamageableTag>().With<ecs.DamageableColliders>().In(Worlds.Level))
                if (entity.Get<ecs.DamageableColliders>().Colliders?.Contains(collider) == true)
                    return entity;
        return default;
    }

    public static Entity GetEntityWithTransform(Transform? trs) => trs.GetEntityWith(EnumWorld.LEVEL);

    public static (Collider? Collider, Vector3 Point) RaycastGetCollider(Vector3 start_point, Vector3 direction) =>
        Physics.Raycast(start_point, direction, out var hit, ShotLength, ShotLayers) ? (hit.Collider, hit.Point) : default;

    /// <summary>The nearest ones, in their order.</summary>
    public static List<RayHit> RaycastGetColliders(Vector3 start_point, Vector3 direction) =>
        [.. Physics.RaycastAll(start_point, direction, float.MaxValue, ShotLayers).OrderBy(hit => hit.Distance).Take(MostHits)];

    public static List<Collider> OverlapSphereGetColliders(Vector3 start_point, float radius) =>
        [.. Physics.OverlapSphere(start_point, radius, ShotLayers)
            .OrderBy(collider => Vector3.Distance(collider.ClosestPoint(start_point), start_point)).Take(MostOverlaps)];

    /// <summary>Whether nothing stands between the unit's eyes and the target's chest.</summary>
    public static bool IsVisibleFor(Entity unit, Entity target)
    {
        var (seer, seen) = (unit.Get<ecs.UnitView>().Model!, target.Get<ecs.UnitView>().Model!);
        var sensor = seer.Sensor!;
        var way = seen.GetColliderFromEffector("Chest")!.Bounds.Centre - sensor.Transform.Position;
        float length = way.Length();
        (sensor.IsWorldDirection, sensor.Direction, sensor.Length) = (true, length > 1e-5f ? way / length : default, length);
        sensor.Cast();
        return seen.GetHitColliders().Any(collider => sensor.IsDetected(collider.Object));
    }

    /// <summary>The feed of kills has no place for bonuses.</summary>
    public static void AddBonusToKillFeed(string text, int value) { }

    public static void Projectile_SetForce(Transform projectile_tfm, Vector3 force) => projectile_tfm.GetComponent<ProjectileMover>()!.SetForce(force);

    /// <summary>Lasts as long as the indicator can be seen; it belongs to a pool.</summary>
    public static Coroutine PlayWarnIndicator(VM vm, string path, Vector3 pos, float duration, Transform? parent)
    {
        var indicator = Assets.Reuse(Assets.Load<WarningIndicator>(path));
        indicator.Transform.Position = pos;
        indicator.Transform.SetParent(parent);
        indicator.Transform.LocalRotation = Quaternion.Identity;
        indicator.Play(duration);
        return CoroutinePool.New<IndicatorWait>(vm).For(indicator);
    }

    public static void SetPositionWarnIndicator(Vector3 pos, Transform parent) => parent.GetComponentInChildren<WarningIndicator>()?.SetPosition(pos);

    public static bool HasDeadlyProjectile() => new FilterQuery().With<ecs.Projectile>().With<ecs.DeadlyTag>().In(Worlds.Level).Count > 0;

    static ParticleSystem? ParticlesOf(Entity entity)
    {
        ScriptValue.Require(entity);
        return entity.Has<ecs.TRS>() ? entity.Get<ecs.TRS>().tfm.OrNull()?.GetComponent<ParticleSystem>() : null;
    }

    sealed class ShootEventWait : RequestWait<ecs.WaitShootEventRequest>;

    /// <summary>One that is destroyed with its parent counts as finished.</summary>
    sealed class IndicatorWait : Coroutine
    {
        WarningIndicator? _indicator;

        public Coroutine For(WarningIndicator indicator)
        {
            _indicator = indicator;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (_indicator.IsAlive() && _indicator.IsPlaying)
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            if (_indicator.IsAlive())
                Assets.Release(_indicator.Object);
            _indicator = null;
        }
    }
}
