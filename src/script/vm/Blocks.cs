// The blocks "paral", "paral_all" and "defer". Each parallel branch has its own ExecState.
using System.Runtime.ExceptionServices;

namespace quill;

public enum BlockType : byte
{
    FUNC = 0, SEQ = 1, DEFER = 2, PARAL = 3, PARAL_ALL = 4, IF = 7, WHILE = 8, FOR = 9, DOWHILE = 10,
}

/// <summary>The code after "defer". It runs when the function or block around it ends for any reason. It must not call functions that wait.</summary>
public readonly record struct DeferBlock(VM.Frame frm, int ip, int max_ip)
{
    /// <summary>Runs all "defer" blocks, the last one first, even if one of them fails. Then throws the first error.</summary>
    public static void ExitScope(List<DeferBlock>? defers, VM.ExecState exec)
    {
        Exception? failure = null;
        ExitScope(defers, exec, ref failure);
        if (failure != null)
            ExceptionDispatchInfo.Throw(failure);
    }

    internal static void ExitScope(List<DeferBlock>? defers, VM.ExecState exec, ref Exception? failure)
    {
        if (defers is not { Count: > 0 })
            return;
        var waiting = exec.coroutine;
        exec.coroutine = null;
        while (defers.Count > 0)
        {
            var block = defers[^1];
            defers.RemoveAt(defers.Count - 1);
            block.Execute(exec, ref failure);
        }
        exec.coroutine = waiting;
    }

    public override string ToString() => $"Defer block: {ip} {max_ip}";

    void Execute(VM.ExecState exec, ref Exception? failure)
    {
        var vm = frm.vm;
        var running = vm.running;
        int before = exec.ip, regions = exec.regions.Count, frames = exec.frames.Count;
        var stack = exec.stack;
        exec.ip = ip;
        exec.stack = frm._stack;
        exec.regions.Push(new(frm, null, ip, max_ip));
        frm.fb.deferring++;
        try
        {
            var status = vm.Execute(exec, regions);
            if (status != BHS.SUCCESS)
                throw new Exception("Defer execution invalid status: " + status);
        }
        catch (Exception caught) when (vm.Locate(caught))
        {
            vm.running = running;
            VM.Keep(ref failure, caught);
        }
        exec.Leave(frm, frames, ref failure);
        frm.fb.deferring--;
        exec.regions.Resize(regions);
        exec.ip = before;
        exec.stack = stack;
    }
}

/// <summary>A block with its own ExecState, which stores the address, the stack and the open calls of its code.</summary>
abstract class StrandBlock : Coroutine, IDeferSupport
{
    internal readonly VM.ExecState exec = new();
    readonly List<DeferBlock> defers = [];

    public void RegisterDefer(DeferBlock block) => defers.Add(block);

    /// <summary>Runs the code of the block until it waits or ends.</summary>
    protected BHS Run(VM.Frame frame, VM.ExecState outer)
    {
        exec.outer = outer;
        return frame.vm.Execute(exec);
    }

    protected void Init(VM.Frame frame, ValStack stack, int min, int max)
    {
        exec.ip = min;
        exec.stack = stack;
        exec.regions.Push(new(frame, this, min, max));
    }

    public override void Cleanup(VM.Frame frame, VM.ExecState outer)
    {
        Exception? failure = null;
        var (vm, before) = (frame.vm, frame.vm.running);
        exec.outer = outer;
        vm.running = exec;
        exec.Leave(frame, 0, ref failure);
        DeferBlock.ExitScope(defers, exec, ref failure);
        exec.regions.Resize(0);
        vm.running = before;
        if (failure != null)
            ExceptionDispatchInfo.Throw(failure);
    }
}

sealed class SeqBlock : StrandBlock
{
    /// <summary>Prepares the block for the code from "min" to "max". The block uses the stack of the code around it.</summary>
    public new void Init(VM.Frame frame, ValStack stack, int min, int max) => base.Init(frame, stack, min, max);

    public override void Tick(VM.Frame frame, VM.ExecState outer, ref BHS status)
    {
        status = Run(frame, outer);
        outer.ip = exec.ip;
    }
}

sealed class ParalBranchBlock : StrandBlock
{
    readonly ValStack stack = new(32);
    int min_ip, max_ip;

    public void Init(VM.Frame frame, int min, int max)
    {
        (min_ip, max_ip) = (min, max);
        Init(frame, stack, min, max);
    }

    public override void Tick(VM.Frame frame, VM.ExecState outer, ref BHS status)
    {
        status = Run(frame, outer);
        if (status == BHS.SUCCESS)
            outer.ip = exec.ip > min_ip && exec.ip < max_ip ? max_ip + 1 : exec.ip;
    }

    public override void Cleanup(VM.Frame frame, VM.ExecState outer)
    {
        try
        {
            base.Cleanup(frame, outer);
        }
        finally
        {
            while (stack.Count > 0)
                stack.Pop().Release();
        }
    }
}

abstract class BranchyBlock : Coroutine, IDeferSupport
{
    readonly List<DeferBlock> defers = [];
    protected int min_ip, max_ip;

    internal readonly List<Coroutine> branches = [];

    public void Init(int min, int max) => (min_ip, max_ip) = (min, max);

    public void RegisterDefer(DeferBlock block) => defers.Add(block);

    /// <summary>Cancels the branches that have not ended, then runs the deferred code of the block.</summary>
    public override void Cleanup(VM.Frame frame, VM.ExecState exec)
    {
        Exception? failure = null;
        foreach (var branch in branches)
            CoroutinePool.Del(frame, exec, branch, ref failure);
        branches.Clear();
        DeferBlock.ExitScope(defers, exec, ref failure);
        if (failure != null)
            ExceptionDispatchInfo.Throw(failure);
    }

    protected void End(VM.Frame frame, VM.ExecState exec, int branch)
    {
        var ended = branches[branch];
        branches.RemoveAt(branch);
        CoroutinePool.Del(frame, exec, ended);
    }

    protected void LeaveTo(VM.ExecState exec)
    {
        if (exec.ip > min_ip && exec.ip < max_ip)
            exec.ip = max_ip + 1;
    }
}

/// <summary>The block "paral". It ends when one of its branches has ended.</summary>
sealed class ParalBlock : BranchyBlock
{
    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        exec.ip = min_ip;
        status = BHS.RUNNING;
        for (int i = 0; i < branches.Count; i++)
        {
            branches[i].Tick(frame, exec, ref status);
            if (status == BHS.RUNNING)
                continue;
            End(frame, exec, i);
            LeaveTo(exec);
            return;
        }
    }
}

/// <summary>The block "paral_all". It ends when all of its branches have ended.</summary>
sealed class ParalAllBlock : BranchyBlock
{
    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        exec.ip = min_ip;
        for (int i = 0; i < branches.Count;)
        {
            branches[i].Tick(frame, exec, ref status);
            if (frame.IsReleased || exec.ip < min_ip - 1 || exec.ip > max_ip + 1)
            {
                End(frame, exec, i);        // the branch has left the block, for example with "return"
                status = BHS.SUCCESS;
                return;
            }
            if (status == BHS.RUNNING)
            {
                i++;
                continue;
            }
            End(frame, exec, i);
            if (status == BHS.FAILURE)
                return;
        }
        if (branches.Count == 0)
            LeaveTo(exec);
        else
            status = BHS.RUNNING;
    }
}
