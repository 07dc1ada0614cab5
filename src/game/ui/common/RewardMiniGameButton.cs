namespace Korvel.Vosk;

/// <summary>Offers a video that multiplies a reward. The factor depends on the moment when the player taps.</summary>
public sealed class RewardMiniGameButton : RewardButton
{
    [Authored] HitGame _miniGame = null!;

    int _shownPower = 1;
    bool _hasToContinue;

    public HitGame MiniGame => _miniGame;

    /// <summary>The factor for the reward, at least 1.</summary>
    public int Power => Math.Max(_miniGame.Power, 1);

    public Func<int, long> CalculateRewardFunc { get; private set; } = power => power;

    /// <param name="calculate">Multiplies the reward by a factor, such as 3, and returns the result.</param>
    public void SetCalculateRewardFunc(Func<int, long> calculate)
    {
        CalculateRewardFunc = calculate;
        ShowOffer();
    }

    public void Stop() => _miniGame.Stop();

    protected override void Init()
    {
        // The arrow has to stop when the finger touches the button. Clicked is raised later, when the finger is lifted.
        bool wasPlaying = false;
        var finger = _button.Object.AddComponent<PointerListener>();
        finger.Pressed += _ =>
        {
            wasPlaying = _miniGame.IsPlaying;
            Stop();
        };
        finger.Released += _ => _hasToContinue = wasPlaying;         // after a tap, Clicked is raised next and sets _hasToContinue to false
        _button.Clicked.Add(() =>
        {
            _hasToContinue = false;
            Stop();                         // a finger has already stopped the mini game, but a script can raise Clicked without a finger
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
        if (_hasToContinue)
            _miniGame.Continue();
        _hasToContinue = false;
        if (!_miniGame.IsPlaying || Power == _shownPower)
            return;
        _shownPower = Power;
        ShowOffer();
    }

    void ShowOffer() => SetText($"+{UiText.Number(CalculateRewardFunc(_shownPower))} <sprite=0>");
}
