using System.Buffers;
using Korvel.Autogen;
using MessagePack;
using sheaf;

namespace Korvel.Data.Tests;

public class RecordTests
{
    static string Written(Action<IDataWriter> write, MsgPackFormat format = MsgPackFormat.AssocKeys)
    {
        var writer = new MsgPackDataWriter(format);
        write(writer);
        return Convert.ToHexString(writer.Written);
    }

    static byte[] Bytes<M>(M record) where M : IMetaStruct, new()
    {
        var writer = new MsgPackDataWriter();
        MetaIO.Write(record, writer, MetaSyncOpts.NONE);
        return writer.Written.ToArray();
    }

    static M Read<M>(byte[] bytes) where M : IMetaStruct, new()
    {
        var record = new M();
        MetaIO.Read(ref record, AutogenBundle.createById, new MsgPackDataReader(bytes), MetaSyncOpts.NONE);
        return record;
    }

    [Fact]
    public void Values_are_written_as_in_existing_saved_games()
    {
        foreach (var (value, bytes) in new (long, string)[]
        {
            (0, "00"), (127, "7F"), (128, "D10080"), (200, "D100C8"), (32768, "D200008000"), (-1, "FF"), (-32, "E0"), (-33, "D0DF"),
            (-128, "D080"), (-129, "D1FF7F"), (-32769, "D2FFFF7FFF"), (1L << 31, "D30000000080000000"),
        })
        {
            Assert.Equal(bytes, Written(writer => writer.SetI64(value)));
            if (value is >= int.MinValue and <= int.MaxValue)
                Assert.Equal(bytes, Written(writer => writer.SetI32((int)value)));
        }
        foreach (var (value, bytes) in new (ulong, string)[]
        {
            (127, "7F"), (128, "CC80"), (255, "CCFF"), (256, "CD0100"), (65536, "CE00010000"), (1ul << 32, "CF0000000100000000"),
        })
            Assert.Equal(bytes, Written(writer => writer.SetU64(value)));
        Assert.Equal("CA3F800000", Written(writer => writer.SetFloat(1)));
        Assert.Equal("CB3FF0000000000000", Written(writer => writer.SetDouble(1)));
        Assert.Equal("A0", Written(writer => writer.SetString(null)));
        Assert.StartsWith("BEC3A9", Written(writer => writer.SetString(new('é', 15))));
        Assert.StartsWith("DA0020C3A9", Written(writer => writer.SetString(new('é', 16))));
        Assert.StartsWith("DB00010000", Written(writer => writer.SetString(new('a', 65536))));
        Assert.StartsWith("DC0010", Written(writer => writer.PushArray(16)));
        Assert.StartsWith("DE0010", Written(writer => writer.PushStruct(16)));
        Assert.StartsWith("DC0010", Written(writer => writer.PushStruct(16), MsgPackFormat.Flattened));

        var goals = new ConfLevelGoals { goals = [new ConfEnemyLevelGoal { icon = "a", type = (EnumEnemyType)2 }] };
        var body = new MsgPackDataWriter();
        MetaIO.Write(goals, body, MetaSyncOpts.NONE);
        Assert.EndsWith("A5676F616C739184A3246964CE0DD6E9DAA469636F6EA161A464657363A0A47479706502", Convert.ToHexString(body.Written));
        var stream = new MemoryStream();
        MetaIO.Write(goals, new MsgPackDataWriter(stream), MetaSyncOpts.NONE);
        Assert.Equal(body.Written.ToArray(), stream.ToArray());
    }

    [Fact]
    public void A_container_must_get_exactly_as_many_values_as_it_declares()
    {
        Assert.Equal("DATA_INSUFFICIENT: Left: 1", Fails(writer => { writer.PushStruct(2); writer.SetI32(1); writer.PopStruct(); }));
        Assert.Equal("DATA_OVERFLOW", Fails(writer => { writer.PushArray(1); writer.SetI32(1); writer.SetI32(2); }));
        Assert.Equal("DATA_OVERFLOW", Fails(writer => { writer.SetI32(1); writer.SetI32(2); }));
        Assert.Equal("INVALID_STATE", Fails(writer => writer.PopArray()));

        static string Fails(Action<IDataWriter> write) => Assert.Throws<MetaException>(() => Written(write)).Message;
    }

