using quill;

namespace Korvel.Content.Quill;

sealed partial class FunctionCompiler
{
    sealed class Loop(Loop? around)
    {
        public Loop? Around => around;

        /// <summary>Positions of jumps to the end of the loop.</summary>
        public List<int> Breaks { get; } = [];
        public List<int> Continues { get; } = [];

        public bool HasBreak { get; set; }

        /// <summary>Whether a break, a return or an error can end the loop.</summary>
        public bool IsLeft { get; set; }

        /// <summary>A hidden variable: the list of functions that the loop has deferred. Null if the loop defers nothing.</summary>
        public Local? Deferred { get; set; }
    }

    static readonly GenericArrayTypeSymbol ListOfFunctions = new(null, new(new FuncSignature(FuncSignatureAttrib.None, new(Types.Void))));

    /// <summary>Used in place of the name of every field and element: two variables can hold the same object, so their fields cannot be told apart.</summary>
    const string AnyField = ".";

    Loop? _loop;

    /// <summary>The outermost loop around the current statement, or null. Loops outside the current parallel branch do not count.</summary>
    Loop? _outermost;

    Step Statement(Statement statement)
    {
        var step = statement switch
        {
            BlockStatement block => Block(block),
            VariableStatement variable => Variable(variable),
            AssignStatement assign => Assign(assign),
            ExpressionStatement expression => Discard(expression),
            IfStatement choice => If(choice),
            WhileStatement loop => While(loop),
            ForStatement loop => For(loop),
            ReturnStatement result => Return(result),
            BreakStatement leave => Leave(leave),
            YieldStatement => Yield(statement.Position),
            DeferStatement defer => Defer(defer),
            _ => Parallel((ParallelStatement)statement),
        };
        return step with
        {
            Write = () =>
            {
                Code.Line = statement.Position.Line;
                Code.Depth = 0;
                step.Write();
            },
        };
    }

    Step Block(BlockStatement block)
    {
        _scopes.Add([]);
        var steps = block.Body.ConvertAll(Statement);
        _scopes.RemoveAt(_scopes.Count - 1);
        int last = steps.FindIndex(static step => step.Ends);
        if (last >= 0 && last < steps.Count - 1 && block.Body[last + 1] is not ReturnStatement)      // a return that is never reached does no harm
            Report(block.Body[last + 1].Position, "this is never reached, because the line before it always leaves");
        return new(() => InScope(() => steps.ForEach(step => step.Write())), last >= 0);
    }

    Step Variable(VariableStatement variable)
    {
        var wanted = variable.Type == null ? null : _module.Resolve(variable.Type);
        if (variable.Names.Count > 1 && variable.Value != null)
        {
            var values = Several(variable.Value, variable.Names.Count);
            var locals = variable.Names.Select((name, i) =>
            {
                if (wanted != null)
                    Check(values.Types[i], wanted, variable.Position);
                return Declare(name, wanted ?? values.Types[i], variable.Position);
            }).ToList();
            return new(() =>
            {
                values.Write();
                foreach (var local in locals)
                {
                    Begin(local);
                    Set(local);
                }
            });
        }
        var first = variable.Value == null ? null : FirstValue(variable.Value, wanted);
        if (first == null && wanted == null)
            Report(variable.Position, $"\"{variable.Names[0]}\" needs a type or a value");
        var type = wanted ?? first?.Type ?? TypeRules.Wrong;
        if (type == Types.Null)
            type = Types.Any;
        var begun = variable.Names.ConvertAll(name => Declare(name, type, variable.Position));
        return new(() =>
        {
            first?.Write();
            foreach (var local in begun)
            {
                Begin(local);
                if (first == null && type is ArrayTypeSymbol or MapTypeSymbol)
                    Code.OfType(Opcodes.New, type);
                else if (first == null)
                    continue;
                Set(local);
            }
        });
    }

    Step Discard(ExpressionStatement statement)
    {
        var value = Analyze(statement.Value, null);
        if (statement.Value is not CallExpression && value.Type != TypeRules.Wrong)
            Report(statement.Position, "this changes nothing");
        if (value.Ends)
            MarkLeft();
        return new(() =>
        {
            value.Write();
            for (int i = TypeRules.ResultsOf(value.Type).Count; i > 0; i--)
                Code.Op(Opcodes.Pop);
        }, value.Ends);
    }

