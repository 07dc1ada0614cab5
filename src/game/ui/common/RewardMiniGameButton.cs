namespace Korvel.Vosk;

[AuthoredRecord]
public sealed class SectorData
{
    /// <summary>Both ends in degrees, in either order.</summary>
    [Authored] public Vector2 Angles;
    [Authored] public int Power;

    public bool Contains(float angle) => angle > MathF.Min(Angles.X, Angles.Y) && angle < MathF.Max(Angles.X, Angles.Y);
}

/// <summary>An arrow swings over sectors; where it is when it stops decides.</summary>
public sealed class HitGame : Component
{
    [Authored] SectorData[] _sectors = [];
    [Authored] Transform _arrow = null!;
    [Authored] float _minArrowLocalAngle = -90, _maxArrowLocalAngle = 90, _speedScaler = 1;

    float _progress;
    int _sign;
    bool _isPlaying;

    public int Power => Array.Find(_sectors, sector => sector.Contains(Angle))?.Power ?? 0;

    float Angle => Maths.Lerp(_minArrowLocalAngle, _maxArrowLocalAngle, _progress);

    /// <summary>Starts the arrow from the middle, at first towards the smaller angle.</summary>
    public void Play() => (_progress, _sign, _isPlaying) = (0.5f, -1, true);

    public void Stop() => _isPlaying = false;

    protected override void OnUpdate()
    {
        if (!_isPlaying)
            return;
        _progress = Maths.Clamp01(_progress + _sign * Clock.DeltaTime * _speedScaler);
        if (_progress is 0 or 1)
            _sign = -_sign;
        _arrow.LocalEuler = new(0, 0, Angle);
    }
}

/// <summary>A video multiplies a reward; by how much, a small game decides.</summary>
public sealed class RewardMiniGameButton : RewardButton
{
    [Authored] HitGame _game = null!;

    Func<long, long> _calculateReward = power => power;
    long _shownPower = -1;

    /// <summary>By how much the reward is multiplied: at least 1, since a watched video always counts.</summary>
    public long Power => Math.Max(_game.Power, 1);

    public void Stop() => _game.Stop();

    public void Begin(Func<long, long> calculateReward)
    {
        _calculateReward = calculateReward;
        Begin();
    }

    protected override void OnCreated()
    {
        base.OnCreated();
        _button.Clicked.Add(_game.Stop);
        _game.Object.SetActive(false);
        _button.Object.SetActive(false);
    }

    protected override void OnRewardLoaded()
    {
        _game.Object.SetActive(true);
        _game.Play();
        _shownPower = -1;
    }

    protected override void OnUpdate()
    {
        if (!_game.Object.ActiveInScene || Power == _shownPower)
            return;
        _shownPower = Power;
        SetText($"{_calculateReward(Power)}<sprite=0>");
    }
}
