// The card of the next level, and the button that starts it.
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
    [Authored] LocationProgressFiller? _locationProgress;
    [Authored] MapSection? _map;
    [Authored] ChestProgressView? _chestProgressView;
    [Authored] ProfileLevelInfo _profileLevel = null!;
    [Authored] MainMenuMapUI _ui = null!;

    public Transform transform => Transform;

    /// <summary>Fills the card. It does not look by itself, so this is called again when progress has changed.</summary>
    public void Init()
    {
        _profileLevel.Init();
        var conf = WorldNavigator.GetCurrentLocation();
        var location = Save.Progress.EnsureLocation(conf.id);
        uint id = location.GetEnabledLevel();
        var level = G.Configs.Get<ConfLevel>(id != 0 ? id : location.GetLastCompletedLevel());
        int index = WorldNavigator.Levels.IndexOf(level);

        string name = Localization.Translate(level.name.Length > 0 ? level.name : conf.name);
        _title.Text = $"<color=amber>{Localization.Translate("Menu/Level", new Dictionary<string, string> { ["VALUE"] = $"{index - (int)conf.start_level_index + 1}" })}</color>  {name.ToUpperInvariant()}";
        LevelInfoWindow.ShowPower(_playerPower, _requiredPower, level);
        _map.OrNull()?.Init();
        _locationProgress.OrNull()?.Init(location.BossConf?.icon, LevelInfoView.CreateFillerData(location), index - (int)conf.start_level_index);
        _labels.Init(level.color_marks);
        _enemiesInfo.Clear();
        _enemiesInfo.SetEnemies(level);
        _rewardsInfo.Clear();
        _rewardsInfo.SetRewards(level, isLevelCompleted: false);
        SyncChestProgress();
        _energyInfo.Text = LevelInfoWindow.EnergyText(level.energy_cost);
    }

    public void SyncChestProgress() => _chestProgressView.OrNull()?.Init(WorldNavigator.GetCurrentLocation().id);

    protected override void OnCreated()
    {
        _ui.Init();
        _playButton.Clicked.Add(static () =>
        {
            if (InterstitialPlacements.Get().StartLevel)
                Ads.ShowInterstitialWindow("StartLevel");
            GameEventsService.MakeEvent("Level_Play");
        });
    }
}

/// <summary>The settings button.</summary>
public sealed class MainMenuMapUI : Component
{
    [Authored] Button _settingsButton = null!;

    public void Init() => _settingsButton.Clicked.Add(() => UI.Show<SettingsWindow>());
}

public readonly record struct EnemyUnitInfo(ProtoUnit Unit, uint Level);

/// <summary>Who waits in a level: each look once.</summary>
public sealed class EnemiesInfo : LayoutElementKeeper<EnemyInfo, EnemyUnitInfo>
{
    public void SetEnemies(ConfLevel level)
    {
        var units = G.Configs.Get<ConfUnitsList>("@levels/units_list").units_datas[(int)level.units_on_level_list_id].units;
        var seen = new List<string>();
        var found = new List<EnemyUnitInfo>();
        foreach (uint id in units)
            foreach (uint equipment in G.Configs.Get<ProtoCharacter>(id).default_equip)
                if (G.Configs.Find<ProtoEquipment>(equipment) is ProtoUnit unit && seen.AddUnique(unit.icon))
                {
                    found.Add(new(unit, level.units_level));
                    break;
                }
        AddElements(found);
    }

    public override EnemyInfo AddElement(EnemyUnitInfo data)
    {
        var view = AddElement();
        view.Init(data.Unit, data.Level);
        return view;
    }
}

public sealed class EnemyInfo : Component
{
    [Authored] Image _enemyIcon = null!;
    [Authored] Label _level = null!;

    public void Init(ProtoUnit unit, uint level)
    {
        _enemyIcon.Sprite = Resources.Load<Sprite>(unit.icon);
        _level.Text = $"Lvl. {level}";
    }
}

public sealed class ProfileLevelInfo : Component
{
    [Authored] Slider? _slider;
    [Authored] Label _currentLevel = null!;
    [Authored] Label? _expInfo;

    Character? _character;

    public void Init()
    {
        if (_character == null)
        {
            _character = G.Character;
            _character.OnProfileLevelUp += OnProfileLevelUp;
        }
        UpdateInfo();
    }

    protected override void OnDestroyed()
    {
        if (_character != null)
            _character.OnProfileLevelUp -= OnProfileLevelUp;
    }

    void OnProfileLevelUp(int level) => UpdateInfo();

    void UpdateInfo()
    {
        var rows = EnergyHelper.GetStats().scale_info;
        ulong before = _character!.ProfileLevel == 0 ? 0 : rows.AtLevel(_character.ProfileLevel - 1)!.exp_required;
        ulong span = _character.GetRequiredExpForLevel() - before, gained = _character.GetLevelExpCount();
        _currentLevel.Text = Localization.Translate("ItemView/Lvl", new Dictionary<string, string> { ["VALUE"] = $"{_character.GetUIProfileLevel()}" });
        if (_slider.IsAlive())
            _slider.Value = span == 0 ? 1 : (float)gained / span;
        if (_expInfo.IsAlive())
            _expInfo.Text = $"{gained}/{span}";
    }
}
