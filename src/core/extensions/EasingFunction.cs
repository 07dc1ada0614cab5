namespace Korvel.Vosk.Core;

/// <summary>Robert Penner's easing curves and their derivatives. Ease-out curves are calculated from ease-in curves.</summary>
public static partial class EasingFunction
{
    public enum Ease
    {
        EaseInQuad, EaseOutQuad, EaseInOutQuad, EaseInCubic, EaseOutCubic, EaseInOutCubic, EaseInQuart, EaseOutQuart, EaseInOutQuart,
        EaseInQuint, EaseOutQuint, EaseInOutQuint, EaseInSine, EaseOutSine, EaseInOutSine, EaseInExpo, EaseOutExpo, EaseInOutExpo,
        EaseInCirc, EaseOutCirc, EaseInOutCirc, Linear, Spring, EaseInBounce, EaseOutBounce, EaseInOutBounce,
        EaseInBack, EaseOutBack, EaseInOutBack, EaseInElastic, EaseOutElastic, EaseInOutElastic,
    }

    public delegate float Function(float start, float end, float value);

    const float NATURAL_LOG_OF_2 = 0.6931472f;
    const float Overshoot = 1.70158f, OvershootOfHalves = Overshoot * 1.525f;
    const float Period = 0.3f, Phase = Period / 4;

    public static Function? GetEasingFunction(Ease ease) =>
        IsCurve(ease) ? (start, end, value) => start + (end - start) * At(ease, value) : null;

    public static Function? GetEasingFunctionDerivative(Ease ease) =>
        IsCurve(ease) ? (start, end, value) => (end - start) * SlopeAt(ease, value) : null;

    /// <summary>Returns a number between start and end, according to an easing curve.</summary>
    /// <param name="value">The progress from 0 to 1.</param>
    public static float EvaluateFunction(float start, float end, float value, Ease ease) =>
        IsCurve(ease) ? start + (end - start) * At(ease, value) : value;

    public static float EvaluateFunctionNormalized(float value, Ease ease) => EvaluateFunction(0, 1, value, ease);

    static bool IsCurve(Ease ease) => ease is >= Ease.EaseInQuad and <= Ease.EaseInOutElastic;

    /// <summary>Returns the EaseIn version of a curve, and whether the curve itself is EaseIn (0), EaseOut (1) or EaseInOut (2).</summary>
    static (Ease Family, int Way) Split(Ease ease)
    {
        int before = ease > Ease.Spring ? 2 : 0;
        int way = ((int)ease - before) % 3;
        return (ease - way, way);
    }

    static float At(Ease ease, float v)
    {
        if (ease == Ease.Linear)
            return Maths.Clamp01(v);
        if (ease == Ease.Spring)
        {
            float c = Maths.Clamp01(v), left = 1 - c;
            return (MathF.Sin(c * MathF.PI * (0.2f + 2.5f * c * c * c)) * MathF.Pow(left, 2.2f) + c) * (1 + 1.2f * left);
        }
        var (family, way) = Split(ease);
        return way switch
        {
            0 => In(family, v, Overshoot),
            1 => 1 - In(family, 1 - v, Overshoot),
            _ => 2 * v < 1 ? In(family, 2 * v, OvershootOfHalves) / 2 : 1 - In(family, 2 - 2 * v, OvershootOfHalves) / 2,
        };
    }

    static float SlopeAt(Ease ease, float v)
    {
        if (ease == Ease.Linear)
            return 1;
        if (ease == Ease.Spring)
        {
            float c = Maths.Clamp01(v), left = 1 - c;
            float turn = MathF.PI * (0.2f * c + 2.5f * c * c * c * c), turnSlope = MathF.PI * (0.2f + 10 * c * c * c);
            float swing = MathF.Sin(turn) * MathF.Pow(left, 2.2f) + c;
            float swingSlope = MathF.Cos(turn) * turnSlope * MathF.Pow(left, 2.2f) - 2.2f * MathF.Sin(turn) * MathF.Pow(left, 1.2f) + 1;
            return swingSlope * (1 + 1.2f * left) - 1.2f * swing;
        }
        var (family, way) = Split(ease);
        return way switch
        {
            0 => InSlope(family, v, Overshoot),
            1 => InSlope(family, 1 - v, Overshoot),
            _ => InSlope(family, 2 * v < 1 ? 2 * v : 2 - 2 * v, OvershootOfHalves),
        };
    }

    static float In(Ease family, float v, float overshoot) => family switch
    {
        Ease.EaseInQuad => v * v,
        Ease.EaseInCubic => v * v * v,
        Ease.EaseInQuart => v * v * v * v,
        Ease.EaseInQuint => v * v * v * v * v,
        Ease.EaseInSine => 1 - MathF.Cos(v * MathF.PI / 2),
        Ease.EaseInExpo => MathF.Pow(2, 10 * (v - 1)),
        Ease.EaseInCirc => 1 - MathF.Sqrt(1 - v * v),
        Ease.EaseInBounce => 1 - Bounce(1 - v),
        Ease.EaseInBack => v * v * ((overshoot + 1) * v - overshoot),
        _ => v is 0 or 1 ? v : -MathF.Pow(2, 10 * (v - 1)) * MathF.Sin((v - 1 - Phase) * MathF.Tau / Period),
    };

    static float InSlope(Ease family, float v, float overshoot) => family switch
    {
        Ease.EaseInQuad => 2 * v,
        Ease.EaseInCubic => 3 * v * v,
        Ease.EaseInQuart => 4 * v * v * v,
        Ease.EaseInQuint => 5 * v * v * v * v,
        Ease.EaseInSine => MathF.PI / 2 * MathF.Sin(v * MathF.PI / 2),
        Ease.EaseInExpo => 10 * NATURAL_LOG_OF_2 * MathF.Pow(2, 10 * (v - 1)),
        Ease.EaseInCirc => v / MathF.Sqrt(1 - v * v),
        Ease.EaseInBounce => 2 * 7.5625f * BounceAge(1 - v).Age,
        Ease.EaseInBack => v * (3 * (overshoot + 1) * v - 2 * overshoot),
        _ => -MathF.Pow(2, 10 * (v - 1)) * (10 * NATURAL_LOG_OF_2 * MathF.Sin((v - 1 - Phase) * MathF.Tau / Period)
            + MathF.Tau / Period * MathF.Cos((v - 1 - Phase) * MathF.Tau / Period)),
    };

    static float Bounce(float x)
    {
        var (age, floor) = BounceAge(x);
        return 7.5625f * age * age + floor;
    }

    /// <summary>The bounce curve consists of four parabolas. Returns how far x is from the lowest point of its parabola, and how high that point is.</summary>
    static (float Age, float Floor) BounceAge(float x) => x switch
    {
        < 1 / 2.75f => (x, 0),
        < 2 / 2.75f => (x - 1.5f / 2.75f, 0.75f),
        < 2.5f / 2.75f => (x - 2.25f / 2.75f, 0.9375f),
        _ => (x - 2.625f / 2.75f, 0.984375f),
    };
}
