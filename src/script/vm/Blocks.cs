// The blocks of the language that are more than a jump: sequences, parallel groups and deferred code. Each strand of a
// block has an execution state of its own.
namespace quill;

public enum BlockType : byte
{
    FUNC = 0, SEQ = 1, DEFER = 2, PARAL = 3, PARAL_ALL = 4, IF = 7, WHILE = 8, FOR = 9, DOWHILE = 10,
}

/// <summary>Code that runs when its scope is left, however that happens. It cannot wait.</summary>
public readonly record struct DeferBlock(VM.Frame frm, int ip, int max_ip)
{
    /// <summary>The last registered runs first. All run; the first error is raised at the end.</summary>
    public static void ExitScope(List<DeferBlock>? defers, VM.ExecState exec)
    {
        if (defers is not { Count: > 0 })
            return;
        Exception? first = null;
        var waiting = exec.coroutine;
        while (defers.Count > 0)
        {
            var block = defers[^1];
            defers.RemoveAt(defers.Count - 1);
            exec.coroutine = null;
            try
            {
                block.Execute(exec);
            }
            catch (Exception failure)
            {
                first ??= failure;
            }
        }
        exec.coroutine = waiting;
        if (first != null)
            throw first;
    }

    public override string ToString() => $"Defer block: {ip} {max_ip}";

    void Execute(VM.ExecState exec)
    {
        var (before, stack, regions) = (exec.ip, exec.stack, exec.regions.Count);
        exec.ip = ip;
        exec.stack = frm._stack;
        exec.regions.Push(new(frm, null, ip, max_ip));
        frm.fb.deferring++;
        try
        {
            var status = frm.vm.Execute(exec, regions);
            if (status != BHS.SUCCESS)
                throw new Exception("Defer execution invalid status: " + status);
        }
        finally
        {
            frm.fb.deferring--;
            if (exec.coroutine is { } waiting)
            {
                exec.coroutine = null;
                CoroutinePool.Del(frm, exec, waiting);
            }
            exec.regions.Resize(regions);
            (exec.ip, exec.stack) = (before, stack);
        }
    }
}

/// <summary>Code that runs from one address to another with its own strand.</summary>
abstract class StrandBlock : Coroutine, IDeferSupport
{
    protected readonly VM.ExecState exec = new();
    readonly List<DeferBlock> defers = [];

    internal VM.ExecState Exec => exec;

    public void RegisterDefer(DeferBlock block) => defers.Add(block);

    protected void Init(VM.Frame frame, ValStack stack, int min, int max)
    {
        exec.ip = min;
        exec.stack = stack;
        exec.regions.Push(new(frame, this, min, max));
    }

    public override void Cleanup(VM.Frame frame, VM.ExecState outer)
    {
        Exception? first = null;
        if (exec.coroutine is { } waiting)
        {
            exec.coroutine = null;
            CleaningUp.End(frame, exec, waiting, ref first);
        }
        for (int i = exec.frames.Count - 1; i >= 0; i--)
            CleaningUp.Leave(exec.frames[i].Defers, exec, ref first);
        CleaningUp.Leave(defers, exec, ref first);
        for (int i = exec.frames.Count - 1; i >= 0; i--)
            exec.frames[i].Release();
        exec.frames.Resize(0);
        exec.regions.Resize(0);
        if (first != null)
            throw first;
    }
}

/// <summary>Everything that has to be cleaned up is, also when a part of it fails; the first error is kept for the end.</summary>
static class CleaningUp
{
    public static void End(VM.Frame frame, VM.ExecState exec, Coroutine waiting, ref Exception? first)
    {
        try
        {
            CoroutinePool.Del(frame, exec, waiting);
        }
        catch (Exception failure)
        {
            first ??= failure;
        }
    }

    public static void Leave(List<DeferBlock>? defers, VM.ExecState exec, ref Exception? first)
    {
        if (defers is not { Count: > 0 })
            return;
        try
        {
            DeferBlock.ExitScope(defers, exec);
        }
        catch (Exception failure)
        {
            first ??= failure;
        }
    }
}

sealed class SeqBlock : StrandBlock
{
    /// <summary>A sequence shares the operand stack around it.</summary>
    public new void Init(VM.Frame frame, ValStack stack, int min, int max) => base.Init(frame, stack, min, max);

    public override void Tick(VM.Frame frame, VM.ExecState outer, ref BHS status)
    {
        status = frame.vm.Execute(exec, 0);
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
        status = frame.vm.Execute(exec, 0);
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

    /// <summary>The one that is being ticked; stack traces follow it.</summary>
    internal int i;

    internal readonly List<Coroutine> branches = [];

    public void Init(int min, int max) => (min_ip, max_ip, i) = (min, max, 0);

    public void RegisterDefer(DeferBlock block) => defers.Add(block);

    /// <summary>Branches that still run are cancelled, in their order.</summary>
    public override void Cleanup(VM.Frame frame, VM.ExecState exec)
    {
        Exception? first = null;
        foreach (var branch in branches)
            CleaningUp.End(frame, exec, branch, ref first);
        branches.Clear();
        CleaningUp.Leave(defers, exec, ref first);
        if (first != null)
            throw first;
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

/// <summary>The first branch to end ends the block.</summary>
sealed class ParalBlock : BranchyBlock
{
    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        exec.ip = min_ip;
        status = BHS.RUNNING;
        for (i = 0; i < branches.Count; i++)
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

/// <summary>Ends with its last branch.</summary>
sealed class ParalAllBlock : BranchyBlock
{
    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        exec.ip = min_ip;
        for (i = 0; i < branches.Count;)
        {
            branches[i].Tick(frame, exec, ref status);
            if (frame.IsReleased || exec.ip < min_ip - 1 || exec.ip > max_ip + 1)
            {
                End(frame, exec, i);        // it left the block, as a return does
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
