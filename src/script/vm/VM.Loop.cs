// The main loop of the interpreter, which runs steps (see Steps.cs). During a
// call, exec.ip is the address of the last byte of the calling instruction.
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace quill;

public sealed partial class VM
{
    /// <summary>Intermediate results of a calculation. All scripts use the same array.</summary>
    readonly double[] scratch = GC.AllocateArray<double>(32, pinned: true);

    /// <summary>Runs code until it waits, fails or ends. Can be called while other code is running.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal BHS Execute(ExecState exec)
    {
        var outer = running;
        exec.depth = outer == null ? 1 : outer.depth + 1;
        if (exec.depth > MOST_STRANDS)
            throw TooDeep();
        running = exec;
        var status = Execute(exec, 0);
        if (outer == null)
            running = null;                 // "outer" is null here, too, but .NET stores a constant faster than a variable
        else
            running = outer;
        return status;
    }

    /// <summary>Runs code until it waits or fails, or until the number of open functions and blocks has fallen to "waterline".</summary>
    internal BHS Execute(ExecState exec, int waterline)
    {
        while (exec.regions.head > waterline)
        {
            ref var region = ref exec.regions.storage[exec.regions.head - 1];
            var frame = region.frame;
            if (frame.fb.IsStopped && frame.fb.deferring == 0)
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
        int ip = exec.ip;
        coroutine.Tick(frame, exec, ref status);
        switch (status)
        {
            case BHS.RUNNING:
                exec.ip = ip;
                return status;
            case BHS.SUCCESS:
                // A block has already set the address at which the script continues. A native function has not.
                if (exec.ip == ip)
                    exec.ip++;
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

    /// <summary>Runs steps until the script has to wait, a block begins, or the number of open functions and blocks has fallen to "waterline".</summary>
    unsafe BHS Run(ExecState exec, int waterline)
    {
        double* scratch = (double*)Unsafe.AsPointer(ref MemoryMarshal.GetArrayDataReference(this.scratch));
    Enter:
        ref var region = ref exec.regions.storage[exec.regions.head - 1];
        var frame = region.frame;
        var code = frame.code;
        var stack = exec.stack;
        var locals = frame.locals.storage;
        int at = code.EntryAt(exec.ip, region.min_ip, region.max_ip);
        var steps = code.Steps;
        while (true)
        {
            if (steps[at].Operation <= Operation.LastOfQuick)
                at = RunNumbers(steps, at, locals, scratch, frame, stack);
            ref var step = ref steps[at++];
            double result;
            switch (step.Operation)
            {
                case Operation.EqualNumber:
                    result = IsNumber(ref step, locals, scratch, frame, stack) != step.Negated ? 1 : 0;
                    break;
                case Operation.EqualValue:
                    result = AreEqual(ref step, locals, frame, stack) != step.Negated ? 1 : 0;
                    break;
                case Operation.AddAny:
                {
                    Val b = Operand(step.B, step.b, locals, frame, stack), a = Operand(step.A, step.a, locals, frame, stack);
                    if (AreTexts(a, b))
                    {
                        if (step.Destination == Destination.Local && locals[step.Slot] == a && a.type == Types.String)
                        {
                            a.Append(b.str);
                            GiveBack(step.B, b);
                            GiveBack(step.A, a);
                            continue;
                        }
                        string text = a.str + b.str;
                        GiveBack(step.B, b);
                        GiveBack(step.A, a);
                        if (step.Destination == Destination.Local && locals[step.Slot] is { _refc: null } variable)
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
                case Operation.CopyGlobal:
                {
                    var value = Operand(step.A, step.a, locals, frame, stack);
                    frame.module!.gvars.Assign(this, step.Slot, value);
                    GiveBack(step.A, value);
                    continue;
                }
                case Operation.PushLocal:
                    stack.PushRetain(locals[step.a]);
                    continue;
                case Operation.PushGlobal:
                    stack.PushRetain(frame.module!.gvars[step.a]);
                    continue;
                case Operation.PushConstant:
                    stack.Push(code.Constants[step.Argument].ToVal(this));
                    continue;
                case Operation.Pop:
                    stack.Pop().Release();
                    continue;

                case Operation.PeekJumpIfNot:
                    if (!stack.Peek().bval)
                        at = step.Target;
                    continue;
                case Operation.PeekJumpIf:
                    if (stack.Peek().bval)
                        at = step.Target;
                    continue;

                case Operation.InitFrame:
                    frame.locals.Resize(step.Argument);
                    locals[step.Argument - 1] = stack.Pop();
                    continue;
                case Operation.Argument:
                    locals[step.Slot] = Own(stack.Pop());
                    continue;
                case Operation.ArgumentRef:
                    locals[step.Slot] = stack.Pop();
                    continue;
                case Operation.DefaultArgument:
                    if (!new FuncArgsInfo((uint)locals[frame.locals.Count - 1]._num).IsDefaultArgUsed(step.a))
                        at = step.Target;
                    continue;

                case Operation.Call:
                {
                    var called = Frame.New(this);
                    called.Init(frame, stack, step.Argument);
                    exec.ip = step.Ip;
                    at = Call(exec, called, step.Info, at);
                    frame = called;
                    stack = called._stack;
                    locals = called.locals.storage;
                    steps = code.Steps;
                    continue;
                }
                case Operation.CallFunction:
                {
                    exec.ip = step.Ip;
                    var called = FrameOf(code.Constants[step.Argument].Function, frame, stack);
                    at = Call(exec, called, step.Info, at);
                    frame = called;
                    stack = called._stack;
                    locals = called.locals.storage;
                    code = called.code;
                    steps = code.Steps;
                    continue;
                }
                case Operation.CallNative:
                {
                    exec.ip = step.Ip;
                    var status = BHS.SUCCESS;
                    if (CallNative(exec, frame, natives[step.Argument], step.Info, ref status))
                        return status;
                    continue;
                }
                case Operation.CallMember:
                {
                    exec.ip = step.Ip;
                    var status = BHS.SUCCESS;
                    var subject = stack.storage[stack.head - 1 - (int)(step.Info & 0x3F)];
                    if (step.Argument == ArrayTypeSymbol.ADD && subject.type is GenericArrayTypeSymbol)
                    {
                        ArrayTypeSymbol.Add(stack);
                        continue;
                    }
                    var member = (FuncSymbolNative)ClassOf(subject).AllMembers[step.Argument];
                    if (CallNative(exec, frame, member, step.Info, ref status))
                        return status;
                    continue;
                }
                case Operation.GetField:
                    exec.ip = step.Ip;
                    GetField(ref step, locals, scratch, frame, stack);
                    continue;
                case Operation.Index:
                    exec.ip = step.Ip;
                    Index(ref step, locals, scratch, frame, stack);
                    continue;
                case Operation.IndexMap:
                    exec.ip = step.Ip;
                    IndexMap(ref step, locals, scratch, frame, stack);
                    continue;
                case Operation.CallOther:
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

                case Operation.ReturnLocal:
                {
                    // The function ends here, so only deferred code could still read the returned variable.
                    ref var variable = ref locals[step.a];
                    if (variable._refs == 1 && frame.Defers is not { Count: > 0 })
                    {
                        frame.origin_stack.Push(variable);
                        variable = null!;
                    }
                    else
                        frame.origin_stack.PushRetain(variable);
                    goto case Operation.Return;
                }
                case Operation.ReturnValues:
                {
                    int first = stack.Count - step.Argument;
                    for (int i = 0; i < step.Argument; i++)
                        frame.origin_stack.Push(stack[first + i]);
                    stack.Resize(first);
                    continue;
                }
                case Operation.Return:
                {
                    int back = frame.return_step;
                    exec.ip = frame.return_ip;
                    exec.stack = frame.origin_stack;
                    frame.ExitScope(exec);
                    frame.Release();
                    exec.frames.Dec();
                    exec.regions.Dec();
                    exec.ip++;
                    if (exec.regions.head <= waterline || frame.fb.IsStopped)
                        return BHS.SUCCESS;
                    if (back < 0)
                    {
                        if (exec.regions.Peek().Contains(exec.ip))
                            goto Enter;
                        return BHS.SUCCESS;
                    }
                    frame = exec.regions.Peek().frame;
                    stack = exec.stack;
                    locals = frame.locals.storage;
                    code = frame.code;
                    at = back;
                    steps = code.Steps;
                    continue;
                }
                case Operation.Leave:
                    exec.ip = step.Ip;
                    return BHS.SUCCESS;
                case Operation.Block:
                    exec.ip = step.Ip;
                    exec.coroutine = VisitBlock(exec, frame, exec.regions.Peek().defer_support ?? frame);
                    if (exec.coroutine != null)
                        return BHS.SUCCESS;
                    continue;
                case Operation.Plain:
                    exec.ip = step.Ip;
                    ExecutePlain(exec, frame, stack, locals);
                    continue;
                case Operation.JumpBack:
                    exec.ip = step.Ip;
                    throw Endless();
                case Operation.OutOfCode:
                    exec.ip = step.Ip;
                    throw new IndexOutOfRangeException($"The code ends within the instruction at {step.Ip}");
                default:
                    exec.ip = step.Ip;
                    throw new Exception("Not supported opcode: " + (Opcodes)code.Bytes[step.Ip]);
            }

            if (step.Destination == Destination.Scratch)
                scratch[step.Slot] = result;
            else if (step.Destination == Destination.Local)
                Write(ref locals[step.Slot], result, step.Type);
            else if (step.Destination is Destination.JumpIfNot or Destination.JumpIf)
                at = result == 1 == (step.Destination == Destination.JumpIf) ? step.Target : at;
            else
                PutElsewhere(ref step, result, frame, stack);
        }
    }
}
