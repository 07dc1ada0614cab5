using quill.marshall;

namespace quill;

/// <summary>Contains symbols of a module. The symbols of linked namespaces can be found in it, too.</summary>
public sealed class Namespace(Module? module, string name) : Symbol(null, name), IScope, ISymbolsIteratable, INamedResolver
{
    public const uint CLASS_ID = 20;

    public Module? module = module;
    public readonly List<Namespace> links = [];
    SymbolsStorage? _members;

    public Namespace() : this(null, "") { }

    public SymbolsStorage members => _members ??= new SymbolsStorage(this);

    public override uint ClassId() => CLASS_ID;

    public override void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref name);
        Marshall.Sync(ctx, members);
    }

    /// <summary>Searches this namespace, then the namespaces that are directly linked to it.</summary>
    public Symbol? Resolve(string name)
    {
        if (members.Find(name) is { } own)
            return own;
        foreach (var link in links)
            if (link.members.Find(name) is { } found)
                return found;
        return null;
    }

    public IScope? GetFallbackScope() => scope;

    public INamed? ResolveNamedByPath(string path) => this.ResolveSymbolByPath(path);

    /// <summary>Returns this namespace, followed by those that are directly linked to it.</summary>
    public IEnumerable<Namespace> GetIterator() => links.Prepend(this);

    public void Define(Symbol sym)
    {
        if (Resolve(sym.name) != null)
            throw new SymbolError(sym, $"already defined symbol '{sym.name}'");
        if (sym is FuncSymbolNative native)
            module!.nfuncs.Index(native);
        else if (sym is VariableSymbol variable)
            module!.gvars.Index(variable);
        members.Add(sym);
    }

    /// <summary>Returns the nested namespace with this name. Creates it if there is none.</summary>
    public Namespace Nest(string name)
    {
        var found = Resolve(name);
        if (found == null)
        {
            var made = new Namespace(module, name);
            Define(made);
            return made;
        }
        return found as Namespace ?? throw new SymbolError(found, $"already defined symbol '{found.name}'");
    }

    public void Link(Namespace other)
    {
        if (TryLink(other).local is { } taken)
            throw new SymbolError(taken, $"already defined symbol '{taken.name}'");
    }

    /// <summary>Makes another namespace's symbols visible in this one, unless both have a symbol with the same name.</summary>
    public LinkConflict TryLink(Namespace other)
    {
        if (links.Contains(other))
            return default;
        for (int i = 0; i < other.members.Count; i++)
        {
            var theirs = other.members[i];
            var local = Resolve(theirs.name);
            if (theirs is Namespace nested)
            {
                if (local == null)
                {
                    var merged = new Namespace(nested.module, nested.name);
                    merged.links.Add(nested);
                    members.Add(merged);
                }
                else if (local is Namespace own)
                {
                    var conflict = own.TryLink(nested);
                    if (!conflict.Ok)
                        return conflict;
                }
                else
                    return new(local, theirs);
            }
            else if (local != null)
                return new(local, theirs);
        }
        links.Add(other);
        return default;
    }

    public SymbolsStorage GetSymbolsIterator()
    {
        var all = new SymbolsStorage(this);
        foreach (var part in GetIterator())
            for (int i = 0; i < part.members.Count; i++)
                if (part.members[i] is not Namespace || !all.Contains(part.members[i].name))
                    all.Add(part.members[i]);
        return all;
    }

    public void ForAllLocalSymbols(Action<Symbol> cb)
    {
        for (int i = 0; i < members.Count; i++)
        {
            var member = members[i];
            cb(member);
            if (member is Namespace nested)
                nested.ForAllLocalSymbols(cb);
            else if (member is IScope inner)
                inner.ForAllSymbols(cb);
        }
    }

    /// <summary>Sets up the script classes. A class within another class is found because the outer one is set up first.</summary>
    public void SetupSymbols() => ForAllLocalSymbols(static symbol => (symbol as ClassSymbolScript)?.Setup());

    /// <summary>Two symbols with the same name, which prevent a link. Both are null if the link was made.</summary>
    public readonly record struct LinkConflict(Symbol? local, Symbol? other)
    {
        public bool Ok => local == null && other == null;
    }
}

