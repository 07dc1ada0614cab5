// Reads records that are stored as MessagePack. Another version of the game may have written them with other fields.
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Korvel;

namespace sheaf;

public sealed class MsgPackDataReader : IDataReader
{
    /// <summary>Limit for the depth of nested records and lists. Without it, damaged data could cause a stack overflow.</summary>
    const int Deepest = 64;

    struct ContainerInfo
    {
        public uint size, curr_idx;
        public int stream_pos, end;
        public Dictionary<string, int>? key2voffset;
    }

    // The data begin at _begin in this array and end before _end. The next byte to read is at _at.
    byte[] _bytes = [];
    int _begin, _end, _at;

    ContainerInfo[] container_stack = new ContainerInfo[8];
    int _depth;
    MessageHead _head;
    int _headAt;

    public MsgPackDataReader(ReadOnlyMemory<byte> source, MsgPackFormat format = MsgPackFormat.AssocKeys)
    {
        this.format = format;
        Reset(source);
    }

    /// <summary>Reads the rest of a stream, which can be closed afterwards.</summary>
    public MsgPackDataReader(Stream stream, MsgPackFormat format = MsgPackFormat.AssocKeys) : this(stream.ReadRest(), format) { }

    public MsgPackFormat format { get; set; }

    public int Position
    {
        get => _at - _begin;
        set => _at = _begin + value;
    }

    public int BytesLeft => _end - _at;

    /// <summary>True if a record contained fields that the program did not read.</summary>
    public bool HasSkipped { get; private set; }

    public void Reset(ReadOnlyMemory<byte> source)
    {
        var array = MemoryMarshal.TryGetArray(source, out var segment) && segment.Array != null ? segment : source.ToArray();
        _bytes = array.Array!;
        _begin = _at = array.Offset;
        _end = _begin + array.Count;
        container_stack.AsSpan(0, _depth).Clear();
        _depth = 0;
        HasSkipped = false;
    }

    public void Configure(MetaSyncOpts opts) =>
        format = (opts & MetaSyncOpts.FLATTEN) != 0 ? MsgPackFormat.Flattened : MsgPackFormat.AssocKeys;

    public bool TryAdvance(Key k, out TypeIO kind, out MetaError missing)
    {
        kind = TypeIO.Unknown;
        missing = MetaError.CONTAINER_FULL;
        if (_depth > 0)
        {
            ref var open = ref container_stack[_depth - 1];
            if (open.curr_idx >= open.size && open.key2voffset == null)
                return false;
        }
        if (format == MsgPackFormat.AssocKeys && !k.IsEmpty && !FindKey(k.s))
        {
            missing = MetaError.NO_KEY_VALUE;
            return false;
        }
        ReadHead();
        kind = Kinds[_bytes[_headAt]];
        return true;
    }

    public void GetI32(out int v) { v = (int)Integer(); Take(); }

    public void GetU32(out uint v) { v = (uint)Integer(); Take(); }

    public void GetI64(out long v) { v = Integer(); Take(); }

    public void GetU64(out ulong v) { v = (ulong)Integer(); Take(); }

    public void GetFloat(out float v)
    {
        bool isLongInteger = _head.Size == 9 && _head.Kind != MessageKind.Double;
        if (!_head.IsNumber || isLongInteger)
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
        v = _head.Length == 0 ? "" : Encoding.UTF8.GetString(Body(_head.Length));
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
        var kind = format switch
        {
            MsgPackFormat.AssocKeys => MessageKind.Map,
            MsgPackFormat.Flattened => MessageKind.Array,
            _ => throw new MetaException(MetaError.INVALID_STATE),
        };
        if (_head.Kind != kind)
            throw Mismatch();
        Push();
    }

    public void PopArray()
    {
        Close();
        Take();
    }

    public void PopStruct()
    {
        var record = Close();
        HasSkipped |= record.curr_idx < record.size;
        if (record.key2voffset != null)
            _at = record.end;
        else
            for (; record.curr_idx < record.size; record.curr_idx++)
            {
                if (format == MsgPackFormat.AssocKeys)
                    Skip(0);
                Skip(0);
            }
        Take();
    }

    void Push()
    {
        if (_depth == Deepest)
            throw new MetaException(MetaError.TYPE_MISMATCH, "nested too deeply");
        if (_depth == container_stack.Length)
            Array.Resize(ref container_stack, _depth * 2);
        container_stack[_depth++] = new() { size = _head.Length, stream_pos = _at };
    }

