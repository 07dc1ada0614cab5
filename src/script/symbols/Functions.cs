using quill.marshall;

namespace quill;

[Flags]
public enum FuncAttrib : byte
{
    None = 0,
    /// <summary>The function can wait, so a call may take several frames.</summary>
    Coro = 1,
    VariadicArgs = 2,
    Virtual = 4,
    Override = 8,
    Static = 16,
}

[Flags]
public enum FuncSignatureAttrib : byte
{
    None = 0,
    Coro = 1,
    VariadicArgs = 2,
    FuncAttribMask = 3,
}

/// <summary>Describes the arguments of a call: how many there are, and which optional ones were left out.</summary>
public readonly record struct FuncArgsInfo(uint bits)
{
    public int CountArgs() => (int)(bits & 0x3F);

    /// <param name="index">Position of the argument among those that have a default.</param>
    public bool IsDefaultArgUsed(int index) => (bits >> index + 6 & 1) != 0;
}

/// <summary>The type of a function: its arguments, its result, and whether the function can wait.</summary>
public sealed class FuncSignature : IType, IEphemeral, IEquatable<FuncSignature>
{
    public const uint CLASS_ID = 14;

    string name = "";
    public Proxy<IType> ret_type;
    public List<Proxy<IType>> arg_types = [];
    public int default_args_num;
    byte _attribs;

    public FuncSignature() { }

    public FuncSignature(FuncSignatureAttrib attribs, Proxy<IType> ret_type, params IEnumerable<Proxy<IType>> args)
    {
        (_attribs, this.ret_type) = ((byte)attribs, ret_type);
        arg_types.AddRange(args);
        Update();
    }

    public FuncSignatureAttrib attribs { get => (FuncSignatureAttrib)_attribs; set => _attribs = (byte)value; }

    public void AddArg(Proxy<IType> arg)
    {
        arg_types.Add(arg);
        Update();
    }

    /// <summary>Whether a function of this type can be used where a function of type o is expected.</summary>
    public bool Equals(FuncSignature? o)
    {
        if (o is null)
            return false;
        if (ReferenceEquals(this, o))
            return true;
        bool canWait = (attribs & FuncSignatureAttrib.Coro) != 0, mayWait = (o.attribs & FuncSignatureAttrib.Coro) != 0;
        if (canWait && !mayWait)
            return false;
        return ret_type.Equals(o.ret_type) && arg_types.SequenceEqual(o.arg_types);
    }

    public override bool Equals(object? other) => Equals(other as FuncSignature);

    public override int GetHashCode() => name.GetHashCode();

    public override string ToString() => name;

    public string GetName() => name;

    public uint ClassId() => CLASS_ID;

    public void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref _attribs);
        Marshall.Sync(ctx, ref ret_type);
        Marshall.Sync(ctx, ref arg_types);
        Marshall.Sync(ctx, ref default_args_num);
        Update();
    }

    void Update()
    {
        bool variadic = (attribs & FuncSignatureAttrib.VariadicArgs) != 0;
        int last = arg_types.Count - 1;
        var args = arg_types.Select((type, i) => (variadic && i == last ? "..." : "") + type.path);
        name = $"{((attribs & FuncSignatureAttrib.Coro) != 0 ? "coro " : "")}func {ret_type.path}({string.Join(",", args)})";
    }
}

/// <summary>The type of a function result that consists of several values.</summary>
public sealed class TupleType : IType, IEphemeral, IEquatable<TupleType>
{
    public const uint CLASS_ID = 16;

    string name = "";
    public List<Proxy<IType>> items = [];

    public TupleType() { }

    public TupleType(params IEnumerable<Proxy<IType>> items)
    {
        this.items.AddRange(items);
        Update();
    }

    public void Add(Proxy<IType> item)
    {
        items.Add(item);
        Update();
    }

    public bool Equals(TupleType? o) => o is not null && (ReferenceEquals(this, o) || items.SequenceEqual(o.items));

    public override bool Equals(object? other) => Equals(other as TupleType);

    public override int GetHashCode() => name.GetHashCode();

    public override string ToString() => name;

    public string GetName() => name;

    public uint ClassId() => CLASS_ID;

    public void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref items);
        Update();
    }

    void Update() => name = string.Join(",", items.Select(item => item.path));
}

/// <summary>The type of an argument that is passed by reference.</summary>
public sealed class RefType : IType, IEphemeral, IEquatable<RefType>
{
    public const uint CLASS_ID = 17;

    public Proxy<IType> subj;

    public bool Equals(RefType? o) => o is not null && subj.Equals(o.subj);

    public override bool Equals(object? other) => Equals(other as RefType);

    public override int GetHashCode() => GetName().GetHashCode();

    public string GetName() => "ref " + subj.path;

    public uint ClassId() => CLASS_ID;

    public void Sync(SyncContext ctx) => Marshall.Sync(ctx, ref subj);
}

public abstract class FuncSymbol : Symbol, ITyped, IScope, IScopeIndexed, ISymbolsIteratable
{
    FuncSignature _signature;
    protected int _scope_idx = -1;
    protected byte _attribs;
    internal FuncSymbolVirtual? _virtual;

    protected FuncSymbol(Origin? origin, string name, FuncSignature sig) : base(origin, name)
    {
        members = new(this);
        _signature = sig;
        _attribs = (byte)sig.attribs;
    }

    /// <summary>The function's arguments.</summary>
    public SymbolsStorage members { get; }

    public int scope_idx { get => _scope_idx; set => _scope_idx = value; }

    public FuncSignature signature
    {
        get => _signature;
        set
        {
            _signature = value;
            _attribs = (byte)((byte)value.attribs | _attribs & 0xFC);
        }
    }

