// Unpacks LZ4 data: stretches of plain bytes, each followed by the position and length of earlier bytes to repeat.
using System.Buffers.Binary;

namespace Korvel.Lz4;

public sealed class Lz4DecoderStream : Stream
{
    enum DecodePhase { ReadToken, ReadExLiteralLength, CopyLiteral, ReadOffset, ReadExMatchLength, CopyMatch }

    /// <summary>Number of decoded bytes that are kept, because later data can repeat any of the last 64 KiB.</summary>
    const int DecBufLen = 1 << 16, DecBufMask = DecBufLen - 1, InBufLen = 128;
    const int LengthGoesOn = 15, ShortestMatch = 4;

    /// <summary>Limit for the bytes that are reserved before unpacking, because a damaged length could ask for too much memory.</summary>
    const int LargestHint = 1 << 22;

    readonly byte[] _history = new byte[DecBufLen], _staged = new byte[InBufLen];
    Stream? input;
    long inputLength, litLen, matLen, _produced;
    int inBufPos, inBufEnd, matDst;
    DecodePhase phase;

    public override bool CanRead => true;

    public override bool CanSeek => false;

    public override bool CanWrite => false;

    public override long Length => throw new NotSupportedException();

    public override long Position
    {
        get => throw new NotSupportedException();
        set => throw new NotSupportedException();
    }

    /// <summary>Unpacks data that begin with their unpacked length in four bytes. Damaged data give wrong bytes, not an error.</summary>
    public static byte[] Unpack(ReadOnlyMemory<byte> packed)
    {
        if (packed.Length < 4)
            throw new FormatException("The packed data lack their length");
        uint length = BinaryPrimitives.ReadUInt32LittleEndian(packed.Span);
        var output = new MemoryStream((int)Math.Min(length, LargestHint));
        using var decoder = new Lz4DecoderStream();
        decoder.Reset(new MemoryStream(packed[4..].ToArray()), long.MaxValue);
        decoder.CopyToEx(output);
        return output.ToArray();
    }

    /// <summary>Starts with new input. Closing the decoder does not close the input.</summary>
    public void Reset(Stream input, long inputLength)
    {
        (this.input, this.inputLength) = (input, inputLength);
        inBufPos = inBufEnd = matDst = 0;
        litLen = matLen = _produced = 0;
        phase = DecodePhase.ReadToken;
    }

    public override int Read(byte[] buffer, int offset, int count)
    {
        ValidateBufferArguments(buffer, offset, count);
        return Read(buffer.AsSpan(offset, count));
    }

    /// <summary>Returns the number of bytes written to the buffer. The buffer is always filled, except at the end of the input.</summary>
    public override int Read(Span<byte> buffer)
    {
        if (input == null)
            throw new InvalidOperationException("There is nothing to decode");
        int written = 0;
        while (Step(buffer, ref written)) { }
        return written;
    }

    public override int ReadByte()
    {
        byte one = 0;
        return Read(new Span<byte>(ref one)) == 0 ? -1 : one;
    }

    public override void Close() => input = null;

    public override void Flush() { }

    public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();

    public override void SetLength(long value) => throw new NotSupportedException();

    public override void Write(byte[] buffer, int offset, int count) => throw new NotSupportedException();

    /// <summary>Decodes the next piece. Returns false if the buffer is full or the input has ended.</summary>
    bool Step(Span<byte> buffer, ref int written)
    {
        int next;
        var room = buffer[written..];
        switch (phase)
        {
            case DecodePhase.ReadToken:
                next = TakeByte();
                if (next < 0)
                    return false;
                (litLen, matLen) = (next >> 4, (next & 15) + ShortestMatch);
                phase = litLen == LengthGoesOn ? DecodePhase.ReadExLiteralLength : DecodePhase.CopyLiteral;
                return true;
            case DecodePhase.ReadExLiteralLength:
                next = TakeByte();
                if (next < 0)
                    return false;
                litLen += next;
                if (next < 255)
                    phase = DecodePhase.CopyLiteral;
                return true;
            case DecodePhase.CopyLiteral:
                if (litLen == 0)
                {
                    phase = DecodePhase.ReadOffset;
                    return true;
                }
                int copied = Take(room[..(int)Math.Min(litLen, room.Length)]);
                foreach (byte plain in room[..copied])
                    Remember(plain);
                litLen -= copied;
                written += copied;
                return copied > 0;
            case DecodePhase.ReadOffset:
                int low = TakeByte();
                next = TakeByte();
                if (next < 0)
                    return false;           // the end of the data
                matDst = low | next << 8;
                phase = matLen == LengthGoesOn + ShortestMatch ? DecodePhase.ReadExMatchLength : DecodePhase.CopyMatch;
                return true;
            case DecodePhase.ReadExMatchLength:
                next = TakeByte();
                if (next < 0)
                    return false;
                matLen += next;
                if (next < 255)
                    phase = DecodePhase.CopyMatch;
                return true;
            default:
                int count = (int)Math.Min(matLen, room.Length);
                for (int i = 0; i < count; i++)     // byte by byte, because a copy may include bytes that it has just written
                {
                    room[i] = _history[(_produced - matDst) & DecBufMask];
                    Remember(room[i]);
                }
                matLen -= count;
                written += count;
                if (matLen == 0)
                    phase = DecodePhase.ReadToken;
                return matLen == 0;
        }
    }

    void Remember(byte value) => _history[_produced++ & DecBufMask] = value;

    int TakeByte()
    {
        if (inBufPos == inBufEnd)
            (inBufPos, inBufEnd) = (0, Fetch(_staged));
        return inBufEnd == 0 ? -1 : _staged[inBufPos++];
    }

    int Take(Span<byte> into)
    {
        if (inBufPos == inBufEnd)
            return Fetch(into);
        int count = Math.Min(into.Length, inBufEnd - inBufPos);
        _staged.AsSpan(inBufPos, count).CopyTo(into);
        inBufPos += count;
        return count;
    }

    int Fetch(Span<byte> into)
    {
        int read = input!.Read(into[..(int)Math.Min(into.Length, inputLength)]);
        inputLength -= read;
        return read;
    }
}
