// Stores entities. An entity is a number with components. Filters list the entities that have some components and lack others.
namespace Korvel.Engine.Entities;

public sealed class EntityWorld
{
    struct Slot
    {
        public ushort Generation;
        public bool InUse;
        public int Count;
        public int[] Components;
    }

    Slot[] _slots = new Slot[64];
    readonly Stack<int> _free = new();
    int _used;
    Pool?[] _pools = new Pool?[64];
    readonly List<Filter> _filters = [];
    List<Filter>?[] _byComponent = new List<Filter>?[64];

    public bool IsDestroyed { get; private set; }

    public int EntityCount => _used - _free.Count;

    /// <summary>Creates an entity without components. It is destroyed when its last component is removed.</summary>
    public Entity NewEntity()
    {
        if (IsDestroyed)
            throw new InvalidOperationException("The world is destroyed");
        if (!_free.TryPop(out int id))
        {
            id = _used++;
            if (id == _slots.Length)
                Array.Resize(ref _slots, id * 2);
            _slots[id].Generation = 1;
            _slots[id].Components = [];
        }
        _slots[id].InUse = true;
        return new(id, _slots[id].Generation, this);
    }

    public bool IsAlive(int id, ushort generation) =>
        (uint)id < (uint)_used && _slots[id].InUse && _slots[id].Generation == generation;

    /// <summary>Returns the current generation of an id. Ids are reused, but each new entity with the same id has another generation.</summary>
    public ushort GenerationOf(int id) =>
        (uint)id < (uint)_used ? _slots[id].Generation : throw new IndexOutOfRangeException($"There is no entity {id}");

    /// <summary>Returns the filter for a query. Equal queries share one filter.</summary>
    public Filter Filter(FilterQuery query)
    {
        foreach (var filter in _filters)
            if (filter.Query.Equals(query))
                return filter;
        var made = new Filter(this, query);
        _filters.Add(made);
        foreach (int component in query.Components)
        {
            if (component >= _byComponent.Length)
                Array.Resize(ref _byComponent, Math.Max(component + 1, _byComponent.Length * 2));
            (_byComponent[component] ??= []).Add(made);
        }
        for (int id = 0; id < _used; id++)
            if (_slots[id].InUse && Matches(id, query))
                made.Join(new(id, _slots[id].Generation, this));
        return made;
    }

    /// <summary>Destroys all entities, so that their components can clean up.</summary>
    public void Destroy()
    {
        if (IsDestroyed)
            return;
        for (int id = 0; id < _used; id++)
            while (_slots[id].InUse)
                try
                {
                    Destroy(id);
                }
                catch (Exception failure)
                {
                    // The component that threw is already removed, so the loop goes on with the others.
                    Host.Current.Report(failure, $"Entity {id}");
                }
        IsDestroyed = true;
    }

    internal Pool<T> Pool<T>() where T : struct
    {
        int index = ComponentType<T>.Index;
        if (index < _pools.Length && _pools[index] is Pool<T> pool)
            return pool;
        if (index >= _pools.Length)
            Array.Resize(ref _pools, Math.Max(index + 1, _pools.Length * 2));
        pool = new Pool<T>(this);
        _pools[index] = pool;
        return pool;
    }

    internal IEnumerable<Type> ComponentsOf(int id)
    {
        for (int i = 0; i < _slots[id].Count; i++)
            yield return ComponentType.At(_slots[id].Components[i]);
    }

    internal void Added(int id, int component)
    {
        ref var slot = ref _slots[id];
        if (slot.Count == slot.Components.Length)
            Array.Resize(ref slot.Components, Math.Max(8, slot.Count * 2));
        slot.Components[slot.Count++] = component;
        UpdateFilters(id, component, added: true);
    }

    internal void Remove(int id, int component)
    {
        ref var slot = ref _slots[id];
        int index = Array.IndexOf(slot.Components, component, 0, slot.Count);
        if (index >= 0)
        {
            slot.Components[index] = slot.Components[--slot.Count];
            UpdateFilters(id, component, added: false);
            _pools[component]!.Delete(id);
        }
        if (_slots[id] is { Count: 0, InUse: true })
            Free(id);
    }

    internal void Destroy(int id)
    {
        while (_slots[id].Count > 0)
            Remove(id, _slots[id].Components[_slots[id].Count - 1]);
        if (_slots[id].InUse)
            Free(id);
    }

    void Free(int id)
    {
        ref var slot = ref _slots[id];
        slot.InUse = false;
        slot.Generation++;
        if (slot.Generation == 0)
            slot.Generation = 1;
        _free.Push(id);
    }

    void UpdateFilters(int id, int component, bool added)
    {
        if (component >= _byComponent.Length || _byComponent[component] is not { } filters)
            return;
        var entity = new Entity(id, _slots[id].Generation, this);
        foreach (var filter in filters)
        {
            bool matches = Matches(id, filter.Query);
            bool wants = filter.Query.Includes(component);
            // An entity joins a filter when it gets a required component or loses a forbidden one.
            if (matches && wants == added)
                filter.Change(entity, joins: true);
            else if (!matches && wants != added)
                filter.Change(entity, joins: false);
        }
    }

    bool Matches(int id, FilterQuery query)
    {
        var own = _slots[id].Components.AsSpan(0, _slots[id].Count);
        foreach (int component in query.Include)
            if (!own.Contains(component))
                return false;
        foreach (int component in query.Exclude)
            if (own.Contains(component))
                return false;
        return true;
    }
}
