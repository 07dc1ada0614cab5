// One function. First everything in it is understood: names find their variables, types are compared, mistakes are told. What
// comes out are pieces of code still to be written (Value, Step), and these already know what is only seen later in the text:
// which variables are shared with another function, which loop has deferred code in it.
//
// Written code is for a stack machine. Statements leave the stack as they found it; an expression leaves its values, of
// several the first on top. Variables are numbered slots; the last slot holds what the caller said about the arguments.
using quill;

namespace Korvel.Content.Quill;

/// <summary>An expression that is understood: its type, and how to write what leaves its value on the stack.</summary>
sealed record Value(IType Type, Action Write)
{
    /// <summary>The value of an expression whose mistake has been reported.</summary>
    public static readonly Value Wrong = new(TypeRules.Wrong, () => { }) { IsPlain = true };

    /// <summary>Can be calculated while the module is loaded.</summary>
    public bool IsPlain { get; init; }

    /// <summary>What lies on the stack is no copy: whoever writes to the variable or element changes it there too.</summary>
    public bool IsShared { get; init; }

    /// <summary>The variable, where it is nothing more.</summary>
    public Local? Local { get; init; }

    /// <summary>Runs code of scripts, or waits, so that variables may have changed afterwards.</summary>
    public bool RunsCode { get; init; }

    /// <summary>A call that never comes back.</summary>
    public bool Ends { get; init; }

    /// <summary>Leaves the field itself instead of a copy, for writing into it.</summary>
    public Action? WriteShared { get; init; }
}

/// <summary>A statement that is understood.</summary>
/// <param name="Ends">What follows is never reached.</param>
readonly record struct Step(Action Write, bool Ends = false);

sealed class Local(string name, IType type)
{
    public string Name => name;

    public IType Type => type;

    /// <summary>Slot of the variable, known while code is written.</summary>
    public int Slot { get; set; }

    /// <summary>A function without a name uses it too.</summary>
    public bool IsCaptured { get; set; }

    public bool IsWritten { get; set; }
}

sealed partial class FunctionCompiler
{
    const int MostLocals = 63, MostOperands = 30;

    readonly record struct Call(FuncSignature? Function, Position Position, bool IsDeferred);

    readonly ModuleCompiler _module;
    readonly FunctionNode _node;
    readonly FunctionCompiler? _around;
    readonly List<(Local Variable, Value? Default)> _arguments = [];
    readonly List<Dictionary<string, Local>> _scopes = [[]];
    readonly List<(Local Outside, Local Inside)> _captured = [];

    /// <summary>What may take time; none stands for a yield.</summary>
    readonly List<Call> _calls = [];
    readonly List<Action> _checks = [];
    Step _body;
    bool _hasBranches, _hasDeferred;

    /// <summary>Whether this is deferred code; a function without a name can be such as a whole.</summary>
    bool _isDeferred;

    int _slots, _mostSlots;

    /// <summary>Deferred code runs when everything else is over, so the variables that it may name keep their slots.</summary>
    int _keptSlots;

    public FunctionCompiler(ModuleCompiler module, FunctionNode node, FunctionCompiler? around = null)
    {
        (_module, _node, _around) = (module, node, around);
        Symbol = MakeSymbol();
        module.Compiler.Add(this);
    }

    public FuncSymbolScript Symbol { get; }

    CodeWriter Code => _module.Code;

    FunctionCompiler Outermost => _around?.Outermost ?? this;

    /// <summary>The function in the text, with its module in front.</summary>
    string Place => $"{_module.Node.Name}.{Outermost._node.Name}";

    FuncSymbolScript MakeSymbol()
    {
        Proxy<IType> result = _node.Results.Count switch
        {
            0 => new(Types.Void),
            1 => new(_module.Resolve(_node.Results[0])),
            _ => new(new TupleType(_node.Results.Select(type => new Proxy<IType>(_module.Resolve(type))))),
        };
        var symbol = new FuncSymbolScript { name = _node.Name, signature = new FuncSignature(FuncSignatureAttrib.None, result) };
        foreach (var argument in _node.Arguments)
        {
            var type = new Proxy<IType>(_module.Resolve(argument.Type));
            if (symbol.Resolve(argument.Name) != null)
            {
                Report(argument.Position, $"two arguments are called \"{argument.Name}\"");
                continue;
            }
            symbol.Define(new FuncArgSymbol(argument.Name, type));
            symbol.signature.AddArg(type);
            if (argument.Default != null)
                symbol.default_args_num++;
            else if (symbol.default_args_num > 0)
                Report(argument.Position, "arguments with defaults come last");
        }
        symbol.signature.default_args_num = symbol.default_args_num;
        return symbol;
    }

