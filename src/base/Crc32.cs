// Checksums. The game stores records and script variables under the checksum of their name.
using System.Text;

/// <summary>The usual CRC-32, as in ZIP and PNG files.</summary>
public static class Crc32
{
    public const uint DefaultPolynomial = 0xEDB88320;
    public const uint DefaultSeed = 0xFFFFFFFF;

    static uint[]? defaultTable;

    public static uint Compute(byte[] buffer, int buffer_len) => Compute(DefaultSeed, buffer, buffer_len);

    public static uint Compute(uint seed, byte[] buffer, int buffer_len) =>
        Compute(DefaultPolynomial, seed, buffer, buffer_len);

    public static uint Compute(uint polynomial, uint seed, byte[] buffer, int buffer_len) =>
        ~Run(InitializeTable(polynomial), seed, buffer.AsSpan(0, buffer_len));

    public static uint Compute(ReadOnlySpan<byte> bytes) => ~Run(InitializeTable(DefaultPolynomial), DefaultSeed, bytes);

    public static uint[] InitializeTable(uint polynomial)
    {
        if (polynomial == DefaultPolynomial && defaultTable != null)
            return defaultTable;
        var table = new uint[256];
        for (uint i = 0; i < table.Length; i++)
        {
            uint value = i;
            for (int bit = 0; bit < 8; bit++)
                value = (value & 1) != 0 ? value >> 1 ^ polynomial : value >> 1;
            table[i] = value;
        }
        if (polynomial == DefaultPolynomial)
            defaultTable = table;
        return table;
    }

    public static uint BeginHash() => DefaultSeed;

    public static uint AddHash(uint crc, byte data) =>
        crc >> 8 ^ InitializeTable(DefaultPolynomial)[(crc ^ data) & 0xFF];

    /// <summary>Adds the four bytes of a number, the lowest byte first.</summary>
    public static uint AddHash(uint crc, uint data)
    {
        for (int shift = 0; shift < 32; shift += 8)
            crc = AddHash(crc, (byte)(data >> shift));
        return crc;
    }

    public static uint FinalizeHash(uint crc) => ~crc;

    public static uint CalcChecksum(uint data1, uint data2) => FinalizeHash(AddHash(AddHash(BeginHash(), data1), data2));

    static uint Run(uint[] table, uint crc, ReadOnlySpan<byte> bytes)
    {
        foreach (byte b in bytes)
            crc = crc >> 8 ^ table[(crc ^ b) & 0xFF];
        return crc;
    }
}

namespace Korvel
{
    /// <summary>Turns names such as "@stocks/money" into numbers. Characters outside ASCII count as "?".</summary>
    public static class Hash
    {
        public static uint CRC32(string id)
        {
            Span<byte> bytes = id.Length <= 512 ? stackalloc byte[id.Length] : new byte[id.Length];
            Encoding.ASCII.GetBytes(id, bytes);
            return Crc32.Compute(bytes);
        }

        /// <summary>Returns the lowest 20 bits of the checksum. Saved games store script variables under this number.</summary>
        public static uint CRC20(string id) => CRC32(id) & 0xFFFFF;
    }
}
