using System.Runtime.CompilerServices;
using Korvel.Logs;

namespace Korvel.Vosk.Tests;

/// <summary>Hides the log of the game, except for errors.</summary>
static class QuietLog
{
    [ModuleInitializer]
    internal static void Begin() => Log.Sink = static (line, isError) =>
    {
        if (isError)
            Console.Error.Write(line);
    };
}
