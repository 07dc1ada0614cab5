using System.Runtime.CompilerServices;
using Korvel.Logs;

namespace Korvel.Vosk.Tests;

/// <summary>The game tells each of its steps. Between results only what went wrong is worth reading.</summary>
static class QuietLog
{
    [ModuleInitializer]
    internal static void Begin() => Log.Sink = static (line, isError) =>
    {
        if (isError)
            Console.Error.Write(line);
    };
}
