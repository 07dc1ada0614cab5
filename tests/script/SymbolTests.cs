namespace quill.Tests;

public class SymbolTests
{
    static readonly NativeCallback Nothing = (VM.Frame _, ValStack _, FuncArgsInfo _, ref BHS _) => null;

    [Fact]
    public void Native_functions_are_numbered_in_the_order_of_their_definition()
    {
        var types = new Types();
        Assert.Equal(["$yield", "suspend", "start", "stop", "debugger", "GetType", "Write", "WriteLine"], types.nfunc_index.index.Select(function => function.name));

        var first = new FuncSymbolNative(null, "First", types.T("void"), Nothing);
        types.ns.Define(first);
        var holder = new ClassSymbolNative(null, "Holder", null, null);
        types.ns.Define(holder);
        holder.Define(new FuncSymbolNative(null, "Method", types.T("void"), Nothing));
        var shared = new FuncSymbolNative(null, "Shared", FuncAttrib.Static, types.T("void"), 0, Nothing);
        holder.Define(shared);
        holder.Define(new FieldSymbol(null, "Level", types.T("int"), (_, _, _, _) => { }, null, attribs: FieldAttrib.Static));
        holder.Setup();
        Assert.Equal((8, 9), (first.scope_idx, shared.scope_idx));
        Assert.Equal(["$__Holder_get_Level", "$__Holder_set_Level"], types.nfunc_index.index[10..].Select(function => function.name));
        Assert.Throws<SymbolError>(() => types.ns.Define(new FuncSymbolNative(null, "First", types.T("void"), Nothing)));
    }

    [Fact]
    public void Linked_namespaces_with_the_same_name_are_searched_together()
    {
        var types = new Types();
        Namespace Root(params (string Space, string Name)[] symbols)
        {
            var root = new Module(types, "", "").ns;
            foreach (var (space, name) in symbols)
                (space == "" ? root : root.Nest(space)).Define(new EnumSymbolNative(null, name, null));
            return root;
        }

        var own = Root(("", "Mine"));
        own.Link(Root(("ecs", "Entity"), ("", "Other")));
        own.Link(Root(("ecs", "World")));
        Assert.Equal(["Entity", "World", null, "Other"], new[] { "ecs.Entity", "ecs.World", "ecs.Other", "Other" }.Select(path => own.ResolveSymbolByPath(path)?.name));
        Assert.Equal("ecs.World", own.ResolveSymbolByPath("ecs.World").GetFullPath());

        // Linked namespaces cannot have two symbols with the same name.
        Assert.Equal("Mine", Assert.Throws<SymbolError>(() => own.Link(Root(("", "Mine")))).symbol!.name);
        Assert.Throws<SymbolError>(() => own.Define(new EnumSymbolNative(null, "Other", null)));
    }

    [Fact]
    public void List_and_tuple_types_are_equal_if_their_elements_are()
    {
        var types = new Types();
        Assert.Equal(types.TArr(types.T("int")), types.TArr(new(Types.Int)));
        Assert.NotEqual(types.TArr(types.T("int")), types.TArr(types.T("float")));
        Assert.Equal(types.Tuple(types.T("int"), types.T("string")), types.Tuple(new(Types.Int), new(Types.String)));

        // A function that cannot wait is accepted in place of one that can, but not the other way round.
        var (plain, waiting) = (types.TFunc(false, types.T("void"), types.T("int")).Get()!, types.TFunc(true, types.T("void"), types.T("int")).Get()!);
        Assert.True(Types.Is(plain, waiting));
        Assert.False(Types.Is(waiting, plain));
    }

    [Fact]
    public void Methods_find_their_arguments_and_the_namespace_of_their_class_but_no_members_without_an_object()
    {
        var ns = new Module(new Types(), "", "").ns.Nest("zoo");
        var dog = new ClassSymbolScript(null, "Dog");
        ns.Define(dog);
        ns.Define(new EnumSymbolNative(null, "Mood", null));
        var (bark, make) = (Function("Bark", FuncAttrib.None), Function("Make", FuncAttrib.Static));
        dog.Define(new FieldSymbolScript(null, "name", Types.String));
        dog.Define(bark);
        dog.Define(make);

        Assert.Equal([true, true, false, false], new[] { "loud", "Mood", "name", "Bark" }.Select(name => bark.R().ResolveNamedByPath(name) != null));
        Assert.Same(bark, make.R().ResolveNamedByPath("Bark"));

        static FuncSymbolScript Function(string name, FuncAttrib attribs)
        {
            var function = new FuncSymbolScript { name = name, attribs = attribs };
            function.Define(new FuncArgSymbol("loud", Types.Bool));
            return function;
        }
    }

    [Fact]
    public void Long_error_messages_lose_only_their_middle()
    {
        Assert.Equal("@(0,0) : " + new string('a', 200), new SymbolError(null, new string('a', 200)).Message);
        Assert.Equal($"@(0,0) : {new string('a', 100)}...{new string('b', 100)}", new SymbolError(null, new string('a', 101) + new string('b', 100)).Message);
    }
}
