namespace Korvel.Vosk;

/// <summary>Offers a video that multiplies a reward. An arrow swings over the factors, and a tap chooses the factor under the arrow.</summary>
public sealed class RewardMiniGameButton : RewardButton
{
    [Authored] HitGame _miniGame = null!;

    int _shownPower = 1;

    /// <summary>True if the player touched the button, but lifted his finger outside it. The arrow has stopped at the touch, and has to move again.</summary>
    bool _isReleased;

    public HitGame MiniGame => _miniGame;

    /// <summary>The factor for the reward. It is at least 1, even if the arrow stands between two sectors.</summary>
    public int Power => Math.Max(_miniGame.Power, 1);

    public Func<int, long> CalculateRewardFunc { get; private set; } = power => power;

    /// <summary>Sets the function that calculates the reward from the factor under the arrow. The button shows this reward.</summary>
    public void SetCalculateRewardFunc(Func<int, long> calculate)
    {
        CalculateRewardFunc = calculate;
        ShowOffer();
    }

    public void Stop() => _miniGame.Stop();

    protected override void Init()
    {
        // Stops the arrow as soon as a finger touches the button. The tap is reported too late, when the finger is lifted.
        bool wasPlaying = false;
        var finger = _button.Object.AddComponent<PointerListener>();
        finger.Pressed += _ =>
        {
            wasPlaying = _miniGame.IsPlaying;
            Stop();
        };
        finger.Released += _ => _isReleased = wasPlaying;
        _button.Clicked.Add(() =>
        {
            _isReleased = false;
            Stop();                         // a key can press the button, too, and then no finger has stopped the arrow
        });
        _miniGame.Hide();
        _button.Object.SetActive(false);
    }

    protected override void OnRewardLoaded()
    {
        base.OnRewardLoaded();
        _miniGame.Show();
        _miniGame.Play();
        _shownPower = -1;
    }

    protected override void OnLateUpdate()
    {
        if (_isReleased)
            _miniGame.Continue();
        _isReleased = false;
        if (!_miniGame.IsPlaying || Power == _shownPower)
            return;
        _shownPower = Power;
        ShowOffer();
    }

    void ShowOffer() => SetText($"+{UiText.Number(CalculateRewardFunc(_shownPower))} <sprite=0>");
}
