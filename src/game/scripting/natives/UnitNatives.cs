using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class UnitNatives
{
    const string Head = "Head", PlayerBar = "PlayerHPBar(Clone)";

    static readonly Vector3 OverPlayer = new(0, 0.4f, 0), OverUnit = new(0, 0.33f, 0), OverObject = new(0, 2.6f, 0);

    static readonly EnumUnitEquipmentSlot[] Slots = Enum.GetValues<EnumUnitEquipmentSlot>();

    // Created only once, because scripts need it in every frame.
    static readonly FilterQuery Controlled = new FilterQuery().With<ecs.TRS>().With<ecs.Party>().With<ecs.IsPlayerControlTag>().Without<ecs.DisabledTag>();

    static Filter Convoy => new FilterQuery().With<ecs.IsActiveTag>().With<ecs.ConvoyUnit>().In(Worlds.Level);

    /// <summary>Returns the player's unit, or no entity if no level is running.</summary>
    public static Entity GetPlayer()
    {
        if (G.ECS!.Has(EnumWorld.LEVEL))
            foreach (var unit in Controlled.In(Worlds.Level))
                if ((unit.Get<ecs.Party>().type & EnumParty.PLAYER) != 0)
                    return unit;
        return default;
    }

    public static bool HasTeammate() => ecs.Units.FindUnitByParty(Worlds.Level, EnumParty.FRIEND).Count > 0;

    public static List<Entity> GetUnits(EnumParty party, EnumGetUnitsAliveFilter alive = EnumGetUnitsAliveFilter.ANY,
        EnumGetUnitsActiveFilter activated = EnumGetUnitsActiveFilter.ANY, EnumQueryParty query = EnumQueryParty.QUERY_SELF,
        Vector3 position = default, float radius = float.MaxValue) =>
        ecs.Units.FindUnits(Worlds.Level, new()
        {
            party_type = party, alive_filter = alive, active_filter = activated, query_party = query, target_pos = position, radius = radius,
        });

    /// <summary>Not in use: GetUnits finds the same units without waiting.</summary>
    public static Coroutine GetAll(VM vm, EnumParty party, Vector3 target_pos, float radius) =>
        CoroutinePool.New<UnitsWait>(vm).In(Worlds.Level, new() { party_type = party, target_pos = target_pos, radius = radius });

    public static Entity SpawnPlayer(Transform? pos, bool use_stats) => Script_SpawnPlayer.SpawnPlayer(Worlds.Level, pos, use_stats, previewer: false);

    public static Entity SpawnUnitByStats(ProtoCharacter proto, int level, Transform? pos, EnumParty party,
        EnumColorMarkType color_mark = EnumColorMarkType.NONE, bool use_overriden_loot = false, List<Item>? overriden_loot = null) =>
        Script_SpawnUnitByStats.Spawn(proto, level, pos, party, color_mark, use_overriden_loot ? overriden_loot ?? [] : null);

    public static Coroutine UnitWaitAnimEvent(VM vm, Entity owner, string name)
    {
        var model = owner.Get<ecs.UnitView>().Model!;
        return CoroutinePool.New<ConditionWait>(vm).Until(() => model.HasAnimEvent(name));
    }

    public static bool IsMatchColorMarks(Entity first, Entity second)
    {
        var other = second.Get<ecs.ColorMarksTag>();
        return first.Get<ecs.ColorMarksTag>().Colors.Any(color => other.Contains(color));
    }

    public static List<Entity> GetConvoyStageUnits(int stage)
    {
        var units = new List<Entity>();
        foreach (var unit in Convoy)
            if (unit.Get<ecs.ConvoyUnit>().Order == stage)
                units.Add(unit);
        return units;
    }

    /// <summary>Returns the highest stage number of all units in the convoy, or -1 if there are none.</summary>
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

    public static void CreateHealthBarFor(Entity entity, string path, Entity target_entity = default)
    {
        bool isUnit = entity.Has<ecs.Unit>();
        bool isPlayer = isUnit && entity.TryGet(out ecs.Party party) && party.type == EnumParty.PLAYER;
        var parent = isPlayer ? UI.Canvas.Transform : entity.Get<ecs.TRS>().tfm;
        if (entity.Has<ecs.Cover>())
            parent = UI.Canvas.Transform.FindRecursive(PlayerBar);
        Transform? head = null;
        // Finds the head before the health bar is created. If the unit has no head, no unused bar remains.
        if (isUnit)
        {
            var floatsOver = isPlayer && !target_entity.IsNull ? target_entity : entity;
            head = floatsOver.Get<ecs.UnitView>().Model!.GetColliderFromEffector(Head)!.Transform;
        }
        var bar = Assets.Create<StatBar>(path, parent);
        try
        {
            Hang(bar, entity, head, isPlayer);
        }
        catch
        {
            EngineObject.Destroy(bar.Object);
            throw;
        }
        ref var view = ref entity.Get<ecs.HealthView>();
        view.AddView(bar);
        ref var health = ref entity.Get<ecs.Health>();
        foreach (var each in view.Views!.Where(each => each.IsAlive()))
            each.SetValues(health.Current, health.Max);
    }

    /// <param name="head">The head over which the bar floats, or null to leave the bar where it is.</param>
    static void Hang(StatBar bar, Entity entity, Transform? head, bool isPlayer)
    {
        if (isPlayer)
        {
            var anchor = bar.Object.AddComponent<UpdatedAnchorToTarget>();
            anchor.SetWorldOffset(OverPlayer);
            anchor.SetTarget(head, needUpdate: true);
        }
        else if (head.IsAlive())
        {
            var follower = bar.Object.AddComponent<TransformFollower>();
            follower.SetFollowMode(EnumFollowMode.POSITION);
            follower.SetWorldOffset(OverUnit);
            follower.SetTarget(head, instantTransition: true);
        }
        if (head.IsAlive())
            bar.Transform.SiblingIndex = 0;
        if (entity.Has<ecs.HealthBarOffsets>())
        {
            ref var offsets = ref entity.Get<ecs.HealthBarOffsets>();
            bar.Transform.LocalPosition = OverObject + offsets.Position;
            bar.Transform.LocalScale += offsets.Scale;
        }
    }

    /// <summary>Removes the newest health bar of the entity.</summary>
    public static void RemoveHealthBarFor(Entity entity)
    {
        ScriptValue.Require(entity);
        if (!entity.TryGet(out ecs.HealthView shown) || shown.Views is not { } views)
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

    public static void AddUnitDresses(Entity unit, List<ProtoUnitEquipment> dresses)
    {
        foreach (var proto in dresses)
        {
            if (unit.Get<ecs.Dresses>().Wears(proto))
                throw new ArgumentException($"The unit wears {proto.strid} already");
            unit.Get<ecs.Dresses>().AddDress(proto, ecs.DressView.Init(unit, proto).Entity);
        }
    }

    public static void UnitView_SetFrozen(Entity e, bool isFrozen)
    {
        ScriptValue.Require(e);
        e.Get<ecs.UnitView>().Model!.SetFrozen(isFrozen);
    }

    /// <summary>Starts a script if the last hit has destroyed a piece of clothing. The design data says which script.</summary>
    public static void DamageUnitCloth(VM vm, Entity unit)
    {
        ScriptValue.Require(unit);
        var collider = unit.TryGet(out ecs.LastDamageData last) ? last.Data.Collider : null;
        foreach (var (proto, dress) in HitDresses(unit, collider))
            if (dress.TryGet(out ecs.Health health) && health.Current <= 0)
            {
                var fiber = proto.script.Start(unit.ToVal(vm), dress.ToVal(vm));
                Worlds.Level.NewEntity().Get<ecs.RunScript>().script = fiber;
                return;
            }
    }

    /// <summary>Divides the damage among the clothes that were hit. Returns one DamageRequest per piece of clothing, each on its own entity.</summary>
    public static List<Entity> ResolveDressesDamage(Entity unitWithDresses, Entity inflictor, DamageData damageData)
    {
        ScriptValue.Require(unitWithDresses);
        var requests = new List<Entity>();
        float remaining = damageData.Amount;
        foreach (var (_, dress) in HitDresses(unitWithDresses, damageData.Collider))
        {
            float health = dress.Get<ecs.Health>().Current;
            if (health <= 0)
                continue;
            var share = damageData;
            share.Amount = MathF.Min(health, remaining);
            var request = Worlds.Level.NewEntity();
            request.Set(new ecs.DamageRequest { receiver = dress, inflictor = inflictor, data = share });
            requests.Add(request);
            remaining -= share.Amount;
            if (remaining == 0)
                break;
        }
        return requests;
    }

    static IEnumerable<(ProtoUnitEquipment Proto, Entity Dress)> HitDresses(Entity unit, Collider? collider)
    {
        if (!unit.Has<ecs.Dresses>() || !collider.IsAlive())
            yield break;
        foreach (var slot in Slots)
        {
            var dress = unit.Get<ecs.Dresses>().GetClothesWithType(slot);
            if (dress.IsAlive && unit.Get<ecs.UnitView>().Model!.IsColliderByBodyPart(collider, slot))
                yield return (unit.Get<ecs.Dresses>().GetProtoDressWithType(slot)!, dress);
        }
    }

    sealed class UnitsWait : RequestWait<ecs.FilterUnitsRequest>
    {
        protected override void Answer(in ecs.FilterUnitsRequest request, VM.Frame frame, VM.ExecState exec)
        {
            var list = ValList.New(frame.vm);
            foreach (var unit in request.found_units)
                list.Give(unit.ToVal(frame.vm));
            exec.stack.Push(Val.NewObj(frame.vm, list, Types.Array));
        }
    }
}
