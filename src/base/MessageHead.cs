// Reads the first bytes of a MessagePack value, which say its type and its length.
using System.Buffers.Binary;

namespace Korvel;

public enum MessageKind : byte
{
    Nil,
    Boolean,
    /// <summary>An integer that fits into a long.</summary>
    Integer,
    /// <summary>An integer that is too large for a long, but not for a ulong.</summary>
    Unsigned,
    Float,
    Double,
    /// <summary>UTF-8 text. <see cref="MessageHead.Length"/> is its number of bytes.</summary>
    String,
    Binary,
    /// <summary><see cref="MessageHead.Length"/> is the number of values that follow.</summary>
    Array,
    /// <summary><see cref="MessageHead.Length"/> is the number of pairs that follow, each a key and a value.</summary>
    Map,
    /// <summary>Bytes of a type that MessagePack does not define. <see cref="MessageHead.Number"/> identifies this type.</summary>
    Extension,
}

/// <param name="Size">Length of the head in bytes. Numbers, booleans and nil have only a head.</param>
/// <param name="Length">The number of bytes, elements or pairs that follow; see <see cref="MessageKind"/>.</param>
/// <param name="Number">The value of an integer, the bits of a floating-point number, 1 for true, or the type of an extension.</param>
public readonly record struct MessageHead(MessageKind Kind, int Size, uint Length, long Number)
{
    public bool IsNumber => Kind is >= MessageKind.Integer and <= MessageKind.Double;

    public double AsDouble => Kind switch
    {
        MessageKind.Unsigned => (ulong)Number,
        MessageKind.Float => BitConverter.Int32BitsToSingle((int)Number),
        MessageKind.Double => BitConverter.Int64BitsToDouble(Number),
        _ => Number,
    };

    /// <summary>Reads the head of a value. Returns false if the head is incomplete or invalid.</summary>
    public static bool TryRead(ReadOnlySpan<byte> source, out MessageHead head)
    {
        head = default;
        if (source.IsEmpty)
            return false;
        byte code = source[0];
        switch (code)
        {
            case <= 0x7F: head = new(MessageKind.Integer, 1, 0, code); return true;
            case <= 0x8F: head = new(MessageKind.Map, 1, (uint)(code & 0xF), 0); return true;
            case <= 0x9F: head = new(MessageKind.Array, 1, (uint)(code & 0xF), 0); return true;
            case <= 0xBF: head = new(MessageKind.String, 1, (uint)(code & 0x1F), 0); return true;
            case >= 0xE0: head = new(MessageKind.Integer, 1, 0, (sbyte)code); return true;
            case 0xC0: head = new(MessageKind.Nil, 1, 0, 0); return true;
            case 0xC1: return false;
            case 0xC2 or 0xC3: head = new(MessageKind.Boolean, 1, 0, code & 1); return true;
        }

        int bytes = BytesAfter(code);
        if (source.Length < 1 + bytes)
            return false;
        var rest = source.Slice(1, bytes);
        int size = 1 + bytes;
        head = code switch
        {
            0xC4 or 0xC5 or 0xC6 => new(MessageKind.Binary, size, LengthOf(rest), 0),
            0xC7 or 0xC8 or 0xC9 => new(MessageKind.Extension, size, LengthOf(rest[..^1]), (sbyte)rest[^1]),
            0xCA => new(MessageKind.Float, size, 0, BinaryPrimitives.ReadInt32BigEndian(rest)),
            0xCB => new(MessageKind.Double, size, 0, BinaryPrimitives.ReadInt64BigEndian(rest)),
            0xCC => new(MessageKind.Integer, size, 0, rest[0]),
            0xCD => new(MessageKind.Integer, size, 0, BinaryPrimitives.ReadUInt16BigEndian(rest)),
            0xCE => new(MessageKind.Integer, size, 0, BinaryPrimitives.ReadUInt32BigEndian(rest)),
            0xCF => Unsigned(size, BinaryPrimitives.ReadUInt64BigEndian(rest)),
            0xD0 => new(MessageKind.Integer, size, 0, (sbyte)rest[0]),
            0xD1 => new(MessageKind.Integer, size, 0, BinaryPrimitives.ReadInt16BigEndian(rest)),
            0xD2 => new(MessageKind.Integer, size, 0, BinaryPrimitives.ReadInt32BigEndian(rest)),
            0xD3 => new(MessageKind.Integer, size, 0, BinaryPrimitives.ReadInt64BigEndian(rest)),
            >= 0xD4 and <= 0xD8 => new(MessageKind.Extension, size, 1u << code - 0xD4, (sbyte)rest[0]),
            0xD9 or 0xDA or 0xDB => new(MessageKind.String, size, LengthOf(rest), 0),
            0xDC or 0xDD => new(MessageKind.Array, size, LengthOf(rest), 0),
            _ => new(MessageKind.Map, size, LengthOf(rest), 0),
        };
        return true;
    }

    /// <summary>Returns the name that error messages use for a value that begins with this byte.</summary>
    public static string NameOf(byte code) => code switch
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

    static int BytesAfter(byte code) => code switch
    {
        0xC4 or 0xCC or 0xD0 or 0xD9 => 1,
        >= 0xD4 and <= 0xD8 => 1,
        0xC5 or 0xC7 or 0xCD or 0xD1 or 0xDA or 0xDC or 0xDE => 2,
        0xC8 => 3,
        0xC6 or 0xCA or 0xCE or 0xD2 or 0xDB or 0xDD or 0xDF => 4,
        0xC9 => 5,
        _ => 8,
    };

    static uint LengthOf(ReadOnlySpan<byte> bytes) => bytes.Length switch
    {
        1 => bytes[0],
        2 => BinaryPrimitives.ReadUInt16BigEndian(bytes),
        _ => BinaryPrimitives.ReadUInt32BigEndian(bytes),
    };

    static MessageHead Unsigned(int size, ulong value) =>
        new(value > long.MaxValue ? MessageKind.Unsigned : MessageKind.Integer, size, 0, (long)value);
}
