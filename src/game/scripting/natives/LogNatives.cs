// What scripts say and draw for whoever works on them.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class LogNatives
{
    public static void EngineLog(string msg) => Log.Info(msg);

    public static void Error(VM.Frame frame, string msg) => Log.Error(msg + "\n" + frame.vm.DescribeCalls());

    /// <summary>Does nothing; it stands for a message while a script is written.</summary>
    [Named("Debug", "Warn")]
    public static void Ignore(string msg) { }

    public static void Throw(string msg) => throw new Exception(msg);

    public static void DebugStacktrace(VM.Frame frame) => Log.Error(frame.vm.DescribeCalls());

    /// <summary>A place for a debugger to stop at.</summary>
    public static void DebugBreak() { }

    /// <summary>A line that a person sees while working on a level.</summary>
    public static void DebugDrawLine(Vector3 a, Vector3 b, Color? color = null, float time = 0)
    {
        var line = new SceneObject("Debug line").AddComponent<LineView>();
        line.StartColor = line.EndColor = color ?? Color.White;
        line.Count = 2;
        (line[0], line[1]) = (a, b);
        // What is destroyed at the end of this frame has been drawn in it.
        EngineObject.Destroy(line.Object, time);
    }

    /// <summary>Draws a level circle around a point.</summary>
    public static void DebugDrawCircle(Vector3 p, float r)
    {
        for (int angle = 0; angle < 360; angle += 20)
            DebugDrawLine(At(angle), At(angle + 20));

        Vector3 At(int angle) => p + Vector3.Transform(Vector3.UnitX, Maths.AngleAxis(-angle, Vector3.UnitY)) * r;
    }
}
