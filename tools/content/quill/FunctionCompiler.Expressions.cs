using quill;

namespace Korvel.Content.Quill;

sealed partial class FunctionCompiler
{
    /// <param name="wanted">The expected type, or null. It decides the type of an empty list, for example.</param>
    Value Analyze(Expression expression, IType? wanted)
    {
        var value = expression switch
        {
            NumberLiteral number => Plain(number.IsFloat ? Types.Float : Types.Int, new(number.IsFloat ? ConstType.FLT : ConstType.INT, number.Value, "")),
            TextLiteral text => Text(text),
            BoolLiteral flag => Plain(Types.Bool, new(ConstType.BOOL, flag.Value ? 1 : 0, "")),
            NullLiteral => Plain(Types.Null, Const.Nil),
            NameExpression name => Name(name, wanted),
            MemberExpression member => Member(member),
            CallExpression call => Called(call),
            UnaryExpression unary => Unary(unary),
            BinaryExpression binary => Binary(binary),
            CastExpression cast => Cast(cast),
            IndexExpression index => Index(One(index.Subject, null), index),
            ArrayLiteral array => Array(array, wanted),
            MapLiteral map => Map(map, wanted),
            LambdaExpression lambda => Function(lambda.Function),
            _ => New((NewExpression)expression),
        };
        return value with
        {
            Write = () =>
            {
                Code.Line = expression.Position.Line;
                int depth = Code.Depth;
                value.Write();
                Code.Depth = depth + TypeRules.ResultsOf(value.Type).Count;
                if (Code.Depth == MostOperands)
                    Report(expression.Position, "this expression is too long; put a part of it into a variable");
            },
        };
    }

    /// <summary>Analyzes an expression that must have exactly one value.</summary>
    Value One(Expression expression, IType? wanted)
    {
        var value = Analyze(expression, wanted);
        int count = TypeRules.ResultsOf(value.Type).Count;
        return count == 1 ? value : Mistake(expression.Position, count == 0 ? "this gives no value" : $"this gives {count} values, but one was expected");
    }

    /// <summary>Analyzes an expression that must fit a type, and adds a cast if one is needed.</summary>
    Value Wanted(Expression expression, IType wanted)
    {
        var value = One(expression, wanted);
        Check(value.Type, wanted, expression.Position);
        if (value.Type is ClassSymbolNative given && wanted is ClassSymbolNative expected && !BeginsWith(given, expected))
            return As(value, expected);
        return value;
    }

    (Action Write, List<IType> Types) Several(Expression expression, int wanted)
    {
        var value = Analyze(expression, null);
        var types = TypeRules.ResultsOf(value.Type);
        if (types.Count != wanted)
        {
            if (value.Type != TypeRules.Wrong)
                Report(expression.Position, $"{Count(wanted, "value")} were expected, but this gives {types.Count}");
            types = [.. Enumerable.Repeat(TypeRules.Wrong, wanted)];
        }
        return (value.Write, types);
    }

    Value Condition(Expression expression)
    {
        var value = One(expression, Types.Bool);
        if (value.Type != Types.Bool && !TypeRules.IsUnknown(value.Type))
            Report(expression.Position, $"a condition was expected, not {TypeRules.NameOf(value.Type)}");
        return value;
    }

    void Check(IType given, IType wanted, Position position)
    {
        if (given is FuncSignature)
            CheckLater(Test);       // the complete type of a function is known only later
        else
            Test();

        void Test()
        {
            if (!TypeRules.Fits(given, wanted))
                Report(position, $"{TypeRules.NameOf(wanted)} was expected, not {TypeRules.NameOf(given)}");
        }
    }

    Value Mistake(Position position, string message)
    {
        Report(position, message);
        return Value.Wrong;
    }

    Value Text(TextLiteral text)
    {
        if (text.IsPart)
            _module.Compiler.AddPart(text.Value);
        else
            NoteName("", "", text);
        return Plain(Types.String, new(text.Value));
    }

