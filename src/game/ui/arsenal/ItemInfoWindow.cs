namespace Korvel.Vosk;

/// <summary>Shows everything about one item. The player can upgrade, equip or sell it here.</summary>
[ScriptType]
public sealed class ItemInfoWindow : ParameterWindow<InventoryItemView, bool>
{
    [Authored] Label _header = null!, _equipButtonText = null!;
    [Authored] Button _closeButton = null!, _equipButton = null!, _upgradeButton = null!;
    [Authored] ItemPreviewContainer _previewContainer = null!;
    [Authored] Slider _upgradeProgress = null!;
    [Authored] ItemCharacteristicsInfoView _characteristics = null!;
    [Authored] RewardsInfo _craftInfo = null!;
    [Authored] Transform _arrowCollection = null!;
    [Authored] CharacterPowerPopup _powerPopup = null!;
    [Authored] SceneObject? _freeText;

    /// <summary>Replaces the price when the item has reached its highest upgrade level.</summary>
    [Authored] SceneObject _mostText = null!;

    Action<Item>? _onEquipClickAction;
    InventoryItemView _itemView = null!;
    Item _currentItem;
    Tween? _arrowSequence, _progress;
    int _playerPower;
    bool _inInventory, _isUpgradeFree;

    public override int ZOrder => -3;

    /// <summary>The button that the Enter key taps. While the next upgrade is free, this is the upgrade button.</summary>
    public override Button? MainButton
    {
        get
        {
            bool canUpgradeFree = _isUpgradeFree && _upgradeButton.Interactable && CanReach(_upgradeButton);
            return canUpgradeFree ? _upgradeButton : base.MainButton;
        }
    }

    [NotForScripts]
    public void SetActionButtonClickAction(Action<Item> action) => _previewContainer.SetActionButtonClickAction(action);

    [NotForScripts]
    public void SetArrowActionClickAction(Action<InventoryItemView, ItemPreviewContainer.EnumArrow> action) => _previewContainer.SetArrowClickAction(action);

    [NotForScripts]
    public void SetEquipButtonClickAction(Action<Item>? action) => _onEquipClickAction = action;

    [NotForScripts]
    public void BlockSelling() => _previewContainer.BlockSelling();

    /// <summary>The shown item, including upgrades that were just bought in this window.</summary>
    [NotForScripts]
    public Item CurrentItem => _currentItem;

    /// <summary>Makes the next upgrade free, for the lesson about upgrades.</summary>
    public void ActivateFreeUpgrade()
    {
        _isUpgradeFree = true;
        if (_currentItem.IsValid())
            UpdateInfo(animated: false);
    }

    [NotForScripts]
    public bool IsEquipped() => !_inInventory;

    [NotForScripts]
    public bool CanUpgrade() => G.Character.CanImprove(_currentItem, _isUpgradeFree);

    protected override void OnInit()
    {
        _upgradeButton.Clicked.Add(BuyUpgrade);
        _closeButton.Clicked.Add(Close);
        _equipButton.Clicked.Add(() =>
        {
            _onEquipClickAction?.Invoke(_currentItem);
            Close();
        });
    }

    protected override void OnShow(InventoryItemView cell, bool inInventory)
    {
        _itemView = cell;
        _inInventory = inInventory;
        _currentItem = cell.Owner;
        _playerPower = G.Character.GetTotalPower();
        _powerPopup.ForceStop();
        string quality = $"{_currentItem.Grade}";
        _header.Text = $"{UiText.Colored(quality.ToLowerInvariant(), Localization.Translate($"Grade/{quality}").InCapitals())} "
            + Localization.Translate(_currentItem.Equipment!.name).InCapitals();
        _previewContainer.ActivateSellButton(inInventory);
        _equipButton.Interactable = inInventory;
        _equipButtonText.Text = Localization.Translate(inInventory ? "Equip" : "Equipped");
        UpdateInfo(animated: false);
    }

    void BuyUpgrade()
    {
        if (!G.Character.Improve(ref _currentItem, IsEquipped(), _isUpgradeFree))
            return;
        if (_isUpgradeFree)
            Save.Tutorial.AddCompleted("FreeImprovement");
        _isUpgradeFree = false;
        G.SaveGameState();
        G.Metrics.AddEvent("Equipment Upgrade", $"{_currentItem.Conf!.strid}_{_currentItem.Grade}_base_level_{_currentItem.UILevel}");
        Sound.PlayOneShot("reward_multiply");
        _previewContainer.PlayUpgradeEffect();
        UpdateInfo(animated: true);
        if (IsEquipped())
        {
            int power = G.Character.GetTotalPower();
            _powerPopup.Play(power, _playerPower);
            _playerPower = power;
        }
        UI.GetWindow<StockCountersWindow>()?.SyncCounters(skip_animation: true);
    }

