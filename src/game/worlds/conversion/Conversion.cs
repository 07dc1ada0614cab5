// Turns the objects of a level's scene into entities. ConvertToEntity creates an entity for its object.
// Then each EntityAuthoringComponent on the same object copies its data into the entity.
using Korvel.Engine.Animation;

namespace Korvel.Vosk.EntityConversion
{
    public interface ISpawnPostProcessor
    {
        void Process(Entity entity);
    }

    public abstract class ConvertToEntityBase : Component
    {
        public abstract Entity Convert();

        protected override void OnFirstRun()
        {
            var entity = Convert();
            foreach (var part in Object.GetComponents<ISpawnPostProcessor>())
                part.Process(entity);
        }
    }

    /// <summary>Links a scene object to its entity.</summary>
    public sealed class EntityProvider : Component
    {
        public Entity Entity { get; set; }
    }

    public abstract class EntityAuthoringComponent<T> : Component, ISpawnPostProcessor where T : struct
    {
        [Authored] protected T data;

        public virtual void Process(Entity entity) => entity.Set(data);
    }
}

namespace Korvel.Vosk
{
    using Korvel.Vosk.EntityConversion;

    public sealed class ConvertToEntity : ConvertToEntityBase
    {
        public override Entity Convert() => Convert(Object, Worlds.Level);

        public static Entity Convert(SceneObject subject, EntityWorld world)
        {
            var entity = world.NewEntity();
            entity.Set(new ecs.TRS(subject.Transform));
            if (subject.GetComponent<RigidBody>() is { } body)
                entity.Get<ecs.RB>().rb = body;
            if (subject.GetComponentInChildren<Animator>(inactive: true) is { } animator)
                entity.Get<ecs.Animated>().animator = animator;
            subject.GetOrCreate<EntityProvider>().Entity = entity;
            return entity;
        }
    }
}
