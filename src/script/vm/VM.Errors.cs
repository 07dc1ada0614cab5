using System.Text;

namespace quill;

public sealed partial class VM
{
    /// <summary>One call of a stack trace; line 0 is unknown.</summary>
    public readonly record struct TraceItem(string file, string func, int line, int ip);

    /// <summary>Whatever went wrong in a script, with the calls that led there, the innermost first.</summary>
    public sealed class Error(List<TraceItem> trace, Exception cause) : Exception(ToString(trace), cause)
    {
        internal Error(Exception cause) : this(cause.Data[Calls] as List<TraceItem> ?? [], cause) { }

        public List<TraceItem> trace { get; } = trace;

        public static string ToString(List<TraceItem> trace)
        {
            var text = new StringBuilder("\n");
            foreach (var item in trace)
                text.Append($"at {item.func}(..) +{item.ip} in {item.file}:{item.line}\n");
            return text.ToString();
        }

        public override string ToString() =>
            InnerException!.Data[CleanUp] is List<Exception> others ? $"{base.ToString()}\nand while it cleaned up: {string.Join("\n", others)}" : base.ToString();
    }

    /// <summary>What an error carries in its data: the calls that led to it, and errors of the clean-up that it brought about.</summary>
    const string Calls = "script", CleanUp = "clean-up";

    /// <summary>
    /// For the filter of whoever catches an error: only then the script still stands where it failed. It always says yes.
    /// </summary>
    internal bool Locate(Exception failure)
    {
        try
        {
            failure.Data[Calls] ??= GetCalls();
        }
        catch (Exception)
        {
            // The trace is for a person; no second error may hide the first.
        }
        return true;
    }

    /// <summary>Keeps an error until everything is cleaned up; the first one takes the others along.</summary>
    internal static void Keep(ref Exception? first, Exception failure)
    {
        if (first == null)
            first = failure;
        else if (first.Data[CleanUp] is List<Exception> others)
            others.Add(new Error(failure));
        else
            first.Data[CleanUp] = new List<Exception> { new Error(failure) };
    }

    /// <summary>The calls that led to what runs now, the innermost first.</summary>
    List<TraceItem> GetCalls()
    {
        var calls = new List<TraceItem>();
        int ip = running?.ip ?? 0;
        for (var strand = running; strand != null; strand = strand.outer)
            // At the bottom of a fiber lies the frame that receives its results.
            for (int i = strand.frames.Count - 1; i >= (strand.outer == null ? 1 : 0); i--)
            {
                var frame = strand.frames[i];
                calls.Add(Describe(frame, ip));
                ip = frame.return_ip;
            }
        return calls;
    }

    static TraceItem Describe(Frame frame, int ip)
    {
        if (frame.module == null)
            return new("?", "?", 0, 0);                 // a native function that was started by itself has no code
        var function = TryMapIp2Func(frame.module, frame.start_ip);
        return new((function?._module ?? frame.module).name + ".quill", function?.name ?? "?", frame.module.ip2src_line.TryMap(ip), ip);
    }

    /// <summary>The calls that led to the native function that asks, as text.</summary>
    public string GetStackTrace() => Error.ToString(GetCalls());
}
