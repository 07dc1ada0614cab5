// Sheaf is the format in which records are stored. Saved games contain the name of each field, so that
// fields can be added later. The design data contain only the values, which is called "flattened".
namespace sheaf;

public interface IMetaStruct
{
    uint CLASS_ID();

    int GetFieldsCount();

    int GetDirtyFieldsCount();

    void SyncFields(MetaSyncContext ctx);

    void Reset();
}

/// <summary>Base class of each "record" in records.schema.</summary>
public class BaseMetaStruct : IMetaStruct
{
    public virtual uint CLASS_ID() => 0;

    public virtual int GetFieldsCount() => 0;

    public virtual int GetDirtyFieldsCount() => GetFieldsCount();

    public virtual void Reset() { }

    public virtual void SyncFields(MetaSyncContext ctx) { }
}

[Flags]
public enum MetaSyncOpts
{
    NONE = 0,
    /// <summary>Write only the fields that are marked as changed: see <see cref="FieldsMask"/>.</summary>
    CHANGED_ONLY = 1,
    FLATTEN = 2,
}

[Flags]
public enum MetaSyncFieldOpts
{
    NONE = 0,
    SKIP_NOT_IN_MASK = 1,
    REQUIRED = 2,
}

public enum MsgPackFormat
{
    AssocKeys = 1,
    Flattened = 2,
}

/// <summary>The name of a field, or an empty text for an element of a list.</summary>
public readonly record struct Key(string s)
{
    public bool IsEmpty => string.IsNullOrEmpty(s);

    public static implicit operator Key(string s) => new(s);
}

/// <summary>Says how the current record is read or written. Either the reader or the writer is null.</summary>
public readonly record struct MetaSyncContext(IDataReader? reader, IDataWriter? writer, Func<uint, IMetaStruct?>? factory, MetaSyncOpts opts)
{
    public bool is_read => reader != null;

    public bool changed_only => (opts & MetaSyncOpts.CHANGED_ONLY) != 0;

    public bool is_flattened => (opts & MetaSyncOpts.FLATTEN) != 0;

    public bool CanReadField(MetaSyncFieldOpts field) => is_read && (field & MetaSyncFieldOpts.SKIP_NOT_IN_MASK) == 0;

    public bool CanWriteField(MetaSyncFieldOpts field) => writer != null && (field & MetaSyncFieldOpts.SKIP_NOT_IN_MASK) == 0;

    public static MetaSyncContext NewForRead(Func<uint, IMetaStruct?>? factory, IDataReader reader, MetaSyncOpts opts) => new(reader, null, factory, opts);

    public static MetaSyncContext NewForWrite(IDataWriter writer, MetaSyncOpts opts) => new(null, writer, null, opts);
}

public enum TypeIO
{
    Unknown, I8, U8, I16, U16, I32, U32, U64, I64, Float, Double, String, Raw, Bool, Nil, Array, Map,
}

public enum MetaError
{
    NONE = 0,
    DATA_OVERFLOW = 1,
    DATA_INSUFFICIENT = 2,
    CONTAINER_FULL = 3,
    NO_DATA = 4,
    TYPE_MISMATCH = 5,
    NO_KEY_VALUE = 6,
    INVALID_STATE = 7,
    GENERIC = 10,
}

public sealed class MetaException(MetaError err, string? description = null)
    : Exception(description == null ? err.ToString() : $"{err}: {description}")
{
    public MetaError err { get; } = err;
}

/// <summary>Writes one value after the other: call Advance, then a setter. For a list or a record, call Push, write its entries, then call Pop.</summary>
public interface IDataWriter
{
    void Configure(MetaSyncOpts opts);
    void Advance(Key k);
    void SetI32(int v);
    void SetU32(uint v);
    void SetI64(long v);
    void SetU64(ulong v);
    void SetFloat(float v);
    void SetBool(bool v);
    void SetDouble(double v);
    void SetString(string? v);
    void SetNil();
    void PushArray(int len);
    void PopArray();
    void PushStruct(int len);
    void PopStruct();
}

/// <summary>Reads one value after the other: call Advance, then a getter. For a list or a record, call Push, read its entries, then call Pop.</summary>
public interface IDataReader
{
    void Configure(MetaSyncOpts opts);

    /// <summary>Goes to the value with this key, or to the next element of a list. Returns false if there is none.</summary>
    bool TryAdvance(Key k, out TypeIO kind, out MetaError missing);
    void GetI32(out int v);
    void GetU32(out uint v);
    void GetU64(out ulong v);
    void GetI64(out long v);
    void GetFloat(out float v);
    void GetBool(out bool v);
    void GetDouble(out double v);
    void GetString(out string v);
    void GetNil();
    void PushArray();
    void GetArraySize(out int v);
    void PopArray();
    void PushStruct();
    void PopStruct();

    /// <summary>Number of bytes that are still to be read. A list cannot have more elements than this.</summary>
    int BytesLeft { get; }

    TypeIO Advance(Key k) => TryAdvance(k, out var kind, out var missing) ? kind : throw new MetaException(missing);
}
