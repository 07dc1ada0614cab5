using quill.marshall;

namespace quill;

/// <summary>The type of a script array, such as []int. Two array types are equal if their element types are.</summary>
public abstract class ArrayTypeSymbol(Origin? origin) : ClassSymbolNative(origin, "", null, null)
{
    /// <summary>Positions of Add and Count in the member list. The interpreter runs both without a function call.</summary>
    internal const int ADD = 0, COUNT = 3;

    public FuncSymbolNative FuncArrIdx = null!, FuncArrIdxW = null!;
    public Proxy<IType> item_type;

    public static ValList AsList(Val value) => value.obj as ValList
        ?? throw new Exception("Not a ValList: " + (value.obj?.GetType().Name ?? value.ToString()));

    internal static void Add(ValStack stack)
    {
        Val o = stack.Pop(), array = stack.Pop();
        if (o.refs == 1)
            AsList(array).Give(o);      // nothing else uses this value, so the list does not need a copy
        else
        {
            AsList(array).Add(o);
            o.Release();
        }
        array.Release();
    }
}

public sealed class GenericArrayTypeSymbol : ArrayTypeSymbol, IEphemeral
{
    public const uint CLASS_ID = 10;

    public GenericArrayTypeSymbol() : base(null) { }

    public GenericArrayTypeSymbol(Origin? origin, Proxy<IType> item_type) : base(origin)
    {
        this.item_type = item_type;
        SetupType();
    }

    public override uint ClassId() => CLASS_ID;

    public override void Sync(SyncContext ctx)
    {
        Marshall.Sync(ctx, ref item_type);
        if (ctx.is_read)
            SetupType();
    }

    public override bool Equals(object? other) => other is GenericArrayTypeSymbol array && item_type.Equals(array.item_type);

    public override int GetHashCode() => name.GetHashCode();

    void SetupType()
    {
        if (item_type.IsEmpty)
            throw new Exception("Invalid item type");
        name = "[]" + item_type.path;
        Proxy<IType> any = item_type, number = Types.Int, none = Types.Void;
        creator = static (frame, result, type) => result.SetObj(ValList.New(frame.vm), type);
        Define(new FuncSymbolNative(null, "Add", none, Add, new FuncArgSymbol("o", any)));
        Define(new FuncSymbolNative(null, "RemoveAt", none, RemoveAt, new FuncArgSymbol("idx", number)));
        Define(new FuncSymbolNative(null, "Clear", none, Clear));
        Define(new FieldSymbol(null, "Count", number, static (_, ctx, result, _) => result.SetInt(AsList(ctx).Count), null));
        Define(new FuncSymbolNative(null, "IndexOf", number, IndexOf, new FuncArgSymbol("o", any)));
        FuncArrIdx = new(null, "$ArrIdx", item_type, ArrIdx);
        FuncArrIdxW = new(null, "$ArrIdxW", none, ArrIdxW);
        Setup();
    }

    static Coroutine? Add(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        Add(stack);
        return null;
    }

    static Coroutine? RemoveAt(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        int index = Korvel.Numbers.ToInt32(stack.PopRelease().num);
        var array = stack.Pop();
        AsList(array).RemoveAt(index);
        array.Release();
        return null;
    }

    static Coroutine? Clear(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        var array = stack.Pop();
        AsList(array).Clear();
        array.Release();
        return null;
    }

    static Coroutine? IndexOf(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        Val o = stack.Pop(), array = stack.Pop();
        var list = AsList(array);
        int found = -1;
        for (int i = 0; i < list.Count && found < 0; i++)
            if (list[i].IsValueEqual(o))
                found = i;
        o.Release();
        array.Release();
        stack.Push(Val.NewInt(frame.vm, found));
        return null;
    }

    static Coroutine? ArrIdx(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        int index = Korvel.Numbers.ToInt32(stack.PopRelease().num);
        var array = stack.Pop();
        stack.PushRetain(AsList(array)[index]);
        array.Release();
        return null;
    }

    static Coroutine? ArrIdxW(VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status)
    {
        int index = Korvel.Numbers.ToInt32(stack.PopRelease().num);
        Val array = stack.Pop(), value = stack.Pop();
        AsList(array)[index] = value;
        value.Release();
        array.Release();
        return null;
    }
}
