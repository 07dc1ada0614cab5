// The one kind of value that scripts know. It has two counts: how often it is held itself, and one reference
// on its payload (a list, a map or a function value) for each time it is held. Values come from the machine's
// pool and go back to it with their last reference.
//
// Who takes a value with New holds one reference and releases it once, or hands it on. A stack owns what is pushed on it.
// Reading from a list or map gives the container's own element, without a reference.
using System.Globalization;
using System.Runtime.CompilerServices;

namespace quill;

/// <summary>Objects with a count of their own: lists, maps, function values.</summary>
public interface IValRefcounted
{
    int refs { get; }

    void Retain();

    void Release();
}

/// <summary>The base of values that count their references.</summary>
public abstract class ValRefcounted(VM vm) : IValRefcounted
{
    protected readonly VM vm = vm;

    /// <summary>Number of references: 1 or more while held, −1 in the pool.</summary>
    protected int _refs;

    public int refs => _refs;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public void Retain()
    {
        if (_refs < 0)
            throw new Exception("Invalid state(-1)");
        _refs++;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public void Release()
    {
        if (_refs > 1)
            _refs--;
        else
            ReleaseLast();
    }

    /// <summary>Lets go of what it holds and returns to its pool.</summary>
    protected internal abstract void Del();

    void ReleaseLast()
    {
        if (_refs <= 0)
            throw new Exception(_refs == 0 ? "Double free(0)" : "Invalid state(-1)");
        _refs = -1;
        vm.Free(this);
    }
}

public sealed class Val
{
    public IType? type;
    internal int _refs;
    public double _num;
    object? _content;
    public ValRefcounted? _refc;
    public double _num2, _num3, _num4;
    public readonly VM vm;

    Val(VM vm) => this.vm = vm;

    public object? _obj
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get => _content is GrowingText text ? Finish(text) : _content;
        set => _content = value;
    }

    internal bool HasObject => _content != null;

    public double num => _num;

    public object? obj => _obj;

    /// <summary>The text, or null where there is no object; an object that is no text is an error.</summary>
    public string? str => (string?)_obj;

    public bool bval => _num == 1.0;

    public int refs => _refs;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static Val New(VM vm)
    {
        var val = Take(vm);
        val.Reset();
        return val;
    }

    /// <summary>Takes a value from the pool, with whatever it held last.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Val Take(VM vm)
    {
        var pool = vm.vals_pool;
        if (!pool.TryPop(out var val))
            return Make(vm);
        pool.hits++;
        val._refs = 1;
        return val;
    }

    static Val Make(VM vm)
    {
        vm.vals_pool.miss++;
        return new Val(vm) { _refs = 1 };
    }

    public static Val NewInt(VM vm, double value) => NewNumber(vm, Types.Int, value);

    public static Val NewNum(VM vm, long value) => NewInt(vm, value);

    public static Val NewFlt(VM vm, double value) => NewNumber(vm, Types.Float, value);

    public static Val NewBool(VM vm, bool value) => NewNumber(vm, Types.Bool, value ? 1 : 0);

    public static Val NewStr(VM vm, string? value) { var val = New(vm); val.type = Types.String; val._obj = value; return val; }

    public static Val NewObj(VM vm, object? value, IType type) { var val = New(vm); val.SetObj(value, type); return val; }

    /// <summary>Mostly a value that was such a number before; looking at its type is cheaper than writing it.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Val NewNumber(VM vm, IType type, double number)
    {
        var val = Take(vm);
        if (val.type != type)
            val.type = type;
        val._num = number;
        val._num2 = val._num3 = val._num4 = 0;
        val._content = null;
        val._refc = null;
        return val;
    }

    // Setters never release what was there: they are for new values and for result slots.

    public void SetInt(double value) { Reset(); type = Types.Int; _num = value; }

    public void SetNum(long value) => SetInt(value);

    public void SetFlt(double value) { Reset(); type = Types.Float; _num = value; }

    public void SetBool(bool value) { Reset(); type = Types.Bool; _num = value ? 1 : 0; }

    public void SetStr(string? value) { Reset(); type = Types.String; _obj = value; }

