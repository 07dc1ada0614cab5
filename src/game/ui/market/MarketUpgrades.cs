// Sells market upgrades, which improve all weapons of a type.
using quill;

namespace Korvel.Vosk;

public sealed class MarketUpgradeSectionView : Component
{
    [Authored] MarketUpgradeStatsSection _stats = null!;
    [Authored] MarketUpgradeLevelView _level = null!;
    [Authored] MarketUpgradeButtonSection _button = null!;

    ConfItemStats? _itemUpgrades;
    ConfUpgradeLevel? _nextLevelConfig;

    public void Init()
    {
        _button.Init();
        _button.OnUpgradeBought += Buy;
    }

    /// <summary>Shows the market upgrades for an item. Hides itself if there are none.</summary>
    public void SetItem(MarketOffer offer)
    {
        _stats.Clear();
        _itemUpgrades = StatsHelper.FindImprovements(offer.Proto);
        Object.SetActive(HasUpgrade());
        if (_itemUpgrades == null)
            return;
        _stats.Init(_itemUpgrades, (ProtoWeapon)offer.Proto);
        _level.Init(_itemUpgrades.levels.Count);
        UpdateView();
    }

    public bool HasUpgrade() => _itemUpgrades != null;

    public bool CanBuy() => _nextLevelConfig != null && _nextLevelConfig.price.TrueForAll(HasEnough);

    public static bool HasEnough(ConfItemAmount part) => G.Character.Inventory.GetTotalAmount(part.proto_id) >= part.amount;

    void UpdateView()
    {
        uint level = Save.Upgrades.GetLevel(_itemUpgrades!.id);
        _nextLevelConfig = _itemUpgrades.levels.Find(row => row.level == level + 1);
        _stats.UpdateStats(level);
        _level.SetLevel((int)level, _nextLevelConfig == null);
        if (_nextLevelConfig != null)
            _button.SetLevel(_nextLevelConfig);
        else
            _button.SetMaxView();
    }

    void Buy()
    {
        if (_nextLevelConfig == null)
            return;
        if (!CanBuy())
        {
            WindowsHelper.ShowConfirmationWindow("DontHaveEnoughResources");
            return;
        }
        foreach (var part in _nextLevelConfig.price)
            G.Character.Inventory.ConsumeItem(part.proto_id, part.amount);
        uint level = Save.Upgrades.GetLevel(_itemUpgrades!.id) + 1;
        Save.Upgrades.SetLevel(_itemUpgrades.id, level);
        G.SaveGameState();
        UI.GetWindow<StockCountersWindow>()?.SyncCounters(false);
        G.Metrics.AddEvent("weapon_upgrades", _itemUpgrades.type.ToString(), $"{_itemUpgrades.strid}_lvl_{level}");
        GameEventsService.MakeEvent("Quests_InvokeTask", Val.NewStr(G.VM, "Task_WeaponUpgrade"), Val.NewInt(G.VM, 1));
        UpdateView();
    }
}

/// <summary>Shows the stats of a weapon, and how much the next market upgrade changes them.</summary>
public sealed class MarketUpgradeStatsSection : Component
{
    /// <summary>The change of a stat is shown only if it is greater than this.</summary>
    const float LeastGain = 0.1f;

    [Authored] Transform _container = null!;
    [Authored] StatView _statTemplate = null!;

    readonly Dictionary<EnumStatType, StatView> _statViews = [];
    Dictionary<EnumStatType, ConfStat>? _allStats;
    ConfItemStats? _itemStats;
    ProtoWeapon _protoWeapon = null!;

    public void Init(ConfItemStats itemStats, ProtoWeapon protoWeapon)
    {
        _allStats ??= G.Configs.Get<ConfGameStats>("@game_stats").all.Select(G.Configs.Get<ConfStat>).ToDictionary(stat => stat.type);
        (_itemStats, _protoWeapon) = (itemStats, protoWeapon);
    }

    public void Clear()
    {
        foreach (var view in _statViews.Values)
            Destroy(view.Object);
        _statViews.Clear();
        _itemStats = null;
    }

