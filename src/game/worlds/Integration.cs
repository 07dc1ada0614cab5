// Which systems each world runs, and in which order: the order is the timing that scripts rely on. Others stand ready beside their
// components; none of the game's scripts needs them.
namespace ecs;

public static class Integration
{
    public static SystemList MakeGameSystems(EntityWorld world) => new SystemList(world)
        .Add(new GameInitSystem())
        .Add(new UpdateScriptSystem())
        .Add(new GameEventsSystem())
        .OneFrame<GameEvent>();

    public static SystemList MakeMenuSystems(EntityWorld world) => new SystemList(world)
        .Add(new UpdateScriptSystem())
        .Add(new SystemList(world, "init_systems"))
        .Add(new WaitLevelStartButtonClickSystem())
        .Add(new CloseMenuUIAfterDestroyWorldSystem())
        .OneFrame<NewEvent>()
        .OneFrame<LevelStartEvent>()
        .OneFrame<LevelRestartEvent>()
        .OneFrame<LevelToMenuEvent>();

    public static SystemList MakeLevelSystems(EntityWorld world) => new SystemList(world)
        .Add(new UpdateScriptSystem())
        .Add(new ModifiersSystem())
        .Add(new StatusEffectsSystem())
        .Add(new ApplyAbilitySystem())
        .Add(new StaminaRestoreSystem())
        .Add(new WaitShootEventSystem())
        .Add(new FilterUnitsSystem())
        .Add(new NeedDestroySystem())
        .Add(new MovementLinearSystem())
        .Add(new MovementBezierSystem())
        .Add(new SyncCollisionAreaWithTRSSystem())
        .Add(new CollisionSystem())
        .Add(new DamageSystem())
        .Add(new UnitHitFeedbackSystem())
        .Add(new HealthBarUpdateSystem())
        .Add(new StaminaBarUpdateSystem())
        .Add(new HeroUIViewPositionSystem())
        .Add(new SendDamageFloatTextEventsSystem())
        .Add(new FloatTextSystem())
        .Add(new DamageWaitSystem())
        .Add(new CheckRendererVisibleStateOnCamerasSystem())
        .Add(new ClearStateFuncPtrSystem())
        .Add(new WaitLevelResultSystem())
        .Add(new CombatFindTargetsSystem())
        .Add(new CombatTargetPositionsSystem())
        .OneFrame<NeedDestroy>()
        .OneFrame<NewEvent>()
        .OneFrame<ApplyAbilityEvent>()
        .OneFrame<StopActiveAbilityEvent>()
        .OneFrame<StaminaChangeEvent>()
        .OneFrame<DamageEvent>()
        .OneFrame<FloatTextEvent>()
        .OneFrame<ShootEvent>();

    public static SystemList MakeFixedUpdateLevelSystems(EntityWorld world) => new SystemList(world).Add(new FixedUpdateScriptSystem());

    public static SystemList MakeLateUpdateLevelSystems(EntityWorld world) => new SystemList(world).Add(new LateUpdateScriptSystem());

    public static void DisableEntity(Entity entity) => entity.Add<DisabledTag>();

    /// <summary>Destroys an entity with its scene object, which goes back to its pool if it came from one. A script that runs on it ends.</summary>
    public static void DestroyEntity(Entity entity)
    {
        if (!entity.IsAlive)
            return;
        if (entity.Has<RunScript>())
            Log.Error("You cant destroy entity with RunScript component from Quill");
        if (entity.Has<TRS>() && entity.Get<TRS>().tfm is { } transform && transform.IsAlive())
        {
            if (transform.GetComponent<TemplateReference>() != null)
                Assets.Release(transform.Object);
            else
                EngineObject.Destroy(transform.Object);
        }
        entity.Destroy();
    }
}

/// <summary>What all systems of a menu's world can have.</summary>
public sealed class MenuSharedData
{
    public Korvel.Config.Configs? Configs { get; init; }
}

/// <summary>What all systems of a level's world can have.</summary>
public sealed class LevelSharedData
{
    public uint LocationId { get; init; }

    public Korvel.Config.Configs? Configs { get; init; }
}

/// <summary>Marks an entity that is out of the game, but still there.</summary>
public struct DisabledTag;

/// <summary>Goes at its place in the next run of the level's systems.</summary>
public struct NeedDestroy;

public sealed class NeedDestroySystem : EntitySystem
{
    Filter _marked = null!;

    public override void Init() => _marked = new FilterQuery().With<NeedDestroy>().In(World);

    public override void Run()
    {
        foreach (var entity in _marked)
            entity.Destroy();
    }
}
