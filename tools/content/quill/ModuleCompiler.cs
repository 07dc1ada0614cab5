/*
 * Turns the syntax tree of one module into a compiled module, in steps that have to run in this
 * order: DeclareClasses, Declare, Analyze, Write, Finish. A step uses what earlier ones left in
 * the dictionaries, also in those of imported modules: Declare looks up their classes, and Analyze
 * counts their variables. So the imported modules have to be through the earlier step before the
 * next one begins here. Faults are reported to the compiler and do not stop a step.
 */
using quill;

namespace Korvel.Content.Quill;

sealed class ModuleCompiler(Compiler compiler, ModuleNode node)
{
    readonly Module _module = new(compiler.Types, node.Name, node.File);
    readonly Dictionary<string, ClassSymbolScript> _classes = [];
    readonly Dictionary<string, VariableSymbol> _variables = [];
    readonly Dictionary<string, FunctionCompiler> _functions = [];
    /// <summary>
    /// Where each name was first registered. Classes, functions and variables share it, so a
    /// variable cannot have the name of a function.
    /// </summary>
    readonly Dictionary<string, Position> _positions = [];
    readonly List<(VariableSymbol Variable, Value? First)> _firstValues = [];
    readonly List<string> _imports = [];
    readonly Constants _constants = new();
    Namespace _scope = null!;
    byte[] _init = [];

    public Compiler Compiler => compiler;

    public ModuleNode Node => node;

    /// <summary>
    /// Null before Write, which sets it twice: first to a writer for the initial values, then to
    /// one for the functions, which Finish closes.
    /// </summary>
    public CodeWriter Code { get; private set; } = null!;

    public FuncSymbolScript? Function(string name) => _functions.GetValueOrDefault(name)?.Symbol;

    public VariableSymbol? Variable(string name) => _variables.GetValueOrDefault(name);

    public bool Imports(string name) => _imports.Contains(name);

    public void Report(Position position, string message) => compiler.Report(node, position, message);

    public void DeclareClasses()
    {
        _scope = new Namespace(_module, node.Name);
        _module.ns.members.Add(_scope);
        if (compiler.Types.ns.Resolve(node.Name) != null || compiler.Types.FindRegisteredModule(node.Name) != null)
            Report(node.Position, $"the game itself uses the name \"{node.Name}\"; give the module another one");
        // Only modules that were found get into _imports, and each of them once, because
        // GlobalCount and GlobalIndex add up the variables of the listed modules.
        foreach (var (name, position) in node.Imports)
            if (name == node.Name)
                Report(position, "a module cannot import itself");
            else if (compiler.Module(name) == null && compiler.Types.FindRegisteredModule(name) == null)
                Report(position, $"there is no module \"{name}\"");
            else if (!Imports(name))
                _imports.Add(name);
        foreach (var written in node.Classes)
        {
            // The class stays without fields until Declare, so that a field can have the type of a
            // class that is declared further down or in another module.
            var symbol = new ClassSymbolScript(null, written.Name);
            if (IsFree(written.Name, written.Position))
            {
                _classes.Add(written.Name, symbol);
                _scope.Define(symbol);
            }
        }
    }

    public void Declare()
    {
        foreach (var written in node.Classes)
        {
            // Skips the second of two classes with one name: _classes holds the symbol of the
            // first, which would get the fields of both.
            if (_positions[written.Name] != written.Position)
                continue;
            var symbol = _classes[written.Name];
            foreach (var field in written.Fields)
                if (symbol.Resolve(field.Name) == null)
                    symbol.Define(new FieldSymbolScript(null, field.Name, new(Resolve(field.Type))));
                else
                    Report(field.Position, $"\"{field.Name}\" is declared twice");
            symbol.Setup();
        }
        foreach (var function in node.Functions)
            if (IsFree(function.Name, function.Position))
            {
                var made = new FunctionCompiler(this, function);
                _functions.Add(function.Name, made);
                _scope.Define(made.Symbol);
            }
        foreach (var variable in node.Variables)
            DeclareVariable(variable);
    }

    /// <summary>Declares a module variable. Its initial value is analyzed now, because the value may decide the type.</summary>
    void DeclareVariable(VariableStatement variable)
    {
        var type = variable.Type == null ? null : Resolve(variable.Type);
        Value? first = null;
        if (variable.Names.Count > 1 && variable.Value != null)
            Report(variable.Position, "module variables get their initial values one by one");
        else if (variable.Value != null)
        {
            // An empty function without a name serves as the place in which the value is analyzed.
            first = new FunctionCompiler(this, new(variable.Position, "", [], [], new(variable.Position, []))).FirstValue(variable.Value, type);
            if (!first.IsPlain && first.Type != TypeRules.Wrong)
                Report(variable.Position, "the initial value of a module variable has to be a plain value, a list or map of them, or new");
        }
        else if (type == null)
            Report(variable.Position, $"\"{variable.Names[0]}\" needs a type or a value");
        // A written type wins over that of the value. Null alone tells no type, so var x = null
        // gets Any, as does a variable with neither type nor value.
        type ??= first == null || first.Type == Types.Null ? Types.Any : first.Type;
        foreach (string name in variable.Names)
            if (IsFree(name, variable.Position))
            {
                var symbol = new VariableSymbol(null, name, new(type));
                _variables.Add(name, symbol);
                _scope.Define(symbol);
                _firstValues.Add((symbol, first));
            }
    }

