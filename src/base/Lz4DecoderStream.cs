// LZ4 without frames or checksums: runs of plain bytes, each followed by a copy of something earlier. Packed records and
// scripts are read through it, in pieces of any size: it stops where the reader's buffer is full and goes on from there.
using System.Buffers.Binary;

namespace Korvel.Lz4;

public sealed class Lz4DecoderStream : Stream
{
    enum DecodePhase { ReadToken, ReadExLiteralLength, CopyLiteral, ReadOffset, ReadExMatchLength, CopyMatch }

    /// <summary>A copy reaches back 64 KiB at most.</summary>
    const int DecBufLen = 1 << 16, DecBufMask = DecBufLen - 1, InBufLen = 128;
    const int LengthGoesOn = 15, ShortestMatch = 4;

    /// <summary>A stored length is only a hint for a buffer.</summary>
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

    /// <summary>Unpacks what begins with its length in four bytes. Of damaged data something else comes out: whoever reads that finds the fault.</summary>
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

    /// <summary>Begins anew. The input stays open, whatever happens to the decoder.</summary>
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

    /// <summary>Returns fewer bytes than there is room for only when the input has ended.</summary>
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

    /// <summary>False when it can only go on with more room or more input; the phase says where.</summary>
    bool Step(Span<byte> buffer, ref int written)
    {
        int next;
        var room = buffer[written..];
        switch (phase)
        {
            case DecodePhase.ReadToken:
                if ((next = TakeByte()) < 0)
                    return false;
                (litLen, matLen) = (next >> 4, (next & 15) + ShortestMatch);
                phase = litLen == LengthGoesOn ? DecodePhase.ReadExLiteralLength : DecodePhase.CopyLiteral;
                return true;
            case DecodePhase.ReadExLiteralLength:
                if ((next = TakeByte()) < 0)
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
                if ((next = TakeByte()) < 0)
                    return false;           // where a block ends
                matDst = low | next << 8;
                phase = matLen == LengthGoesOn + ShortestMatch ? DecodePhase.ReadExMatchLength : DecodePhase.CopyMatch;
                return true;
            case DecodePhase.ReadExMatchLength:
                if ((next = TakeByte()) < 0)
                    return false;
                matLen += next;
                if (next < 255)
                    phase = DecodePhase.CopyMatch;
                return true;
            default:
                int count = (int)Math.Min(matLen, room.Length);
                for (int i = 0; i < count; i++)     // byte by byte: the copy may overlap what it writes
                    Remember(room[i] = _history[(_produced - matDst) & DecBufMask]);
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