    [Fact]
    public void Every_record_is_unchanged_after_writing_and_reading_in_both_layouts()
    {
        int tried = 0;
        foreach (var type in AutogenBundle.Types)
        {
            Assert.Equal(type.Type, AutogenBundle.id2type(type.ClassId));
            if (type.Type.IsValueType)
                continue;
            foreach (var layout in new[] { MetaSyncOpts.NONE, MetaSyncOpts.FLATTEN })
            {
                var record = (BaseMetaStruct)Records.Value(type.Type, new Random(++tried), 0)!;
                var writer = new MsgPackDataWriter();
                MetaIO.WriteAny(record, writer, layout);
                var copy = (BaseMetaStruct)type.Create();
                var reader = new MsgPackDataReader(writer.Written.ToArray());
                MetaIO.ReadAny(copy, AutogenBundle.createById, reader, layout);
                Assert.Null(Records.Difference(record, copy, type.Name));
                Assert.Equal(0, reader.BytesLeft);
                copy.Reset();
                Assert.Null(Records.Difference(type.Create(), copy, type.Name + " after Reset"));
            }
        }
        Assert.True(tried > 200);
    }

    [Fact]
    public void Fields_of_records_from_other_versions_are_found_by_name()
    {
        byte[] before = Stored(("id", 5), ("level", 2));
        byte[] more = Stored(("id", 5), ("unknown", "id"), ("older", new object[] { "level", new object[] { 1, "x" } }), ("level", 2), ("tail", true));
        byte[] turned = Stored(("level", 2), ("tail", "level"), ("id", 5));
        foreach (byte[] stored in new[] { before, more, turned })
        {
            byte[] list = [0x81, 0xA8, .. "upgrades"u8, 0x92, .. stored, .. Stored(("level", 9), ("id", 7))];
            var read = Read<DataUpgrades>(list);
            Assert.Equal([(5u, 2u), (7u, 9u)], read.upgrades.Select(upgrade => (upgrade.id, upgrade.level)));
        }

        // A field that is missing in the first record is 0, even if the second record contains it.
        var parted = Read<DataUpgrades>([0x81, 0xA8, .. "upgrades"u8, 0x92, .. Stored(("id", 5)), .. Stored(("level", 9), ("id", 7))]);
        Assert.Equal([(5u, 0u), (7u, 9u)], parted.upgrades.Select(upgrade => (upgrade.id, upgrade.level)));
        var defaults = Read<DataLocation>([0x80]);
        Assert.Empty(defaults.levels);
        Assert.Equal(-1, defaults.boss_index);
    }

    /// <summary>Writes a record with the MessagePack package instead of the game's own writer.</summary>
    static byte[] Stored(params (string Key, object Value)[] fields)
    {
        var buffer = new ArrayBufferWriter<byte>();
        var writer = new MessagePackWriter(buffer) { OldSpec = true };
        writer.WriteMapHeader(fields.Length);
        foreach (var (key, value) in fields)
        {
            writer.Write(key);
            Put(ref writer, value);
        }
        writer.Flush();
        return buffer.WrittenSpan.ToArray();

        static void Put(ref MessagePackWriter writer, object value)
        {
            switch (value)
            {
                case int number: writer.WriteInt64(number); break;
                case string text: writer.Write(text); break;
                case bool truth: writer.Write(truth); break;
                case object[] items:
                    writer.WriteArrayHeader(items.Length);
                    foreach (object item in items)
                        Put(ref writer, item);
                    break;
            }
        }
    }

    [Fact]
    public void Numbers_are_converted_when_they_are_read_and_wrong_types_refused()
    {
        Assert.Equal(300, Get("CD012C", (IDataReader reader) => { reader.GetI32(out int v); return v; }));
        Assert.Equal(uint.MaxValue, Get("FF", reader => { reader.GetU32(out uint v); return v; }));
        Assert.Equal(3f, Get("03", reader => { reader.GetFloat(out float v); return v; }));
        Assert.Equal(0.1f, Get("CB3FB999999999999A", reader => { reader.GetFloat(out float v); return v; }));
        Assert.Equal(18446744073709551615.0, Get("CFFFFFFFFFFFFFFFFF", reader => { reader.GetDouble(out double v); return v; }));
        Assert.Equal("TYPE_MISMATCH: UInt64", Fails<MetaException>("CF0000000000000001", reader => { reader.GetFloat(out float v); return v; }));
        Assert.Equal("TYPE_MISMATCH: FixRaw", Fails<MetaException>("A161", reader => { reader.GetI32(out int v); return v; }));
        Assert.Equal("TYPE_MISMATCH: Nil", Fails<MetaException>("C0", reader => { reader.GetString(out string v); return v; }));
        Assert.Equal("NO_DATA", Fails<MetaException>("", _ => 0));
        Fails<FormatException>("D90161", _ => 0);
        Fails<FormatException>("CE0000", _ => 0);

        static T Get<T>(string hex, Func<IDataReader, T> get)
        {
            IDataReader reader = new MsgPackDataReader(Convert.FromHexString(hex));
            reader.Advance("");
            return get(reader);
        }

        static string Fails<E>(string hex, Func<IDataReader, object> get) where E : Exception => Assert.Throws<E>(() => Get(hex, get)).Message;
    }

