using Korvel.Vosk.EntityConversion;
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class EntityNatives
{
    public static Entity Make(EnumWorld world = EnumWorld.LEVEL) => G.ECS!.Get(world).World.NewEntity();

    /// <summary>Creates an object, and waits until it has become an entity.</summary>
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

    /// <summary>Takes an entity out of the game without destroying it.</summary>
    public static void Disable(Entity agent)
    {
        ScriptValue.Require(agent);
        if (agent.TryGet(out ecs.NavAgent nav))
        {
            if (nav.agent.IsAlive())
                nav.agent.Enabled = false;
            if (nav.obstacle.IsAlive())
                nav.obstacle.Enabled = false;
        }
        if (agent.TryGet(out ecs.RB physics) && physics.rb.IsAlive())
            physics.rb.IsKinematic = true;
        if (agent.TryGet(out ecs.HeroUIView hero) && hero.view.IsAlive())
            hero.view.Hide();
        ecs.Integration.DisableEntity(agent);
    }

    public static bool IsAlive(Entity agent) => agent.IsAlive;

    public static bool IsNull(Entity agent) => agent is { Id: 0, Generation: 0 };

    public static void SetVisible(Entity agent, bool value)
    {
        ScriptValue.Require(agent);
        if (agent.TryGet(out ecs.TRS place) && place.tfm.IsAlive())
            place.tfm.Object.SetActive(value);
    }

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
