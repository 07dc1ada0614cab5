// Calculates with the numbers in script variables, without creating value objects.
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace quill;

public sealed partial class VM
{
    /// <summary>Runs calculations, assignments and jumps. Returns the index of the first step that does something else.</summary>
    unsafe int RunNumbers(Step[] steps, int at, Val[] variables, double* scratch, Frame frame, ValStack stack)
    {
        // Scripts spend most of their time here. Keep this method small, so that .NET can hold all variables in registers.
        ref var first = ref MemoryMarshal.GetArrayDataReference(steps);
        while (true)
        {
            ref var step = ref Unsafe.Add(ref first, at);
            at++;
            double result;
            bool answer;
            switch (step.Operation)
            {
                case Operation.Add:
                    Operands(ref step, variables, scratch, frame, stack, out double a, out double b);
                    result = a + b;
                    goto Put;
                case Operation.Sub:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    result = a - b;
                    goto Put;
                case Operation.Mul:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    result = a * b;
                    goto Put;
                case Operation.Div:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    result = a / b;
                    goto Put;
                case Operation.Mod:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    result = Remainder(a, b);
                    goto Put;
                case Operation.LT:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    answer = a < b;
                    break;
                case Operation.LTE:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    answer = a <= b;
                    break;
                case Operation.GT:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    answer = a > b;
                    break;
                case Operation.GTE:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    answer = a >= b;
                    break;
                case Operation.And:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    answer = a == 1 && b == 1;
                    break;
                case Operation.Or:
                    Operands(ref step, variables, scratch, frame, stack, out a, out b);
                    answer = a == 1 || b == 1;
                    break;
                case Operation.Not:
                    answer = Read(step.A, step.a, step.Number, variables, scratch, frame, stack) != 1;
                    break;
                case Operation.Neg:
                    result = -Read(step.A, step.a, step.Number, variables, scratch, frame, stack);
                    goto Put;
                case Operation.Store:
                    result = Read(step.A, step.a, step.Number, variables, scratch, frame, stack);
                    goto Put;
                case Operation.Jump:
                    at = step.Target;
                    continue;
                case Operation.JumpBack:
                    if (--turns_left < 0)
                        return at - 1;
                    at = step.Target;
                    continue;
                case Operation.Increase:
                    variables[step.Slot]._num += step.Number;
                    continue;
                case Operation.Declare:
                    Declare(ref variables[step.Slot], frame.code.Constants[step.Info].Type);
                    continue;
                case Operation.Copy:
                    Copy(ref step, variables, frame, stack);
                    continue;
                default:
                    return at - 1;
            }

            // JumpIfNot is checked first, because it is the most frequent destination.
            if (step.Destination == Destination.JumpIfNot)
            {
                if (!answer)
                    at = step.Target;
                continue;
            }
            result = answer ? 1 : 0;
        Put:
            if (step.Destination == Destination.Scratch)
                scratch[step.Slot] = result;
            else if (step.Destination == Destination.Local)
                Write(ref variables[step.Slot], result, step.Type);
            else if (step.Destination == Destination.JumpIfNot)
            {
                if (result != 1)
                    at = step.Target;
            }
            else if (step.Destination == Destination.JumpIf)
            {
                if (result == 1)
                    at = step.Target;
            }
            else
                PutElsewhere(ref step, result, frame, stack);
        }
    }

    void PutElsewhere(ref Step step, double result, Frame frame, ValStack stack)
    {
        if (step.Destination == Destination.Global)
            Write(ref frame.module!.gvars[step.Slot], result, step.Type);
        else
            (step.Destination == Destination.Stack ? stack : frame.origin_stack).Push(NewNumber(result, step.Type));
    }