    [Fact]
    public void Damaged_data_causes_an_error_without_using_up_memory()
    {
        byte[] whole = Bytes(Records.Filled<DataSave>(1));
        var random = new Random(2);
        long before = GC.GetAllocatedBytesForCurrentThread();
        int failed = 0, runs = 400;
        for (int run = 0; run < runs; run++)
        {
            bool isCut = run % 2 == 0;
            byte[] damaged = isCut ? whole[..random.Next(whole.Length)] : [.. whole];
            for (int i = 0; i < 3 && !isCut; i++)
                damaged[random.Next(damaged.Length)] = (byte)random.Next(0xC0, 0x100);
            try
            {
                Read<DataSave>(damaged);
            }
            catch (Exception error) when (error is MetaException or FormatException)
            {
                failed++;
            }
        }
        Assert.True(failed >= runs / 2);
        Assert.InRange((GC.GetAllocatedBytesForCurrentThread() - before) / runs, 0, whole.Length * 40L);

        byte[] endless = [0x81, 0xA8, .. "upgrades"u8, 0xDD, 0x7F, 0xFF, 0xFF, 0xFF, 0x80];
        Assert.Throws<MetaException>(() => Read<DataUpgrades>(endless));
        byte[] deep = [0x81, 0xA1, (byte)'x', .. Enumerable.Repeat((byte)0x91, 100_000), 0x00];
        Assert.Equal(MetaError.TYPE_MISMATCH, Assert.Throws<MetaException>(() => Read<DataUpgrades>(deep)).err);
    }

    [Fact]
    public void Fields_can_be_read_and_set_by_name()
    {
        var type = AutogenBundle.Type("ConfLevel")!;
        var fields = type.Fields.ToDictionary(field => field.Name);
        Assert.Equal(["id", "strid"], type.Fields.Take(2).Select(field => field.Name));
        var level = type.Create();
        fields["level_id"].SetNumber!(level, 4e9);
        fields["strid"].SetObject!(level, "@levels/a");
        Assert.Equal((4_000_000_000u, "@levels/a"), (((ConfLevel)level).level_id, ((ConfLevel)level).strid));
        Assert.Equal(4e9, fields["level_id"].GetNumber!(level));
        var goals = AutogenBundle.Type("ConfLevelGoals")!.OwnFields.Single();
        Assert.Equal((FieldKind.Record, true, "ConfLevelGoal"), (goals.Kind, goals.IsList, goals.TypeName));
    }

    [Fact]
    public void Only_changed_fields_are_written_with_CHANGED_ONLY()
    {
        const MetaSyncOpts changes = MetaSyncOpts.CHANGED_ONLY | MetaSyncOpts.FLATTEN;
        var item = new DataItem();
        item.Reset();
        item.id = 5;
        item.amount = 6;
        item.level = 7;
        item.fields_mask.items[0] = 0b1001;             // the first and the fourth field have changed
        var writer = new MsgPackDataWriter();
        MetaIO.Write(item, writer, changes);
        Assert.Equal([0x93, 0x91, 9, 5, 7], writer.Written.ToArray());

        var read = new DataItem();
        MetaIO.Read(ref read, null, new MsgPackDataReader(writer.Written.ToArray()), changes);
        Assert.Equal((5u, 0u, 7u), (read.id, read.amount, read.level));

        Assert.Equal([1, 1, 1, 2, 2, 3, 4], new[] { 0, 1, 64, 65, 128, 129, 256 }.Select(FieldsMask.ResolveItemsLength));
        var all = FieldsMask.MakeClean(10);
        all.SetAll(true);
        Assert.Equal(10, all.GetDirtyFieldsCount());
    }
}
