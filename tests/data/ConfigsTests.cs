using System.Buffers.Binary;
using Korvel.Autogen;
using Korvel.Config;
using sheaf;

namespace Korvel.Data.Tests;

public class ConfigsTests
{
    static Configs Store() => new(AutogenBundle.createById, AutogenBundle.id2type);

    [Fact]
    public void Records_of_a_bundle_are_found_by_id_and_by_name()
    {
        var writer = new PackedBundleWriter();
        writer.Add(7, "@levels/one", new ConfLevel { id = 7, strid = "@levels/one", level_id = 1, name = "One" });
        writer.Add(8, "", new ConfTask { id = 8 });
        writer.Add(9, "", new ProtoWeapon { id = 9 });
        var store = Store();
        store.Load(writer.Write());

        Assert.Equal([(7u, typeof(ConfLevel)), (8u, typeof(ConfTask)), (9u, typeof(ProtoWeapon))], store.GetList().Select(pair => (pair.Key, pair.Value!)));
        var level = store.Get<ConfLevel>("@levels/one");
        Assert.Equal((1u, "One"), (level.level_id, level.name));
        Assert.Same(level, store.Get<ConfBase>(7));
        Assert.IsType<ProtoWeapon>(store.Get<ProtoStock>(9));
        Assert.Null(store.Find<ConfTask>(7));
        Assert.Equal("Invalid config: 7", Assert.Throws<Exception>(() => store.Get<ConfTask>(7)).Message);
        Assert.Equal("Invalid config: @none", Assert.Throws<Exception>(() => store.Get<ConfTask>("@none")).Message);
        Assert.Throws<ArgumentException>(() => store.Find<ConfTask>(new string('a', 300)));

        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 1000; i++)
            store.Get<ConfLevel>("@levels/one");
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - before);
        store.Clear();
        Assert.Null(store.Find<ConfLevel>("@levels/one"));
    }

    /// <summary>The bundle contains two entries. The second one is damaged.</summary>
    /// <param name="name">The hash of the damaged entry's name.</param>
    [Theory]
    [InlineData("Unknown format: 4", 4, 2, 0, 0, 1)]
    [InlineData("0 id", 0, 0, 0, 0, 1)]
    [InlineData("0 size for 2", 0, 2, 0, 0, 0)]
    [InlineData("0 size for 2", 0, 2, 0, 0, -5)]
    [InlineData("Duplicate id: 1(5) 1", 0, 1, 5, 0, 1)]
    [InlineData("Duplicate id: 2(77) 2", 0, 2, 77, 0, 1)]
    [InlineData("ends beyond the bundle", 0, 2, 0, 1, 1)]
    [InlineData("ends beyond the bundle", 0, 2, 0, -1, 1)]
    [InlineData("ends beyond the bundle", 0, 2, 0, 0, int.MaxValue)]
    public void A_bundle_with_a_damaged_entry_is_refused(string message, int format, int id, int name, int offset, int size)
    {
        byte[] bundle = Bundle([[0, 1, 77, 0, 0, 1], [format, id, name, 0, offset, size]], [0x90]);
        Assert.Contains(message, Assert.Throws<Exception>(() => Store().Load(bundle)).Message);
    }

    [Fact]
    public void Compressed_records_are_unpacked_and_errors_name_the_record_that_cannot_be_read()
    {
        int task = (int)ConfTask.STATIC_CLASS_ID;
        byte[] packed = [1, 0, 0, 0, 0x40, 0x92, 0x05, 0xA1, (byte)'x'];      // compressed data that declares a length of one byte, but contains four
        byte[] bundle = Bundle([[1, 1, 0, task, 0, 9], [0, 2, 0, task, 1, 1], [3, 3, 0, task, 0, 9], [0, 4, 0, 12345, 0, 9], [1, 5, 0, task, 0, 2]], packed);
        var store = Store();
        store.Load(bundle);
        Assert.Equal((5u, "x"), (store.Get<ConfTask>(1).id, store.Get<ConfTask>(1).strid));
        for (int tries = 0; tries < 2; tries++)
        {
            Assert.Equal("Config(2) read error", Assert.Throws<Exception>(() => store.Find<ConfTask>(2)).Message);
            Assert.Throws<Exception>(() => store.Find<ConfTask>(3));
            Assert.Throws<Exception>(() => store.Find<ConfTask>(4));
            Assert.Equal("Config(5) read error", Assert.Throws<Exception>(() => store.Find<ConfTask>(5)).Message);
        }
        store.strict_loading_verification = false;
        Assert.Null(store.Find<ConfTask>(2));
        Assert.Null(store.Find<ConfTask>(5));
        Assert.Equal("Unknown format", Assert.Throws<Exception>(() => Store().Load(new byte[10])).Message);
        Assert.StartsWith("Header read error", Assert.Throws<Exception>(() => Store().Load(new byte[8])).Message);
    }

    static byte[] Bundle(int[][] entries, byte[] bodies)
    {
        var table = new MsgPackDataWriter(MsgPackFormat.Flattened);
        table.PushArray(entries.Length);
        foreach (int[] entry in entries)
        {
            table.PushStruct(entry.Length + 1);
            for (int i = 0; i < entry.Length; i++)
                if (i == 5)
                    table.SetI32(entry[i]);
                else
                    table.SetU32((uint)entry[i]);
            table.SetNil();     // the reader has to skip values that a later version of the game has added
            table.PopStruct();
        }
        table.PopArray();
        byte[] bundle = [1, 0, 0, 0, 0, 0, 0, 0, 0, .. table.Written, .. bodies];
        BinaryPrimitives.WriteInt32LittleEndian(bundle.AsSpan(5), table.Length);
        return bundle;
    }
}
