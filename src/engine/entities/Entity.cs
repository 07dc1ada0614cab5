using System.Runtime.CompilerServices;

namespace Korvel.Engine.Entities;

/// <summary>
/// A handle: it stays comparable after the entity has gone, but only <see cref="IsAlive"/> and <see cref="Has{T}"/> may
/// then be asked of it. The default value is no entity.
/// </summary>
public readonly record struct Entity(int Id, ushort Generation, EntityWorld? World)
{
    public bool IsNull => World is null;

    public bool IsAlive => World is { IsDestroyed: false } world && world.IsAlive(Id, Generation);

    /// <summary>The component, added with zeros where there was none. The reference is good until it is removed.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public ref T Get<T>() where T : struct => ref Living().Pool<T>().Ensure(Id);

    /// <summary>False for an entity that is gone, or none.</summary>
    public bool Has<T>() where T : struct => IsAlive && World!.Pool<T>().Has(Id);

    /// <summary>Reads a copy of a component; false when the entity lacks it or is gone.</summary>
    public bool TryGet<T>(out T component) where T : struct
    {
        bool has = Has<T>();
        component = has ? Get<T>() : default;
        return has;
    }

    /// <summary>Where the component is wanted and not its values: as a mark, or to be filled later. One that is there stays as it is.</summary>
    public void Add<T>() where T : struct => Living().Pool<T>().Ensure(Id);

    public void Set<T>(in T component) where T : struct => Get<T>() = component;

    /// <summary>An entity that is left without any component goes, even if it never had one.</summary>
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

    /// <summary>Types in the order in which they were added; a removed one gives its place to the last.</summary>
    public IEnumerable<Type> Components => IsAlive ? World!.ComponentsOf(Id) : [];

    public override string ToString() => IsNull ? "no entity" : $"entity {Id}:{Generation}";

    EntityWorld Living() => IsAlive ? World! : throw new EntityGoneException(this);
}

/// <summary>Somebody wanted a component of an entity that is gone, or of none.</summary>
public sealed class EntityGoneException(Entity entity) : InvalidOperationException(entity.IsNull ? "there is no entity" : $"{entity} is gone");

/// <summary>Component records are numbered in the order in which the program first uses them.</summary>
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

/// <summary>A component that has something to give back when it is removed, or its entity goes.</summary>
public interface IRemovable
{
    void OnRemoved();
}
