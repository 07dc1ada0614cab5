namespace Korvel.Engine;

/// <summary>The game's time, which changes only between frames. Scaled time runs slower if <see cref="Scale"/> is below 1, and stops at 0.</summary>
public static class Clock
{
    static ClockState State => Host.Current.Clock;

    public static double Time => State.Time;

    /// <summary>Seconds since the last frame, or the length of the step during a physics step. The same holds for <see cref="UnscaledDeltaTime"/>.</summary>
    public static float DeltaTime => State.DeltaTime;

    public static double UnscaledTime => State.UnscaledTime;

    public static float UnscaledDeltaTime => State.UnscaledDeltaTime;

    public static double PhysicsTime => State.PhysicsTime;

    public static float PhysicsStep => State.PhysicsStep;

    public static int FrameCount => State.FrameCount;

    public static float Scale
    {
        get => State.Scale;
        set => State.Scale = MathF.Max(0, value);
    }

    public static int TargetFrameRate
    {
        get => State.TargetFrameRate;
        set => State.TargetFrameRate = value;
    }
}

sealed class ClockState
{
    /// <summary>Seconds by which a wait can end early. Otherwise rounding errors could make a wait of 50 frames take 51.</summary>
    public const double Tolerance = 1e-5;

    public double Time, UnscaledTime, PhysicsTime;
    public float DeltaTime, UnscaledDeltaTime, PhysicsStep;
    public float Scale = 1;
    public int FrameCount, TargetFrameRate = 60;
    double _earned;

    public void Advance(float frameTime)
    {
        FrameCount++;
        UnscaledDeltaTime = frameTime;
        DeltaTime = frameTime * Scale;
        UnscaledTime += frameTime;
        Time += DeltaTime;
        _earned += DeltaTime;
    }

    public int TakePhysicsSteps(int most)
    {
        int steps = (int)(_earned / PhysicsStep + 1e-4);
        _earned -= steps * (double)PhysicsStep;
        return Math.Min(steps, most);
    }
}