    void NoteName(string function, string argument, TextLiteral text) =>
        _module.Compiler.Add(new NamedText(function, argument, text.Value, _module.Node.File, text.Position.Line, Place));

    Value Plain(IType type, Const constant) => new(type, () => Code.Push(constant)) { IsPlain = true };

    /// <summary>Writes a value, or a copy if the value could change before it is used.</summary>
    void WriteOwn(Value value, bool isEndangered)
    {
        value.Write();
        bool isOnlyChangedHere = value.Local is { IsCaptured: false } && !_hasBranches && !_hasDeferred;
        if (isEndangered && value.CanChangeLater && !isOnlyChangedHere)
            Code.Copy();
    }

    Value Read(Local local) => new(local.Type, () => Get(local)) { CanChangeLater = true, Local = local };

    Value Read(ModuleCompiler owner, VariableSymbol variable) =>
        new(variable.GetIType()!, () => Code.Op(Opcodes.GetGVar, _module.GlobalIndex(owner, variable), 3)) { CanChangeLater = true };

    Value Name(NameExpression name, IType? wanted)
    {
        if (FindValue(name) is { } found)
            return found;
        if (wanted is EnumSymbol expected && expected.Resolve(name.Name) is EnumItemSymbol item)
            return Member(expected, item);
        if (_module.Compiler.FindNative(name.Name) is { } native)
            return new(native.signature, () => Code.Op(Opcodes.GetFuncNative, native.scope_idx, 3));
        return Mistake(name.Position, wanted is EnumSymbol missed
            ? $"there is no variable \"{name.Name}\", and {missed.name} has no such member{Spelling.OneOf(name.Name, NamesIn(missed.members))}"
            : $"there is no variable or function \"{name.Name}\"");
    }

    static List<string> NamesIn(SymbolsStorage symbols) => [.. Enumerable.Range(0, symbols.Count).Select(i => symbols[i].name)];

    /// <summary>Finds the variable or function with this name. Returns null if there is neither.</summary>
    Value? FindValue(NameExpression name) =>
        Find(name.Name) is { } local ? Read(local)
        : _module.Variable(name.Name) is { } variable ? Read(_module, variable)
        : _module.Function(name.Name) is { } function ? Read(function)
        : null;

    Value Read(FuncSymbolScript function)
    {
        _module.Compiler.AddCall(Place, function.GetFullPath());
        return new(function.signature, () => Code.OfFunction(Opcodes.GetFunc, function));
    }

    Value Member(EnumSymbol type, EnumItemSymbol item) => Plain(type, new(ConstType.INT, item.val, ""));

    Value Member(MemberExpression member) => MemberOfName(member) ?? Field(One(member.Subject, null), member);

    /// <summary>Returns a member of a module or an enumeration. Returns null if the name before the dot is neither.</summary>
    Value? MemberOfName(MemberExpression member)
    {
        if (member.Subject is not NameExpression name || FindValue(name) != null)
            return null;
        if (_module.Compiler.Module(name.Name) is { } module)
        {
            if (module != _module && !_module.Imports(name.Name))
                return Mistake(name.Position, $"import {name.Name} to use what it has");
            return module.Variable(member.Name) is { } variable ? Read(module, variable)
                : module.Function(member.Name) is { } function ? Read(function)
                : Mistake(member.Position, $"module {name.Name} has no \"{member.Name}\"");
        }
        if (_module.Compiler.FindType(name.Name) is EnumSymbol type)
            return type.Resolve(member.Name) is EnumItemSymbol item ? Member(type, item)
                : Mistake(member.Position, $"{type.name} has no member \"{member.Name}\"" + Spelling.OneOf(member.Name, NamesIn(type.members)));
        return null;
    }

