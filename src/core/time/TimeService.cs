namespace Korvel.Vosk.Core;

/// <summary>
/// The speed of the game: one factor for pauses and slow motion, one that speeds everything up. The times given here count
/// the second one once more.
/// </summary>
public sealed class TimeService : Singleton<TimeService>
{
    float _timeScale = 1;

    public float BaseTimeScale { get; private set; } = 1;

    public float DeltaTime => Clock.DeltaTime * BaseTimeScale;

    public float UnscaledDeltaTime => Clock.UnscaledDeltaTime * BaseTimeScale;

    public float FixedDeltaTime => Clock.PhysicsStep * BaseTimeScale;

    public float FixedUnscaledDeltaTime => Clock.PhysicsStep * BaseTimeScale;

    public void SetBaseTimeScale(float scale)
    {
        BaseTimeScale = scale;
        Clock.Scale = BaseTimeScale * _timeScale;
    }

    public void SetTimeScale(float scale)
    {
        _timeScale = scale;
        Clock.Scale = BaseTimeScale * _timeScale;
    }
}
