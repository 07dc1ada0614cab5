/*
 * Provides small value types for colours, rectangles and boxes, a curve through timed points, and
 * random numbers for a host. The geometry and colour types return new values instead of changing
 * themselves. Dice keeps no state of its own: it draws from the current host's SeededRandom, so
 * the order and number of draws decide every later result.
 */
using System.Globalization;
using System.Numerics;

namespace Korvel.Engine;

/// <summary>A colour as four numbers that nothing clamps.</summary>
public record struct Colour(float R, float G, float B, float A = 1)
{
    public static readonly Colour White = new(1, 1, 1), Black = new(0, 0, 0), Clear = new(0, 0, 0, 0);

    public static Colour Lerp(Colour from, Colour to, float factor)
    {
        factor = Maths.Clamp01(factor);
        return new(from.R + (to.R - from.R) * factor, from.G + (to.G - from.G) * factor,
            from.B + (to.B - from.B) * factor, from.A + (to.A - from.A) * factor);
    }

    public readonly Colour WithAlpha(float alpha) => this with { A = alpha };

    /// <summary>RRGGBB or RRGGBBAA, with or without a number sign.</summary>
    public static bool TryParse(ReadOnlySpan<char> text, out Colour colour)
    {
        // Stays the result when parsing fails, so a caller that ignores the return value gets
        // white.
        colour = White;
        if (text.StartsWith("#"))
            text = text[1..];
        if (text.Length is not (6 or 8) || !uint.TryParse(text, NumberStyles.HexNumber, CultureInfo.InvariantCulture, out uint bits))
            return false;
        // Six digits fill only 24 bits; shifting them up makes room for an opacity of 255.
        if (text.Length == 6)
            bits = bits << 8 | 0xFF;
        colour = new((bits >> 24) / 255f, (bits >> 16 & 255) / 255f, (bits >> 8 & 255) / 255f, (bits & 255) / 255f);
        return true;
    }

    /// <summary>Eight upper-case digits, RRGGBBAA.</summary>
    public readonly string ToHex()
    {
        return $"{Byte(R):X2}{Byte(G):X2}{Byte(B):X2}{Byte(A):X2}";

        // Clamps first, so 1.5 is written as FF and each part keeps to two digits.
        static int Byte(float part) => (int)MathF.Round(Maths.Clamp01(part) * 255);
    }
}

/// <summary>An upright rectangle; x and y are its lower left corner.</summary>
public record struct Rect(float X, float Y, float Width, float Height)
{
    public readonly float Right => X + Width;

    public readonly float Top => Y + Height;

    public readonly Vector2 Centre => new(X + Width / 2, Y + Height / 2);

    /// <summary>
    /// Left and lower edges belong to the rectangle, right and top edges do not, so a point on the
    /// border of two neighbours is in only one.
    /// </summary>
    public readonly bool Contains(Vector2 point) => point.X >= X && point.X < Right && point.Y >= Y && point.Y < Top;

    /// <summary>
    /// Rectangles that merely share an edge do not overlap.
    /// </summary>
    public readonly bool Overlaps(in Rect other) => other.X < Right && other.Right > X && other.Y < Top && other.Top > Y;
}

/// <summary>A box along the axes.</summary>
public record struct Box(Vector3 Min, Vector3 Max)
{
    /// <summary>
    /// Min above Max marks a box without content; including any box in it returns that box's own
    /// corners.
    /// </summary>
    public static readonly Box Empty = new(new(float.MaxValue), new(float.MinValue));

    public readonly Vector3 Centre => (Min + Max) / 2;

    public readonly Vector3 Size => Max - Min;

    public readonly Vector3 Extents => Size / 2;

    public readonly Box Including(Vector3 point) => new(Vector3.Min(Min, point), Vector3.Max(Max, point));

    public readonly Box Including(in Box box) => new(Vector3.Min(Min, box.Min), Vector3.Max(Max, box.Max));
}

/// <summary>A value over time: points joined by smooth curves, level beyond its ends.</summary>
public sealed class Curve(params (float Time, float Value)[] points)
{
    public static readonly Curve Linear = new((0, 0), (1, 1));

    public IReadOnlyList<(float Time, float Value)> Points => points;

    public float Evaluate(float time)
    {
        if (points.Length == 0)
            return 0;
        if (time <= points[0].Time)
            return points[0].Value;
        // Expects points in order of time. If two share a time, the value jumps there to the later
        // one.
        for (int i = 1; i < points.Length; i++)
        {
            var (from, to) = (points[i - 1], points[i]);
            if (time < to.Time)
            {
                // Cannot divide by zero: time is at least from.Time here and less than to.Time.
                float t = (time - from.Time) / (to.Time - from.Time);
                // With three or more points each piece starts and ends level: a quarter of the way
                // in time gives 0.15625 of the way in value.
                return points.Length == 2 ? from.Value + (to.Value - from.Value) * t
                    : from.Value + (to.Value - from.Value) * t * t * (3 - 2 * t);
            }
        }
        return points[^1].Value;
    }
}

/// <summary>The one source of chance for everything in a host, so that a run can be repeated from its seed.</summary>
public static class Dice
{
    /// <summary>
    /// Looked up on each use, so the numbers follow whichever host is current.
    /// </summary>
    static SeededRandom Source => Host.Current.Random;

    /// <summary>Put back, the same numbers come again.</summary>
    public static ulong State
    {
        get => Source.State;
        set => Source.State = value;
    }

    public static void Seed(int seed) => Source.State = (uint)seed;

    /// <summary>From a up to, but not, b.</summary>
    public static int Int(int a, int b) => b <= a ? a : Source.Next(a, b);

    /// <summary>From a to b, both included.</summary>
    public static float Float(float a = 0, float b = 1) => a + (b - a) * (Source.Next(1 << 24) / (float)((1 << 24) - 1));

    public static Vector3 OnSphere()
    {
        // An evenly drawn height spreads points evenly over the surface. Max guards the root
        // against a rounding error below 0.
        float y = Float(-1, 1), angle = Float(0, MathF.Tau), ring = MathF.Sqrt(MathF.Max(0, 1 - y * y));
        return new(ring * MathF.Cos(angle), y, ring * MathF.Sin(angle));
    }

    /// <summary>
    /// Volume grows with the cube of the radius, so the cube root keeps points from crowding at the
    /// centre: 0.125 gives radius 0.5.
    /// </summary>
    public static Vector3 InSphere() => OnSphere() * MathF.Cbrt(Float());

    public static Vector2 InCircle()
    {
        // Area grows with the square of the radius, hence the square root: 0.25 gives 0.5.
        float angle = Float(0, MathF.Tau), radius = MathF.Sqrt(Float());
        return new(radius * MathF.Cos(angle), radius * MathF.Sin(angle));
    }

    public static Quaternion Rotation()
    {
        // Drawn before the two numbers for the axis; swapping them would change the rotation a
        // seed gives. Doubled below, it covers a full turn.
        float angle = Float(0, 180);
        return Maths.AngleAxis(angle * 2, OnSphere());
    }
}
