// Creates the coroutines that run script blocks, such as "paral".
namespace quill;

public sealed partial class VM
{
    /// <summary>Creates the coroutine for the block at the current address. Returns null for deferred code, which runs later.</summary>
    static Coroutine? VisitBlock(ExecState exec, Frame frame, IDeferSupport? defer_support)
    {
        int ip = exec.ip;
        var coroutine = TryMakeBlockCoroutine(ref ip, frame, exec, out int size, defer_support);
        exec.ip = ip;
        if (coroutine is BranchyBlock group)
            Fill(group, ip, ip + size, frame, exec);
        return coroutine;
    }

    /// <summary>Adds the branches of a "paral" block. A branch can be another such block.</summary>
    static void Fill(BranchyBlock group, int ip, int end, Frame frame, ExecState exec)
    {
        while (ip < end)
        {
            ip++;
            var branch = TryMakeBlockCoroutine(ref ip, frame, exec, out int size, group);
            if (branch == null)
                continue;
            group.branches.Add(branch);
            if (branch is BranchyBlock inner)
                Fill(inner, ip, ip + size, frame, exec);
            ip += size;
        }
    }

    static Coroutine? TryMakeBlockCoroutine(ref int ip, Frame frame, ExecState exec, out int size, IDeferSupport? defer_support)
    {
        var code = frame.code.Bytes;
        var type = (BlockType)code[ip + 1];
        size = code[ip + 2] | code[ip + 3] << 8;
        ip += 3;
        int min = ip + 1, max = ip + size;
        switch (type)
        {
            case BlockType.SEQ when defer_support is BranchyBlock:
                var branch = CoroutinePool.New<ParalBranchBlock>(frame.vm);
                branch.Init(frame, min, max);
                return branch;
            case BlockType.SEQ:
                var sequence = CoroutinePool.New<SeqBlock>(frame.vm);
                sequence.Init(frame, exec.stack, min, max);
                return sequence;
            case BlockType.DEFER:
                defer_support!.RegisterDefer(new(frame, min, max));
                ip = max;
                return null;
            case BlockType.PARAL or BlockType.PARAL_ALL:
                BranchyBlock group = type == BlockType.PARAL
                    ? CoroutinePool.New<ParalBlock>(frame.vm) : CoroutinePool.New<ParalAllBlock>(frame.vm);
                group.Init(min, max);
                return group;
            default:
                throw new Exception("Not supported block type: " + type);
        }
    }
}
