namespace quill.Tests;

public class ModuleTests
{
    static readonly byte[] Exit = [(byte)Opcodes.ExitFrame];

    static CompiledModule Make(Types types, string name, byte[] init, string[] imports, Action<Namespace>? define = null)
    {
        var module = new Module(types, name, name + ".quill");
        var own = new Namespace(module, name);
        module.ns.members.Add(own);
        define?.Invoke(own);
        var lines = new Ip2SrcLine();
        lines.Add(0, 1);
        return new(module, module.gvars.Count, [.. imports], [Const.Nil], init, Exit, lines);
    }

    static FuncSymbolScript Function(string name, FuncAttrib attribs, Proxy<IType> result, params (string Name, Proxy<IType> Type)[] arguments)
    {
        var function = new FuncSymbolScript { name = name, signature = new(FuncSignatureAttrib.None, result), ip_addr = 0 };
        function.attribs = attribs;
        foreach (var (argument, type) in arguments)
        {
            function.Define(new FuncArgSymbol(argument, type));
            function.signature.AddArg(type);
        }
        return function;
    }

    /// <summary>Defines at least one symbol of each kind.</summary>
    static void DefineAll(Types types, Namespace ns)
    {
        var mood = new EnumSymbolScript { name = "Mood" };
        mood.Define(new EnumItemSymbol(null, "CALM", 0));
        mood.Define(new EnumItemSymbol(null, "ANGRY", 7));
        ns.Define(mood);

        var speaker = new InterfaceSymbolScript { name = "Speaker" };
        speaker.members.Add(Function("Say", FuncAttrib.None, types.T("string")));
        ns.Define(speaker);

        var animal = new ClassSymbolScript(null, "Animal");
        ns.Define(animal);
        animal.Define(new FieldSymbolScript(null, "legs", types.T("int")));
        animal.Define(Function("Say", FuncAttrib.Virtual, types.T("string")));
        animal.SetSuperAndInterfaces(null, [speaker]);

        var dog = new ClassSymbolScript(null, "Dog");
        ns.Define(dog);
        dog.Define(new FieldSymbolScript(null, "name", types.T("string")));
        dog.Define(Function("Say", FuncAttrib.Override, types.T("string")));
        dog.SetSuperAndInterfaces(animal, null);
        dog.Define(new ClassSymbolScript(null, "Tail"));

        ns.Define(Function("Count", FuncAttrib.Coro, types.Tuple(types.T("int"), types.TArr(new(dog))),
            ("pack", new(new GenericMapTypeSymbol(null, types.T("string"), types.TArr(new(dog))))), ("done", types.TFunc(true, types.T("void"), types.T("int")))));
        ns.Define(new VariableSymbol(null, "total", types.T("float")));
    }

    [Fact]
    public void All_symbols_of_a_module_are_the_same_after_writing_and_loading()
    {
        var writing = new Types();
        byte[] bundle = ModuleLoader.Pack([Make(writing, "zoo", [], [], ns => DefineAll(writing, ns))]);
        var vm = new VM(new Types(), new ModuleLoader(new Types(), bundle));
        Assert.True(vm.LoadModule("zoo"));
        T Find<T>(string path) where T : class => Assert.IsType<T>(vm.ResolveNamedByPath("zoo." + path), exactMatch: false);

        Assert.Equal([("CALM", 0), ("ANGRY", 7)], Enumerable.Range(0, 2).Select(i => (EnumItemSymbol)Find<EnumSymbol>("Mood").members[i]).Select(item => (item.name, item.val)));
        var (animal, dog) = (Find<ClassSymbol>("Animal"), Find<ClassSymbol>("Dog"));
        Assert.Equal(["legs", "Say", "name"], Enumerable.Range(0, 3).Select(i => dog.AllMembers[i].name));
        Assert.True(Types.Is(dog, animal) && Types.Is(dog, Find<InterfaceSymbol>("Speaker")) && !Types.Is(animal, dog));
        Assert.Equal(0, Find<ClassSymbol>("Dog.Tail").AllMembers.Count);
        // Dog overrides the function "Say" of Animal. In both classes, it is the second member.
        foreach (var type in new[] { animal, dog })
            Assert.Same(type.Resolve("Say"), ((FuncSymbolVirtual)type.AllMembers[1]).overrides[^1]);

        var count = Find<FuncSymbolScript>("Count");
        Assert.Equal("coro func int,[]zoo.Dog Count([string][]zoo.Dog pack,coro func void(int) done)", count.ToString());
        Assert.Same(dog, ((GenericArrayTypeSymbol)((TupleType)count.GetReturnType()!).items[1].Get()!).item_type.Get());
        Assert.Equal(0, Find<VariableSymbol>("total").scope_idx);
    }

    [Fact]
    public void Constants_with_the_same_content_stay_equal_after_their_first_use()
    {
        Const used = new(Types.Int), unused = new(Types.Int);
        Assert.Same(Types.Int, used.Type);
        Assert.Equal(unused, used);
        Assert.Equal(unused.GetHashCode(), used.GetHashCode());
        Assert.NotEqual(new Const("int"), used);
    }

