// The built-in types and everything else that scripts can use from C#. Always define
// native functions in the same order, because compiled scripts call them by number.
using System.Runtime.CompilerServices;

namespace quill;

/// <summary>Gives each symbol a number, in the order in which the symbols are added.</summary>
public class Indexer<T> where T : Symbol, IScopeIndexed
{
    readonly Dictionary<T, int> _known = new(ReferenceEqualityComparer.Instance);

    public List<T> index { get; } = [];

    public int Count => index.Count;

    public T this[int i] => index[i];

    public void Index(T symbol)
    {
        if (!_known.TryAdd(symbol, index.Count))
            return;
        if (symbol.scope_idx == -1)
            symbol.scope_idx = index.Count;
        index.Add(symbol);
    }
}

public sealed class NativeFuncIndexer : Indexer<FuncSymbolNative>;

public sealed class VarIndexer : Indexer<VariableSymbol>;

/// <summary>A built-in type without members, such as int.</summary>
public sealed class BuiltinType(string name, uint class_id) : Symbol(null, name), IType
{
    public override uint ClassId() => class_id;

    public override void Sync(marshall.SyncContext ctx) { }

    public static implicit operator Proxy<IType>(BuiltinType type) => new(type);
}

/// <summary>The type "string". Unlike the other built-in types, it has members.</summary>
public sealed class StringSymbol() : ClassSymbolNative(null, "string", null, typeof(string))
{
    public override uint ClassId() => 3;

    public override void Sync(marshall.SyncContext ctx) { }

    public override string ToString() => name;

    public static implicit operator Proxy<IType>(StringSymbol type) => new(type);
}

public sealed class Types : INamedResolver
{
    public static readonly BuiltinType Bool = new("bool", 2);
    public static readonly StringSymbol String = new();
    public static readonly BuiltinType Int = new("int", 1), Float = new("float", 4), Void = new("void", 5), Any = new("any", 6);
    public static readonly GenericArrayTypeSymbol Array = new(null, Any);
    public static readonly GenericMapTypeSymbol Map = new(null, Any, Any);
    public static readonly BuiltinType Var = new("var", 8), Null = new("null", 7);

    /// <summary>Whether values of this type consist of a single number.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool IsPlain(IType? type) => type == Float || type == Int || type == Bool;

    public static readonly ClassSymbolNative ClassType = new(null, "Type", static (_, result, type) => result.SetObj(null, type), null);

    static Types()
    {
        Proxy<IType> number = Int, text = String;
        String.Define(new FieldSymbol(null, "Count", number, static (_, ctx, result, _) => result.SetInt(ctx.str!.Length), null));
        String.Define(new FuncSymbolNative(null, "At", text, At, new FuncArgSymbol("i", number)));
        String.Define(new FuncSymbolNative(null, "IndexOf", number, IndexOf, new FuncArgSymbol("s", text)));
        String.Setup();
        ClassType.Define(new FieldSymbol(null, "Name", text, static (_, ctx, result, _) => result.SetStr(((INamed)ctx.obj!).GetName()), null));
        ClassType.Setup();
    }

    public Types()
    {
        ns = new Module(this, "", "").ns;
        foreach (Symbol type in new Symbol[] { Int, Float, Bool, String, Void, Any, Var, ClassType })
        {
            type.scope = null;
            ns.Define(type);
            type.scope = null;          // several Types objects share this type, so it belongs to no single scope
        }
        StandardModules.DefineBuiltins(this);
        RegisterModule(StandardModules.MakeStd(this));
        RegisterModule(StandardModules.MakeStdIO(this));
    }

    /// <summary>The root namespace. Scripts can use everything in it without an import.</summary>
    public Namespace ns { get; }

    public NativeFuncIndexer nfunc_index { get; } = new();

    public Dictionary<string, Module> modules { get; } = [];

    /// <summary>A place where native functions can store data. The interpreter does not use it.</summary>
    public object? Bindings { get; set; }

    public void RegisterModule(Module module) => modules.Add(module.name, module);

    public Module? FindRegisteredModule(string name) => modules.GetValueOrDefault(name);

    public INamed? ResolveNamedByPath(string path) => ns.ResolveSymbolByPath(path);

    public static bool IsCompoundType(string name)
    {
        foreach (char letter in name)
            if (!char.IsLetterOrDigit(letter) && letter is not ('_' or '.'))
                return true;
        return false;
    }

    /// <summary>Whether "type" equals "dest_type", derives from it or implements it.</summary>
    public static bool Is(IType? type, IType? dest_type)
    {
        if (type == null || dest_type == null)
            return false;
        if (type.Equals(dest_type))
            return true;
        if (type is not IInstanceType own || dest_type is not IInstanceType wanted)
            return false;
        var related = own.GetAllRelatedTypesSet();
        foreach (var one in wanted.GetAllRelatedTypesSet())
            if (!related.Contains(one))
                return false;
        return true;
    }

    public static bool Is(Val value, IType? dest_type) =>
        value.obj != null && (dest_type as INativeType)?.GetNativeType() is { } native ? native.IsInstanceOfType(value.obj) : Is(value.type, dest_type);

    static Coroutine? At(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        int index = Korvel.Numbers.ToInt32(stack.PopRelease().num);
        string text = stack.PopRelease().str!;
        stack.Push(Val.NewStr(frame.vm, text[index].ToString()));
        return null;
    }

    static Coroutine? IndexOf(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        string part = stack.PopRelease().str!, text = stack.PopRelease().str!;
        stack.Push(Val.NewInt(frame.vm, text.IndexOf(part, StringComparison.Ordinal)));
        return null;
    }
}
