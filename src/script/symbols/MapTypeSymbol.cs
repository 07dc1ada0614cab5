using quill.marshall;

namespace quill;

/// <summary>The type of a script map, such as [string]int.</summary>
public abstract class MapTypeSymbol(Origin? origin) : ClassSymbolNative(origin, "", null, null)
{
    public FuncSymbolNative FuncMapIdx = null!, FuncMapIdxW = null!;
    public Proxy<IType> key_type, val_type;
    public readonly ClassSymbolNative enumerator_type = new(null, "Enumerator", null, null);

    public static ValMap AsMap(Val value) => value.obj as ValMap
        ?? throw new Exception("Not a ValMap: " + (value.obj?.GetType().Name ?? value.ToString()));
}

public sealed class GenericMapTypeSymbol : MapTypeSymbol, IEphemeral
{
    public const uint CLASS_ID = 21;

    public GenericMapTypeSymbol() : base(null) { }

    public GenericMapTypeSymbol(Origin? origin, Proxy<IType> key_type, Proxy<IType> val_type) : base(origin)
    {
        (this.key_type, this.val_type) = (key_type, val_type);
        SetupType();
    }

    public override uint ClassId() => CLASS_ID;

    public override void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref key_type);
        Marshall.Sync(ctx, ref val_type);
        if (ctx.is_read)
            SetupType();
    }

    public override bool Equals(object? other) => other is GenericMapTypeSymbol map && key_type.Equals(map.key_type) && val_type.Equals(map.val_type);

    public override int GetHashCode() => name.GetHashCode();

    void SetupType()
    {
        if (key_type.IsEmpty)
            throw new Exception("Invalid key type");
        if (val_type.IsEmpty)
            throw new Exception("Invalid value type");
        name = $"[{key_type.path}]{val_type.path}";
        Proxy<IType> number = Types.Int, none = Types.Void, flag = Types.Bool;
        FuncArgSymbol Key() => new("key", key_type);
        creator = static (frame, result, type) => result.SetObj(ValMap.New(frame.vm), type);
        Define(new FuncSymbolNative(null, "Add", none, Add, Key(), new FuncArgSymbol("val", val_type)));
        Define(new FuncSymbolNative(null, "Remove", none, Remove, Key()));
        Define(new FuncSymbolNative(null, "Clear", none, Clear));
        Define(new FieldSymbol(null, "Count", number, static (_, ctx, result, _) => result.SetInt(AsMap(ctx).Count), null));
        Define(new FuncSymbolNative(null, "Contains", flag, Contains, Key()));
        Define(new FuncSymbolNative(null, "TryGet", new(new TupleType(flag, val_type)), TryGet, Key()));
        Define(new FieldSymbol(null, "$Enumerator", new(enumerator_type),
            (_, ctx, result, _) => result.SetObj(new ValMap.Enumerator(AsMap(ctx)), enumerator_type), null));
        FuncMapIdx = new(null, "$MapIdx", val_type, MapIdx);
        FuncMapIdxW = new(null, "$MapIdxW", none, MapIdxW);
        enumerator_type.Define(new FieldSymbol(null, "Next", flag,
            static (_, ctx, result, _) => result.SetBool(((ValMap.Enumerator)ctx.obj!).MoveNext()), null));
        enumerator_type.Define(new FuncSymbolNative(null, "Current", new(new TupleType(key_type, val_type)), Current));
        Setup();
        enumerator_type.Setup();
    }

    static Coroutine? Add(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        Val val = stack.Pop(), key = stack.Pop(), map = stack.Pop();
        AsMap(map)[key] = val;
        key.Release();
        val.Release();
        map.Release();
        return null;
    }

    static Coroutine? Remove(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        Val key = stack.Pop(), map = stack.Pop();
        AsMap(map).Remove(key);
        key.Release();
        map.Release();
        return null;
    }

    static Coroutine? Clear(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        var map = stack.Pop();
        AsMap(map).Clear();
        map.Release();
        return null;
    }

    static Coroutine? Contains(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        Val key = stack.Pop(), map = stack.Pop();
        bool found = AsMap(map).ContainsKey(key);
        key.Release();
        map.Release();
        stack.Push(Val.NewBool(frame.vm, found));
        return null;
    }

    /// <summary>The script gets two results: whether the key exists, and the value. They are pushed in reverse order.</summary>
    static Coroutine? TryGet(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        Val key = stack.Pop(), map = stack.Pop();
        bool found = AsMap(map).TryGetValue(key, out var value);
        if (found)
            stack.PushRetain(value!);
        else
            stack.Push(Val.New(frame.vm));
        key.Release();
        map.Release();
        stack.Push(Val.NewBool(frame.vm, found));
        return null;
    }

    static Coroutine? MapIdx(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        Val key = stack.Pop(), map = stack.Pop();
        stack.PushRetain(AsMap(map)[key]);
        key.Release();
        map.Release();
        return null;
    }

    static Coroutine? MapIdxW(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        Val key = stack.Pop(), map = stack.Pop(), value = stack.Pop();
        AsMap(map)[key] = value;
        key.Release();
        value.Release();
        map.Release();
        return null;
    }

    static Coroutine? Current(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        var cursor = stack.Pop();
        var at = (ValMap.Enumerator)cursor.obj!;
        stack.PushRetain(at.Value);
        stack.PushRetain(at.Key);
        cursor.Release();
        return null;
    }
}
