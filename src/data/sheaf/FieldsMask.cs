// Marks the fields of a record that have changed, so that only those need to be written. The game does not use this yet.
using System.Runtime.CompilerServices;

namespace sheaf;

[InlineArray(4)]
public struct MaskItemsStorage4<T>
{
    T _first;
}

/// <summary>A list of up to four items that allocates no memory.</summary>
public struct MaskItems<T>
{
    public const int CAPACITY = 4;

    MaskItemsStorage4<T> _storage;

    public int Count { get; set; }

    public T this[int index]
    {
        readonly get => index is >= 0 and < CAPACITY ? _storage[index] : throw new Exception("Too large idx:" + index);
        set
        {
            if (index is < 0 or >= CAPACITY)
                throw new Exception("Too large idx:" + index);
            _storage[index] = value;
        }
    }

    public void Add(T val)
    {
        if (Count == CAPACITY)
            throw new Exception("Too many items");
        this[Count++] = val;
    }

    public void Clear() => this = default;
}

public struct FieldsMask
{
    public const int MASK_ITEM_BIT_SIZE = 64;

    public int FIELDS_AMOUNT;
    public MaskItems<ulong> items;

    public FieldsMask(int fields_amount)
    {
        FIELDS_AMOUNT = fields_amount;
        for (int i = ResolveItemsLength(fields_amount); i > 0; i--)
            items.Add(0);
    }

    public static int ResolveItemsLength(int fields_amount) => Math.Max(1, (fields_amount + MASK_ITEM_BIT_SIZE - 1) / MASK_ITEM_BIT_SIZE);

    public static FieldsMask MakeClean(int fields_amount) => new(fields_amount);

    public void SetAll(bool state)
    {
        for (int i = 0; i < items.Count; i++)
            items[i] = state ? ulong.MaxValue : 0;
    }

    public readonly bool IsDirty(int index) => (items[GetItemIdx(index)] >> GetMaskIdx(index) & 1) != 0;

    /// <summary>Returns which of the items contains the bit of a field.</summary>
    public static int GetItemIdx(int index) => index / MASK_ITEM_BIT_SIZE;

    /// <summary>Returns which bit of that item belongs to the field.</summary>
    public static int GetMaskIdx(int index) => index % MASK_ITEM_BIT_SIZE;

    public readonly int GetDirtyFieldsCount()
    {
        int count = 0;
        for (int i = 0; i < FIELDS_AMOUNT; i++)
            count += IsDirty(i) ? 1 : 0;
        return count;
    }
}

/// <summary>Skips the fields of a record that have not changed. Call GetNextOpts for each field, in the order of the fields.</summary>
public struct BitfieldsContext(MetaSyncContext ctx, FieldsMask fields_mask)
{
    int curr_field_idx = -1;

    public void SyncMaskHeader()
    {
        if (!ctx.changed_only || !ctx.is_flattened)
            return;
        if (ctx.writer is { } writer)
        {
            writer.Advance("");
            writer.PushArray(fields_mask.items.Count);
            for (int i = 0; i < fields_mask.items.Count; i++)
            {
                writer.Advance("");
                writer.SetU64(fields_mask.items[i]);
            }
            writer.PopArray();
            return;
        }
        var reader = ctx.reader!;
        fields_mask.items.Clear();
        reader.Advance("");
        reader.PushArray();
        reader.GetArraySize(out int words);
        for (int i = 0; i < words; i++)
        {
            reader.Advance("");
            reader.GetU64(out ulong word);
            fields_mask.items.Add(word);
        }
        reader.PopArray();
    }

    public MetaSyncFieldOpts GetNextOpts()
    {
        Advance();
        return GetCurrentOpts();
    }

    public readonly MetaSyncFieldOpts GetCurrentOpts()
    {
        bool isField = curr_field_idx >= 0 && curr_field_idx < fields_mask.FIELDS_AMOUNT;
        return ctx.changed_only && isField && !fields_mask.IsDirty(curr_field_idx) ? MetaSyncFieldOpts.SKIP_NOT_IN_MASK : MetaSyncFieldOpts.NONE;
    }

    /// <summary>Skips a field whose options are not needed.</summary>
    public void Advance() => curr_field_idx++;
}
