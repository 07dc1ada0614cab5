using quill.marshall;

namespace quill;

/// <summary>A reference to a symbol by its path. The symbol is looked up when it is first needed.</summary>
public struct Proxy<T> : IEquatable<Proxy<T>>, IMarshallable where T : class, INamed
{
    T? named;
    INamedResolver? resolver;
    string? _path;

    public Proxy(INamedResolver resolver, string path)
    {
        if (string.IsNullOrEmpty(path))
            throw new Exception("Type path is empty");
        if (Types.IsCompoundType(path))
            throw new Exception($"Type spec contains illegal characters: '{path}'");
        (this.resolver, _path) = (resolver, path);
    }

    public Proxy(T named)
    {
        this.named = named;
        _path = PathOf(named);
    }

    public readonly string path => _path ?? "";

    public readonly bool IsEmpty => string.IsNullOrEmpty(_path) && named == null;

    public T? Get()
    {
        if (named != null || string.IsNullOrEmpty(_path))
            return named;
        named = resolver?.ResolveNamedByPath(_path) as T;
        if (named != null)
            _path = PathOf(named);
        return named;
    }

    public bool Equals(Proxy<T> o)
    {
        if (ReferenceEquals(resolver, o.resolver) && _path == o._path)
            return true;
        if (named != null && o.named != null)
            return o.named.Equals(named);
        T? own = Get(), other = o.Get();
        return own == null ? other == null : own.Equals(other);
    }

    public override bool Equals(object? other) => other is Proxy<T> proxy && Equals(proxy);

    public override readonly int GetHashCode() => path.GetHashCode();

    public override readonly string ToString() => path;

    public void Sync(SyncContext ctx)
    {
        IMarshallableGeneric? inline = null;
        if (!ctx.is_read && !IsEmpty)
        {
            var subject = Get();
            if (subject is IEphemeral ephemeral)
                inline = ephemeral;
            else if (subject is not Symbol && subject != null)
                throw new Exception($"Type is not marshallable: {subject.GetType().Name} {path}");
        }
        string text = path;
        Marshall.Sync(ctx, ref text);
        Marshall.SyncGeneric(ctx, ref inline);
        if (!ctx.is_read)
            return;
        _path = text;
        resolver = ((SymbolFactory)ctx.factory!).resolver;
        named = (T?)inline;
    }

    static string PathOf(T named) => named is Symbol symbol and not ArrayTypeSymbol and not MapTypeSymbol ? symbol.GetFullPath() : named.GetName();
}
