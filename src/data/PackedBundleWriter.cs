using System.Buffers.Binary;
using sheaf;

namespace Korvel.Config;

/// <summary>Writes records to a bundle, the file from which <see cref="Configs"/> reads them.</summary>
public sealed class PackedBundleWriter
{
    readonly List<(uint Id, string Name, BaseMetaStruct Record)> _records = [];

    public void Add(uint id, string name, BaseMetaStruct record) => _records.Add((id, name, record));

    public byte[] Write(uint version = 1)
    {
        var bodies = new MemoryStream();
        IDataWriter table = new MsgPackDataWriter(MsgPackFormat.Flattened);
        table.PushArray(_records.Count);
        foreach (var (id, name, record) in _records)
        {
            var body = new MsgPackDataWriter(MsgPackFormat.Flattened);
            MetaIO.WriteAny(record, body, MetaSyncOpts.FLATTEN);
            table.PushStruct(6);
            table.SetU32((uint)ConfFormat.FMT_BIN);
            table.SetU32(id);
            table.SetU32(name.Length == 0 ? 0 : name.ToCrc32());
            table.SetU32(record.CLASS_ID());
            table.SetU32((uint)bodies.Length);
            table.SetI32(body.Length);
            table.PopStruct();
            bodies.Write(body.Written);
        }
        table.PopArray();

        var entries = ((MsgPackDataWriter)table).Written;
        var bundle = new byte[9 + entries.Length + bodies.Length];
        bundle[0] = Configs.BIN_REGULAR;
        BinaryPrimitives.WriteUInt32LittleEndian(bundle.AsSpan(1), version);
        BinaryPrimitives.WriteInt32LittleEndian(bundle.AsSpan(5), entries.Length);
        entries.CopyTo(bundle.AsSpan(9));
        bodies.ToArray().CopyTo(bundle, 9 + entries.Length);
        return bundle;
    }
}
