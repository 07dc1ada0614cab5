using quill;

namespace Korvel.Content.Quill;

sealed partial class FunctionCompiler
{
    /// <summary>What an assignment writes to: a variable, a field or an element.</summary>
    /// <param name="Write">Takes the top value from the stack and stores it.</param>
    readonly record struct Target(Value Old, Action Write, bool RunsCode = false)
    {
        public static readonly Target Wrong = new(Value.Wrong, () => { });

        public IType Type => Old.Type;
    }

    Step Assign(AssignStatement assign)
    {
        if (assign.Targets.Count > 1)
        {
            if (assign.Operator != "=")
                Report(assign.Position, $"{assign.Operator} changes one variable at a time");
            var values = Several(assign.Value, assign.Targets.Count);
            var targets = assign.Targets.ConvertAll(written => FindTarget(written, null));
            for (int i = 0; i < targets.Count; i++)
                Check(values.Types[i], targets[i].Type, assign.Targets[i].Position);
            return new(() =>
            {
                values.Write();
                targets.ForEach(written => written.Write());
            });
        }
        if (assign.Operator == "=")
        {
            var written = FindTarget(assign.Targets[0], null);
            var value = Wanted(assign.Value, written.Type);
            return new(() =>
            {
                WriteOwn(value, written.RunsCode);
                written.Write();
            });
        }

        // list[Next()] += 1 reads and writes the element, but calls Next only once.
        var before = new List<Action>();
        var target = FindTarget(assign.Targets[0], before);
        var result = Binary(assign.Position, assign.Operator[..1], target.Old, One(assign.Value, target.Type));
        Check(result.Type, target.Type, assign.Position);
        return new(() => InScope(() =>
        {
            before.ForEach(write => write());
            result.Write();
            target.Write();
        }));
    }

    /// <param name="before">Receives code that must not run twice, such as Next() in "list[Next()] += 1". Null for a simple assignment.</param>
    Target FindTarget(Expression written, List<Action>? before)
    {
        switch (written)
        {
            case NameExpression name when Find(name.Name) is { } local:
                local.IsWritten = true;
                return new(Read(local), () => Set(local));
            case NameExpression name when _module.Variable(name.Name) is { } variable:
                return OfModule(_module, variable);
            case NameExpression name:
                Report(name.Position, $"there is no variable \"{name.Name}\"");
                return Target.Wrong;
            case MemberExpression { Subject: NameExpression name } member when FindImported(name, member.Name) is { } imported:
                return imported;
            case MemberExpression member when MemberOfName(member) == null:
                return OfObject(Steady(member.Subject, before), member);
            case IndexExpression index:
                return OfList(Steady(index.Subject, before), index, before);
            default:
                if (Analyze(written, null).Type != TypeRules.Wrong)
                    Report(written.Position, "this cannot be assigned");
                return Target.Wrong;
        }

        Target? FindImported(NameExpression module, string name)
        {
            if (FindValue(module) != null || !_module.Imports(module.Name))
                return null;
            return _module.Compiler.Module(module.Name) is { } owner && owner.Variable(name) is { } variable ? OfModule(owner, variable) : null;
        }

        Target OfModule(ModuleCompiler owner, VariableSymbol variable) =>
            new(Read(owner, variable), () => Code.Op(Opcodes.SetGVar, _module.GlobalIndex(owner, variable), 3));
    }

    Target OfObject(Value subject, MemberExpression member)
    {
        var old = Field(subject, member);
        if (old.Type == TypeRules.Wrong)
            return Target.Wrong;
        var type = (ClassSymbol)subject.Type;
        var field = (FieldSymbol)type.Resolve(member.Name)!;
        if (field.setter == null)
            Report(member.Position, $"{member.Name} of a {TypeRules.NameOf(type)} can only be read");
        else if (TypeRules.IsStruct(type) && !subject.CanChangeLater && subject.WriteShared == null)
            Report(member.Position, $"this changes a copy of the {TypeRules.NameOf(type)}; change it in a variable and set it as a whole");
        return new(old, () =>
        {
            (subject.WriteShared ?? subject.Write)();
            Code.Line = member.Position.Line;
            Code.Op(Opcodes.SetAttr, IndexIn(type, field), 2);
        }, subject.RunsCode);
    }

    Target OfList(Value list, IndexExpression index, List<Action>? before)
    {
        if (list.Type is not (ArrayTypeSymbol or MapTypeSymbol))
        {
            if (Index(list, index).Type != TypeRules.Wrong)
                Report(index.Position, $"elements of a {TypeRules.NameOf(list.Type)} can only be read");
            return Target.Wrong;
        }
        var at = Kept(Wanted(index.Index, list.Type is MapTypeSymbol map ? map.key_type.Get()! : Types.Int), before);
        return new(Index(list, index, at), () =>
        {
            WriteOwn(list, at.RunsCode);
            at.Write();
            Code.Line = index.Position.Line;
            Code.Op(list.Type is MapTypeSymbol ? Opcodes.MapIdxW : Opcodes.ArrIdxW);
        }, list.RunsCode || at.RunsCode);
    }

    /// <summary>Analyzes the object or list that an assignment changes, so that "list[Next()].amount += 1" calls Next only once.</summary>
    Value Steady(Expression expression, List<Action>? before) => before == null ? One(expression, null) : expression switch
    {
        MemberExpression member when MemberOfName(member) == null => Field(Steady(member.Subject, before), member),
        IndexExpression index when Steady(index.Subject, before) is { Type: ArrayTypeSymbol or MapTypeSymbol } list => OfList(list, index, before).Old,
        _ => Kept(One(expression, null), before),
    };

    Value Kept(Value value, List<Action>? before)
    {
        if (before == null || !value.RunsCode)
            return value;
        var kept = new Local("", value.Type);
        before.Add(() =>
        {
            value.Write();
            Begin(kept);
            Set(kept);
        });
        return Read(kept) with { CanChangeLater = false };
    }
}
