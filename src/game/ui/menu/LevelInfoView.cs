namespace Korvel.Vosk;

/// <summary>Shows a level in one row: its location, number and enemies, and the coins that it gives.</summary>
public sealed class LevelInfoView : Component
{
    [Authored] ItemsFiller _filler = null!;
    [Authored] Image _bossIcon = null!, _levelIcon = null!;
    [Authored] Label _locationName = null!, _missionNumber = null!, _rewardValue = null!;

    /// <summary>Shows how many kinds of enemies the level has.</summary>
    [Authored] Label? _targetsValue;

    public static List<FillerItemData> CreateFillerData(Progress.Location location) =>
        [.. Enumerable.Repeat(new FillerItemData(false), location.LevelsCount)];

    public void Init(Progress.Location location, Progress.Level level)
    {
        _filler.Init(CreateFillerData(location), location.GetCompletedLevels());
        if (location.BossConf is { } boss)
            _bossIcon.Sprite = Assets.Load<Sprite>(boss.icon);
        if (GetLevelIcon(level.Conf) is { } icon)
            _levelIcon.Sprite = Assets.Load<Sprite>(icon);
        _locationName.Text = LocalizationHelper.GetTranslationOrTerm(location.Conf.name);
        _missionNumber.Text = $"{WorldNavigator.GetLevelNumber(level.Conf)}";
        if (_targetsValue.IsAlive())
            _targetsValue.Text = $"{GetUnitsCountOnLevel(level)}";
        var (least, most) = GetRewardsOnLevel(level.Conf);
        _rewardValue.Text = UiText.Range(least.Amount, most.Amount);
    }

    /// <summary>Returns the icon of the first enemy in the level, or null.</summary>
    public static string? GetLevelIcon(ConfLevel level) =>
        G.Configs.Get<ProtoCharacter>(UnitsOf(level)[0]).default_equip.Select(G.Configs.Find<ProtoEquipment>).OfType<ProtoUnit>().FirstOrDefault()?.icon;

    /// <summary>Returns how many kinds of enemies the level has.</summary>
    public static int GetUnitsCountOnLevel(Progress.Level level) => UnitsOf(level.Conf).Count;

    /// <summary>Returns the first reward of the level, with its lowest and highest possible amount.</summary>
    public static (Item Least, Item Most) GetRewardsOnLevel(ConfLevel level) =>
        LootHelper.GetPossibleLoot(G.Configs.Get<ConfLootSheet>(level.reward_loot_table))[0];

    static List<uint> UnitsOf(ConfLevel level) => G.Configs.Get<ConfUnitsList>("@levels/units_list").units_datas[(int)level.units_on_level_list_id].units;
}

/// <summary>Shows the rewards for a victory over a boss. A tap on the chest shows what it may contain.</summary>
public sealed class BossRewardsInfo : Component
{
    [Authored] RewardsInfo _rewardsInfo = null!;
    [Authored] Image _chestImage = null!;
    [Authored] Button _chestButton = null!;

    ConfLootChest? _lootChest;

    /// <summary>Shows the chest and the other rewards. Removes the chest from <paramref name="rows"/>.</summary>
    public void SetChest(ConfLootChest chest, List<ConfLootItem> rows)
    {
        _lootChest = chest;
        _chestImage.Sprite = Assets.Load<Sprite>(chest.closed_icon);
        int chestRow = rows.FindIndex(row => row.item == chest.id);
        if (chestRow >= 0)
            rows.RemoveAt(chestRow);
        _rewardsInfo.AddElements(rows.Select(row => LootSpawn.Create(row.item, row.amount_max)));
    }

    public void Clear() => _rewardsInfo.Clear();

    public void ShowChestInfo()
    {
        if (_lootChest != null)
            UI.Show<ChestInfoWindow, ConfLootChest>(_lootChest);
    }

    protected override void OnCreated() => _chestButton.Clicked.Add(ShowChestInfo);
}
