namespace quill;

/// <summary>
/// Elements of a script array, fields of an instance of a script class, arguments of an event. It owns copies: adding
/// clones, and reading gives the list's own element.
/// </summary>
public sealed class ValList : IValRefcounted
{
    readonly List<Val> lst = [];
    readonly VM vm;
    int _refs;

    ValList(VM vm) => this.vm = vm;

    public int Count => lst.Count;

    public int refs => _refs;

    /// <summary>Writing keeps the element's identity.</summary>
    public Val this[int index]
    {
        get => (uint)index < (uint)lst.Count ? lst[index] : throw new IndexOutOfRangeException($"Index {index} of a list of {lst.Count}");
        set => this[index].TakeContent(value);
    }

    public static ValList New(VM vm)
    {
        var pool = vm.vlsts_pool;
        if (pool.stack.TryPop(out var list))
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

    /// <summary>Takes over the caller's reference instead of copying.</summary>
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

    /// <summary>The place of this very value object.</summary>
    public int IndexOf(Val value) => lst.IndexOf(value);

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
        vm.vlsts_pool.stack.Push(this);
    }
}
