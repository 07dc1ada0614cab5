// Units as scripts see them: convoys, the bars over their heads, and who is near enough to attack.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class UnitNatives
{
    const string Head = "Head", PlayerBar = "PlayerHPBar(Clone)";

    static readonly Vector3 OverPlayer = new(0, 0.4f, 0), OverUnit = new(0, 0.33f, 0), OverObject = new(0, 2.6f, 0);

    static Filter Convoy => new FilterQuery().With<ecs.IsActiveTag>().With<ecs.ConvoyUnit>().In(Worlds.Level);

    public static List<Entity> GetConvoyStageUnits(int stage)
    {
        var units = new List<Entity>();
        foreach (var unit in Convoy)
            if (unit.Get<ecs.ConvoyUnit>().Order == stage)
                units.Add(unit);
        return units;
    }

    /// <summary>−1 when the convoy is empty.</summary>
    public static int GetLastConvoyStage()
    {
        int last = -1;
        foreach (var unit in Convoy)
            last = Math.Max(last, unit.Get<ecs.ConvoyUnit>().Order);
        return last;
    }

    public static void DecreaseAllConvoyUnitsOrder()
    {
        foreach (var unit in Convoy)
            unit.Get<ecs.ConvoyUnit>().Order--;
    }

    /// <summary>
    /// The player's bar lies on the canvas, another unit's in the world below the unit, that of a cover inside the player's.
    /// </summary>
    public static void CreateHealthBarFor(Entity entity, string path, Entity target_entity = default)
    {
        bool isUnit = entity.Has<ecs.Unit>();
        bool isPlayer = isUnit && entity.Has<ecs.Party>() && entity.Get<ecs.Party>().type == EnumParty.PLAYER;
        var parent = isPlayer ? UI.Canvas.Transform : entity.Get<ecs.TRS>().tfm;
        if (entity.Has<ecs.Cover>())
            parent = UI.Canvas.Transform.FindRecursive(PlayerBar);
        // Found before the bar is made, so that a failure leaves none behind.
        var head = !isUnit ? null : (isPlayer && !target_entity.IsNull ? target_entity : entity).Get<ecs.UnitView>().Model!
            .GetColliderFromEffector(Head)!.Transform;
        var bar = Assets.Create<StatBar>(path, parent);
        if (isPlayer)
        {
            var anchor = bar.Object.AddComponent<UpdatedAnchorToTarget>();
            anchor.SetWorldOffset(OverPlayer);
            anchor.SetTarget(head, needUpdate: true);
        }
        else if (isUnit)
        {
            var follower = bar.Object.AddComponent<TransformFollower>();
            follower.SetFollowMode(EnumFollowMode.POSITION);
            follower.SetWorldOffset(OverUnit);
            follower.SetTarget(head!, instantTransition: true);
        }
        if (isUnit)
            bar.Transform.SiblingIndex = 0;
        if (entity.Has<ecs.HealthBarOffsets>())
        {
            ref var offsets = ref entity.Get<ecs.HealthBarOffsets>();
            bar.Transform.LocalPosition = OverObject + offsets.Position;
            bar.Transform.LocalScale += offsets.Scale;
        }
        ref var view = ref entity.Get<ecs.HealthView>();
        view.AddView(bar);
        ref var health = ref entity.Get<ecs.Health>();
        foreach (var each in view.Views!.Where(each => each.IsAlive()))
            each.SetValues(health.Current, health.Max);
    }

    /// <summary>The bar made last. What the player's window shows stays.</summary>
    public static void RemoveHealthBarFor(Entity entity)
    {
        ScriptValue.Require(entity);
        if (!entity.Has<ecs.HealthView>() || entity.Get<ecs.HealthView>().Views is not { } views)
            return;
        views.RemoveAll(view => !view.IsAlive());
        int last = views.FindLastIndex(view => view is StatBar);
        if (last < 0)
            return;
        EngineObject.Destroy(views[last].Object);
        views.RemoveAt(last);
        if (views.Count == 0)
            entity.Remove<ecs.HealthView>();
    }

    public static void SetScaleHealthBarFor(Entity entity, float scale)
    {
        if (entity.Get<ecs.HealthView>().Views?.FindLast(view => view.IsAlive()) is { } bar)
            bar.SetScale(scale);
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
        agent.IsAlive && IsInRadius(agent, agent.Get<ecs.Combatant>().attack_radius, target);

    public static bool Combat_IsInRadius(Entity agent, float radius, Entity target) => IsInRadius(agent, radius, target);

    public static float Combat_GetRadius(Entity agent) => agent.Get<ecs.Combatant>().radius;

    /// <summary>The former one.</summary>
    public static float Combat_SetAttackRadius(Entity agent, float value)
    {
        ref var combatant = ref agent.Get<ecs.Combatant>();
        (float before, combatant.attack_radius) = (combatant.attack_radius, value);
        return before;
    }

    public static void Combat_SetTarget(Entity agent, Entity target) => agent.Get<ecs.Combatant>().Target = target;

    public static Entity Combat_GetTarget(Entity agent) => agent.Get<ecs.Combatant>().Target;

    /// <summary>On the ground plane, whatever the heights.</summary>
    static bool IsInRadius(Entity agent, float radius, Entity target)
    {
        if (!agent.IsAlive || !target.IsAlive)
            return false;
        float reach = radius + target.Get<ecs.Combatant>().radius;
        return Vector2.DistanceSquared(agent.Get<ecs.TRS>().pos2d, target.Get<ecs.TRS>().pos2d) <= reach * reach;
    }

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