    /// <summary>Returns the end of a message about a missing member, such as "; did you mean ...?". May be empty.</summary>
    static string AdviceFor(IType type, string member)
    {
        if (type == Types.Any)
            return "; use as! to say what it is";
        return type is ClassSymbol known ? Spelling.Near(member, NamesIn(known.AllMembers)) : "";
    }

    Value Field(Value subject, MemberExpression member)
    {
        if (subject.Type == TypeRules.Wrong)
            return subject;
        if (subject.Type is not ClassSymbol type || type.Resolve(member.Name) is not FieldSymbol { getter: not null } field)
            return Mistake(member.Position, $"{TypeRules.NameOf(subject.Type)} has no field \"{member.Name}\"" + AdviceFor(subject.Type, member.Name));
        return new(TypeRules.TypeOf(field), () =>
        {
            subject.Write();
            Code.Line = member.Position.Line;
            WriteField(type, field);
        })
        {
            RunsCode = subject.RunsCode,
            WriteShared = field.getref == null ? null : () =>
            {
                (subject.WriteShared ?? subject.Write)();
                Code.Op(Opcodes.RefAttr, type.AllMembers.IndexOf(field.name), 2);
            },
        };
    }

    void WriteField(ClassSymbol type, FieldSymbol field) => Code.Op(Opcodes.GetAttr, IndexIn(type, field), 2);

    /// <summary>Returns the index of a member. For a member of a base class, first writes a cast to that class.</summary>
    int IndexIn(ClassSymbol type, Symbol member)
    {
        int index = type.AllMembers.IndexOf(member.name);
        if (index >= 0)
            return index;
        var owner = (ClassSymbol)member.scope!;
        Code.Cast(owner, force: true);
        return owner.AllMembers.IndexOf(member.name);
    }

    /// <summary>Whether the members of the given class begin with those of the expected class. Its values then need no cast.</summary>
    static bool BeginsWith(ClassSymbol given, ClassSymbol expected)
    {
        int last = expected.AllMembers.Count - 1;
        if (given == expected || last < 0)
            return true;
        return last < given.AllMembers.Count && given.AllMembers[last].name == expected.AllMembers[last].name;
    }

    Value As(Value value, IType type) => value with
    {
        Type = type, CanChangeLater = false, IsPlain = false, Local = null, WriteShared = null,
        Write = () =>
        {
            value.Write();
            Code.Cast(type, force: true);
        },
    };

    Value Unary(UnaryExpression unary)
    {
        if (unary.Operator == "!")
        {
            var condition = Condition(unary.Operand);
            return new(Types.Bool, () => { condition.Write(); Code.Op(Opcodes.UnaryNot); }) { RunsCode = condition.RunsCode, IsPlain = condition.IsPlain };
        }
        var value = One(unary.Operand, null);
        if (!TypeRules.IsNumber(value.Type))
            return Mistake(unary.Position, $"-{TypeRules.NameOf(value.Type)} has no meaning");
        return new(value.Type == Types.Int ? Types.Int : Types.Float, () => { value.Write(); Code.Op(Opcodes.UnaryNeg); })
        {
            RunsCode = value.RunsCode, IsPlain = value.IsPlain,
        };
    }

    Value Binary(BinaryExpression binary)
    {
        if (binary.Operator is "&&" or "||")
        {
            Value first = Condition(binary.Left), second = Condition(binary.Right);
            return new(Types.Bool, () =>
            {
                first.Write();
                int decided = Code.Jump(binary.Operator == "&&" ? Opcodes.JumpPeekZ : Opcodes.JumpPeekNZ);
                Code.Op(Opcodes.Pop);
                second.Write();
                Code.Land(decided);
            }) { RunsCode = first.RunsCode || second.RunsCode };
        }
        if (binary is { Operator: "==" or "!=", Left: CallExpression { Function: NameExpression called }, Right: TextLiteral text })
            NoteName(called.Name, "", text);
        // In BOSS == level.level_type, the type of the right side decides which enumeration BOSS belongs to.
        if (binary.Left is NameExpression name && FindValue(name) == null)
        {
            var right = One(binary.Right, null);
            return Binary(binary.Position, binary.Operator, One(binary.Left, right.Type), right);
        }
        var left = One(binary.Left, null);
        return Binary(binary.Position, binary.Operator, left, One(binary.Right, left.Type));
    }

