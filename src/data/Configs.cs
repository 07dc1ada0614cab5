// Finds the records of the design data: levels, units, weapons, items and so on. They are all in
// one file, the bundle. The game asks for a record by its id, or by a name such as "@stocks/money".
using System.Buffers.Binary;
using System.Text;
using Korvel.Asserts;
using Korvel.Logs;
using Korvel.Lz4;
using sheaf;

namespace Korvel.Config;

public enum ConfFormat : uint
{
    FMT_BIN = 0,
    FMT_LZ4 = 1,
    FMT_FILE_REF = 2,
    FMT_LZ4_REF = 3,
}

public sealed class ConfEntry(Func<uint, Type?> class_id2type)
{
    internal BaseMetaStruct? _conf;

    public ConfFormat format { get; init; }
    public uint id { get; init; }
    public uint class_id { get; init; }
    public long stream_pos { get; init; }
    public int stream_size { get; init; }

    public Type? class_type => class_id2type(class_id);
}

public sealed class Configs
{
    public const byte BIN_REGULAR = 1;
    const int HeadSize = 9;

    readonly Func<uint, IMetaStruct?> factory_;
    readonly Func<uint, Type?> class_id2type_;
    readonly Dictionary<uint, int> ids = [], strids = [];
    readonly List<ConfEntry> data = [];
    readonly MsgPackDataReader entry_msgp_reader = new(ReadOnlyMemory<byte>.Empty, MsgPackFormat.Flattened);
    ReadOnlyMemory<byte> source;

    public Configs(Func<uint, IMetaStruct?> factory, Func<uint, Type?> class_id2type)
    {
        Error.Verify(factory != null, "MetaStruct factory cannot be null!");
        Error.Verify(class_id2type != null, "class_id2type function cannot be null!");
        (factory_, class_id2type_) = (factory, class_id2type);
    }

    /// <summary>True to throw if a record cannot be read, false to log the error.</summary>
    public bool strict_loading_verification { get; set; } = true;

    /// <summary>Reads a whole stream, which can be closed afterwards.</summary>
    public void Load(Stream source_)
    {
        source_.Position = 0;
        Load(source_.ReadRest());
    }

    /// <summary>Reads the list of records in the bundle. The caller must not change the bytes afterwards.</summary>
    public void Load(ReadOnlyMemory<byte> source_)
    {
        source = source_;
        Error.Verify(source.Length >= HeadSize, "Header read error: the bundle has only {0} bytes", source.Length);
        byte format = source.Span[0];
        uint version = BinaryPrimitives.ReadUInt32LittleEndian(source.Span[1..]);
        uint tableSize = BinaryPrimitives.ReadUInt32LittleEndian(source.Span[5..]);
        Log.Info($"Configs format: {format}, version: {version}, header size:{tableSize}");
        Error.Verify(format == BIN_REGULAR, "Unknown format");

        IDataReader reader = new MsgPackDataReader(source[HeadSize..], MsgPackFormat.Flattened);
        reader.Advance("");
        reader.PushArray();
        reader.GetArraySize(out int count);
        Log.Info("Loading configs: " + count);
        int expected = Math.Min(count, reader.BytesLeft / 7);
        data.EnsureCapacity(expected);
        ids.EnsureCapacity(expected);
        strids.EnsureCapacity(expected);
        for (int i = 0; i < count; i++)
            ReadEntry(reader, HeadSize + (long)tableSize);
        Log.Info("Loading configs done");
    }

    public T Get<T>(string strid) where T : BaseMetaStruct => Find<T>(strid) ?? throw new Exception("Invalid config: " + strid);

    public T Get<T>(uint id) where T : BaseMetaStruct => Find<T>(id) ?? throw new Exception("Invalid config: " + id);

    public T? Find<T>(string strid) where T : BaseMetaStruct => FindByStrID<T>(strid);

    public T? Find<T>(uint id) where T : BaseMetaStruct => FindByID<T>(id);

    public T? FindByID<T>(uint id) where T : BaseMetaStruct => ids.TryGetValue(id, out int index) ? Read(index) as T : null;

    public T? FindByStrID<T>(string strid) where T : BaseMetaStruct =>
        strids.TryGetValue(strid.ToCrc32(), out int index) ? Read(index) as T : null;

    /// <summary>Returns the ids and types of all records.</summary>
    public Dictionary<uint, Type?> GetList()
    {
        var list = new Dictionary<uint, Type?>(data.Count);
        foreach (var entry in data)
            list.Add(entry.id, entry.class_type);
        return list;
    }