    Step If(IfStatement choice)
    {
        var condition = Condition(choice.Condition);
        var then = Statement(choice.Then);
        if (choice.Else == null)
            return new(() =>
            {
                condition.Write();
                int toEnd = Code.Jump(Opcodes.JumpZ);
                then.Write();
                Code.Land(toEnd);
            });
        var otherwise = Statement(choice.Else);
        return new(() =>
        {
            condition.Write();
            int toElse = Code.Jump(Opcodes.JumpZ);
            then.Write();
            int toEnd = Code.Jump(Opcodes.Jump);
            Code.Land(toElse);
            otherwise.Write();
            Code.Land(toEnd);
        }, then.Ends && otherwise.Ends);
    }

    Step While(WhileStatement written)
    {
        int asks = _calls.Count;
        var condition = Condition(written.Condition);
        int calls = _calls.Count;
        var (loop, body) = Repeat(written.Body);
        var inside = _calls[asks..];
        bool isEndless = written.Condition is BoolLiteral { Value: true };
        // Finds loops that never end, because nothing changes their condition.
        bool callsNothing = _calls.Count == calls;
        var own = callsNothing || AsksClock(written.Condition) ? [] : OwnNumbers(written.Condition);
        bool isEmpty = written.Body is BlockStatement { Body.Count: 0 };
        bool staysTrue = own != null && IsUnchanged(written.Condition, written.Body);
        bool canEnd = !isEndless && !isEmpty && !staysTrue;
        if (!canEnd && !loop.IsLeft)
            CheckLater(() =>
            {
                bool canBeChangedOutside = own?.Exists(static local => local.IsCaptured) == true;
                if (!canBeChangedOutside && !inside.Exists(Waits))
                    Report(written.Position, isEndless ? "this loop never ends and never waits: it needs a yield, a Wait or a break"
                        : "this loop never ends: it does not wait, and nothing in it can change its condition");
            });
        return new(() => InScope(() =>
        {
            BeginDeferred(loop);
            int start = Code.Length;
            condition.Write();
            int toEnd = Code.Jump(Opcodes.JumpZ);
            body.Write();
            loop.Continues.ForEach(Code.Land);
            Code.JumpBack(start);
            Code.Land(toEnd);
            loop.Breaks.ForEach(Code.Land);
        }), isEndless && !loop.HasBreak);
    }

    bool IsUnchanged(Expression condition, Statement body) => AskedIn(condition) is { } asked && !Assigned(body).Exists(asked.Contains);

    /// <summary>Whether a condition compares the time. If the loop does not wait, it never ends, because the time changes only between frames.</summary>
    static bool AsksClock(Expression asked) => asked switch
    {
        CallExpression { Function: NameExpression { Name: "Time" } } => true,
        BinaryExpression { Operator: "<" or "<=" or ">" or ">=" } compared => AsksClock(compared.Left) || AsksClock(compared.Right),
        _ => false,
    };

    /// <summary>Returns the variables in a condition, or null if the condition uses anything except local numbers, texts and bools.</summary>
    List<Local>? OwnNumbers(Expression asked) => asked switch
    {
        NumberLiteral or TextLiteral or BoolLiteral => [],
        NameExpression name => Find(name.Name) is { } local && IsPrimitive(local.Type) ? [local] : null,
        UnaryExpression unary => OwnNumbers(unary.Operand),
        BinaryExpression binary => OwnNumbers(binary.Left) is { } left && OwnNumbers(binary.Right) is { } right ? [.. left, .. right] : null,
        _ => null,
    };

    static bool IsPrimitive(IType type) => type == Types.String || type == Types.Bool || TypeRules.IsNumber(type);

