// Writes the code of one function. Statements leave the operand stack as they found it; an expression leaves its values,
// of several the first on top. Locals are numbered slots; the last slot holds what the caller said about the arguments.
using quill;

namespace Korvel.Content.Quill;

sealed partial class FunctionEmitter(CompiledUnit unit, FuncSymbolScript function)
{
    const int MostLocals = 63;

    readonly Dictionary<string, (int Slot, IType Type)> _captured = [];
    readonly List<Dictionary<string, (int Slot, IType Type)>> _scopes = [[]];
    readonly Stack<(List<int> Breaks, List<int> Continues)> _loops = new();
    int _slots, _mostSlots;

    /// <summary>Deferred code runs when everything else is over, so the variables that it may name keep their slots.</summary>
    int _keptSlots;

    /// <summary>So often something has waited or returned.</summary>
    int _exits;

    ByteWriter Code => unit.Code;

    public void Emit(FunctionNode node)
    {
        function.ip_addr = Code.Length;
        Op(Opcodes.InitFrame);
        int count = Code.Length;
        Code.Byte(0);
        int defaults = 0;
        foreach (var argument in node.Arguments)
        {
            var type = unit.Resolve(argument.Type);
            int slot = Declare(argument.Name, type, argument.Place);
            if (argument.Default != null)
            {
                Op(Opcodes.DefArg);
                Code.Number(defaults++, 1);
                int skip = Code.Length;
                Code.Number(0, 2);
                Convert(Value(argument.Default, type), type, argument.Place);
                Code.Patch(skip, Code.Length - skip - 2, 2);
            }
            Op(Opcodes.ArgVar);
            Code.Number(slot, 1);
        }
        Statement(node.Body);
        Op(Opcodes.Return);
        if (_mostSlots > MostLocals)
            Report(node.Place, $"the function has more than {MostLocals} variables at once");
        Code.Patch(count, _mostSlots + 1, 1);
        function.local_vars_num = _mostSlots;
    }

    void Statement(Statement? statement)
    {
        if (statement == null)
            return;
        int before = Code.Length;
        switch (statement)
        {
            case BlockStatement block:
                int slots = _slots;
                _scopes.Add([]);
                foreach (var inner in block.Body)
                    Statement(inner);
                EndScope(slots);
                break;
            case VariableStatement variable: Variable(variable); break;
            case AssignStatement assign: Assign(assign); break;
            case ExpressionStatement expression: Discard(Value(expression.Value, null, mayBeNothing: true)); break;
            case IfStatement choice: If(choice); break;
            case WhileStatement loop: While(loop); break;
            case ForStatement loop: For(loop); break;
            case ReturnStatement result: Return(result); break;
            case BreakStatement leave: Leave(leave); break;
            case YieldStatement:
                _exits++;
                Op(Opcodes.CallNative);
                Code.Number(0, 3);
                Code.Number(0, 4);
                break;
            case DeferStatement defer:
                _keptSlots = _slots;
                Block(BlockType.DEFER, () => Statement(defer.Body));
                break;
            case ParallelStatement group: Parallel(group); break;
        }
        if (Code.Length > before && statement is not BlockStatement)
            unit.Lines.Add(Code.Length - 1, statement.Place.Line);
    }

    void Variable(VariableStatement variable)
    {
        var wanted = variable.Type == null ? null : unit.Resolve(variable.Type);
        if (variable.Names.Count == 1)
        {
            var type = wanted;
            if (variable.Value != null)
            {
                var given = Value(variable.Value, wanted);
                type ??= given == Types.Null ? Types.Any : given;
                Convert(given, type, variable.Place);
            }
            if (type == null)
            {
                Report(variable.Place, $"\"{variable.Names[0]}\" needs a type or a value");
                type = Types.Any;
            }
            int slot = Begin(variable.Names[0], type, variable.Place);
            if (variable.Value != null)
                Set(slot);
            return;
        }
        var results = ResultsOf(variable.Value == null ? Types.Void : Value(variable.Value, null));
        if (results.Count != variable.Names.Count)
            Report(variable.Place, $"{variable.Names.Count} variables, but {results.Count} values");
        for (int i = 0; i < variable.Names.Count; i++)
        {
            var type = i < results.Count ? results[i] : Types.Any;
            Set(Begin(variable.Names[i], type, variable.Place));
        }
    }

    void Assign(AssignStatement assign)
    {
        if (assign.Targets.Count > 1)
        {
            var results = ResultsOf(Value(assign.Value, null));
            if (results.Count != assign.Targets.Count)
                Report(assign.Place, $"{assign.Targets.Count} variables, but {results.Count} values");
            foreach (var target in assign.Targets)
                Store(target);
            return;
        }
        var only = assign.Targets[0];
        var wanted = TypeOfTarget(only);
        if (assign.Operator == "=")
            Convert(Value(assign.Value, wanted), wanted, assign.Place);
        else
            Convert(Value(new BinaryExpression(assign.Place, assign.Operator[..1], only, assign.Value), wanted), wanted, assign.Place);
        Store(only);
    }

