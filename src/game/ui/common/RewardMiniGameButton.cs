namespace Korvel.Vosk;

/// <summary>A video multiplies a reward; by how much, the arrow of a small game says at the moment of the click.</summary>
public sealed class RewardMiniGameButton : RewardButton
{
    [Authored] HitGame _miniGame = null!;

    int _shownPower = 1;

    /// <summary>The finger that held the arrow was lifted: without a click in the same frame it lay elsewhere by then, and the arrow moves on.</summary>
    bool _isLetGo;

    public HitGame MiniGame => _miniGame;

    /// <summary>A watched video always counts, even when the arrow stands between two sectors.</summary>
    public int Power => Math.Max(_miniGame.Power, 1);

    public Func<int, long> CalculateRewardFunc { get; private set; } = power => power;

    /// <summary>What the reward is at a power, to be shown on the button.</summary>
    public void SetCalculateRewardFunc(Func<int, long> calculate)
    {
        CalculateRewardFunc = calculate;
        ShowOffer();
    }

    public void Stop() => _miniGame.Stop();

    protected override void Init()
    {
        // What the arrow points at under his finger counts, not what it has come to when he lifts it.
        bool wasPlaying = false;
        var finger = _button.Object.AddComponent<PointerListener>();
        finger.Pressed += _ =>
        {
            wasPlaying = _miniGame.IsPlaying;
            Stop();
        };
        finger.Released += _ => _isLetGo = wasPlaying;
        _button.Clicked.Add(() =>
        {
            _isLetGo = false;
            Stop();                         // a key has not pressed it before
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
        if (_isLetGo)
            _miniGame.GoOn();
        _isLetGo = false;
        if (!_miniGame.IsPlaying || Power == _shownPower)
            return;
        _shownPower = Power;
        ShowOffer();
    }

    void ShowOffer() => SetText($"+{UiText.Number(CalculateRewardFunc(_shownPower))} <sprite=0>");
}
