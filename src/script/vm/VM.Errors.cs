using System.Text;

namespace quill;

public sealed partial class VM
{
    /// <summary>One call of a stack trace; line 0 is unknown.</summary>
    public readonly record struct TraceItem(string file, string func, int line, int ip);

    /// <summary>Whatever went wrong in a script, with the calls that led there, the innermost first.</summary>
    public sealed class Error(List<TraceItem> trace, Exception cause) : Exception(ToString(trace), cause)
    {
        public List<TraceItem> trace { get; } = trace;

        public static string ToString(List<TraceItem> trace)
        {
            var text = new StringBuilder("\n");
            foreach (var item in trace)
                text.Append($"at {item.func}(..) +{item.ip} in {item.file}:{item.line}\n");
            return text.ToString();
        }
    }

}

public static class FiberTraces
{
    /// <summary>The calls that led to this one, as text.</summary>
    public static string DescribeCalls(this VM.Frame frame) => VM.Error.ToString(frame.fb.GetStackTrace());

    public static List<VM.TraceItem> GetStackTrace(this VM.Fiber fiber)
    {
        var info = new List<VM.TraceItem>();
        try
        {
            var calls = new List<VM.Frame>();
            int ip = -1;
            GetCalls(fiber.exec, calls, 1);
            if (!TryGetTraceInfo(fiber.exec.coroutine, ref ip, calls))
                ip = fiber.exec.ip;
            for (int i = 0; i < calls.Count; i++)
                info.Insert(0, Describe(calls[i], i == calls.Count - 1 ? ip : calls[i + 1].return_ip));
        }
        catch (Exception failure)
        {
            // The trace is for a person; what could be collected is better than a second error.
            info.Add(new("?", failure.Message, 0, 0));
        }
        return info;
    }

    static VM.TraceItem Describe(VM.Frame frame, int ip)
    {
        if (frame.module == null)
            return new("?", "?", 0, ip);
        var function = VM.TryMapIp2Func(frame.module, frame.start_ip);
        return new((function?._module ?? frame.module).name + ".quill", function?.name ?? "?", frame.module.ip2src_line.TryMap(ip), ip);
    }

    /// <summary>Follows the blocks inward to the strand that runs.</summary>
    static bool TryGetTraceInfo(Coroutine? coroutine, ref int ip, List<VM.Frame> calls)
    {
        while (coroutine is BranchyBlock group)
            coroutine = group.i < group.branches.Count ? group.branches[group.i] : null;
        if (coroutine is not StrandBlock strand)
            return false;
        GetCalls(strand.Exec, calls, 0);
        if (!TryGetTraceInfo(strand.Exec.coroutine, ref ip, calls))
            ip = strand.Exec.ip;
        return true;
    }

    static void GetCalls(VM.ExecState exec, List<VM.Frame> calls, int offset)
    {
        for (int i = offset; i < exec.frames.Count; i++)
            calls.Add(exec.frames[i]);
    }
}