public static class ScopeExtensions
{
    public static Symbol? ResolveWithFallback(this IScope? scope, string name)
    {
        for (; scope != null; scope = scope.GetFallbackScope())
            if (scope.Resolve(name) is { } found)
                return found;
        return null;
    }

    /// <summary>Finds a symbol without searching the enclosing scopes. In a type, it searches the base types, too.</summary>
    public static Symbol? ResolveRelatedOnly(this IScope scope, string name)
    {
        if (scope is not IInstanceType type)
            return scope.Resolve(name);
        foreach (var related in type.GetAllRelatedTypesSet())
            if (related.Resolve(name) is { } found)
                return found;
        return null;
    }

    /// <summary>Finds a symbol such as "a.b.c". Searches the enclosing scopes for "a", but not for "b" and "c".</summary>
    public static Symbol? ResolveSymbolByPath(this IScope scope, string path)
    {
        string[] names = path.Split('.');
        var found = scope.ResolveWithFallback(names[0]);
        for (int i = 1; i < names.Length && found != null; i++)
            found = (found as IScope)?.ResolveRelatedOnly(names[i]);
        return found;
    }

    public static void ForAllSymbols(this IScope scope, Action<Symbol> cb)
    {
        if ((scope as ISymbolsIteratable)?.GetSymbolsIterator() is not { } symbols)
            return;
        for (int i = 0; i < symbols.Count; i++)
        {
            cb(symbols[i]);
            (symbols[i] as IScope)?.ForAllSymbols(cb);
        }
    }

    public static string GetFullPath(this Symbol? symbol) => symbol == null ? "?" : GetFullPath(symbol.scope, symbol.name);

    public static string GetFullPath(IScope? scope, string? name)
    {
        if (string.IsNullOrEmpty(name))
            return "?";
        if (name.Contains('.'))
            return name;
        while (scope != null)
        {
            if (scope is Namespace { name: "" })
                break;
            if (scope is Namespace or ClassSymbol or InterfaceSymbol)
            {
                var symbol = (Symbol)scope;
                name = symbol.name + "." + name;
                scope = symbol.scope;
            }
            else
                scope = scope.GetFallbackScope();
        }
        return name;
    }

    public static Namespace? GetNamespace(this IScope scope)
    {
        for (var at = scope.GetFallbackScope(); at != null; at = at.GetFallbackScope())
            if (at is Namespace found)
                return found;
        return null;
    }

    /// <summary>Returns a resolver that begins its search in this scope.</summary>
    public static INamedResolver R(this IScope scope) => new Scope2Resolver(scope);

    public static Proxy<IType> T(this INamedResolver resolver, IType type) => new(type);

    public static Proxy<IType> T(this INamedResolver resolver, string name) => new(resolver, name);

    public static Proxy<IType> TArr(this INamedResolver resolver, Proxy<IType> item) => new(new GenericArrayTypeSymbol(null, item));

    public static Proxy<IType> TFunc(this INamedResolver resolver, bool is_coro, Proxy<IType> ret, params Proxy<IType>[] args) =>
        resolver.TFunc(is_coro ? FuncSignatureAttrib.Coro : FuncSignatureAttrib.None, ret, args);

    public static Proxy<IType> TFunc(this INamedResolver resolver, FuncSignatureAttrib attribs, Proxy<IType> ret, params Proxy<IType>[] args) =>
        new(new FuncSignature(attribs, ret, args));

    /// <summary>Returns the type of a function result that consists of several values.</summary>
    public static Proxy<IType> Tuple(this INamedResolver resolver, params Proxy<IType>[] items) => new(new TupleType(items));

    sealed record Scope2Resolver(IScope scope) : INamedResolver
    {
        public INamed? ResolveNamedByPath(string path) => scope.ResolveSymbolByPath(path);
    }
}
