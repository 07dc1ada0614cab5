namespace quill.Tests;

/// <summary>Tests each kind of instruction with bytecode that is written by hand.</summary>
public class VMTests
{
    /// <summary>Runs the function F twice and returns its results with their types. Fails if a run does not release all its objects.</summary>
    static string Run(Assembler code, params ReadOnlySpan<Func<VM, Val>> arguments)
    {
        var vm = code.Load();
        string last = "";
        for (int i = 0; i < 2; i++)         // the second run uses instructions that the first one has decoded
        {
            string before = vm.PoolReport();
            var values = new Val[arguments.Length];
            for (int a = 0; a < values.Length; a++)
                values[a] = arguments[a](vm);
            Assert.True(vm.TryFindFuncAddr("m.F", out var address));
            var fiber = vm.Start(address, new((uint)values.Length), values);
            while (vm.Tick(fiber)) { }
            var results = Enumerable.Range(0, fiber.result.Count).Select(r => fiber.result[r]).Select(Describe);
            string now = string.Join(" ", results);
            Assert.True(i == 0 || now == last, $"The first run returned {last}, the second {now}");
            last = now;
            while (fiber.result.Count > 0)
                fiber.result.Pop().Release();
            Assert.Equal(before, vm.PoolReport());
        }
        return last;
    }

    static string Describe(Val value) => $"{value.type?.GetName()}:{value.obj ?? value.num}";

    static Assembler Function(int locals) => new Assembler().Function("F").Op(Opcodes.InitFrame, (locals + 1, 1));

    static void Push(Assembler code, object? value)
    {
        _ = value switch
        {
            int number => code.Int(number),
            double number => code.Float(number),
            bool answer => code.Bool(answer),
            string text => code.Text(text),
            _ => code.Null(),
        };
    }

    public static TheoryData<object?, object?, Opcodes, string> Sums => new()
    {
        { 1, 2, Opcodes.Add, "float:3" }, { "a", "b", Opcodes.Add, "string:ab" }, { "a", 1, Opcodes.Add, "float:1" },
        { 5, 7.5, Opcodes.Sub, "float:-2.5" }, { 3, 4, Opcodes.Mul, "float:12" }, { 1, 0, Opcodes.Div, "float:Infinity" },
        { -7, 3, Opcodes.Mod, "float:-1" }, { 7.5, 2, Opcodes.Mod, "float:1.5" }, { 7, 3, Opcodes.Mod, "float:1" }, { 7, 0, Opcodes.Mod, "float:NaN" },
        { 1.9, 2.2, Opcodes.BitOr, "int:3" }, { 6, 3, Opcodes.BitAnd, "int:2" },
        { 1, true, Opcodes.Equal, "bool:1" }, { "a", "a", Opcodes.Equal, "bool:1" }, { "", 0, Opcodes.Equal, "bool:0" }, { null, 0, Opcodes.Equal, "bool:1" },
        { 1, 2, Opcodes.NotEqual, "bool:1" }, { "a", "a", Opcodes.NotEqual, "bool:0" },
        { 1, 2, Opcodes.LT, "bool:1" }, { 2, 2, Opcodes.LT, "bool:0" }, { 2, 2, Opcodes.LTE, "bool:1" }, { 3, 2, Opcodes.GT, "bool:1" }, { 1, 2, Opcodes.GTE, "bool:0" },
        { true, 1, Opcodes.And, "bool:1" }, { true, 2, Opcodes.And, "bool:0" }, { false, true, Opcodes.Or, "bool:1" }, { 2, 0, Opcodes.Or, "bool:0" },
    };

    [Theory]
    [MemberData(nameof(Sums))]
    public void Binary_operators_give_the_same_result_for_constants_and_variables(object? a, object? b, Opcodes opcode, string expected)
    {
        foreach (int variant in Enumerable.Range(0, 8))
        {
            var code = Function(3);
            bool varA = (variant & 1) != 0, varB = (variant & 2) != 0, stored = (variant & 4) != 0;
            Push(code, a);
            code.Set(0);
            Push(code, b);
            code.Set(1);
            code.Int(40);                   // the operator must leave this number on the stack
            if (varA)
                code.Get(0);
            else
                Push(code, a);
            if (varB)
                code.Get(1);
            else
                Push(code, b);
            code.Op(opcode);
            if (stored)
                code.Set(2).Get(2);
            Assert.Equal("int:40 " + expected, Run(code.Return(2)));
        }
    }

