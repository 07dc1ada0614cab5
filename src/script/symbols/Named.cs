// Everything that has a name in scripts is a symbol: a class, a function, a variable. Scopes, such as namespaces and classes, contain symbols.
using quill.marshall;

namespace quill;

public interface INamed
{
    string GetName();
}

/// <summary>Marks symbols that can be the type of a value.</summary>
public interface IType : INamed;

/// <summary>A type that belongs to no scope: an array, a map, a function type, a tuple.</summary>
public interface IEphemeral : INamed, IMarshallableGeneric;

public interface IScope
{
    Symbol? Resolve(string name);

    /// <summary>Returns the enclosing scope, or null.</summary>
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
    /// <summary>Returns this type, followed by all types that it derives from or implements.</summary>
    IReadOnlyList<IInstanceType> GetAllRelatedTypesSet();
}

/// <summary>A symbol that has a position, for example among the members of its class. The position is -1 until it is set.</summary>
public interface IScopeIndexed
{
    int scope_idx { get; set; }
}

public interface ITyped
{
    IType? GetIType();
}

/// <summary>A script type that stands for a C# type.</summary>
public interface INativeType
{
    Type? GetNativeType();
}

public sealed record Origin(string native_file_path, int native_line);

public abstract class Symbol(Origin? origin, string name) : INamed, IMarshallableGeneric
{
    public string name = name;
    public IScope? scope;
    public Origin? origin = origin;

    public override string ToString() => name;

    public string GetName() => name;

    /// <summary>Identifies the class of the symbol in compiled modules. Throws for native symbols, which are never stored.</summary>
    public virtual uint ClassId() => throw new NotImplementedException($"{GetType().Name} is not stored in modules");

    public virtual void Sync(SyncContext ctx) => throw new NotImplementedException($"{GetType().Name} is not stored in modules");
}

/// <summary>The symbols of a scope, in the order in which they were defined. They can be found by name or by position.</summary>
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

    /// <summary>Adds a symbol. Sets its scope and its position if they are missing.</summary>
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