    /// <summary>Takes the top value into a variable, a field or an element.</summary>
    void Store(Expression target)
    {
        switch (target)
        {
            case NameExpression name when FindLocal(name.Name) is { } local:
                Set(local.Slot);
                break;
            case NameExpression name when unit.Variable(name.Name) is { } variable:
                Op(Opcodes.SetGVar);
                Code.Number(unit.GlobalIndex(unit, variable), 3);
                break;
            case MemberExpression member when GlobalOf(member) is { } global:
                Op(Opcodes.SetGVar);
                Code.Number(global.Index, 3);
                break;
            case MemberExpression member:
                var subject = Value(member.Subject, null);
                if (FindMember(subject, member.Name) is FieldSymbol { setter: not null } field)
                {
                    Op(Opcodes.SetAttr);
                    Code.Number(IndexOf(subject, field), 2);
                }
                else
                    Report(member.Place, $"{NameOf(subject)} has no field \"{member.Name}\" that can be written");
                break;
            case IndexExpression index:
                var container = Value(index.Subject, null);
                Value(index.Index, (container as MapTypeSymbol)?.key_type.Get());
                Op(container is MapTypeSymbol ? Opcodes.MapIdxW : Opcodes.ArrIdxW);
                break;
            default:
                Report(target.Place, target is NameExpression unknown ? $"there is no variable \"{unknown.Name}\"" : "this cannot be written");
                Op(Opcodes.Pop);
                break;
        }
    }

    IType? TypeOfTarget(Expression target) => target switch
    {
        NameExpression name => FindLocal(name.Name)?.Type ?? unit.Variable(name.Name)?.GetIType(),
        MemberExpression member when GlobalOf(member) is { } global => global.Type,
        MemberExpression member => (FindMember(TypeOnly(member.Subject), member.Name) as FieldSymbol)?.GetIType(),
        IndexExpression index => TypeOnly(index.Subject) switch
        {
            ArrayTypeSymbol array => array.item_type.Get(),
            MapTypeSymbol map => map.val_type.Get(),
            _ => null,
        },
        _ => null,
    };

    /// <summary>The type of an expression whose code is not wanted yet: it is written and taken back.</summary>
    IType TypeOnly(Expression expression)
    {
        int before = Code.Length;
        var type = Value(expression, null);
        Code.Cut(before);
        return type;
    }

    void If(IfStatement choice)
    {
        Condition(choice.Condition);
        int toElse = Jump(Opcodes.JumpZ);
        Statement(choice.Then);
        if (choice.Else == null)
        {
            Land(toElse);
            return;
        }
        int toEnd = Jump(Opcodes.Jump);
        Land(toElse);
        Statement(choice.Else);
        Land(toEnd);
    }

    void While(WhileStatement loop)
    {
        int start = Code.Length, exits = _exits;
        Condition(loop.Condition);
        int toEnd = Jump(Opcodes.JumpZ);
        _loops.Push(([], []));
        Statement(loop.Body);
        var (breaks, continues) = _loops.Pop();
        if (loop.Condition is BoolLiteral { Value: true } && breaks.Count == 0 && exits == _exits)
            Report(loop.Place, "this loop never ends and never waits: it needs a yield, a Wait or a break");
        continues.ForEach(Land);
        JumpBack(start);
        Land(toEnd);
        breaks.ForEach(Land);
    }

    void For(ForStatement loop)
    {
        int slots = _slots;
        _scopes.Add([]);
        int index = Begin("$index", Types.Int, loop.Place), end = Begin("$end", Types.Any, loop.Place);
        var source = Value(loop.Source, null);
        IType item = Types.Int;
        if (loop.End != null)
        {
            Set(index);
            Value(loop.End, Types.Int);
            Set(end);
        }
        else
        {
            Set(end);
            Push(new Const(ConstType.INT, 0, ""));
            Set(index);
            item = source switch
            {
                ArrayTypeSymbol array => array.item_type.Get()!,
                ClassSymbol list when list.Resolve("At") is FuncSymbol at => at.GetReturnType()!,
                _ => Types.Void,
            };
            if (item == Types.Void)
                Report(loop.Source.Place, $"a list was expected, not {NameOf(source)}");
        }
        int variable = Declare(loop.Name, item, loop.Place), start = Code.Length;
        Get(index);
        Get(end);
        if (loop.End == null)
        {
            Op(Opcodes.GetAttr);
            Code.Number(IndexOf(source, FindMember(source, "Count")), 2);
        }
        Op(Opcodes.LT);
        int toEnd = Jump(Opcodes.JumpZ);
        if (loop.End != null)
            Get(index);
        else
        {
            Get(end);
            Get(index);
            if (source is ArrayTypeSymbol)
                Op(Opcodes.ArrIdx);
            else
                CallMember(source, FindMember(source, "At")!, 1);
        }
        Begin(variable, item);
        Set(variable);
        _loops.Push(([], []));
        Statement(loop.Body);
        var (breaks, continues) = _loops.Pop();
        continues.ForEach(Land);
        Op(Opcodes.Inc);
        Code.Number(index, 1);
        JumpBack(start);
        Land(toEnd);
        breaks.ForEach(Land);
        EndScope(slots);
    }