    [Fact]
    public void Unary_operators_casts_and_type_tests_return_the_right_types()
    {
        Assert.Equal("bool:1 bool:0 float:-3", Run(Function(0).Int(2).Op(Opcodes.UnaryNot).Bool(true).Op(Opcodes.UnaryNot).Int(3).Op(Opcodes.UnaryNeg).Return(3)));
        Assert.Equal("int:-2 string:0.25 string:1 string:x", Run(Function(0)
            .Float(-2.7).Typed(Opcodes.TypeCast, Types.Int, (0, 1)).Float(0.25).Typed(Opcodes.TypeCast, Types.String, (0, 1))
            .Bool(true).Typed(Opcodes.TypeCast, Types.String, (0, 1)).Text("x").Typed(Opcodes.TypeCast, Types.String, (0, 1)).Return(4)));
        Assert.Equal("bool:1 bool:0 any:0 int:5", Run(Function(0)
            .Int(5).Typed(Opcodes.TypeIs, Types.Int).Int(5).Typed(Opcodes.TypeIs, Types.String)
            .Int(5).Typed(Opcodes.TypeAs, Types.String).Int(5).Typed(Opcodes.TypeAs, Types.Int).Return(4)));
    }

    [Theory]
    [InlineData(true, false, false, "int:2 bool:1 bool:0")]
    [InlineData(true, true, false, "int:1 bool:1 bool:1")]
    [InlineData(false, true, true, "int:1 bool:1 bool:0")]
    [InlineData(false, false, false, "int:2 bool:0 bool:0")]
    public void Short_circuit_conditions_work_in_jumps_and_as_values(bool a, bool b, bool c, string expected)
    {
        // The bytecode of three expressions: a && b || c ? 1 : 2, then a || b, then a && b.
        var code = Function(3);
        Push(code, a);
        code.Set(0);
        Push(code, b);
        code.Set(1);
        Push(code, c);
        code.Set(2)
            .Get(0).Jump(Opcodes.JumpPeekZ, "and").Op(Opcodes.Pop).Get(1).Label("and")
            .Jump(Opcodes.JumpPeekNZ, "or").Op(Opcodes.Pop).Get(2).Label("or")
            .Jump(Opcodes.JumpZ, "else").Int(1).Jump(Opcodes.Jump, "end").Label("else").Int(2).Label("end")
            .Get(0).Jump(Opcodes.JumpPeekNZ, "either").Op(Opcodes.Pop).Get(1).Label("either")
            .Get(0).Jump(Opcodes.JumpPeekZ, "both").Op(Opcodes.Pop).Get(1).Label("both")
            .Return(3);
        Assert.Equal(expected, Run(code));
    }

    [Fact]
    public void Loops_change_variables_and_values_on_the_stack_change_with_them()
    {
        Assert.Equal("float:45 int:10", Run(Function(2).Int(0).Set(0).Int(0).Set(1)
            .Label("loop").Get(0).Int(10).Op(Opcodes.LT).Jump(Opcodes.JumpZ, "end")
            .Get(1).Get(0).Op(Opcodes.Add).Set(1).Op(Opcodes.Inc, (0, 1)).Jump(Opcodes.Jump, "loop")
            .Label("end").Get(1).Get(0).Return(2)));
        // Get pushes the variable itself, not a copy. Declare creates a new variable in its place.
        Assert.Equal("int:6 int:6 int:0", Run(Function(1).Int(5).Set(0).Get(0).Op(Opcodes.Inc, (0, 1)).Get(0).Declare(0, Types.Int).Get(0).Return(3)));
        Assert.Equal("string:xy string:xy", Run(Function(2).Text("x").Set(0).Get(0).Text("y").Op(Opcodes.Add).Set(0).Get(0).Set(1).Get(0).Get(1).Return(2)));
    }

