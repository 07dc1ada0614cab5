// How the machine runs code: not byte by byte, but in steps, which are made from the bytes when a stretch of code runs for
// the first time. What would lie on the operand stack for a moment only (a variable just read, a constant, an intermediate
// number) is named in the step that uses it and never becomes a value; whatever a native function, another frame or a
// coroutine could see is on the real stack before they run. So scripts and natives notice nothing but the speed.
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace quill;

enum Operation : byte
{
    // These leave a number, or a yes (1) or no (0).
    Add, Sub, Mul, Div, Mod, LT, LTE, GT, GTE, And, Or, Not, Neg, Store,

    // What loops of numbers need besides.
    Jump, JumpBack, Increase, Declare, Copy, LastOfQuick = Copy,
    EqualNumber, EqualValue,

    /// <summary>Of two operands that may both be texts.</summary>
    AddAny,

    CopyGlobal,
    PushLocal, PushGlobal, PushConstant, Pop,
    PeekJumpIfNot, PeekJumpIf,
    InitFrame, Argument, ArgumentRef, DefaultArgument,
    Call, CallFunction, CallNative, CallMember, CallOther, GetField, Index, IndexMap, Return, ReturnLocal, ReturnValues, Block, Plain,

    /// <summary>The next address lies outside the stretch that this strand may run.</summary>
    Leave,
    Unknown, OutOfCode,
}

/// <summary>Where an operand is found.</summary>
enum OperandSource : byte { Number, Local, Scratch, Global, Stack }

/// <summary>What happens to the number of a step.</summary>
enum Destination : byte { Scratch, Local, Global, JumpIfNot, JumpIf, Stack, Caller }

enum NumberType : byte { Int, Float, Bool }

/// <summary>32 bytes, so that two of them fill a line of the processor's cache.</summary>
[StructLayout(LayoutKind.Explicit)]
struct Step
{
    [FieldOffset(0)] public Operation Operation;
    [FieldOffset(1)] public OperandSource A;
    [FieldOffset(2)] public OperandSource B;
    [FieldOffset(3)] public Destination Destination;
    [FieldOffset(4)] public NumberType Type;

    /// <summary>The answer of a comparison is turned round.</summary>
    [FieldOffset(5)] public bool Negated;

    /// <summary>Variable or scratch slot of the first operand.</summary>
    [FieldOffset(6)] public short a;

    /// <summary>Variable or scratch slot of the second operand.</summary>
    [FieldOffset(8)] public short b;

    // No step needs two of these three.

    /// <summary>The variable or scratch slot that the result goes to.</summary>
    [FieldOffset(12)] public int Slot;

    /// <summary>The step that a jump goes on with.</summary>
    [FieldOffset(12)] public int Target;

    /// <summary>What other steps need: a number of values, or which function, member or constant.</summary>
    [FieldOffset(12)] public int Argument;

    /// <summary>An address: of the last byte for calls, of the instruction behind for additions, else of the instruction.</summary>
    [FieldOffset(16)] public int Ip;
    [FieldOffset(20)] public uint Info;

    /// <summary>The one operand that is a constant.</summary>
    [FieldOffset(24)] public double Number;
}

/// <summary>The code of a module, with the steps that have been made of it so far.</summary>
sealed class Code(byte[] bytes, Const[] constants)
{
    public readonly byte[] Bytes = bytes;
    public readonly Const[] Constants = constants;

    /// <summary>The number of the step that begins at each address, plus one; 0 where none does yet.</summary>
    readonly int[] _entries = new int[bytes.Length + 1];

    public Step[] Steps = [];

    public int Count { get; private set; }

    /// <summary>The step to go on with, in a strand that may run from one address to another.</summary>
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

    /// <summary>Returns the step that begins at an address, −1 where none does.</summary>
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
            // A run that goes on elsewhere keeps the old array: its steps are the same.
            var steps = Steps;
            Array.Resize(ref steps, Math.Max(32, Count * 2));
            Steps = steps;
        }
        Steps[Count] = step;
        return Count++;
    }
}
