namespace quill.Tests;

/// <summary>Builds the bytecode of one module, instruction by instruction.</summary>
sealed class Assembler
{
    readonly List<byte> _code = [];
    readonly List<Const> _constants = [];
    readonly Dictionary<string, int> _labels = [];
    readonly List<(int At, string Label)> _jumps = [];
    readonly List<FuncSymbolScript> _functions = [];
    readonly Ip2SrcLine _lines = new();

    public Types Types { get; } = new();

    public Assembler Function(string name)
    {
        _functions.Add(new() { name = name, signature = new(FuncSignatureAttrib.None, Types.T("void")), ip_addr = _code.Count });
        return Label(name);
    }

    public Assembler Label(string name)
    {
        _labels.Add(name, _code.Count);
        return this;
    }

    public Assembler Line(int line)
    {
        _lines.Add(_code.Count, line);
        return this;
    }

    public Assembler Op(Opcodes opcode, params (int Value, int Bytes)[] operands)
    {
        _code.Add((byte)opcode);
        foreach (var (value, bytes) in operands)
            for (int i = 0; i < bytes; i++)
                _code.Add((byte)(value >> i * 8));
        return this;
    }

    public Assembler Jump(Opcodes opcode, string label)
    {
        _code.Add((byte)opcode);
        _jumps.Add((_code.Count, label));
        _code.AddRange([0, 0]);
        return this;
    }

    public Assembler Block(BlockType type, Action<Assembler> body)
    {
        Op(Opcodes.Block, ((int)type, 1), (0, 2));
        int start = _code.Count;
        body(this);
        int size = _code.Count - start;
        (_code[start - 2], _code[start - 1]) = ((byte)size, (byte)(size >> 8));
        return this;
    }

    public Assembler Int(double number) => Constant(new(ConstType.INT, number, ""));

    public Assembler Float(double number) => Constant(new(ConstType.FLT, number, ""));

    public Assembler Bool(bool value) => Constant(new(ConstType.BOOL, value ? 1 : 0, ""));

    public Assembler Text(string text) => Constant(new(text));

    public Assembler Null() => Constant(Const.Nil);

    public Assembler Get(int local) => Op(Opcodes.GetVar, (local, 1));

    public Assembler Set(int local) => Op(Opcodes.SetVar, (local, 1));

    public Assembler Declare(int local, IType type) => Op(Opcodes.DeclVar, (local, 1), (Add(new(new Proxy<IType>(type))), 3));

    public Assembler Typed(Opcodes opcode, IType type, params (int, int)[] more) => Op(opcode, [(Add(new(new Proxy<IType>(type))), 3), .. more]);

    public Assembler Return(int values) => Op(Opcodes.ReturnVal, (values, 1));

    /// <param name="omitted">One bit for each argument with a default value: 1 if the call omits the argument.</param>
    public Assembler Call(string function, int arguments, int omitted = 0) =>
        Op(Opcodes.Call, (_labels[function], 3), (arguments | omitted << 6, 4));

    public int Add(Const constant)
    {
        _constants.Add(constant);
        return _constants.Count - 1;
    }

    /// <summary>Loads the bytecode into a new virtual machine, as the module "m".</summary>
    public VM Load()
    {
        foreach (var (at, label) in _jumps)
        {
            int distance = _labels[label] - at - 2;
            (_code[at], _code[at + 1]) = ((byte)distance, (byte)(distance >> 8));
        }
        var module = new Module(Types, "m", "m.quill");
        var own = new Namespace(module, "m");
        module.ns.members.Add(own);
        foreach (var function in _functions)
            own.Define(function);
        var compiled = new CompiledModule(module, 0, [], _constants, [], [.. _code, (byte)Opcodes.ExitFrame], _lines);
        var vm = new VM(Types, new ModuleLoader(Types, ModuleLoader.Pack([compiled])));
        Assert.True(vm.LoadModule("m"));
        return vm;
    }

    Assembler Constant(Const constant) => Op(Opcodes.Constant, (Add(constant), 3));
}
