// Loads modules together with their imports. The imports are initialized first.
namespace quill;

public sealed partial class VM
{
    readonly Dictionary<string, CompiledModule> compiled_mods = [];
    readonly List<(string name, CompiledModule? module)> loading_modules = [];

    public IEnumerable<CompiledModule> Modules => compiled_mods.Values;

    /// <summary>Loads a module and its imports. Returns false if there is no such module.</summary>
    public bool LoadModule(string name)
    {
        if (loading_modules.Count > 0)
            throw new Exception("Already loading modules");
        try
        {
            if (!TryAddToLoadingList(name))
                return true;
            if (loading_modules.Count == 0)
                return false;
            for (int i = loading_modules.Count - 1; i >= 0; i--)
                FinishRegistration(loading_modules[i].module!);
            loading_modules.Clear();
            return true;
        }
        catch
        {
            foreach (var (loaded, module) in loading_modules)
            {
                compiled_mods.Remove(loaded);
                for (int i = 0; i < module?.gvars.Count; i++)
                    module.gvars[i]?.Release();
            }
            loading_modules.Clear();
            throw;
        }
    }

    public void FinishRegistration(CompiledModule module)
    {
        SetupModule(module);
        ExecInit(module);
    }

    /// <summary>Resets the global variables of a module to their initial values.</summary>
    public void Renew(CompiledModule module)
    {
        var nothing = Val.New(this);
        for (int i = 0; i < module.module.local_gvars_num; i++)
            module.gvars.Assign(this, i, nothing);
        nothing.Release();
        ExecInit(module);
    }

    public INamed? ResolveNamedByPath(string path)
    {
        foreach (var module in compiled_mods.Values)
            if (module.ns.ResolveSymbolByPath(path) is { } found)
                return found;
        return null;
    }

    public bool TryFindFuncAddr(string path, out FuncAddr addr)
    {
        addr = default;
        if (ResolveNamedByPath(path) is not FuncSymbolScript function)
            return false;
        var ns = (Namespace)function.scope!;
        addr = new(compiled_mods[ns.module!.name], function, function.ip_addr);
        return true;
    }

    internal static FuncSymbolScript? TryMapIp2Func(CompiledModule module, int ip)
    {
        FuncSymbolScript? found = null;
        module.ns.ForAllLocalSymbols(symbol =>
        {
            if (symbol is FuncSymbolScript function && function.ip_addr == ip)
                found = function;
        });
        return found;
    }

    bool TryAddToLoadingList(string name)
    {
        if (FindModuleNamespace(name) != null || loading_modules.Exists(loading => loading.name == name))
            return false;
        int index = loading_modules.Count;
        loading_modules.Add((name, null));
        var module = loader.Load(name, this, (_, import) => TryAddToLoadingList(import));
        if (module == null)
        {
            loading_modules.RemoveAt(index);
            return true;
        }
        loading_modules[index] = (name, module);
        compiled_mods[module.name] = module;
        for (int i = 0; i < module.module.local_gvars_num; i++)
            module.gvars[i] = Val.New(this);
        return true;
    }

    Namespace? FindModuleNamespace(string name) =>
        types.FindRegisteredModule(name)?.ns ?? compiled_mods.GetValueOrDefault(name)?.ns;

    /// <summary>Connects a module with its imports. Imported global variables are shared, not copied.</summary>
    void SetupModule(CompiledModule module)
    {
        foreach (string import in module.imports)
            module.ns.Link(FindModuleNamespace(import) ?? throw new Exception($"Module {module.name} imports \"{import}\", which does not exist"));
        int slot = module.module.local_gvars_num;
        foreach (string import in module.imports)
        {
            if (!compiled_mods.TryGetValue(import, out var imported))
                continue;
            for (int i = 0; i < imported.module.local_gvars_num; i++, slot++)
            {
                if (slot >= CompiledModule.MAX_GLOBALS)
                    throw new Exception($"Module {module.name} has more than {CompiledModule.MAX_GLOBALS} globals with its imports");
                imported.gvars[i].Retain();
                module.gvars[slot] = imported.gvars[i];
            }
        }
        module.ns.SetupSymbols();
        module.ns.ForAllLocalSymbols(symbol =>
        {
            if (symbol is ClassSymbol found)
                foreach (var method in found._vtable!.Values)
                    Prepare(method as FuncSymbolScript);
            else if (symbol is FuncSymbolScript { scope: not InterfaceSymbol } function)
                Prepare(function);
        });
    }

    void Prepare(FuncSymbolScript? function)
    {
        if (function == null)
            return;
        function._module ??= compiled_mods[((function.scope as Namespace) ?? function.scope!.GetNamespace()!).module!.name];
        if (function.ip_addr == -1)
            throw new Exception("Func ip_addr is not set: " + function.GetFullPath());
    }

    /// <summary>Sets the global variables of a module to their initial values.</summary>
    void ExecInit(CompiledModule module)
    {
        if (module.initcode is not { Length: > 0 } code)
            return;
        var stack = init_frame._stack;
        try
        {
            for (int ip = 0; ip < code.Length; ip++)
                ExecuteInit(module, code, ref ip, stack);
        }
        finally
        {
            while (stack.Count > 0)
                stack.Pop().Release();
        }
    }

    void ExecuteInit(CompiledModule module, byte[] code, ref int ip, ValStack stack)
    {
        var opcode = (Opcodes)code[ip];
        switch (opcode)
        {
            case Opcodes.Constant:
                stack.Push(module.constants[Decode24(code, ref ip)].ToVal(this));
                break;
            case Opcodes.Add or Opcodes.Sub or Opcodes.Div or Opcodes.Mul or (>= Opcodes.And and <= Opcodes.NotEqual) or (>= Opcodes.LT and <= Opcodes.GTE):
                ExecuteBinaryOp(opcode, stack);
                break;
            case Opcodes.UnaryNot or Opcodes.UnaryNeg:
                ExecuteUnaryOp(opcode, stack);
                break;
            case Opcodes.SetVar:
                var value = stack.Pop();
                module.gvars.Assign(this, Decode8(code, ref ip), value);
                value.Release();
                break;
            case Opcodes.DeclVar:
                var global = module.gvars[Decode8(code, ref ip)];
                InitDefaultVal(module.constants[Decode24(code, ref ip)].Type, global);
                break;
            case Opcodes.SetAttrInplace:
                SetAttrInplace(init_frame, stack, Decode16(code, ref ip));
                break;
            case Opcodes.New:
                HandleNew(init_frame, stack, module.constants[Decode24(code, ref ip)].Type);
                break;
            case Opcodes.ArrAddInplace or Opcodes.MapAddInplace:
                AddInplace(init_frame, stack, opcode == Opcodes.ArrAddInplace ? 1 : 2);
                break;
            default:
                throw new Exception("Not supported opcode: " + opcode);
        }
    }
}
