// The coins that a level gives, and the offer to triple them by watching a video.

namespace Korvel.Vosk;

public sealed class LevelStockRewardsSection : Component
{
    const int Times = 3;
    const float Rise = 25, RiseSeconds = 0.3f;

    [Authored] SpeedArrowAnimation _animation = null!;
    [Authored] Label _moneyText = null!, _bonusText = null!, _sumRewardText = null!, _rewardButtonClaimText = null!;
    [Authored] RewardButton _rewardButton = null!;

    int _currentMoney, _currentBonus;
    bool _isPrepared;

    /// <summary>Raised after the video, whether the player has earned the reward or not.</summary>
    public event Action? OnRewardShowed;

    public bool RewardIsEnabled { get; private set; } = true;

    public bool RewardIsAvailable => RewardIsEnabled && _rewardButton.ButtonIsVisible;

    public void Init()
    {
        _rewardButtonClaimText.Text = $"{LocalizationHelper.GetTranslationOrTerm("Claim")} x{Times}";
        _rewardButton.SetPlacement("CashMultiply");
        _rewardButton.SetHandler(OnReward);
    }

    /// <summary>Shows new amounts of coins. The numbers on the screen count from the old amounts to the new ones.</summary>
    public void SetMoney(int money, int bonus, float overridenTime = -1)
    {
        var (fromMoney, fromBonus) = (_currentMoney, _currentBonus);
        (_currentMoney, _currentBonus) = (money, bonus);
        Tweens.KillAll(this);
        Tweens.Float(0, 1, overridenTime < 0 ? 1 : overridenTime, part =>
        {
            int nowMoney = Between(fromMoney, money, part), nowBonus = Between(fromBonus, bonus, part);
            _moneyText.Text = $"{nowMoney}";
            _bonusText.Text = $"{nowBonus}";
            _sumRewardText.Text = $"{nowMoney + nowBonus}";
        }).OwnedBy(this);

        static int Between(int from, int to, float part) => (int)MathF.Round(Maths.Lerp(from, to, part));
    }

    public void Animate(int money, int bonus, float overridenTime = -1) => SetMoney(money, bonus, overridenTime);

    public void ApplyReward(int power) => SetMoney(power * _currentMoney, power * _currentBonus);

    /// <summary>Starts to count up the coins, and hides the video button until <see cref="ShowRewardButton"/> is called.</summary>
    public void PrepareForAnimation(int levelMoney, int bonusMoney, float duration)
    {
        if (!_isPrepared)
            Button.AnchoredPosition -= new Vector2(0, Rise);
        _isPrepared = true;
        Group.Alpha = 0;
        SetMoney(levelMoney, bonusMoney, duration);
    }

    public void ShowRewardButton()
    {
        _animation.Play();
        if (!_isPrepared)
            return;
        _isPrepared = false;
        float from = Button.AnchoredPosition.Y;
        Tweens.Float(0, 1, RiseSeconds, part =>
        {
            Button.AnchoredPosition = Button.AnchoredPosition with { Y = from + Rise * part };
            Group.Alpha = part;
        }).OwnedBy(_rewardButton);
    }

    public void DisableRewardButton()
    {
        RewardIsEnabled = false;
        _rewardButton.Object.SetActive(false);
        _animation.Stop();
    }

    public void SetActive(bool isActive) => Transform.GetChild(0).Object.SetActive(isActive);

    /// <summary>Makes coins fly to their counter, which shows the new amount only when they have arrived.</summary>
    public IEnumerator ShowMoneyEffect()
    {
        var counters = UI.GetOrCreate<StockCountersWindow>();
        counters.LockSyncCounters = true;
        counters.Show();
        yield return null;
        yield return counters.FlyCoins();
        counters.LockSyncCounters = false;
        counters.SyncCounters(false);
    }

    protected override void OnDestroyed() => Tweens.KillAll(this);

    RectTransform Button => (RectTransform)_rewardButton.Transform;

    CanvasGroup Group => _rewardButton.Object.GetOrCreate<CanvasGroup>();

    void OnReward(bool isEarned)
    {
        if (isEarned)
        {
            G.Metrics.AddEvent("Ads", "RV_CashMultiply");
            ApplyReward(Times);
            _animation.Stop();
        }
        else
        {
            _rewardButton.Begin();
        }
        OnRewardShowed?.Invoke();
    }
}

/// <summary>A row of arrows that move from left to right, over the button that triples the coins.</summary>
public sealed class SpeedArrowAnimation : Component
{
    /// <summary>Opacity of an arrow at each position. Positions go from 0 at the left end to 1 at the right end.</summary>
    [Authored] Curve _arrowAlphaCurve = new((0, 0), (0.3f, 1), (0.7f, 1), (1, 0));

    /// <summary>Position of an arrow over time: 0 is left, and 1 is right. The time also goes from 0 to 1.</summary>
    [Authored] Curve _arrowNormalizedPosition = Curve.Linear;

    /// <summary>Despite its name, a speed: how many times an arrow moves from left to right in a second.</summary>
    [Authored] float _moveTime = 0.6f;
    [Authored] Image[] _arrows = [];

    float _normalizedTime;
    bool _isPlaying;

    public void Play() => _isPlaying = true;

    public void Stop() => _isPlaying = false;

    public void Tick(float dt)
    {
        _normalizedTime = Fraction(_normalizedTime + _moveTime * dt);
        for (int i = 0; i < _arrows.Length; i++)
        {
            float position = _arrowNormalizedPosition.Evaluate(GetNormalizedTimeForArrow(i));
            _arrows[i].Rect.AnchoredPosition = GetPositionFrom(position);
            _arrows[i].Color = _arrows[i].Color.WithAlpha(_arrowAlphaCurve.Evaluate(position));
        }
    }

    /// <summary>Returns how much of an arrow's movement is over, from 0 to 1.</summary>
    public float GetNormalizedTimeForArrow(int index) => Fraction(_normalizedTime + (float)index / _arrows.Length);

    /// <param name="normalizedPosition">0 is the left end of the row, and 1 is the right end.</param>
    public Vector2 GetPositionFrom(float normalizedPosition)
    {
        float way = ((RectTransform)Transform).Width - (_arrows.Length > 0 ? _arrows[0].Rect.Width : 0);
        return new(way * (Maths.Clamp01(normalizedPosition) - 0.5f), 0);
    }

    /// <summary>Uses all images directly below this object as arrows.</summary>
    public void InitArrows() =>
        _arrows = [.. Enumerable.Range(0, Transform.ChildCount).Select(child => Transform.GetChild(child).GetComponent<Image>()).OfType<Image>()];

    protected override void OnFirstRun() => Tick(0);

    protected override void OnUpdate()
    {
        if (_isPlaying)
            Tick(Clock.DeltaTime);
    }

    static float Fraction(float value) => value - MathF.Floor(value);
}
