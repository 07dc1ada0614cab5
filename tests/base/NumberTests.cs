using System.Text;
using Korvel.Lz4;

namespace Korvel.Tests;

public class NumberTests
{
    [Theory]
    [InlineData(1.9, 1, 1u)]
    [InlineData(-1.9, -1, 4294967295u)]
    [InlineData(-0.5, 0, 0u)]
    [InlineData(double.NaN, 0, 0u)]
    [InlineData(3e9, int.MaxValue, 3000000000u)]
    [InlineData(1e30, int.MaxValue, uint.MaxValue)]
    [InlineData(-1e10, int.MinValue, 2147483648u)]
    [InlineData(double.PositiveInfinity, int.MinValue, uint.MaxValue)]
    [InlineData(double.NegativeInfinity, int.MinValue, 2147483648u)]
    public void Script_numbers_become_the_same_integers_on_every_processor(double value, int signed, uint unsigned)
    {
        Assert.Equal(signed, Numbers.ToInt32(value));
        Assert.Equal(unsigned, Numbers.ToUInt32(value));
    }

    [Fact]
    public void Hashes_of_names_match_the_ids_in_stored_data()
    {
        Assert.Equal(0xCBF43926u, Hash.CRC32("123456789"));
        Assert.Equal(232188378u, Hash.CRC32("ConfEnemyLevelGoal") & 0x0FFFFFFF);
        Assert.Equal(Hash.CRC32("?"), Hash.CRC32("é"));
        Assert.Equal(0x43926u, Hash.CRC20("123456789"));
        uint running = Crc32.BeginHash();
        foreach (byte b in "123456789"u8)
            running = Crc32.AddHash(running, b);
        Assert.Equal(0xCBF43926u, Crc32.FinalizeHash(running));
    }

    [Theory]
    [InlineData("7F", MessageKind.Integer, 0, 127)]
    [InlineData("E0", MessageKind.Integer, 0, -32)]
    [InlineData("CCC8", MessageKind.Integer, 0, 200)]
    [InlineData("CDFFFF", MessageKind.Integer, 0, 65535)]
    [InlineData("CEFFFFFFFF", MessageKind.Integer, 0, 4294967295)]
    [InlineData("CFFFFFFFFFFFFFFFFF", MessageKind.Unsigned, 0, -1)]
    [InlineData("CF0000000000000001", MessageKind.Integer, 0, 1)]
    [InlineData("D080", MessageKind.Integer, 0, -128)]
    [InlineData("D18000", MessageKind.Integer, 0, -32768)]
    [InlineData("D280000000", MessageKind.Integer, 0, int.MinValue)]
    [InlineData("D38000000000000000", MessageKind.Integer, 0, long.MinValue)]
    [InlineData("C0", MessageKind.Nil, 0, 0)]
    [InlineData("C3", MessageKind.Boolean, 0, 1)]
    [InlineData("CA3F800000", MessageKind.Float, 0, 0x3F800000)]
    [InlineData("CB3FF0000000000000", MessageKind.Double, 0, 0x3FF0000000000000)]
    [InlineData("BF", MessageKind.String, 31, 0)]
    [InlineData("D920", MessageKind.String, 32, 0)]
    [InlineData("DA0100", MessageKind.String, 256, 0)]
    [InlineData("DBFFFFFFFF", MessageKind.String, 4294967295, 0)]
    [InlineData("C401", MessageKind.Binary, 1, 0)]
    [InlineData("C50100", MessageKind.Binary, 256, 0)]
    [InlineData("C600010000", MessageKind.Binary, 65536, 0)]
    [InlineData("9F", MessageKind.Array, 15, 0)]
    [InlineData("DC0010", MessageKind.Array, 16, 0)]
    [InlineData("DD00010000", MessageKind.Array, 65536, 0)]
    [InlineData("8F", MessageKind.Map, 15, 0)]
    [InlineData("DE0010", MessageKind.Map, 16, 0)]
    [InlineData("DF00010000", MessageKind.Map, 65536, 0)]
    [InlineData("D4FF", MessageKind.Extension, 1, -1)]
    [InlineData("D805", MessageKind.Extension, 16, 5)]
    [InlineData("C70305", MessageKind.Extension, 3, 5)]
    [InlineData("C8010005", MessageKind.Extension, 256, 5)]
    [InlineData("C90001000005", MessageKind.Extension, 65536, 5)]
    public void MessagePack_heads_of_every_kind_are_read_and_incomplete_ones_refused(string hex, MessageKind kind, long length, long number)
    {
        byte[] bytes = Convert.FromHexString(hex);
        Assert.True(MessageHead.TryRead(bytes, out var head));
        Assert.Equal(new MessageHead(kind, bytes.Length, (uint)length, number), head);
        for (int cut = 0; cut < bytes.Length; cut++)
            Assert.False(MessageHead.TryRead(bytes.AsSpan(0, cut), out _));
    }

    [Fact]
    public void Compressed_bytes_can_be_read_in_pieces_of_any_size()
    {
        byte[] block = [0x3F, .. "abc"u8, 3, 0, 255, 1, 0xF0, 255, 30, .. Enumerable.Repeat((byte)'!', 300)];  // 278 letters that repeat "abc", then 300 exclamation marks
        string expected = string.Concat(Enumerable.Repeat("abc", 100))[..(3 + 4 + 15 + 255 + 1)] + new string('!', 300);
        using var decoder = new Lz4DecoderStream();
        Assert.Throws<InvalidOperationException>(() => decoder.ReadByte());
        foreach (int size in new[] { 1, 7, 128, 1000 })
        {
            decoder.Reset(new MemoryStream(block), long.MaxValue);
            var (piece, all) = (new byte[size], new List<byte>());
            for (int read; (read = decoder.Read(piece, 0, size)) > 0;)
                all.AddRange(piece[..read]);
            Assert.Equal(expected, Encoding.ASCII.GetString([.. all]));
            Assert.Equal(-1, decoder.ReadByte());
        }
        Assert.Equal(expected, Encoding.ASCII.GetString(Lz4DecoderStream.Unpack(new byte[] { 1, 0, 0, 0 }.Concat(block).ToArray())));
        // Unpack returns what it can read of a damaged block, without an error.
        Assert.Equal([0x61], Lz4DecoderStream.Unpack(Convert.FromHexString("000000003061")));
        foreach (string damaged in new[] { "0000000010610000", "0000000010610200" })
            Assert.Equal(5, Lz4DecoderStream.Unpack(Convert.FromHexString(damaged)).Length);
    }
}
