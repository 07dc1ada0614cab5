// Moves and turns objects a little in each frame.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

public struct MovementInputComponent
{
    public Vector2 axis;
}

[NotInUse]
public struct UnitAimComponent
{
    /// <summary>Degrees per second.</summary>
    public float aimSpeed;
}

public struct AimAngles
{
    public float X;
    public float Y;
    public bool CanAutoAim;
}

public struct MovementLinear
{
    public Vector3 dir;
    public float speed;
}

/// <summary>Moves objects straight on until their MovementLinear is removed.</summary>
public sealed class MovementLinearSystem : EntitySystem
{
    Filter _moving = null!;

    public override void Init() => _moving = new FilterQuery().With<MovementLinear>().With<TRS>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        float time = Clock.DeltaTime;
        foreach (var entity in _moving)
        {
            ref var movement = ref entity.Get<MovementLinear>();
            entity.Get<TRS>().pos += time * movement.speed * movement.dir;
        }
    }
}

/// <summary>Moves an object straight to a point in ttl seconds.</summary>
[NotInUse]
public struct MovementLinearDestination
{
    public Vector3 startPos;
    public Vector3 endPos;
    public float ttl;
    public double spawnTime;

    public void Init(Vector3 startPos, Vector3 endPos, float ttl)
    {
        this.startPos = startPos;
        this.endPos = endPos;
        this.ttl = ttl;
        spawnTime = Clock.Time;
    }
}

public sealed class MovementLinearDestinationSystem : EntitySystem
{
    Filter _moving = null!;

    public override void Init() => _moving = new FilterQuery().With<MovementLinearDestination>().With<TRS>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        foreach (var entity in _moving)
        {
            ref var motion = ref entity.Get<MovementLinearDestination>();
            float part = motion.ttl > 0 ? (float)(Clock.Time - motion.spawnTime) / motion.ttl : 1;
            entity.Get<TRS>().pos = part >= 1 ? motion.endPos : Maths.Lerp(motion.startPos, motion.endPos, part);
            if (part >= 1)
                entity.Remove<MovementLinearDestination>();
        }
    }
}

/// <summary>Moves an object straight to a point. The speed is in metres per second.</summary>
[NotInUse]
public struct MovementLinearDestinationBySpeed
{
    public float speed;
    public Vector3 pos;
}

public sealed class MovementLinearDestinationBySpeedSystem : EntitySystem
{
    const float Near = 0.001f;

    Filter _moving = null!;

    public override void Init() => _moving = new FilterQuery().With<MovementLinearDestinationBySpeed>().With<TRS>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        float time = Clock.DeltaTime;
        foreach (var entity in _moving)
        {
            var motion = entity.Get<MovementLinearDestinationBySpeed>();
            ref var pose = ref entity.Get<TRS>();
            pose.pos = Maths.MoveToward(pose.pos, motion.pos, motion.speed * time);
            if (Vector3.DistanceSquared(pose.pos, motion.pos) < Near)
                entity.Remove<MovementLinearDestinationBySpeed>();
        }
    }
}

/// <summary>Moves an object along a cubic curve from bz_p1 to bz_p4, in max_ttl seconds.</summary>
public struct MovementBezier
{
    public float max_ttl;
    public float curr_ttl;
    public Vector3 bz_p1;
    public Vector3 bz_p2;
    public Vector3 bz_p3;
    public Vector3 bz_p4;
}

public sealed class MovementBezierSystem : EntitySystem
{
    Filter _moving = null!;

    public override void Init() => _moving = new FilterQuery().With<MovementBezier>().With<TRS>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        float time = Clock.DeltaTime;
        foreach (var entity in _moving)
        {
            ref var motion = ref entity.Get<MovementBezier>();
            motion.curr_ttl += time;
            bool isThere = motion.curr_ttl >= motion.max_ttl;
            float part = isThere ? 1 : motion.curr_ttl / motion.max_ttl;
            entity.Get<TRS>().pos = MathUtils.CalculateBezierPoint(part, motion.bz_p1, motion.bz_p2, motion.bz_p3, motion.bz_p4);
            if (isThere)
                entity.Remove<MovementBezier>();
        }
    }
}