    Value Binary(Position position, string sign, Value left, Value right)
    {
        if (left.Type == TypeRules.Wrong || right.Type == TypeRules.Wrong)
            return Value.Wrong with { Type = sign is "==" or "!=" or "<" or ">" or "<=" or ">=" ? Types.Bool : TypeRules.Wrong };
        if (Overload(position, sign, left, right) is { } own)
            return own;
        switch (sign)
        {
            case "==" or "!=":
                if (!TypeRules.CanBeEqual(left.Type, right.Type))
                    break;
                return Written(Types.Bool, sign == "==" ? Opcodes.Equal : Opcodes.NotEqual);
            case "+" when left.Type == Types.String || right.Type == Types.String:
                (left, right) = (Text(left, position), Text(right, position));
                return Written(Types.String, Opcodes.Add);
            default:
                if (!TypeRules.IsNumber(left.Type) || !TypeRules.IsNumber(right.Type))
                    break;
                bool isWhole = left.Type == Types.Int && right.Type == Types.Int && sign != "/";
                IType number = isWhole ? Types.Int : Types.Float;
                return Written(sign[0] is '<' or '>' ? Types.Bool : number, sign switch
                {
                    "+" => Opcodes.Add, "-" => Opcodes.Sub, "*" => Opcodes.Mul, "/" => Opcodes.Div, "%" => Opcodes.Mod,
                    "<" => Opcodes.LT, "<=" => Opcodes.LTE, ">" => Opcodes.GT, _ => Opcodes.GTE,
                });
        }
        return Mistake(position, $"{TypeRules.NameOf(left.Type)} {sign} {TypeRules.NameOf(right.Type)} has no meaning");

        Value Written(IType type, Opcodes opcode) => new(type, () =>
        {
            WriteOwn(left, right.RunsCode);
            right.Write();
            Code.Line = position.Line;
            Code.Op(opcode);
        }) { RunsCode = left.RunsCode || right.RunsCode, IsPlain = left.IsPlain && right.IsPlain };
    }

    /// <summary>Returns a call of the operator that the left side's class defines, or null.</summary>
    Value? Overload(Position position, string sign, Value left, Value right)
    {
        if (left.Type is not ClassSymbol type || left.Type == Types.String || right.Type == Types.Null)
            return null;
        if (sign == "+" && right.Type == Types.String)
            return null;
        bool isOpposite = sign == "!=" && type.Resolve(sign) == null;
        if (type.Resolve(isOpposite ? "==" : sign) is not FuncSymbolNative overload)
            return null;
        Check(right.Type, overload.signature.arg_types[1].Get()!, position);
        return new(overload.GetReturnType()!, () =>
        {
            WriteOwn(left, right.RunsCode);
            right.Write();
            Code.Line = position.Line;
            Code.CallNative(overload, 2);
            if (isOpposite)
                Code.Op(Opcodes.UnaryNot);
        }) { RunsCode = left.RunsCode || right.RunsCode };
    }

