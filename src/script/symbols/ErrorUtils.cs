namespace quill;

public readonly record struct SourcePos(int line, int column)
{
    public override string ToString() => $"{line}:{column}";
}

public readonly record struct SourceRange(SourcePos start, SourcePos end)
{
    public override string ToString() => $"{start}..{end}";
}

public static class ErrorUtils
{
    const int Longest = 200;

    /// <summary>Adds the position in the source to a message. Leaves out the middle of a long message.</summary>
    public static string MakeMessage(string file, SourceRange range, string message)
    {
        if (message.Length > Longest)
            message = $"{message[..(Longest / 2)]}...{message[^(Longest / 2)..]}";
        return $"{file}@({range.start.line},{range.start.column}) : {message}";
    }

    /// <summary>Returns a message for an error whose position in the source is unknown.</summary>
    public static string MakeMessage(Symbol? symbol, string message) => MakeMessage("", default, message);
}

/// <summary>An error in a declaration, for example a name that already exists.</summary>
public sealed class SymbolError(Symbol? symbol, string text) : Exception(ErrorUtils.MakeMessage(symbol, text))
{
    public Symbol? symbol { get; } = symbol;

    public string text { get; } = text;
}

public static class Util
{
    public delegate void LogCb(string text);

    public static LogCb Debug { get; set; } = DefaultDebug;

    public static LogCb Error { get; set; } = DefaultError;

    public static void Verify(bool condition)
    {
        if (!condition)
            throw new Exception();
    }

    public static void Verify(bool condition, string message)
    {
        if (!condition)
            throw new Exception(message);
    }

    public static void DefaultDebug(string text) => Console.WriteLine("[DBG] " + text);

    public static void DefaultError(string text) => Console.WriteLine("[ERR] " + text);
}