    void UpdateInfo(bool animated)
    {
        _freeText.OrNull()?.SetActive(_isUpgradeFree && !_currentItem.IsMaxCraftLevel());
        _mostText.SetActive(_currentItem.IsMaxCraftLevel());
        _previewContainer.SetItem(_itemView, _currentItem);
        _characteristics.Clear();
        _characteristics.Init(_currentItem);
        int most = ItemHelper.GetMaxCraftLevelByQuality(_currentItem.Grade);
        float part = most == 0 ? 1 : (float)_currentItem.CraftLevel / most;
        _upgradeProgress.Fill!.Parts = most;
        _progress?.Kill();
        if (animated)
            _progress = Tweens.Float(() => _upgradeProgress.Normalized, value => _upgradeProgress.Normalized = value, part, 0.3f).OwnedBy(this);
        else
            _upgradeProgress.Normalized = part;
        ShowPrice();
        _upgradeButton.Interactable = CanUpgrade();
        if (_upgradeButton.Interactable)
        {
            StartArrowPulseSequence();
            return;
        }
        _arrowSequence?.Kill();
        _arrowSequence = null;
        _arrowCollection.LocalScale = Vector3.One;
    }

    void ShowPrice()
    {
        _craftInfo.Clear();
        if (_currentItem.IsMaxCraftLevel() || _isUpgradeFree)
            return;
        var (money, resource) = _currentItem.GetCurrentCraftPrice();
        uint token = _currentItem.GetCraftResource().id, coins = (uint)EnumStock.MONEY;
        if (resource > 0)
            Show(token, resource, $"{G.Character.Inventory.GetTotalAmount(token)}/{resource}");
        if (money > 0)
            Show(coins, money, UiText.Number(money));

        void Show(uint proto, int amount, string text) => _craftInfo.AddElement(Item.Make(proto, amount))
            .SetBottomText(G.Character.Inventory.GetTotalAmount(proto) < amount ? UiText.Colored("red", text) : text);
    }

    void StartArrowPulseSequence() => _arrowSequence ??=
        Tweens.Scale(_arrowCollection, new(0.9f), 0.5f).Eased(Ease.InOutSine).Looped(backAndForth: true).OwnedBy(this);
}

/// <summary>Shows an item, with a button to sell it and arrows to other items.</summary>
public sealed class ItemPreviewContainer : Component
{
    public enum EnumArrow
    {
        RIGHT,
        LEFT,
    }

    [Authored] RewardItemView _view = null!;
    [Authored] Button _leftArrow = null!, _rightArrow = null!, _actionButton = null!;
    [Authored] Label? _price;

    InventoryItemView _cell = null!;
    Item _item;
    Action<InventoryItemView, EnumArrow>? _onArrowClick;
    Action<Item>? _onActionButtonClick;
    Tween? _upgradeEffect;
    double _sellsFrom;

    public void SetArrowClickAction(Action<InventoryItemView, EnumArrow> action) => _onArrowClick = action;

    public void SetActionButtonClickAction(Action<Item> action) => _onActionButtonClick = action;

    /// <summary>Does the same as a tap on the left or right arrow.</summary>
    public void SendArrowEvent(EnumArrow arrow) => _onArrowClick?.Invoke(_cell, arrow);

    public void ActivateSellButton(bool isActive) => _actionButton.Object.SetActive(isActive);

    public void SetItem(InventoryItemView cell, Item item)
    {
        (_cell, _item) = (cell, item);
        _view.SetReward(item);
        if (_price.IsAlive())
            _price.Text = UiText.Number(item.GetSellCost());
    }

    /// <summary>Blocks the sell button for a moment, so that a double tap does not sell two items.</summary>
    public void BlockSelling()
    {
        const float rest = 0.6f;
        _sellsFrom = Clock.Time + rest;
        _actionButton.Interactable = false;
    }

    protected override void OnUpdate()
    {
        if (_actionButton.Interactable)
            return;
        if (Pointer.Current.IsDown)
            BlockSelling();
        else if (Clock.Time >= _sellsFrom)
            _actionButton.Interactable = true;
    }

    public void PlayUpgradeEffect()
    {
        _upgradeEffect?.Kill(complete: true);
        _upgradeEffect = Tweens.PunchScale(_view.Transform, 0.12f, 0.4f, 4).OwnedBy(this);
    }

    protected override void OnCreated()
    {
        _leftArrow.Clicked.Add(() => SendArrowEvent(EnumArrow.LEFT));
        _rightArrow.Clicked.Add(() => SendArrowEvent(EnumArrow.RIGHT));
        _actionButton.Clicked.Add(() => _onActionButtonClick?.Invoke(_item));
    }
}
