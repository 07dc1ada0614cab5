namespace Korvel.Vosk;

/// <summary>The tiers of a season, one below the other.</summary>
public sealed class BattlePassRewardsSection : Component
{
    const float Scrolling = 0.7f;

    /// <summary>Seconds until the next reward follows one that was taken; a thing to wear has a name to be read.</summary>
    const float Following = 0.25f, Reading = 0.9f;

    [Authored] RectTransform _content = null!;
    [Authored] BattlePassTierView _tierTemplate = null!;

    readonly List<BattlePassTierView> _tiers = [];
    bool _isNew, _isTaking;

    public void Init(ConfBattlePass config)
    {
        foreach (var tier in _tiers)
            Destroy(tier.Object);
        _tiers.Clear();
        for (int i = 0; i < config.tiers.Count; i++)
        {
            int number = i + 1;
            var view = Assets.Create(_tierTemplate, _content);
            view.Init();
            view.SetLevel(number);
            view.SetFreeReward(config.tiers[i].free_reward);
            view.SetPassReward(config.tiers[i].pass_reward);
            view.OnFreeRewardCollected += () => Claim(number, true);
            view.OnPassRewardCollected += () => Claim(number, false);
            _tiers.Add(view);
        }
        _isNew = true;
    }

    /// <summary>A new list goes to the first tier with something that was not taken yet; later it stays where the player has it.</summary>
    public void UpdateProgress(int currentLevel)
    {
        for (int i = 0; i < _tiers.Count; i++)
            _tiers[i].SetRewardsView(Save.BattlePass.IsFreeRewardCollected(i + 1), Save.BattlePass.IsPassRewardCollected(i + 1), i >= currentLevel);
        int first = Enumerable.Range(0, _tiers.Count)
            .FirstOrDefault(i => !Save.BattlePass.IsFreeRewardCollected(i + 1) || !Save.BattlePass.IsPassRewardCollected(i + 1), -1);
        if (_isNew && first >= 0 && first < _tiers.Count - 1)
            ScrollTo(first);
        _isNew = false;
    }

    /// <summary>Nothing in the list takes taps on the way: under the finger there would be another reward than a moment ago.</summary>
    public void ScrollTo(int id)
    {
        float height = ((RectTransform)_tiers[0].Transform).Height, from = _content.AnchoredPosition.Y;
        // The list hangs down from its upper edge, so what is further below needs a greater offset.
        float most = MathF.Max(0, height * _tiers.Count - ((RectTransform)_content.Parent!).Height);
        float to = Math.Clamp((id - 0.5f) * height, 0, most);
        Tweens.KillAll(this);
        var taps = Object.GetOrCreate<CanvasGroup>();
        taps.Interactable = MathF.Abs(to - from) < 1;
        Tweens.Float(from, to, Scrolling, y => _content.AnchoredPosition = _content.AnchoredPosition with { Y = y }).OwnedBy(this)
            .OnCompleted(() => taps.Interactable = true);
    }

    public BattlePassTierView? GetBattleBassTierView(int index) => _tiers.GetOr(index, null);

    /// <summary>Lets what was collected fly to its counter; what is worn has none and says what it is.</summary>
    /// <param name="isWorn">He had nothing in its place, and has it on already.</param>
    public void ShowCollectAnimation(int tier, bool isFree, Item item, bool isWorn)
    {
        if (item.Stock is { } stock && item.Equipment == null)
            UI.GetWindow<StockCountersWindow>()?.ShowScreenStocksImmediate(stock, item.Amount);
        else
            UI.GetWindow<StockCountersWindow>()?.SyncCoinsCounter(false);       // something may have been sold to make room
        if (item.Equipment is { } equipment)
        {
            string worn = isWorn ? $" · {Localization.Translate("Equipped")}" : "";
            string kept = isWorn && item.CraftLevel > 0 ? $" · {Localization.Translate("Pass/Kept")}" : "";       // it came improved until it beat his own
            InfoBubbleWindow.ShowBubble(Localization.Translate(equipment.name) + worn + kept, _tiers[tier - 1].PlaceOf(isFree));
        }
    }

    /// <summary>Whatever has not followed yet can still be taken.</summary>
    protected override void OnDisabled() => _isTaking = false;

    protected override void OnDestroyed() => Tweens.KillAll(this);

    /// <summary>Whoever has several to take touches one, and the others follow.</summary>
    void Claim(int tier, bool isFree)
    {
        Take(tier, isFree);
        if (_isTaking)
            return;
        _isTaking = true;
        StartRoutine(TakeOthers(tier, isFree));
    }

