using quill;

namespace Korvel.Content.Quill;

sealed partial class FunctionCompiler
{
    /// <param name="Info">The bits of <see cref="FuncArgsInfo"/>: how many arguments the call has, and which optional ones it leaves out.</param>
    readonly record struct Arguments(uint Info, Action Write, bool RunCode);

    Value Called(CallExpression call)
    {
        switch (call.Function)
        {
            case NameExpression name when Find(name.Name) == null && _module.Variable(name.Name) == null:
                if (_module.Function(name.Name) is { } own)
                    return CallScript(own, call);
                if (_module.Compiler.FindNative(name.Name) is { } native)
                    return CallNative(native, call);
                var others = _module.Compiler.Types.nfunc_index.index.Select(function => function.name).Where(known => known != name.Name);
                return Mistake(name.Position, $"there is no function \"{name.Name}\"" + Spelling.Near(name.Name, others));
            case MemberExpression member when FindFunction(member) is { } found:
                return found is FuncSymbolNative function ? CallNative(function, call) : CallScript((FuncSymbolScript)found, call);
            case MemberExpression member when MemberOfName(member) == null:
                var subject = One(member.Subject, null);
                if (subject.Type == TypeRules.Wrong)
                    return subject;
                if ((subject.Type as ClassSymbol)?.Resolve(member.Name) is FuncSymbolNative method && !method.IsStatic())
                    return CallMethod(subject, method, call);
                if ((subject.Type as ClassSymbol)?.Resolve(member.Name) is FieldSymbol)
                    return CallValue(Field(subject, member), call);
                return Mistake(member.Position, $"{TypeRules.NameOf(subject.Type)} has no function \"{member.Name}\"" + AdviceFor(subject.Type, member.Name));
            default:
                return CallValue(One(call.Function, null), call);
        }
    }

    /// <summary>Finds a function of a module (timing.Later), of a namespace (ecs.filters.GetAll) or of a class (Color.Equals), or returns null.</summary>
    FuncSymbol? FindFunction(MemberExpression member)
    {
        string path = member.Name;
        var subject = member.Subject;
        for (; subject is MemberExpression outer; subject = outer.Subject)
            path = outer.Name + "." + path;
        if (subject is not NameExpression name || FindValue(name) != null)
            return null;
        if (_module.Compiler.Module(name.Name) is { } module)
            return _module.Imports(name.Name) || module == _module ? module.Function(path) : null;
        path = name.Name + "." + path;
        string native = path[..path.LastIndexOf('.')].Replace('.', '/');
        if (_module.Imports(native))
            return _module.Compiler.Types.FindRegisteredModule(native)?.ns.ResolveSymbolByPath(path) as FuncSymbol;
        if (_module.Compiler.Types.ResolveNamedByPath(path) is FuncSymbolNative { scope: Namespace } found)
            return found;
        return (_module.Compiler.FindType(name.Name) as ClassSymbol)?.Resolve(member.Name) is FuncSymbolNative method && method.IsStatic() ? method : null;
    }

    Value CallScript(FuncSymbolScript function, CallExpression call)
    {
        if (Give(function.name, function, function.default_args_num, call) is not { } arguments)
            return Value.Wrong;
        _called[call] = function;
        return new(function.GetReturnType()!, () =>
        {
            arguments.Write();
            Code.Line = call.Position.Line;
            Code.OfFunction(Opcodes.CallFunc, function);
            Code.Number(arguments.Info, 4);
        }) { RunsCode = true };
    }

    Value CallNative(FuncSymbolNative function, CallExpression call)
    {
        if (Give(function.name, function, function.default_args_num, call) is not { } arguments)
            return Value.Wrong;
        return new(function.GetReturnType() ?? Types.Any, () =>
        {
            arguments.Write();
            Code.Line = call.Position.Line;
            Code.CallNative(function, arguments.Info);
        }) { RunsCode = arguments.RunCode || MayRunCode(function), Ends = function.name is "Throw" or "suspend" };
    }

    Value CallMethod(Value subject, FuncSymbolNative method, CallExpression call)
    {
        if (Give(method.name, method, method.default_args_num, call) is not { } arguments)
            return Value.Wrong;
        var type = (ClassSymbol)subject.Type;
        return new(method.GetReturnType() ?? Types.Any, () =>
        {
            subject.Write();
            int member = IndexIn(type, method);
            arguments.Write();
            Code.Line = call.Position.Line;
            Code.CallMember(member, arguments.Info);
        }) { RunsCode = subject.RunsCode || arguments.RunCode || MayRunCode(method) };
    }

    Value CallValue(Value function, CallExpression call)
    {
        if (function.Type is not FuncSignature signature)
            return function.Type == TypeRules.Wrong ? function : Mistake(call.Position, $"{TypeRules.NameOf(function.Type)} cannot be called");
        if (Give("the function", signature, null, 0, call) is not { } arguments)
            return Value.Wrong;
        return new(signature.ret_type.Get()!, () =>
        {
            arguments.Write();
            function.Write();
            Code.Line = call.Position.Line;
            Code.Op(Opcodes.CallPtr, arguments.Info, 4);
        }) { RunsCode = true };
    }

    /// <summary>Whether script code can run during a call of this native function.</summary>
    static bool MayRunCode(FuncSymbolNative function) => (function.attribs & FuncAttrib.Coro) != 0
        || function.signature.arg_types.Exists(type => type.Get() is FuncSignature or ClassSymbol { name: "ConfQuill" });

    Arguments? Give(string name, FuncSymbol function, int defaults, CallExpression call) => Give(name, function.signature, function, defaults, call);

    Arguments? Give(string name, FuncSignature signature, FuncSymbol? function, int defaults, CallExpression call)
    {
        _calls.Add(new(signature, call.Position, _isDeferred));
        if (function != null)
            _module.Compiler.AddCall(Place, function is FuncSymbolNative ? name : function.GetFullPath());
        if (name == "Wait" && call.Arguments is [NumberLiteral { Value: 0 }])
            Report(call.Position, "Wait(0) does not wait; use yield to wait for the next frame");
        if (name == "Wait" && call.Arguments is [NumberLiteral { Value: > 60 and var seconds }])
            Report(call.Position, FormattableString.Invariant($"Wait takes seconds, and for {seconds} of them the game would seem to be frozen"));
        int total = signature.arg_types.Count, given = call.Arguments.Count;
        if (given > total || given < total - defaults)
        {
            Report(call.Position, $"{name} takes {(defaults > 0 ? $"{total - defaults} to {total} arguments" : Count(total, "argument"))}, not {given}");
            return null;
        }
        var values = new List<Value>();
        for (int i = 0; i < given; i++)
        {
            values.Add(Wanted(call.Arguments[i], signature.arg_types[i].Get() ?? Types.Any));
            if (call.Arguments[i] is TextLiteral text && function?.members.Count > i)
                NoteName(name, function.members[i].name, text);
            // Stores the argument, too. The class Counterparts uses it to find tasks in which the player can make no progress.
            if (name == "MakeTaskEvent" && i == 0 && call.Arguments[i] is NameExpression counted)
                _module.Compiler.AddCall(Place, $"{name}({counted.Name})");
        }
        uint info = (uint)given;
        for (int i = given; i < total; i++)
            info |= 1u << 6 + i - (total - defaults);
        return new(info, () =>
        {
            for (int i = 0; i < values.Count; i++)
                WriteOwn(values[i], values[(i + 1)..].Exists(later => later.RunsCode));
        }, values.Exists(value => value.RunsCode));
    }
}
