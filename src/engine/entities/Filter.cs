/*
 * Keeps lists of entities up to date while loops over them are running. A FilterQuery names
 * component types by index and compares by content, and EntityWorld turns it into a Filter.
 * Membership changes come in through Change, which applies them at once or, while a Walk is open,
 * puts them in a queue. Disposing the last open Walk applies that queue, so every Walk must be
 * disposed once; foreach does this even on break or return.
 */
namespace Korvel.Engine.Entities;

/// <summary>Describes which entities a filter lists: new FilterQuery().With&lt;A&gt;().Without&lt;B&gt;()</summary>
public readonly struct FilterQuery : IEquatable<FilterQuery>
{
    /// <summary>
    /// Both are null in a default query, which reads as two empty spans. Each is kept sorted, so
    /// With&amp;lt;A&amp;gt;().With&amp;lt;B&amp;gt;() equals
    /// With&amp;lt;B&amp;gt;().With&amp;lt;A&amp;gt;().
    /// </summary>
    readonly int[]? _include, _exclude;

    FilterQuery(int[] include, int[] exclude) => (_include, _exclude) = (include, exclude);

    internal ReadOnlySpan<int> Include => _include;

    internal ReadOnlySpan<int> Exclude => _exclude;

    internal int[] Components => [.. Include, .. Exclude];

    public FilterQuery With<T>() where T : struct => new(Add(_include, ComponentType<T>.Index), _exclude ?? []);

    public FilterQuery Without<T>() where T : struct => new(_include ?? [], Add(_exclude, ComponentType<T>.Index));

    public Filter In(EntityWorld world) => world.Filter(this);

    public bool Equals(FilterQuery other) => Include.SequenceEqual(other.Include) && Exclude.SequenceEqual(other.Exclude);

    public override bool Equals(object? other) => other is FilterQuery query && Equals(query);

    /// <summary>
    /// Uses only the lengths, so two included types and one excluded give 63 whatever the types
    /// are; Equals tells such queries apart.
    /// </summary>
    public override int GetHashCode() => Include.Length * 31 + Exclude.Length;

    internal bool Includes(int component) => Include.Contains(component);

    static int[] Add(int[]? components, int component)
    {
        // Copies before sorting, so the query that With or Without was called on keeps its own
        // array.
        int[] sorted = [.. components ?? [], component];
        Array.Sort(sorted);
        return sorted;
    }
}

/// <summary>Lists entities that match a query. Do not change their order, because fights depend on it.</summary>
public sealed class Filter
{
    readonly EntityWorld _world;
    readonly List<(Entity Entity, bool Joins)> _waiting = [];
    Entity[] _entities = new Entity[16];
    /// <summary>
    /// Position in _entities plus 1, by entity id; 0 means not listed.
    /// </summary>
    int[] _indices = new int[64];
    int _walks;

    internal Filter(EntityWorld world, FilterQuery query) => (_world, Query) = (world, query);

    public int Count { get; private set; }

    internal FilterQuery Query { get; }

    /// <summary>The first living entity. If there is none, <see cref="Entity.IsNull"/> of the result is true.</summary>
    public Entity First
    {
        get
        {
            foreach (var entity in this)
                return entity;
            return default;
        }
    }

    public Walk GetEnumerator() => new(this);

    /// <summary>Adds or removes an entity. If a loop over the filter is running, this happens when the loop has ended.</summary>
    internal void Change(Entity entity, bool joins)
    {
        if (_walks > 0)
            _waiting.Add((entity, joins));
        else if (joins)
            Join(entity);
        else
            Leave(entity);
    }

    internal void Join(Entity entity)
    {
        if (entity.Id >= _indices.Length)
            Array.Resize(ref _indices, Math.Max(entity.Id + 1, _indices.Length * 2));
        if (_indices[entity.Id] > 0)
            return;
        if (Count == _entities.Length)
            Array.Resize(ref _entities, Count * 2);
        _entities[Count++] = entity;
        _indices[entity.Id] = Count;
    }

    void Leave(Entity entity)
    {
        int index = entity.Id < _indices.Length ? _indices[entity.Id] - 1 : -1;
        if (index < 0)
            return;
        _indices[entity.Id] = 0;
        // Fills the gap with the last entity, so removing B from A, B, C, D leaves A, D, C.
        var last = _entities[--Count];
        _entities[Count] = default;
        // The removed entity was the last one; going on would mark it as listed again.
        if (index == Count)
            return;
        _entities[index] = last;
        _indices[last.Id] = index + 1;
    }

    void EndWalk()
    {
        _walks--;
        if (_walks > 0 || _waiting.Count == 0)
            return;
        // Replays the changes in the order they came, so an entity that joined and then left ends
        // up unlisted.
        foreach (var (entity, joins) in _waiting)
            if (joins)
                Join(entity);
            else
                Leave(entity);
        _waiting.Clear();
    }

    public struct Walk : IDisposable
    {
        readonly Filter _filter;
        readonly int _count;
        int _next;

        internal Walk(Filter filter)
        {
            _filter = filter;
            // Fixed at the start, so entities appended during the loop are not visited.
            _count = filter.Count;
            filter._walks++;
        }

        public Entity Current { get; private set; }

        public bool MoveNext()
        {
            while (_next < _count)
            {
                Current = _filter._entities[_next++];
                // An entity that died during the loop can still be in the array, because its
                // removal waits.
                if (_filter._world.IsAlive(Current.Id, Current.Generation))
                    return true;
            }
            return false;
        }

        public readonly void Dispose() => _filter.EndWalk();
    }
}
