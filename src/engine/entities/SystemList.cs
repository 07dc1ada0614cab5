using System.Reflection;

namespace Korvel.Engine.Entities;

/// <summary>Applies some of the game's rules to the entities of a world. A <see cref="SystemList"/> runs it.</summary>
public abstract class EntitySystem
{
    public EntityWorld World { get; internal set; } = null!;

    public virtual void Init() { }

    public virtual void Run() { }

    public virtual void Destroy() { }
}

/// <summary>Marks a field of a system that <see cref="SystemList.Inject"/> fills with a shared object.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class InjectedAttribute : Attribute;

/// <summary>Runs systems one after the other. A list can contain other lists.</summary>
public sealed class SystemList(EntityWorld world, string name = "") : EntitySystem
{
    readonly List<EntitySystem> _systems = [];
    readonly List<Action> _oneFrame = [];

    public string Name { get; } = name;

    public SystemList Add(EntitySystem system)
    {
        system.World = world;
        _systems.Add(system);
        return this;
    }

    /// <summary>Removes all components of this type at the end of every <see cref="Run"/>.</summary>
    public SystemList OneFrame<T>() where T : struct
    {
        var filter = new FilterQuery().With<T>().In(world);
        _oneFrame.Add(() =>
        {
            foreach (var entity in filter)
                entity.Remove<T>();
        });
        return this;
    }

    /// <summary>Gives the systems a shared object: sets their [Injected] fields of this type.</summary>
    public SystemList Inject(object shared)
    {
        foreach (var system in _systems)
            if (system is SystemList list)
                list.Inject(shared);
            else
                foreach (var field in system.GetType().GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic))
                    if (field.IsDefined(typeof(InjectedAttribute)) && field.FieldType.IsInstanceOfType(shared))
                        field.SetValue(system, shared);
        return this;
    }

    public override void Init()
    {
        foreach (var system in _systems)
            system.Init();
    }

    public override void Run()
    {
        foreach (var system in _systems)
        {
            system.Run();
            if (world.IsDestroyed)
                return;
        }
        foreach (var remove in _oneFrame)
            remove();
    }

    /// <summary>Destroys all systems, even if one of them throws.</summary>
    public override void Destroy()
    {
        foreach (var system in _systems)
            try
            {
                system.Destroy();
            }
            catch (Exception failure)
            {
                Host.Current.Report(failure, system.GetType().Name);
            }
    }
}
