// Two windows with rewards for players who come back to the game. They work, but the game does not open them.
using Korvel.Vosk.Core.SDK;

namespace Korvel.Vosk;

public sealed class DailyWindow : ParameterWindow<DailyReward>
{
    const int InRow = 3;

    [Authored] TimerRewardButtonsSection _rewardSection = null!;
    [Authored] DailyRewardView _cell = null!;
    [Authored] SceneObject _title = null!;
    [Authored] Transform _row1 = null!, _row2 = null!, _row3 = null!;
    [Authored] bool _isCoinsReward = true;

    DailyReward _dailyReward = null!;
    DailyRewardView? _todayReward;
    bool _canPowerAmount;
    int _powerAmount = 1;
    uint _given;

    public void OnRewardSectionResult(EnumRewardResult result) => result.Call(OnPlayerSkipReward, OnPlayerFailReward, OnPlayerNeedReward);

    public void OnPlayerSkipReward()
    {
        TakeReward();
        StartRoutine(PreCloseRoutine());
    }

    public void OnPlayerFailReward() => OnPlayerSkipReward();

    public void OnPlayerNeedReward()
    {
        UI.Show<StockCountersWindow>();
        _powerAmount = _canPowerAmount ? _rewardSection.Power : 1;
        TakeReward();
    }

    protected override void OnShow(DailyReward reward)
    {
        _dailyReward = reward;
        _canPowerAmount = reward.GetItemForTheDay(reward.DayIndex).canMultiplie;
        _rewardSection.SetPlacement("daily_reward");
        _rewardSection.SetCallback(OnRewardSectionResult);
        _rewardSection.Begin();
        if (!_canPowerAmount)
            _rewardSection.HideRewardButton();
        FillGrid();
    }

    void FillGrid()
    {
        CreateView(_row1, 0);
        CreateView(_row2, InRow);
        CreateView(_row3, 2 * InRow);
    }

    void CreateView(Transform row, int first)
    {
        for (int i = 0; i < row.ChildCount && first + i < _dailyReward.DaysCount; i++)
        {
            int day = first + i;
            var item = _dailyReward.GetItemForTheDay(day);
            var slot = row.GetChild(i);
            slot.DestroyChilds();
            var view = Assets.Create(_cell, slot);
            bool isReceived = day <= _dailyReward.DayIndex;
            view.SetItemView(Assets.Load<Sprite>(item.iconPath),
                isReceived ? Localization.Translate("Earned") : $"{day + 1}{Localization.Translate("Today")}");
            view.SetAmount(item.item.amount);
            if (isReceived)
                view.SetReceivedView();
            if (day == _dailyReward.DayIndex)
            {
                _todayReward = view;
                view.SetNewView();
            }
            if (day + 1 == _dailyReward.DaysCount)
                view.ChangeBackground(DailyRewardView.BackgroundEnum.LAST_DAY);
        }
    }

    void TakeReward()
    {
        if (!_dailyReward.TryGetReward(out var reward))
            return;
        _dailyReward.Claim();
        _given = (uint)(reward!.item.amount * _powerAmount);
        _todayReward?.SetAmount(_given);            // a video may have multiplied the reward
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.UPGRADE_TOKEN, _given));
        G.SaveGameState();
    }

    IEnumerator PreCloseRoutine()
    {
        _todayReward?.ChangeBackground(DailyRewardView.BackgroundEnum.RECEIVED);
        yield return null;
        if (_isCoinsReward)
        {
            _rewardSection.Hide();
            _title.SetActive(false);
            var counters = UI.Show<StockCountersWindow>();
            counters.SetTokenCounterActive(true);
            yield return counters.ShowScreenStocksImmediate(G.Configs.Get<ProtoStock>("@stocks/upgrade_token"));
            UI.Show<MainWindow>();
        }
        Close();
    }
}

public sealed class DailyRewardView : Component
{
    [Authored] Image _icon = null!;
    [Authored] Label _message = null!, _time = null!;
    [Authored] SceneObject _newVFX = null!, _receivedMarker = null!, _lastDayBackground = null!;
    [Authored] Color _defaultColour, _currentColour, _getColour, _lastDayColour;

    public enum BackgroundEnum
    {
        DEFAULT,
        RECEIVED,
        LAST_DAY,
    }

    public void SetItemView(Sprite icon, string text)
    {
        _icon.Sprite = icon;
        _message.Text = "";
        _message.Color = _defaultColour;
        _time.Text = text;
        ChangeBackground(BackgroundEnum.DEFAULT);
    }

    public void SetAmount(uint amount) => _message.Text = $"{amount}";

    public void SetReceivedView() => ChangeBackground(BackgroundEnum.RECEIVED);

    public void SetNewView()
    {
        _icon.Object.SetActive(true);
        _message.Object.SetActive(true);
        (_message.Color, _time.Color) = (_defaultColour, _currentColour);
        _newVFX.SetActive(true);
        _receivedMarker.SetActive(false);
    }

    public void ChangeBackground(BackgroundEnum background)
    {
        switch (background)
        {
            case BackgroundEnum.DEFAULT:
                _time.Color = _defaultColour;
                break;
            case BackgroundEnum.RECEIVED:
                _message.Object.SetActive(false);
                _newVFX.SetActive(false);
                _receivedMarker.SetActive(true);
                _time.Color = _getColour;
                break;
            case BackgroundEnum.LAST_DAY:
                _lastDayBackground.SetActive(true);
                _time.Color = _lastDayColour;
                break;
        }
    }
}

/// <summary>Gives the coins that were earned while the player was away.</summary>
public sealed class OfflineWindow : ParameterWindow<int>
{
    [Authored] TimerRewardButtonsSection _rewardButtons = null!;
    [Authored] Label _coinsEarn = null!;

    int _bonusAmount;

    public void OnRewardSectionResult(EnumRewardResult result) => result.Call(OnPlayerSkipReward, OnPlayerFailReward, OnPlayerNeedReward);

    public void OnPlayerSkipReward() => GiveAndClose(1);

    /// <summary>Offers the video again.</summary>
    public void OnPlayerFailReward() => _rewardButtons.Begin();

    public void OnPlayerNeedReward() => GiveAndClose(_rewardButtons.Power);

    protected override void OnInit()
    {
        _rewardButtons.SetPlacement("offline_reward");
        _rewardButtons.SetCallback(OnRewardSectionResult);
    }

    protected override void OnShow(int bonus)
    {
        _rewardButtons.Begin();
        UI.Show<StockCountersWindow>();
        _bonusAmount = bonus;
        _coinsEarn.Text = $"{bonus}";
    }

    void GiveAndClose(int multiplier)
    {
        AddCoins(multiplier);
        StartRoutine(PreCloseRoutine());
    }

    void AddCoins(int multiplier)
    {
        int amount = multiplier * _bonusAmount;
        _bonusAmount = 0;                   // a second tap while the window closes gives nothing
        ProductStatistics.ResourcesEvent(EnumProductResourcesFlow.SOURCES, "gold", amount, "offline", $"{(uint)EnumStock.MONEY}");
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, (uint)amount));
        G.SaveGameState();
    }

    IEnumerator PreCloseRoutine()
    {
        _rewardButtons.Hide();
        yield return UI.Show<StockCountersWindow>().ShowScreenStocksImmediate(G.Configs.Get<ProtoStock>("@stocks/money"));
        UI.Show<MainWindow>();
        Close();
    }
}