    /// <summary>Returns all records of a class and its derived classes, in the order of the bundle.</summary>
    public IEnumerable<T> All<T>() where T : BaseMetaStruct =>
        data.Where(static entry => entry.class_type is { } type && type.IsAssignableTo(typeof(T))).Select(entry => Get<T>(entry.id));

    public void Clear()
    {
        source = default;
        ids.Clear();
        strids.Clear();
        data.Clear();
    }

    void ReadEntry(IDataReader reader, long bodies)
    {
        reader.Advance("");
        reader.PushStruct();
        uint format = Next(), id = Next(), strid = Next(), classId = Next(), offset = Next();
        reader.Advance("");
        reader.GetI32(out int size);
        if (FindFault() is { } fault)
            throw new Exception(fault);
        ids.Add(id, data.Count);
        if (strid != 0)
            strids.Add(strid, data.Count);
        data.Add(new ConfEntry(class_id2type_)
        {
            format = (ConfFormat)format, id = id, class_id = classId, stream_pos = bodies + offset, stream_size = size,
        });
        reader.PopStruct();

        uint Next()
        {
            reader.Advance("");
            reader.GetU32(out uint value);
            return value;
        }

        string? FindFault()
        {
            if (format > (uint)ConfFormat.FMT_LZ4_REF)
                return $"Unknown format: {format}";
            if (id == 0)
                return "0 id";
            if (size <= 0)
                return $"0 size for {id}";
            if (bodies + offset + size > source.Length)
                return $"The record {id} ends beyond the bundle";
            if (ids.ContainsKey(id))
                return $"Duplicate id: {id}({strid}) 1";
            if (strid != 0 && strids.ContainsKey(strid))
                return $"Duplicate id: {id}({strid}) 2";        // the last digit: 1 if the id exists twice, 2 if the name does
            return null;
        }
    }

    BaseMetaStruct? Read(int index)
    {
        var entry = data[index];
        if (entry._conf != null)
            return entry._conf;
        var record = factory_(entry.class_id);
        Error.Verify(record != null);
        if (record is not BaseMetaStruct whole)
            throw new Exception($"Config({entry.id}) invalid cast");
        try
        {
            entry_msgp_reader.Reset(Body(entry));
            MetaIO.ReadAny(whole, factory_, entry_msgp_reader, MetaSyncOpts.FLATTEN);
        }
        catch (Exception failure) when (failure is MetaException or FormatException or InvalidCastException)
        {
            if (strict_loading_verification)
                throw new Exception($"Config({entry.id}) read error", failure);
            Log.Error(failure.Message);
            return null;
        }
        return entry._conf = whole;
    }

    ReadOnlyMemory<byte> Body(ConfEntry entry)
    {
        var body = source.Slice((int)entry.stream_pos, entry.stream_size);
        switch (entry.format)
        {
            case ConfFormat.FMT_BIN:
                return body;
            case ConfFormat.FMT_LZ4:
                return Lz4DecoderStream.Unpack(body);
            case ConfFormat.FMT_FILE_REF:
                return File.ReadAllBytes(Encoding.UTF8.GetString(body.Span));
            default:
                throw new Exception($"Config({entry.id}) has no body");
        }
    }
}

public static class ConfigExtensions
{
    public static uint ToCrc32(this string id) =>
        id.Length <= 256 ? Hash.CRC32(id) : throw new ArgumentException($"\"{id[..40]}...\" is too long for an id");

    /// <summary>Replaces the content of a stream, and goes to its beginning.</summary>
    public static void SetData(this MemoryStream stream, byte[] bytes, int offset, int count)
    {
        stream.Capacity = Math.Max(stream.Capacity, bytes.Length);
        stream.SetLength(0);
        stream.Write(bytes, offset, count);
        stream.Position = 0;
    }

    public static int CopyToExt(this Stream source, Stream destination) => source.CopyToEx(destination);
}

/// <summary>Three byte buffers, which Get returns in turn. Do not keep a buffer, because the third call after this one returns it again.</summary>
public static class TempBuffer
{
    [ThreadStatic] static byte[][]? _buffers;
    [ThreadStatic] static uint _next;

    public static byte[] Get() => Get(0);

    /// <summary>Returns a buffer with at least this size in bytes. It can contain old data.</summary>
    public static byte[] Get(int size)
    {
        _buffers ??= [new byte[512], new byte[512], new byte[512]];
        ref byte[] buffer = ref _buffers[_next++ % 3];
        if (buffer.Length < size)
            Array.Resize(ref buffer, size);
        return buffer;
    }
}
