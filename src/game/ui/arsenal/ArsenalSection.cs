// The arsenal page, where the player equips, upgrades and sells items.
namespace Korvel.Vosk;

public sealed class ArsenalSection : Component
{
    const string EquipSound = "ammunition_equip";

    [Authored] InventoryView _inventory = null!;
    [Authored] EquipmentView _equipment = null!;
    [Authored] CharacterPowerPopup _powerPopup = null!;

    Character _owner = null!;
    EnumInventoryViewState _state;
    Item _itemForEquip;
    int _prevOwnerPower;
    bool _skipFrame, _refreshInventoryDelayed, _refreshEquipmentDelayed;

    public void Init()
    {
        _owner = G.Character;
        _owner.Inventory.OnChange += OnInventoryChange;
        _owner.Equipment.OnChange += OnEquipmentChange;
        _inventory.Init();
        _inventory.SetEquipAction(Equip);
        _inventory.SetInfoAction((cell, _) => OpenInfo(cell));
        _inventory.SetShowNextItemAction(Step);
        _inventory.SetShowedItemPredicate(NeedShowItem);
        _inventory.SetOwner(_owner);
        _equipment.SetClickAction(ClickSlot);
        _equipment.SetUnEquipAction(Unequip);
        _equipment.SetInfoAction((cell, _) => OpenInfo(cell));
        _equipment.SetShowNextItemAction(Step);
        _equipment.Init(_owner);
        _prevOwnerPower = _owner.GetTotalPower();
        _powerPopup.ForceStop();
        SetDefaultState();
    }

    public void Dispose()
    {
        _owner.Inventory.OnChange -= OnInventoryChange;
        _owner.Equipment.OnChange -= OnEquipmentChange;
        _equipment.Dispose();
    }

    public void UpdateLocalization() => _refreshEquipmentDelayed = _refreshInventoryDelayed = true;

    public void SetOpen(bool isOpen)
    {
        _equipment.SetPreviewActive(isOpen);
        _prevOwnerPower = _owner.GetTotalPower();           // the power popup must not show changes that happened while the page was closed
        _refreshEquipmentDelayed = _refreshInventoryDelayed = isOpen;
    }

    public void SetDefaultState()
    {
        _state = EnumInventoryViewState.DEFAULT;
        FillState();
    }

    public void SetEquipItemState(Item item)
    {
        _state = EnumInventoryViewState.EQUIP_CONFLICT_ITEM;
        _itemForEquip = item;
        FillState();
    }

    public bool NeedShowItem(Item item) =>
        item.Equipment is { } equipment && !item.IsSkin() && !equipment.equipment_slot.Contains(EnumUnitEquipmentSlot.MELEE_WEAPON);

    /// <summary>Returns the element that the player has to tap to equip a better item. Null if he has no better item.</summary>
    public Transform? FindBetterItem()
    {
        ShowChanges();
        if (_state == EnumInventoryViewState.EQUIP_CONFLICT_ITEM)
            return _equipment.FindSlotsFor(_owner.Equipment.FindSlotsFor(_itemForEquip))[0].View.Transform;
        return _inventory.GetShownItems().Find(cell => _owner.Inventory.IsBestItemForEquip(cell.Owner, _owner.Equipment))?.NextTap;
    }

    public bool NeedAvailableMark() => _inventory.HasBestItemForEquip();

    public void RefreshEquipment()
    {
        _equipment.RefreshSlots();
        int power = _owner.GetTotalPower();
        if (power != _prevOwnerPower)
            _powerPopup.Play(power, _prevOwnerPower);
        _prevOwnerPower = power;
    }

    protected override void OnUpdate()
    {
        ShowChanges();
        if (_skipFrame)
            _skipFrame = false;
        else if (_state == EnumInventoryViewState.EQUIP_CONFLICT_ITEM && Pointer.Current.WentUp && Object.Tag != "Tutorial")
            SetDefaultState();
    }

    void ShowChanges()
    {
        if (_refreshEquipmentDelayed)
        {
            _refreshEquipmentDelayed = false;
            RefreshEquipment();
        }
        if (_refreshInventoryDelayed)
        {
            _refreshInventoryDelayed = false;
            _inventory.RefreshInventoryItems(softUpdate: false);
        }
    }

    void FillState()
    {
        bool isChoosingSlot = _state == EnumInventoryViewState.EQUIP_CONFLICT_ITEM;
        foreach (var slot in _equipment.GetSlots())
            slot.View.SetCanSelect(!isChoosingSlot);        // while the player chooses a slot for a new weapon, a tap must not select the old weapon
        if (!isChoosingSlot)
        {
            foreach (var slot in _equipment.GetSlots())
                slot.Shake(false);
            _inventory.SetDefaultState();
            return;
        }
        _skipFrame = true;
        _inventory.SetEquipItemState(_itemForEquip);
        foreach (var slot in _equipment.FindSlotsFor(_owner.Equipment.FindSlotsFor(_itemForEquip)))
            slot.Shake(true);
    }

