// HList is a list that allocates no memory for up to 16 items. It is a struct. Do not change a copy of it:
// if the copy has more than 16 items, the original changes, too.
using System.Collections;
using System.Globalization;
using System.Runtime.CompilerServices;
using Korvel.Asserts;

namespace Korvel;

public struct Array16<T>
{
    Slots _slots;

    public T this[int index]
    {
        readonly get { Check(index); return _slots[index]; }
        set { Check(index); _slots[index] = value; }
    }

    [InlineArray(HList<T>.CAPACITY)]
    struct Slots
    {
        T _first;
    }

    static void Check(int index)
    {
        if ((uint)index >= HList<T>.CAPACITY)
            Error.Verify(false, "Too large idx {0}", index);
    }
}

public struct HList<T> : IList<T>, IReadOnlyList<T>
{
    public const int CAPACITY = 16;

    Array16<T> storage;
    List<T>? fallback;

    public HList(List<T> items)
    {
        storage = default;
        AddRange(items);
    }

    public int Count { get; private set; }

    public readonly bool IsReadOnly => false;

    public T this[int position]
    {
        readonly get => fallback is null ? storage[position] : fallback[position];
        set
        {
            if (fallback is null)
                storage[position] = value;
            else
                fallback[position] = value;
        }
    }

    public void Add(T val)
    {
        if (fallback is null && Count == CAPACITY)
        {
            fallback = new List<T>(CAPACITY * 2);
            for (int i = 0; i < CAPACITY; i++)
                fallback.Add(storage[i]);
        }
        if (fallback is null)
            storage[Count] = val;
        else
            fallback.Add(val);
        Count++;
    }

    public void AddRange(IReadOnlyList<T> items)
    {
        int count = items.Count;
        for (int i = 0; i < count; i++)
            Add(items[i]);
    }

    public void Clear()
    {
        if (fallback is not null)
            fallback.Clear();
        else
            for (int i = 0; i < Count; i++)
                storage[i] = default!;
        Count = 0;
    }

    public void RemoveAt(int index)
    {
        if (fallback is not null)
        {
            fallback.RemoveAt(index);
        }
        else
        {
            if ((uint)index >= (uint)Count)
                throw new ArgumentOutOfRangeException(nameof(index));
            for (int i = index; i < Count - 1; i++)
                storage[i] = storage[i + 1];
        }
        Count--;
    }

    public readonly int IndexOf(T o)
    {
        if (fallback is not null)
            return fallback.IndexOf(o);
        for (int i = 0; i < Count; i++)
            if (EqualityComparer<T>.Default.Equals(storage[i], o))
                return i;
        return -1;
    }

    public readonly bool Contains(T o) => IndexOf(o) >= 0;

    public bool Remove(T o)
    {
        int index = IndexOf(o);
        if (index < 0)
            return false;
        RemoveAt(index);
        return true;
    }

    /// <summary>Copies the items from <paramref name="startIndex"/> on. Unlike in .NET's lists, the index belongs to this list, not to the array.</summary>
    public readonly void CopyTo(T[] array, int startIndex)
    {
        int wanted = Count - startIndex;
        if (array.Length < wanted)
            throw new ArgumentException(string.Format(CultureInfo.InvariantCulture,
                "Array size {0} less target size {1}", array.Length, wanted));
        for (int i = 0; i < wanted; i++)
            array[i] = this[startIndex + i];
    }

    /// <summary>Does nothing: items can only be added at the end.</summary>
    public readonly void Insert(int pos, T o) { }

    /// <summary>A "foreach" copies the whole struct. A loop over the indices does not.</summary>
    public readonly IEnumerator<T> GetEnumerator() => new Enumerator(this);

    readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    struct Enumerator(HList<T> target) : IEnumerator<T>
    {
        int index = -1;

        public readonly T Current => target[index];

        readonly object? IEnumerator.Current => Current;

        public bool MoveNext() => ++index < target.Count;

        public void Reset() => index = -1;

        public readonly void Dispose() { }
    }
}