    /// <summary>Returns the names of the variables in a condition, or null if the condition also depends on something else.</summary>
    List<string>? AskedIn(Expression asked)
    {
        switch (asked)
        {
            case NameExpression name:
                return [name.Name];
            case MemberExpression member:
                return Join([member.Subject], AnyField);
            case CastExpression cast:
                return AskedIn(cast.Operand);
            case UnaryExpression unary:
                return AskedIn(unary.Operand);
            case IndexExpression index:
                return Join([index.Subject, index.Index], AnyField);
            case BinaryExpression binary:
                return Join([binary.Left, binary.Right]);
            // If the loop neither waits nor calls other functions, a native function has the same result each time. Random functions are an exception.
            case CallExpression { Function: NameExpression called } call when _module.Function(called.Name) == null && _module.Compiler.FindNative(called.Name) != null
                    && !called.Name.Contains("Rand", StringComparison.Ordinal):
                return Join(call.Arguments);
            default:
                return asked is NumberLiteral or TextLiteral or BoolLiteral or NullLiteral ? [] : null;
        }

        List<string>? Join(IEnumerable<Expression> parts, params IEnumerable<string> others)
        {
            var names = parts.Select(AskedIn).ToList();
            return names.Contains(null) ? null : [.. names.SelectMany(static found => found!), .. others];
        }
    }

    /// <summary>Returns the names of the variables that a loop changes.</summary>
    static List<string> Assigned(Statement? body) => body switch
    {
        BlockStatement block => [.. block.Body.SelectMany(Assigned)],
        IfStatement choice => [.. Assigned(choice.Then), .. Assigned(choice.Else)],
        WhileStatement loop => Assigned(loop.Body),
        ForStatement loop => Assigned(loop.Body),
        ParallelStatement group => [.. group.Branches.SelectMany(Assigned)],
        AssignStatement assigned => [.. assigned.Targets.SelectMany(ChangedBy)],
        _ => [],
    };

    static List<string> ChangedBy(Expression target) => target switch
    {
        MemberExpression member => [.. ChangedBy(member.Subject), AnyField],
        IndexExpression index => [.. ChangedBy(index.Subject), AnyField],
        NameExpression name => [name.Name],
        _ => [],
    };

    (Loop Loop, Step Body) Repeat(Statement body)
    {
        var (around, outermost) = (_loop, _outermost);
        var loop = _loop = new Loop(around);
        _outermost ??= loop;
        var step = Statement(body);
        (_loop, _outermost) = (around, outermost);
        return (loop, step);
    }

    Step For(ForStatement written)
    {
        var source = One(written.Source, null);
        var end = written.End == null ? null : Wanted(written.End, Types.Int);
        if (end != null)
            Check(source.Type, Types.Int, written.Source.Position);
        if (written is { Source: NumberLiteral { Value: var from }, End: NumberLiteral { Value: var to } } && from >= to)
            Report(written.Source.Position, $"a range counts up and does not include its end: there is nothing from {from} to {to}");
        var (first, second) = end != null ? (Types.Int, null) : source.Type switch
        {
            ArrayTypeSymbol array => (array.item_type.Get()!, null),
            MapTypeSymbol map => (map.key_type.Get()!, map.val_type.Get()),
            ClassSymbol list when list.Resolve("At") is FuncSymbol at => (at.GetReturnType()!, null),
            _ => ((IType)TypeRules.Wrong, (IType?)null),
        };
        if (first == TypeRules.Wrong && source.Type != TypeRules.Wrong)
            Report(written.Source.Position, $"a list or a map was expected, not {TypeRules.NameOf(source.Type)}");
        else if (written.Second != null && second == null && source.Type != TypeRules.Wrong)
            Report(written.Position, "only a map gives two variables: a key and its value");
        _scopes.Add([]);
        var variable = Declare(written.Name, first, written.Position);
        var value = written.Second == null ? null : Declare(written.Second, second ?? TypeRules.Wrong, written.Position);
        var (loop, body) = Repeat(written.Body);
        _scopes.RemoveAt(_scopes.Count - 1);
        return new(() => InScope(() =>
        {
            BeginDeferred(loop);
            if (end != null)
                WriteRange(source, end, variable, loop, body);
            else if (source.Type is MapTypeSymbol map)
                WriteMapWalk(source, map, variable, value, loop, body);
            else
                WriteListWalk(source, variable, loop, body);
            loop.Breaks.ForEach(Code.Land);
        }));
    }