    /// <summary>Returns an expression that converts the value to text.</summary>
    Value Text(Value value, Position position)
    {
        var type = value.Type;
        if (type == Types.String)
            return value;
        if (type == Types.Null)
            return Plain(Types.String, new(""));
        Action after;
        if (type == Types.Bool)
            after = () =>
            {
                int toNo = Code.Jump(Opcodes.JumpZ);
                Code.Push("true");
                int toEnd = Code.Jump(Opcodes.Jump);
                Code.Land(toNo);
                Code.Push("false");
                Code.Land(toEnd);
            };
        else if (type is ClassSymbol self && self.Resolve("ToString") is FuncSymbolNative { signature.arg_types.Count: 0 } method)
            after = () => Code.CallMember(IndexIn(self, method), 0);
        else if (TypeRules.IsStruct(type))
            after = () => WriteParts((ClassSymbol)type);
        else if (TypeRules.IsNumber(type) || type is ClassSymbolNative { name: "Entity" })
            after = () => Code.Cast(Types.String);
        else
            return Mistake(position, $"{TypeRules.NameOf(type)} cannot be joined to a text");
        return new(Types.String, () =>
        {
            value.Write();
            after();
        }) { RunsCode = value.RunsCode };
    }

    /// <summary>Writes code that converts a vector or a color to text, such as (1, 2.5, 3).</summary>
    void WriteParts(ClassSymbol type) => InScope(() =>
    {
        var vector = new Local("", type);
        Begin(vector);
        Set(vector);
        Code.Push("(");
        string between = "";
        for (int i = 0; i < type.AllMembers.Count; i++)
            if (type.AllMembers[i] is FieldSymbol { setter: not null } part && part.GetIType() == Types.Float)
            {
                Code.Push(between);
                Code.Op(Opcodes.Add);
                Get(vector);
                WriteField(type, part);
                Code.Cast(Types.String);
                Code.Op(Opcodes.Add);
                between = ", ";
            }
        Code.Push(")");
        Code.Op(Opcodes.Add);
    });

    Value Cast(CastExpression cast)
    {
        var type = _module.Resolve(cast.Type);
        var value = One(cast.Operand, null);
        if (value.Type == TypeRules.Wrong || type == TypeRules.Wrong)
            return Value.Wrong;
        if (cast.Operator == "is")
            return Written(Types.Bool, () => Code.OfType(Opcodes.TypeIs, type));
        if (cast.Operator == "as" && type is ClassSymbol && type != Types.String)
            return Written(type, () => Code.OfType(Opcodes.TypeAs, type));
        if (type == Types.String && value.Type != Types.Any)
            return Text(value, cast.Position);
        bool isBoolOrNumber = type == Types.Bool || TypeRules.IsNumber(type);
        if (value.Type == Types.String && type != Types.Any && isBoolOrNumber)
            return Mistake(cast.Position, $"a text is no {TypeRules.NameOf(type)}");
        bool setsType = cast.Operator == "as!" && type != Types.Any;        // a number of the type "any" would look like null
        return Written(type, () => Code.Cast(type, force: setsType));

        Value Written(IType result, Action after) => new(result, () =>
        {
            value.Write();
            after();
        }) { RunsCode = value.RunsCode };
    }

    Value Index(Value subject, IndexExpression index, Value? known = null)
    {
        switch (subject.Type)
        {
            case ArrayTypeSymbol array:
                return Element(known ?? Wanted(index.Index, Types.Int), array.item_type.Get()!, () => Code.Op(Opcodes.ArrIdx), true);
            case MapTypeSymbol map:
                return Element(known ?? Wanted(index.Index, map.key_type.Get()!), map.val_type.Get()!, () => Code.Op(Opcodes.MapIdx), true);
            case ClassSymbol list when list.Resolve("At") is FuncSymbol at:
                return Element(known ?? Wanted(index.Index, Types.Int), at.GetReturnType()!, () => Code.CallMember(IndexIn(list, at), 1), false);
            default:
                return subject.Type == TypeRules.Wrong ? subject : Mistake(index.Position, $"{TypeRules.NameOf(subject.Type)} has no elements");
        }

        Value Element(Value at, IType type, Action find, bool isShared) => new(type, () =>
        {
            WriteOwn(subject, at.RunsCode);
            at.Write();
            Code.Line = index.Position.Line;
            find();
        }) { RunsCode = subject.RunsCode || at.RunsCode, CanChangeLater = isShared };
    }