    public void UpdateStats(uint level)
    {
        var now = _itemStats!.levels.Find(row => row.level == level) ?? throw new ContentException($"{_itemStats.strid} has no level {level}");
        var next = _itemStats.levels.Find(row => row.level == level + 1);
        foreach (var stat in now.stats)
        {
            if (!_statViews.TryGetValue(stat.type, out var view))
            {
                _statViews[stat.type] = view = Assets.Create(_statTemplate, _container);
                view.Init(_allStats![stat.type]);
            }
            view.SetValue((_protoWeapon.upgrades_delta.Find(delta => delta.type == stat.type)?.value ?? 0) + stat.value);
            float valueThen = next?.stats.Find(other => other.type == stat.type)?.value ?? stat.value;
            float gain = valueThen - stat.value;
            if (MathF.Abs(gain) > LeastGain)
                view.SetUpgradeValue(gain);
            else
                view.HideUpgradeValue();
        }
    }
}

public sealed class StatView : Component
{
    [Authored] Image _icon = null!;
    [Authored] Label _name = null!, _text = null!, _upgradeText = null!;

    public void Init(ConfStat config)
    {
        _icon.Sprite = Assets.Load<Sprite>(config.icon);
        _name.Text = config.name.Length > 0 ? Localization.Translate(config.name) : "";
    }

    public void SetValue(float value) => _text.Text = Written(value);

    public void SetUpgradeValue(float value)
    {
        _upgradeText.Object.SetActive(true);
        _upgradeText.Text = (value > 0 ? "+" : "") + Written(value);
    }

    public void HideUpgradeValue() => _upgradeText.Object.SetActive(false);

    static string Written(float value) => UiText.Decimal(value, "0.#");
}

public sealed class MarketUpgradeLevelView : Component
{
    [Authored] Transform _container = null!;
    [Authored] MarketUpgradeLevelItemView _itemTemplate = null!;
    [Authored] Label _levelText = null!;

    readonly List<MarketUpgradeLevelItemView> _items = [];

    public void Init(int count)
    {
        _container.DestroyChilds();
        _items.Clear();
        for (int i = 0; i < count; i++)
            _items.Add(Assets.Create(_itemTemplate, _container));
    }

    /// <param name="level">Number of market upgrades that the player has bought for this type of weapon.</param>
    public void SetLevel(int level, bool isMax)
    {
        for (int i = 0; i < _items.Count; i++)
            _items[i].SetUpgraded(i <= level);
        _levelText.Text = isMax ? Localization.Translate("Arsenal/Most") : $"{Localization.Translate("Lvl")} {level + 1}";
    }
}

public sealed class MarketUpgradeLevelItemView : Component
{
    [Authored] SceneObject _upgraded = null!;

    public void SetUpgraded(bool isUpgraded) => _upgraded.SetActive(isUpgraded);
}

public sealed class MarketUpgradeButtonSection : Component
{
    [Authored] Transform _priceContainer = null!;
    [Authored] MarketUpgradePriceItem _priceItemTemplate = null!;
    [Authored] Button _upgradeButton = null!;

    public event Action? OnUpgradeBought;

    public void Init() => _upgradeButton.Clicked.Add(() => OnUpgradeBought?.Invoke());

    public void SetLevel(ConfUpgradeLevel nextLevelConfig) => SetPrice(nextLevelConfig.price);

    public void SetPrice(List<ConfItemAmount> priceItems)
    {
        _priceContainer.DestroyChilds();
        foreach (var part in priceItems)
            Assets.Create(_priceItemTemplate, _priceContainer).SetPrice(part);
        _upgradeButton.Interactable = priceItems.Count > 0;
    }

    /// <summary>Disables the button and removes the price, because the player has bought all upgrades.</summary>
    public void SetMaxView() => SetPrice([]);
}

/// <summary>One currency of a price. The amount is red while the player has too little.</summary>
public sealed class MarketUpgradePriceItem : Component
{
    [Authored] Image _icon = null!;
    [Authored] Label _amount = null!;

    ConfItemAmount _priceConfig = null!;

    public void SetPrice(ConfItemAmount config)
    {
        _priceConfig = config;
        _icon.Sprite = Assets.Load<Sprite>(G.Configs.Get<ProtoStock>(config.proto_id).icon);
        _amount.Text = $"{config.amount}";
        UpdateColor();
        G.Character.Inventory.OnChange += OnInventoryChange;
    }

    protected override void OnDestroyed() => G.Character.Inventory.OnChange -= OnInventoryChange;

    void OnInventoryChange(Inventory inventory, InventoryEvent change)
    {
        if (change.Item.ProtoId == _priceConfig.proto_id)
            UpdateColor();
    }

    void UpdateColor() => _amount.Color = MarketUpgradeSectionView.HasEnough(_priceConfig) ? Color.White : Shades.One("red");
}
