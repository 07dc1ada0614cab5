namespace Korvel.Engine;

/// <summary>The one source of chance for everything in a host, so that a run can be repeated from its seed.</summary>
public static class Dice
{
    static SeededRandom Source => Host.Current.Random;

    /// <summary>Put back, the same numbers come again.</summary>
    public static ulong State
    {
        get => Source.State;
        set => Source.State = value;
    }

    public static void Seed(int seed) => Source.State = (uint)seed;

    /// <summary>Draws a whole number from a on, below b.</summary>
    public static int Int(int a, int b) => b <= a ? a : Source.Next(a, b);

    /// <summary>Draws a number from a to b, both included.</summary>
    public static float Float(float a = 0, float b = 1) => a + (b - a) * (Source.Next(1 << 24) / (float)((1 << 24) - 1));

    public static Vector3 OnSphere()
    {
        float y = Float(-1, 1), angle = Float(0, MathF.Tau), ring = MathF.Sqrt(MathF.Max(0, 1 - y * y));
        return new(ring * MathF.Cos(angle), y, ring * MathF.Sin(angle));
    }

    public static Vector3 InSphere() => OnSphere() * MathF.Cbrt(Float());

    public static Vector2 InCircle()
    {
        float angle = Float(0, MathF.Tau), radius = MathF.Sqrt(Float());
        return new(radius * MathF.Cos(angle), radius * MathF.Sin(angle));
    }

    public static Quaternion Rotation()
    {
        float angle = Float(0, 180);
        return Maths.AngleAxis(angle * 2, OnSphere());
    }
}