    [Fact]
    public void Damaged_modules_are_refused_without_using_up_memory()
    {
        var types = new Types();
        byte[] good = Make(types, "zoo", [], [], ns => DefineAll(types, ns)).ToBytes();
        int refused = 0;
        for (int at = 0; at < good.Length; at++)
            foreach (byte[] damaged in (byte[][])[good[..at], Changed(at, 0xFF), Changed(at, 0xDD), Changed(at, 0x7F)])
            {
                try
                {
                    CompiledModule.FromBytes(types, damaged, null, null);
                }
                catch (Exception failure)
                {
                    // A damaged length must not make the game reserve gigabytes of memory.
                    Assert.IsNotType<OutOfMemoryException>(failure);
                    refused++;
                }
            }
        Assert.True(refused > good.Length);

        // Lists and maps that declare four billion elements are refused.
        foreach (byte[] claim in (byte[][])[[0xDD, 0xFF, 0xFF, 0xFF, 0xFF], [0xDF, 0xFF, 0xFF, 0xFF, 0xFF]])
        {
            var reader = new marshall.MsgPackDataReader((byte[])[0x92, 1, .. claim]);
            reader.BeginContainer();
            reader.ReadI32();
            Assert.Throws<FormatException>(reader.EndContainer);
        }
        Assert.Contains("UInt32", Assert.Throws<marshall.Error>(() => new marshall.MsgPackDataReader((byte[])[0xCE, 0, 0, 0, 1]).ReadString()).Message);
        Assert.Throws<FormatException>(() => new marshall.MsgPackDataReader((byte[])[0xD9, 1, (byte)'a']).ReadString());
        Assert.Throws<marshall.Error>(() => new marshall.MsgPackDataReader((byte[])[0xD3, 0, 0, 0, 0, 0, 0, 0, 1]).ReadBool());

        byte[] Changed(int at, byte value)
        {
            byte[] bytes = [.. good];
            bytes[at] = value;
            return bytes;
        }
    }

    [Fact]
    public void Imported_modules_run_first_and_a_failed_load_leaves_no_module_behind()
    {
        // Each module begins with a different instruction. None of them is allowed during loading, so the error message shows which module ran first.
        var faults = new Dictionary<string, Opcodes> { ["a"] = Opcodes.GetVar, ["b"] = Opcodes.Call, ["c"] = Opcodes.Jump, ["d"] = Opcodes.Pop };
        var imports = new Dictionary<string, string[]> { ["a"] = ["b", "c"], ["b"] = ["d"], ["c"] = [], ["d"] = [] };
        var types = new Types();
        var loader = new Shelf();
        var vm = new VM(types, loader);
        var order = new List<string>();
        while (faults.Count > 0)
        {
            loader.Make = name => imports.TryGetValue(name, out string[]? wanted)
                ? CompiledModule.FromBytes(types, Make(new Types(), name, faults.TryGetValue(name, out var fault) ? [(byte)fault] : [], wanted).ToBytes(), vm, null) : null;
            string message = Assert.Throws<Exception>(() => vm.LoadModule("a")).Message;
            string culprit = faults.Single(fault => message == "Not supported opcode: " + fault.Value).Key;
            order.Add(culprit);
            faults.Remove(culprit);
            Assert.Empty(vm.Modules);
        }
        Assert.Equal(["c", "d", "b", "a"], order);
        Assert.True(vm.LoadModule("a"));
        int loads = loader.Loads;
        Assert.True(vm.LoadModule("d") && vm.LoadModule("std") && !vm.LoadModule("nothing"));
        Assert.Equal(loads + 1, loader.Loads);
    }

    sealed class Shelf : IModuleLoader
    {
        public Func<string, CompiledModule?> Make = _ => null;

        public int Loads { get; private set; }

        public CompiledModule? Load(string name, INamedResolver resolver, Action<string, string> on_import)
        {
            Loads++;
            var module = Make(name);
            foreach (string import in module?.imports ?? [])
                on_import(name, import);
            return module;
        }
    }

    [Fact]
    public void A_bundle_can_contain_compressed_and_uncompressed_modules()
    {
        var types = new Types();
        byte[] module = Make(types, "m", [], []).ToBytes();
        // LZ4 can also store data without compressing it. This block contains the number of bytes, and then the module itself.
        byte[] packed = [0xF0, .. Enumerable.Repeat((byte)255, (module.Length - 15) / 255), (byte)((module.Length - 15) % 255), .. module];
        var loader = new ModuleLoader(types, Bundle(("plain", 0, module), ("packed", 1, [1, 0, 0, 0, .. packed]), ("odd", 5, module)));
        Assert.Equal("m", loader.Load("plain", types, (_, _) => { })!.name);
        Assert.Equal("m", loader.Load("packed", types, (_, _) => { })!.name);
        Assert.Null(loader.Load("missing", types, (_, _) => { }));
        Assert.Contains("Unknown format: 5", Assert.Throws<Exception>(() => loader.Load("odd", types, (_, _) => { })).Message);
        Assert.Contains("twice", Assert.Throws<Exception>(() => new ModuleLoader(types, Bundle(("twice", 0, module), ("twice", 0, module)))).Message);

        static byte[] Bundle(params (string Name, int Format, byte[] Payload)[] entries)
        {
            var writer = new marshall.MsgPackDataWriter();
            foreach (int number in (int[])[2, 1, entries.Length])
                writer.WriteI32(number);
            foreach (var (name, format, payload) in entries)
            {
                writer.WriteI32(format);
                writer.WriteString(name);
                writer.WriteRaw(payload);
            }
            return writer.Written.ToArray();
        }
    }
}
