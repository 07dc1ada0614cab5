// Appears after a victory, with the stars and the rewards of the level. The player already owns the rewards.
using InterstitialRemotes;
using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

[ScriptType]
public sealed partial class WinWindow : ParameterlessWindow
{
    /// <summary>Seconds that this window has to be on top before its exit buttons appear.</summary>
    const float UncoveredSeconds = 0.4f;

    const string Music = "bgm_win";

    [Authored] Localize _locationInfo = null!;
    [Authored] RewardsInfo _rewardsInfo = null!;

    /// <summary>Despite their names, the map button starts the next level, and the campaign button leads to the map.</summary>
    [Authored] Button _mapButton = null!, _campaignButton = null!, _arsenalButton = null!, _customizeButton = null!;
    [Authored] Label _customizeButtonText = null!, _cost = null!;
    [Authored] SceneObject _arsenalPin = null!;

    /// <summary>Dark panels behind the buttons. They are visible before the buttons appear.</summary>
    [Authored] SceneObject _campaignPlace = null!, _arsenalPlace = null!;
    [Authored] LocationProgressFiller _locationProgress = null!;
    [Authored] Label _locationName = null!;
    [Authored] TaskResultView _firstTaskResultView = null!, _secondTaskResultView = null!, _thirdTaskResultView = null!;
    [Authored] RewardMiniGameButton _reward = null!;
    [Authored] ChestProgressView _chestProgress = null!;
    [Authored] SceneObject _transparentBackground = null!, _notTransparentBackground = null!;

    bool _showCustomizeButtonOnly;

    /// <summary>The exit buttons that still have to appear.</summary>
    Button[] _exits = [];
    float _uncovered;

    uint _energyCost;
    string _customizeButtonClickEvent = "";

    public override int ZOrder => -4;

    /// <summary>The coins from the level and from its stars.</summary>
    public long TotalReward { get; private set; }

    public void SetBackground(bool transparent)
    {
        _transparentBackground.SetActive(transparent);
        _notTransparentBackground.SetActive(!transparent);
    }

    public void SetNotTransparentBackground() => SetBackground(false);

    public void StartClosing()
    {
        if (InterstitialPlacements.Get().WinExit)
            Ads.ShowInterstitialWindow("WinExit");
        Close();
    }

    /// <summary>Shows one button with this text instead of the usual exit buttons. Has to be called between Show and <see cref="ShowAppear"/>.</summary>
    public void ShowCustomizeButtonOnly(string term, string clickEvent)
    {
        _customizeButtonText.Text = LocalizationHelper.GetTranslationOrTerm(term);
        _customizeButtonClickEvent = clickEvent;
        _showCustomizeButtonOnly = true;
    }

    public void ShowAppearById(uint location, uint level, List<Item> items, bool needRestartButton = true) => ShowAppear(location, level, items);

    public void ShowAppear(uint locationId, uint levelId, List<Item> loot)
    {
        Sound.Play("rewards_window");
        Sound.Play(Music);
        if (InterstitialPlacements.Get().LevelEnd)
            Ads.ShowInterstitialWindow("LevelEnd");
        var counters = UI.GetWindow<StockCountersWindow>();
        counters?.Show();
        (QuestTask Task, TaskResultView View)[] tasks =
        [
            (G.TaskTracker.StarOneTask!, _firstTaskResultView), (G.TaskTracker.StarTwoTask!, _secondTaskResultView),
            (G.TaskTracker.StarThirdTask!, _thirdTaskResultView),
        ];
        counters?.HoldBackCoins(tasks.Sum(row => row.Task.Reward.Amount));
        ShowPin();
        int levelInLocation = ShowPlace(locationId, levelId);
        for (int i = 0; i < tasks.Length; i++)
        {
            var (task, view) = tasks[i];
            view.SetName(task.GetDescription());
            FillTask(task, view, 0);
            bool isHeld = G.TaskTracker.Held[i];
            view.SetDone(false, isHeld);
            ShowStar(i, isHeld);
        }

        ShowRewards([.. loot, .. tasks.Select(row => row.Task.Reward)]);
        Appear(tasks, levelInLocation, counters);
        var level = G.Configs.Get<ConfLevel>(levelId);
        _energyCost = level.energy_cost;            // also the price of the next level, because all levels cost the same
        ShowCost();
        ShowChest(level.reward_chest_points);
        G.SaveGameState();
    }

    protected override void OnInit()
    {
        SetBackground(true);
        _arsenalButton.Clicked.Add(() => Leave("LevelWinWnd_GoMapClick", 0));
        _campaignButton.Clicked.Add(() => Leave("LevelWinWnd_GoMapClick", 1));
        _mapButton.Clicked.Add(() => Leave("LevelWinWnd_GoNextLevelClick"));
        _customizeButton.Clicked.Add(() => Leave(_customizeButtonClickEvent));
        _chestProgress.OnProgressEnd += () =>
        {
            _isChestCounted = true;
            OpenChest();
        };
        _reward.SetPlacement("level_scale_reward");
        _reward.SetHandler(OnClickReward);
    }

    protected override void OnShowed()
    {
        _showCustomizeButtonOnly = false;
        G.Character.Inventory.OnChange += OnInventoryChange;
        LocationPicture.Prepare(WorldNavigator.GetCurrentLocation());          // the next level may be in another location, whose image is needed soon
    }