    ContainerInfo Close() => _depth > 0 ? container_stack[--_depth] : throw new MetaException(MetaError.INVALID_STATE);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void Take()
    {
        if (_depth > 0)
            container_stack[_depth - 1].curr_idx++;
    }

    bool FindKey(string key)
    {
        if (_depth == 0)
            return false;
        ref var record = ref container_stack[_depth - 1];
        if (record.key2voffset == null)
        {
            int before = _at;
            if (_at < _end)
            {
                ReadHead();
                if (_head.Kind == MessageKind.String && Ascii.Equals(Body(_head.Length), key))
                    return true;
            }
            _at = before;
            Index(ref record);
        }
        if (!record.key2voffset!.TryGetValue(key, out int value))
            return false;
        _at = value;
        return true;
    }

    /// <summary>Notes where the value of each key begins, for records whose keys are in another order than expected.</summary>
    void Index(ref ContainerInfo record)
    {
        record.key2voffset = [];
        _at = record.stream_pos;
        for (uint i = 0; i < record.size; i++)
        {
            ReadHead();
            if (_head.Kind != MessageKind.String)
                throw Mismatch();
            string key = Encoding.UTF8.GetString(Body(_head.Length));
            record.key2voffset[key] = _at;
            Skip(0);
        }
        record.end = _at;
    }

    void Skip(int depth)
    {
        if (depth > Deepest)
            throw new MetaException(MetaError.TYPE_MISMATCH, "nested too deeply");
        ReadHead();
        var head = _head;
        if (head.Kind == MessageKind.String)
            Body(head.Length);
        else if (head.Kind is MessageKind.Array or MessageKind.Map)
            for (ulong left = head.Kind == MessageKind.Map ? 2ul * head.Length : head.Length; left > 0; left--)
                Skip(depth + 1);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void ReadHead()
    {
        if (_at >= _end)
            throw new MetaException(MetaError.NO_DATA);
        _headAt = _at;
        byte code = _bytes[_at];
        if (code < 0x80)
        {
            _head = new(MessageKind.Integer, 1, 0, code);
            _at++;
        }
        else if ((code & 0xE0) == 0xA0)
        {
            _head = new(MessageKind.String, 1, (uint)code & 0x1F, 0);
            _at++;
        }
        else
            ReadOtherHead();
    }

    void ReadOtherHead()
    {
        var rest = _bytes.AsSpan(_at, _end - _at);
        if (!MessageHead.TryRead(rest, out _head) || _head.Kind is MessageKind.Binary or MessageKind.Extension || rest[0] == 0xD9)
            throw new FormatException($"No value can begin with byte 0x{rest[0]:x2} here");
        _at += _head.Size;
    }

    ReadOnlySpan<byte> Body(uint length)
    {
        if (length > BytesLeft)
            throw new FormatException("The data end in the middle of a text");
        var body = _bytes.AsSpan(_at, (int)length);
        _at += (int)length;
        return body;
    }

    long Integer() => _head.Kind is MessageKind.Integer or MessageKind.Unsigned ? _head.Number : throw Mismatch();

    MetaException Mismatch() => new(MetaError.TYPE_MISMATCH, MessageHead.NameOf(_bytes[_headAt]));

    static readonly TypeIO[] Kinds = [.. Enumerable.Range(0, 256).Select(code => KindOf((byte)code))];

    static TypeIO KindOf(byte code) => code switch
    {
        < 0x80 or 0xCC => TypeIO.U8,
        < 0x90 or 0xDE or 0xDF => TypeIO.Map,
        < 0xA0 or 0xDC or 0xDD => TypeIO.Array,
        < 0xC0 or 0xDA or 0xDB => TypeIO.Raw,
        0xC0 => TypeIO.Nil,
        0xC2 or 0xC3 => TypeIO.Bool,
        0xCA => TypeIO.Float,
        0xCB => TypeIO.Double,
        0xCD => TypeIO.U16,
        0xCE => TypeIO.U32,
        0xCF => TypeIO.U64,
        0xD0 or >= 0xE0 => TypeIO.I8,
        0xD1 => TypeIO.I16,
        0xD2 => TypeIO.I32,
        0xD3 => TypeIO.I64,
        _ => TypeIO.Unknown,
    };
}
