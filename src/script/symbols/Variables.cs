using quill.marshall;

namespace quill;

public class VariableSymbol(Origin? origin, string name, Proxy<IType> type) : Symbol(origin, name), ITyped, IScopeIndexed
{
    public const uint CLASS_ID = 8;

    public Proxy<IType> type = type;
    int _scope_idx = -1;

    public VariableSymbol() : this(null, "", default) { }

    public int scope_idx { get => _scope_idx; set => _scope_idx = value; }

    public override string ToString() => $"{type.path} {name}";

    public override uint ClassId() => CLASS_ID;

    public IType? GetIType() => type.Get();

    public override void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref name);
        Marshall.Sync(ctx, ref type);
        Marshall.Sync(ctx, ref _scope_idx);
    }
}

[Flags]
public enum FieldAttrib : byte
{
    None = 0,
    Static = 1,
}

/// <summary>Reads a field of the object in "ctx" and puts its value into "result".</summary>
public delegate void FieldGetter(VM.Frame frame, Val ctx, Val result, FieldSymbol field);

/// <summary>Sets a field of the object in "ctx". If the object is a struct, "ctx" gets the changed struct.</summary>
public delegate void FieldSetter(VM.Frame frame, Val ctx, Val value, FieldSymbol field);

/// <summary>Returns the field's own <see cref="Val"/>, not a copy.</summary>
public delegate Val FieldRef(VM.Frame frame, Val ctx, FieldSymbol field);

public class FieldSymbol(Origin? origin, string name, Proxy<IType> type, FieldGetter? getter, FieldSetter? setter, FieldRef? getref = null,
    FieldAttrib attribs = FieldAttrib.None) : VariableSymbol(origin, name, type)
{
    public FieldGetter? getter = getter;
    public FieldSetter? setter = setter;
    public FieldRef? getref = getref;
    byte _attribs = (byte)attribs;

    public FieldAttrib attribs { get => (FieldAttrib)_attribs; set => _attribs = (byte)value; }

    public override void Sync(SyncContext ctx)
    {
        base.Sync(ctx);
        Marshall.Sync(ctx, ref _attribs);
    }
}

/// <summary>A field of a script class. An instance is a list of values, and the field is an element of it.</summary>
public sealed class FieldSymbolScript(Origin? origin, string name, Proxy<IType> type)
    : FieldSymbol(origin, name, type, Getter, Setter, Getref)
{
    public new const uint CLASS_ID = 9;

    public FieldSymbolScript() : this(null, "", default) { }

    public override uint ClassId() => CLASS_ID;

    static void Getter(VM.Frame frame, Val ctx, Val result, FieldSymbol field) => result.ValueCopyFrom(Fields(ctx, field)[field.scope_idx]);

    static void Setter(VM.Frame frame, Val ctx, Val value, FieldSymbol field) => Fields(ctx, field)[field.scope_idx] = value;

    static Val Getref(VM.Frame frame, Val ctx, FieldSymbol field) => Fields(ctx, field)[field.scope_idx];

    static ValList Fields(Val ctx, FieldSymbol field) => (ValList?)ctx.obj ?? throw new NullReferenceException($"{field.name} of null was wanted");
}

/// <summary>An enumeration. Scripts store its members as plain numbers.</summary>
public abstract class EnumSymbol(Origin? origin, string name) : Symbol(origin, name), IScope, IType, ISymbolsIteratable
{
    SymbolsStorage? _members;

    public SymbolsStorage members => _members ??= new SymbolsStorage(this);

    public Symbol? Resolve(string name) => members.Find(name);

    public IScope? GetFallbackScope() => scope;

    public SymbolsStorage GetSymbolsIterator() => members;

    public void Define(Symbol sym) => members.Add(sym as EnumItemSymbol ?? throw new Exception("Invalid item"));
}

public sealed class EnumSymbolScript() : EnumSymbol(null, "")
{
    public const uint CLASS_ID = 12;

    public override uint ClassId() => CLASS_ID;

    public override void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref name);
        Marshall.Sync(ctx, members);
    }
}

public sealed class EnumSymbolNative(Origin? origin, string name, Type? native_type) : EnumSymbol(origin, name), INativeType
{
    public Type? GetNativeType() => native_type;
}

public sealed class EnumItemSymbol(Origin? origin, string name, int val) : Symbol(origin, name), IType
{
    public const uint CLASS_ID = 15;

    public int val = val;

    public EnumItemSymbol() : this(null, "", 0) { }

    public override uint ClassId() => CLASS_ID;

    public override void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref name);
        Marshall.Sync(ctx, ref val);
    }
}