    [Fact]
    public void Calls_pass_arguments_defaults_references_and_results()
    {
        var code = new Assembler().Function("Sum").Op(Opcodes.InitFrame, (3, 1)).Op(Opcodes.ArgVar, (0, 1));
        int skip = 4;                       // bytes of a Constant instruction
        code.Op(Opcodes.DefArg, (0, 1), (skip + 2 + 3, 2)).Int(100).Set(1).Jump(Opcodes.Jump, "given").Op(Opcodes.ArgVar, (1, 1)).Label("given")
            .Get(0).Get(1).Op(Opcodes.Sub).Return(1)
            .Function("Grow").Op(Opcodes.InitFrame, (2, 1)).Op(Opcodes.ArgRef, (0, 1)).Get(0).Int(1).Op(Opcodes.Add).Set(0).Op(Opcodes.Return)
            .Function("F").Op(Opcodes.InitFrame, (2, 1))
            .Int(7).Int(2).Call("Sum", 2).Int(7).Call("Sum", 1, omitted: 1)
            .Int(3).Set(0).Get(0).Call("Grow", 1).Get(0).Return(3);
        Assert.Equal("float:5 float:-93 float:4", Run(code));
    }

    [Fact]
    public void Functions_that_are_started_from_CSharp_get_their_arguments()
    {
        Assert.Equal("float:6 string:ab", Run(Function(2).Op(Opcodes.ArgVar, (0, 1)).Op(Opcodes.ArgVar, (1, 1))
            .Get(0).Int(1).Op(Opcodes.Add).Get(1).Text("b").Op(Opcodes.Add).Return(2), vm => Val.NewInt(vm, 5), vm => Val.NewStr(vm, "a")));
    }

    [Fact]
    public void After_a_wait_a_script_continues_where_it_stopped()
    {
        var code = Function(1).Int(1).Set(0).Get(0).Op(Opcodes.CallNative, (0, 3), (0, 4)).Int(2).Op(Opcodes.Add).Return(1);
        var vm = code.Load();
        vm.TryFindFuncAddr("m.F", out var address);
        var fiber = vm.Start(address, default);
        Assert.True(vm.Tick(fiber));
        Assert.False(vm.Tick(fiber));
        Assert.Equal("float:3", Describe(fiber.result[0]));
    }

    [Fact]
    public void After_a_block_the_next_instruction_runs_however_long_the_code_is()
    {
        for (int lines = 0; lines <= 70; lines++)
        {
            var code = Function(2).Int(0).Set(0).Int(0).Set(1);
            for (int i = 0; i < lines; i++)
                code.Op(Opcodes.Inc, (0, 1));
            code.Block(BlockType.DEFER, static inner => inner.Op(Opcodes.Inc, (0, 1)))
                .Block(BlockType.PARAL_ALL, static group => group
                    .Block(BlockType.SEQ, static branch => branch.Op(Opcodes.CallNative, (0, 3), (0, 4)).Op(Opcodes.Inc, (1, 1)))
                    .Block(BlockType.SEQ, static branch => branch.Op(Opcodes.Inc, (1, 1))))
                .Block(BlockType.SEQ, static inner => inner.Op(Opcodes.Inc, (1, 1)))
                .Get(0).Get(1).Return(2);
            Assert.Equal($"int:{lines + 1} int:3", Run(code));
        }
    }

    [Fact]
    public void An_endless_loop_that_never_waits_causes_an_error_with_its_line()
    {
        var code = new Assembler().Function("F").Op(Opcodes.InitFrame, (2, 1)).Int(0).Set(0)
            .Label("loop").Op(Opcodes.Inc, (0, 1)).Jump(Opcodes.Jump, "loop").Line(3).Op(Opcodes.Return);
        var vm = code.Load();
        vm.TryFindFuncAddr("m.F", out var address);
        var error = Assert.Throws<VM.Error>(() => vm.Tick(vm.Start(address, default)));
        Assert.Contains("more than 100 million loops", error.InnerException!.Message);
        Assert.Equal(3, error.trace[0].line);
    }

    [Fact]
    public void A_script_that_stops_itself_runs_its_deferred_code()
    {
        const int Stop = 3;
        var code = new Assembler().Function("F").Op(Opcodes.InitFrame, (2, 1)).Op(Opcodes.ArgVar, (0, 1))
            .Block(BlockType.DEFER, static inner => inner.Get(0).Int(100).Op(Opcodes.ArrAddInplace).Op(Opcodes.Pop))
            .Get(0).Int(1).Op(Opcodes.ArrAddInplace).Op(Opcodes.Pop)
            .Int(1).Op(Opcodes.CallNative, (Stop, 3), (1, 4))
            .Get(0).Int(2).Op(Opcodes.ArrAddInplace).Op(Opcodes.Return);
        var vm = code.Load();
        vm.TryFindFuncAddr("m.F", out var address);
        var list = ValList.New(vm);
        list.Retain();
        var fiber = vm.Start(address, new(1), Val.NewObj(vm, list, Types.Array));
        Assert.Equal(1, fiber.id);
        Assert.False(vm.Tick(fiber));
        Assert.Equal([1, 100], Enumerable.Range(0, list.Count).Select(i => list[i].num));
    }

