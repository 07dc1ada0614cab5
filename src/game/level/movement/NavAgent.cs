// Units that find their own path over the ground.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

public struct NavAgent
{
    public Korvel.Engine.NavAgent? agent;

    [NotForScripts] public NavObstacle? obstacle;

    public readonly bool isActive => agent!.Enabled;

    public readonly float CurrentSpeed => agent!.Velocity.Length();

    /// <summary>Finds the agent that moves the unit. Scripts turn the unit, so the agent must not.</summary>
    public void Init(Transform tfm, ProtoUnit? proto)
    {
        agent = tfm.GetComponent<Korvel.Engine.NavAgent>();
        agent!.BrakesAtEnd = true;
        agent.TurnsObject = false;
        obstacle = tfm.GetComponent<NavObstacle>();
    }

    public readonly float RemainingPathDistance() => agent!.RemainingDistance;

    public readonly void SetSpeed(float speed) => agent!.Speed = speed;

    public readonly void SetAcceleration(float value) => agent!.Acceleration = value;

    public readonly List<Vector3> GetPath() => [.. agent!.Path];

    public readonly void SetDestination(Vector3 pos) => agent!.Destination = pos;

    /// <summary>Lets the unit walk, or turns it into an obstacle that other units walk around.</summary>
    public readonly void SetActive(bool isActive)
    {
        agent!.Enabled = isActive;
        obstacle!.Enabled = !isActive;
    }

    public readonly void Disable()
    {
        agent!.Enabled = false;
        obstacle!.Enabled = false;
    }

    public readonly bool IsOnNavMesh() => agent!.StandsOnGround;
}

/// <summary>Makes a unit walk to a target. Init starts the walk, Deinit ends it.</summary>
public struct NavTransformRequest
{
    public Entity entity, target;

    /// <summary>Not used yet.</summary>
    public float radius;

    NavAgent _nav;

    public void Init()
    {
        _nav = entity.Get<NavAgent>();
        _nav.SetActive(true);
        _nav.agent!.TurnsObject = true;
        Plan();
    }

    public readonly void Deinit()
    {
        if (!_nav.agent.IsAlive())
            return;
        _nav.SetActive(false);
        _nav.agent!.TurnsObject = false;
    }

    /// <summary>Updates the path to a target that moves, until the unit has arrived.</summary>
    internal readonly void Replan()
    {
        if (_nav.agent is { HasPath: true } agent && agent.RemainingDistance >= agent.StoppingDistance && target.IsAlive)
            Plan();
    }

    readonly void Plan() => _nav.SetDestination(target.Get<TRS>().pos);
}

/// <summary>Lets units follow targets that move. Not in use yet.</summary>
public sealed class NavSystem : EntitySystem
{
    Filter _orders = null!;

    public override void Init() => _orders = new FilterQuery().With<NavTransformRequest>().In(World);

    public override void Run()
    {
        foreach (var order in _orders)
            order.Get<NavTransformRequest>().Replan();
    }
}
