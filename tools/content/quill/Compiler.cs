// Turns scripts into modules. It reads types, members and numbers of natives from the same type table that the game runs
// with. All modules of a program are compiled together, in three steps: what they declare; what every line means, with all its
// mistakes; and only when there is none, the code.
//
// Whatever a module declares stands in a namespace of the module's name, so that two modules may each have a Main.
using quill;

namespace Korvel.Content.Quill;

/// <summary>A text in a script that may be a name: of a sound, a template, a record.</summary>
/// <param name="Function">The native function that it is given to, or whose result it is compared with; empty for neither.</param>
/// <param name="Argument">What the list of natives calls it there; empty for a result.</param>
/// <param name="Within">The script's function in which it stands, with its module in front.</param>
public readonly record struct NamedText(string Function, string Argument, string Text, string File, int Line, string Within);

/// <summary>The modules, or none of them when something has to be mended.</summary>
public sealed record Program(List<CompiledModule> Modules, List<Problem> Problems)
{
    public List<NamedText> Texts { get; } = [];

    /// <summary>Texts that are joined with something: "@loot/profile_" + level.</summary>
    public HashSet<string> Parts { get; } = [];

    /// <summary>All functions by their names, with their module's in front; also those of scripts with mistakes.</summary>
    public Dictionary<string, FuncSignature> Functions { get; } = [];

    /// <summary>Which function calls which other, or hands it on; those of the game by their bare names, and "MakeTaskEvent(HEALTH)" with what it counts.</summary>
    public HashSet<(string By, string Function)> Calls { get; } = [];

    /// <summary>Whether one of these functions can come to another one, by itself or through those that it calls.</summary>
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

    /// <summary>Tells what a function is when it cannot be called as one of these types, "func bool(Entity)"; otherwise null.</summary>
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
            module.Understand();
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

    /// <summary>Reads a type as a variable of a script would have it.</summary>
    IType ReadType(string text)
    {
        var faults = new List<Problem>();
        var node = Parser.Parse("type", "var it: " + text, faults);
        return faults.Count == 0 ? new ModuleCompiler(this, node).Resolve(node.Variables[0].Type!)
            : throw new FormatException($"\"{text}\" is no type: {faults[0].Message}");
    }

    /// <summary>A function waits when it says so, or calls one that does.</summary>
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

    /// <summary>Finds a type by its full name, or by its bare one in a namespace of the natives: Entity is ecs.Entity.</summary>
    internal IType? FindType(string name)
    {
        if (_types.ResolveNamedByPath(name) is IType found)
            return found;
        for (int i = 0; i < _types.ns.members.Count; i++)
            if (_types.ns.members[i] is Namespace nested && nested.members.Find(name) is IType inner)
                return inner;
        return null;
    }

    /// <summary>
    /// By its bare name, in whatever namespace of the natives it stands. The machine's own "start" is not for scripts: nobody
    /// would tick what it starts.
    /// </summary>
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
