using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class LogNatives
{
    public static void EngineLog(string msg) => Log.Info(msg);

    public static void Error(VM.Frame frame, string msg) => Log.Error(msg + "\n" + frame.vm.GetStackTrace());

    /// <summary>Does nothing: the game ignores the debug messages and warnings of scripts.</summary>
    [Named("Debug", "Warn")]
    public static void Ignore(string msg) { }

    public static void Throw(string msg) => throw new Exception(msg);

    public static void DebugStacktrace(VM.Frame frame) => Log.Error(frame.vm.GetStackTrace());

    /// <summary>Does nothing. With a breakpoint here, the debugger stops whenever a script calls this function.</summary>
    public static void DebugBreak() { }

    public static void DebugDrawLine(Vector3 a, Vector3 b, Color? color = null, float time = 0) => ecs.DebugDraw.DrawLine(a, b, color ?? Color.White, time);

    public static void DebugDrawCircle(Vector3 p, float r) => ecs.DebugDraw.DrawCircle(p, r, Color.White);
}
