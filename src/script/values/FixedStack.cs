// A stack of fixed size, for operands, variables and calls. If it overflows, Push throws an IndexOutOfRangeException.
using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;

namespace quill;

public class FixedStack<T>(int capacity)
{
    internal readonly T[] storage = new T[capacity];
    internal int head;

    public int Count => head;

    /// <summary>Does not check whether the index is above the top of the stack.</summary>
    public ref T this[int index]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get => ref storage[index];
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public T Push(T item)
    {
        // The slot often refers to this object already. Comparing references is faster than writing them.
        if (typeof(T).IsValueType || !ReferenceEquals(storage[head], item))
            storage[head] = item;
        head++;
        return item;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public T Pop()
    {
        var item = storage[head - 1];
        head--;
        return item;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public ref T Peek() => ref storage[head - 1];

    public void RemoveAt(int index)
    {
        head--;
        if (index != head)
            Array.Copy(storage, index + 1, storage, index, storage.Length - index - 1);
    }

    public void Dec() => head--;

    public void Resize(int position) => head = position;

    public void Clear()
    {
        Array.Clear(storage);
        head = 0;
    }
}

public sealed class ValStack(int capacity) : FixedStack<Val>(capacity);

/// <summary>Keeps released objects of one class for reuse. It never shrinks.</summary>
public sealed class Pool<T> where T : class
{
    // An array of structs is faster here: at each write to an array of objects, .NET checks the type.
    struct Slot
    {
        public T Item;
    }

    Slot[] _slots = new Slot[64];
    int _free;

    public int hits { get; internal set; }

    /// <summary>Number of objects that were created because the pool was empty.</summary>
    public int miss { get; internal set; }

    public int Free => _free;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal void Push(T item)
    {
        var slots = _slots;
        int at = _free;
        if ((uint)at >= (uint)slots.Length)
            slots = Grow();
        // The slot often refers to this object already. Comparing references is faster than writing them.
        if (!ReferenceEquals(slots[at].Item, item))
            slots[at].Item = item;
        _free = at + 1;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal bool TryPop([MaybeNullWhen(false)] out T item)
    {
        var slots = _slots;
        int at = _free - 1;
        if ((uint)at >= (uint)slots.Length)
        {
            item = null;
            return false;
        }
        _free = at;
        item = slots[at].Item;
        return true;
    }

    Slot[] Grow()
    {
        Array.Resize(ref _slots, _slots.Length * 2);
        return _slots;
    }
}