    public void Understand()
    {
        foreach (var argument in _node.Arguments)
        {
            if (Symbol.Resolve(argument.Name) is not FuncArgSymbol symbol || _scopes[0].ContainsKey(argument.Name))
                continue;
            var type = symbol.GetIType()!;
            var otherwise = argument.Default == null ? null : Wanted(argument.Default, type);
            _arguments.Add((Declare(argument.Name, type, argument.Position), otherwise));
        }
        _body = Statement(_node.Body);
        if (!_body.Ends && Symbol.GetReturnType() != Types.Void)
            Report(_node.Position, _node.Name.Length > 0 ? $"{_node.Name} can end without giving its result" : "the function can end without giving its result");
    }

    /// <summary>Compiles the first value of a module's variable.</summary>
    public Value FirstValue(Expression expression, IType? type) => type == null ? One(expression, null) : Wanted(expression, type);

    /// <summary>True when it is news that the function waits.</summary>
    public bool FindWhetherItWaits()
    {
        if ((Symbol.attribs & FuncAttrib.Coro) != 0 || !_calls.Exists(call => !call.IsDeferred && Waits(call)))
            return false;
        Symbol.attribs |= FuncAttrib.Coro;
        return true;
    }

    static bool Waits(Call call) => call.Function == null || (call.Function.attribs & FuncSignatureAttrib.Coro) != 0;

    public void CheckWaits()
    {
        foreach (var call in _calls)
            if (call.IsDeferred && Waits(call))
                Report(call.Position, "deferred code cannot wait");
        foreach (var check in _checks)
            check();
    }

    public void Write()
    {
        int start = Code.Length;
        Symbol.ip_addr = start;
        Code.Line = _node.Position.Line;
        Code.Op(Opcodes.InitFrame, 0, 1);
        foreach (var (_, inside) in _captured)
            inside.Slot = TakeSlot();
        int defaults = 0;
        foreach (var (variable, otherwise) in _arguments)
        {
            variable.Slot = TakeSlot();
            if (otherwise != null)
            {
                Code.Op(Opcodes.DefArg, defaults++, 1);
                int skip = Code.Length;
                Code.Number(0, 2);
                otherwise.Write();
                Code.Land(skip);
            }
            Code.Op(Opcodes.ArgVar, variable.Slot, 1);
        }
        _body.Write();
        Code.Op(Opcodes.Return);
        if (_mostSlots > MostLocals)
            Report(_node.Position, $"the function has more than {MostLocals} variables at once");
        if (Code.Length - start > short.MaxValue)
            Report(_node.Position, $"the function is too long: {(Code.Length - start) / 1024} KB of code, and jumps reach 32 KB; divide it");
        Code.Patch(start + 1, _mostSlots + 1, 1);
        Symbol.local_vars_num = _mostSlots;
    }

    Local Declare(string name, IType type, Position position)
    {
        var local = new Local(name, type);
        if (!_scopes[^1].TryAdd(name, local))
            Report(position, $"\"{name}\" is declared twice");
        return local;
    }

    /// <summary>A variable of this function, or of one around it, which is then captured.</summary>
    Local? Find(string name)
    {
        for (int i = _scopes.Count - 1; i >= 0; i--)
            if (_scopes[i].TryGetValue(name, out var found))
                return found;
        if (_captured.Find(captured => captured.Inside.Name == name).Inside is { } known)
            return known;
        if (_around?.Find(name) is not { } outside)
            return null;
        outside.IsCaptured = true;
        var inside = new Local(name, outside.Type) { IsCaptured = true };
        _captured.Add((outside, inside));
        return inside;
    }

    int TakeSlot()
    {
        _mostSlots = Math.Max(_mostSlots, _slots + 1);
        return _slots++;
    }

    /// <summary>A variable begins, in a slot and a value of its own.</summary>
    void Begin(Local local)
    {
        local.Slot = TakeSlot();
        Code.Declare(local.Slot, local.Type);
    }

    void Set(Local local) => Code.Op(Opcodes.SetVar, local.Slot, 1);

    void Get(Local local) => Code.Op(Opcodes.GetVar, local.Slot, 1);

    /// <summary>What begins inside gives its slots back.</summary>
    void InScope(Action write)
    {
        int slots = _slots;
        write();
        _slots = Math.Max(slots, _keptSlots);
    }

    void Report(Position position, string message) => _module.Report(position, message);

    /// <summary>Checks later what depends on whether functions wait: that is known when all are understood.</summary>
    void CheckLater(Action check) => _checks.Add(check);
}
