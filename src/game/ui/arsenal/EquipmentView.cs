namespace Korvel.Vosk;

/// <summary>An equipment slot on the arsenal page.</summary>
[AuthoredRecord]
public sealed class SlotData
{
    [Authored] public EnumUnitEquipmentSlot Name;
    [Authored] public Transform Root = null!;
    [Authored] public InventoryItemView View = null!;

    Tween? _shaking;
    Vector3 _size;

    /// <summary>Makes the slot pulse while the player can choose it for a new weapon.</summary>
    public void Shake(bool on)
    {
        if (on == (_shaking != null))
            return;
        Root.Find("Glow")?.Object.SetActive(on);
        if (on)
        {
            _size = Root.LocalScale;
            _shaking = Tweens.Scale(Root, _size * 1.08f, 0.25f).Eased(Ease.Flash).Looped(backAndForth: true);
            return;
        }
        _shaking!.Kill();
        _shaking = null;
        (Root.LocalRotation, Root.LocalScale) = (Quaternion.Identity, _size);
    }
}

/// <summary>Shows the player's character, its equipment, and its total damage, health and power.</summary>
public sealed class EquipmentView : Component
{
    const float CharacterScale = 0.7f;

    [Authored] PointerListener _previewArea = null!;
    [Authored] RawImage _preview = null!;
    [Authored] Transform _selectItemPanel = null!;
    [Authored] Label _damageStat = null!, _healthStat = null!, _powerStat = null!;
    [Authored] List<SlotData> _slotViews = [];

    /// <summary>A button over the character that only says that something is still locked. Null if the page has none.</summary>
    [Authored] Button? _characterButton;

    Character _owner = null!;
    EquipmentCharacterDummy? _ownerModel;

    public event Action<SlotData>? OnClickEquip, OnSlotClick;

    public event Action<InventoryItemView, List<InventoryItemView>?>? OnClickInfo;

    public event ShowNextItem? ShowNextItem;

    public void Init(Character owner)
    {
        _owner = owner;
        _ownerModel = EquipmentCharacterDummy.Make(owner, CharacterScale);
        _preview.Source = _ownerModel.Picture;
        _previewArea.Pressed += _ => _ownerModel.OnStartDrag();
        _previewArea.Released += _ => _ownerModel.OnEndDrag();
        InfoBubbleWindow.ShowLockedOnTap(_characterButton);
        var panel = new SelectPanelData(new("ItemView/Info"), new("ItemView/Unequip", CanUnequip));
        foreach (var slot in _slotViews)
        {
            slot.View.Init();
            slot.View.SetupSelectPanel(panel);
            slot.View.SetSelectPanel(_selectItemPanel);
            slot.View.SetSuperiorityBadgeState(false);
            slot.View.Pin(false);
            slot.View.SetClickAction(ClickSlot);
            slot.View.SetInfoAction(view => OnClickInfo?.Invoke(view, null));
            slot.View.SetEquipAction(view => OnClickEquip?.Invoke(_slotViews.Find(slot => slot.View == view)!));
        }
        RefreshSlots();
    }

    public void SetPreviewActive(bool isActive) => _ownerModel?.SetActive(isActive);

    public void Dispose() => _ownerModel?.Dispose();

    /// <summary>Replaces all listeners of <see cref="OnClickEquip"/>. The three methods below do the same for the other events.</summary>
    public void SetUnEquipAction(Action<SlotData> action) => OnClickEquip = action;

    public void SetInfoAction(Action<InventoryItemView, List<InventoryItemView>?> action) => OnClickInfo = action;

    public void SetClickAction(Action<SlotData> action) => OnSlotClick = action;

    public void SetShowNextItemAction(ShowNextItem action) => ShowNextItem = action;

    public IReadOnlyList<SlotData> GetSlots() => _slotViews;

    public SlotData? FindSlot(EnumUnitEquipmentSlot type) => _slotViews.Find(slot => slot.Name == type);

    public bool Has(InventoryItemView cell) => _slotViews.Exists(slot => slot.View == cell);

    public List<SlotData> FindSlotsFor(List<EquipmentSlot> slots) =>
        [.. slots.Select(slot => FindSlot(slot.Conf.name)).OfType<SlotData>()];

    public void RefreshSlots()
    {
        foreach (var slot in _slotViews)
            slot.View.Dispose();
        foreach (var worn in _owner.Equipment.Slots)
        {
            if (worn.Empty || !worn.Conf.is_visible || FindSlot(worn.Conf.name) is not { } slot)
                continue;
            slot.View.SetItem(worn.Item);
            slot.View.Select(false);
        }
        _damageStat.Text = UiText.Fact("Stats/Damage", _owner.GetMiddleWeaponDps());
        _healthStat.Text = UiText.Fact("Stats/Health", _owner.GetTotalHealth());
        _powerStat.Text = UiText.Fact("Stats/Power", _owner.GetTotalPower());
    }

    public bool TryShowNextItem(InventoryItemView cell, ItemPreviewContainer.EnumArrow direction) =>
        ShowNextItem?.Invoke(cell, direction, [.. _slotViews.Select(slot => slot.View).Where(view => view.Owner.IsValid())]) ?? false;

    /// <summary>Whether the player can take off the item. One weapon of each kind has to stay equipped.</summary>
    bool CanUnequip(Item item) =>
        item.Weapon is not { } weapon || weapon.equipment_slot.Count(type => _owner.Equipment.GetSlotEquipment(type) != null) > 1;

    void ClickSlot(InventoryItemView clicked)
    {
        bool selects = !clicked.IsSelected;
        foreach (var slot in _slotViews)
        {
            slot.View.Select(selects && slot.View == clicked);
            if (slot.View == clicked)
                OnSlotClick?.Invoke(slot);
        }
    }
}