    Value New(NewExpression made)
    {
        var type = _module.Resolve(made.Type);
        if (type is not ClassSymbol { creator: not null } symbol)
            return type == TypeRules.Wrong ? Value.Wrong : Mistake(made.Position, $"a {TypeRules.NameOf(type)} cannot be made here");
        return new(type, () =>
        {
            Code.OfType(Opcodes.New, type);
            if (type is not ClassSymbolScript)
                return;
            for (int i = 0; i < symbol.AllMembers.Count; i++)
                if (symbol.AllMembers[i] is FieldSymbol field && field.GetIType() is ArrayTypeSymbol or MapTypeSymbol)
                {
                    Code.OfType(Opcodes.New, field.GetIType()!);
                    Code.Op(Opcodes.SetAttrInplace, i, 2);
                }
        }) { IsPlain = true };
    }

    Value Array(ArrayLiteral array, IType? wanted)
    {
        if (wanted is not ArrayTypeSymbol && array.Items.Count == 0)
            return new(Types.Array, () => Code.OfType(Opcodes.New, Types.Array)) { IsPlain = true };
        var items = new List<Value>();
        var type = wanted as ArrayTypeSymbol;
        foreach (var item in array.Items)
        {
            if (type == null)
            {
                items.Add(One(item, null));
                type = new GenericArrayTypeSymbol(null, new(items[0].Type == Types.Null ? Types.Any : items[0].Type));
            }
            else
                items.Add(Wanted(item, type.item_type.Get()!));
        }
        return new(type!, () =>
        {
            Code.OfType(Opcodes.New, type!);
            foreach (var item in items)
            {
                item.Write();
                Code.Op(Opcodes.ArrAddInplace);
                Code.Depth--;
            }
        }) { RunsCode = items.Exists(item => item.RunsCode), IsPlain = items.TrueForAll(item => item.IsPlain) };
    }

    Value Map(MapLiteral map, IType? wanted)
    {
        var type = wanted as MapTypeSymbol;
        if (type == null && map.Items.Count == 0)
            return Mistake(map.Position, "an empty map does not say what is in it; give the variable a type: var ages: [string]int = [:]");
        var pairs = new List<(Value Key, Value Value)>();
        foreach (var (key, value) in map.Items)
        {
            if (type == null)
            {
                pairs.Add((One(key, null), One(value, null)));
                type = new GenericMapTypeSymbol(null, new(pairs[0].Key.Type), new(pairs[0].Value.Type == Types.Null ? Types.Any : pairs[0].Value.Type));
            }
            else
                pairs.Add((Wanted(key, type.key_type.Get()!), Wanted(value, type.val_type.Get()!)));
        }
        return new(type!, () =>
        {
            Code.OfType(Opcodes.New, type!);
            foreach (var (key, value) in pairs)
            {
                WriteOwn(key, value.RunsCode);
                value.Write();
                Code.Op(Opcodes.MapAddInplace);
                Code.Depth -= 2;
            }
        })
        {
            RunsCode = pairs.Exists(pair => pair.Key.RunsCode || pair.Value.RunsCode),
            IsPlain = pairs.TrueForAll(pair => pair.Key.IsPlain && pair.Value.IsPlain),
        };
    }

    Value Function(FunctionNode node, bool isDeferred = false)
    {
        var inner = new FunctionCompiler(_module, node, this) { _isDeferred = isDeferred };
        inner.Analyze();
        return new(inner.Symbol.signature, () =>
        {
            int skip = Code.Jump(Opcodes.Lambda), depth = Code.Depth;
            inner.Write();
            Code.Depth = depth;
            Code.Land(skip);
            foreach (var (outside, inside) in inner._captured)
            {
                Code.Op(Opcodes.UseUpval, outside.Slot, 1);
                Code.Number(inside.Slot, 1);
                Code.Number(0, 1);
            }
        });
    }
}
