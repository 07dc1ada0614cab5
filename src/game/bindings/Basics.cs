// Log, time, chance, numbers, pointer.
using Korvel.Logs;
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class Basics
{
    public static void EngineLog(string msg) => Log.Info(msg);

    /// <summary>For while a script is written; it leaves no line.</summary>
    [Named("Debug", "Warn")]
    public static void Ignore(string msg) { }

    /// <summary>A place for a debugger to stop at.</summary>
    public static void DebugBreak() { }

    public static void Error(VM.Frame frame, string msg) => Log.Error(msg + "\n" + frame.DescribeCalls());

    public static void DebugStacktrace(VM.Frame frame) => Log.Error(frame.DescribeCalls());

    public static void Throw(string msg) => throw new Exception(msg);

    public static void SetTimeScale(float value) => TimeService.Instance!.SetTimeScale(value);

    public static float GetTimeScale() => Clock.Scale;

    public static float BaseTimeScale() => TimeService.Instance!.BaseTimeScale;

    public static float Time() => Clock.Time;

    public static float UnscaledTime() => Clock.UnscaledTime;

    public static float FixedTime() => Clock.PhysicsTime;

    public static float Dt() => TimeService.Instance!.DeltaTime;

    public static float UnscaledDt() => TimeService.Instance!.UnscaledDeltaTime;

    public static float FixedDt() => TimeService.Instance!.FixedDeltaTime;

    public static int GetFrameCount() => Clock.FrameCount;

    public static float Rand() => Dice.Float();

    public static float RandomRange(float from, float to) => Dice.Float(from, to);

    public static int RandomRangeInt(int from, int to) => Dice.Int(from, to);

    public static Vector3 RandomSphere() => Dice.InSphere();

    public static Vector2 RandomCircle() => Dice.InCircle();

    public static Coroutine Wait(VM vm, float sec) => CoroutinePool.New<SecondsWait>(vm).For(sec);

    public static Coroutine WaitUnscaled(VM vm, float sec) => CoroutinePool.New<SecondsWait>(vm).For(sec, unscaled: true);

    public static float Mathf_Abs(float value) => MathF.Abs(value);

    public static float Mathf_Sign(float value) => Maths.Sign(value);

    public static int Mathf_AbsInt(int value) => Math.Abs(value);

    public static float Mathf_DeltaAngle(float a, float b) => Maths.DeltaAngle(a, b);

    public static float Mathf_Max(float a, float b) => a > b ? a : b;

    public static float Mathf_Min(float a, float b) => a < b ? a : b;

    public static int Math_Min(int a, int b) => Math.Min(a, b);

    public static int Math_Clamp(int value, int min, int max) => Math.Clamp(value, min, max);

    public static float Float_Lerp(float a, float b, float current) => Maths.Lerp(a, b, current);

    public static float Float_InverseLerp(float a, float b, float current) => Maths.InverseLerp(a, b, current);

    public static float Float_Max() => float.MaxValue;

    public static float Float_Sqrt(float f) => MathF.Sqrt(f);

    /// <summary>The lower bound counts first when they cross.</summary>
    public static float Float_Clamp(float value, float min, float max) => value < min ? min : value > max ? max : value;

    public static float Mod(float a, float b) => a % b;

    /// <summary>One digit behind the point.</summary>
    public static string FormatTimer(float seconds) => seconds.ToString("F1");

    public static float EvaluateFunctionNormalized(float value, int easingFunction) => EvaluateFunction(0, 1, value, easingFunction);

    /// <summary>The value itself where there is no such curve.</summary>
    public static float EvaluateFunction(float start, float endV, float value, int easingFunction)
    {
        const int Linear = 22, Spring = 23;
        if (easingFunction is < 0 or 11 or > 32)
            return value;
        float share = easingFunction switch
        {
            Linear => value,
            Spring => Swing(Maths.Clamp01(value)),
            _ => Curves[easingFunction].At(value),
        };
        return start + (endV - start) * share;
    }

    /// <summary>By the numbers that scripts have for them.</summary>
    static readonly Ease[] Curves =
    [
        Ease.InQuad, Ease.OutQuad, Ease.InOutQuad, Ease.InCubic, Ease.OutCubic, Ease.InOutCubic, Ease.InQuart, Ease.OutQuart, Ease.InOutQuart,
        Ease.InQuint, Ease.OutQuint, Ease.Linear, Ease.InOutQuint, Ease.InSine, Ease.OutSine, Ease.InOutSine, Ease.InExpo, Ease.OutExpo, Ease.InOutExpo,
        Ease.InCirc, Ease.OutCirc, Ease.InOutCirc, Ease.Linear, Ease.Linear, Ease.InBounce, Ease.OutBounce, Ease.InOutBounce,
        Ease.InBack, Ease.OutBack, Ease.InOutBack, Ease.InElastic, Ease.OutElastic, Ease.InOutElastic,
    ];

    static float Swing(float t) =>
        (MathF.Sin(t * MathF.PI * (0.2f + 2.5f * t * t * t)) * MathF.Pow(1 - t, 2.2f) + t) * (1 + 1.2f * (1 - t));

    public static bool MouseDown() => Pointer.Current.WentDown;

    public static bool MouseUp() => Pointer.Current.WentUp;

    public static Vector3 MousePosition() => Pointer.Current.Position;

    public static float Screen_Width() => Host.Current.ScreenSize.X;

    public static float Screen_Height() => Host.Current.ScreenSize.Y;
}

/// <summary>The tick of the call already counts its frame. Zero or less ends at once.</summary>
public sealed class SecondsWait : Coroutine
{
    float _left;
    bool _unscaled;

    public SecondsWait For(float seconds, bool unscaled = false)
    {
        (_left, _unscaled) = (seconds, unscaled);
        return this;
    }

    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        if (_left <= 0)
            return;
        var time = TimeService.Instance!;
        _left -= _unscaled ? time.UnscaledDeltaTime : time.DeltaTime;
        status = BHS.RUNNING;
    }
}

/// <summary>Lines that a person sees while working on a level.</summary>
[Natives]
public static class DebugLines
{
    public static void DebugDrawLine(Vector3 a, Vector3 b, Colour? color = null, float time = 0)
    {
        var line = new SceneObject("Debug line").AddComponent<LineView>();
        line.StartColour = line.EndColour = color ?? Colour.White;
        line.Count = 2;
        (line[0], line[1]) = (a, b);
        // What is destroyed at the end of this frame has been drawn in it.
        EngineObject.Destroy(line.Object, time);
    }

    /// <summary>Level, around a point.</summary>
    public static void DebugDrawCircle(Vector3 p, float r)
    {
        for (int angle = 0; angle < 360; angle += 20)
            DebugDrawLine(At(angle), At(angle + 20));

        Vector3 At(int angle) => p + Vector3.Transform(Vector3.UnitX, Maths.AngleAxis(-angle, Vector3.UnitY)) * r;
    }
}
