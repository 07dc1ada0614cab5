// Turns scripts into modules. It reads types, members and numbers of natives from the same type table that the game runs
// with. All modules of a program are compiled together: first everything that they declare, then the functions' code.
//
// Whatever a module declares stands in a namespace of the module's name, so that two modules may each have a Main.
using quill;

namespace Korvel.Content.Quill;

public sealed class Compiler
{
    readonly Types _types;
    readonly List<Problem> _problems = [];
    readonly Dictionary<string, CompiledUnit> _units = [];

    Compiler(Types types) => _types = types;

    internal Types Types => _types;

    internal IReadOnlyDictionary<string, CompiledUnit> Units => _units;

    /// <summary>The modules, or none of them when something has to be mended.</summary>
    public static (List<CompiledModule> Modules, List<Problem> Problems) Compile(Types types, IEnumerable<(string File, string Text)> sources)
    {
        var compiler = new Compiler(types);
        foreach (var (file, text) in sources)
        {
            var node = Parser.Parse(file, text, compiler._problems);
            if (!compiler._units.TryAdd(node.Name, new CompiledUnit(compiler, node)))
                compiler._problems.Add(new(file, new(1, 1), $"there are two modules called {node.Name}", node.Lines[0]));
        }
        foreach (var unit in compiler._units.Values)
            unit.Declare();
        foreach (var unit in compiler._units.Values)
            unit.FindWhatWaits();
        foreach (var unit in compiler._units.Values)
            unit.EmitBodies();
        var modules = compiler._problems.Count > 0 ? [] : compiler._units.Values.Select(unit => unit.Finish()).ToList();
        return (modules, compiler._problems);
    }

    internal void Report(ModuleNode module, Place place, string message)
    {
        var problem = new Problem(module.File, place, message, place.Line <= module.Lines.Length ? module.Lines[place.Line - 1] : "");
        if (!_problems.Contains(problem))
            _problems.Add(problem);
    }

    /// <summary>By its full name, or by its bare one in a namespace of the natives: Entity is ecs.Entity.</summary>
    internal IType? FindType(string name)
    {
        if (_types.ResolveNamedByPath(name) is IType found)
            return found;
        for (int i = 0; i < _types.ns.members.Count; i++)
            if (_types.ns.members[i] is Namespace nested && nested.members.Find(name) is IType inner)
                return inner;
        return null;
    }

    /// <summary>By its bare name, in whatever namespace of the natives it stands.</summary>
    internal FuncSymbolNative? FindNative(string name) => FindNative(_types.ns, name);

    static FuncSymbolNative? FindNative(Namespace scope, string name)
    {
        if (scope.Resolve(name) is FuncSymbolNative found)
            return found;
        for (int i = 0; i < scope.members.Count; i++)
            if (scope.members[i] is Namespace nested && FindNative(nested, name) is { } inner)
                return inner;
        return null;
    }
}

/// <summary>A function of a script while it is being compiled.</summary>
sealed class FunctionUnit(FunctionNode node, FuncSymbolScript symbol, CompiledUnit module)
{
    public FunctionNode Node { get; } = node;
    public FuncSymbolScript Symbol { get; } = symbol;
    public CompiledUnit Module { get; } = module;
    public bool Waits { get; set; }
}

sealed class CompiledUnit(Compiler compiler, ModuleNode node)
{
    readonly Dictionary<string, FunctionUnit> _functions = [];
    readonly Dictionary<string, VariableSymbol> _variables = [];
    readonly Module _module = new(compiler.Types, node.Name, node.File);
    readonly List<Const> _constants = [];
    readonly Dictionary<Const, int> _constantIndex = [];
    Namespace _scope = null!;
    byte[] _init = [];

    public Compiler Compiler => compiler;
    public ModuleNode Node => node;
    public ByteWriter Code { get; } = new();
    public Ip2SrcLine Lines { get; } = new();

    public FunctionUnit? Function(string name) => _functions.GetValueOrDefault(name);

    public VariableSymbol? Variable(string name) => _variables.GetValueOrDefault(name);

