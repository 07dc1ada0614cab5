namespace Korvel.Vosk;

/// <summary>Shows where an attack will come, and then the attack.</summary>
public sealed class WarningIndicator : Component
{
    /// <summary>How long it can be seen after the warning.</summary>
    const float Afterwards = 3;

    [Authored] ParticleSystem[] _warningPrepare = [], _warningAction = [];
    [Authored] ParticleSystem _mainParticle = null!;

    public bool IsPlaying => _mainParticle.IsPlaying;

    public void SetPosition(Vector3 position) => Transform.Position = position;

    public void Play(float warnTime)
    {
        _mainParticle.Lifetime = warnTime + Afterwards;
        foreach (var part in _warningPrepare)
            part.Lifetime = warnTime;
        foreach (var part in _warningAction)
            part.StartDelay = warnTime;
        _mainParticle.Play();
    }
}
