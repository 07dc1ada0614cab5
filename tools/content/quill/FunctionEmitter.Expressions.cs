using quill;

namespace Korvel.Content.Quill;

sealed partial class FunctionEmitter
{
    /// <summary>Writes the code that leaves a value on the stack; gives its type.</summary>
    /// <param name="wanted">What is expected there: bare members of enumerations and empty lists need to know.</param>
    IType Value(Expression expression, IType? wanted, bool mayBeNothing = false)
    {
        var type = ValueOf(expression, wanted);
        if (type != Types.Void || mayBeNothing)
            return type;
        Report(expression.Place, "this gives no value");
        return Types.Any;
    }

    IType ValueOf(Expression expression, IType? wanted)
    {
        switch (expression)
        {
            case NumberLiteral number:
                Push(new(number.IsFloat ? ConstType.FLT : ConstType.INT, number.Value, ""));
                return number.IsFloat ? Types.Float : Types.Int;
            case TextLiteral text:
                Push(new Const(text.Value));
                return Types.String;
            case BoolLiteral flag:
                Push(new(ConstType.BOOL, flag.Value ? 1 : 0, ""));
                return Types.Bool;
            case NullLiteral:
                Push(Const.Nil);
                return Types.Null;
            case NameExpression name: return Name(name, wanted);
            case MemberExpression member: return Member(member, wanted);
            case CallExpression call: return Call(call);
            case UnaryExpression unary: return Unary(unary);
            case BinaryExpression binary: return Binary(binary);
            case CastExpression cast: return Cast(cast);
            case IndexExpression index: return Index(index);
            case ArrayLiteral array: return Array(array, wanted);
            case MapLiteral map: return Map(map, wanted);
            case LambdaExpression lambda: return Lambda(lambda);
            case NewExpression made:
                var type = unit.Resolve(made.Type);
                if (type is not ClassSymbol { creator: not null })
                    Report(made.Place, $"a {NameOf(type)} cannot be made here");
                Op(Opcodes.New);
                Code.Number(unit.Constant(type), 3);
                return type;
            default:
                throw new NotSupportedException(expression.GetType().Name);
        }
    }

    IType Name(NameExpression name, IType? wanted)
    {
        if (FindLocal(name.Name) is { } local)
        {
            Get(local.Slot);
            return local.Type;
        }
        if (Capture(name.Name) is { } captured)
        {
            Get(captured.Slot);
            return captured.Type;
        }
        if (unit.Variable(name.Name) is { } variable)
        {
            Op(Opcodes.GetGVar);
            Code.Number(variable.scope_idx, 3);
            return variable.GetIType()!;
        }
        if (unit.Function(name.Name) is { } function)
            return FunctionValue(function);
        if (wanted is EnumSymbol expected && expected.Resolve(name.Name) is EnumItemSymbol item)
        {
            Push(new(ConstType.INT, item.val, ""));
            return expected;
        }
        if (unit.Compiler.FindNative(name.Name) is { } native)
        {
            Op(Opcodes.GetFuncNative);
            Code.Number(native.scope_idx, 3);
            return native.signature;
        }
        Report(name.Place, wanted is EnumSymbol
            ? $"{NameOf(wanted)} has no member \"{name.Name}\", and there is no variable of that name"
            : $"there is no variable or function \"{name.Name}\"");
        Push(Const.Nil);
        return Types.Any;
    }

    IType FunctionValue(FunctionUnit function)
    {
        Op(Opcodes.GetFunc);
        Code.Number(ConstantOf(function), 3);
        return function.Symbol.signature;
    }

    int ConstantOf(FunctionUnit function) => unit.Constant(new Const(new Proxy<INamed>(function.Symbol)));

    (int Index, IType Type)? GlobalOf(MemberExpression member)
    {
        if (member.Subject is not NameExpression module || FindLocal(module.Name) != null || !unit.Compiler.Units.TryGetValue(module.Name, out var other)
            || other.Variable(member.Name) is not { } variable)
            return null;
        if (!unit.Imports(module.Name))
            Report(member.Place, $"import {module.Name} to use its variables");
        return (unit.GlobalIndex(other, variable), variable.GetIType()!);
    }

