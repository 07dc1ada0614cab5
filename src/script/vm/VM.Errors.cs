using System.Text;

namespace quill;

public sealed partial class VM
{
    /// <summary>A call in a stack trace. The line is 0 if it is unknown.</summary>
    public readonly record struct TraceItem(string file, string func, int line, int ip);

    /// <summary>An error in a script, with the calls that led to it, the innermost first.</summary>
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

        public override string ToString()
        {
            string text = base.ToString();
            return InnerException!.Data[CleanUp] is List<Exception> others ? $"{text}\nand while it cleaned up: {string.Join("\n", others)}" : text;
        }
    }

    /// <summary>Keys of Exception.Data: the calls that led to an error, and the errors that happened during the clean-up after it.</summary>
    const string Calls = "script", CleanUp = "clean-up";

    /// <summary>Adds the list of script calls to an error. Call this in the "when" of a "catch", which runs before any clean-up. Always returns true.</summary>
    internal bool Locate(Exception failure)
    {
        try
        {
            failure.Data[Calls] ??= GetCalls(running);
        }
        catch (Exception)
        {
            // An error in GetCalls must not hide the original error.
        }
        return true;
    }

    /// <summary>Remembers an error until the clean-up has ended. Later errors are added to the first one.</summary>
    internal static void Keep(ref Exception? first, Exception failure)
    {
        if (first == null)
            first = failure;
        else if (first.Data[CleanUp] is List<Exception> others)
            others.Add(new Error(failure));
        else
            first.Data[CleanUp] = new List<Exception> { new Error(failure) };
    }

    /// <summary>Returns the calls that led to the code of a function or block, the innermost first.</summary>
    static List<TraceItem> GetCalls(ExecState? innermost)
    {
        var calls = new List<TraceItem>();
        int ip = innermost?.ip ?? 0;
        for (var strand = innermost; strand != null; strand = strand.outer)
            // The first frame of a fiber is left out. It belongs to no function and only receives the results.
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
            return new("?", "?", 0, 0);                 // a native function, which has no script code
        var function = TryMapIp2Func(frame.module, frame.start_ip);
        return new((function?._module ?? frame.module).name + ".quill", function?.name ?? "?", frame.module.ip2src_line.TryMap(ip), ip);
    }

    /// <summary>Returns the script calls that led to the current native function, as text.</summary>
    public string GetStackTrace() => Error.ToString(GetCalls(running));
}
