// When a piece of code runs for the first time, it is turned from bytes into steps, which
// run much faster. One step can do the work of several instructions, such as "a = b + 1".
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace quill;

enum Operation : byte
{
    // The result of these operations is a number. Comparisons give 1 or 0.
    Add, Sub, Mul, Div, Mod, LT, LTE, GT, GTE, And, Or, Not, Neg, Store,

    // RunNumbers, the fast loop for calculations, runs all operations from Add to Copy.
    Jump, JumpBack, Increase, Declare, Copy, LastOfQuick = Copy,
    EqualNumber, EqualValue,

    /// <summary>Adds two numbers or joins two texts. The compiled code does not say which.</summary>
    AddAny,

    CopyGlobal,
    PushLocal, PushGlobal, PushConstant, Pop,
    PeekJumpIfNot, PeekJumpIf,
    InitFrame, Argument, ArgumentRef, DefaultArgument,
    Call, CallFunction, CallNative, CallMember, CallOther, GetField, Index, IndexMap, Return, ReturnLocal, ReturnValues, Block, Plain,

    /// <summary>Stops, because the next address is outside the block that is running.</summary>
    Leave,
    Unknown, OutOfCode,
}

/// <summary>Where a step gets an operand from. Scratch means VM.scratch, the intermediate results of a calculation.</summary>
enum OperandSource : byte { Number, Local, Scratch, Global, Stack }

/// <summary>Where a step stores its result. With JumpIfNot and JumpIf, the result is the condition of a jump instead.</summary>
enum Destination : byte { Scratch, Local, Global, JumpIfNot, JumpIf, Stack, Caller }

enum NumberType : byte { Int, Float, Bool }

/// <summary>An operation with its operands. It has 32 bytes, so that two of them fit into a cache line of the processor.</summary>
[StructLayout(LayoutKind.Explicit)]
struct Step
{
    [FieldOffset(0)] public Operation Operation;
    [FieldOffset(1)] public OperandSource A;
    [FieldOffset(2)] public OperandSource B;
    [FieldOffset(3)] public Destination Destination;
    [FieldOffset(4)] public NumberType Type;

    /// <summary>True to invert the result of a comparison.</summary>
    [FieldOffset(5)] public bool Negated;

    /// <summary>The first operand is at this index of an array, such as the local variables. The field <see cref="A"/> selects the array.</summary>
    [FieldOffset(6)] public short a;

    /// <summary>The second operand is at this index of an array, such as the local variables. The field <see cref="B"/> selects the array.</summary>
    [FieldOffset(8)] public short b;

    // The next three fields share their bytes, because no step needs two of them.

    /// <summary>The index of the variable, or of the number in VM.scratch, that gets the result.</summary>
    [FieldOffset(12)] public int Slot;

    /// <summary>The index of the step to which a jump leads.</summary>
    [FieldOffset(12)] public int Target;

    /// <summary>Depends on the operation: a number of values, or the index of a function, a member or a constant.</summary>
    [FieldOffset(12)] public int Argument;

    /// <summary>Depends on the operation: the address of the instruction, of its last byte, or of the next instruction.</summary>
    [FieldOffset(16)] public int Ip;
    [FieldOffset(20)] public uint Info;

    /// <summary>The value of the constant operand, if there is one.</summary>
    [FieldOffset(24)] public double Number;
}

/// <summary>The code of a module: its bytes, and the decoded instructions (steps) that have been made from them so far.</summary>
sealed class Code(byte[] bytes, Const[] constants)
{
    public readonly byte[] Bytes = bytes;
    public readonly Const[] Constants = constants;

    /// <summary>For each address, the index of its step plus one, or 0 if there is no step yet.</summary>
    readonly int[] _entries = new int[bytes.Length + 1];

    public Step[] Steps = [];

    public int Count { get; private set; }

    /// <summary>Returns the index of the step for an address. If there is none yet, creates the steps for the code from "min" to "max".</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public int EntryAt(int ip, int min, int max)
    {
        var entries = _entries;
        return (uint)ip < (uint)entries.Length && entries[ip] > 0 ? entries[ip] - 1 : Prepare(ip, min, max);
    }

    int Prepare(int ip, int min, int max)
    {
        if ((uint)ip >= (uint)Bytes.Length)
            throw new IndexOutOfRangeException($"Address {ip} lies outside code of {Bytes.Length} bytes");
        new Decoder(this, min, max).Decode(ip);
        return _entries[ip] - 1;
    }

    /// <summary>Returns the index of the step for an address, or -1 if there is none.</summary>
    public int Find(int ip) => (uint)ip < (uint)_entries.Length ? _entries[ip] - 1 : -1;

    public void MarkNext(int ip)
    {
        if (_entries[ip] == 0)
            _entries[ip] = Count + 1;
    }

    public int Add(in Step step)
    {
        if (Count == Steps.Length)
        {
            // Code that is running may continue to use the old array, because its steps do not change.
            var steps = Steps;
            Array.Resize(ref steps, Math.Max(32, Count * 2));
            Steps = steps;
        }
        Steps[Count] = step;
        return Count++;
    }
}
