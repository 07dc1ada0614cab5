using System.Runtime.CompilerServices;

namespace quill;

public sealed partial class VM
{
    enum Called { Native, Script, Waits }

    /// <summary>Calls a method or a function value. Returns <see cref="Called.Waits"/> if the script cannot continue now.</summary>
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
                if (value.obj is not FuncPtr ptr)
                {
                    value.Release();
                    throw NoFunction();
                }
                if (ptr.native == null)
                {
                    var called = ptr.MakeFrame(this, frame, stack);
                    value.Release();
                    Call(exec, called, info, -1);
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
        Call(exec, frame, info, -1);
    }

    /// <summary>Enters a function and returns the index of its first step.</summary>
    /// <param name="back">The index of the step with which the caller continues, or -1 if the step has to be found by its address.</param>
    int Call(ExecState exec, Frame frame, uint info, int back)
    {
        if (exec.regions.head >= MOST_CALLS)
            CheckDepth(exec, frame);
        var stack = exec.stack;
        var code = frame.code;
        int at = frame.start_ip, entry = code.EntryAt(at, -1, STOP_IP);
        ref var begin = ref code.Steps[entry];
        if (begin.Operation == Operation.InitFrame && begin.Info == info && begin.b == frame.locals.head)
        {
            // The call has all arguments of the function, so they can go directly to its variables.
            frame.locals.head = begin.Argument;
            var locals = frame.locals.storage;
            for (int i = begin.b + (int)info - 1; i >= begin.b; i--)
                locals[i] = Own(stack.Pop());
            if (begin.a != 0)
                locals[begin.Argument - 1] = Val.NewInt(this, info);
            at = begin.Ip;
            entry += 1 + (int)info;
        }
        else
        {
            for (uint left = info & 0x3F; left > 0; left--)
                frame._stack.Push(stack.Pop());
            frame._stack.Push(Val.NewInt(this, info));
        }
        frame.return_ip = exec.ip;
        frame.return_step = back;
        exec.stack = frame._stack;
        exec.frames.Push(frame);
        ref var region = ref exec.regions.storage[exec.regions.head++];
        if (region.frame != frame || region is not { defer_support: null, min_ip: -1, max_ip: STOP_IP })
            region = new(frame, null, -1, STOP_IP);
        exec.ip = at;
        if (--turns_left < 0)
            throw Endless();
        return entry;
    }

    static void CheckDepth(ExecState exec, Frame called)
    {
        if (called.fb.deferring > 0 && exec.regions.head < MOST_CALLS + MOST_CALLS_OF_DEFERRED - 1)
            return;
        called.Release();
        throw new IndexOutOfRangeException($"Calls are nested more than {MOST_CALLS} deep");
    }

    /// <summary>Returns a copy of a value, or the value itself if nothing else uses it.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Val Own(Val value) => value._refs == 1 ? value : Copied(value);

    static Val Copied(Val value)
    {
        var copy = value.CloneValue();
        value.Release();
        return copy;
    }

    /// <summary>Calls a native function. Returns true if the script cannot continue now.</summary>
    static bool CallNative(ExecState exec, Frame frame, FuncSymbolNative function, uint info, ref BHS status)
    {
        exec.coroutine = function.cb(frame, exec.stack, new(info), ref status);
        if (exec.coroutine != null || status != BHS.SUCCESS)
            return true;
        if (!frame.fb.IsStopped)
            return false;
        exec.ip++;
        return true;
    }
}