    public void Declare()
    {
        _scope = new Namespace(_module, node.Name);
        _module.ns.members.Add(_scope);
        foreach (var (name, place) in node.Imports)
            if (!compiler.Units.ContainsKey(name))
                compiler.Report(node, place, $"there is no module \"{name}\"");
        foreach (var variable in node.Variables)
            foreach (string name in variable.Names)
            {
                var type = variable.Type == null ? GuessType(variable.Value) : Resolve(variable.Type);
                var symbol = new VariableSymbol(null, name, new(type));
                if (_variables.TryAdd(name, symbol))
                    _scope.Define(symbol);
                else
                    compiler.Report(node, variable.Place, $"\"{name}\" is declared twice");
            }
        foreach (var function in node.Functions)
        {
            var symbol = MakeFunction(function);
            if (_functions.TryAdd(function.Name, new(function, symbol, this)) && !_variables.ContainsKey(function.Name))
                _scope.Define(symbol);
            else
                compiler.Report(node, function.Place, $"\"{function.Name}\" is declared twice");
        }
    }

    public FuncSymbolScript MakeFunction(FunctionNode function)
    {
        Proxy<IType> result = function.Results.Count switch
        {
            0 => new(Types.Void),
            1 => new(Resolve(function.Results[0])),
            _ => new(new TupleType(function.Results.Select(type => new Proxy<IType>(Resolve(type))))),
        };
        var symbol = new FuncSymbolScript { name = function.Name, signature = new FuncSignature(FuncSignatureAttrib.None, result) };
        foreach (var argument in function.Arguments)
        {
            var type = new Proxy<IType>(Resolve(argument.Type));
            if (symbol.Resolve(argument.Name) != null)
            {
                compiler.Report(node, argument.Place, $"two arguments are called \"{argument.Name}\"");
                continue;
            }
            symbol.Define(new FuncArgSymbol(argument.Name, type));
            symbol.signature.AddArg(type);
            if (argument.Default != null)
                symbol.default_args_num++;
            else if (symbol.default_args_num > 0)
                compiler.Report(node, argument.Place, "arguments with defaults come last");
        }
        symbol.signature.default_args_num = symbol.default_args_num;
        return symbol;
    }

    /// <summary>A function waits when it says so, or calls one that does.</summary>
    public void FindWhatWaits()
    {
        foreach (var function in _functions.Values)
            if (Waits.In(this, function.Node.Body, []))
            {
                function.Waits = true;
                function.Symbol.attribs |= FuncAttrib.Coro;
            }
    }

    public void EmitBodies()
    {
        foreach (var function in _functions.Values)
            new FunctionEmitter(this, function.Symbol).Emit(function.Node);
        Code.Byte((byte)Opcodes.ExitFrame);
        EmitInit();
    }

    public CompiledModule Finish() =>
        new(_module, GlobalCount, [.. node.Imports.Select(import => import.Name)], _constants, _init, Code.Written.ToArray(), Lines);

    int GlobalCount => _variables.Count + node.Imports.Sum(import => compiler.Units.TryGetValue(import.Name, out var unit) ? unit._variables.Count : 0);

    /// <summary>Own globals first, then those of each import, in order.</summary>
    public int GlobalIndex(CompiledUnit owner, VariableSymbol variable)
    {
        if (owner == this)
            return variable.scope_idx;
        int index = _variables.Count;
        foreach (var (name, _) in node.Imports)
        {
            var unit = compiler.Units[name];
            if (unit == owner)
                return index + variable.scope_idx;
            index += unit._variables.Count;
        }
        return -1;
    }

    public bool Imports(string name) => node.Imports.Exists(import => import.Name == name);

    public int Constant(Const value)
    {
        if (_constantIndex.TryGetValue(value, out int index))
            return index;
        _constantIndex.Add(value, _constants.Count);
        _constants.Add(value);
        return _constants.Count - 1;
    }

    public int Constant(IType type)
    {
        for (int i = 0; i < _constants.Count; i++)
            if (_constants[i].type == ConstType.ITYPE && _constants[i].Type!.Equals(type))
                return i;
        _constants.Add(new(new Proxy<IType>(type)));
        return _constants.Count - 1;
    }

    public IType Resolve(TypeNode type)
    {
        switch (type)
        {
            case ArrayType array:
                return new GenericArrayTypeSymbol(null, new(Resolve(array.Item)));
            case MapType map:
                return new GenericMapTypeSymbol(null, new(Resolve(map.Key)), new(Resolve(map.Value)));
            case FunctionType function:
                return new FuncSignature(function.Waits ? FuncSignatureAttrib.Coro : FuncSignatureAttrib.None,
                    new(function.Result == null ? Types.Void : Resolve(function.Result)), function.Arguments.Select(argument => new Proxy<IType>(Resolve(argument))));
            default:
                string name = ((NamedType)type).Name;
                if (compiler.FindType(name) is { } found)
                    return found;
                compiler.Report(node, type.Place, $"there is no type \"{name}\"");
                return Types.Any;
        }
    }

