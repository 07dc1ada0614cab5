using Korvel.Vosk.Bindings;
using quill;

namespace Korvel.Content.Quill.Tests;

public class CompilerTests
{
    internal static VM Load(params (string Name, string Text)[] sources)
    {
        var types = Registration.Register();
        var (modules, problems) = Compiler.Compile(types, sources.Select(source => (source.Name + ".quill", source.Text)));
        Assert.True(problems.Count == 0, string.Join("\n", problems));
        var vm = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        foreach (var (name, _) in sources)
            Assert.True(vm.LoadModule(name));
        return vm;
    }

    internal static (object[] Results, int Ticks) Run(VM vm, string function, params Val[] arguments)
    {
        Assert.True(vm.TryFindFuncAddr(function, out var address), $"There is no function {function}");
        var fiber = vm.Start(address, default, arguments);
        vm.Detach(fiber);
        int ticks = 1;
        while (vm.Tick(fiber))
            Assert.True(++ticks < 1000, $"{function} has not ended after 1000 ticks");
        return ([.. Enumerable.Range(0, fiber.result.Count).Select(i => fiber.result[fiber.result.Count - 1 - i]).Select(val => val.obj ?? val.num)], ticks);
    }

    static object One(string body, string result = "float") =>
        Run(Load(("m", $"func F(): {result} {{\n{body}\n}}")), "m.F").Results[0];

    [Fact]
    public void The_compiler_knows_which_functions_another_one_can_call_directly_or_indirectly()
    {
        var types = Registration.Register();
        var program = Compiler.Compile(types, [("m.quill", "func Play() { Start(End) }\nfunc End() { n.Win() }\nfunc Lose() { Lose() }\nimport n"), ("n.quill", "func Win() { SaveGame() }")]);
        Assert.Equal([true, false], new[] { "m.Play", "m.Lose" }.Select(function => program.Reaches([function], "SaveGame")));
    }

    [Theory]
    [InlineData("return 1 + 2 * 3 - 4 / 2", 5.0)]
    [InlineData("return -7 % 3", -1.0)]
    [InlineData("var s = 0; for i in 0..5 { if i == 3 { continue }; s += i }; return s", 7.0)]
    [InlineData("var s = 0; for x in [1, 2, 3] { s += x; if x == 2 { break } }; return s", 3.0)]
    [InlineData("var i = 0; while true { i += 1; if i > 9 && i % 2 == 1 { return i } }", 11.0)]
    [InlineData("var l = new ConfLevel; var same = l; while l.level_id < 3 { same.level_id += 1 }; return l.level_id", 3.0)]
    [InlineData("var a = [1, 2]; a.Add(3); a[0] = 5; return a[0] + a[2] + a.Count + a.IndexOf(2)", 12.0)]
    [InlineData("var m = [\"x\": 1]; m[\"y\"] = 4; return m[\"x\"] + m[\"y\"] + m.Count", 7.0)]
    [InlineData("var k = 2; var f = func(a: int): int { k += a; return k * 10 }; f(1); return f(1) + k", 44.0)]
    [InlineData("return \"abc\".Count + \"abc\".IndexOf(\"c\")", 5.0)]
    [InlineData("var l = [4, 5]; var m = [1: 7]; var x = 2; return x + (x * l[1] - (x - m[1])) + (x - l.Count)", 17.0)]
    [InlineData("var t = \"\"; var half = \"\"; for i in 0..1000 { t += \"ab\"; if i == 499 { half = t } }; t += t; return half.Count + t.Count", 5000.0)]
    [InlineData("return [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35, 36].Count", 36.0)]
    public void Code_with_numbers_lists_and_loops_returns_the_right_number(string body, double expected) => Assert.Equal(expected, One(body));

    [Theory]
    [InlineData("return \"at \" + NewVector3(1, 2.5, 3) + true + null + 7", "at (1, 2.5, 3)true7")]
    [InlineData("var none: string = null; var any: []any = [null, 2]; return \"[\" + none + any[0] + \"]\" + any[1] + (none == null)", "[]2true")]
    [InlineData("var a = NewVector3(1, 2, 3); return \"\" + (a != a) + (a != NewVector3(1, 2, 4))", "falsetrue")]
    [InlineData("return \";\"", ";")]
    [InlineData("var a = 5 as! any; return \"x\" + a", "x5")]
    [InlineData("var t = \"\"; for name, age in [\"Ada\": 36, \"Ben\": 41] { t += name + age }; for name in [\"Cem\": 1] { t += name }; return t", "Ada36Ben41Cem")]
    [InlineData("var t = \"\"; var f = func(): [string]int { return [\"Ada\": 36, \"Ben\": 41] }; for name, age in f() { var other = [\"Cem\": 1]; t += name + age }; return t", "Ada36Ben41")]
    [InlineData("var l: []int; l.Add(4); var m: [string]int; m[\"x\"] = 5; return \"\" + l.Count + m[\"x\"]", "15")]
    [InlineData("var u = new ProtoUnit; u.name = \"inherited\"; var e: ProtoEntity = u; return u.name + \" \" + e.name", "inherited inherited")]
    [InlineData("var u = new ProtoWeapon; u.quality += 2; return \"\" + u.quality", "2")]
    [InlineData("var x = \"out\"; var f = func(): string { var t = x; { var x = \"in\"; t += x }; return t }; return f()", "outin")]
    [InlineData("var n = 1; var more = func(): int { n += 1; return n }; var l = [0, 0, 0, 0]; l[more()] += 5; return \"\" + n + l[2] + (n + more()) + n", "2553")]
    public void Values_that_are_joined_to_texts_are_readable(string body, string expected) => Assert.Equal(expected, One(body, "string"));

