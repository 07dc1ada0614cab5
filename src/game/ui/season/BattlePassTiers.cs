namespace Korvel.Vosk;

/// <summary>The list of a season's tiers, each with two rewards.</summary>
public sealed class BattlePassRewardsSection : Component
{
    const float Scrolling = 0.7f;

    [Authored] RectTransform _content = null!;
    [Authored] BattlePassTierView _tierTemplate = null!;

    readonly List<BattlePassTierView> _tiers = [];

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
    }

    /// <summary>Updates all tiers, and scrolls to the first one with a reward that the player has not taken yet.</summary>
    public void UpdateProgress(int currentLevel)
    {
        for (int i = 0; i < _tiers.Count; i++)
            _tiers[i].SetRewardsView(Save.BattlePass.IsFreeRewardCollected(i + 1), Save.BattlePass.IsPassRewardCollected(i + 1), i >= currentLevel);
        int first = Enumerable.Range(0, _tiers.Count)
            .FirstOrDefault(i => !Save.BattlePass.IsFreeRewardCollected(i + 1) || !Save.BattlePass.IsPassRewardCollected(i + 1), -1);
        if (first >= 0 && first < _tiers.Count - 1)
            ScrollTo(first);
    }

    public void ScrollTo(int id)
    {
        float height = ((RectTransform)_tiers[0].Transform).Height, from = _content.AnchoredPosition.Y;
        // The largest scroll distance, in canvas units.
        float most = MathF.Max(0, height * _tiers.Count - ((RectTransform)_content.Parent!).Height);
        float to = Math.Clamp((id - 0.5f) * height, 0, most);
        Tweens.KillAll(this);
        Tweens.Float(from, to, Scrolling, y => _content.AnchoredPosition = _content.AnchoredPosition with { Y = y }).OwnedBy(this);
    }

    public BattlePassTierView? GetBattleBassTierView(int index) => _tiers.GetOr(index, null);

    /// <summary>Makes icons fly to a counter if the reward is a currency.</summary>
    public void ShowCollectAnimation(int tier, bool isFree, Item item)
    {
        if (item.Stock is { } stock && item.Equipment == null)
            UI.GetWindow<StockCountersWindow>()?.ShowScreenStocksImmediate(stock);
    }

    protected override void OnDestroyed() => Tweens.KillAll(this);

    static void Claim(int tier, bool isFree)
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

/// <summary>One reward of a tier: locked, ready to take, or taken.</summary>
public class BattlePassRewardView : Component
{
    const float Faint = 0.4f;

    [Authored] Image _icon = null!;
    [Authored] Label _text = null!;
    [Authored] Button _button = null!;
    [Authored] SceneObject _claimButton = null!, _collected = null!, _lock = null!;

    /// <summary>Background colors for the qualities of equipment. Common equipment has <see cref="_commonColor"/> instead.</summary>
    [Authored] ItemSettings? _settings;
    [Authored] Panel? _back;
    [Authored] Color _commonColor = Color.White;

    public event Action? OnCollected;

    public void Init()
    {
        _button.Clicked.Add(() => OnCollected?.Invoke());
        _collected.SetActive(false);
    }

    public void SetReward(ConfItemAmount config) => SetReward(Season.Make(config));

    public void SetReward(Item item)
    {
        _icon.Sprite = item.GetIcon();
        bool isWorn = item.Equipment != null;
        _text.Object.SetActive(!isWorn);
        _text.Text = $"{item.Amount}";
        if (isWorn && _settings != null && _back.IsAlive())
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
