// A compiled module of scripts: its symbols, code and constants, and the line numbers for error messages.
using System.Text;
using quill.marshall;

namespace quill;

public sealed record ModulePath(string name, string file_path);

public sealed class Module
{
    public Module(Types ts, string name, string file_path) : this(ts, new(name, file_path), new Namespace()) { }

    /// <summary>Creates a module that takes over a namespace.</summary>
    public Module(Types ts, ModulePath path, Namespace ns)
    {
        (this.ts, this.path, this.ns) = (ts, path, ns);
        nfuncs = ts.nfunc_index;
        ns.module = this;
    }

    public ModulePath path { get; internal set; }

    public VarIndexer gvars { get; } = new();

    /// <summary>Gives each native function a number, which is the same in all modules.</summary>
    public NativeFuncIndexer nfuncs { get; }

    public int local_gvars_mark { get; set; } = -1;

    public Types ts { get; }

    public Namespace ns { get; }

    public string name => path.name;

    public int local_gvars_num => local_gvars_mark == -1 ? gvars.Count : local_gvars_mark;
}

public enum ConstType
{
    INT = 1, FLT, BOOL, STR, NIL, INAMED, ITYPE,
}

public sealed record Const(ConstType type, double num, string str, Proxy<IType> itype = default, Proxy<INamed> inamed = default)
{
    public static readonly Const Nil = new(ConstType.NIL, 0, "");

    public Const(string str) : this(ConstType.STR, 0, str) { }

    public Const(Proxy<IType> itype) : this(ConstType.ITYPE, 0, "", itype) { }

    public Const(Proxy<INamed> inamed) : this(ConstType.INAMED, 0, "", default, inamed) { }

    // These fields keep the results of the properties Type, Named and Function after their first use.
    IType? _type;
    INamed? _named;
    FuncSymbolScript? _function;

    public IType? Type => _type ??= itype.Get();

    public INamed? Named => _named ??= inamed.Get();

    /// <summary>The script function to which this constant refers. Throws if it refers to anything else.</summary>
    public FuncSymbolScript Function => _function ??= (FuncSymbolScript)Named!;

    public bool Equals(Const? o) => o != null && Content.Equals(o.Content);

    public override int GetHashCode() => Content.GetHashCode();

    /// <summary>What has to be the same in two equal constants: everything except the results that are kept after their first use.</summary>
    (ConstType, double, string, Proxy<IType>, Proxy<INamed>) Content => (type, num, str, itype, inamed);

    public Val ToVal(VM vm) => type switch
    {
        ConstType.INT => Val.NewInt(vm, num),
        ConstType.FLT => Val.NewFlt(vm, num),
        ConstType.BOOL => Val.NewBool(vm, num == 1.0),
        ConstType.STR => Val.NewStr(vm, str),
        ConstType.NIL => vm.Null,
        ConstType.INAMED => Val.NewObj(vm, inamed, Types.Any),
        ConstType.ITYPE => Val.NewObj(vm, itype, Types.Any),
        _ => throw new Exception("Bad type"),
    };
}

/// <summary>Finds the line of a script for a position in its compiled code. Positions have to be added in ascending order.</summary>
public sealed class Ip2SrcLine
{
    public List<int> ips { get; } = [];

    public List<int> lines { get; } = [];

    public void Add(int ip, int line)
    {
        ips.Add(ip);
        lines.Add(line);
    }

    /// <summary>Returns the line in the script for a position in the compiled code, or 0 if the line is unknown.</summary>
    public int TryMap(int ip) => Search(ip, 0, ips.Count - 1) is >= 0 and var index ? lines[index] : 0;

    /// <summary>Returns the index of the first entry from "left" to "right" whose position is at least "ip", or -1.</summary>
    public int Search(int ip, int left, int right)
    {
        int index = ips.BinarySearch(left, right - left + 1, ip, null);
        index = index < 0 ? ~index : index;
        return index <= right ? index : -1;
    }
}

public sealed class CompiledModule(Module module, int total_gvars, List<string> imports, List<Const> constants, byte[]? initcode, byte[]? bytecode, Ip2SrcLine ip2src_line)
{
    public const uint HEADER_VERSION = 1;
    public const int MAX_GLOBALS = 128;

    public Module module { get; } = module;

    public byte[]? initcode { get; } = initcode;

    public byte[] bytecode => Code.Bytes;

    internal Code Code { get; } = new(bytecode ?? [], [.. constants]);

    public List<string> imports { get; } = imports;

    public Const[] constants => Code.Constants;

    public FixedStack<Val> gvars { get; } = MakeGlobals(total_gvars);

    public Ip2SrcLine ip2src_line { get; } = ip2src_line;

    public string name => module.name;

    public Namespace ns => module.ns;

    static FixedStack<Val> MakeGlobals(int count)
    {
        var globals = new FixedStack<Val>(MAX_GLOBALS);
        globals.Resize(count);
        return globals;
    }