    void Equip(InventoryItemView cell) => Equip(cell.Owner);

    void Equip(Item item)
    {
        if (item.Weapon != null && !_owner.Equipment.HasFreeSlotFor(item))
        {
            SetEquipItemState(item);
            return;
        }
        G.Metrics.AddEvent("Equipment", "item_equipped");
        if (item.Weapon != null)
            _owner.Equipment.EquipFromInventoryOnFreeSlot(item, _owner.Inventory);
        else
            _owner.Equipment.EquipFromInventory(item, _owner.Inventory);
        EndChange();
    }

    /// <summary>Plays a sound and saves the game. Has to be called after each change of the equipment.</summary>
    static void EndChange()
    {
        Sound.PlayOneShot(EquipSound);
        G.SaveGameState(isQuick: true);
    }

    void ClickSlot(SlotData slot)
    {
        if (_state != EnumInventoryViewState.EQUIP_CONFLICT_ITEM)
            return;
        var item = _inventory.ItemForEquipment;
        if (_owner.Equipment.CanEquipOnSlotType(item, slot.Name))
        {
            G.Metrics.AddEvent("Equipment", "item_equipped");
            _owner.Equipment.EquipFromInventory(item, slot.Name, _owner.Inventory);
            EndChange();
        }
        SetDefaultState();
    }

    void Unequip(SlotData slot)
    {
        G.Metrics.AddEvent("Equipment", "item_unequipped");
        if (_owner.Equipment.FindSlot(slot.Name) is { } worn)
            _owner.Equipment.UnequipToInventory(worn, _owner.Inventory);
        EndChange();
    }

    void OpenInfo(InventoryItemView cell)
    {
        ShowInfo(cell);
        G.Metrics.AddEvent("UI", "open_armory_item_info");
    }

    void ShowInfo(InventoryItemView cell)
    {
        bool isWorn = _equipment.Has(cell);         // compares the views, because an item in the inventory can be equal to an equipped one
        var window = UI.Show<ItemInfoWindow, InventoryItemView, bool>(cell, !isWorn);
        window.SetEquipButtonClickAction(isWorn ? null : Equip);
        window.SetArrowActionClickAction((shown, arrow) =>
        {
            ShowChanges();
            bool hasNext = isWorn ? _equipment.TryShowNextItem(shown, arrow) : _inventory.TryShowNextItem(shown, arrow);
            if (!hasNext)
                window.Close();
        });
        window.SetActionButtonClickAction(item =>
        {
            if (ItemHelper.CanGetAgain(item))
                Sell(cell, item, window);
            else
                WindowsHelper.ShowConfirmationWindow("Arsenal/SellForGood", () => Sell(cell, item, window));
        });
    }

    /// <summary>Sells an item, and then shows the next item in the list.</summary>
    void Sell(InventoryItemView cell, Item item, ItemInfoWindow window)
    {
        ShowChanges();
        int index = IndexOf(cell, item, _inventory.GetShownItems());
        if (!_owner.Inventory.SellSlot(item))
            return;
        G.SaveGameState();
        window.BlockSelling();
        G.Metrics.AddEvent("Equipment", "item_sold");
        ShowChanges();
        var left = _inventory.GetShownItems();
        if (left.Count == 0)
            window.Close();
        else
            ShowInfo(left[index >= 0 && index < left.Count ? index : 0]);
    }

    /// <summary>Shows the next or the previous item of the list. Returns false if the list no longer contains the current item.</summary>
    bool Step(InventoryItemView cell, ItemPreviewContainer.EnumArrow direction, List<InventoryItemView> cells)
    {
        int at = IndexOf(cell, UI.GetWindow<ItemInfoWindow>()?.CurrentItem ?? cell.Owner, cells);
        if (at < 0)
            return false;
        int step = direction == ItemPreviewContainer.EnumArrow.LEFT ? -1 : 1;
        ShowInfo(cells[(at + step + cells.Count) % cells.Count]);
        return true;
    }

    /// <summary>Returns the index of the item's cell, or -1. Checks <paramref name="cell"/> first, because other cells can show equal items.</summary>
    static int IndexOf(InventoryItemView cell, Item item, List<InventoryItemView> cells) =>
        cell.Owner.IsSame(item) ? cells.IndexOf(cell) : cells.FindIndex(view => view.Owner.IsSame(item));

    void OnInventoryChange(Inventory inventory, InventoryEvent change) =>
        _refreshInventoryDelayed |= change.Type == InventoryEventType.UPDATE_INDICATORS || NeedShowItem(change.Item);

    void OnEquipmentChange(EquipmentEvent change) => _refreshEquipmentDelayed = _refreshInventoryDelayed = true;
}
