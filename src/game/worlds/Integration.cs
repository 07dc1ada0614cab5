// The systems of each world, in the order in which they run. Scripts rely on this order.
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

    /// <summary>Destroys an entity, its running script and its scene object. An object from a pool returns to the pool instead.</summary>
    public static void DestroyEntity(Entity entity)
    {
        if (!entity.IsAlive)
            return;
        if (entity.Has<RunScript>())
            Log.Error("You cant destroy entity with RunScript component from Quill");
        if (entity.TryGet(out TRS placed) && placed.tfm is { } transform && transform.IsAlive())
        {
            if (transform.GetComponent<TemplateReference>() != null)
                Assets.Release(transform.Object);
            else
                EngineObject.Destroy(transform.Object);
        }
        entity.Destroy();
    }
}

/// <summary>Data for the systems of the menu. A system gets it through an [Injected] field of this type.</summary>
public sealed class MenuSharedData
{
    public Korvel.Config.Configs? Configs { get; init; }
}

/// <summary>Data for the systems of a level. A system gets it through an [Injected] field of this type.</summary>
public sealed class LevelSharedData
{
    public uint LocationId { get; init; }

    public Korvel.Config.Configs? Configs { get; init; }
}

/// <summary>Marks an entity that still exists, but that most systems ignore.</summary>
public struct DisabledTag;

/// <summary>Marks an entity that NeedDestroySystem destroys. The mark lasts only until the end of the frame.</summary>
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