/// <summary>Turns an object as if it flew along a cubic curve. Does not move the object.</summary>
[NotInUse]
public struct LookBezier
{
    public float max_ttl;
    public float curr_ttl;
    public Vector3 bz_p1;
    public Vector3 bz_p2;
    public Vector3 bz_p3;
    public Vector3 bz_p4;
}

public sealed class LookBezierSystem : EntitySystem
{
    Filter _looking = null!;

    public override void Init() => _looking = new FilterQuery().With<LookBezier>().With<TRS>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        float time = Clock.DeltaTime;
        foreach (var entity in _looking)
        {
            ref var motion = ref entity.Get<LookBezier>();
            ref var pose = ref entity.Get<TRS>();
            motion.curr_ttl += time;
            bool isThere = motion.curr_ttl >= motion.max_ttl;
            var up = pose.up;
            if (entity.TryGet(out RotationLinear turning))
                up = Vector3.UnitY.Turned(pose.rot * turning.Turn(pose.rot, time));
            float part = isThere ? 1 : motion.curr_ttl / motion.max_ttl;
            var ahead = MathUtils.CalculateBezierPointDerivative(part, motion.bz_p1, motion.bz_p2, motion.bz_p3, motion.bz_p4);
            pose.rot = ahead.ToLook(up);
            if (isThere)
                entity.Remove<LookBezier>();
        }
    }
}

/// <summary>Keeps an object turning. The speed is in degrees per second.</summary>
[NotInUse]
public struct RotationLinear
{
    public Vector3 Axis;
    public float Speed;

    /// <summary>True if the axis turns along with the object.</summary>
    public bool IsLocal;

    /// <summary>Returns the change of an object's rotation in one frame.</summary>
    [NotForScripts]
    public readonly Quaternion Turn(Quaternion rotation, float time) =>
        Maths.AngleAxis(time * Speed, (IsLocal ? Axis : Axis.Turned(Quaternion.Conjugate(rotation))).Normalized());
}

public sealed class RotationLinearSystem : EntitySystem
{
    Filter _turning = null!;

    public override void Init() => _turning = new FilterQuery().With<RotationLinear>().With<TRS>().Without<LookBezier>().In(World);

    public override void Run()
    {
        float time = Clock.DeltaTime;
        foreach (var entity in _turning)
        {
            ref var pose = ref entity.Get<TRS>();
            pose.rot *= entity.Get<RotationLinear>().Turn(pose.rot, time);
        }
    }
}

[NotInUse]
public struct LookAtCamera;

public sealed class LookAtCameraSystem : EntitySystem
{
    Filter _looking = null!;

    public override void Init() => _looking = new FilterQuery().With<LookAtCamera>().With<TRS>().In(World);

    public override void Run()
    {
        if (_looking.Count == 0)
            return;
        var camera = CameraManager.Main.Transform.Position;
        foreach (var entity in _looking)
            entity.Get<TRS>().tfm!.LookAt(camera);
    }
}

/// <summary>Throws an object in an arc. The object lands after ttl seconds.</summary>
[NotInUse]
public struct PushEvent
{
    public Vector3 direction;
    public float power;
    public float ttl;
}

public sealed class PushSystem : EntitySystem
{
    Filter _pushed = null!;

    public override void Init() => _pushed = new FilterQuery().With<PushEvent>().With<TRS>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        foreach (var entity in _pushed)
        {
            var push = entity.Get<PushEvent>();
            var body = entity.Get<TRS>().tfm!;
            Tweens.Jump(body, body.Position + push.direction, push.power, 1, push.ttl);
        }
    }
}

/// <summary>Destroys an entity and its scene object after ttl seconds.</summary>
[NotInUse]
public struct TTL
{
    public float ttl;
}

public sealed class TTLSystem : EntitySystem
{
    Filter _mortal = null!;

    public override void Init() => _mortal = new FilterQuery().With<TTL>().In(World);

    public override void Run()
    {
        float passed = Clock.DeltaTime;
        foreach (var entity in _mortal)
        {
            ref var time = ref entity.Get<TTL>();
            time.ttl -= passed;
            if (time.ttl <= 0)
                Integration.DestroyEntity(entity);
        }
    }
}
