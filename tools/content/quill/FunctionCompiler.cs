// Compiles one function in two steps. The analysis finds faults, and returns objects (Value, Step) that write the code later.
//
// The code is for a stack machine. Variables are numbered slots.
using quill;

namespace Korvel.Content.Quill;

/// <summary>An analyzed expression.</summary>
/// <param name="Write">Writes code that puts the value of the expression on the stack.</param>
sealed record Value(IType Type, Action Write)
{
    /// <summary>The result for an expression with a mistake, which is already reported.</summary>
    public static readonly Value Wrong = new(TypeRules.Wrong, () => { }) { IsPlain = true };

    /// <summary>Whether the expression may be the initial value of a module variable.</summary>
    public bool IsPlain { get; init; }

    public bool CanChangeLater { get; init; }

    /// <summary>The variable, if the expression is nothing but a variable. Otherwise null.</summary>
    public Local? Local { get; init; }

    /// <summary>Whether the expression can run script code, which may change variables.</summary>
    public bool RunsCode { get; init; }

    /// <summary>Whether the expression is a call that never returns.</summary>
    public bool Ends { get; init; }

    /// <summary>Writes code that puts the field itself on the stack, not a copy, so that "a.point.x = 1" works. Null if the expression is no field.</summary>
    public Action? WriteShared { get; init; }
}

/// <summary>An analyzed statement.</summary>
/// <param name="Ends">True if the next statement is never reached.</param>
readonly record struct Step(Action Write, bool Ends = false);

sealed class Local(string name, IType type)
{
    public string Name => name;

    public IType Type => type;

    /// <summary>The variable's number in the compiled code. It is set after the analysis.</summary>
    public int Slot { get; set; }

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

    /// <summary>Calls in this function. A yield is stored as a call without a function.</summary>
    readonly List<Call> _calls = [];
    readonly List<Action> _checks = [];
    Step _body;
    bool _hasBranches, _hasDeferred;

    /// <summary>Whether the code that is being analyzed belongs to a "defer" statement.</summary>
    bool _isDeferred;

    int _slots, _mostSlots;

    /// <summary>Variables in slots below this number are kept until the function ends, because deferred code may need them.</summary>
    int _keptSlots;

    public FunctionCompiler(ModuleCompiler module, FunctionNode node, FunctionCompiler? around = null)
    {
        _module = module;
        _node = node;
        _around = around;
        Symbol = MakeSymbol();
        module.Compiler.Add(this);
    }

    public FuncSymbolScript Symbol { get; }

    CodeWriter Code => _module.Code;

    FunctionCompiler Outermost => _around?.Outermost ?? this;

    /// <summary>The full name of the outermost function, such as "damage.Resolve".</summary>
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

    public void Analyze()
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
            Report(_node.Position, _node.Name.Length > 0 ? $"{_node.Name} can end without returning a value" : "the function can end without returning a value");
    }

    /// <summary>Analyzes the initial value of a module variable.</summary>
    public Value FirstValue(Expression expression, IType? type) => type == null ? One(expression, null) : Wanted(expression, type);

    /// <summary>Marks this function if it can wait for later frames. Returns true if the mark is new.</summary>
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
        Code.Patch(start + 1, _mostSlots + 1, 1);      // the last slot is for information about the arguments
        Symbol.local_vars_num = _mostSlots;
    }

    Local Declare(string name, IType type, Position position)
    {
        var local = new Local(name, type);
        if (!_scopes[^1].TryAdd(name, local))
            Report(position, $"\"{name}\" is declared twice");
        return local;
    }

    /// <summary>Finds a variable, or returns null. Marks a variable of an outer function as captured.</summary>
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

    void Begin(Local local)
    {
        local.Slot = TakeSlot();
        Code.Declare(local.Slot, local.Type);
    }

    void Set(Local local) => Code.Op(Opcodes.SetVar, local.Slot, 1);

    void Get(Local local) => Code.Op(Opcodes.GetVar, local.Slot, 1);

    /// <summary>Writes code, and frees the slots of its variables afterwards.</summary>
    void InScope(Action write)
    {
        int slots = _slots;
        write();
        _slots = Math.Max(slots, _keptSlots);
    }

    void Report(Position position, string message) => _module.Report(position, message);

    /// <summary>Runs a check when all functions are analyzed. Only then is it known which functions may take several frames.</summary>
    void CheckLater(Action check) => _checks.Add(check);
}
