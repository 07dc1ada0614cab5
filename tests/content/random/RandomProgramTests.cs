using Korvel.Vosk.Bindings;
using quill;

namespace Korvel.Content.Quill.Tests;

public class RandomProgramTests
{
    const int Programs = 400;

    [Fact]
    public void Programs_do_what_they_say()
    {
        var sources = Enumerable.Range(0, Programs).Select(seed => (File: $"p{seed}.quill", Text: new RandomProgram(seed).Write())).ToList();
        var (types, _) = Registration.Register();
        var (modules, problems) = Compiler.Compile(types, sources);
        Assert.True(problems.Count == 0, string.Join("\n", problems.Take(20)));
        var vm = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        foreach (var (file, text) in sources)
        {
            var expected = new PlainInterpreter(Parser.Parse(file, text, [])).Run("Main");
            var result = Run(vm, file[..^6]);
            Assert.True(expected.Equals(result), $"{text}\nexpected {expected}\nbut was  {result}");
        }
    }

    static (object?, int) Run(VM vm, string module)
    {
        vm.LoadModule(module);
        vm.TryFindFuncAddr(module + ".Main", out var address);
        var fiber = vm.Start(address, default);
        vm.Detach(fiber);
        int ticks = 1;
        while (vm.Tick(fiber))
            ticks++;
        return (fiber.result[0].str, ticks);
    }
}
