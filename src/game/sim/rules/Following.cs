using Korvel.Engine.Entities;

namespace ecs;

/// <summary>One walks after another. Whoever gives the order begins it with Init and ends it with Deinit.</summary>
public struct NavTransformRequest
{
    public Entity entity, target;

    /// <summary>For scripts.</summary>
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
        _nav.SetActive(false);
        _nav.agent!.TurnsObject = false;
    }

    /// <summary>Who has arrived stays, until the order is given anew.</summary>
    internal readonly void Replan()
    {
        if (_nav.agent is { HasPath: true } agent && agent.RemainingDistance >= agent.StoppingDistance && target.IsAlive)
            Plan();
    }

    readonly void Plan() => _nav.SetDestination(target.Get<TRS>().pos);
}

/// <summary>Keeps up with targets that move. Worlds run it only if they add it to their list.</summary>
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
