namespace Korvel;

/// <summary>Decodes a block of LZ4: runs of plain bytes, each followed by a copy of something earlier.</summary>
public static class Lz4
{
    /// <param name="hint">The expected length; more is fine.</param>
    public static byte[] Decode(ReadOnlySpan<byte> block, int hint)
    {
        var output = new byte[Math.Max(hint, 64)];
        int length = 0, at = 0;
        while (at < block.Length)
        {
            int token = block[at++];
            int plain = Length(block, ref at, token >> 4);
            if (plain > block.Length - at)
                throw new FormatException("The LZ4 block ends within plain bytes");
            Reserve(plain);
            block.Slice(at, plain).CopyTo(output.AsSpan(length));
            (at, length) = (at + plain, length + plain);
            if (at == block.Length)
                break;
            if (block.Length - at < 2)
                throw new FormatException("The LZ4 block ends within a distance");
            int distance = block[at] | block[at + 1] << 8;
            at += 2;
            int copied = Length(block, ref at, token & 15) + 4;
            if (distance == 0 || distance > length)
                throw new FormatException("The LZ4 block copies from before its beginning");
            Reserve(copied);
            for (int i = 0; i < copied; i++, length++)      // byte by byte: the copy may overlap what it writes
                output[length] = output[length - distance];
        }
        return output[..length];

        void Reserve(int more)
        {
            if (output.Length - length < more)
                Array.Resize(ref output, Math.Max(output.Length * 2, length + more));
        }
    }

    static int Length(ReadOnlySpan<byte> block, ref int at, int length)
    {
        if (length < 15)
            return length;
        byte more;
        do
        {
            if (at == block.Length)
                throw new FormatException("The LZ4 block ends within a length");
            length += more = block[at++];
        }
        while (more == 255);
        return length;
    }
}