    [Fact]
    public void Classes_can_have_fields_and_module_variables_can_contain_functions()
    {
        var vm = Load(
            ("a", """
                import b, std
                func Main(): string {
                  var p = new b.Prize
                  p.name = "gold"
                  p.amount += 3
                  p.parts.Add("x")
                  p.spot.y = 4
                  b.all.Add(p)
                  b.all[0].amount *= 2
                  b.answer = b.Half
                  return p.name + p.amount + p.parts.Count + " " + p.spot + " " + b.answer(p.amount) + " " + std.GetType(p.amount).Name + (p.next == null)
                }
                """),
            ("b", """
                class Prize { name: string, amount: int; parts: []string
                  spot: Vector3
                  next: Prize }
                var all: []Prize
                var answer: func int(int)
                func Half(n: int): int { return n / 2 }
                """));
        Assert.Equal("gold61 (0, 4, 0) 3 floattrue", Run(vm, "a.Main").Results[0]);
    }

    [Fact]
    public void Functions_deferred_code_and_branches_keep_the_outer_variables_that_they_use()
    {
        var vm = Load(("m", """
            var log = ""
            func Pair(n: int): int, int { return n, n * 10 }
            func Captured(): string {
              var all: []func() = []
              for i in 0..2 {
                var a, b = Pair(i + 1)
                all.Add(func() { log += "" + a + "/" + b + " " })
              }
              { var c, d = Pair(7) }
              for x in [8, 9] { var e = x }
              log = ""
              for f in all { f() }
              return log
            }
            func Deferred(): string {
              log = ""
              Defers()
              return log
            }
            func Defers() {
              { var name = "first "
                defer { var own = name; log += own } }
              { var other = "second "
                var more, less = Pair(3)
                defer { log += other + more } }
              for last in 0..3 { var x, y = Pair(last) }
            }
            func Branches(): string {
              log = ""
              paral_all {
                { var a = "a"; yield; log += a }
                { var b = "b"; { var c = "c"; yield; log += b + c } }
                { for i in 0..2 { var d = "d" + i; yield; log += d } }
              }
              return log
            }
            """));
        Assert.Equal("1/10 2/20 ", Run(vm, "m.Captured").Results[0]);
        Assert.Equal("second 3first ", Run(vm, "m.Deferred").Results[0]);
        Assert.Equal("abcd0d1", Run(vm, "m.Branches").Results[0]);
    }

    [Fact]
    public void Texts_can_be_joined_and_records_created_and_converted()
    {
        Assert.Equal("n 3", One("return \"n \" + 3", "string"));
        Assert.Equal("acabb", One("var l = [\"b\"]; var a = \"a\"; var c = \"c\"; return a + (c + (a + l[0])) + l[0]", "string"));
        Assert.Equal("yard", One("var l = new ConfLocation; l.name = \"yard\"; var b = l as ConfBase; return (b as! ConfLocation).name", "string"));
        Assert.Equal(1.0, One("var l = new ConfLevel; l.level_type = BOSS; if l.level_type == BOSS && l.level_type != TANK && EnumLevelType.BOSS == BOSS { return 1 }; return 0"));
    }

    [Fact]
    public void Modules_can_call_each_other_and_use_the_same_names()
    {
        var vm = Load(
            ("a", "import b\nvar count = 1\nfunc Main(): int, string {\n  b.count += 5\n  var x, y = b.Main(2)\n  return x + count, y\n}"),
            ("b", "var count = 10\nfunc Main(n: int, add: int = 3): int, string {\n  yield\n  return count + n + add, \"b\"\n}"));
        var (results, ticks) = Run(vm, "a.Main");
        Assert.Equal([21.0, "b"], results);
        Assert.Equal(2, ticks);
        Assert.Equal([18.0, "b"], Run(vm, "b.Main", Val.NewInt(vm, 3), Val.NewInt(vm, 0)).Results);
    }

