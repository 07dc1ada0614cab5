// The card of the next level in the menu, with the button that starts it.
using InterstitialRemotes;
using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

[ScriptType]
public sealed class LevelInfoSection : Component
{
    [Authored] Label _title = null!;
    [Authored] Button _playButton = null!;
    [Authored] Localize _playerPower = null!, _requiredPower = null!;
    [Authored] Label _energyInfo = null!;
    [Authored] EnemiesInfo _enemiesInfo = null!;
    [Authored] ColorLabels _labels = new();
    [Authored] RewardsInfo _rewardsInfo = null!;
    [Authored] LocationProgressFiller _locationProgress = null!;
    [Authored] MapSection? _map;
    [Authored] ChestProgressView? _chestProgressView;
    [Authored] ProfileLevelInfo _profileLevel = null!;

    uint _energyCost;

    public Transform transform => Transform;

    /// <summary>Shows the next level. Has to be called again when the player has made progress.</summary>
    public void Init()
    {
        _profileLevel.Init();
        var conf = WorldNavigator.GetCurrentLocation();
        var location = Save.Progress.EnsureLocation(conf.id);
        uint id = location.GetEnabledLevel();
        var level = G.Configs.Get<ConfLevel>(id != 0 ? id : location.GetLastCompletedLevel());
        int index = WorldNavigator.Levels.IndexOf(level);

        _title.Text = $"{index + 1} - {Localization.Translate(conf.name).InCapitals()}";
        LevelInfoWindow.ShowPower(_playerPower, _requiredPower, level);
        _map.OrNull()?.Init();
        _locationProgress.Init(location.BossConf?.icon, LevelInfoView.CreateFillerData(location), index - (int)conf.start_level_index);
        _labels.Init(level.color_marks);
        _enemiesInfo.Clear();
        _enemiesInfo.SetEnemies(level);
        _rewardsInfo.Clear();
        _rewardsInfo.SetRewards(level, isLevelCompleted: false);
        SyncChestProgress();
        _energyCost = level.energy_cost;
        ShowEnergy();
    }

    public void SyncChestProgress() => _chestProgressView.OrNull()?.Init(WorldNavigator.GetCurrentLocation().id);

    protected override void OnCreated()
    {
        _playButton.Clicked.Add(static () =>
        {
            if (InterstitialPlacements.Get().StartLevel)
                Ads.ShowInterstitialWindow("StartLevel");
            GameEventsService.MakeEvent("Level_Play");
        });
    }

    protected override void OnEnabled() => G.Character.Inventory.OnChange += OnInventoryChange;

    protected override void OnDisabled() => G.Character.Inventory.OnChange -= OnInventoryChange;

    void OnInventoryChange(Inventory inventory, InventoryEvent change)
    {
        if (change.Item.ProtoId == (uint)EnumStock.ENERGY)
            ShowEnergy();
    }

    void ShowEnergy() => _energyInfo.Text = LevelInfoWindow.EnergyText(_energyCost);
}
