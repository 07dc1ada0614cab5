// The loop. An instruction is one byte and its operands; for whatever it calls, the address stands on its last byte, and one
// is added when the code goes on. A call gives the new frame the arguments in reverse, so the callee pops the first one first, with a word on top
// that says how many there are.
using System.Globalization;
using System.Runtime.CompilerServices;

namespace quill;

public sealed partial class VM
{
    /// <summary>Runs a strand until it waits, fails, or has no more regions than the waterline.</summary>
    /// <param name="isDeferred">Deferred code also runs in a fiber that was stopped.</param>
    internal BHS Execute(ExecState exec, int waterline, bool isDeferred = false)
    {
        while (exec.regions.head > waterline)
        {
            ref var region = ref exec.regions.storage[exec.regions.head - 1];
            var frame = region.frame;
            if (frame.fb.IsStopped && !isDeferred)
                return BHS.SUCCESS;
            if (exec.coroutine != null)
            {
                var status = ExecuteCoroutine(frame, exec);
                if (status != BHS.SUCCESS)
                    return status;
            }
            else if (exec.ip < region.min_ip || exec.ip > region.max_ip)
            {
                exec.regions.Pop();
            }
            else
            {
                var status = Run(exec, waterline);
                if (status != BHS.SUCCESS)
                    return status;
            }
        }
        return BHS.SUCCESS;
    }

    static BHS ExecuteCoroutine(Frame frame, ExecState exec)
    {
        var coroutine = exec.coroutine!;
        var status = BHS.SUCCESS;
        exec.ip++;
        coroutine.Tick(frame, exec, ref status);
        switch (status)
        {
            case BHS.RUNNING:
                exec.ip--;
                return status;
            case BHS.SUCCESS:
                exec.coroutine = null;
                CoroutinePool.Del(frame, exec, coroutine);
                return status;
            case BHS.FAILURE:
                exec.coroutine = null;
                CoroutinePool.Del(frame, exec, coroutine);
                exec.ip = frame.code.Bytes.Length - EXIT_OFFSET;
                exec.regions.Pop();
                return status;
            default:
                throw new Exception("Bad status: " + status);
        }
    }

