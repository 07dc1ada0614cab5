using System.Runtime.CompilerServices;

namespace Korvel.Engine.Entities;

/// <summary>Refers to an entity. After the entity was destroyed, Get, Set and Add throw; everything else can still be called.</summary>
public readonly record struct Entity(int Id, ushort Generation, EntityWorld? World)
{
    public bool IsNull => World is null;

    public bool IsAlive => World is { IsDestroyed: false } world && world.IsAlive(Id, Generation);

    /// <summary>Returns the component. If there is none, adds an empty one first. The reference is valid until the component is removed.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public ref T Get<T>() where T : struct => ref Living().Pool<T>().Ensure(Id);

    public bool Has<T>() where T : struct => IsAlive && World!.Pool<T>().Has(Id);

    /// <summary>Copies the component. Returns false if there is none or the entity is destroyed.</summary>
    public bool TryGet<T>(out T component) where T : struct
    {
        bool has = Has<T>();
        component = has ? Get<T>() : default;
        return has;
    }

    /// <summary>Adds an empty component. Changes nothing if the entity already has this component.</summary>
    public void Add<T>() where T : struct => Living().Pool<T>().Ensure(Id);

    public void Set<T>(in T component) where T : struct => Get<T>() = component;

    /// <summary>Removes a component. Removing the last one destroys the entity.</summary>
    public void Remove<T>() where T : struct
    {
        if (IsAlive)
            World!.Remove(Id, ComponentType<T>.Index);
    }

    public void Destroy()
    {
        if (IsAlive)
            World!.Destroy(Id);
    }

    public bool SameAs(in Entity other) => Id == other.Id && Generation == other.Generation;

    /// <summary>The types of all components. Removing a component can change the order of the others.</summary>
    public IEnumerable<Type> Components => IsAlive ? World!.ComponentsOf(Id) : [];

    public override string ToString() => IsNull ? "no entity" : $"entity {Id}:{Generation}";

    EntityWorld Living() => IsAlive ? World! : throw new EntityGoneException(this);
}

/// <summary>Thrown when code requests a component of a destroyed entity, or of no entity at all.</summary>
public sealed class EntityGoneException(Entity entity) : InvalidOperationException(entity.IsNull ? "there is no entity" : $"{entity} is destroyed");

/// <summary>Gives each component type a number.</summary>
static class ComponentType
{
    static readonly List<Type> Types = [];

    public static int Add(Type type)
    {
        lock (Types)
        {
            Types.Add(type);
            return Types.Count - 1;
        }
    }

    public static Type At(int index)
    {
        lock (Types)
            return Types[index];
    }
}

static class ComponentType<T> where T : struct
{
    public static readonly int Index = ComponentType.Add(typeof(T));
}

/// <summary>A component that has to clean up when it is removed or its entity is destroyed.</summary>
public interface IRemovable
{
    void OnRemoved();
}
