// A value of a script: up to four numbers, and an object. Values are reused, so each value counts its references.
// Retain and Release also change the reference count of a list, map or function in the value.
//
// Val.New returns a value with one reference. Release this value once, or push it to a stack.
// Do not release a value that you have only read from a list or a map.
using System.Globalization;
using System.Runtime.CompilerServices;

namespace quill;

/// <summary>An object that counts its references: a list, a map or a function.</summary>
public interface IValRefcounted
{
    int refs { get; }

    void Retain();

    void Release();
}

/// <summary>Base of lists, maps and functions. Counts their references.</summary>
public abstract class ValRefcounted(VM vm) : IValRefcounted
{
    protected readonly VM vm = vm;

    /// <summary>Number of references, or -1 while the object waits in its pool.</summary>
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

    /// <summary>Releases everything in the object, and returns the object to its pool.</summary>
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

    /// <summary>The text, or null if the value has no object. Throws if the object is not a text.</summary>
    public string? str { get => (string?)_obj; set => SetStr(value); }

    public bool bval => _num == 1.0;

    public int refs => _refs;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static Val New(VM vm)
    {
        var val = Take(vm);
        val.Reset();
        return val;
    }

    /// <summary>Takes a value from the pool without clearing its old content.</summary>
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

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Val NewNumber(VM vm, IType type, double number)
    {
        var val = Take(vm);
        if (val.type != type)           // a reused value often has the right type already, and comparing is faster than writing
            val.type = type;
        val._num = number;
        val._num2 = val._num3 = val._num4 = 0;
        val._content = null;
        val._refc = null;
        return val;
    }

    // The setters do not release a list, map or function that was in the value before, so use them only for new values.

    public void SetInt(double value) { Reset(); type = Types.Int; _num = value; }

    public void SetNum(long value) => SetInt(value);

    public void SetFlt(double value) { Reset(); type = Types.Float; _num = value; }

    public void SetBool(bool value) { Reset(); type = Types.Bool; _num = value ? 1 : 0; }

    public void SetStr(string? value) { Reset(); type = Types.String; _obj = value; }

    /// <summary>Sets the object, and takes over the caller's reference to it.</summary>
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

    /// <summary>Adds a reference to the list, map or function in this value, but not to the value itself.</summary>
    public void RetainPayload() => _refc?.Retain();

    /// <summary>Copies the content of another value without changing any reference count.</summary>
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

    /// <summary>Returns a copy. A list, map or function is not copied: both values share it.</summary>
    public Val CloneValue()
    {
        var clone = Take(vm);
        clone.ValueCopyFrom(this);
        clone._refc?.Retain();
        return clone;
    }

    /// <summary>Copies the content of another value, and updates the reference counts.</summary>
    public void TakeContent(Val source)
    {
        for (int i = _refs; i > 0 && source._refc != null; i--)
            source._refc.Retain();
        for (int i = _refs; i > 0 && _refc != null; i--)
            _refc.Release();
        ValueCopyFrom(source);
    }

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

    /// <summary>Whether both values have the same content. The types do not matter: 1 equals true.</summary>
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
    /// <summary>Removes the top value and releases it. Read its content at once, before the value is reused.</summary>
    public static Val PopRelease(this FixedStack<Val> stack)
    {
        var val = stack.Pop();
        val.Release();
        return val;
    }

    /// <summary>Pushes a value that is also used elsewhere, and adds a reference for the stack.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void PushRetain(this FixedStack<Val> stack, Val val)
    {
        val.Retain();
        stack.Push(val);
    }

    /// <summary>Sets a variable. Its value object stays the same, so functions that have captured the variable see the change.</summary>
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
