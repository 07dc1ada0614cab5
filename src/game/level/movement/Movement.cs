// Where things go and where they look, a step in each frame.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

public struct MovementInputComponent
{
    public Vector2 axis;
}

public struct UnitAimComponent
{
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

public struct MovementLinearDestination
{
    public Vector3 startPos;
    public Vector3 endPos;
    public float ttl;
    public float spawnTime;

    public void Init(Vector3 startPos, Vector3 endPos, float ttl) =>
        (this.startPos, this.endPos, this.ttl, spawnTime) = (startPos, endPos, ttl, Clock.Time);
}

public struct MovementBezier
{
    public float max_ttl;
    public float curr_ttl;
    public Vector3 bz_p1;
    public Vector3 bz_p2;
    public Vector3 bz_p3;
    public Vector3 bz_p4;
}

public struct TTL
{
    public float ttl;
}
