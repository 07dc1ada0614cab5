namespace quill;

/// <summary>A script map. Keys are found by content; keys and values are the map's own copies.</summary>
public sealed class ValMap : IValRefcounted
{
    public sealed class Comparer : IEqualityComparer<Val>
    {
        public bool Equals(Val? a, Val? b) => a is null || b is null ? a is null && b is null : a.IsValueEqual(b);

        public int GetHashCode(Val v) => v.GetValueHashCode();
    }

    static readonly Comparer ByContent = new();

    readonly Dictionary<Val, (Val Key, Val Value)> map = new(ByContent);
    readonly VM vm;
    int _refs, _changes;

    ValMap(VM vm) => this.vm = vm;

    public int Count => map.Count;

    public int refs => _refs;

    public IEnumerable<Val> Keys => map.Keys;

    public Val this[Val key]
    {
        get => map.TryGetValue(key, out var entry) ? entry.Value : throw new KeyNotFoundException($"The map has no key {key}");
        set
        {
            if (map.TryGetValue(key, out var entry))
            {
                entry.Value.TakeContent(value);
                return;
            }
            var own = key.CloneValue();
            map.Add(own, (own, value.CloneValue()));
            _changes++;
        }
    }

    public static ValMap New(VM vm)
    {
        var pool = vm.vmaps_pool;
        if (pool.stack.TryPop(out var map))
        {
            pool.hits++;
            if (map._refs != -1)
                throw new Exception("Expected to be released, refs " + map._refs);
        }
        else
        {
            pool.miss++;
            map = new ValMap(vm);
        }
        map._refs = 1;
        return map;
    }

    public bool TryGetValue(Val key, out Val? value)
    {
        bool found = map.TryGetValue(key, out var entry);
        value = entry.Value;
        return found;
    }

    public bool ContainsKey(Val key) => map.ContainsKey(key);

    public bool Remove(Val key)
    {
        if (!map.Remove(key, out var entry))
            return false;
        _changes++;
        entry.Key.Release();
        entry.Value.Release();
        return true;
    }

    public void Clear()
    {
        foreach (var (_, entry) in map)
        {
            entry.Key.Release();
            entry.Value.Release();
        }
        map.Clear();
        _changes++;
    }

    public void Retain()
    {
        if (_refs < 0)
            throw new Exception("Invalid state(-1)");
        _refs++;
    }

    public void Release()
    {
        if (_refs <= 0)
            throw new Exception(_refs == 0 ? "Double free(0)" : "Invalid state(-1)");
        if (--_refs > 0)
            return;
        _refs = -1;
        Clear();
        vm.vmaps_pool.stack.Push(this);
    }

    /// <summary>A cursor. It fails once keys have come or gone since it was made, removed ones included.</summary>
    public sealed class Enumerator(ValMap map)
    {
        readonly int _changes = map._changes;
        Dictionary<Val, (Val Key, Val Value)>.Enumerator en = map.map.GetEnumerator();

        public Val Key => en.Current.Value.Key;

        public Val Value => en.Current.Value.Value;

        public bool MoveNext() => _changes == map._changes ? en.MoveNext()
            : throw new InvalidOperationException("Collection was modified; the walk cannot go on");
    }
}
