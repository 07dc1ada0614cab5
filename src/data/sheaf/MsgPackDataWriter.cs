// Writes records as MessagePack. Do not change how numbers and texts are encoded here: MsgPackDataReader cannot read every encoding.
using System.Buffers.Binary;
using System.Text;

namespace sheaf;

public sealed class MsgPackDataWriter : IDataWriter
{
    readonly Stack<int> space = new();
    byte[] _bytes = new byte[256];

    public MsgPackDataWriter(MsgPackFormat format = MsgPackFormat.AssocKeys)
    {
        this.format = format;
        Reset();
    }

    public MsgPackDataWriter(Stream stream, MsgPackFormat format = MsgPackFormat.AssocKeys) : this(format) => this.stream = stream;

    public MsgPackFormat format { get; set; }

    /// <summary>Receives each value as soon as it is written. If it is null, <see cref="Written"/> collects the values.</summary>
    public Stream? stream { get; set; }

    public int Length { get; private set; }

    public ReadOnlySpan<byte> Written => _bytes.AsSpan(0, Length);

    /// <summary>Discards what was written. Call this before writing another record, because the writer can hold only one.</summary>
    public void Reset()
    {
        Length = 0;
        space.Clear();
        space.Push(1);
    }

    public void Configure(MetaSyncOpts opts) =>
        format = (opts & MetaSyncOpts.FLATTEN) != 0 ? MsgPackFormat.Flattened : MsgPackFormat.AssocKeys;

    public void Advance(Key k)
    {
        if (format == MsgPackFormat.AssocKeys && !k.IsEmpty)
            PutString(k.s);
    }

    public void SetI32(int v) { PutSigned(v); Count(); }

    public void SetI64(long v) { PutSigned(v); Count(); }

    public void SetU32(uint v) { PutUnsigned(v); Count(); }

    public void SetU64(ulong v) { PutUnsigned(v); Count(); }

    public void SetFloat(float v) { Put(0xCA, 4, BitConverter.SingleToUInt32Bits(v)); Count(); }

    public void SetDouble(double v) { Put(0xCB, 8, BitConverter.DoubleToUInt64Bits(v)); Count(); }

    public void SetBool(bool v) { Put(v ? (byte)0xC3 : (byte)0xC2, 0, 0); Count(); }

    public void SetNil() { Put(0xC0, 0, 0); Count(); }

    public void SetString(string? v) { PutString(v ?? ""); Count(); }

    public void PushArray(int len)
    {
        Count();
        space.Push(len);
        PutHead(len, 0x90, 0xDC);
    }

    public void PushStruct(int len)
    {
        Count();
        space.Push(len);
        switch (format)
        {
            case MsgPackFormat.Flattened: PutHead(len, 0x90, 0xDC); break;
            case MsgPackFormat.AssocKeys: PutHead(len, 0x80, 0xDE); break;
            default: throw new MetaException(MetaError.INVALID_STATE);
        }
    }

    public void PopArray() => Pop();

    public void PopStruct() => Pop();

    void Pop()
    {
        if (space.Count < 2)
            throw new MetaException(MetaError.INVALID_STATE);
        int left = space.Pop();
        if (left != 0)
            throw new MetaException(MetaError.DATA_INSUFFICIENT, "Left: " + left);
    }

    void Count()
    {
        if (!space.TryPop(out int left))
            throw new MetaException(MetaError.INVALID_STATE);
        if (left == 0)
        {
            space.Push(0);
            throw new MetaException(MetaError.DATA_OVERFLOW);
        }
        space.Push(left - 1);
    }

    void PutUnsigned(ulong v)
    {
        if (v < 0x80) Put((byte)v, 0, 0);
        else if (v <= byte.MaxValue) Put(0xCC, 1, v);
        else if (v <= ushort.MaxValue) Put(0xCD, 2, v);
        else if (v <= uint.MaxValue) Put(0xCE, 4, v);
        else Put(0xCF, 8, v);
    }

    void PutSigned(long v)
    {
        if (v is >= -32 and < 128) Put((byte)v, 0, 0);
        else if (v is >= sbyte.MinValue and < 0) Put(0xD0, 1, (ulong)v);
        else if (v is >= short.MinValue and <= short.MaxValue) Put(0xD1, 2, (ulong)v);
        else if (v is >= int.MinValue and <= int.MaxValue) Put(0xD2, 4, (ulong)v);
        else Put(0xD3, 8, (ulong)v);
    }

    void PutString(string text)
    {
        int size = Encoding.UTF8.GetByteCount(text);
        if (size < 32) Put((byte)(0xA0 + size), 0, 0);
        else if (size <= ushort.MaxValue) Put(0xDA, 2, (ulong)size);
        else Put(0xDB, 4, (ulong)size);
        Length += Encoding.UTF8.GetBytes(text, Room(size));
        PassOn();
    }

    void PutHead(int length, byte small, byte large)
    {
        if (length < 16) Put((byte)(small + length), 0, 0);
        else if (length <= ushort.MaxValue) Put(large, 2, (ulong)length);
        else Put((byte)(large + 1), 4, (ulong)length);
    }

    void Put(byte head, int size, ulong bits)
    {
        var room = Room(9);
        room[0] = head;
        if (size > 0)
            BinaryPrimitives.WriteUInt64BigEndian(room[1..], bits << 64 - size * 8);
        Length += 1 + size;
        PassOn();
    }

    void PassOn()
    {
        if (stream == null)
            return;
        stream.Write(Written);
        Length = 0;
    }

    Span<byte> Room(int size)
    {
        if (_bytes.Length - Length < size)
            Array.Resize(ref _bytes, Math.Max(_bytes.Length * 2, Length + size));
        return _bytes.AsSpan(Length);
    }
}