    void Copy(ref Step step, Val[] variables, Frame frame, ValStack stack)
    {
        var value = Operand(step.A, step.a, variables, frame, stack);
        if (variables[step.Slot] is { HasObject: false } variable && variable.type == value.type && Types.IsPlain(value.type))
            variable._num = value._num;
        else
            frame.locals.Assign(this, step.Slot, value);
        GiveBack(step.A, value);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static unsafe void Operands(ref Step step, Val[] variables, double* scratch, Frame frame, ValStack stack, out double a, out double b)
    {
        // The second operand is read first, because it is on top if both are on the stack.
        b = Read(step.B, step.b, step.Number, variables, scratch, frame, stack);
        a = Read(step.A, step.a, step.Number, variables, scratch, frame, stack);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static unsafe double Read(OperandSource source, int index, double number, Val[] locals, double* scratch, Frame frame, ValStack stack) =>
        source == OperandSource.Local ? locals[index]._num
        : source == OperandSource.Scratch ? scratch[index]
        : source == OperandSource.Number ? number
        : ReadElsewhere(source, index, frame, stack);

    static double ReadElsewhere(OperandSource source, int index, Frame frame, ValStack stack) =>
        source == OperandSource.Global ? frame.module!.gvars[index]._num : stack.PopRelease()._num;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Val Operand(OperandSource source, int index, Val[] locals, Frame frame, ValStack stack) =>
        source == OperandSource.Local ? locals[index]
        : source == OperandSource.Stack ? stack.Pop()
        : frame.module!.gvars[index];

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static void GiveBack(OperandSource source, Val value)
    {
        if (source == OperandSource.Stack)
            value.Release();
    }

    /// <summary>Sets a variable to a number. Usually the type stays the same, so only the number has to change.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void Write(ref Val slot, double number, NumberType type)
    {
        if (slot is { HasObject: false } value && value.type == TypeOf(type))
            value._num = number;
        else
            WriteAnew(ref slot, number, type);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static IType TypeOf(NumberType type) =>
        type == NumberType.Float ? Types.Float
        : type == NumberType.Int ? Types.Int
        : Types.Bool;

    void WriteAnew(ref Val slot, double number, NumberType type)
    {
        var content = NewNumber(number, type);
        if (slot == null)
        {
            slot = content;
            return;
        }
        slot.TakeContent(content);
        content.Release();
    }

    Val NewNumber(double number, NumberType type) => type switch
    {
        NumberType.Float => Val.NewFlt(this, number),
        NumberType.Int => Val.NewInt(this, number),
        _ => Val.NewBool(this, number == 1),
    };

    /// <summary>Sets a variable to the default value of its type. A function that has captured the variable keeps the old value.</summary>
    void Declare(ref Val slot, IType? type)
    {
        if (slot is { _refs: 1, _refc: null })
        {
            if (!slot.HasObject && slot.type == type && Types.IsPlain(type))
            {
                slot._num = 0;
                return;
            }
            slot.Reset();
            InitDefaultVal(type, slot);
            return;
        }
        slot?.Release();
        slot = MakeDefaultVal(type);
    }

    /// <summary>Returns the remainder of a division, with the sign of the first number. Calculates with integers if possible, which is much faster.</summary>
    static double Remainder(double a, double b)
    {
        if (a is > 0 and < int.MaxValue && b is >= 1 and < int.MaxValue)
        {
            int wholeA = (int)a, wholeB = (int)b;
            if (wholeA == a && wholeB == b)
                return wholeA % wholeB;
        }
        return a % b;
    }

    static unsafe bool IsNumber(ref Step step, Val[] locals, double* scratch, Frame frame, ValStack stack)
    {
        double number = Read(step.B, step.b, step.Number, locals, scratch, frame, stack);
        if (step.A is OperandSource.Scratch or OperandSource.Number)
            return Read(step.A, step.a, step.Number, locals, scratch, frame, stack) == number;
        var value = Operand(step.A, step.a, locals, frame, stack);
        bool equal = value._num == number && value._num2 == 0 && value._num3 == 0 && value._num4 == 0 && !value.HasObject;
        GiveBack(step.A, value);
        return equal;
    }

    static bool AreEqual(ref Step step, Val[] locals, Frame frame, ValStack stack)
    {
        Val b = Operand(step.B, step.b, locals, frame, stack), a = Operand(step.A, step.a, locals, frame, stack);
        bool equal = a.IsValueEqual(b);
        GiveBack(step.B, b);
        GiveBack(step.A, a);
        return equal;
    }
}
