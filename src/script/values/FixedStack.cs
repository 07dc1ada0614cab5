// The stack behind every operand stack, local area and list of frames: allocated once, never grown. Owners size it so that
// compiled code cannot reach its limits; if something does, the array's own bounds stop it.
using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;

namespace quill;

public class FixedStack<T>(int capacity)
{
    internal readonly T[] storage = new T[capacity];
    internal int head;

    public int Count => head;

    /// <summary>Any slot, also above the top: locals are addressed like this.</summary>
    public ref T this[int index]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get => ref storage[index];
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public T Push(T item)
    {
        // Pooled objects mostly come back to the slot they had, and looking is cheaper than writing a reference.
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

/// <summary>
/// Free objects of one kind; the last returned is reused first. It never shrinks. Its slots are structs, which spares the check
/// of an object's type at each write.
/// </summary>
public sealed class Pool<T> where T : class
{
    struct Slot
    {
        public T Item;
    }

    Slot[] _slots = new Slot[64];
    int _free;

    public int hits { get; internal set; }

    /// <summary>New objects made because none was free; so this many exist.</summary>
    public int miss { get; internal set; }

    public int Free => _free;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal void Push(T item)
    {
        var slots = _slots;
        int at = _free;
        if ((uint)at >= (uint)slots.Length)
            slots = Grow();
        // What comes back last went out last, so it mostly stands there still; and looking is cheaper than writing a reference.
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
