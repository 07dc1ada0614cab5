namespace Korvel.Engine;

/// <summary>Random numbers for everything that affects the game. With the same seed, a fight runs in the same way again.</summary>
public static class Dice
{
    static SeededRandom Source => Host.Current.Random;

    /// <summary>Position in the sequence of random numbers. Set it back to get the same numbers again.</summary>
    public static ulong State
    {
        get => Source.State;
        set => Source.State = value;
    }

    public static void Seed(int seed) => Source.State = (uint)seed;

    /// <summary>Returns a random whole number that is at least a and less than b.</summary>
    public static int Int(int a, int b) => b <= a ? a : Source.Next(a, b);

    /// <summary>Returns a random number from a to b, both included.</summary>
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
