// Reads both layouts, also of records that had other fields when they were written. Keys normally come in the order in
// which they are asked for; when one does not, the record's keys are indexed once, and its end is noted, so that whatever
// follows is read from the right place.
using System.Text;
using Korvel;

namespace sheaf;

public sealed class MsgPackDataReader : IDataReader
{
    const int DeepestSkip = 64;

    struct ContainerInfo
    {
        public uint size, curr_idx;
        public int stream_pos, end;
        public Dictionary<string, int>? key2voffset;
    }

    ReadOnlyMemory<byte> _source;
    readonly Stack<ContainerInfo> container_stack = new();
    MessageHead _head;
    int _headAt;

    public MsgPackDataReader(ReadOnlyMemory<byte> source, MsgPackFormat format = MsgPackFormat.AssocKeys)
    {
        _source = source;
        this.format = format;
    }

    public MsgPackFormat format { get; set; }

    public int Position { get; set; }

    public int BytesLeft => _source.Length - Position;

    /// <summary>Begins anew, with other bytes.</summary>
    public void Reset(ReadOnlyMemory<byte> source)
    {
        _source = source;
        Position = 0;
        container_stack.Clear();
    }

    public void Configure(MetaSyncOpts opts) =>
        format = (opts & MetaSyncOpts.FLATTEN) != 0 ? MsgPackFormat.Flattened : MsgPackFormat.AssocKeys;

    public bool TryAdvance(Key k, out TypeIO kind, out MetaError missing)
    {
        kind = TypeIO.Unknown;
        missing = MetaError.CONTAINER_FULL;
        if (container_stack.TryPeek(out var open) && open.curr_idx >= open.size && open.key2voffset == null)
            return false;
        if (format == MsgPackFormat.AssocKeys && !k.IsEmpty && !FindKey(k.s))
        {
            missing = MetaError.NO_KEY_VALUE;
            return false;
        }
        ReadHead();
        kind = KindOf(_head, _source.Span[_headAt]);
        return true;
    }

    public void GetI32(out int v) { v = (int)Integer(); Take(); }

    public void GetU32(out uint v) { v = (uint)Integer(); Take(); }

    public void GetI64(out long v) { v = Integer(); Take(); }

    public void GetU64(out ulong v) { v = (ulong)Integer(); Take(); }

    public void GetFloat(out float v)
    {
        if (!_head.IsNumber || _head.Size == 9 && _head.Kind != MessageKind.Double)
            throw Mismatch();
        v = (float)_head.AsDouble;
        Take();
    }

    public void GetDouble(out double v)
    {
        if (!_head.IsNumber)
            throw Mismatch();
        v = _head.AsDouble;
        Take();
    }

    public void GetBool(out bool v)
    {
        if (_head.Kind != MessageKind.Boolean)
            throw Mismatch();
        v = _head.Number != 0;
        Take();
    }

    public void GetString(out string v)
    {
        if (_head.Kind != MessageKind.String)
            throw Mismatch();
        v = Encoding.UTF8.GetString(Body(_head.Length));
        Take();
    }

    public void GetNil()
    {
        if (_head.Kind != MessageKind.Nil)
            throw Mismatch();
        Take();
    }

    public void PushArray()
    {
        if (_head.Kind != MessageKind.Array)
            throw Mismatch();
        Push();
    }

    public void GetArraySize(out int v) =>
        v = _head.Kind == MessageKind.Array && _head.Length <= int.MaxValue ? (int)_head.Length : throw Mismatch();

    public void PushStruct()
    {
        if (_head.Kind != (format == MsgPackFormat.Flattened ? MessageKind.Array : MessageKind.Map))
            throw Mismatch();
        Push();
    }

    public void PopArray()
    {
        container_stack.Pop();
        Take();
    }

    public void PopStruct()
    {
        var record = container_stack.Pop();
        if (record.key2voffset != null)
            Position = record.end;
        else
            for (; record.curr_idx < record.size; record.curr_idx++)
            {
                if (format == MsgPackFormat.AssocKeys)
                    Skip(0);
                Skip(0);
            }
        Take();
    }

    void Push() => container_stack.Push(new() { size = _head.Length, stream_pos = Position });

    void Take()
    {
        if (!container_stack.TryPop(out var open))
            return;
        open.curr_idx++;
        container_stack.Push(open);
    }