    /// <summary>Runs code until something waits, another strand has to run, or the last frame above the waterline has returned.</summary>
    unsafe BHS Run(ExecState exec, int waterline)
    {
        double* scratch = stackalloc double[32];
    Enter:
        ref var region = ref exec.regions.storage[exec.regions.head - 1];
        var frame = region.frame;
        var (code, stack, locals) = (frame.code, exec.stack, frame.locals.storage);
        int at = code.EntryAt(exec.ip, region.min_ip, region.max_ip);
        var steps = code.Steps;
        while (true)
        {
            ref var step = ref steps[at++];
            double result;
            if (step.Do <= Do.LastOfNumbers)
            {
                double b = Read(step.B, step.b, step.Number, locals, scratch, frame, stack);
                double a = Read(step.A, step.a, step.Number, locals, scratch, frame, stack);
                switch (step.Do)
                {
                    case Do.Add: result = a + b; break;
                    case Do.Sub: result = a - b; break;
                    case Do.Mul: result = a * b; break;
                    case Do.Div: result = a / b; break;
                    case Do.Mod: result = Remainder(a, b); break;
                    case Do.LT: result = a < b ? 1 : 0; break;
                    case Do.LTE: result = a <= b ? 1 : 0; break;
                    case Do.GT: result = a > b ? 1 : 0; break;
                    case Do.GTE: result = a >= b ? 1 : 0; break;
                    case Do.And: result = a == 1 && b == 1 ? 1 : 0; break;
                    case Do.Or: result = a == 1 || b == 1 ? 1 : 0; break;
                    case Do.Not: result = a != 1 ? 1 : 0; break;
                    case Do.Neg: result = -a; break;
                    default: result = a; break;
                }
                goto Finish;
            }
            switch (step.Do)
            {
                case Do.EqualNumber:
                    result = IsNumber(ref step, locals, scratch, frame, stack) != step.Negated ? 1 : 0;
                    break;
                case Do.EqualValue:
                    result = AreEqual(ref step, locals, frame, stack) != step.Negated ? 1 : 0;
                    break;
                case Do.AddAny:
                {
                    Val b = Operand(step.B, step.b, locals, frame, stack), a = Operand(step.A, step.a, locals, frame, stack);
                    if (a.type == Types.String && b.type == Types.String)
                    {
                        string text = a.str + b.str;
                        GiveBack(step.B, b);
                        GiveBack(step.A, a);
                        if (step.Into == Into.Local && locals[step.To] is { _refc: null } variable)
                        {
                            variable.SetStr(text);
                            continue;
                        }
                        stack.Push(Val.NewStr(this, text));
                        exec.ip = step.Ip;
                        goto Enter;
                    }
                    result = a._num + b._num;
                    GiveBack(step.B, b);
                    GiveBack(step.A, a);
                    break;
                }
                case Do.Copy:
                {
                    var value = Operand(step.A, step.a, locals, frame, stack);
                    if (locals[step.To] is { _obj: null } variable && variable.type == value.type && Types.IsPlain(value.type))
                        variable._num = value._num;
                    else
                        frame.locals.Assign(this, step.To, value);
                    GiveBack(step.A, value);
                    continue;
                }
                case Do.CopyGlobal:
                {
                    var value = Operand(step.A, step.a, locals, frame, stack);
                    frame.module!.gvars.Assign(this, step.To, value);
                    GiveBack(step.A, value);
                    continue;
                }
                case Do.Declare:
                    Declare(ref locals[step.To], code.Constants[step.Info].Type);
                    continue;
                case Do.Increase:
                    locals[step.To]._num += step.Number;
                    continue;

                case Do.PushLocal:
                    stack.PushRetain(locals[step.a]);
                    continue;
                case Do.PushGlobal:
                    stack.PushRetain(frame.module!.gvars[step.a]);
                    continue;
                case Do.PushConstant:
                    stack.Push(code.Constants[step.To].ToVal(this));
                    continue;
                case Do.Pop:
                    stack.Pop().Release();
                    continue;

                case Do.Jump:
                    at = step.To;
                    continue;
                case Do.PeekJumpIfNot:
                    if (!stack.Peek().bval)
                        at = step.To;
                    continue;
                case Do.PeekJumpIf:
                    if (stack.Peek().bval)
                        at = step.To;
                    continue;

                case Do.InitFrame:
                    frame.locals.Resize(step.To);
                    locals[step.To - 1] = stack.Pop();
                    continue;
                case Do.Argument:
                    locals[step.To] = Own(stack.Pop());
                    continue;
                case Do.ArgumentRef:
                    locals[step.To] = stack.Pop();
                    continue;
                case Do.DefaultArgument:
                    if (!new FuncArgsInfo((uint)locals[frame.locals.Count - 1]._num).IsDefaultArgUsed(step.a))
                        at = step.To;
                    continue;

                case Do.Call:
                {
                    var called = Frame.New(this);
                    called.Init(frame, stack, step.To);
                    exec.ip = step.Ip;
                    Call(exec, called, step.Info);
                    goto Enter;
                }
                case Do.CallFunction:
                    exec.ip = step.Ip;
                    Call(exec, FrameOf((FuncSymbolScript)code.Constants[step.To].Named!, frame, stack), step.Info);
                    goto Enter;
                case Do.CallNative:
                {
                    exec.ip = step.Ip;
                    var status = BHS.SUCCESS;
                    if (CallNative(exec, frame, types.nfunc_index.index[step.To], step.Info, ref status))
                        return status;
                    continue;
                }
                case Do.CallMember:
                {
                    exec.ip = step.Ip;
                    var status = BHS.SUCCESS;
                    var member = (FuncSymbolNative)ClassOf(stack[stack.Count - 1 - (int)(step.Info & 0x3F)]).AllMembers[step.To];
                    if (CallNative(exec, frame, member, step.Info, ref status))
                        return status;
                    continue;
                }
                case Do.GetField:
                {
                    exec.ip = step.Ip;
                    var subject = Operand(step.A, step.a, locals, frame, stack);
                    var field = FieldOf(subject, step.To);
                    var value = Val.New(this);
                    field.getter!(frame, subject, value, field);
                    value.RetainPayload();
                    stack.Push(value);
                    GiveBack(step.A, subject);
                    continue;
                }
                case Do.Index:
                {
                    exec.ip = step.Ip;
                    double index = Read(step.B, step.b, step.Number, locals, scratch, frame, stack);
                    var container = Operand(step.A, step.a, locals, frame, stack);
                    if (container.type is GenericArrayTypeSymbol)
                        stack.PushRetain(ArrayTypeSymbol.AsList(container)[Korvel.Numbers.ToInt32(index)]);
                    else
                        IndexOther(frame, stack, container, index);
                    GiveBack(step.A, container);
                    continue;
                }
                case Do.CallOther:
                {
                    exec.ip = step.Ip;
                    var status = BHS.SUCCESS;
                    switch (CallOther(exec, frame, stack, ref status))
                    {
                        case Called.Script: goto Enter;
                        case Called.Waits: return status;
                    }
                    continue;
                }

                case Do.ReturnLocal:
                {
                    // The variable goes, so its value can move; unless deferred code still wants it.
                    ref var variable = ref locals[step.a];
                    if (variable._refs == 1 && frame.Defers is not { Count: > 0 })
                    {
                        frame.origin_stack.Push(variable);
                        variable = null!;
                    }
                    else
                        frame.origin_stack.PushRetain(variable);
                    goto case Do.Return;
                }
                case Do.ReturnValues:
                {
                    int first = stack.Count - step.To;
                    for (int i = 0; i < step.To; i++)
                        frame.origin_stack.Push(stack[first + i]);
                    stack.Resize(first);
                    continue;
                }
                case Do.Return:
                {
                    exec.ip = frame.return_ip;
                    exec.stack = frame.origin_stack;
                    frame.ExitScope(exec);
                    frame.Release();
                    exec.frames.Pop();
                    exec.regions.Pop();
                    exec.ip++;
                    if (exec.regions.head <= waterline || frame.fb.IsStopped || !exec.regions.Peek().Contains(exec.ip))
                        return BHS.SUCCESS;
                    goto Enter;
                }
                case Do.Leave:
                    exec.ip = step.Ip;
                    return BHS.SUCCESS;
                case Do.Block:
                    exec.ip = step.Ip;
                    exec.coroutine = VisitBlock(exec, frame, exec.regions.Peek().defer_support);
                    if (exec.coroutine != null)
                        return BHS.SUCCESS;
                    continue;
                case Do.Plain:
                    exec.ip = step.Ip;
                    ExecutePlain(exec, frame, stack, locals);
                    continue;
                case Do.OutOfCode:
                    exec.ip = step.Ip;
                    throw new IndexOutOfRangeException($"The code ends within the instruction at {step.Ip}");
                default:
                    exec.ip = step.Ip;
                    throw new Exception("Not supported opcode: " + (Opcodes)code.Bytes[step.Ip]);
            }

        Finish:
            switch (step.Into)
            {
                case Into.Scratch:
                    scratch[step.To] = result;
                    break;
                case Into.Local:
                    Write(ref locals[step.To], result, step.Type);
                    break;
                case Into.Global:
                    Write(ref frame.module!.gvars[step.To], result, step.Type);
                    break;
                case Into.JumpIfNot:
                    if (result != 1)
                        at = step.To;
                    break;
                case Into.JumpIf:
                    if (result == 1)
                        at = step.To;
                    break;
                case Into.Stack:
                    stack.Push(NewNumber(result, step.Type));
                    break;
                default:
                    frame.origin_stack.Push(NewNumber(result, step.Type));
                    break;
            }
        }
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static unsafe double Read(From from, int index, double number, Val[] locals, double* scratch, Frame frame, ValStack stack) =>
        from == From.Local ? locals[index]._num : from == From.Scratch ? scratch[index] : from == From.Number ? number
        : ReadElsewhere(from, index, frame, stack);

    static double ReadElsewhere(From from, int index, Frame frame, ValStack stack) =>
        from == From.Global ? frame.module!.gvars[index]._num : stack.PopRelease()._num;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Val Operand(From from, int index, Val[] locals, Frame frame, ValStack stack) =>
        from == From.Local ? locals[index] : from == From.Stack ? stack.Pop() : frame.module!.gvars[index];

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static void GiveBack(From from, Val value)
    {
        if (from == From.Stack)
            value.Release();
    }

    /// <summary>Most variables keep their type, and then only the number changes.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void Write(ref Val slot, double number, NumberType type)
    {
        if (slot is { _obj: null } value && value.type == (type == NumberType.Float ? Types.Float : type == NumberType.Int ? Types.Int : Types.Bool))
            value._num = number;
        else
            WriteAnew(ref slot, number, type);
    }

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

    /// <summary>A variable that no closure has captured can begin again in its old value object.</summary>
    void Declare(ref Val slot, IType? type)
    {
        if (slot is { _refs: 1, _refc: null })
        {
            if (slot._obj == null && slot.type == type && Types.IsPlain(type))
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

    /// <summary>The sign of the first number, as everywhere; whole numbers of usual size are much quicker as integers.</summary>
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
        if (step.A is From.Scratch or From.Number)
            return Read(step.A, step.a, step.Number, locals, scratch, frame, stack) == number;
        var value = Operand(step.A, step.a, locals, frame, stack);
        bool equal = value._num == number && value._num2 == 0 && value._num3 == 0 && value._num4 == 0 && value._obj == null;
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

    /// <summary>Arrays of the game's own kinds look their elements up themselves.</summary>
    void IndexOther(Frame frame, ValStack stack, Val container, double index)
    {
        var type = (ArrayTypeSymbol)container.type!;
        stack.PushRetain(container);
        stack.Push(Val.NewFlt(this, index));
        var status = BHS.SUCCESS;
        type.FuncArrIdx.cb(frame, stack, default, ref status);
    }

    enum Called { Native, Script, Waits }

    /// <summary>Methods and function values.</summary>
    Called CallOther(ExecState exec, Frame frame, ValStack stack, ref BHS status)
    {
        var code = frame.code.Bytes;
        int ip = exec.ip;
        var opcode = (Opcodes)code[ip];
        switch (opcode)
        {
            case Opcodes.CallMethod or Opcodes.CallMethodVirt or Opcodes.CallMethodIface:
            {
                int member = Decode16(code, ref ip);
                var constant = opcode == Opcodes.CallMethodIface ? frame.code.Constants[Decode24(code, ref ip)] : null;
                uint info = Decode32(code, ref ip);
                exec.ip = ip;
                CallMethod(exec, frame, opcode, member, constant, info);
                return Called.Script;
            }
            case Opcodes.CallPtr:
            {
                uint info = Decode32(code, ref ip);
                exec.ip = ip;
                var value = stack.Pop();
                var ptr = (FuncPtr)value.obj!;
                if (ptr.native == null)
                {
                    var called = ptr.MakeFrame(this, frame, stack);
                    value.Release();
                    Call(exec, called, info);
                    return Called.Script;
                }
                bool waits = CallNative(exec, frame, ptr.native, info, ref status);
                value.Release();
                return waits ? Called.Waits : Called.Native;
            }
            default:
            {
                int member = Decode16(code, ref ip);
                var type = opcode == Opcodes.CallMethodIfaceNative ? frame.code.Constants[Decode24(code, ref ip)].Type : null;
                uint info = Decode32(code, ref ip);
                exec.ip = ip;
                var members = type != null ? ((InterfaceSymbol)type).members
                    : ClassOf(stack[stack.Count - 1 - (int)(info & 0x3F)]).AllMembers;
                return CallNative(exec, frame, (FuncSymbolNative)members[member], info, ref status) ? Called.Waits : Called.Native;
            }
        }
    }

    /// <summary>One instruction that neither jumps nor waits, from its bytes.</summary>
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
                var function = (FuncSymbolScript)frame.code.Constants[Decode24(code, ref ip)].Named!;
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
                Val subject = stack.Pop(), value = stack.Pop();
                var field = FieldOf(subject, Decode16(code, ref ip));
                exec.ip = ip;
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
                stack.Push(Types.Is(value.type, type) ? value.CloneValue() : Val.NewObj(this, null, Types.Any));
                value.Release();
                break;
            }
            case Opcodes.TypeIs:
            {
                var type = frame.code.Constants[Decode24(code, ref ip)].Type;
                var value = stack.Pop();
                stack.Push(Val.NewBool(this, Types.Is(value.type, type)));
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

    Frame FrameOf(FuncSymbolScript function, Frame caller, ValStack stack)
    {
        var frame = Frame.New(this);
        frame.Init(caller.fb, stack, function._module!, function.ip_addr);
        return frame;
    }

    void CallMethod(ExecState exec, Frame caller, Opcodes opcode, int member, Const? constant, uint info)
    {
        var stack = exec.stack;
        int depth = stack.Count - 1 - (int)(info & 0x3F);
        var self = stack[depth];
        stack.RemoveAt(depth);
        var type = ClassOf(self);
        var method = opcode switch
        {
            Opcodes.CallMethod => type.AllMembers[member],
            Opcodes.CallMethodVirt => type._vtable![member],
            _ => type._itable![(InterfaceSymbol)constant!.Type!][member],
        };
        var frame = FrameOf((FuncSymbolScript)method, caller, stack);
        frame.locals.Resize(1);
        frame.locals[0] = self;
        Call(exec, frame, info);
    }

    void Call(ExecState exec, Frame frame, uint info)
    {
        var stack = exec.stack;
        var code = frame.code;
        int at = frame.start_ip, entry = code.EntryAt(at, -1, STOP_IP);
        ref var begin = ref code.Steps[entry];
        if (begin.Do == Do.InitFrame && begin.Info == info && begin.b == frame.locals.head)
        {
            // A function that takes just what it is given: its arguments go where it would put them itself.
            frame.locals.head = begin.To;
            var locals = frame.locals.storage;
            for (int i = begin.b + (int)info - 1; i >= begin.b; i--)
                locals[i] = Own(stack.Pop());
            if (begin.a != 0)
                locals[begin.To - 1] = Val.NewInt(this, info);
            at = begin.Ip;
        }
        else
        {
            for (uint left = info & 0x3F; left > 0; left--)
                frame._stack.Push(stack.Pop());
            frame._stack.Push(Val.NewInt(this, info));
        }
        frame.return_ip = exec.ip;
        exec.stack = frame._stack;
        exec.frames.Push(frame);
        exec.regions.Push(new(frame, frame, -1, STOP_IP));
        exec.ip = at;
    }

    /// <summary>A copy; a value that nobody else holds may as well be the copy.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Val Own(Val value) => value._refs == 1 ? value : Copied(value);

    static Val Copied(Val value)
    {
        var copy = value.CloneValue();
        value.Release();
        return copy;
    }

    /// <summary>True when the strand must not go on now.</summary>
    static bool CallNative(ExecState exec, Frame frame, FuncSymbolNative function, uint info, ref BHS status)
    {
        exec.coroutine = function.cb(frame, exec.stack, new(info), ref status);
        if (exec.coroutine != null)
            return true;
        if (status != BHS.SUCCESS)
            return true;
        if (!frame.fb.IsStopped)
            return false;
        exec.ip++;
        return true;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void ExecuteBinaryOp(Opcodes opcode, ValStack stack)
    {
        Val b = stack.Pop(), a = stack.Pop();
        if (a._refs == 1 && a._obj == null && b._obj == null && opcode <= Opcodes.Mul)
        {
            // An intermediate result becomes the next one.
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
                result = b.type == Types.String && a.type == Types.String ? Val.NewStr(this, a.str + b.str) : Val.NewFlt(this, a._num + b._num);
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
            result.SetStr(value._num.ToString(CultureInfo.InvariantCulture));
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

    /// <summary>The element of a literal; the container stays on the stack.</summary>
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