    bool IsFree(string name, Position position)
    {
        if (_positions.TryAdd(name, position))
            return true;
        Report(position.Line < _positions[name].Line ? _positions[name] : position, $"\"{name}\" is declared twice");
        return false;
    }

    public void Analyze()
    {
        if (GlobalCount > CompiledModule.MAX_GLOBALS)
            Report(node.Position, $"{GlobalCount} variables, including those of imported modules, are too many: a module has room for {CompiledModule.MAX_GLOBALS}");
        foreach (var function in _functions.Values)
            function.Analyze();
    }

    public void Write()
    {
        // The first part of the compiled module sets the initial values of its variables.
        Code = new(_constants);
        foreach (var (variable, first) in _firstValues)
        {
            var type = variable.GetIType()!;
            Code.Declare(variable.scope_idx, type);
            if (first != null)
                first.Write();
            else if (type is ArrayTypeSymbol or MapTypeSymbol)
                Code.OfType(Opcodes.New, type);
            else
                continue;
            // Reached by variables with a value, and by lists and maps, which are created even if
            // the script gives no value. For the others, the declaration is all that is written.
            Code.Op(Opcodes.SetVar, variable.scope_idx, 1);
        }
        _init = Code.Finish();

        // Both writers share _constants, because Finish passes on a single table for the two
        // pieces of code.
        Code = new(_constants);
        foreach (var function in _functions.Values)
            function.Write();
        Code.Op(Opcodes.ExitFrame);
    }

    public CompiledModule Finish() => new(_module, GlobalCount, _imports, _constants.All, _init, Code.Finish(), Code.Lines);

    /// <summary>
    /// Own variables plus those of directly imported modules. An import for which the compiler has
    /// no ModuleCompiler counts 0.
    /// </summary>
    int GlobalCount => _variables.Count + _imports.Sum(import => compiler.Module(import)?._variables.Count ?? 0);

    /// <summary>Returns the index of a module variable, or -1 if its module is not imported.</summary>
    public int GlobalIndex(ModuleCompiler owner, VariableSymbol variable)
    {
        if (owner == this)
            return variable.scope_idx;
        // The own variables come first, then those of the imports in the order of _imports. With 3
        // own variables and 2 in the first import, the variable with scope_idx 1 of the second
        // import gets 3 + 2 + 1 = 6.
        int index = _variables.Count;
        foreach (string name in _imports)
        {
            var module = compiler.Module(name);
            if (module == owner)
                return index + variable.scope_idx;
            index += module?._variables.Count ?? 0;
        }
        return -1;
    }

    public IType Resolve(TypeNode type)
    {
        switch (type)
        {
            case ArrayType array:
                return new GenericArrayTypeSymbol(null, new(Resolve(array.Item)));
            case MapType map:
                return new GenericMapTypeSymbol(null, new(Resolve(map.Key)), new(Resolve(map.Value)));
            case FunctionType function:
                return new FuncSignature(function.Waits ? FuncSignatureAttrib.Coro : FuncSignatureAttrib.None,
                    new(function.Result == null ? Types.Void : Resolve(function.Result)), function.Arguments.Select(argument => new Proxy<IType>(Resolve(argument))));
            default:
                string name = ((NamedType)type).Name;
                if (FindType(name) is { } found)
                    return found;
                Report(type.Position, $"there is no type \"{name}\"");
                // Wrong lets the caller go on, so that further faults in the module are found.
                return TypeRules.Wrong;
        }
    }

    /// <summary>Finds a class of this or an imported module, or a type of the game. Returns null if there is none.</summary>
    public IType? FindType(string name)
    {
        if (_classes.TryGetValue(name, out var own))
            return own;
        // shop.Item means the class Item of the module shop, if shop is imported. If that finds
        // nothing, the whole name is looked up by the compiler.
        int dot = name.IndexOf('.');
        var module = dot > 0 && Imports(name[..dot]) ? compiler.Module(name[..dot]) : null;
        return module?._classes.GetValueOrDefault(name[(dot + 1)..]) ?? compiler.FindType(name);
    }
}