    static IType GuessType(Expression? value) => value switch
    {
        NumberLiteral { IsFloat: true } => Types.Float,
        NumberLiteral => Types.Int,
        TextLiteral => Types.String,
        BoolLiteral => Types.Bool,
        _ => Types.Any,
    };

    /// <summary>First values of the module's variables: a short run of instructions of its own.</summary>
    void EmitInit()
    {
        var code = new ByteWriter();
        foreach (var variable in node.Variables)
        {
            var symbol = _variables[variable.Names[0]];
            int slot = symbol.scope_idx;
            code.Byte((byte)Opcodes.DeclVar);
            code.Number(slot, 1);
            code.Number(Constant(symbol.GetIType()!), 3);
            switch (variable.Value)
            {
                case null:
                    continue;
                case ArrayLiteral { Items.Count: 0 } or MapLiteral { Items.Count: 0 }:
                    code.Byte((byte)Opcodes.New);
                    code.Number(Constant(symbol.GetIType()!), 3);
                    break;
                case NumberLiteral number: Push(new(number.IsFloat ? ConstType.FLT : ConstType.INT, number.Value, "")); break;
                case UnaryExpression { Operator: "-", Operand: NumberLiteral number }: Push(new(ConstType.FLT, -number.Value, "")); break;
                case TextLiteral text: Push(new(text.Value)); break;
                case BoolLiteral flag: Push(new(ConstType.BOOL, flag.Value ? 1 : 0, "")); break;
                case NullLiteral: Push(Const.Nil); break;
                default:
                    compiler.Report(node, variable.Place, "a module's variable begins with a plain value, [] or [:]");
                    continue;
            }
            code.Byte((byte)Opcodes.SetVar);
            code.Number(slot, 1);
        }
        _init = code.Written.ToArray();

        void Push(Const value)
        {
            code.Byte((byte)Opcodes.Constant);
            code.Number(Constant(value), 3);
        }
    }
}

/// <summary>Whether code can take more than one tick.</summary>
static class Waits
{
    public static bool In(CompiledUnit unit, object? node, HashSet<FunctionNode> seen) => node switch
    {
        null => false,
        YieldStatement or ParallelStatement => true,
        BlockStatement block => block.Body.Exists(inner => In(unit, inner, seen)),
        VariableStatement variable => In(unit, variable.Value, seen),
        AssignStatement assign => In(unit, assign.Value, seen) || assign.Targets.Exists(target => In(unit, target, seen)),
        ExpressionStatement expression => In(unit, expression.Value, seen),
        IfStatement choice => In(unit, choice.Condition, seen) || In(unit, choice.Then, seen) || In(unit, choice.Else, seen),
        WhileStatement loop => In(unit, loop.Condition, seen) || In(unit, loop.Body, seen),
        ForStatement loop => In(unit, loop.Source, seen) || In(unit, loop.End, seen) || In(unit, loop.Body, seen),
        ReturnStatement result => result.Values.Exists(value => In(unit, value, seen)),
        MemberExpression member => In(unit, member.Subject, seen),
        IndexExpression index => In(unit, index.Subject, seen) || In(unit, index.Index, seen),
        UnaryExpression unary => In(unit, unary.Operand, seen),
        BinaryExpression binary => In(unit, binary.Left, seen) || In(unit, binary.Right, seen),
        CastExpression cast => In(unit, cast.Operand, seen),
        ArrayLiteral array => array.Items.Exists(item => In(unit, item, seen)),
        CallExpression call => call.Arguments.Exists(argument => In(unit, argument, seen)) || Called(unit, call, seen),
        _ => false,
    };

    static bool Called(CompiledUnit unit, CallExpression call, HashSet<FunctionNode> seen)
    {
        var function = call.Function switch
        {
            NameExpression name => unit.Function(name.Name),
            MemberExpression { Subject: NameExpression module } member when unit.Compiler.Units.TryGetValue(module.Name, out var other) => other.Function(member.Name),
            _ => null,
        };
        if (function != null)
            return function.Waits || seen.Add(function.Node) && In(function.Module, function.Node.Body, seen);
        return call.Function switch
        {
            NameExpression name => unit.Compiler.FindNative(name.Name) is { } native && (native.attribs & FuncAttrib.Coro) != 0,
            MemberExpression member => In(unit, member.Subject, seen),
            _ => false,
        };
    }
}