    bool FindKey(string key)
    {
        if (!container_stack.TryPeek(out var record))
            return false;
        if (record.key2voffset == null)
        {
            int before = Position;
            if (Position < _source.Length)
            {
                ReadHead();
                if (_head.Kind == MessageKind.String && Matches(Body(_head.Length), key))
                    return true;
            }
            Position = before;
            container_stack.Pop();
            Index(ref record);
            container_stack.Push(record);
        }
        if (!record.key2voffset!.TryGetValue(key, out int value))
            return false;
        Position = value;
        return true;
    }

    static bool Matches(ReadOnlySpan<byte> bytes, string key)
    {
        if (bytes.Length != key.Length)
            return false;
        for (int i = 0; i < bytes.Length; i++)
            if (bytes[i] != key[i])
                return false;
        return true;
    }

    /// <summary>A repeated key keeps its last place.</summary>
    void Index(ref ContainerInfo record)
    {
        record.key2voffset = [];
        Position = record.stream_pos;
        for (uint i = 0; i < record.size; i++)
        {
            ReadHead();
            if (_head.Kind != MessageKind.String)
                throw Mismatch();
            string key = Encoding.UTF8.GetString(Body(_head.Length));
            record.key2voffset[key] = Position;
            Skip(0);
        }
        record.end = Position;
    }

    void Skip(int depth)
    {
        if (depth > DeepestSkip)
            throw new MetaException(MetaError.TYPE_MISMATCH, "nested too deep");
        ReadHead();
        var head = _head;
        if (head.Kind == MessageKind.String)
            Body(head.Length);
        else if (head.Kind is MessageKind.Array or MessageKind.Map)
            for (ulong left = head.Kind == MessageKind.Map ? 2ul * head.Length : head.Length; left > 0; left--)
                Skip(depth + 1);
    }

    void ReadHead()
    {
        if (Position >= _source.Length)
            throw new MetaException(MetaError.NO_DATA);
        _headAt = Position;
        var rest = _source.Span[Position..];
        if (!MessageHead.TryRead(rest, out _head) || _head.Kind is MessageKind.Binary or MessageKind.Extension || rest[0] == 0xD9)
            throw new FormatException($"No value can begin with byte 0x{rest[0]:x2} here");
        Position += _head.Size;
    }

    ReadOnlySpan<byte> Body(uint length)
    {
        if (length > BytesLeft)
            throw new FormatException("The data end within a text");
        var body = _source.Span.Slice(Position, (int)length);
        Position += (int)length;
        return body;
    }

    long Integer() => _head.Kind is MessageKind.Integer or MessageKind.Unsigned ? _head.Number : throw Mismatch();

    MetaException Mismatch() => new(MetaError.TYPE_MISMATCH, NameOf(_source.Span[_headAt]));

    static TypeIO KindOf(in MessageHead head, byte code) => head.Kind switch
    {
        MessageKind.Nil => TypeIO.Nil,
        MessageKind.Boolean => TypeIO.Bool,
        MessageKind.Float => TypeIO.Float,
        MessageKind.Double => TypeIO.Double,
        MessageKind.String => TypeIO.Raw,
        MessageKind.Array => TypeIO.Array,
        MessageKind.Map => TypeIO.Map,
        _ => code switch
        {
            < 0x80 or 0xCC => TypeIO.U8,
            0xCD => TypeIO.U16,
            0xCE => TypeIO.U32,
            0xCF => TypeIO.U64,
            0xD1 => TypeIO.I16,
            0xD2 => TypeIO.I32,
            0xD3 => TypeIO.I64,
            _ => TypeIO.I8,
        },
    };

    static string NameOf(byte code) => code switch
    {
        < 0x80 => "PositiveFixNum",
        < 0x90 => "FixMap",
        < 0xA0 => "FixArray",
        < 0xC0 => "FixRaw",
        0xC0 => "Nil",
        0xC2 => "False",
        0xC3 => "True",
        0xCA => "Float",
        0xCB => "Double",
        0xCC => "UInt8",
        0xCD => "UInt16",
        0xCE => "UInt32",
        0xCF => "UInt64",
        0xD0 => "Int8",
        0xD1 => "Int16",
        0xD2 => "Int32",
        0xD3 => "Int64",
        0xDA => "Raw16",
        0xDB => "Raw32",
        0xDC => "Array16",
        0xDD => "Array32",
        0xDE => "Map16",
        0xDF => "Map32",
        _ => "NegativeFixNum",
    };
}
