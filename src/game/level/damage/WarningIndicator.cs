namespace Korvel.Vosk;

/// <summary>A sign that warns the player of an attack. It disappears when the attack begins, except for its particles.</summary>
public sealed class WarningIndicator : Component
{
    /// <summary>Seconds for which the particles stay visible after the attack has begun.</summary>
    const float Afterwards = 3;

    [Authored] ParticleSystem[] _warningPrepare = [], _warningAction = [];
    [Authored] ParticleSystem _mainParticle = null!;

    /// <summary>Object whose size shows how much time is left.</summary>
    [Authored] Transform? _clock;
    [Authored] float _clockBegins = 0.05f, _clockEnds = 1.15f;

    float _warnTime, _passed;

    /// <summary>True until the attack begins.</summary>
    public bool IsWarning => _passed < _warnTime;

    public bool IsPlaying => _mainParticle.IsPlaying;

    public void SetPosition(Vector3 position) => Transform.Position = position;

    public void Play(float warnTime)
    {
        (_warnTime, _passed) = (warnTime, 0);
        ShowShapes(true);
        _mainParticle.Lifetime = warnTime + Afterwards;
        foreach (var part in _warningPrepare)
            part.Lifetime = warnTime;
        foreach (var part in _warningAction)
            part.StartDelay = warnTime;
        _mainParticle.Play();
    }

    protected override void OnUpdate()
    {
        if (!IsWarning)
            return;
        _passed += Clock.DeltaTime;
        if (_clock.IsAlive())
            _clock.LocalScale = new(_clockBegins + (_clockEnds - _clockBegins) * Math.Min(1, _passed / _warnTime));
        if (!IsWarning)
            ShowShapes(false);
    }

    void ShowShapes(bool show)
    {
        foreach (var shape in GetComponentsInChildren<Renderer>(inactive: true))
            shape.Enabled = show;
    }
}