    IType Member(MemberExpression member, IType? wanted)
    {
        if (member.Subject is NameExpression name && FindLocal(name.Name) == null && unit.Variable(name.Name) == null)
        {
            if (GlobalOf(member) is { } global)
            {
                Op(Opcodes.GetGVar);
                Code.Number(global.Index, 3);
                return global.Type;
            }
            if (unit.Compiler.Units.TryGetValue(name.Name, out var other) && other.Function(member.Name) is { } function)
                return FunctionValue(function);
            if (unit.Compiler.FindType(name.Name) is EnumSymbol type && type.Resolve(member.Name) is EnumItemSymbol item)
            {
                Push(new(ConstType.INT, item.val, ""));
                return type;
            }
        }
        var subject = Value(member.Subject, null);
        if (FindMember(subject, member.Name) is FieldSymbol { getter: not null } field)
        {
            Op(Opcodes.GetAttr);
            Code.Number(IndexOf(subject, field), 2);
            return field.GetIType()!;
        }
        Report(member.Place, $"{NameOf(subject)} has no field \"{member.Name}\"");
        return Types.Any;
    }

    IType Call(CallExpression call)
    {
        switch (call.Function)
        {
            case NameExpression name when FindLocal(name.Name) == null && Capture(name.Name) == null:
                if (unit.Function(name.Name) is { } own)
                    return CallScript(own, call);
                if (unit.Compiler.FindNative(name.Name) is { } native)
                    return CallNative(native, call);
                Report(name.Place, $"there is no function \"{name.Name}\"");
                return Types.Any;
            case MemberExpression { Subject: NameExpression module } member when FindLocal(module.Name) == null && unit.Compiler.Units.TryGetValue(module.Name, out var other):
                if (!unit.Imports(module.Name) && other != unit)
                    Report(module.Place, $"import {module.Name} to call its functions");
                if (other.Function(member.Name) is { } function)
                    return CallScript(function, call);
                Report(member.Place, $"module {module.Name} has no function \"{member.Name}\"");
                return Types.Any;
            case MemberExpression member:
                var subject = Value(member.Subject, null);
                if (FindMember(subject, member.Name) is FuncSymbol method)
                {
                    uint info = Arguments(method.name, method.signature, DefaultsOf(method), call);
                    CallMember(subject, method, info);
                    return method.GetReturnType()!;
                }
                Report(member.Place, $"{NameOf(subject)} has no function \"{member.Name}\"");
                return Types.Any;
            default:
                var signature = TypeOnly(call.Function) as FuncSignature;
                if (signature == null)
                {
                    Report(call.Place, "only functions can be called");
                    return Types.Any;
                }
                uint given = Arguments("the function", signature, 0, call);
                Value(call.Function, null);
                CountExit(signature.attribs.HasFlag(FuncSignatureAttrib.Coro));
                Op(Opcodes.CallPtr);
                Code.Number(given, 4);
                return signature.ret_type.Get()!;
        }
    }

    IType CallScript(FunctionUnit function, CallExpression call)
    {
        uint info = Arguments(function.Symbol.name, function.Symbol.signature, function.Symbol.default_args_num, call);
        CountExit(function.Waits);
        Op(Opcodes.CallFunc);
        Code.Number(ConstantOf(function), 3);
        Code.Number(info, 4);
        return function.Symbol.GetReturnType()!;
    }

    IType CallNative(FuncSymbolNative function, CallExpression call)
    {
        uint info = Arguments(function.name, function.signature, function.default_args_num, call);
        CountExit(function.attribs.HasFlag(FuncAttrib.Coro));
        Op(Opcodes.CallNative);
        Code.Number(function.scope_idx, 3);
        Code.Number(info, 4);
        return function.GetReturnType() ?? Types.Any;
    }

    void CallMember(IType subject, Symbol method, uint info)
    {
        Op(Opcodes.CallMethodNative);
        Code.Number(IndexOf(subject, method), 2);
        Code.Number(info, 4);
    }

    void CountExit(bool waits) => _exits += waits ? 1 : 0;

    static int DefaultsOf(FuncSymbol function) => (function as FuncSymbolNative)?.default_args_num ?? ((FuncSymbolScript)function).default_args_num;

    /// <summary>The word of a call: how many arguments there are, and which of those with a default were left out.</summary>
    uint Arguments(string name, FuncSignature signature, int defaults, CallExpression call)
    {
        int total = signature.arg_types.Count, given = call.Arguments.Count;
        if (given > total || given < total - defaults)
            Report(call.Place, $"{name} takes {(defaults > 0 ? $"{total - defaults} to {total}" : total)} arguments, not {given}");
        for (int i = 0; i < given; i++)
        {
            var type = i < total ? signature.arg_types[i].Get() : null;
            Convert(Value(call.Arguments[i], type), type, call.Arguments[i].Place);
        }
        uint info = (uint)given;
        for (int i = given; i < total; i++)
            info |= 1u << 6 + i - (total - defaults);
        return info;
    }

    IType Unary(UnaryExpression unary)
    {
        var type = Value(unary.Operand, null);
        Op(unary.Operator == "!" ? Opcodes.UnaryNot : Opcodes.UnaryNeg);
        return unary.Operator == "!" ? Types.Bool : type == Types.Int ? Types.Int : Types.Float;
    }

