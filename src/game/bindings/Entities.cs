// Entities come, go, and are found.
using Korvel.Vosk.EntityConversion;
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class Entities
{
    public static Entity Make(EnumWorld world = EnumWorld.LEVEL) => G.ECS!.Get(world).World.NewEntity();

    /// <summary>The object becomes an entity when it starts, in the next frame at the earliest.</summary>
    public static Coroutine SpawnEntityByPath(VM vm, string path)
    {
        var made = Assets.Create<SceneObject>(path);
        if (made.GetComponent<ConvertToEntity>() == null)
        {
            EngineObject.DestroyNow(made);
            throw new ArgumentException($"Try create entity object \"{path}\". Prefab hasn't ConvertToEntity component.");
        }
        return CoroutinePool.New<ConversionWait>(vm).Of(made);
    }

    public static void Destroy(Entity agent) => ecs.Integration.DestroyEntity(agent);

    /// <summary>Out of the game, but still there: it neither walks nor falls, and nobody finds it.</summary>
    public static void Disable(Entity agent)
    {
        ScriptValue.Require(agent);
        if (agent.Has<ecs.NavAgent>())
        {
            var (walker, obstacle) = (agent.Get<ecs.NavAgent>().agent, agent.Get<ecs.NavAgent>().obstacle);
            if (walker.IsAlive())
                walker.Enabled = false;
            if (obstacle.IsAlive())
                obstacle.Enabled = false;
        }
        if (agent.Has<ecs.RB>() && agent.Get<ecs.RB>().rb is { } body && body.IsAlive())
            body.IsKinematic = true;
        ecs.Integration.DisableEntity(agent);
    }

    public static bool IsAlive(Entity agent) => agent.IsAlive;

    public static bool IsNull(Entity agent) => agent is { Id: 0, Generation: 0 };

    public static void SetVisible(Entity agent, bool value)
    {
        ScriptValue.Require(agent);
        if (agent.Has<ecs.TRS>() && agent.Get<ecs.TRS>().tfm is { } transform && transform.IsAlive())
            transform.Object.SetActive(value);
    }

    public static bool GetCanPauseGame() => G.GetCanPauseGame();

    public static void SetCanPauseGame(bool canPause) => G.SetCanPauseGame(canPause);

    public static bool GamePaused() => G.IsPause;

    /// <summary>None where there is no level.</summary>
    public static Entity GetPlayer()
    {
        if (G.ECS!.Has(EnumWorld.LEVEL))
            foreach (var unit in new FilterQuery().With<ecs.TRS>().With<ecs.Party>().With<ecs.IsPlayerControlTag>().Without<ecs.DisabledTag>().In(Level))
                if ((unit.Get<ecs.Party>().type & EnumParty.PLAYER) != 0)
                    return unit;
        return default;
    }

    public static bool HasTeammate() => ecs.Units.FindUnitByParty(Level, EnumParty.FRIEND).Count > 0;

    public static List<Entity> GetUnits(EnumParty party, EnumGetUnitsAliveFilter alive = EnumGetUnitsAliveFilter.ANY,
        EnumGetUnitsActiveFilter activated = EnumGetUnitsActiveFilter.ANY, EnumQueryParty query = EnumQueryParty.QUERY_SELF,
        Vector3 position = default, float radius = float.MaxValue) =>
        ecs.Units.FindUnits(Level, new()
        {
            party_type = party, alive_filter = alive, active_filter = activated, query_party = query, target_pos = position, radius = radius,
        });

    /// <summary>As GetUnits, but answered by the level itself in its own time.</summary>
    public static Coroutine GetAll(VM vm, EnumParty party, Vector3 target_pos, float radius) =>
        CoroutinePool.New<UnitsWait>(vm).In(Level, new() { party_type = party, target_pos = target_pos, radius = radius });

    public static Coroutine WaitDamage(VM vm, Entity agent)
    {
        ScriptValue.Require(agent);
        return CoroutinePool.New<DamageWait>(vm).In(agent.World!, new() { waiter = agent });
    }

    /// <summary>Until the body's animation reports this moment; one that came just now counts.</summary>
    public static Coroutine UnitWaitAnimEvent(VM vm, Entity owner, string name)
    {
        var model = owner.Get<ecs.UnitView>().Model!;
        return CoroutinePool.New<ConditionWait>(vm).Until(() => model.HasAnimEvent(name));
    }

    static EntityWorld Level => G.ECS!.Get(EnumWorld.LEVEL).World;

    sealed class ConversionWait : Coroutine
    {
        SceneObject? _made;

        public ConversionWait Of(SceneObject made)
        {
            _made = made;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (_made!.GetComponent<EntityProvider>() is { } provider)
                exec.stack.Push(provider.Entity.ToVal(frame.vm));
            else
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec) => _made = null;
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

    sealed class DamageWait : RequestWait<ecs.DamageWaitRequest>
    {
        protected override void Answer(in ecs.DamageWaitRequest request, VM.Frame frame, VM.ExecState exec) =>
            exec.stack.Push(Val.NewObj(frame.vm, request.Data, (IType)frame.vm.types.ResolveNamedByPath("DamageData")!));
    }
}