    /// <param name="on_import">Called for each import, with the names of this module and of the import. Has to load the import before it returns.</param>
    public static CompiledModule FromBytes(Types types, ReadOnlyMemory<byte> source, INamedResolver? resolver, Action<string, string>? on_import)
    {
        var module = new Module(types, "", "");
        var factory = new SymbolFactory(resolver ?? module.ns);
        using var reader = new BinaryReader(new MemoryStream(source.ToArray()), Encoding.UTF8);
        uint version = reader.ReadUInt32();
        if (version != HEADER_VERSION)
            throw new Exception("Unsupported version: " + version);
        module.path = new(reader.ReadString(), reader.ReadString());
        var imports = new List<string>();
        for (int left = reader.ReadInt32(); left > 0; left--)
            imports.Add(reader.ReadString());
        byte[]? symbols = Block(least: 0), initcode = Block(), bytecode = Block(), constantBytes = Block();
        int total = reader.ReadInt32();
        module.local_gvars_mark = reader.ReadInt32();
        if (total is < 0 or > MAX_GLOBALS || module.local_gvars_mark < 0 || module.local_gvars_mark > total)
            throw new Exception($"Module {module.name} wants {total} globals; there can be 0 to {MAX_GLOBALS}");
        var lines = new Ip2SrcLine();
        for (int left = reader.ReadInt32(); left > 0; left--)
            lines.Add(reader.ReadInt32(), reader.ReadInt32());

        foreach (string import in imports)
            on_import?.Invoke(module.name, import);
        if (symbols != null)
            Marshall.Stream2Obj(symbols, module.ns, factory);
        module.ns.Link(types.ns);
        module.ns.ForAllLocalSymbols(symbol =>
        {
            if (symbol is Namespace ns)
                ns.module = module;
            else if (symbol is VariableSymbol { scope: Namespace } global)
                module.gvars.index.Add(global);
        });
        var constants = constantBytes == null ? [] : ReadConstants(factory, constantBytes);
        return new(module, total, imports, constants, initcode, bytecode, lines);

        byte[]? Block(int least = int.MinValue)
        {
            int size = reader.ReadInt32();
            if (size < least || size > reader.BaseStream.Length - reader.BaseStream.Position)
                throw new FormatException($"Module {module.name} cannot contain a block of {size} bytes here");
            return size < 1 ? null : reader.ReadBytes(size);
        }
    }

    static List<Const> ReadConstants(SymbolFactory factory, byte[] bytes)
    {
        var constants = new List<Const>();
        using var reader = new BinaryReader(new MemoryStream(bytes), Encoding.UTF8);
        for (int left = reader.ReadInt32(); left > 0; left--)
        {
            var type = (ConstType)reader.BaseStream.ReadByte();     // -1, an unknown type, if the data have ended
            switch (type)
            {
                case ConstType.STR:
                    constants.Add(new(reader.ReadString()));
                    break;
                case ConstType.INAMED:
                    constants.Add(new(ReadProxy<INamed>()));
                    break;
                case ConstType.ITYPE:
                    constants.Add(new(ReadProxy<IType>()));
                    break;
                case ConstType.INT or ConstType.FLT or ConstType.BOOL or ConstType.NIL:
                    constants.Add(new(type, reader.ReadDouble(), ""));
                    break;
                default:
                    throw new Exception("Unknown type: " + (int)type);
            }
        }
        return constants;

        Proxy<T> ReadProxy<T>() where T : class, INamed
        {
            int at = (int)reader.BaseStream.Position;
            var data = new MsgPackDataReader(bytes.AsMemory(at));
            Proxy<T> proxy = default;
            Marshall.Sync(SyncContext.NewReader(data, factory), ref proxy);
            reader.BaseStream.Position = at + data.Position;
            return proxy.path.Length > 0 ? proxy : throw new Exception("Missing path");
        }
    }

    public byte[] ToBytes()
    {
        var symbols = new MsgPackDataWriter();
        Marshall.Sync(SyncContext.NewWriter(symbols), ns);
        var constantBytes = new ByteWriter();
        constantBytes.Number(constants.Length, 4);
        foreach (var constant in constants)
            WriteConstant(constantBytes, constant);

        var bytes = new ByteWriter();
        bytes.Number(HEADER_VERSION, 4);
        bytes.LongText(module.name);
        bytes.LongText(module.path.file_path);
        bytes.Number(imports.Count, 4);
        foreach (string import in imports)
            bytes.LongText(import);
        Block(symbols.Written);
        Block(initcode);
        Block(bytecode);
        Block(constantBytes.Written);
        bytes.Number(gvars.Count, 4);
        bytes.Number(module.local_gvars_num, 4);
        bytes.Number(ip2src_line.ips.Count, 4);
        for (int i = 0; i < ip2src_line.ips.Count; i++)
        {
            bytes.Number(ip2src_line.ips[i], 4);
            bytes.Number(ip2src_line.lines[i], 4);
        }
        return bytes.Written.ToArray();

        void Block(ReadOnlySpan<byte> block)
        {
            bytes.Number(block.Length, 4);
            bytes.Add(block);
        }
    }

    static void WriteConstant(ByteWriter bytes, Const constant)
    {
        bytes.Byte((byte)constant.type);
        switch (constant.type)
        {
            case ConstType.STR:
                bytes.LongText(constant.str);
                break;
            case ConstType.INAMED or ConstType.ITYPE:
                var writer = new MsgPackDataWriter();
                if (constant.type == ConstType.ITYPE)
                {
                    var type = constant.itype;
                    Marshall.Sync(SyncContext.NewWriter(writer), ref type);
                }
                else
                {
                    var named = constant.inamed;
                    Marshall.Sync(SyncContext.NewWriter(writer), ref named);
                }
                bytes.Add(writer.Written);
                break;
            default:
                bytes.Double(constant.num);
                break;
        }
    }
}
