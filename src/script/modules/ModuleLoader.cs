// Loads compiled scripts (modules) from a bundle, a file that contains all of them. A module is only decoded when it is needed.
using System.Text;
using Korvel.Lz4;
using quill.marshall;

namespace quill;

public interface IModuleLoader
{
    /// <summary>Returns a module, or null if there is none with this name.</summary>
    CompiledModule? Load(string name, INamedResolver resolver, Action<string, string> on_import);
}

public enum ModuleBinaryFormat
{
    FMT_BIN = 0,
    FMT_LZ4 = 1,
    FMT_FILE_REF = 2,
}

public sealed class ModuleLoader : IModuleLoader
{
    const int Header = 2, Version = 1;

    readonly Types types;
    readonly Dictionary<string, (ModuleBinaryFormat Format, ReadOnlyMemory<byte> Payload)> name2entry = [];

    public ModuleLoader(Types types, ReadOnlyMemory<byte> bundle)
    {
        this.types = types;
        Init(bundle);
    }

    /// <summary>Replaces the bundle. Modules that are already loaded stay as they are.</summary>
    public void Init(ReadOnlyMemory<byte> bundle)
    {
        name2entry.Clear();
        var reader = new MsgPackDataReader(bundle);
        Util.Verify((reader.ReadI32() & 0xFF) == Header);
        Util.Verify(reader.ReadI32() == Version);
        for (int left = reader.ReadI32(); left > 0; left--)
        {
            var format = (ModuleBinaryFormat)reader.ReadI32();
            string name = reader.ReadString();
            if (!name2entry.TryAdd(name, (format, reader.ReadRaw())))
                throw new Exception("Key already exists: " + name);
        }
    }

    public CompiledModule? Load(string name, INamedResolver resolver, Action<string, string> on_import) =>
        name2entry.TryGetValue(name, out var entry)
            ? CompiledModule.FromBytes(types, Decode(entry.Format, entry.Payload), resolver, on_import) : null;

    static ReadOnlyMemory<byte> Decode(ModuleBinaryFormat format, ReadOnlyMemory<byte> payload) => format switch
    {
        ModuleBinaryFormat.FMT_BIN => payload,
        ModuleBinaryFormat.FMT_LZ4 => Lz4DecoderStream.Unpack(payload),
        ModuleBinaryFormat.FMT_FILE_REF => File.ReadAllBytes(Encoding.UTF8.GetString(payload.Span)),
        _ => throw new Exception("Unknown format: " + format),
    };

    public static byte[] Pack(IEnumerable<CompiledModule> modules)
    {
        var all = modules.ToArray();
        var writer = new MsgPackDataWriter();
        writer.WriteI32(Header);
        writer.WriteI32(Version);
        writer.WriteI32(all.Length);
        foreach (var module in all)
        {
            writer.WriteI32((int)ModuleBinaryFormat.FMT_BIN);
            writer.WriteString(module.name);
            writer.WriteRaw(module.ToBytes());
        }
        return writer.Written.ToArray();
    }
}