    [Fact]
    public void Parallel_blocks_can_directly_contain_parallel_blocks()
    {
        var code = Function(1).Int(0).Set(0).Block(BlockType.PARAL_ALL, static group => group
            .Block(BlockType.PARAL_ALL, static inner => inner
                .Block(BlockType.SEQ, static branch => branch.Op(Opcodes.CallNative, (0, 3), (0, 4)).Op(Opcodes.Inc, (0, 1)))
                .Block(BlockType.SEQ, static branch => branch.Op(Opcodes.Inc, (0, 1))))
            .Block(BlockType.SEQ, static branch => branch.Op(Opcodes.Inc, (0, 1))));
        Assert.Equal("int:3", Run(code.Get(0).Return(1)));
    }

    [Fact]
    public void Calling_null_causes_an_error()
    {
        var code = Function(0).Null().Op(Opcodes.CallPtr, (0, 4)).Function("Starts").Op(Opcodes.InitFrame, (1, 1)).Null().Op(Opcodes.CallNative, (2, 3), (1, 4)).Op(Opcodes.Return);
        var vm = code.Load();
        string before = vm.PoolReport();
        foreach (string name in (string[])["F", "Starts"])
        {
            vm.TryFindFuncAddr("m." + name, out var address);
            Assert.IsType<InvalidCastException>(Assert.Throws<VM.Error>(() => vm.Tick(vm.Start(address, default))).InnerException);
        }
        Assert.Equal(before, vm.PoolReport());
        Assert.Null(vm.FindFiber(3));
    }

    [Fact]
    public void A_long_chain_of_nested_lists_is_released_completely()
    {
        var vm = new Assembler().Function("F").Load();
        string before = vm.PoolReport();
        var chain = ValList.New(vm);
        for (int i = 0; i < 200_000; i++)
        {
            var next = ValList.New(vm);
            next.Give(Val.NewObj(vm, chain, Types.Array));
            chain = next;
        }
        chain.Release();
        Assert.Equal(before, vm.PoolReport());
    }

    [Theory]
    [InlineData(20, "Not supported opcode: 20")]
    [InlineData((int)Opcodes.Add, "")]
    public void Invalid_code_ends_the_script_with_a_stack_trace(int opcode, string message)
    {
        var code = new Assembler().Function("F").Line(3).Op(Opcodes.InitFrame, (1, 1)).Int(1).Line(4).Op((Opcodes)opcode);
        var vm = code.Load();
        vm.TryFindFuncAddr("m.F", out var address);
        var fiber = vm.Start(address, default);
        var error = Assert.Throws<VM.Error>(() => vm.Tick(fiber));
        Assert.StartsWith(message, error.InnerException!.Message);
        Assert.Equal("F", error.trace[0].func);
        Assert.False(vm.Tick(fiber));
    }

    [Fact]
    public void Running_scripts_allocate_no_memory()
    {
        var code = new Assembler().Function("Twice").Op(Opcodes.InitFrame, (2, 1)).Op(Opcodes.ArgVar, (0, 1)).Get(0).Int(2).Op(Opcodes.Mul).Return(1)
            .Function("F").Op(Opcodes.InitFrame, (2, 1)).Int(0).Set(0)
            .Label("loop").Get(0).Int(1000).Op(Opcodes.LT).Jump(Opcodes.JumpZ, "end")
            .Get(0).Call("Twice", 1).Op(Opcodes.Pop).Op(Opcodes.CallNative, (0, 3), (0, 4)).Op(Opcodes.Inc, (0, 1)).Jump(Opcodes.Jump, "loop")
            .Label("end").Op(Opcodes.Return);
        var vm = code.Load();
        vm.TryFindFuncAddr("m.F", out var address);
        var fiber = vm.Start(address, default);
        for (int i = 0; i < 100; i++)
            vm.Tick(fiber);
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 800; i++)
            vm.Tick(fiber);
        Assert.Equal(before, GC.GetAllocatedBytesForCurrentThread());
    }
}