    /// <summary>The setter also changes Coro and VariadicArgs in the signature.</summary>
    public FuncAttrib attribs
    {
        get => (FuncAttrib)_attribs;
        set
        {
            _attribs = (byte)value;
            _signature.attribs = (FuncSignatureAttrib)((byte)value & 3);
        }
    }

    public IType? GetReturnType() => signature.ret_type.Get();

    public int GetTotalArgsNum() => signature.arg_types.Count;

    public IType GetIType() => signature;

    public Symbol? Resolve(string name) => members.Find(name);

    public IScope? GetFallbackScope() => scope is ClassSymbolScript type && !this.IsStatic() ? new EnforceThisScope(type) : scope;

    public SymbolsStorage GetSymbolsIterator() => members;

    public virtual void Define(Symbol sym) => members.Add(sym);

    public override string ToString()
    {
        bool variadic = (signature.attribs & FuncSignatureAttrib.VariadicArgs) != 0;
        int last = signature.arg_types.Count - 1;
        var args = signature.arg_types.Select((type, i) => $"{(variadic && i == last ? "..." : "")}{type.path} {(i < members.Count ? members[i].name : "?")}");
        return $"{((signature.attribs & FuncSignatureAttrib.Coro) != 0 ? "coro " : "")}func {signature.ret_type.path} {name}({string.Join(",", args)})";
    }

    /// <summary>A class as its own methods see it. Fields and methods are hidden: code has to name the object to which they belong.</summary>
    public sealed record EnforceThisScope(ClassSymbolScript cs) : IScope
    {
        public Symbol? Resolve(string name) => cs.Resolve(name) is { } found and not (VariableSymbol or FuncSymbol) ? found : null;

        public IScope? GetFallbackScope() => cs.scope;
    }
}

public sealed class FuncSymbolScript() : FuncSymbol(null, "", new FuncSignature())
{
    public const uint CLASS_ID = 13;

    internal CompiledModule? _module;
    public int local_vars_num, default_args_num;

    /// <summary>The position in the module's code where this function begins, or -1 before it is compiled.</summary>
    public int ip_addr = -1;

    public override uint ClassId() => CLASS_ID;

    public override void Define(Symbol sym)
    {
        if (sym is not FuncArgSymbol)
            throw new Exception("Only func arguments allowed, got: " + sym.GetType().Name);
        local_vars_num++;
        base.Define(sym);
    }

    public override void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref name);
        Marshall.Sync(ctx, ref _attribs);
        Marshall.Sync(ctx, signature);
        Marshall.Sync(ctx, ref _scope_idx);
        Marshall.Sync(ctx, members);
        Marshall.Sync(ctx, ref local_vars_num);
        Marshall.Sync(ctx, ref default_args_num);
        Marshall.Sync(ctx, ref ip_addr);
    }
}

/// <summary>A virtual method and all its overrides, as one entry in the member list of a class.</summary>
public sealed class FuncSymbolVirtual : FuncSymbol
{
    public readonly List<FuncSymbol> overrides = [];
    public readonly List<Proxy<ClassSymbol>> owners = [];

    public FuncSymbolVirtual(FuncSymbolScript proto) : base(proto.origin, proto.name, proto.signature)
    {
        for (int i = 0; i < proto.members.Count; i++)
            members.Add(proto.members[i]);
    }

    public override void Define(Symbol sym) => throw new NotImplementedException($"The arguments of {name} are those of its first version");

    public void AddOverride(ClassSymbol owner, FuncSymbol fs)
    {
        if (!fs.signature.Equals(signature))
            throw new SymbolError(fs, $"virtual method signature doesn't match the base one: '{signature}' and  '{fs.signature}'");
        fs._virtual = this;
        owners.Add(new(owner));
        overrides.Add(fs);
    }
}

/// <summary>A C# function that pops its arguments, the last one first, and pushes its results. Returns null, or a coroutine to wait for.</summary>
public delegate Coroutine? NativeCallback(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status);

public sealed class FuncSymbolNative : FuncSymbol
{
    public readonly NativeCallback cb;
    public readonly int default_args_num;

    public FuncSymbolNative(Origin? origin, string name, Proxy<IType> ret_type, NativeCallback cb, params IEnumerable<FuncArgSymbol> args)
        : this(origin, name, FuncAttrib.None, ret_type, 0, cb, args) { }

    public FuncSymbolNative(Origin? origin, string name, FuncAttrib attribs, Proxy<IType> ret_type, int default_args_num, NativeCallback cb,
        params IEnumerable<FuncArgSymbol> args) : base(origin, name, new FuncSignature((FuncSignatureAttrib)((byte)attribs & 3), ret_type))
    {
        this.attribs = attribs;
        this.cb = cb;
        this.default_args_num = default_args_num;
        foreach (var arg in args)
        {
            members.Add(arg);
            signature.AddArg(arg.type);
        }
    }

    public override string ToString() => "[native] " + base.ToString();

    public override void Define(Symbol sym) => throw new Exception("Defining symbols here is not allowed");
}

public sealed class FuncArgSymbol(Origin? origin, string name, Proxy<IType> type, bool is_ref) : VariableSymbol(origin, name, type)
{
    public new const uint CLASS_ID = 19;

    public bool is_ref = is_ref;

    public FuncArgSymbol(string name, Proxy<IType> type, bool is_ref = false) : this(null, name, type, is_ref) { }

    public FuncArgSymbol() : this(null, "", default, false) { }

    public override uint ClassId() => CLASS_ID;

    public override void Sync(SyncContext ctx)
    {
        base.Sync(ctx);
        Marshall.Sync(ctx, ref is_ref);
    }
}
