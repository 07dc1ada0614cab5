// The loop. An instruction is one byte and its operands; for whatever it calls, the address stands on its last byte, and one
// is added when the code goes on. What really runs are the steps made from the bytes: see Steps.cs.
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace quill;

public sealed partial class VM
{
    /// <summary>
    /// Intermediate numbers of the step that runs. None is left there when anything else comes in, so one place serves all strands.
    /// </summary>
    readonly double[] scratch = GC.AllocateArray<double>(32, pinned: true);

    /// <summary>Runs a strand until it waits, fails, or has no more regions than the waterline.</summary>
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
        double* scratch = (double*)Unsafe.AsPointer(ref MemoryMarshal.GetArrayDataReference(this.scratch));
    Enter:
        ref var region = ref exec.regions.storage[exec.regions.head - 1];
        var frame = region.frame;
        var (code, stack, locals) = (frame.code, exec.stack, frame.locals.storage);
        int at = code.EntryAt(exec.ip, region.min_ip, region.max_ip);
        var steps = code.Steps;
        while (true)
        {
            if (steps[at].Do <= Do.LastOfQuick)
                at = RunNumbers(steps, at, locals, scratch, frame, stack);
            ref var step = ref steps[at++];
            double result;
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
                        if (step.Into == Into.Local && locals[step.To] == a)
                        {
                            a.Append(b.str);
                            GiveBack(step.B, b);
                            GiveBack(step.A, a);
                            continue;
                        }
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
                case Do.CopyGlobal:
                {
                    var value = Operand(step.A, step.a, locals, frame, stack);
                    frame.module!.gvars.Assign(this, step.To, value);
                    GiveBack(step.A, value);
                    continue;
                }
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
                    at = Call(exec, called, step.Info, at);
                    (frame, stack, locals, steps) = (called, called._stack, called.locals.storage, code.Steps);
                    continue;
                }
                case Do.CallFunction:
                {
                    exec.ip = step.Ip;
                    var called = FrameOf(code.Constants[step.To].Function, frame, stack);
                    at = Call(exec, called, step.Info, at);
                    (frame, stack, locals, code) = (called, called._stack, called.locals.storage, called.code);
                    steps = code.Steps;
                    continue;
                }
                case Do.CallNative:
                {
                    exec.ip = step.Ip;
                    var status = BHS.SUCCESS;
                    if (CallNative(exec, frame, natives[step.To], step.Info, ref status))
                        return status;
                    continue;
                }
                case Do.CallMember:
                {
                    exec.ip = step.Ip;
                    var status = BHS.SUCCESS;
                    var subject = stack.storage[stack.head - 1 - (int)(step.Info & 0x3F)];
                    if (step.To == ArrayTypeSymbol.ADD && subject.type is GenericArrayTypeSymbol)
                    {
                        ArrayTypeSymbol.Add(stack);
                        continue;
                    }
                    var member = (FuncSymbolNative)ClassOf(subject).AllMembers[step.To];
                    if (CallNative(exec, frame, member, step.Info, ref status))
                        return status;
                    continue;
                }
                case Do.GetField:
                    exec.ip = step.Ip;
                    GetField(ref step, locals, scratch, frame, stack);
                    continue;
                case Do.Index:
                    exec.ip = step.Ip;
                    Index(ref step, locals, scratch, frame, stack);
                    continue;
                case Do.IndexMap:
                    exec.ip = step.Ip;
                    IndexMap(ref step, locals, scratch, frame, stack);
                    continue;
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
                    (stack, locals, code, at) = (exec.stack, frame.locals.storage, frame.code, back);
                    steps = code.Steps;
                    continue;
                }
                case Do.Leave:
                    exec.ip = step.Ip;
                    return BHS.SUCCESS;
                case Do.Block:
                    exec.ip = step.Ip;
                    exec.coroutine = VisitBlock(exec, frame, exec.regions.Peek().defer_support ?? frame);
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

            if (step.Into == Into.Scratch)
                scratch[step.To] = result;
            else if (step.Into == Into.Local)
                Write(ref locals[step.To], result, step.Type);
            else if (step.Into is Into.JumpIfNot or Into.JumpIf)
                at = result == 1 == (step.Into == Into.JumpIf) ? step.To : at;
            else
                PutElsewhere(ref step, result, frame, stack);
        }
    }
}
