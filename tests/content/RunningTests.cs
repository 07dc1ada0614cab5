using quill;
using static Korvel.Content.Quill.Tests.CompilerTests;

namespace Korvel.Content.Quill.Tests;

/// <summary>Tests how scripts end: by themselves, because they are stopped, or with an error.</summary>
public class RunningTests
{
    static VM.Fiber Start(VM vm, string function)
    {
        Assert.True(vm.TryFindFuncAddr(function, out var address));
        return vm.Start(address, default);
    }

    static VM.Error Fail(VM vm, string function)
    {
        var fiber = Start(vm, function);
        return Assert.Throws<VM.Error>(() =>
        {
            while (vm.Tick(fiber)) { }
        });
    }

    static string Lines(VM.Error error) => string.Join(" ", error.trace.Select(item => item.line));

    [Theory]
    [InlineData("6", "while none[0] == 1 {\n yield\n}")]
    [InlineData("6", "if none[0] == 1 {\n yield\n}")]
    [InlineData("7", "if none.Count == 1 {\n} else if none[0] == 1 {\n yield\n}")]
    [InlineData("6", "for x in [none[0]] {\n yield\n}")]
    [InlineData("8", "Two(1,\n 2 + 3,\n none[0])")]
    [InlineData("6", "Call(none[0], func() {\n yield\n})")]
    [InlineData("7 3 6", "Call(1, func() {\n var x = none[0]\n})")]
    [InlineData("7", "defer {\n none[0] = 1\n}\nyield")]
    [InlineData("8", "paral {\n { defer {\n none[0] = 1 }\n suspend() }\n { yield } }")]
    [InlineData("7", "{ defer {\n none[0] = 1 }\n yield }\nyield")]
    [InlineData("4 7", "defer {\n Fails() }\nyield")]
    [InlineData("7", "var type: Type\nvar name = type.Name")]
    public void A_stack_trace_names_the_line_of_the_error_and_of_each_call(string lines, string body) => Assert.Equal(lines, Lines(Fail(Load(("m", $$"""
        var none: []int = []
        func Two(a: int, b: int, c: int) { }
        func Call(a: int, f: coro func()) { f() }
        func Fails() { none[0] = 1 }
        func F() {
        {{body}}
        }
        """)), "m.F")));

    /// <summary>The limit for nested blocks has to stop this script.</summary>
    [Fact]
    public void Branches_that_start_branches_without_end_cause_an_error()
    {
        var error = Fail(Load(("m", "func F() { paral { { F() } { yield } } }")), "m.F");
        Assert.Contains("more than 64", error.InnerException!.Message);
        Assert.All(error.trace, call => Assert.Equal(("F", 1), (call.func, call.line)));
    }

    [Fact]
    public void A_function_that_calls_itself_too_often_causes_an_error()
    {
        var vm = Load(("m", """
            var log = ""
            func Sum(n: int): int {
              if n == 0 { return 0 }
              defer { log += "." }
              return n + Sum(n - 1)
            }
            func F(): int { return Sum(25) }
            func G(): int { return Sum(100) }
            func Log(): string { return log }
            """));
        Assert.Equal(325.0, Run(vm, "m.F").Results[0]);
        string before = vm.PoolReport();
        var error = Fail(vm, "m.G");
        Assert.Contains("more than 32 deep", error.InnerException!.Message);
        Assert.Equal(("Sum", 5), (error.trace[0].func, error.trace[0].line));
        Assert.Equal(325.0, Run(vm, "m.F").Results[0]);
        Assert.Equal(before, vm.PoolReport());
    }

    [Fact]
    public void Deferred_code_runs_once_as_soon_as_the_script_ends()
    {
        var vm = Load(("m", """
            var log = ""
            func Waits() {
              defer { log += "out " }
              while log.Count < 100 { yield }
            }
            func Fails(): int {
              defer { log += "first " }
              defer { var none: []int = []
                log += "second "
                none.RemoveAt(1) }
              yield
              var none: []int = []
              return none[7]
            }
            func Log(): string { return log }
            """));
        string Log() => (string)Run(vm, "m.Log").Results[0];

        var fiber = Start(vm, "m.Waits");
        fiber.Retain();
        Assert.True(vm.Tick(fiber));
        vm.Stop(fiber);
        Assert.Equal("out ", Log());
        vm.Stop(fiber);
        fiber.Release();
        Assert.Equal("out ", Log());

        fiber = Start(vm, "m.Fails");
        fiber.Retain();
        Assert.True(vm.Tick(fiber));
        var error = Assert.Throws<VM.Error>(() => vm.Tick(fiber));
        Assert.Equal("out second first ", Log());
        Assert.Equal("13", Lines(error));
        Assert.Contains("Index 7", error.InnerException!.Message);
        Assert.Contains("and while it cleaned up", error.ToString());
        Assert.Contains("m.quill:10", error.ToString());
        fiber.Release();

        fiber = Start(vm, "m.Fails");
        Assert.True(vm.Tick(fiber));
        Assert.Equal("10", Lines(Assert.Throws<VM.Error>(() => vm.Stop(fiber))));
        Assert.Equal("out second first second first ", Log());
    }

