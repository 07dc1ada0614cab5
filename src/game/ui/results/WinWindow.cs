// After a level that was won: what it took, what it gave, and where to go from here. The player has it all already.
using InterstitialRemotes;
using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

[ScriptType]
public sealed class WinWindow : ParameterlessWindow
{
    const float Row = 0.45f;

    /// <summary>So long nothing has lain over the window when its ways out come: not between two cards that the level brought.</summary>
    const float Calm = 0.4f;

    /// <summary>So long the coins fly: a full chest lies over the whole window and waits for them.</summary>
    const float CoinsFly = 2;

    /// <summary>Each star is a third higher than the one before.</summary>
    const float Third = 1.26f;
    const float ShakeBy = 6, ShakeSeconds = 0.2f, FlashSeconds = 0.35f, FlashSize = 2.2f;

    /// <summary>How much faster the window counts while a finger is down that has come down here; the one of the last shot may still be.</summary>
    const float Hurry = 4;

    /// <summary>Lies under the fanfare and goes on for as long as the window is open.</summary>
    const string Music = "bgm_win";

    /// <summary>So often a number is heard that counts up, each time a little higher.</summary>
    const int Ticks = 5;
    const float TickRise = 0.06f;

    [Authored] Localize _locationInfo = null!;
    [Authored] RewardsInfo _rewardsInfo = null!;

    /// <summary>The map button goes on to the next level, the campaign button to the map.</summary>
    [Authored] Button _mapButton = null!, _campaignButton = null!, _arsenalButton = null!, _customizeButton = null!;
    [Authored] Label _customizeButtonText = null!, _cost = null!;
    [Authored] SceneObject _arsenalPin = null!;

    /// <summary>Where buttons will be; nothing marks the place of one that does not come.</summary>
    [Authored] SceneObject _campaignPlace = null!, _arsenalPlace = null!;
    [Authored] LocationProgressFiller _locationProgress = null!;
    [Authored] Label _locationName = null!;
    [Authored] TaskResultView _firstTaskResultView = null!, _secondTaskResultView = null!, _thirdTaskResultView = null!;
    [Authored] RewardMiniGameButton _reward = null!;
    [Authored] ChestProgressView _chestProgress = null!;
    [Authored] SceneObject _transparentBackground = null!, _notTransparentBackground = null!;

    /// <summary>The three big stars; each lands when its task has counted up.</summary>
    [Authored] SceneObject[] _stars = [], _missingStars = [];

    /// <summary>Bursts behind the star that lands.</summary>
    [Authored] CanvasGroup _flash = null!;

    bool _showCustomizeButtonOnly, _isAppearing, _isHurried;
    Button[] _exits = [];
    float _calm;

    /// <summary>A chest opens over the whole window, so it waits until the stars were seen.</summary>
    bool _areStarsCounted, _isChestFilled;
    uint _energyCost;
    string _customizeButtonClickEvent = "";

    public override int ZOrder => -4;

    /// <summary>Money that the level and its stars give together.</summary>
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