    void WriteRange(Value start, Value end, Local variable, Loop loop, Step body)
    {
        // If the body changes the loop's variable, or an inner function uses it, the loop needs a hidden counter.
        bool isCounter = !variable.IsWritten && !variable.IsCaptured;
        Local index = isCounter ? variable : new("", Types.Int), last = new("", Types.Int);
        start.Write();
        Begin(index);
        Set(index);
        if (!end.IsPlain)
        {
            end.Write();
            Begin(last);
            Set(last);
        }
        int again = Code.Length;
        Get(index);
        if (end.IsPlain)
            end.Write();
        else
            Get(last);
        Code.Op(Opcodes.LT);
        int toEnd = Code.Jump(Opcodes.JumpZ);
        if (!isCounter)
        {
            Get(index);
            Begin(variable);
            Set(variable);
        }
        WriteRound(index, again, toEnd, loop, body);
    }

    /// <summary>Writes a loop over a list. The loop also visits elements that its body adds.</summary>
    void WriteListWalk(Value source, Local variable, Loop loop, Step body)
    {
        Local list = new("", source.Type), index = new("", Types.Int);
        source.Write();
        Begin(list);
        Set(list);
        Begin(index);
        int again = Code.Length;
        Get(index);
        Get(list);
        WriteField((ClassSymbol)source.Type, (FieldSymbol)((ClassSymbol)source.Type).Resolve("Count")!);
        Code.Op(Opcodes.LT);
        int toEnd = Code.Jump(Opcodes.JumpZ);
        Get(list);
        Get(index);
        if (source.Type is ArrayTypeSymbol)
            Code.Op(Opcodes.ArrIdx);
        else
            Code.CallMember(((ClassSymbol)source.Type).AllMembers.IndexOf("At"), 1);
        Begin(variable);
        Set(variable);
        WriteRound(index, again, toEnd, loop, body);
    }

    void WriteRound(Local index, int again, int toEnd, Loop loop, Step body)
    {
        body.Write();
        loop.Continues.ForEach(Code.Land);
        Code.Op(Opcodes.Inc, index.Slot, 1);
        Code.JumpBack(again);
        Code.Land(toEnd);
    }

    void WriteMapWalk(Value source, MapTypeSymbol map, Local key, Local? value, Loop loop, Step body)
    {
        // The variable "walked" holds the map, so that the map is not released during the loop.
        Local walked = new("", map), cursor = new("", Types.Any);
        source.Write();
        Begin(walked);
        Set(walked);
        Get(walked);
        WriteField(map, (FieldSymbol)map.Resolve("$Enumerator")!);
        Begin(cursor);
        Set(cursor);
        int again = Code.Length;
        Get(cursor);
        WriteField(map.enumerator_type, (FieldSymbol)map.enumerator_type.Resolve("Next")!);
        int toEnd = Code.Jump(Opcodes.JumpZ);
        Get(cursor);
        Code.CallMember(map.enumerator_type.AllMembers.IndexOf("Current"), 0);
        Begin(key);
        Set(key);
        if (value == null)
            Code.Op(Opcodes.Pop);
        else
        {
            Begin(value);
            Set(value);
        }
        body.Write();
        loop.Continues.ForEach(Code.Land);
        Code.JumpBack(again);
        Code.Land(toEnd);
    }

    Step Return(ReturnStatement result)
    {
        MarkLeft();
        var wanted = TypeRules.ResultsOf(Symbol.GetReturnType()!);
        if (_isDeferred)
        {
            Report(result.Position, "deferred code cannot return");
            return new(() => { }, true);
        }
        if (result.Values.Count == 1 && wanted.Count > 1)
        {
            var values = Several(result.Values[0], wanted.Count);
            for (int i = 0; i < wanted.Count; i++)
                Check(values.Types[i], wanted[i], result.Values[0].Position);
            return new(() =>
            {
                values.Write();
                Code.Op(Opcodes.ReturnVal, wanted.Count, 1);
            }, true);
        }
        if (result.Values.Count != wanted.Count)
        {
            Report(result.Position, wanted.Count == 0 ? "the function has no result; write its type after the arguments"
                : $"the function returns {Count(wanted.Count, "value")}, not {result.Values.Count}");
            return new(() => { }, true);
        }
        // The caller expects the first result on top of the stack, so the last one is written first.
        var parts = result.Values.Zip(wanted, Wanted).Reverse().ToList();
        return new(() =>
        {
            foreach (var part in parts)
                WriteOwn(part, isEndangered: true);
            if (parts.Count == 0)
                Code.Op(Opcodes.Return);
            else
                Code.Op(Opcodes.ReturnVal, parts.Count, 1);
        }, true);
    }

