namespace quill;

/// <summary>Defines the native functions of the language itself, such as "start" and "stop".</summary>
static class StandardModules
{
    public static void DefineBuiltins(Types types)
    {
        Proxy<IType> none = Types.Void, number = Types.Int;
        types.ns.Define(new FuncSymbolNative(null, "$yield", none, static (VM.Frame frame, ValStack _, FuncArgsInfo _, ref BHS _) =>
            CoroutinePool.New<CoroutineYield>(frame.vm)));
        types.ns.Define(new FuncSymbolNative(null, "suspend", FuncAttrib.Coro, none, 0, static (VM.Frame frame, ValStack _, FuncArgsInfo _, ref BHS _) =>
            CoroutinePool.New<CoroutineSuspend>(frame.vm)));
        types.ns.Define(new FuncSymbolNative(null, "start", number, Start, new FuncArgSymbol("p", types.TFunc(true, none))));
        types.ns.Define(new FuncSymbolNative(null, "stop", none, static (VM.Frame frame, ValStack stack, FuncArgsInfo _, ref BHS _) =>
        {
            frame.vm.Stop(Korvel.Numbers.ToInt32(stack.PopRelease().num));
            return null;
        }, new FuncArgSymbol("fid", number)));
        types.ns.Define(new FuncSymbolNative(null, "debugger", none, static (VM.Frame _, ValStack _, FuncArgsInfo _, ref BHS _) => null));
    }

    public static Module MakeStd(Types types)
    {
        var module = new Module(types, "std", "");
        module.ns.Nest("std").Define(new FuncSymbolNative(null, "GetType", new(Types.ClassType), static (VM.Frame frame, ValStack stack, FuncArgsInfo _, ref BHS _) =>
        {
            var subject = stack.Pop();
            stack.Push(Val.NewObj(frame.vm, subject.type, Types.ClassType));
            subject.Release();
            return null;
        }, new FuncArgSymbol("o", Types.Any)));
        return module;
    }

    public static Module MakeStdIO(Types types)
    {
        var module = new Module(types, "std/io", "");
        var ns = module.ns.Nest("std").Nest("io");
        ns.Define(new FuncSymbolNative(null, "Write", Types.Void, static (VM.Frame _, ValStack stack, FuncArgsInfo _, ref BHS _) =>
        {
            Console.Write(stack.PopRelease().str);
            return null;
        }, new FuncArgSymbol("s", Types.String)));
        ns.Define(new FuncSymbolNative(null, "WriteLine", Types.Void, static (VM.Frame _, ValStack stack, FuncArgsInfo _, ref BHS _) =>
        {
            Console.WriteLine(stack.PopRelease().str);
            return null;
        }, new FuncArgSymbol("s", Types.String)));
        return module;
    }

    static Coroutine? Start(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        var function = stack.Pop();
        var fiber = frame.vm.Start(function.obj as VM.FuncPtr, frame, stack);
        function.Release();
        stack.Push(Val.NewInt(frame.vm, fiber.id));
        return null;
    }
}
