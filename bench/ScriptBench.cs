// Compares the speed of Quill with that of three interpreters for Lua.
using BenchmarkDotNet.Attributes;
using BenchmarkDotNet.Configs;
using BenchmarkDotNet.Jobs;
using BenchmarkDotNet.Toolchains.InProcess.Emit;
using Korvel.Content.Quill;
using Korvel.Vosk.Bindings;
using Lua;
using Lua.Standard;
using quill;

namespace Korvel.Bench;

[MemoryDiagnoser, Config(typeof(Short))]
public class ScriptBench
{
    const int Waiting = 1000;         // scripts that wait at the same time. More would need too much memory: MoonSharp, which runs Lua, takes 2 MB for each

    /// <summary>The measured functions. <see cref="LuaText"/> has the same ones in Lua.</summary>
    const string Quill = """
        func Calls(): float { return Fib(27) }
        func Fib(n: int): float {
          if n < 2 { return n }
          return Fib(n - 1) + Fib(n - 2)
        }
        func Sums(): float {
          var sum = 0.0
          for i in 0..1000000 { sum += i * 3 % 7 - i / 2 }
          return sum
        }
        func Texts(): float {
          var text = ""
          for i in 0..2000 { text += "ab" }
          return text.Count
        }
        func Lists(): float {
          var list: []int = []
          var map: [int]int = [:]
          var sum = 0.0
          for i in 0..10000 { list.Add(i) }
          for x in list { sum += x }
          for i in 0..1000 { map[i] = i }
          for k in 0..10 { for i in 0..1000 { sum += map[i] } }
          return sum
        }
        func Natives(): float {
          var sum = 0.0
          for i in 0..100000 { sum += Twice(i) }
          return sum
        }
        func Wait() { while true { yield } }
        """;

    const string LuaText = """
        function fib(n) if n < 2 then return n end return fib(n - 1) + fib(n - 2) end
        function Calls() return fib(27) end
        function Sums()
          local sum = 0
          for i = 0, 999999 do sum = sum + i * 3 % 7 - i / 2 end
          return sum
        end
        function Texts()
          local text = ""
          for i = 1, 2000 do text = text .. "ab" end
          return #text
        end
        function Lists()
          local list, map, sum = {}, {}, 0
          for i = 0, 9999 do list[#list + 1] = i end
          for _, x in ipairs(list) do sum = sum + x end
          for i = 0, 999 do map[i] = i end
          for k = 1, 10 do for i = 0, 999 do sum = sum + map[i] end end
          return sum
        end
        function Natives()
          local sum = 0
          for i = 0, 99999 do sum = sum + Twice(i) end
          return sum
        end
        local waiting
        function Fibers()
          if not waiting then
            waiting = {}
            for i = 1, 1000 do waiting[i] = coroutine.create(function() while true do coroutine.yield() end end) end
          end
          for i = 1, #waiting do coroutine.resume(waiting[i]) end
          return #waiting
        end
        """;

    sealed class Short : ManualConfig
    {
        public Short() => AddJob(Job.ShortRun.WithToolchain(InProcessEmitToolchain.Instance));
    }

    readonly VM _vm;
    readonly List<VM.Fiber> _fibers = [];
    readonly MoonSharp.Interpreter.Script _moonSharp = new();
    readonly LuaState _luaCSharp = LuaState.Create();
    readonly NLua.Lua _nlua = new();
    VM.FuncAddr _function;

    public ScriptBench()
    {
        _vm = Load(Quill);
        _vm.TryFindFuncAddr("bench.Wait", out var wait);
        for (int i = 0; i < Waiting; i++)
            _fibers.Add(_vm.Start(wait, default));

        _moonSharp.Globals["Twice"] = (Func<double, double>)(static x => x * 2);
        _moonSharp.DoString(LuaText);
        _luaCSharp.OpenStandardLibraries();
        _luaCSharp.Environment["Twice"] = new Lua.LuaFunction("Twice", static (context, _) =>
            new ValueTask<int>(context.Return(context.GetArgument<double>(0) * 2)));
        _luaCSharp.DoStringAsync(LuaText).AsTask().GetAwaiter().GetResult();
        _nlua["Twice"] = (Func<double, double>)(static x => x * 2);
        _nlua.DoString(LuaText);
    }