    protected override void OnUpdate()
    {
        if (!_isAppearing)
            return;
        bool isCovered = UI.GetCovers(this).Any();
        bool hasTouchedWindow = _isHurried || Pointer.Current.WentDown;         // a finger that is still down from the fight does not count
        SetHurry(hasTouchedWindow && Pointer.Current.IsDown && !isCovered);
        _uncovered = isCovered || !_areStarsCounted ? 0 : _uncovered + Clock.DeltaTime;
        if (_uncovered >= UncoveredSeconds && _exits.Length > 0)
            ShowExits();
    }

    protected override void OnHidden()
    {
        G.Character.Inventory.OnChange -= OnInventoryChange;
        SetBackground(true);
        Sound.Stop(Music);
        Tweens.KillAll(this);
        EndAppearing();
    }

    /// <summary>Updates the buttons, because the player can get equipment and energy while this window is open.</summary>
    void OnInventoryChange(Inventory inventory, InventoryEvent change)
    {
        ShowPin();
        ShowCost();
    }

    void ShowCost() => _cost.Text = LevelInfoWindow.EnergyText(_energyCost);

    void ShowPin() => _arsenalPin.SetActive(G.Character.Inventory.HasBestItemForEquip(G.Character.Equipment));

    /// <summary>Shows the name, the number and the location of the level. Returns the level's index in the location.</summary>
    int ShowPlace(uint locationId, uint levelId)
    {
        var location = Save.Progress.FindLocation(locationId) ?? throw new ArgumentException($"There is no location with the id {locationId}");
        int levelIndex = WorldNavigator.Levels.FindIndex(level => level.id == levelId);
        int inLocation = levelIndex - (int)location.Conf.start_level_index;
        _locationInfo.Object.SetActive(inLocation >= 0);
        _locationInfo.SetParameter("LOCATION", $"{WorldNavigator.GetLocationSequenceNumber(locationId)}");
        _locationInfo.SetParameter("LEVEL", $"{levelIndex + 1}");
        _locationInfo.SetParameter("NAME", Localization.Translate(G.Configs.Get<ConfLevel>(levelId).name).InCapitals());
        _locationName.Text = Localization.Translate(location.Conf.name).InCapitals();
        _locationProgress.Init(location.BossConf?.icon, LevelInfoView.CreateFillerData(location), inLocation);
        return inLocation;
    }

    void ShowRewards(IEnumerable<Item> rewards)
    {
        var all = Item.SortByPriority(Item.StackItems([.. rewards])).FindAll(item => item.Amount > 0);
        all.ForEach(item => _rewardsInfo.AddElement(item));
        TotalReward = all.Where(item => item.ProtoId == (uint)EnumStock.MONEY).Sum(item => item.Amount);
    }

    /// <summary>Shows the chest of the player's current location, even if the won level is in an earlier one.</summary>
    void ShowChest(uint gainedPoints)
    {
        _chestProgress.Object.SetActive(gainedPoints != 0);
        if (gainedPoints != 0)
            _chestProgress.Init(WorldNavigator.GetCurrentLocation().id, gainedPoints);
    }

    /// <summary>Hides all exit buttons, and chooses those that appear when the stars have been counted.</summary>
    void PrepareExits()
    {
        foreach (var button in new Component[] { _customizeButton, _mapButton, _campaignButton, _arsenalButton })
        {
            button.Object.SetActive(false);
            GroupOf(button).Alpha = 0;
        }
        bool hasArsenal = !_showCustomizeButtonOnly && MainWindow.IsPageOpen<MainWindowArsenalScreen>();
        _campaignPlace.SetActive(!_showCustomizeButtonOnly);
        _arsenalPlace.SetActive(hasArsenal);
        if (_showCustomizeButtonOnly)
            _exits = [_customizeButton];
        else
            _exits = hasArsenal ? [_mapButton, _campaignButton, _arsenalButton] : [_mapButton, _campaignButton];
    }

    void ShowExits()
    {
        var buttons = _exits;
        _exits = [];
        foreach (var button in buttons)
            button.Object.SetActive(true);
        Tweens.Float(0, 1, 0.5f, SetAlpha).OwnedBy(this).OnCompleted(EndAppearing);

        void SetAlpha(float alpha)
        {
            foreach (var button in buttons)
                GroupOf(button).Alpha = alpha;
        }
    }

    static void Leave(string gameEvent, int? screen = null)
    {
        Ads.ShowLevelExitInter();
        if (screen is { } number)
            GameEventsService.MakeEvent(gameEvent, number);
        else
            GameEventsService.MakeEvent(gameEvent);
    }

    /// <summary>Gives the player the multiplied coins if he has earned them with a video.</summary>
    void OnClickReward(bool received)
    {
        _reward.Object.SetActive(false);
        if (!received)
            return;
        Sound.Play("reward_multiply");
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, (uint)Math.Min(_reward.Power * TotalReward, uint.MaxValue)));
        G.SaveGameState();
        UI.GetWindow<StockCountersWindow>()?.ShowScreenCoins();
    }

    static CanvasGroup GroupOf(Component part) => part.Object.GetOrCreate<CanvasGroup>();
}
