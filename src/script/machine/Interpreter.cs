// The loop. An instruction is one byte and its operands; while it runs, the address stands on its last byte, and the loop
// adds one. A call gives the new frame the arguments in reverse, so the callee pops the first one first, with a word on top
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
                var status = Run(exec, frame, region);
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
                exec.ip = frame.bytecode.Length - EXIT_OFFSET;
                exec.regions.Pop();
                return status;
            default:
                throw new Exception("Bad status: " + status);
        }
    }

    /// <summary>Runs the code of one frame until another has to run, or something waits.</summary>
    BHS Run(ExecState exec, Frame frame, Region region)
    {
        var (code, locals, stack) = (frame.bytecode, frame.locals, exec.stack);
        int ip = exec.ip;
        while (ip >= region.min_ip && ip <= region.max_ip)
        {
            exec.ip = ip;
            var opcode = (Opcodes)code[ip];
            switch (opcode)
            {
                case Opcodes.Constant:
                    stack.Push(frame.constants[Decode24(code, ref ip)].ToVal(this));
                    break;
                case Opcodes.GetVar or Opcodes.GetFuncFromVar:
                    stack.PushRetain(locals[Decode8(code, ref ip)]);
                    break;
                case Opcodes.SetVar:
                {
                    var value = stack.Pop();
                    locals.Assign(this, Decode8(code, ref ip), value);
                    value.Release();
                    break;
                }
                case Opcodes.GetGVar:
                    stack.PushRetain(frame.module!.gvars[Decode24(code, ref ip)]);
                    break;
                case Opcodes.SetGVar:
                {
                    var value = stack.Pop();
                    frame.module!.gvars.Assign(this, Decode24(code, ref ip), value);
                    value.Release();
                    break;
                }
                case Opcodes.DeclVar:
                {
                    ref var slot = ref locals[Decode8(code, ref ip)];
                    slot?.Release();
                    slot = MakeDefaultVal(frame.constants[Decode24(code, ref ip)].Type);
                    break;
                }
                case Opcodes.ArgVar:
                {
                    var value = stack.Pop();
                    locals[Decode8(code, ref ip)] = value.CloneValue();
                    value.Release();
                    break;
                }
                case Opcodes.ArgRef:
                    locals[Decode8(code, ref ip)] = stack.Pop();
                    break;
                case Opcodes.InitFrame:
                {
                    int count = Decode8(code, ref ip);
                    locals.Resize(count);
                    locals[count - 1] = stack.Pop();
                    break;
                }
                case Opcodes.DefArg:
                {
                    int index = Decode8(code, ref ip), skip = Decode16(code, ref ip);
                    var info = new FuncArgsInfo((uint)locals[locals.Count - 1]._num);
                    if (!info.IsDefaultArgUsed(index))
                        ip += skip;
                    break;
                }

                case Opcodes.Add or Opcodes.Sub or Opcodes.Mul or Opcodes.Div or Opcodes.Mod or Opcodes.LT or Opcodes.LTE or Opcodes.GT or Opcodes.GTE
                    or Opcodes.And or Opcodes.Or or Opcodes.BitOr or Opcodes.BitAnd or Opcodes.Equal or Opcodes.NotEqual:
                    ExecuteBinaryOp(opcode, stack);
                    break;
                case Opcodes.UnaryNot or Opcodes.UnaryNeg:
                    ExecuteUnaryOp(opcode, stack);
                    break;
                case Opcodes.Inc:
                    locals[Decode8(code, ref ip)]._num += 1;
                    break;
                case Opcodes.Dec:
                    locals[Decode8(code, ref ip)]._num -= 1;
                    break;

                case Opcodes.Jump:
                {
                    int way = (short)Decode16(code, ref ip);
                    ip += way;
                    break;
                }
                case Opcodes.JumpZ:
                {
                    int way = Decode16(code, ref ip);
                    if (!stack.PopRelease().bval)
                        ip += way;
                    break;
                }
                case Opcodes.JumpPeekZ:
                {
                    int way = Decode16(code, ref ip);
                    if (!stack.Peek().bval)
                        ip += way;
                    break;
                }
                case Opcodes.JumpPeekNZ:
                {
                    int way = Decode16(code, ref ip);
                    if (stack.Peek().bval)
                        ip += way;
                    break;
                }
                case Opcodes.Pop:
                    stack.Pop().Release();
                    break;

                case Opcodes.ExitFrame:
                    exec.ip = frame.return_ip;
                    exec.stack = frame.origin_stack;
                    frame.ExitScope(exec);
                    frame.Release();
                    exec.frames.Pop();
                    exec.regions.Pop();
                    exec.ip++;
                    return BHS.SUCCESS;
                case Opcodes.Return:
                    ip = code.Length - EXIT_OFFSET;
                    break;
                case Opcodes.ReturnVal:
                {
                    int count = Decode8(code, ref ip), first = stack.Count - count;
                    for (int i = 0; i < count; i++)
                        frame.origin_stack.Push(stack[first + i]);
                    stack.Resize(first);
                    ip = code.Length - EXIT_OFFSET;
                    break;
                }

                case Opcodes.Call:
                {
                    int start = Decode24(code, ref ip);
                    uint info = Decode32(code, ref ip);
                    var called = Frame.New(this);
                    called.Init(frame, stack, start);
                    exec.ip = ip;
                    Call(exec, called, info);
                    return BHS.SUCCESS;
                }
                case Opcodes.CallFunc:
                {
                    var function = (FuncSymbolScript)frame.constants[Decode24(code, ref ip)].Named!;
                    uint info = Decode32(code, ref ip);
                    exec.ip = ip;
                    Call(exec, FrameOf(function, frame, stack), info);
                    return BHS.SUCCESS;
                }
                case Opcodes.CallMethod or Opcodes.CallMethodVirt or Opcodes.CallMethodIface:
                {
                    int member = Decode16(code, ref ip);
                    var constant = opcode == Opcodes.CallMethodIface ? frame.constants[Decode24(code, ref ip)] : null;
                    uint info = Decode32(code, ref ip);
                    exec.ip = ip;
                    CallMethod(exec, frame, opcode, member, constant, info);
                    return BHS.SUCCESS;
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
                        return BHS.SUCCESS;
                    }
                    var status = BHS.SUCCESS;
                    bool waits = CallNative(exec, frame, ptr.native, info, ref status);
                    value.Release();
                    if (waits)
                        return status;
                    break;
                }
                case Opcodes.CallNative:
                {
                    var function = types.nfunc_index.index[Decode24(code, ref ip)];
                    uint info = Decode32(code, ref ip);
                    exec.ip = ip;
                    var status = BHS.SUCCESS;
                    if (CallNative(exec, frame, function, info, ref status))
                        return status;
                    break;
                }
                case Opcodes.CallMethodNative or Opcodes.CallMethodIfaceNative:
                {
                    int member = Decode16(code, ref ip);
                    var type = opcode == Opcodes.CallMethodIfaceNative ? frame.constants[Decode24(code, ref ip)].Type : null;
                    uint info = Decode32(code, ref ip);
                    exec.ip = ip;
                    var members = type != null ? ((InterfaceSymbol)type).members
                        : ClassOf(stack[stack.Count - 1 - (int)(info & 0x3F)]).AllMembers;
                    var status = BHS.SUCCESS;
                    if (CallNative(exec, frame, (FuncSymbolNative)members[member], info, ref status))
                        return status;
                    break;
                }

                case Opcodes.GetFunc:
                {
                    var function = (FuncSymbolScript)frame.constants[Decode24(code, ref ip)].Named!;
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
                    var type = frame.constants[Decode24(code, ref ip)].Type;
                    HandleTypeCast(stack, type, Decode8(code, ref ip) == 1);
                    break;
                }
                case Opcodes.TypeAs:
                {
                    var type = frame.constants[Decode24(code, ref ip)].Type;
                    var value = stack.Pop();
                    stack.Push(Types.Is(value.type, type) ? value.CloneValue() : Val.NewObj(this, null, Types.Any));
                    value.Release();
                    break;
                }
                case Opcodes.TypeIs:
                {
                    var type = frame.constants[Decode24(code, ref ip)].Type;
                    var value = stack.Pop();
                    stack.Push(Val.NewBool(this, Types.Is(value.type, type)));
                    value.Release();
                    break;
                }
                case Opcodes.Typeof:
                    stack.Push(Val.NewObj(this, frame.constants[Decode24(code, ref ip)].Type, Types.ClassType));
                    break;
                case Opcodes.New:
                    HandleNew(frame, stack, frame.constants[Decode24(code, ref ip)].Type);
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

                case Opcodes.Block:
                    exec.coroutine = VisitBlock(exec, frame, region.defer_support);
                    if (exec.coroutine != null)
                        return BHS.SUCCESS;
                    ip = exec.ip;
                    break;
                default:
                    throw new Exception("Not supported opcode: " + opcode);
            }
            ip++;
        }
        exec.ip = ip;
        return BHS.SUCCESS;
    }

    Frame FrameOf(FuncSymbolScript function, Frame caller, ValStack stack)
    {
        var frame = Frame.New(this);
        frame.Init(caller.fb, caller, stack, function._module!, function.ip_addr);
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
        for (uint left = info & 0x3F; left > 0; left--)
            frame._stack.Push(stack.Pop());
        frame._stack.Push(Val.NewInt(this, info));
        frame.return_ip = exec.ip;
        exec.stack = frame._stack;
        exec.frames.Push(frame);
        exec.regions.Push(new(frame, frame, -1, STOP_IP));
        exec.ip = frame.start_ip;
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
