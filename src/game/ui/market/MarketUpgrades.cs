// Improves a whole kind of weapon: what it does now, what the next level adds, and what that costs. The level is saved by the
// kind's table; what it does for a weapon is reckoned with all else that acts on it (meta/StatsHelper.Weapons.cs).
using quill;

namespace Korvel.Vosk;

public sealed class MarketUpgradeSectionView : Component
{
    [Authored] MarketUpgradeStatsSection _stats = null!;

    /// <summary>Says all that becomes better: some kinds have their goods in several sections.</summary>
    [Authored] Localize _kind = null!;
    [Authored] MarketUpgradeLevelView _level = null!;
    [Authored] MarketUpgradeButtonSection _button = null!;

    MarketOffer _offer = null!;
    ConfItemStats? _itemUpgrades;
    ConfUpgradeLevel? _nextLevelConfig;

    /// <summary>With the offer that is shown: it now does more.</summary>
    public event Action<MarketOffer>? Improved;

    public void Init()
    {
        _button.Init();
        _button.OnUpgradeBought += Buy;
    }

    /// <summary>Shows what an improvement does; the section hides for things without a table.</summary>
    public void SetItem(MarketOffer offer)
    {
        _stats.Clear();
        var proto = offer.Proto;
        (_offer, _itemUpgrades, _nextLevelConfig) = (offer, StatsHelper.FindImprovements(proto), null);
        Object.SetActive(HasUpgrade());
        if (_itemUpgrades == null)
            return;
        _kind.Term = $"Market/Improve/{_itemUpgrades.type}";
        _stats.Init(_itemUpgrades, offer.Shown);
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

    /// <summary>Asks first whoever has nothing that would become better.</summary>
    void Buy()
    {
        if (_nextLevelConfig == null)
            return;
        if (!CanBuy())
        {
            bool needsCoins = _nextLevelConfig.price.Exists(static part => part.proto_id == (uint)EnumStock.MONEY && !HasEnough(part));
            WindowsHelper.ShowConfirmationWindow(needsCoins ? "DontHaveEnoughResources" : "DontHaveEnoughParts");
        }
        else if (_offer.IsKindMissing)
            WindowsHelper.ShowConfirmationWindow("Market/NoneYet/Ask", Pay);
        else
            Pay();
    }

    /// <summary>For the next level: the whole price is paid, or nothing happens.</summary>
    void Pay()
    {
        if (!CanBuy())
            return;
        foreach (var part in _nextLevelConfig!.price)
            G.Character.Inventory.ConsumeItem(part.proto_id, part.amount);
        uint level = Save.Upgrades.GetLevel(_itemUpgrades!.id) + 1;
        Save.Upgrades.SetLevel(_itemUpgrades.id, level);
        G.SaveGameState();
        UI.GetWindow<StockCountersWindow>()?.SyncCounters(false);
        G.Metrics.AddEvent("weapon_upgrades", _itemUpgrades.type.ToString(), $"{_itemUpgrades.strid}_lvl_{level}");
        GameEventsService.MakeEvent("Quests_InvokeTask", Val.NewStr(G.VM, "Task_WeaponUpgrade"), Val.NewInt(G.VM, 1));
        UpdateView();
        Improved?.Invoke(_offer);
    }
}

/// <summary>What the weapon does at the present level, and what the next one adds.</summary>
public sealed class MarketUpgradeStatsSection : Component
{
    /// <summary>A smaller gain is not worth a word.</summary>
    const float LeastGain = 0.1f;

    [Authored] Transform _container = null!;
    [Authored] StatView _statTemplate = null!;

    readonly Dictionary<EnumStatType, StatView> _statViews = [];
    Dictionary<EnumStatType, ConfStat>? _allStats;
    ConfItemStats? _itemStats;
    Item _weapon;

    public void Init(ConfItemStats itemStats, Item weapon)
    {
        _allStats ??= G.Configs.Get<ConfGameStats>("@game_stats").all.Select(G.Configs.Get<ConfStat>).ToDictionary(stat => stat.type);
        (_itemStats, _weapon) = (itemStats, weapon);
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
        var figures = StatsHelper.GetWeaponFigures(_weapon, G.Character.Equipment);
        foreach (var stat in now.stats)
        {
            if (!_statViews.TryGetValue(stat.type, out var view))
            {
                _statViews[stat.type] = view = Assets.Create(_statTemplate, _container);
                view.Init(_allStats![stat.type]);
            }
            float value = figures.ValueOf(stat.type);
            view.SetValue(Rounded(value));
            if (next?.stats.Find(other => other.type == stat.type) is { } then && MathF.Abs(then.value - stat.value) > LeastGain)
                view.SetUpgradeValue(Rounded(value + then.value - stat.value) - Rounded(value));       // both figures that are read agree with it
            else
                view.HideUpgradeValue();
        }
    }

    /// <summary>First to hundredths: a half that was reckoned in two ways would go up once and down once.</summary>
    static float Rounded(float value) => MathF.Round(MathF.Round(value, 2), 1);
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

    static string Written(float value) => UiText.Decimal(value, value - MathF.Floor(value) > 0 ? "F1" : "F0");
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

    /// <param name="level">From 0, which is reached from the beginning.</param>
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

/// <summary>Dimmed while there is nothing to buy, or too little to pay with; then a touch still says what is missing.</summary>
public sealed class MarketUpgradeButtonSection : Component
{
    [Authored] Transform _priceContainer = null!;
    [Authored] MarketUpgradePriceItem _priceItemTemplate = null!;
    [Authored] Button _upgradeButton = null!;

    /// <summary>Lies over the other one while the price is too high.</summary>
    [Authored] Button _poorButton = null!;

    List<ConfItemAmount> _price = [];

    public event Action? OnUpgradeBought;

    public void Init()
    {
        _upgradeButton.Clicked.Add(() => OnUpgradeBought?.Invoke());
        _poorButton.Clicked.Add(() => OnUpgradeBought?.Invoke());
        G.Character.Inventory.OnChange += OnInventoryChange;
    }

    public void SetLevel(ConfUpgradeLevel nextLevelConfig) => SetPrice(nextLevelConfig.price);

    public void SetPrice(List<ConfItemAmount> priceItems)
    {
        _priceContainer.DestroyChilds();
        foreach (var part in priceItems)
            Assets.Create(_priceItemTemplate, _priceContainer).SetPrice(part);
        _price = priceItems;
        ShowState();
    }

    /// <summary>There is nothing more to buy.</summary>
    public void SetMaxView() => SetPrice([]);

    protected override void OnDestroyed() => G.Character.Inventory.OnChange -= OnInventoryChange;

    void OnInventoryChange(Inventory inventory, InventoryEvent change) => ShowState();

    void ShowState()
    {
        bool isEnough = _price.TrueForAll(MarketUpgradeSectionView.HasEnough);
        _upgradeButton.Interactable = isEnough && _price.Count > 0;
        _poorButton.Object.SetActive(!isEnough);
    }
}

/// <summary>Red for as long as the player has too little of it.</summary>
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

    void UpdateColor() =>
        _amount.Color = G.Character.Inventory.GetTotalAmount(_priceConfig.proto_id) >= _priceConfig.amount ? Color.White : Shades.One("red");
}