    [Fact]
    public void Random_programs_do_the_same_compiled_and_interpreted_and_release_their_objects()
    {
        const int Programs = 200;
        var texts = Enumerable.Range(0, Programs).Select(seed => new RandomPrograms(seed).Write()).ToList();
        var vm = Load([.. texts.Select((text, i) => ($"p{i}", text))]);
        int waited = 0;
        for (int i = 0; i < Programs; i++)
            foreach (int ticks in (int[])[1, 3, int.MaxValue])
            {
                string what = $"program {i}, stopped after {ticks} ticks:\n{texts[i]}";
                string compiled = RunCompiled(vm, $"p{i}", ticks), plain = RunPlain(texts[i], ticks);
                Assert.True(compiled == plain, $"compiled: {compiled}\nplain:    {plain}\n{what}");
                string held = vm.PoolReport();
                RunCompiled(vm, $"p{i}", ticks);
                Assert.True(vm.PoolReport() == held, $"objects in use after one run: {held}\nafter another:                {vm.PoolReport()}\n{what}");
                waited += ticks == 3 && plain.Contains("stopped") ? 1 : 0;
            }
        Assert.True(waited > Programs / 10, $"Only {waited} of the programs wait");
    }

    /// <summary>The random programs throw an error when they log a number that ends in 3 or 8.</summary>
    [Fact]
    public void Random_programs_that_fail_report_the_line_and_leave_no_running_script()
    {
        const int Programs = 200;
        var texts = Enumerable.Range(0, Programs).Select(seed => new RandomPrograms(seed).Write().Replace("func Note(n: int) {", "func Note(n: int) { if n % 5 == 3 { Throw(\"no\") };")).ToList();
        var vm = Load([.. texts.Select((text, i) => ($"p{i}", text))]);
        string before = Held();
        int errors = 0;
        for (int i = 0; i < Programs; i++)
            foreach (int ticks in (int[])[1, 3, int.MaxValue])
                try
                {
                    RunCompiled(vm, $"p{i}", ticks);
                }
                catch (VM.Error error)
                {
                    errors++;
                    Assert.True(error.trace.Count > 0 && error.trace.TrueForAll(call => call.line > 0), $"{error}\n{texts[i]}");
                    Assert.True(Held() == before, $"objects in use before: {before}, after program {i}: {Held()}\n{texts[i]}");
                }
        Assert.True(errors > Programs);

        string Held() => string.Join(",", vm.PoolReport().Split(',').Where(count => count.Contains("frames") || count.Contains("fibers") || count.Contains("waits")));
    }

    static string RunCompiled(VM vm, string module, int ticks)
    {
        vm.TryFindFuncAddr(module + ".Begin", out var begin);
        vm.Tick(vm.Start(begin, default));
        vm.TryFindFuncAddr(module + ".F3", out var address);
        var fiber = vm.Start(address, new(2), Val.NewInt(vm, 4), Val.NewInt(vm, 5));
        string end = "stopped";
        for (int tick = 1; tick <= ticks; tick++)
            if (!vm.Tick(fiber))
            {
                end = $"{fiber.result[0].num} in tick {tick}";
                break;
            }
        vm.Stop(fiber);
        return $"{Run(vm, module + ".Log").Results[0]}{end}";
    }

    static string RunPlain(string text, int ticks)
    {
        var module = new PlainInterpreter(Parser.Parse("", text, []));
        var result = new PlainInterpreter.Cell();
        var steps = module.Call("F3", [4.0, 5.0], result).GetEnumerator();
        string end = "stopped";
        for (int tick = 1; tick <= ticks; tick++)
            if (!steps.MoveNext())
            {
                end = $"{result.Value} in tick {tick}";
                break;
            }
        ((IDisposable)steps).Dispose();
        return $"{module["log"]}{end}";
    }
}
