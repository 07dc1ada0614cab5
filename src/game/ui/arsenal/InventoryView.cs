namespace Korvel.Vosk;

public enum EnumInventoryViewState
{
    DEFAULT,

    /// <summary>The player chooses which old weapon to replace with a new one.</summary>
    EQUIP_CONFLICT_ITEM,
}

public delegate bool ShowNextItem(InventoryItemView cell, ItemPreviewContainer.EnumArrow direction, List<InventoryItemView> cells);

/// <summary>The list of items that are not equipped.</summary>
public sealed class InventoryView : Component
{
    static readonly SelectPanelData Panel = new(new("ItemView/Info"), new("ItemView/Equip"));

    readonly List<InventoryItemView> _itemViews = [];
    readonly List<Item> _itemsSortedByPower = [];

    [Authored] InventoryItemView _itemTemplate = null!, _itemForEquipment = null!;
    [Authored] Label _capacityInfo = null!, _emptyInventoryText = null!;
    [Authored] Button _sortButton = null!;
    [Authored] Transform _selectItemPanel = null!, _slotsContainer = null!;
    [Authored] SceneObject _itemForEquipmentContainer = null!;
    [Authored] VoskUIScrollToSelection? _scrollToSelection;
    [Authored] ScrollView _list = null!;

    /// <summary>A button that only says that something is still locked. Null if the page has none.</summary>
    [Authored] Button? _masterButton;

    Character _owner = null!;
    bool _inverseSortDirection;
    Predicate<Item> _showItemPredicate = static _ => true;
    Action<InventoryItemView>? _onClick, _onClickEquip;
    Action<InventoryItemView, List<InventoryItemView>?>? _onClickInfo;
    ShowNextItem _showNextItem = static (_, _, _) => false;

    public Item ItemForEquipment => _itemForEquipment.Owner;

    public void Init()
    {
        _sortButton.Clicked.Add(OnClickSort);
        InfoBubbleWindow.ShowLockedOnTap(_masterButton);
        _itemForEquipment.Init();
        _itemForEquipment.SetCanSelect(false);
        _itemForEquipment.SetInteractable(false);
    }

    public void SetOwner(Character owner)
    {
        _owner = owner;
        RefreshInventoryItems(softUpdate: false);
        SetDefaultState();
    }

    public void SetShowedItemPredicate(Predicate<Item> predicate) => _showItemPredicate = predicate;

    public void SetEquipAction(Action<InventoryItemView> action) => _onClickEquip = action;

    public void SetInfoAction(Action<InventoryItemView, List<InventoryItemView>?> action) => _onClickInfo = action;

    public void SetClickAction(Action<InventoryItemView> action) => _onClick = action;

    public void SetShowNextItemAction(ShowNextItem action) => _showNextItem = action;

    /// <param name="softUpdate">True to keep the selection.</param>
    public void RefreshInventoryItems(bool softUpdate)
    {
        _itemsSortedByPower.Clear();
        var inventory = _owner.Inventory;
        inventory.FillItems(_itemsSortedByPower, _showItemPredicate);
        inventory.SortByPowerAndImportance(_itemsSortedByPower, _owner.Equipment);
        if (_inverseSortDirection)
            _itemsSortedByPower.Reverse();
        int count = _itemsSortedByPower.Count;
        _capacityInfo.Text = $"{inventory.CountBusySlots()}/{inventory.TotalSlots}";        // equipped items count, too
        for (int i = 0; i < count; i++)
        {
            var cell = GetSlot(i);
            if (!softUpdate)
                cell.Select(false);
            cell.SetItem(_itemsSortedByPower[i]);
            cell.Pin(false);
            cell.SetSuperiorityBadgeState(inventory.IsBestItemForEquip(_itemsSortedByPower[i], _owner.Equipment));
        }
        for (int i = count; i < _itemViews.Count; i++)
            _itemViews[i].Dispose();
        _emptyInventoryText.Object.SetActive(count == 0);
    }

    public void SetDefaultState() => SetState(EnumInventoryViewState.DEFAULT);

    public void SetEquipItemState(Item item)
    {
        _itemViews.ForEach(static cell => cell.Select(false));      // a selected item is drawn outside the list, and would stay visible when the list is hidden
        SetState(EnumInventoryViewState.EQUIP_CONFLICT_ITEM);
        _itemForEquipment.SetItem(item);
    }

    public bool HasBestItemForEquip() => _owner.Inventory.HasBestItemForEquip(_owner.Equipment);

    public bool TryShowNextItem(InventoryItemView cell, ItemPreviewContainer.EnumArrow direction) =>
        _showNextItem(cell, direction, GetShownItems());

    public List<InventoryItemView> GetShownItems() => _itemViews.FindAll(view => view.Owner.IsValid());

    public void OnClickSort()
    {
        _inverseSortDirection = !_inverseSortDirection;
        RefreshInventoryItems(softUpdate: false);
        _list.Offset = 0;
    }

    void SetState(EnumInventoryViewState state)
    {
        bool waits = state == EnumInventoryViewState.EQUIP_CONFLICT_ITEM;
        if (!waits)
            _itemForEquipment.Dispose();
        _itemForEquipmentContainer.SetActive(waits);
        _slotsContainer.Object.SetActive(!waits);
    }

    InventoryItemView GetSlot(int index)
    {
        if (index < _itemViews.Count)
            return _itemViews[index];
        var cell = Assets.Create(_itemTemplate, _slotsContainer);
        cell.Object.Name = $"InventoryItem_{index}";
        cell.Init();
        cell.SetupSelectPanel(Panel);
        cell.SetSelectPanel(_selectItemPanel);
        cell.SetEquipAction(view => _onClickEquip?.Invoke(view));
        cell.SetInfoAction(view => _onClickInfo?.Invoke(view, _itemViews));
        cell.SetClickAction(ClickItem);
        _itemViews.Add(cell);
        return cell;
    }

    void ClickItem(InventoryItemView clicked)
    {
        bool selects = !clicked.IsSelected;
        foreach (var cell in _itemViews)
            if (cell != clicked)
                cell.Select(false);
        clicked.Select(selects);
        _scrollToSelection.OrNull()?.SetSelection(selects ? clicked.ElementInList : null);
        _onClick?.Invoke(clicked);
    }
}