    IEnumerator TakeOthers(int tier, bool isFree)
    {
        while (G.Season.FindWaiting() is { } next)
        {
            yield return new WaitSeconds(_tiers[tier - 1].IsWorn(isFree) ? Reading : Following);
            (tier, isFree) = next;
            Take(tier, isFree);
        }
        _isTaking = false;
    }

    static void Take(int tier, bool isFree)
    {
        GameEventsService.MakeEvent("BattlePass_CollectReward", quill.Val.NewInt(G.VM, tier), quill.Val.NewBool(G.VM, isFree));
        G.Season.Collect(tier, isFree);
    }
}

public sealed class BattlePassTierView : Component
{
    [Authored] BattlePassRewardView _freeReward = null!, _premiumReward = null!;
    [Authored] Label _levelText = null!;
    [Authored] SceneObject _levelBackUnlocked = null!, _way = null!;
    [Authored] Color _lockedColor = Color.White, _unlockedColor = Color.White;

    public event Action? OnFreeRewardCollected, OnPassRewardCollected;

    public void Init()
    {
        _freeReward.Init();
        _premiumReward.Init();
        _freeReward.OnCollected += () => OnFreeRewardCollected?.Invoke();
        _premiumReward.OnCollected += () => OnPassRewardCollected?.Invoke();
    }

    /// <summary>It is no money, and has a name.</summary>
    public bool IsWorn(bool isFree) => (isFree ? _freeReward : _premiumReward).IsWorn;

    public Vector3 PlaceOf(bool isFree) => (isFree ? _freeReward : _premiumReward).Transform.Position;

    public void SetLevel(int i) => _levelText.Text = $"{i}";

    public void SetFreeReward(ConfItemAmount rewardConfig) => _freeReward.SetReward(rewardConfig);

    public void SetPassReward(ConfItemAmount rewardConfig) => _premiumReward.SetReward(rewardConfig);

    public void SetRewardsView(bool isFreeCollected, bool isPassCollected, bool isLocked)
    {
        _levelBackUnlocked.SetActive(!isLocked);
        _way.SetActive(!isLocked);
        _levelText.Color = isLocked ? _lockedColor : _unlockedColor;
        _freeReward.SetClaimState(!isLocked && !isFreeCollected, isFreeCollected);
        _premiumReward.SetClaimState(!isLocked && !isPassCollected, isPassCollected);
    }

    public SceneObject GetItemView(bool isFree) => (isFree ? _freeReward : _premiumReward).Object;
}

/// <summary>One reward of a tier: out of reach, to take, or taken.</summary>
public class BattlePassRewardView : Component
{
    const float Faint = 0.4f;

    [Authored] Image _icon = null!;
    [Authored] Label _text = null!;
    [Authored] Button _button = null!;
    [Authored] SceneObject _claimButton = null!, _collected = null!, _lock = null!;

    /// <summary>Something to wear has the color of its grade; what is common is as plain as money.</summary>
    [Authored] ItemSettings? _settings;
    [Authored] Panel? _back;
    [Authored] Color _commonColor = Color.White;

    public event Action? OnCollected;

    public bool IsWorn { get; private set; }

    public void Init()
    {
        _button.Clicked.Add(() => OnCollected?.Invoke());
        _collected.SetActive(false);
    }

    public void SetReward(ConfItemAmount config) => SetReward(Season.Make(config));

    public void SetReward(Item item)
    {
        _icon.Sprite = item.GetIcon();
        IsWorn = item.Equipment != null;
        _text.Object.SetActive(!IsWorn);
        _text.Text = $"{item.Amount}";
        if (IsWorn && _settings != null && _back.IsAlive())
            _back.Color = item.Grade == EnumItemQuality.COMMON ? _commonColor : _settings.GetGradeSettings(item.Grade).BottomGlowColor;
    }

    public void SetClaimState(bool isCanClaim, bool isCollected)
    {
        bool isLocked = !isCanClaim && !isCollected;
        _icon.Color = _text.Color = Color.White.WithAlpha(isLocked ? Faint : 1);
        _lock.SetActive(isLocked);
        _button.Interactable = isCanClaim;
        _claimButton.SetActive(isCanClaim);
        _collected.SetActive(isCollected);
    }
}

public sealed class BattlePassFreeRewardView : BattlePassRewardView;

public sealed class BattlePassPremiumRewardView : BattlePassRewardView;