    /// <summary>Takes over one reference that the caller holds on a counted object.</summary>
    public void SetObj(object? value, IType? type)
    {
        Reset();
        this.type = type;
        _obj = value;
        _refc = value as ValRefcounted;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public void Retain()
    {
        _refc?.Retain();
        if (_refs < 0)
            FailReleased();
        _refs++;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public void Release()
    {
        _refc?.Release();
        if (_refs == 1)
            Del();
        else
            Drop();
    }

    /// <summary>Adds a reference of the payload alone.</summary>
    public void RetainPayload() => _refc?.Retain();

    /// <summary>The content without any change of counts.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public void ValueCopyFrom(Val source)
    {
        if (type != source.type)
            type = source.type;
        _num = source._num;
        _num2 = source._num2;
        _num3 = source._num3;
        _num4 = source._num4;
        if (_content != source._obj)
            _content = source._content;
        if (_refc != source._refc)
            _refc = source._refc;
    }

    /// <summary>A value of its own that shares only the payload.</summary>
    public Val CloneValue()
    {
        var clone = Take(vm);
        clone.ValueCopyFrom(this);
        clone._refc?.Retain();
        return clone;
    }

    /// <summary>Takes new content in place, so that every holder of this value sees it.</summary>
    public void TakeContent(Val source)
    {
        for (int i = _refs; i > 0 && source._refc != null; i--)
            source._refc.Retain();
        for (int i = _refs; i > 0 && _refc != null; i--)
            _refc.Release();
        ValueCopyFrom(source);
    }

    /// <summary>Adds to the text that the value holds.</summary>
    internal void Append(string? more)
    {
        if (_content is GrowingText text)
            text.Add(more);
        else if (_content is string { Length: >= GrowingText.ShortestLength } start)
            _content = new GrowingText(start, more);
        else
            _content = (string?)_content + more;
    }

    object Finish(GrowingText text) => _content = text.ToString();

    public void Reset()
    {
        type = null;
        _num = _num2 = _num3 = _num4 = 0;
        _content = null;
        _refc = null;
    }

    /// <summary>Whether two values have the same content: numbers and object, never the type. The integer 1 equals the bool true.</summary>
    public bool IsValueEqual(Val other) =>
        _num == other._num && _num2 == other._num2 && _num3 == other._num3 && _num4 == other._num4
        && (_obj == null ? other._obj == null : _obj.Equals(other._obj));

    public int GetValueHashCode() => Hash(_num) ^ Hash(_num2) ^ Hash(_num3) ^ Hash(_num4) ^ (_obj?.GetHashCode() ?? 0);

    public override string ToString()
    {
        var culture = CultureInfo.InvariantCulture;
        return string.Create(culture, $"({type?.GetName() ?? "?"}) num:{_num} num2:{_num2} num3:{_num3} num4:{_num4}")
            + $" obj:{_obj} obj.type:{_obj?.GetType().Name} (refs:{_refs}, refcs:{_refc?.refs})";
    }

    static int Hash(double number)
    {
        if (number == 0)
            return 0;
        long bits = BitConverter.DoubleToInt64Bits(number);
        if (double.IsNaN(number))
            bits &= 0x7FF0_0000_0000_0000;
        return (int)bits ^ (int)(bits >> 32);
    }

    static void FailReleased() => throw new Exception("Invalid state(-1)");

    void Drop()
    {
        if (_refs <= 0)
            throw new Exception(_refs == 0 ? "Double free(0)" : "Invalid state(-1)");
        _refs--;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void Del()
    {
        _refs = -1;
        var pool = vm.vals_pool;
        pool.Push(this);
        if (pool.Free > pool.miss)
            FailUnbalanced(pool);
    }

    static void FailUnbalanced(Pool<Val> pool) => throw new Exception($"Unbalanced New/Del {pool.Free} {pool.miss}");
}

public static class ValStackExtensions
{
    /// <summary>Its numbers and object may be read at once, before the next value is made.</summary>
    public static Val PopRelease(this FixedStack<Val> stack)
    {
        var val = stack.Pop();
        val.Release();
        return val;
    }

    /// <summary>The stack then shares the value with its other holder.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void PushRetain(this FixedStack<Val> stack, Val val)
    {
        val.Retain();
        stack.Push(val);
    }

    /// <summary>Writes into a variable. The value there stays the same object: closures that hold it see the change.</summary>
    public static void Assign(this FixedStack<Val> stack, VM vm, int index, Val val)
    {
        ref var slot = ref stack[index];
        if (slot != null)
        {
            slot.TakeContent(val);
            return;
        }
        slot = Val.New(vm);
        slot.ValueCopyFrom(val);
        slot.RetainPayload();
    }
}
