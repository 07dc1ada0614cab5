using Korvel.Engine.Entities;

namespace ecs;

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

/// <summary>Has its place between damage and its number. Bodies show that they are hit when their script says so.</summary>
public sealed class UnitHitFeedbackSystem : EntitySystem;
