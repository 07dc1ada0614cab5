namespace Korvel.Vosk.Core;

/// <summary>
/// The speed of the game: one factor for pauses and slow motion, one that speeds everything up. The times given here count
/// the second one once more.
/// </summary>
public sealed class TimeService : Singleton<TimeService>
{
    float _timeScale = 1;
    bool _isStopped;

    public float BaseTimeScale { get; private set; } = 1;

    public float DeltaTime => Clock.DeltaTime * BaseTimeScale;

    public float UnscaledDeltaTime => Clock.UnscaledDeltaTime * BaseTimeScale;

    public float FixedDeltaTime => Clock.PhysicsStep * BaseTimeScale;

    public float FixedUnscaledDeltaTime => Clock.PhysicsStep * BaseTimeScale;

    /// <summary>While something else has the player's attention; speeds that are set meanwhile count afterwards.</summary>
    public bool IsStopped
    {
        get => _isStopped;
        set
        {
            _isStopped = value;
            Apply();
        }
    }

    public void SetBaseTimeScale(float scale)
    {
        BaseTimeScale = scale;
        Apply();
    }

    public void SetTimeScale(float scale)
    {
        _timeScale = scale;
        Apply();
        AudioOutput.Current.SetPace(scale is > 0 and < 1 ? scale : 1);
    }

    void Apply() => Clock.Scale = _isStopped ? 0 : BaseTimeScale * _timeScale;
}
