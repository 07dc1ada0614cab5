// What the symbol table is made of: everything that scripts can name is a symbol in a tree of scopes. Native bindings make
// symbols in code, compiled modules bring theirs.
using quill.marshall;

namespace quill;

public interface INamed
{
    string GetName();
}

/// <summary>Can be the type of a value.</summary>
public interface IType : INamed;

/// <summary>A type that lives in no scope and is made where it is needed: arrays, maps, signatures, tuples.</summary>
public interface IEphemeral : INamed, IMarshallableGeneric;

public interface IScope
{
    Symbol? Resolve(string name);

    /// <summary>The enclosing scope.</summary>
    IScope? GetFallbackScope();
}

public interface INamedResolver
{
    INamed? ResolveNamedByPath(string path);
}

public interface ISymbolsIteratable
{
    /// <summary>Returns the members, or null for a class that is not set up yet.</summary>
    SymbolsStorage? GetSymbolsIterator();
}

/// <summary>A class or an interface.</summary>
public interface IInstanceType : IType, IScope
{
    /// <summary>Itself first, then what it derives from.</summary>
    IReadOnlyList<IInstanceType> GetAllRelatedTypesSet();
}

/// <summary>Has a number in its scope; −1 until it gets one.</summary>
public interface IScopeIndexed
{
    int scope_idx { get; set; }
}

public interface ITyped
{
    IType? GetIType();
}

/// <summary>Bound to a type of the game's own code.</summary>
public interface INativeType
{
    Type? GetNativeType();
}

/// <summary>Where a native symbol was declared; for messages only.</summary>
public sealed record Origin(string native_file_path, int native_line);

public abstract class Symbol(Origin? origin, string name) : INamed, IMarshallableGeneric
{
    public string name = name;
    public IScope? scope;
    public Origin? origin = origin;

    public override string ToString() => name;

    public string GetName() => name;

    /// <summary>Native symbols are never written into modules.</summary>
    public virtual uint ClassId() => throw new NotImplementedException($"{GetType().Name} is not stored in modules");

    public virtual void Sync(SyncContext ctx) => throw new NotImplementedException($"{GetType().Name} is not stored in modules");
}

/// <summary>Symbols in the order in which they were defined, found by name or position.</summary>
public sealed class SymbolsStorage(IScope scope) : IMarshallable
{
    readonly IScope scope = scope ?? throw new Exception("Scope is null");
    List<Symbol> list = [];
    readonly Dictionary<string, int> name2idx = [];

    public int Count => list.Count;

    public Symbol this[int index] => list[index];

    public Symbol? Find(string name) => name2idx.TryGetValue(name, out int index) ? list[index] : null;

    public bool Contains(string name) => name2idx.ContainsKey(name);

    public int IndexOf(string name) => name2idx.GetValueOrDefault(name, -1);

    /// <summary>A symbol keeps the scope and the number that it already has.</summary>
    public void Add(Symbol s)
    {
        if (Contains(s.name))
            throw new SymbolError(s, $"already defined symbol '{s.name}'");
        s.scope ??= scope;
        if (s is IScopeIndexed { scope_idx: -1 } indexed)
            indexed.scope_idx = Count;
        name2idx.Add(s.name, list.Count);
        list.Add(s);
    }

    public void Sync(SyncContext ctx)
    {
        Marshall.SyncGeneric(ctx, ref list);
        if (!ctx.is_read)
            return;
        name2idx.Clear();
        for (int i = 0; i < list.Count; i++)
        {
            list[i].scope = scope;
            name2idx.Add(list[i].name, i);
        }
    }
}
