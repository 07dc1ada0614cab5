using System.Reflection;

namespace Korvel.Engine.Entities;

/// <summary>One rule of a world. All of a list are initialized, run and destroyed in list order.</summary>
public abstract class EntitySystem
{
    public EntityWorld World { get; internal set; } = null!;

    public virtual void Init() { }

    public virtual void Run() { }

    public virtual void Destroy() { }
}

/// <summary>A field of a system that its list fills with the shared object of that type, before the system begins.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class InjectedAttribute : Attribute;

/// <summary>
/// Systems in order; a list can stand inside another. One-frame components go after the last system has run, in the order
/// of registration, but not when a system raised.
/// </summary>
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

    /// <summary>Gives an object to all systems that want one of its type.</summary>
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

    /// <summary>Destroys all systems of the list, also when one fails.</summary>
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