    IType Binary(BinaryExpression binary)
    {
        if (binary.Operator is "&&" or "||")
        {
            Condition(binary.Left);
            int decided = Jump(binary.Operator == "&&" ? Opcodes.JumpPeekZ : Opcodes.JumpPeekNZ);
            Op(Opcodes.Pop);
            Condition(binary.Right);
            Land(decided);
            return Types.Bool;
        }
        // A bare member of an enumeration may stand on either side: its type comes from the other.
        bool leftIsBare = binary.Left is NameExpression name && FindLocal(name.Name) == null && unit.Variable(name.Name) == null && Capture(name.Name) == null;
        var left = Value(binary.Left, leftIsBare ? TypeOnly(binary.Right) : null);
        if (left is ClassSymbol type && left != Types.String && type.Resolve(binary.Operator) is FuncSymbolNative overload)
        {
            var argument = overload.signature.arg_types[1].Get();
            Convert(Value(binary.Right, argument), argument, binary.Right.Place);
            Op(Opcodes.CallNative);
            Code.Number(overload.scope_idx, 3);
            Code.Number(2, 4);
            return overload.GetReturnType()!;
        }
        var right = Value(binary.Right, left);
        if (binary.Operator is "==" or "!=")
        {
            Op(binary.Operator == "==" ? Opcodes.Equal : Opcodes.NotEqual);
            return Types.Bool;
        }
        if (binary.Operator == "+" && (left == Types.String || right == Types.String))
        {
            if (right != Types.String)
                CastTo(Types.String);
            if (left != Types.String)
                Report(binary.Place, "a text can only be added to a text");
            Op(Opcodes.Add);
            return Types.String;
        }
        if (!IsNumber(left) || !IsNumber(right))
            Report(binary.Place, $"{NameOf(left)} {binary.Operator} {NameOf(right)} has no meaning");
        Op(binary.Operator switch
        {
            "+" => Opcodes.Add, "-" => Opcodes.Sub, "*" => Opcodes.Mul, "/" => Opcodes.Div, "%" => Opcodes.Mod,
            "<" => Opcodes.LT, "<=" => Opcodes.LTE, ">" => Opcodes.GT, _ => Opcodes.GTE,
        });
        return binary.Operator[0] is '<' or '>' ? Types.Bool : left == Types.Int && right == Types.Int && binary.Operator != "/" ? Types.Int : Types.Float;
    }

    IType Cast(CastExpression cast)
    {
        var type = unit.Resolve(cast.Type);
        Value(cast.Operand, null);
        if (cast.Operator == "is")
        {
            Op(Opcodes.TypeIs);
            Code.Number(unit.Constant(type), 3);
            return Types.Bool;
        }
        if (cast.Operator == "as" && type is ClassSymbol && type != Types.String)
        {
            Op(Opcodes.TypeAs);
            Code.Number(unit.Constant(type), 3);
            return type;
        }
        CastTo(type, force: cast.Operator == "as!");
        return type;
    }

    void CastTo(IType type, bool force = false)
    {
        Op(Opcodes.TypeCast);
        Code.Number(unit.Constant(type), 3);
        Code.Byte(force ? (byte)1 : (byte)0);
    }

    IType Index(IndexExpression index)
    {
        switch (Value(index.Subject, null))
        {
            case ArrayTypeSymbol array:
                Value(index.Index, Types.Int);
                Op(Opcodes.ArrIdx);
                return array.item_type.Get()!;
            case MapTypeSymbol map:
                Value(index.Index, map.key_type.Get());
                Op(Opcodes.MapIdx);
                return map.val_type.Get()!;
            case ClassSymbol list when list.Resolve("At") is FuncSymbol at:
                Value(index.Index, Types.Int);
                CallMember(list, at, 1);
                return at.GetReturnType()!;
            case var other:
                Report(index.Place, $"{NameOf(other)} has no elements");
                return Types.Any;
        }
    }

    IType Array(ArrayLiteral array, IType? wanted)
    {
        var type = wanted as ArrayTypeSymbol;
        if (type == null && array.Items.Count > 0)
        {
            var item = TypeOnly(array.Items[0]);
            type = new GenericArrayTypeSymbol(null, new(item == Types.Null ? Types.Any : item));
        }
        type ??= Types.Array;
        Op(Opcodes.New);
        Code.Number(unit.Constant(type), 3);
        foreach (var item in array.Items)
        {
            var wantedItem = type.item_type.Get();
            Convert(Value(item, wantedItem), wantedItem, item.Place);
            Op(Opcodes.ArrAddInplace);
        }
        return type;
    }