    /// <summary>Counts for the next appearance only, and only once the window is shown.</summary>
    public void ShowCustomizeButtonOnly(string term, string clickEvent)
    {
        _customizeButtonText.Text = Localization.Translate(term);
        (_customizeButtonClickEvent, _showCustomizeButtonOnly) = (clickEvent, true);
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
        var all = Item.SortByPriority(Item.StackItems([.. loot, .. tasks.Select(row => row.Task.Reward)])).FindAll(item => item.Amount > 0);
        all.ForEach(item => _rewardsInfo.AddElement(item));
        TotalReward = all.Where(item => item.ProtoId == (uint)EnumStock.MONEY).Sum(item => item.Amount);
        Appear(tasks, levelInLocation, counters);
        var level = G.Configs.Get<ConfLevel>(levelId);
        _energyCost = level.energy_cost;            // the next one costs as much
        ShowCost();
        uint points = level.reward_chest_points;
        _chestProgress.Object.SetActive(points != 0);
        if (points != 0)
            _chestProgress.Init(WorldNavigator.GetCurrentLocation().id, points);        // an old level fills the chest of the place where the player is
        G.SaveGameState();      // from now on it counts as seen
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
            _isChestFilled = true;
            OpenChest();
        };
        _reward.SetPlacement("level_scale_reward");
        _reward.SetHandler(OnClickReward);
    }

    protected override void OnShowed()
    {
        _showCustomizeButtonOnly = false;
        G.Character.Inventory.OnChange += OnInventoryChange;
        LocationPicture.Prepare(WorldNavigator.GetCurrentLocation());          // the next level may be in another one
    }

    protected override void OnUpdate()
    {
        if (!_isAppearing)
            return;
        bool isCovered = UI.GetCovers(this).Any();
        SetHurry(Pointer.Current.IsDown && (_isHurried || Pointer.Current.WentDown) && !isCovered);
        _calm = isCovered || !_areStarsCounted ? 0 : _calm + Clock.DeltaTime;
        if (_calm >= Calm && _exits.Length > 0)
            ShowExits();
    }

    protected override void OnHidden()
    {
        G.Character.Inventory.OnChange -= OnInventoryChange;
        SetBackground(true);
        Sound.Stop(Music);
        Tweens.KillAll(this);                       // whoever left early has seen enough
        EndAppearing();
    }

    /// <summary>The chest may hold something better than what he wears, too.</summary>
    void OnInventoryChange(Inventory inventory, InventoryEvent change)
    {
        ShowPin();
        ShowCost();                                 // he can buy energy here
    }

    void ShowCost() => _cost.Text = LevelInfoWindow.EnergyText(_energyCost);

    void ShowPin() => _arsenalPin.SetActive(G.Character.Inventory.HasBestItemForEquip(G.Character.Equipment));

    void OpenChest()
    {
        if (!_areStarsCounted || !_isChestFilled)
            return;
        _isChestFilled = false;
        GameEventsService.MakeEvent("LevelWinWnd_OpenChest");
    }

    void EndAppearing()
    {
        SetHurry(false);
        _isAppearing = false;
    }

    void SetHurry(bool isHurried)
    {
        if (isHurried != _isHurried)
            TimeService.Instance!.SetTimeScale(isHurried ? Hurry : 1);
        _isHurried = isHurried;
    }

    static void Leave(string gameEvent, int? screen = null)
    {
        Ads.ShowLevelExitInter();
        if (screen is { } number)
            GameEventsService.MakeEvent(gameEvent, number);
        else
            GameEventsService.MakeEvent(gameEvent);
    }

    /// <summary>Answers with the index of the level in its location.</summary>
    int ShowPlace(uint locationId, uint levelId)
    {
        var location = Save.Progress.FindLocation(locationId) ?? throw new ArgumentException($"There is no location {locationId}");
        int levelIndex = WorldNavigator.Levels.FindIndex(level => level.id == levelId), first = (int)location.Conf.start_level_index;
        int inLocation = levelIndex - first;
        _locationInfo.Object.SetActive(levelIndex >= first);
        _locationInfo.SetParameter("LOCATION", $"{WorldNavigator.GetLocationSequenceNumber(locationId)}");
        _locationInfo.SetParameter("LEVEL", $"{levelIndex + 1}");
        _locationInfo.SetParameter("NAME", Localization.Translate(G.Configs.Get<ConfLevel>(levelId).name).InCapitals());
        _locationName.Text = Localization.Translate(location.Conf.name).InCapitals();
        _locationProgress.Init(location.BossConf?.icon, LevelInfoView.CreateFillerData(location), inLocation);
        return inLocation;
    }

    void Appear((QuestTask Task, TaskResultView View)[] tasks, int levelInLocation, StockCountersWindow? counters)
    {
        foreach (var button in new Component[] { _customizeButton, _mapButton, _campaignButton, _arsenalButton })
        {
            button.Object.SetActive(false);
            GroupOf(button).Alpha = 0;
        }
        bool hasArsenal = !_showCustomizeButtonOnly && MainWindow.IsPageOpen<MainWindowArsenalScreen>();
        _campaignPlace.SetActive(!_showCustomizeButtonOnly);
        _arsenalPlace.SetActive(hasArsenal);
        GroupOf(_reward).Alpha = 0;
        _isAppearing = true;
        _areStarsCounted = _isChestFilled = false;
        _reward.Object.SetActive(Ads.CanShow());
        var group = GroupOf(this);
        group.Alpha = 0;
        var sequence = new Sequence().OwnedBy(this)
            .Append(Tweens.Fade(group, 1, 0.5f))
            .Pause(0.3f)
            .Call(() => _locationProgress.ChangeCurrentLevel(levelInLocation + 1))
            .Pause(0.3f);
        for (int i = 0; i < tasks.Length; i++)
        {
            int index = i;
            var (task, view) = tasks[i];
            int heard = 0;
            sequence.Append(Tweens.Float(0, 1, Row, part =>
                {
                    FillTask(task, view, part);
                    if (task.GetProgress() > 1 && (int)(part * Ticks) > heard)
                        Tick(++heard);
                }))
                .Call(() => Land(index, task.IsFull, view))
                .Pause(i < tasks.Length - 1 ? 0.1f : 0.15f);
        }
        sequence.Call(() =>
            {
                counters?.ShowScreenCoins();
                _reward.SetCalculateRewardFunc(power => power * TotalReward);
                if (_reward.Object.ActiveSelf)          // videos that come up only now are for the next level
                    _reward.Begin();
            })
            .Append(Tweens.Fade(GroupOf(_reward), 1, 0.35f))
            .Call(() => new Sequence().OwnedBy(this).Pause(_isChestFilled ? CoinsFly : 0).Call(() =>
            {
                _areStarsCounted = true;
                OpenChest();
            }));
        _exits = _showCustomizeButtonOnly ? [_customizeButton] : hasArsenal ? [_mapButton, _campaignButton, _arsenalButton] : [_mapButton, _campaignButton];
    }

    void ShowExits()
    {
        var buttons = _exits;
        _exits = [];
        Array.ForEach(buttons, static button => button.Object.SetActive(true));
        Tweens.Float(0, 1, 0.5f, alpha => Array.ForEach(buttons, button => GroupOf(button).Alpha = alpha)).OwnedBy(this).OnCompleted(EndAppearing);
    }

    void ShowStar(int index, bool isLit)
    {
        if (index >= _stars.Length)
            return;
        _stars[index].SetActive(isLit);
        _missingStars[index].SetActive(!isLit);
    }

    void Land(int index, bool isFull, TaskResultView view)
    {
        view.SetDone(isFull, G.TaskTracker.Held[index]);
        if (!isFull || index >= _stars.Length)
            return;
        ShowStar(index, true);
        Sound.SetPitch("star", MathF.Pow(Third, index));
        Sound.PlayOneShot("star");
        _flash.Object.SetActive(true);
        _flash.Transform.LocalPosition = _stars[index].Transform.LocalPosition;
        Tweens.Float(0, 1, FlashSeconds, part => (_flash.Alpha, _flash.Transform.LocalScale) = (1 - part, new(1 + (FlashSize - 1) * part))).Eased(Ease.OutQuad).OwnedBy(_flash);
        var window = (RectTransform)Transform;
        Tweens.Float(0, 1, ShakeSeconds, part => window.AnchoredPosition = new(0, ShakeBy * (1 - part) * MathF.Sin(part * 5 * MathF.PI))).OwnedBy(this);
    }

    static void Tick(int number)
    {
        Sound.SetPitch("count", 1 + TickRise * number);
        Sound.PlayOneShot("count");
    }

    /// <summary>What is done or not done has nothing to count.</summary>
    static void FillTask(QuestTask task, TaskResultView view, float part)
    {
        view.SetProgress(task.GetTargetProgress() > 1 ? task.EvaluateProgressString((uint)MathF.Floor(task.GetProgress() * part)) : "");
        view.SetReward((uint)MathF.Floor(task.Reward.Amount * part), task.IsFull ? 0 : task.FullReward);
    }

    /// <summary>The reward holds what an item can hold.</summary>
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
