// Where things go and where they look, a step in each frame.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

public struct MovementInputComponent
{
    public Vector2 axis;
}

public struct UnitAimComponent
{
    /// <summary>Degrees a second.</summary>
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

/// <summary>Straight on, at the same speed, for as long as the component is there.</summary>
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

/// <summary>Straight to a point, in a given time.</summary>
public struct MovementLinearDestination
{
    public Vector3 startPos;
    public Vector3 endPos;
    public float ttl;
    public double spawnTime;

    public void Init(Vector3 startPos, Vector3 endPos, float ttl) =>
        (this.startPos, this.endPos, this.ttl, spawnTime) = (startPos, endPos, ttl, Clock.Time);
}

/// <summary>Each of the motions below takes its component off once it has arrived.</summary>
public sealed class MovementLinearDestinationSystem : EntitySystem
{
    Filter _moving = null!;

    public override void Init() => _moving = new FilterQuery().With<MovementLinearDestination>().With<TRS>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        foreach (var entity in _moving)
        {
            ref var way = ref entity.Get<MovementLinearDestination>();
            float part = way.ttl > 0 ? (float)(Clock.Time - way.spawnTime) / way.ttl : 1;
            entity.Get<TRS>().pos = part >= 1 ? way.endPos : Maths.Lerp(way.startPos, way.endPos, part);
            if (part >= 1)
                entity.Remove<MovementLinearDestination>();
        }
    }
}

/// <summary>Straight to a point, so many metres a second.</summary>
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
            var way = entity.Get<MovementLinearDestinationBySpeed>();
            ref var pose = ref entity.Get<TRS>();
            pose.pos = Maths.MoveToward(pose.pos, way.pos, way.speed * time);
            if (Vector3.DistanceSquared(pose.pos, way.pos) < Near)
                entity.Remove<MovementLinearDestinationBySpeed>();
        }
    }
}

/// <summary>Along a cubic curve, from its first point to its last.</summary>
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
            ref var way = ref entity.Get<MovementBezier>();
            way.curr_ttl += time;
            bool isThere = way.curr_ttl >= way.max_ttl;
            entity.Get<TRS>().pos = MathUtils.CalculateBezierPoint(isThere ? 1 : way.curr_ttl / way.max_ttl, way.bz_p1, way.bz_p2, way.bz_p3, way.bz_p4);
            if (isThere)
                entity.Remove<MovementBezier>();
        }
    }
}

/// <summary>Looks along a curve, as somebody does who flies on it.</summary>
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
            ref var way = ref entity.Get<LookBezier>();
            ref var pose = ref entity.Get<TRS>();
            way.curr_ttl += time;
            bool isThere = way.curr_ttl >= way.max_ttl;
            var up = pose.up;
            if (entity.Has<RotationLinear>())
                up = Vector3.UnitY.Turned(pose.rot * entity.Get<RotationLinear>().Turn(pose.rot, time));
            var ahead = MathUtils.CalculateBezierPointDerivative(isThere ? 1 : way.curr_ttl / way.max_ttl, way.bz_p1, way.bz_p2, way.bz_p3, way.bz_p4);
            pose.rot = ahead.ToLook(up);
            if (isThere)
                entity.Remove<LookBezier>();
        }
    }
}

/// <summary>Turns without an end, so many degrees a second.</summary>
public struct RotationLinear
{
    public Vector3 Axis;
    public float Speed;

    /// <summary>Whether the axis turns along.</summary>
    public bool IsLocal;

    /// <summary>The turn of one frame, in the frame of what stands as this rotation says.</summary>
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

/// <summary>Always faces the player's view.</summary>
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

/// <summary>Throws somebody in an arc; it lasts one frame, the flight as long as it says.</summary>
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

/// <summary>How long an entity still lives, in seconds of the game. Then it goes, with its scene object.</summary>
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
            if ((entity.Get<TTL>().ttl -= passed) <= 0)
                Integration.DestroyEntity(entity);
    }
}
