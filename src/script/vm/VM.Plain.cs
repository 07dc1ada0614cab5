// Script instructions that run directly from their bytes. Steps.cs describes how the others run.
using System.Globalization;
using System.Runtime.CompilerServices;

namespace quill;

public sealed partial class VM
{
    /// <summary>Runs one script instruction that neither jumps nor waits.</summary>
    void ExecutePlain(ExecState exec, Frame frame, ValStack stack, Val[] locals)
    {
        var code = frame.code.Bytes;
        int ip = exec.ip;
        var opcode = (Opcodes)code[ip];
        switch (opcode)
        {
            case Opcodes.BitOr or Opcodes.BitAnd:
                ExecuteBinaryOp(opcode, stack);
                break;
            case Opcodes.GetFunc:
            {
                var function = frame.code.Constants[Decode24(code, ref ip)].Function;
                stack.Push(Val.NewObj(this, FuncPtr.New(this).Init(function._module, function.ip_addr), function.signature));
                break;
            }
            case Opcodes.GetFuncNative:
            {
                var function = types.nfunc_index.index[Decode24(code, ref ip)];
                stack.Push(Val.NewObj(this, FuncPtr.New(this).Init(function), function.signature));
                break;
            }
            case Opcodes.Lambda:
            {
                int way = (short)Decode16(code, ref ip);
                stack.Push(Val.NewObj(this, FuncPtr.New(this).Init(frame.module, ip + 1), Types.Any));
                ip += way;
                break;
            }
            case Opcodes.UseUpval:
            {
                int local = Decode8(code, ref ip), slot = Decode8(code, ref ip), mode = Decode8(code, ref ip);
                var upvals = ((FuncPtr)stack.Peek().obj!).upvals;
                upvals.Resize(slot + 1);
                if (mode == 1)
                    upvals[slot] = locals[local].CloneValue();
                else
                {
                    locals[local].Retain();
                    upvals[slot] = locals[local];
                }
                break;
            }
            case Opcodes.LastArgToTop:
            {
                int depth = (int)(Decode32(code, ref ip) & 0x3F), at = stack.Count - 1 - depth;
                var value = stack[at];
                stack.RemoveAt(at);
                stack.Push(value);
                break;
            }

            case Opcodes.GetAttr:
            {
                var subject = stack.Pop();
                var field = FieldOf(subject, Decode16(code, ref ip));
                exec.ip = ip;
                var result = Val.New(this);
                field.getter!(frame, subject, result, field);
                result.RetainPayload();
                stack.Push(result);
                subject.Release();
                break;
            }
            case Opcodes.RefAttr:
            {
                var subject = stack.Pop();
                var field = FieldOf(subject, Decode16(code, ref ip));
                stack.PushRetain(field.getref!(frame, subject, field));
                subject.Release();
                break;
            }
            case Opcodes.SetAttr:
            {
                int member = Decode16(code, ref ip);
                exec.ip = ip;
                Val subject = stack.Pop(), value = stack.Pop();
                var field = FieldOf(subject, member);
                field.setter!(frame, subject, value, field);
                value.Release();
                subject.Release();
                break;
            }
            case Opcodes.SetAttrInplace:
                SetAttrInplace(frame, stack, Decode16(code, ref ip));
                break;

            case Opcodes.TypeCast:
            {
                var type = frame.code.Constants[Decode24(code, ref ip)].Type;
                HandleTypeCast(stack, type, Decode8(code, ref ip) == 1);
                break;
            }
            case Opcodes.TypeAs:
            {
                var type = frame.code.Constants[Decode24(code, ref ip)].Type;
                var value = stack.Pop();
                var result = Types.Is(value, type) ? value.CloneValue() : Val.NewObj(this, null, Types.Any);
                // In "x as T", the type of "x" may be more general than T. The result gets the type T, so that the script finds its members.
                if (!Types.Is(result.type, type))
                    result.type = result.HasObject ? type : Types.Any;
                stack.Push(result);
                value.Release();
                break;
            }
            case Opcodes.TypeIs:
            {
                var type = frame.code.Constants[Decode24(code, ref ip)].Type;
                var value = stack.Pop();
                stack.Push(Val.NewBool(this, Types.Is(value, type)));
                value.Release();
                break;
            }
            case Opcodes.Typeof:
                stack.Push(Val.NewObj(this, frame.code.Constants[Decode24(code, ref ip)].Type, Types.ClassType));
                break;
            case Opcodes.New:
                HandleNew(frame, stack, frame.code.Constants[Decode24(code, ref ip)].Type);
                break;

            case Opcodes.ArrIdx or Opcodes.ArrIdxW:
            {
                var type = (ArrayTypeSymbol)stack[stack.Count - 2].type!;
                var status = BHS.SUCCESS;
                (opcode == Opcodes.ArrIdx ? type.FuncArrIdx : type.FuncArrIdxW).cb(frame, stack, default, ref status);
                break;
            }
            case Opcodes.MapIdx or Opcodes.MapIdxW:
            {
                var type = (MapTypeSymbol)stack[stack.Count - 2].type!;
                var status = BHS.SUCCESS;
                (opcode == Opcodes.MapIdx ? type.FuncMapIdx : type.FuncMapIdxW).cb(frame, stack, default, ref status);
                break;
            }
            case Opcodes.ArrAddInplace:
                AddInplace(frame, stack, 1);
                break;
            case Opcodes.MapAddInplace:
                AddInplace(frame, stack, 2);
                break;
            default:
                throw new IndexOutOfRangeException($"{opcode} names a variable that cannot exist");
        }
    }

