namespace Korvel.Vosk.Bindings;

[Natives]
public static class MathNatives
{
    public static float Rand() => Dice.Float();

    public static float RandomRange(float from, float to) => Dice.Float(from, to);

    public static int RandomRangeInt(int from, int to) => Dice.Int(from, to);

    public static Vector3 RandomSphere() => Dice.InSphere();

    public static Vector2 RandomCircle() => Dice.InCircle();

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

    /// <summary>Limits a value. Unlike Math.Clamp, it does not throw if min is greater than max.</summary>
    public static float Float_Clamp(float value, float min, float max) => value < min ? min : value > max ? max : value;

    public static float Mod(float a, float b) => a % b;

    public static string FormatTimer(float seconds) => seconds.ToString("F1");

    public static float EvaluateFunctionNormalized(float value, int easingFunction) => EvaluateFunction(0, 1, value, easingFunction);

    /// <summary>Interpolates from start to end on an easing curve.</summary>
    /// <param name="value">Progress from 0 to 1.</param>
    public static float EvaluateFunction(float start, float endV, float value, int easingFunction)
    {
        // Scripts use the numbers 0 to 10 and 12 to 32 for easing curves. EasingFunction.Ease has no such gap.
        int curve = easingFunction switch
        {
            < 11 => easingFunction,
            11 => -1,
            _ => easingFunction - 1,
        };
        return EasingFunction.EvaluateFunction(start, endV, value, (EasingFunction.Ease)curve);
    }
}