    /// <summary>All branches run at the same time, so each has slots of its own.</summary>
    void Parallel(ParallelStatement group)
    {
        int slots = _slots, most = _mostSlots;
        Block(group.WaitsForAll ? BlockType.PARAL_ALL : BlockType.PARAL, () =>
        {
            foreach (var branch in group.Branches)
            {
                _mostSlots = _slots;
                Block(BlockType.SEQ, () => Statement(branch));
                _slots = _mostSlots;
            }
        });
        _mostSlots = Math.Max(most, _mostSlots);
        _slots = Math.Max(slots, _keptSlots);
    }

    void EndScope(int slots)
    {
        _scopes.RemoveAt(_scopes.Count - 1);
        _slots = Math.Max(slots, _keptSlots);
    }

    void Return(ReturnStatement result)
    {
        _exits++;
        var wanted = ResultsOf(function.GetReturnType() ?? Types.Void);
        if (result.Values.Count != wanted.Count && !(result.Values.Count == 1 && wanted.Count > 1))
        {
            Report(result.Place, $"the function gives {wanted.Count} values, not {result.Values.Count}");
            return;
        }
        if (result.Values.Count == 0)
        {
            Op(Opcodes.Return);
            return;
        }
        // The first of several results ends on top, so they are made from the last to the first.
        for (int i = result.Values.Count - 1; i >= 0; i--)
        {
            var type = result.Values.Count == 1 && wanted.Count > 1 ? function.GetReturnType() : wanted[i];
            Convert(Value(result.Values[i], type), type, result.Values[i].Place);
        }
        Op(Opcodes.ReturnVal);
        Code.Number(wanted.Count, 1);
    }

    void Leave(BreakStatement leave)
    {
        if (!_loops.TryPeek(out var loop))
            Report(leave.Place, $"{(leave.IsContinue ? "continue" : "break")} stands in no loop");
        else
            (leave.IsContinue ? loop.Continues : loop.Breaks).Add(Jump(Opcodes.Jump));
    }

    void Block(BlockType type, Action body)
    {
        Op(Opcodes.Block);
        Code.Byte((byte)type);
        int size = Code.Length;
        Code.Number(0, 2);
        body();
        Code.Patch(size, Code.Length - size - 2, 2);
    }

    void Condition(Expression condition)
    {
        var type = Value(condition, Types.Bool);
        if (type != Types.Bool && type != Types.Any)
            Report(condition.Place, $"a condition was expected, not {NameOf(type)}");
    }

    void Discard(IType type)
    {
        for (int i = ResultsOf(type).Count; i > 0; i--)
            Op(Opcodes.Pop);
    }

    int Declare(string name, IType type, Place place)
    {
        int slot = _slots++;
        _mostSlots = Math.Max(_mostSlots, _slots);
        if (!_scopes[^1].TryAdd(name, (slot, type)))
            Report(place, $"\"{name}\" is declared twice");
        return slot;
    }

    /// <summary>
    /// Declares a variable in a value of its own: whatever function captured the slot's former variable keeps that one.
    /// </summary>
    int Begin(string name, IType type, Place place)
    {
        int slot = Declare(name, type, place);
        Begin(slot, type);
        return slot;
    }

    void Begin(int slot, IType type)
    {
        Op(Opcodes.DeclVar);
        Code.Number(slot, 1);
        Code.Number(unit.Constant(type), 3);
    }

    (int Slot, IType Type)? FindLocal(string name)
    {
        for (int i = _scopes.Count - 1; i >= 0; i--)
            if (_scopes[i].TryGetValue(name, out var found))
                return found;
        return _captured.TryGetValue(name, out var captured) ? captured : null;
    }

    void Set(int slot)
    {
        Op(Opcodes.SetVar);
        Code.Number(slot, 1);
    }

    void Get(int slot)
    {
        Op(Opcodes.GetVar);
        Code.Number(slot, 1);
    }

    void Push(Const value)
    {
        Op(Opcodes.Constant);
        Code.Number(unit.Constant(value), 3);
    }

    /// <summary>A jump ahead; <see cref="Land"/> says where to.</summary>
    int Jump(Opcodes opcode)
    {
        Op(opcode);
        Code.Number(0, 2);
        return Code.Length - 2;
    }

    void Land(int jump) => Code.Patch(jump, Code.Length - jump - 2, 2);

    void JumpBack(int start)
    {
        Op(Opcodes.Jump);
        Code.Number(start - (Code.Length + 2), 2);
    }

    void Op(Opcodes opcode) => Code.Byte((byte)opcode);

    void Report(Place place, string message) => unit.Compiler.Report(unit.Node, place, message);

    static List<IType> ResultsOf(IType type) => type == Types.Void ? [] : type is TupleType tuple ? [.. tuple.items.Select(item => item.Get()!)] : [type];

    static string NameOf(IType? type) => type?.GetName() ?? "nothing";
}