    /// <summary>Pushes an element of an array whose type has its own function for reading elements.</summary>
    void IndexOther(Frame frame, ValStack stack, Val container, double index)
    {
        var type = (ArrayTypeSymbol)container.type!;
        stack.PushRetain(container);
        stack.Push(Val.NewFlt(this, index));
        var status = BHS.SUCCESS;
        type.FuncArrIdx.cb(frame, stack, default, ref status);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void ExecuteBinaryOp(Opcodes opcode, ValStack stack)
    {
        Val b = stack.Pop(), a = stack.Pop();
        if (a._refs == 1 && !a.HasObject && !b.HasObject && opcode <= Opcodes.Mul)
        {
            // Nothing else uses "a", so it can take the result.
            double x = a._num, y = b._num;
            b.Release();
            a.SetFlt(opcode switch { Opcodes.Add => x + y, Opcodes.Sub => x - y, Opcodes.Mul => x * y, _ => x / y });
            stack.Push(a);
            return;
        }
        Val result;
        switch (opcode)
        {
            case Opcodes.Add:
                result = AreTexts(a, b) ? Val.NewStr(this, a.str + b.str) : Val.NewFlt(this, a._num + b._num);
                break;
            case Opcodes.Sub: result = Val.NewFlt(this, a._num - b._num); break;
            case Opcodes.Mul: result = Val.NewFlt(this, a._num * b._num); break;
            case Opcodes.Div: result = Val.NewFlt(this, a._num / b._num); break;
            case Opcodes.Mod: result = Val.NewFlt(this, a._num % b._num); break;
            case Opcodes.LT: result = Val.NewBool(this, a._num < b._num); break;
            case Opcodes.LTE: result = Val.NewBool(this, a._num <= b._num); break;
            case Opcodes.GT: result = Val.NewBool(this, a._num > b._num); break;
            case Opcodes.GTE: result = Val.NewBool(this, a._num >= b._num); break;
            case Opcodes.And: result = Val.NewBool(this, a.bval && b.bval); break;
            case Opcodes.Or: result = Val.NewBool(this, a.bval || b.bval); break;
            case Opcodes.BitOr: result = Val.NewInt(this, Korvel.Numbers.ToInt32(a._num) | Korvel.Numbers.ToInt32(b._num)); break;
            case Opcodes.BitAnd: result = Val.NewInt(this, Korvel.Numbers.ToInt32(a._num) & Korvel.Numbers.ToInt32(b._num)); break;
            case Opcodes.Equal: result = Val.NewBool(this, a.IsValueEqual(b)); break;
            default: result = Val.NewBool(this, !a.IsValueEqual(b)); break;
        }
        b.Release();
        a.Release();
        stack.Push(result);
    }

    /// <summary>Whether "+" has to join two values as texts. One of them may be null, which counts as an empty text.</summary>
    static bool AreTexts(Val a, Val b)
    {
        if (a.type == Types.String)
            return b.type == Types.String || IsNull(b);
        return b.type == Types.String && IsNull(a);
    }

    static bool IsNull(Val value) => value.type == Types.Any && !value.HasObject;

    void ExecuteUnaryOp(Opcodes opcode, ValStack stack)
    {
        var value = stack.PopRelease();
        double num = value._num;
        stack.Push(opcode == Opcodes.UnaryNot ? Val.NewBool(this, num != 1.0) : Val.NewFlt(this, -num));
    }

    void HandleTypeCast(ValStack stack, IType? type, bool force)
    {
        Val value = stack.Pop(), result = Val.New(this);
        if (type == Types.Int)
            result.SetInt(Math.Truncate(value._num));
        else if (type == Types.String && value.type != Types.String)
            result.SetStr(IsNull(value) ? "" : TextOf(value._num));
        else
        {
            result.ValueCopyFrom(value);
            result.RetainPayload();
            if (force)
                result.type = type;
        }
        value.Release();
        stack.Push(result);
    }

    /// <summary>Returns a number as text. A number that came from a C# float gets only the digits of a float: 0.1, not 0.10000000149011612.</summary>
    static string TextOf(double number)
    {
        const int MostDigits = 15;
        string text = number.ToString(CultureInfo.InvariantCulture);
        return text.Length > MostDigits && (float)number == number && number % 1 != 0 ? ((float)number).ToString(CultureInfo.InvariantCulture) : text;
    }

    void HandleNew(Frame frame, ValStack stack, IType? type)
    {
        if (type is not ClassSymbol { creator: { } creator })
            throw new Exception("Not a class symbol: " + type?.GetName());
        var result = Val.New(this);
        creator(frame, result, type);
        stack.Push(result);
    }

    static void SetAttrInplace(Frame frame, ValStack stack, int member)
    {
        var value = stack.Pop();
        var subject = stack.Peek();
        var field = FieldOf(subject, member);
        field.setter!(frame, subject, value, field);
        value.Release();
    }

    /// <summary>Adds an element to a list or map literal, such as [1, 2]. The list or map stays on the stack.</summary>
    static void AddInplace(Frame frame, ValStack stack, int depth)
    {
        var container = stack[stack.Count - 1 - depth];
        container.Retain();
        var status = BHS.SUCCESS;
        ((FuncSymbolNative)ClassOf(container).AllMembers[0]).cb(frame, stack, default, ref status);
        stack.Push(container);
    }

    static ClassSymbol ClassOf(Val value) =>
        value.type as ClassSymbol ?? throw new InvalidCastException($"A value of type {value.type?.GetName() ?? "?"} has no members");

    static FieldSymbol FieldOf(Val value, int member) => (FieldSymbol)ClassOf(value).AllMembers[member];

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static int Decode8(byte[] code, ref int ip) => code[++ip];

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static int Decode16(byte[] code, ref int ip) => code[++ip] | code[++ip] << 8;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static int Decode24(byte[] code, ref int ip) => code[++ip] | code[++ip] << 8 | code[++ip] << 16;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static uint Decode32(byte[] code, ref int ip) => (uint)(code[++ip] | code[++ip] << 8 | code[++ip] << 16 | code[++ip] << 24);
}
