using System.Text;

namespace Korvel.Vosk;

/// <summary>The season page, with the player's progress, his quests and the rewards.</summary>
public sealed class BattlePassSection : Component
{
    const float Moving = 0.5f, Jumping = 0.2f, Jump = 1.1f;

    [Authored] Transform _tabsContainer = null!;
    [Authored] MarketTabView _tabTemplate = null!;
    [Authored] BattlePassRewardsSection _rewardsSection = null!;
    [Authored] InactiveBattlePassSection _inactiveBattlePassSection = null!;
    [Authored] Label _progressText = null!, _progressLevel = null!;
    [Authored] Image _progressFiller = null!, _title = null!, _back = null!;
    [Authored] BattlePassTimerView _timer = null!;
    [Authored] SceneObject _quests = null!;

    readonly Dictionary<BattlePassTab, MarketTabView> _tabs = [];
    BattlePassTab _currentTab;
    bool _isLocked = true, _rewardsAvailableToCollect;

    public enum BattlePassTab
    {
        QUESTS,
        REWARDS,
    }

    public BattlePassRewardsSection Rewards => _rewardsSection;

    public bool QuestTabActive => _currentTab == BattlePassTab.QUESTS;

    public bool IsUnlocked() => !_isLocked;

    public void Lock() => _isLocked = true;

    public void Unlock() => _isLocked = false;

    public void Init()
    {
        foreach (var tab in Enum.GetValues<BattlePassTab>())
        {
            var view = Assets.Create(_tabTemplate, _tabsContainer);
            view.Object.Name = tab.ToString();
            view.Init();
            view.SetClickAction(() => OnTab(tab));
            view.SetActiveState(false);
            _tabs[tab] = view;
        }
        UpdateLocalization();
    }

    public void UpdateLocalization()
    {
        _tabs[BattlePassTab.QUESTS].SetText("Quests");
        _tabs[BattlePassTab.REWARDS].SetText("Rewards");
    }

    public void Show() => SetActiveTab(BattlePassTab.QUESTS);

    public void SetActiveTab(BattlePassTab tab)
    {
        foreach (var (key, view) in _tabs)
            view.SetActiveState(key == tab);
        _rewardsSection.Object.SetActive(tab == BattlePassTab.REWARDS);
        _quests.SetActive(tab == BattlePassTab.QUESTS);
    }

    public void Close() { }

    /// <summary>Sets whether a season is running. Between seasons, the page only says when the next season begins.</summary>
    public void SetBattlePassState(bool isActive) => _inactiveBattlePassSection.Object.SetActive(!isActive);

    /// <param name="progressText">A text such as "30/50", or "max" at the last tier.</param>
    public void UpdateProgress(string progressText, float progress, int level, bool isAnimate)
    {
        Tweens.KillAll(this);
        _progressLevel.Transform.Parent!.LocalScale = Vector3.One;
        if (!isAnimate || !_progressText.Text.Contains('/'))
        {
            _progressFiller.FillAmount = progress;
            _progressLevel.Text = $"{level}";
            _progressText.Text = progressText;
            return;
        }
        CountTo(progressText);
        FillTo(progress, level);
    }

    public void SetUI(ConfBattlePassUI uiConf)
    {
        _title.Sprite = Assets.Load<Sprite>(uiConf.title);
        _back.Sprite = Assets.Load<Sprite>(uiConf.back);
    }

    public void InitTimer() => _timer.Init(Save.BattlePass.EndTimestamp);

    public void SetTimeStampForActivateBattlePass(DateTime timeStamp) => _inactiveBattlePassSection.SetTimerEndTimeStamp(timeStamp);

    public void SetRewardsAvailableToCollect(bool state) => _rewardsAvailableToCollect = state;

    public void ShowCollectAnimation(int tier, bool isFree, Item item) => _rewardsSection.ShowCollectAnimation(tier, isFree, item);

    protected override void OnUpdate()
    {
        if (!_isLocked && _tabs.TryGetValue(BattlePassTab.REWARDS, out var tab))
            tab.SetAvailableState(_rewardsAvailableToCollect);
    }

    void CountTo(string progressText)
    {
        if (!progressText.Contains('/'))
        {
            _progressText.Text = progressText;
            return;
        }
        var (shown, needed) = Read(_progressText.Text);
        int now = Read(progressText).Current;
        int end = now < shown ? needed : now;               // a new tier has begun: first count to the end of the old tier
        Tweens.Float(shown, end, Moving, value => _progressText.Text = $"{(int)value}/{needed}")
            .OwnedBy(this).OnCompleted(() => _progressText.Text = progressText);

        static (int Current, int Needed) Read(string text)
        {
            var parts = text.Split('/');
            return (int.Parse(parts[0]), int.Parse(parts[1]));
        }
    }

    void FillTo(float progress, int level)
    {
        float from = _progressFiller.FillAmount;
        float end = from > progress ? 1 : progress;
        Tweens.Float(from, end, Moving, part => _progressFiller.FillAmount = part).OwnedBy(this).OnCompleted(() =>
        {
            if (int.Parse(_progressLevel.Text) < level)
            {
                RaiseLevel(progress, level);
                return;
            }
            _progressFiller.FillAmount = progress;
            _progressLevel.Text = $"{level}";
        });
    }

    void RaiseLevel(float progress, int level)
    {
        var badge = _progressLevel.Transform.Parent!;
        new Sequence().OwnedBy(this)
            .Append(Tweens.Scale(badge, new(Jump), Jumping))
            .Call(() => _progressLevel.Text = $"{level}")
            .Append(Tweens.Scale(badge, Vector3.One, Jumping))
            .Call(() => _progressFiller.FillAmount = progress);
    }

    void OnTab(BattlePassTab tab)
    {
        _currentTab = tab;
        G.Metrics.AddEvent("UI", "SEASON", "tab_" + tab);
        SetActiveTab(tab);
    }
}

/// <summary>Shows the time until a season ends or begins, such as "1D 2H" or "4M 9S".</summary>
public sealed class BattlePassTimerView : Component
{
    [Authored] Label _timerText = null!;

    readonly StringBuilder _str = new();
    DateTime _endTimestamp;
    bool _isInitialized;
    float _refreshTime;

    public void Init(DateTime endTimestamp)
    {
        _endTimestamp = endTimestamp;
        _refreshTime = 0;
        _isInitialized = true;
    }

    protected override void OnUpdate()
    {
        if (!_isInitialized)
            return;
        if (_refreshTime < 1)
        {
            _refreshTime += Clock.DeltaTime;
            return;
        }
        _refreshTime = 0;
        var left = _endTimestamp - DateTime.UtcNow;
        _str.Clear();
        if (left.Days > 0)
            _str.Append(left.Days).Append(Localization.Translate("Pass/Day")).Append(' ');
        if (left.Hours > 0)
            _str.Append(left.Hours).Append("H ");
        if (left.Days == 0)
            _str.Append(left.Minutes).Append("M ");
        if (left.Days == 0 && left.Hours == 0)
            _str.Append(left.Seconds).Append("S ");
        _timerText.Text = _str.ToString();
    }
}

public sealed class InactiveBattlePassSection : Component
{
    [Authored] BattlePassTimerView _timerView = null!;

    public void SetTimerEndTimeStamp(DateTime endStamp) => _timerView.Init(endStamp);
}
