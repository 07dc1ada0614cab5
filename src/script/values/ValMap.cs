namespace quill;

/// <summary>A dictionary for scripts. It copies each key and each value that is added.</summary>
public sealed class ValMap : ValRefcounted
{
    /// <summary>A key of the map. Keys are equal if their contents are equal.</summary>
    readonly struct Key(Val val) : IEquatable<Key>
    {
        public readonly Val Val = val;

        public bool Equals(Key other) => Val.IsValueEqual(other.Val);

        public override bool Equals(object? other) => other is Key key && Equals(key);

        public override int GetHashCode() => Val.GetValueHashCode();
    }

    readonly Dictionary<Key, (Val Key, Val Value)> map = [];
    int _changes;

    ValMap(VM vm) : base(vm) { }

    public int Count => map.Count;

    public IEnumerable<Val> Keys => map.Keys.Select(key => key.Val);

    public Val this[Val key]
    {
        get => map.TryGetValue(new(key), out var entry) ? entry.Value : throw new KeyNotFoundException($"The map has no key {key}");
        set
        {
            if (map.TryGetValue(new(key), out var entry))
            {
                entry.Value.TakeContent(value);
                return;
            }
            var own = key.CloneValue();
            map.Add(new(own), (own, value.CloneValue()));
            _changes++;
        }
    }

    public static ValMap New(VM vm)
    {
        var pool = vm.vmaps_pool;
        if (pool.TryPop(out var map))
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
        bool found = map.TryGetValue(new(key), out var entry);
        value = entry.Value;
        return found;
    }

    public bool ContainsKey(Val key) => map.ContainsKey(new(key));

    public bool Remove(Val key)
    {
        if (!map.Remove(new(key), out var entry))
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

    protected internal override void Del()
    {
        Clear();
        vm.vmaps_pool.Push(this);
    }

    /// <summary>Goes through the entries. MoveNext throws if a key was added or removed meanwhile.</summary>
    public sealed class Enumerator(ValMap map)
    {
        readonly int _changes = map._changes;
        Dictionary<Key, (Val Key, Val Value)>.Enumerator en = map.map.GetEnumerator();

        public Val Key => en.Current.Value.Key;

        public Val Value => en.Current.Value.Value;

        public bool MoveNext() => _changes == map._changes ? en.MoveNext()
            : throw new InvalidOperationException("Collection was modified; the walk cannot go on");
    }
}
