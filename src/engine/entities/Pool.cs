/*
 * Maps entity ids to components held in pages of 256. Ensure returns the existing component or
 * adds one, and Delete frees its slot for the next Add. Growth replaces only the outer array and
 * keeps the pages themselves, which is why references survive it.
 */
using System.Runtime.CompilerServices;

namespace Korvel.Engine.Entities;

abstract class Pool
{
    public abstract void Delete(int entity);
}

/// <summary>Stores all components of one type. They never move in memory, so references to them stay valid.</summary>
sealed class Pool<T>(EntityWorld world) : Pool where T : struct
{
    const int PageBits = 8, PageMask = (1 << PageBits) - 1;

    static readonly bool GivesBack = typeof(IRemovable).IsAssignableFrom(typeof(T));

    /// <summary>For each entity, the index of its component plus 1, or 0 if it has none.</summary>
    int[] _slots = new int[64];
    T[][] _pages = [];
    readonly Stack<int> _free = new();
    int _used;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Has(int entity) => (uint)entity < (uint)_slots.Length && _slots[entity] > 0;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public ref T Ensure(int entity)
    {
        var slots = _slots;
        if ((uint)entity < (uint)slots.Length && slots[entity] is > 0 and var slot)
            return ref _pages[(slot - 1) >> PageBits][(slot - 1) & PageMask];
        return ref Add(entity);
    }

    public override void Delete(int entity)
    {
        // The entity must have a component here, since an entry of 0 would give slot -1.
        int slot = _slots[entity] - 1;
        _slots[entity] = 0;
        ref var component = ref _pages[slot >> PageBits][slot & PageMask];
        // OnRemoved gets this copy after the slot is cleared and free, so a callback can already
        // add the component again.
        var former = component;
        component = default;
        _free.Push(slot);
        if (GivesBack)
            ((IRemovable)former).OnRemoved();
    }

    ref T Add(int entity)
    {
        if (entity >= _slots.Length)
            Array.Resize(ref _slots, Math.Max(entity + 1, _slots.Length * 2));
        if (!_free.TryPop(out int slot))
        {
            slot = _used++;
            // Slot 256 is the first to need a second page: 256 >> 8 is 1.
            if (slot >> PageBits >= _pages.Length)
                _pages = [.. _pages, new T[PageMask + 1]];
        }
        _slots[entity] = slot + 1;
        // Runs after the slot is set, so Has is already true when the world hears of the
        // component.
        world.Added(entity, ComponentType<T>.Index);
        return ref _pages[slot >> PageBits][slot & PageMask];
    }
}
