// The classes that scripts can use: native classes, which stand for C# classes, and script classes, whose instances are lists of values.
using quill.marshall;

namespace quill;

/// <summary>Creates an instance of a class and puts it into the given value.</summary>
public delegate void ClassCreator(VM.Frame frame, Val result, IType type);

public abstract class ClassSymbol : Symbol, IInstanceType, ISymbolsIteratable
{
    static readonly string[] BinaryOps = ["+", "-", "==", "!=", "*", "/", "%", ">", ">=", "<", "<="];

    internal Proxy<ClassSymbol> _super_class;
    internal readonly TypeSet<InterfaceSymbol> implements = new();
    internal Dictionary<InterfaceSymbol, List<FuncSymbol>>? _itable;
    internal Dictionary<int, FuncSymbol>? _vtable;
    List<IInstanceType>? related_types;
    internal readonly SymbolsStorage members;
    internal SymbolsStorage? _all_members;
    public ClassCreator? creator;

    protected ClassSymbol(Origin? origin, string name, ClassCreator? creator) : base(origin, name)
    {
        members = new(this);
        this.creator = creator;
    }

    public ClassSymbol? super_class => _super_class.Get();

    /// <summary>The members of the base classes, then those of this class. Throws if <see cref="Setup"/> has not been called.</summary>
    public SymbolsStorage AllMembers => _all_members ?? throw new InvalidOperationException($"The class {name} is not set up");

    public void SetSuperAndInterfaces(ClassSymbol? super, IReadOnlyList<InterfaceSymbol>? interfaces)
    {
        if (super != null)
            _super_class = new(super);
        if (interfaces is not { Count: > 0 })
            return;
        implements.Clear();
        foreach (var one in interfaces)
            implements.Add(one);
    }

    public Symbol? Resolve(string name) => members.Find(name) ?? super_class?.Resolve(name);

    public IScope? GetFallbackScope() => scope;

    public SymbolsStorage? GetSymbolsIterator() => _all_members;

    public IReadOnlyList<IInstanceType> GetAllRelatedTypesSet()
    {
        if (related_types != null)
            return related_types;
        var set = new List<IInstanceType> { this };
        if (super_class is { } super)
            set.AddRange(super.GetAllRelatedTypesSet());
        for (int i = 0; i < implements.Count; i++)
            if (!set.Contains(implements[i]))
                set.AddRange(implements[i].GetAllRelatedTypesSet().Except(set));
        return related_types = set;
    }

    public static bool IsBinaryOp(string op) => BinaryOps.Contains(op);

    /// <summary>Returns the name of the native function that reads a static field of this class.</summary>
    public string GetNativeStaticFieldGetFuncName(FieldSymbol fld) => $"$__{this.GetFullPath()}_get_{fld.name}";

    /// <summary>Returns the name of the native function that sets a static field of this class.</summary>
    public string GetNativeStaticFieldSetFuncName(FieldSymbol fld) => $"$__{this.GetFullPath()}_set_{fld.name}";

    public virtual void Define(Symbol sym)
    {
        if (sym is FuncSymbol function && IsBinaryOp(sym.name))
            CheckBinaryOpOverload(function);
        if (sym is FuncSymbolNative native && native.IsStatic())
            this.GetNamespace()!.module!.nfuncs.Index(native);
        if (sym is FieldSymbol field && field.IsStatic())
        {
            if (this is ClassSymbolNative)
                DefineStaticAccessors(field);
            else
                this.GetNamespace()!.module!.gvars.Index(field);
        }
        members.Add(sym);
    }

    public virtual void Setup()
    {
        ValidateInterfaces();
        if (_all_members == null)
        {
            _all_members = new(this);
            SetupMembers(_all_members, this);
        }
        SetupTables();
    }