    [Params("Calls", "Sums", "Texts", "Lists", "Natives", "Fibers")]
    public string Work = "";

    [GlobalSetup]
    public void Find() => _vm.TryFindFuncAddr("bench." + Work, out _function);

    [Benchmark(Baseline = true)]
    public double OwnScripts()
    {
        if (Work == "Fibers")
        {
            foreach (var waiting in _fibers)
                _vm.Tick(waiting);
            return _fibers.Count;
        }
        var fiber = _vm.Start(_function, default);
        _vm.Tick(fiber);
        return fiber.result[0].num;
    }

    [Benchmark]
    public double MoonSharp() => _moonSharp.Call(_moonSharp.Globals[Work]).Number;

    [Benchmark]
    public double LuaCSharp() => _luaCSharp.CallAsync(_luaCSharp.Environment[Work], []).AsTask().GetAwaiter().GetResult()[0].Read<double>();

    [Benchmark]
    public double NLua() => Convert.ToDouble(((NLua.LuaFunction)_nlua[Work]).Call()[0]);

    /// <summary>Compiles a script as the module "bench".</summary>
    internal static VM Load(string script)
    {
        var types = Registration.Register();
        var number = types.T("float");
        types.ns.Define(new FuncSymbolNative(null, "Twice", number, static (VM.Frame frame, ValStack stack, FuncArgsInfo _, ref BHS _) =>
        {
            double twice = stack.PopRelease().num * 2;
            stack.Push(Val.NewFlt(frame.vm, twice));
            return null;
        }, new FuncArgSymbol("x", number)));
        var (modules, problems) = Compiler.Compile(types, [("bench.quill", script)]);
        if (problems.Count > 0)
            throw new InvalidOperationException(string.Join("\n", problems));
        var vm = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        vm.LoadModule("bench");
        return vm;
    }
}

/// <summary>Measures a frame with 500 running scripts. It has to take less than a millisecond.</summary>
[MemoryDiagnoser, ShortRunJob]
public class ScriptFrameBench
{
    readonly VM _vm = ScriptBench.Load("""
        func Wait() { while true { yield } }
        func Work() {
          while true {
            var sum = 0.0
            for i in 0..20 { sum += Twice(i) % 3 }
            yield
          }
        }
        """);

    readonly List<VM.Fiber> _fibers = [];

    public ScriptFrameBench()
    {
        for (int i = 0; i < 500; i++)
        {
            _vm.TryFindFuncAddr(i % 10 == 0 ? "bench.Work" : "bench.Wait", out var function);
            _fibers.Add(_vm.Start(function, default));
        }
    }

    [Benchmark]
    public void Frame()
    {
        foreach (var fiber in _fibers)
            _vm.Tick(fiber);
    }
}

/// <summary>Measures what scripts do most: call native functions, and change fields of components. Neither may allocate.</summary>
[MemoryDiagnoser, ShortRunJob]
public class NativeBench
{
    const int Times = 1000;

    readonly Korvel.Engine.Host _host = new(new() { Content = new Korvel.Engine.MemoryContent() });
    readonly VM _vm = ScriptBench.Load("""
        func ThreeArguments(e: ecs.Entity) {
          while true {
            for i in 0..1000 { NewVector3(1, 2, 3) }
            yield
          }
        }
        func Field(e: ecs.Entity) {
          while true {
            for i in 0..1000 { Health_Current(e, Health_Current(e) + 1) }
            yield
          }
        }
        """);

    VM.Fiber _arguments = null!, _field = null!;

    [GlobalSetup]
    public void Start() => (_arguments, _field) = (StartOne("bench.ThreeArguments"), StartOne("bench.Field"));

    [GlobalCleanup]
    public void End() => _host.Dispose();

    VM.Fiber StartOne(string name)
    {
        _vm.TryFindFuncAddr(name, out var function);
        return _vm.Start(function, default, new Korvel.Engine.Entities.EntityWorld().NewEntity().ToVal(_vm));
    }

    [Benchmark(OperationsPerInvoke = Times)]
    public void ThreeArguments() => _vm.Tick(_arguments);

    [Benchmark(OperationsPerInvoke = Times)]
    public void ReadAndWriteAField() => _vm.Tick(_field);
}