    void MarkLeft()
    {
        for (var loop = _loop; loop != null; loop = loop.Around)
            loop.IsLeft = true;
    }

    Step Leave(BreakStatement leave)
    {
        if (_loop is not { } loop)
        {
            Report(leave.Position, $"{(leave.IsContinue ? "continue" : "break")} is in no loop{(_isDeferred ? "; deferred code cannot leave the one around it" : "")}");
            return new(() => { }, true);
        }
        if (!leave.IsContinue)
            loop.HasBreak = loop.IsLeft = true;
        return new(() => (leave.IsContinue ? loop.Continues : loop.Breaks).Add(Code.Jump(Opcodes.Jump)), true);
    }

    Step Yield(Position position)
    {
        _calls.Add(new(null, position, _isDeferred));
        return new(() => Code.CallNative(_module.Compiler.Types.nfunc_index[0], 0));
    }

    /// <summary>Compiles code that runs when the function or parallel branch ends.</summary>
    Step Defer(DeferStatement defer)
    {
        if (_isDeferred)
        {
            Report(defer.Position, "deferred code cannot defer more");
            return new(() => { });
        }
        _hasDeferred = true;
        if (_outermost is { } loop)
        {
            var list = loop.Deferred ??= new("", ListOfFunctions);
            var function = Function(new(defer.Position, "", [], [], (BlockStatement)defer.Body), isDeferred: true);
            return new(() =>
            {
                Get(list);
                function.Write();
                Code.CallMember(ListOfFunctions.AllMembers.IndexOf("Add"), 1);
            });
        }
        var around = _loop;
        (_loop, _isDeferred) = (null, true);
        var body = Statement(defer.Body);
        (_loop, _isDeferred) = (around, false);
        return new(() =>
        {
            _keptSlots = _slots;
            Code.Block(BlockType.DEFER, body.Write);
        });
    }

    void BeginDeferred(Loop loop)
    {
        if (loop.Deferred is not { } list)
            return;
        Begin(list);
        Code.OfType(Opcodes.New, list.Type);
        Set(list);
        _keptSlots = _slots;
        Code.Block(BlockType.DEFER, () => InScope(() =>
        {
            var index = new Local("", Types.Int);
            Get(list);
            WriteField(ListOfFunctions, (FieldSymbol)ListOfFunctions.Resolve("Count")!);
            Begin(index);
            Set(index);
            int again = Code.Length;
            Get(index);
            Code.Push(0);
            Code.Op(Opcodes.GT);
            int toEnd = Code.Jump(Opcodes.JumpZ);
            Code.Op(Opcodes.Dec, index.Slot, 1);
            Get(list);
            Get(index);
            Code.Op(Opcodes.ArrIdx);
            Code.Op(Opcodes.CallPtr, 0, 4);
            Code.JumpBack(again);
            Code.Land(toEnd);
        }));
    }

    /// <summary>Compiles branches that run at the same time. Each branch gets its own slots for variables.</summary>
    Step Parallel(ParallelStatement group)
    {
        _hasBranches = true;
        var outermost = _outermost;
        _outermost = null;
        var deferred = group.Branches.FindAll(part => part is DeferStatement).ConvertAll(Statement);
        var branches = group.Branches.FindAll(part => part is not DeferStatement).ConvertAll(Statement);
        _outermost = outermost;
        if (branches.Count == 0)
            Report(group.Position, "a group without branches never ends");
        bool ends = group.WaitsForAll ? branches.Exists(branch => branch.Ends) : branches.TrueForAll(branch => branch.Ends);
        return new(() => InScope(() =>
        {
            Code.Block(group.WaitsForAll ? BlockType.PARAL_ALL : BlockType.PARAL, () =>
            {
                foreach (var code in deferred)
                    code.Write();       // not as a branch, so that it runs when the whole group ends
                int most = _mostSlots;
                foreach (var branch in branches)
                {
                    _mostSlots = _slots;
                    Code.Block(BlockType.SEQ, branch.Write);
                    most = Math.Max(most, _mostSlots);
                    _slots = _mostSlots;
                }
                _mostSlots = most;
            });
            if (group.WaitsForAll)
                Code.Separate();        // otherwise, a "continue" in one branch would end only this branch
        }), ends);
    }

    static string Count(int count, string what) => $"{count} {what}{(count == 1 ? "" : "s")}";
}
