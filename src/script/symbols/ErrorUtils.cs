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

    /// <summary>Says what is wrong and where; of a long message the middle is left out.</summary>
    public static string MakeMessage(string file, SourceRange range, string message)
    {
        if (message.Length > Longest)
            message = $"{message[..(Longest / 2)]}...{message[^(Longest / 2)..]}";
        return $"{file}@({range.start.line},{range.start.column}) : {message}";
    }

    /// <summary>Native symbols stand in no script, so the position stays empty.</summary>
    public static string MakeMessage(Symbol? symbol, string message) => MakeMessage("", default, message);
}

/// <summary>A fault of the symbol tables.</summary>
public sealed class SymbolError(Symbol? symbol, string text) : Exception(ErrorUtils.MakeMessage(symbol, text))
{
    public Symbol? symbol { get; } = symbol;

    public string text { get; } = text;
}

/// <summary>Checks, and where whoever extends the machine may report; the machine itself reports nothing.</summary>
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