    [Fact]
    public void Variables_can_contain_functions_with_the_same_name_from_different_modules()
    {
        var vm = Load(
            ("a", "import b\nfunc Main(): string { return \"a\" }\nfunc Both(): string {\n  var own = Main\n  var other = b.Main\n  return own() + other()\n}"),
            ("b", "func Main(): string {\n  yield\n  return \"b\"\n}"));
        var (results, ticks) = Run(vm, "a.Both");
        Assert.Equal(["ab"], results);
        Assert.Equal(2, ticks);
    }

    [Fact]
    public void The_first_branch_that_ends_stops_the_others_and_their_deferred_code_runs()
    {
        var vm = Load(("m", """
            var log = ""
            func Slow() {
              defer { log += "slow out " }
              yield; yield; yield
              log += "never "
            }
            func First(): string {
              log = ""
              paral {
                { Slow() }
                { yield; log += "fast " }
              }
              return log + "end"
            }
            func All(): string {
              log = ""
              paral_all {
                { yield; yield; log += "a " }
                { log += "b " }
                { paral { { yield; log += "c " } { suspend() } } }
              }
              return log + "end"
            }
            func Leaves(): string {
              while true {
                paral { { yield; return "left" } { suspend() } }
              }
            }
            func OfBoth(): string {
              log = ""
              paral {
                defer { log += "both out " }
                { Slow() }
                { yield; log += "fast " }
              }
              return log + "end"
            }
            """));
        Assert.Equal("fast slow out end", Run(vm, "m.First").Results[0]);
        Assert.Equal("fast slow out both out end", Run(vm, "m.OfBoth").Results[0]);
        Assert.Equal("b c a end", Run(vm, "m.All").Results[0]);
        Assert.Equal("left", Run(vm, "m.Leaves").Results[0]);
        string rest = vm.PoolReport();
        Run(vm, "m.First");
        Run(vm, "m.All");
        Assert.Equal(rest, vm.PoolReport());
    }

    [Fact]
    public void Stopped_scripts_run_their_deferred_code_and_errors_have_a_stack_trace()
    {
        var vm = Load(("m", """
            var log = ""
            func Wait() {
              defer { log += "1" }
              defer { log += "2" }
              Inner("4")
            }
            func Inner(last: string) {
              defer { paral { { log += last } } }
              { defer { log += "3" }
                suspend() }
            }
            func Log(): string { return log }
            func Fail(l: []int): int {
              return l[5]
            }
            func Outer() {
              paral { { Fail([1]) } }
            }
            """));
        vm.TryFindFuncAddr("m.Wait", out var address);
        var fiber = vm.Start(address, default);
        Assert.True(vm.Tick(fiber));
        var waiting = new List<VM.TraceItem>();
        fiber.GetStackTrace(waiting);
        Assert.Equal([("Inner", 10), ("Wait", 5)], waiting.Select(item => (item.func, item.line)));
        vm.Stop(fiber);
        Assert.False(vm.Tick(fiber));
        Assert.Equal("3421", Run(vm, "m.Log").Results[0]);

        vm.TryFindFuncAddr("m.Outer", out address);
        var failing = vm.Start(address, default);
        var error = Assert.Throws<VM.Error>(() => vm.Tick(failing));
        Assert.Equal([("Fail", 14), ("Outer", 17)], error.trace.Select(item => (item.func, item.line)));
        Assert.False(vm.Tick(failing));
    }

    [Theory]
    [InlineData("var x = nothing", "m.quill:2:9: there is no variable or function \"nothing\"")]
    [InlineData("Wait(1, 2)", "m.quill:2:5: Wait takes 1 argument, not 2")]
    [InlineData("var a = \"x\" * 2", "string * int has no meaning")]
    [InlineData("var l = new ConfLevel; l.nme = 1", "ConfLevel has no field \"nme\"")]
    [InlineData("if 1 { }", "a condition was expected, not int")]
    [InlineData("var e: Entity = 5", "Entity was expected, not int")]
    [InlineData("Wait(", "a value was expected")]
    [InlineData("var a = 1\nvar a = 2", "\"a\" is declared twice")]
    [InlineData("var a = 1\nwhile true { a += 1; for i in 0..3 { break } }", "m.quill:3:1: this loop never ends and never waits: it needs a yield, a Wait or a break")]
    public void Compiler_errors_say_what_is_wrong_and_do_not_hide_later_ones(string body, string message)
    {
        var types = Registration.Register();
        var (modules, problems) = Compiler.Compile(types, [("m.quill", $"func F() {{\n{body}\n}}\nfunc G() {{ alsoWrong() }}")]);
        Assert.Empty(modules);
        Assert.Contains(message, string.Join("\n", problems));
        Assert.Contains("alsoWrong", string.Join("\n", problems));
    }
}
