namespace quill;

/// <summary>A script array, the fields of a script object, or the arguments of an event. Add copies the value. Reading does not copy it.</summary>
public sealed class ValList : ValRefcounted
{
    readonly List<Val> lst = [];

    ValList(VM vm) : base(vm) { }

    public int Count => lst.Count;

    /// <summary>The setter changes the content of the element. It does not replace the value object.</summary>
    public Val this[int index]
    {
        get => (uint)index < (uint)lst.Count ? lst[index] : throw new IndexOutOfRangeException($"Index {index} of a list of {lst.Count}");
        set => this[index].TakeContent(value);
    }

    public static ValList New(VM vm)
    {
        var pool = vm.vlsts_pool;
        if (pool.TryPop(out var list))
        {
            pool.hits++;
            if (list._refs != -1)
                throw new Exception("Expected to be released, refs " + list._refs);
        }
        else
        {
            pool.miss++;
            list = new ValList(vm);
        }
        list._refs = 1;
        return list;
    }

    public void Add(Val value) => lst.Add(value.CloneValue());

    /// <summary>Adds the value itself instead of a copy, and takes over the caller's reference.</summary>
    public void Give(Val value) => lst.Add(value);

    public void AddRange(ValList values)
    {
        int count = values.Count;
        for (int i = 0; i < count; i++)
            Add(values[i]);
    }

    public void CopyFrom(ValList other)
    {
        Clear();
        AddRange(other);
    }

    public void RemoveAt(int index)
    {
        var element = this[index];
        lst.RemoveAt(index);
        element.Release();
    }

    public void Clear()
    {
        for (int i = 0; i < lst.Count; i++)
            lst[i].Release();
        lst.Clear();
    }

    /// <summary>Searches for the same Val object, not for an equal value.</summary>
    public int IndexOf(Val value) => lst.IndexOf(value);

    /// <summary>Whether the list contains this Val object. An equal value does not count.</summary>
    public bool Contains(Val value) => IndexOf(value) >= 0;

    /// <summary>Removes this Val object. Returns false if the list does not contain it.</summary>
    public bool Remove(Val value)
    {
        int index = IndexOf(value);
        if (index < 0)
            return false;
        RemoveAt(index);
        return true;
    }

    protected internal override void Del()
    {
        Clear();
        vm.vlsts_pool.Push(this);
    }
}
