// Entities come, go, and are found.
using Korvel.Vosk.EntityConversion;
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class EntityNatives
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
        if (agent.Has<ecs.HeroUIView>() && agent.Get<ecs.HeroUIView>().view is { } view && view.IsAlive())
            view.Hide();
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

    /// <summary>Returns the entity of an object, or none where the object is no entity.</summary>
    public static Entity GetEntityFromProvider(Transform tfm) => tfm.GetComponent<EntityProvider>()?.Entity ?? default;

    public static Entity GetEntityWithTransform(Transform? trs) => trs.GetEntityWith(EnumWorld.LEVEL);

    public static EnumWorld GetWorldTypeFrom(Entity entity) => G.ECS!.GetWorldTypeFrom(entity);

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
}
