// Compiles all scripts together: reads their declarations, then analyzes every line, then writes the code if there are no faults.
using quill;

namespace Korvel.Content.Quill;

/// <summary>A string in a script. It may be the name of something, such as a sound.</summary>
/// <param name="Function">The function that gets the string, or whose result is compared with the string. Empty if there is none.</param>
/// <param name="Argument">The function's parameter that gets the string. Empty for a comparison.</param>
/// <param name="Within">The script function that contains the string, such as "damage.Resolve".</param>
public readonly record struct NamedText(string Function, string Argument, string Text, string File, int Line, string Within);

/// <summary>The result of compiling all scripts. It has no modules if a script has faults.</summary>
public sealed record Program(List<CompiledModule> Modules, List<Problem> Problems)
{
    public List<NamedText> Texts { get; } = [];

    /// <summary>Strings beside a "+", such as "@loot/profile_" + level. Each may be the beginning of a name.</summary>
    public HashSet<string> Parts { get; } = [];

    /// <summary>The types of all script functions by their full name, such as "damage.Resolve".</summary>
    public Dictionary<string, FuncSignature> Functions { get; } = [];

    /// <summary>All calls in scripts: the calling and the called function. A function that is passed as a value also counts as called.</summary>
    public HashSet<(string By, string Function)> Calls { get; } = [];

    /// <summary>Whether one of the functions in "from" calls "function", directly or through others.</summary>
    public bool Reaches(IEnumerable<string> from, string function)
    {
        var next = Calls.ToLookup(static call => call.By, static call => call.Function);
        var seen = new HashSet<string>(from);
        var open = new Stack<string>(seen);
        while (open.TryPop(out string? at))
            foreach (string called in next[at].Where(seen.Add))
                open.Push(called);
        return seen.Contains(function);
    }

    internal Func<string, IType> ReadType { get; init; } = null!;

    /// <summary>Returns the type of a function if it fits none of the expected types. Otherwise returns null.</summary>
    /// <param name="types">The expected types, such as "func bool(Entity)".</param>
    public string? Misfit(string function, IEnumerable<string> types) =>
        types.Any(type => TypeRules.Fits(Functions[function], ReadType(type))) ? null : TypeRules.NameOf(Functions[function]);
}

public sealed class Compiler
{
    readonly Types _types;
    readonly Program _program;
    readonly Dictionary<string, ModuleCompiler> _modules = [];
    readonly List<FunctionCompiler> _functions = [];

    Compiler(Types types) => (_types, _program) = (types, new([], []) { ReadType = ReadType });

    internal Types Types => _types;

    public static Program Compile(Types types, IEnumerable<(string File, string Text)> sources)
    {
        var compiler = new Compiler(types);
        compiler.Compile(sources);
        return compiler._program;
    }

    void Compile(IEnumerable<(string File, string Text)> sources)
    {
        foreach (var (file, text) in sources)
        {
            var node = Parser.Parse(file, text, _program.Problems);
            if (!_modules.TryAdd(node.Name, new ModuleCompiler(this, node)))
                Report(node, node.Position, $"there are two modules called {node.Name}");
        }
        var modules = _modules.Values;
        foreach (var module in modules)
            module.DeclareClasses();
        foreach (var module in modules)
            module.Declare();
        foreach (var module in modules)
            foreach (var function in module.Node.Functions)
                if (module.Function(function.Name) is { } known)
                    _program.Functions[$"{module.Node.Name}.{function.Name}"] = known.signature;
        foreach (var module in modules)
            module.Analyze();
        FunctionCompiler.FindCircles(_functions);
        FindWhatWaits();
        foreach (var function in _functions)
            function.CheckWaits();
        foreach (var module in modules)
            if (!_program.Problems.Exists(problem => problem.File == module.Node.File))
                module.Write();
        if (_program.Problems.Count == 0)
            _program.Modules.AddRange(modules.Select(module => module.Finish()));
    }

    /// <summary>Reads a type in the syntax of scripts, such as "func bool(Entity)".</summary>
    IType ReadType(string text)
    {
        var faults = new List<Problem>();
        var node = Parser.Parse("type", "var it: " + text, faults);
        return faults.Count == 0 ? new ModuleCompiler(this, node).Resolve(node.Variables[0].Type!)
            : throw new FormatException($"\"{text}\" is no type: {faults[0].Message}");
    }

    /// <summary>Finds the functions that can wait: those with a yield, and those that call a function that can wait.</summary>
    void FindWhatWaits()
    {
        for (bool changed = true; changed;)
        {
            changed = false;
            foreach (var function in _functions)
                changed |= function.FindWhetherItWaits();
        }
    }

    internal void Add(FunctionCompiler function) => _functions.Add(function);

    internal void Add(NamedText text) => _program.Texts.Add(text);

    internal void AddPart(string text) => _program.Parts.Add(text);

    internal void AddCall(string by, string function) => _program.Calls.Add((by, function));

    internal void Report(ModuleNode module, Position position, string message)
    {
        var problem = new Problem(module.File, position, message, position.Line <= module.Lines.Length ? module.Lines[position.Line - 1] : "");
        if (!_program.Problems.Contains(problem))
            _program.Problems.Add(problem);
    }

    internal ModuleCompiler? Module(string name) => _modules.GetValueOrDefault(name);

    /// <summary>Finds a type by its full name, or without the namespace: "Entity" is ecs.Entity.</summary>
    internal IType? FindType(string name)
    {
        if (_types.ResolveNamedByPath(name) is IType found)
            return found;
        for (int i = 0; i < _types.ns.members.Count; i++)
            if (_types.ns.members[i] is Namespace nested && nested.members.Find(name) is IType inner)
                return inner;
        return null;
    }

    /// <summary>Finds a native function in any namespace. Hides "start", because the game would never run a function that a script starts with it.</summary>
    internal FuncSymbolNative? FindNative(string name) => name == "start" ? null : FindNative(_types.ns, name);

    static FuncSymbolNative? FindNative(Namespace scope, string name)
    {
        if (scope.Resolve(name) is FuncSymbolNative found)
            return found;
        for (int i = 0; i < scope.members.Count; i++)
            if (scope.members[i] is Namespace nested && FindNative(nested, name) is { } inner)
                return inner;
        return null;
    }
}
