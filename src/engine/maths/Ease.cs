/*
 * Computes easing curves from one formula per family. At works out family and variant from the
 * enum number, and In supplies the accelerating shape, which At mirrors or halves for the other
 * variants.
 */
namespace Korvel.Engine;

/// <summary>How a value speeds up and slows down on its way to the end value. Do not change the order: scripts use the numbers.</summary>
public enum Ease
{
    /// <summary>
    /// From InSine on, except for Flash, members come in threes: In, Out, InOut. At relies on this.
    /// </summary>
    Unset, Linear, InSine, OutSine, InOutSine, InQuad, OutQuad, InOutQuad, InCubic, OutCubic, InOutCubic, InQuart, OutQuart,
    InOutQuart, InQuint, OutQuint, InOutQuint, InExpo, OutExpo, InOutExpo, InCirc, OutCirc, InOutCirc, InElastic, OutElastic,
    InOutElastic, InBack, OutBack, InOutBack, InBounce, OutBounce, InOutBounce, Flash, InFlash, OutFlash, InOutFlash,
}

public static class Easing
{
    const float Overshoot = 1.70158f;

    /// <summary>Returns the progress of an animation. Time and progress go from 0 to 1, but the progress can overshoot.</summary>
    public static float At(this Ease ease, float t)
    {
        if (ease is Ease.Linear or Ease.Flash)
            return t;
        // The same curve as OutQuad: 0.5 gives 0.75.
        if (ease is Ease.Unset)
            return t * (2 - t);
        // The last three share the Quad curves, so OutFlash becomes OutQuad.
        if (ease >= Ease.InFlash)
            ease = Ease.InQuad + (ease - Ease.InFlash);
        // InOutCubic is 8 after InSine: 8 / 3 * 3 is 6, which is InCubic, and the remainder 2
        // picks the last case.
        var family = Ease.InSine + (ease - Ease.InSine) / 3 * 3;
        return ((ease - Ease.InSine) % 3) switch
        {
            0 => In(family, t),
            1 => 1 - In(family, 1 - t),
            _ => t < 0.5f ? In(family, t * 2) / 2 : 1 - In(family, 2 - t * 2) / 2,
        };
    }

    /// <summary>
    /// Expo and Elastic fix both ends, because 2 to the power of -10 is about 0.001, not 0.
    /// </summary>
    static float In(Ease family, float t) => family switch
    {
        Ease.InSine => 1 - MathF.Cos(t * MathF.PI / 2),
        Ease.InQuad => t * t,
        Ease.InCubic => t * t * t,
        Ease.InQuart => t * t * t * t,
        Ease.InQuint => t * t * t * t * t,
        Ease.InExpo => t <= 0 ? 0 : t >= 1 ? 1 : MathF.Pow(2, 10 * (t - 1)),
        Ease.InCirc => 1 - MathF.Sqrt(MathF.Max(0, 1 - t * t)),
        Ease.InElastic => t <= 0 ? 0 : t >= 1 ? 1 : -MathF.Pow(2, 10 * (t - 1)) * MathF.Sin((t - 1 - 0.075f) * MathF.Tau / 0.3f),
        Ease.InBack => t * t * ((Overshoot + 1) * t - Overshoot),
        _ => 1 - Bounce(1 - t),
    };

    /// <summary>
    /// Four arcs that meet at 1, since 2.75 squared is 7.5625.
    /// </summary>
    static float Bounce(float t) => t switch
    {
        < 1 / 2.75f => Arc(t),
        < 2 / 2.75f => Arc(t - 1.5f / 2.75f) + 0.75f,
        < 2.5f / 2.75f => Arc(t - 2.25f / 2.75f) + 0.9375f,
        _ => Arc(t - 2.625f / 2.75f) + 0.984375f,
    };

    static float Arc(float t) => 7.5625f * t * t;
}
