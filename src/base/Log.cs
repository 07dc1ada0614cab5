// Writes lines to the log. Background threads must use InfoSafe and ErrorSafe.
using System.Globalization;
using System.Text;

namespace Korvel.Logs;

public static class Log
{
    /// <summary>Number of characters that the history keeps. When it has twice as many, the older half is removed.</summary>
    const int HistoryLimit = 1 << 20;

    /// <summary>Shown in every line of the log.</summary>
    public static int frameCount, tickCount;

    // Each thread has its own history and handlers, because tests run several games at the same time, each on its own thread.
    [ThreadStatic] static StringBuilder? _history;
    [ThreadStatic] public static Action<string>? OnInfo;
    [ThreadStatic] public static Action<string>? OnError;

    public static StringBuilder history => _history ??= new();

    /// <summary>Shows a line, by default in the terminal. The bool is true for errors.</summary>
    public static Action<string, bool> Sink { get; set; } = Show;

    public static void Info(object? message)
    {
        string line = MakeMsgAndAddToHistory(message);
        Sink(line, false);
        OnInfo?.Invoke(line);
    }

    public static void Error(object? message)
    {
        string line = MakeMsgAndAddToHistory(message);
        Sink(line, true);
        OnError?.Invoke(line);
    }

    public static void InfoSafe(object? message) => Sink(MakeMsg(message).ToString(), false);

    public static void ErrorSafe(object? message) => Sink(MakeMsg(message).ToString(), true);

    public static string MakeMsgAndAddToHistory(object? message)
    {
        string line = MakeMsg(message).ToString();
        var kept = history.Append(line);
        if (kept.Length > HistoryLimit * 2)
            kept.Remove(0, kept.Length - HistoryLimit);
        return line;
    }

    public static StringBuilder MakeMsg(object? message)
    {
        var now = DateTime.Now;
        return new StringBuilder(64)
            .Append(CultureInfo.InvariantCulture, $"{now.Hour}:{now:mm}:{now:ss}.{now:fff} {frameCount}({tickCount}) ")
            .Append(TextOf(message))
            .Append('\n');
    }

    static void Show(string line, bool isError)
    {
        try
        {
            (isError ? Console.Error : Console.Out).Write(line);
        }
        catch (IOException)
        {
            // The terminal is closed, or the disk is full. The game goes on.
        }
    }

    public static bool IsNull(object? obj) => obj is null;

    static string TextOf(object? message)
    {
        try
        {
            return message is null ? "Null" : message.ToString() ?? "";
        }
        catch (NullReferenceException)
        {
            return "Null";
        }
    }
}