    static void CheckBinaryOpOverload(FuncSymbol fs)
    {
        if (!fs.IsStatic())
            throw new SymbolError(fs, "operator overload must be static");
        if (fs.GetTotalArgsNum() != 2)
            throw new SymbolError(fs, "operator overload must have exactly 2 arguments");
        if (fs.GetReturnType() == Types.Void)
            throw new SymbolError(fs, "operator overload return value can't be void");
    }

    void DefineStaticAccessors(FieldSymbol field)
    {
        var functions = this.GetNamespace()!.module!.nfuncs;
        functions.Index(new FuncSymbolNative(origin, GetNativeStaticFieldGetFuncName(field), field.type, (VM.Frame frame, ValStack stack, FuncArgsInfo _, ref BHS _) =>
        {
            var result = Val.New(frame.vm);
            field.getter!(frame, null!, result, field);
            stack.Push(result);
            return null;
        }));
        functions.Index(new FuncSymbolNative(origin, GetNativeStaticFieldSetFuncName(field), field.type, (VM.Frame frame, ValStack stack, FuncArgsInfo _, ref BHS _) =>
        {
            var value = stack.Pop();
            field.setter!(frame, null!, value, field);
            value.Release();
            return null;
        }));
    }

    void ValidateInterfaces()
    {
        for (int i = 0; i < implements.Count; i++)
            foreach (var related in implements[i].GetAllRelatedTypesSet())
            {
                var wanted = ((InterfaceSymbol)related).members;
                for (int m = 0; m < wanted.Count; m++)
                {
                    if (wanted[m] is not FuncSymbol method)
                        continue;
                    bool isImplemented = Resolve(method.name) is FuncSymbol own && own.signature.Equals(method.signature);
                    if (!isImplemented)
                        throw new SymbolError(this, $"class '{name}' doesn't implement interface '{implements[i].name}' method '{method}'");
                }
            }
    }

    /// <summary>Fills a class's member list, base classes first.</summary>
    static void SetupMembers(SymbolsStorage all, ClassSymbol current)
    {
        if (current.super_class is { } super)
            SetupMembers(all, super);
        for (int i = 0; i < current.members.Count; i++)
        {
            var member = current.members[i];
            if (member is IScopeIndexed indexed && !member.IsStatic())
                indexed.scope_idx = all.Count;
            if (member is FuncSymbolScript method && (method.attribs & (FuncAttrib.Virtual | FuncAttrib.Override)) != 0)
            {
                if (method.default_args_num > 0)
                    throw new SymbolError(method, "virtual methods are not allowed to have default arguments");
                if ((method.attribs & FuncAttrib.Virtual) != 0)
                {
                    var made = new FuncSymbolVirtual(method);
                    made.AddOverride(current, method);
                    all.Add(made);
                }
                else if (all.Find(method.name) is FuncSymbolVirtual overridden)
                    overridden.AddOverride(current, method);
                else
                    throw new SymbolError(method, "no base virtual method to override");
            }
            else
                all.Add(member);
        }
    }

    void SetupTables()
    {
        if (_vtable != null)
            return;
        _vtable = [];
        for (int i = 0; i < _all_members!.Count; i++)
            if (_all_members[i] is FuncSymbolVirtual method)
                _vtable[i] = method.overrides[^1];

        _itable = [];
        var interfaces = new List<IInstanceType>();
        foreach (var set in new[] { super_class?.implements, implements })
            for (int i = 0; i < (set?.Count ?? 0); i++)
                interfaces.AddRange(set![i].GetAllRelatedTypesSet().Except(interfaces));
        foreach (var type in interfaces.Cast<InterfaceSymbol>())
        {
            var methods = _itable[type] = [];
            for (int i = 0; i < type.members.Count; i++)
                methods.Add(Resolve(type.members[i].name) as FuncSymbol
                    ?? throw new Exception($"No such method '{type.members[i].name}' in class '{name}'"));
        }
    }
}

public class ClassSymbolNative(Origin? origin, string name, ClassCreator? creator, Type? native_type) : ClassSymbol(origin, name, creator), INativeType
{
    public Proxy<IType> proxy_super_class;
    public List<Proxy<IType>>? proxy_implements;