    IType Map(MapLiteral map, IType? wanted)
    {
        var type = wanted as MapTypeSymbol
            ?? (map.Items.Count > 0 ? new GenericMapTypeSymbol(null, new(TypeOnly(map.Items[0].Key)), new(TypeOnly(map.Items[0].Value))) : Types.Map);
        Op(Opcodes.New);
        Code.Number(unit.Constant(type), 3);
        foreach (var (key, value) in map.Items)
        {
            Convert(Value(key, type.key_type.Get()), type.key_type.Get(), key.Place);
            Convert(Value(value, type.val_type.Get()), type.val_type.Get(), value.Place);
            Op(Opcodes.MapAddInplace);
        }
        return type;
    }

    /// <summary>The body stands behind the instruction that makes it; variables from outside become its first locals.</summary>
    IType Lambda(LambdaExpression lambda)
    {
        var symbol = unit.MakeFunction(lambda.Function);
        if (Waits.In(unit, lambda.Function.Body, []))
            symbol.attribs |= FuncAttrib.Coro;
        Op(Opcodes.Lambda);
        int skip = Code.Length;
        Code.Number(0, 2);
        var inner = new FunctionEmitter(unit, symbol);
        foreach (var (name, place) in FreeNames.Of(lambda.Function))
            if (FindLocal(name) is { } local && !inner._captured.ContainsKey(name))
                inner._captured.Add(name, (inner.Declare("$" + name, local.Type, place), local.Type));
        inner.Emit(lambda.Function);
        Land(skip);
        foreach (var (name, captured) in inner._captured)
        {
            Op(Opcodes.UseUpval);
            Code.Number(FindLocal(name)!.Value.Slot, 1);
            Code.Number(captured.Slot, 1);
            Code.Byte(0);
        }
        return symbol.signature;
    }

    (int Slot, IType Type)? Capture(string name) => _captured.TryGetValue(name, out var captured) ? captured : null;

    Symbol? FindMember(IType type, string name) => (type as ClassSymbol)?.Resolve(name);

    static int IndexOf(IType type, Symbol? member) => member == null ? 0 : ((ClassSymbol)type).AllMembers.IndexOf(member.name);

    /// <summary>Says so when a value cannot stand where another type is wanted. Numbers pass for each other.</summary>
    void Convert(IType given, IType? wanted, Place place)
    {
        if (wanted == null || given == wanted || wanted == Types.Any || given == Types.Any || IsNumber(given) && IsNumber(wanted))
            return;
        if (given == Types.Null && !IsNumber(wanted) && wanted != Types.Bool || Types.Is(given, wanted))
            return;
        if (given is FuncSignature function && wanted is FuncSignature expected && expected.Equals(function))
            return;
        Report(place, $"{NameOf(wanted)} was expected, not {NameOf(given)}");
    }

    static bool IsNumber(IType type) => type == Types.Int || type == Types.Float || type is EnumSymbol || type == Types.Any;
}

/// <summary>Names that a function uses but does not declare.</summary>
static class FreeNames
{
    public static IEnumerable<(string Name, Place Place)> Of(FunctionNode function)
    {
        var used = new List<(string, Place)>();
        var declared = function.Arguments.Select(argument => argument.Name).ToHashSet();
        Walk(function.Body, used, declared);
        return used.Where(name => !declared.Contains(name.Item1)).DistinctBy(name => name.Item1);
    }

    static void Walk(object? node, List<(string, Place)> used, HashSet<string> declared)
    {
        switch (node)
        {
            case NameExpression name: used.Add((name.Name, name.Place)); break;
            case VariableStatement variable:
                variable.Names.ForEach(name => declared.Add(name));
                Walk(variable.Value, used, declared);
                break;
            case ForStatement loop:
                declared.Add(loop.Name);
                foreach (object? part in new object?[] { loop.Source, loop.End, loop.Body })
                    Walk(part, used, declared);
                break;
            case LambdaExpression lambda:
                Walk(lambda.Function.Body, used, declared);
                break;
            case Expression or Statement:
                foreach (var property in node.GetType().GetProperties())
                    if (property.GetIndexParameters().Length == 0)
                        WalkValue(property.GetValue(node), used, declared);
                break;
        }
    }

    static void WalkValue(object? value, List<(string, Place)> used, HashSet<string> declared)
    {
        if (value is Expression or Statement)
            Walk(value, used, declared);
        else if (value is System.Collections.IEnumerable list and not string)
            foreach (object? item in list)
                if (item is (Expression key, Expression inner))
                {
                    Walk(key, used, declared);
                    Walk(inner, used, declared);
                }
                else
                    WalkValue(item, used, declared);
    }
}
