namespace Korvel.Vosk.Core;

/// <summary>Controls the speed of the game, for pauses and slow motion.</summary>
public sealed class TimeService : Singleton<TimeService>
{
    float _timeScale = 1;
    bool _isStopped;

    /// <summary>Always 1, unless a developer speeds up the bot that tests the game.</summary>
    public float BaseTimeScale { get; private set; } = 1;

    public float DeltaTime => Clock.DeltaTime * BaseTimeScale;

    public float UnscaledDeltaTime => Clock.UnscaledDeltaTime * BaseTimeScale;

    public float FixedDeltaTime => Clock.PhysicsStep * BaseTimeScale;

    public float FixedUnscaledDeltaTime => Clock.PhysicsStep * BaseTimeScale;

    /// <summary>Whether the game is paused. A speed that is set during the pause takes effect afterwards.</summary>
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
