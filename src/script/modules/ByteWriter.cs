using System.Buffers.Binary;
using System.Text;

namespace quill;

/// <summary>Collects the bytes of a compiled module.</summary>
public sealed class ByteWriter
{
    byte[] _bytes = new byte[256];

    public int Length { get; private set; }

    public ReadOnlySpan<byte> Written => _bytes.AsSpan(0, Length);

    public void Byte(byte value) => Room(1)[0] = value;

    public void Add(ReadOnlySpan<byte> bytes) => bytes.CopyTo(Room(bytes.Length));

    /// <summary>Writes a number, the lowest byte first.</summary>
    public void Number(long value, int bytes)
    {
        var room = Room(bytes);
        for (int i = 0; i < bytes; i++)
            room[i] = (byte)(value >> i * 8);
    }

    public void Double(double value) => BinaryPrimitives.WriteDoubleLittleEndian(Room(8), value);

    /// <summary>Writes a text in the form that BinaryReader.ReadString expects.</summary>
    public void LongText(string text)
    {
        byte[] bytes = Encoding.UTF8.GetBytes(text);
        uint length = (uint)bytes.Length;
        for (; length > 127; length >>= 7)
            Byte((byte)(length | 0x80));
        Byte((byte)length);
        Add(bytes);
    }

    public void Signed(int value)
    {
        if (value is >= -32 and < 128)
            Byte((byte)value);
        else
        {
            Byte(0xD2);
            BinaryPrimitives.WriteInt32BigEndian(Room(4), value);
        }
    }

    public void Text(ReadOnlySpan<byte> text)
    {
        Head(text.Length, 32, 0xA0, 0xDA);
        Add(text);
    }

    public void Array(int count) => Head(count, 16, 0x90, 0xDC);

    /// <summary>Overwrites a number at an earlier position.</summary>
    public void Patch(int at, long value, int bytes)
    {
        for (int i = 0; i < bytes; i++)
            _bytes[at + i] = (byte)(value >> i * 8);
    }

    void Head(int count, int small, byte smallHead, byte head)
    {
        if (count < small)
            Byte((byte)(smallHead + count));
        else if (count <= ushort.MaxValue)
        {
            Byte(head);
            BinaryPrimitives.WriteUInt16BigEndian(Room(2), (ushort)count);
        }
        else
        {
            Byte((byte)(head + 1));
            BinaryPrimitives.WriteInt32BigEndian(Room(4), count);
        }
    }

    Span<byte> Room(int size)
    {
        if (_bytes.Length - Length < size)
            System.Array.Resize(ref _bytes, Math.Max(_bytes.Length * 2, Length + size));
        Length += size;
        return _bytes.AsSpan(Length - size, size);
    }
}