    public override string ToString() => "[native] " + name;

    public Type? GetNativeType() => native_type;

    public override void Setup()
    {
        ClassSymbol? super = null;
        if (!proxy_super_class.IsEmpty)
            super = proxy_super_class.Get() as ClassSymbol ?? throw new Exception("Parent class is not found: " + proxy_super_class.path);
        var interfaces = proxy_implements?.ConvertAll(proxy =>
            proxy.Get() as InterfaceSymbol ?? throw new Exception("Implemented interface not found: " + proxy.path));
        SetSuperAndInterfaces(super, interfaces);
        base.Setup();
    }
}

public sealed class ClassSymbolScript : ClassSymbol
{
    public const uint CLASS_ID = 11;

    public ClassSymbolScript(Origin? origin, string name) : base(origin, name, null) => creator = ClassCreator;

    public ClassSymbolScript() : this(null, "") { }

    public override uint ClassId() => CLASS_ID;

    public override void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref name);
        Marshall.Sync(ctx, ref _super_class);
        Marshall.Sync(ctx, members);
        Marshall.Sync(ctx, implements);
    }

    /// <summary>Creates an instance: a list with one element per member. The elements for methods are null.</summary>
    void ClassCreator(VM.Frame frame, Val result, IType type)
    {
        var list = ValList.New(frame.vm);
        result.SetObj(list, type);
        for (int i = 0; i < AllMembers.Count; i++)
            list.Give(AllMembers[i] is VariableSymbol variable
                ? frame.vm.MakeDefaultVal(variable.GetIType()) : frame.vm.null_val.CloneValue());
    }
}

public class InterfaceSymbol(Origin? origin, string name) : Symbol(origin, name), IInstanceType, ISymbolsIteratable
{
    SymbolsStorage? _members;
    List<IInstanceType>? related_types;

    public SymbolsStorage members => _members ??= new SymbolsStorage(this);

    public TypeSet<InterfaceSymbol> inherits { get; } = new();

    public Symbol? Resolve(string name)
    {
        if (members.Find(name) is { } own)
            return own;
        for (int i = 0; i < inherits.Count; i++)
            if (inherits[i].Resolve(name) is { } found)
                return found;
        return null;
    }

    public IScope? GetFallbackScope() => scope;

    public SymbolsStorage GetSymbolsIterator() => members;

    public IReadOnlyList<IInstanceType> GetAllRelatedTypesSet()
    {
        if (related_types != null)
            return related_types;
        var set = new List<IInstanceType> { this };
        for (int i = 0; i < inherits.Count; i++)
            if (!set.Contains(inherits[i]))
                set.AddRange(inherits[i].GetAllRelatedTypesSet().Except(set));
        return related_types = set;
    }
}

public sealed class InterfaceSymbolScript() : InterfaceSymbol(null, "")
{
    public const uint CLASS_ID = 18;

    public override uint ClassId() => CLASS_ID;

    public override void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref name);
        Marshall.Sync(ctx, inherits);
        Marshall.Sync(ctx, members);
    }
}

public sealed class TypeSet<T> : IMarshallable where T : class, INamed
{
    List<Proxy<T>> list = [];

    public int Count => list.Count;

    public T this[int index] => list[index].Get() ?? throw new Exception("Type not found: " + list[index].path);

    public bool Add(T type) => Add(new Proxy<T>(type));

    public bool Add(Proxy<T> type)
    {
        if (list.Contains(type))
            return false;
        list.Add(type);
        return true;
    }

    public void Clear() => list.Clear();

    public void Sync(SyncContext ctx) => Marshall.Sync(ctx, ref list);
}

public static class SymbolExtensions
{
    public static bool IsStatic(this Symbol? symb) => symb switch
    {
        FuncSymbol function => (function.attribs & FuncAttrib.Static) != 0,
        FieldSymbol field => (field.attribs & FieldAttrib.Static) != 0,
        _ => false,
    };
}
