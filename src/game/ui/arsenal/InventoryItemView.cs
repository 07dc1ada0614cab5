namespace Korvel.Vosk;

/// <summary>Describes one of the two buttons that appear on a selected item.</summary>
public readonly record struct SelectPanelButtonData(string Text, Predicate<Item>? IsInteractable = null);

public readonly record struct SelectPanelData(SelectPanelButtonData FirstButton, SelectPanelButtonData SecondButton);

/// <summary>An item on the arsenal page. While it is selected, it shows two buttons.</summary>
public sealed class InventoryItemView : Component
{
    [Authored] SceneObject _selection = null!;
    [Authored] SceneObject? _pin;
    [Authored] Button _firstButton = null!, _secondButton = null!, _itemButton = null!;
    [Authored] Label _firstButtonText = null!, _secondButtonText = null!;
    [Authored] RewardItemView _itemView = null!;

    /// <summary>An empty element that keeps the item's place in the list while the item is selected.</summary>
    [Authored] RectTransform _fakeElement = null!;

    Action<InventoryItemView>? _onClickEquip, _onClickInfo, _onClick;
    Transform? _selectPanel;
    SelectPanelData? _selectPanelData;
    Vector2 _home;
    bool _canSelect = true;

    public Item Owner { get; private set; }

    public bool IsSelected { get; private set; }

    /// <summary>The element at the item's place in the list. While the item is selected, this is an empty placeholder.</summary>
    public SceneObject ElementInList => IsLifted ? _fakeElement.Object : Object;

    /// <summary>The next element to tap in order to equip the item: first the item itself, then its "Equip" button.</summary>
    public Transform NextTap => IsSelected ? _secondButton.Transform : Transform;

    public RectTransform RectTransform => (RectTransform)Transform;

    bool IsLifted => _selectPanel is not null && Transform.Parent == _selectPanel;

    public void Init()
    {
        _firstButton.Clicked.Add(() => _onClickInfo?.Invoke(this));
        _secondButton.Clicked.Add(() => _onClickEquip?.Invoke(this));
        _itemButton.Clicked.Add(() => _onClick?.Invoke(this));
        _fakeElement.SizeDelta = RectTransform.Size;
        _fakeElement.Object.SetActive(false);
        _selection.SetActive(false);
    }

    public void SetItem(Item item)
    {
        Object.SetActive(true);
        Owner = item;
        _itemView.Object.SetActive(true);
        _itemView.SetReward(item);
    }

    /// <summary>Hides this element until <see cref="SetItem"/> fills it with another item.</summary>
    public void Dispose()
    {
        Select(false);
        Owner = default;
        Object.SetActive(false);
    }

    public void Select(bool select)
    {
        IsSelected = select && _canSelect;
        _selection.SetActive(IsSelected);
        if (IsSelected == IsLifted || _selectPanel is null)
            return;
        if (IsSelected)
            Lift(_selectPanel);
        else
            PutBack();
    }

    public void SetupSelectPanel(SelectPanelData data) => _selectPanelData = data;

    public void SetSelectPanel(Transform panel) => _selectPanel = panel;

    public void SetEquipAction(Action<InventoryItemView> action) => _onClickEquip = action;

    public void SetInfoAction(Action<InventoryItemView> action) => _onClickInfo = action;

    public void SetClickAction(Action<InventoryItemView> action) => _onClick = action;

    public void SetInteractable(bool interactable) => _itemButton.Interactable = interactable;

    public void SetCanSelect(bool canSelect) => _canSelect = canSelect;

    /// <summary>Shows or hides the badge that marks the item as better than the equipped one.</summary>
    public void SetSuperiorityBadgeState(bool isBetter) =>
        _itemView.SetSuperiorityBadgeType(isBetter ? EnumSuperiorityType.POSITIVE : EnumSuperiorityType.NONE);

    public void Pin(bool isPinned) => _pin.OrNull()?.SetActive(isPinned);

    public Color GetGradeColor() => _itemView.GetGradeColor();

    /// <summary>Ends the selection when the player taps elsewhere.</summary>
    protected override void OnUpdate()
    {
        if (!IsSelected || !Pointer.Current.WentUp || Object.Tag == "Tutorial")
            return;
        var touched = UI.Canvas.ScreenToCanvasPosition(Pointer.Current.Position);
        if (!((RectTransform)_itemButton.Transform).Contains(touched))
            Select(false);
    }

    /// <summary>Keeps the selected item over its place in the list while the list scrolls.</summary>
    protected override void OnLateUpdate()
    {
        if (IsLifted && Transform.Position != _fakeElement.Position)
            Transform.Position = _fakeElement.Position;
    }

    /// <summary>Takes the selected item out of the list, to draw it in front of the other items.</summary>
    void Lift(Transform panel)
    {
        var (position, index) = (Transform.Position, Transform.SiblingIndex);      // saved before the placeholder pushes the item away
        _fakeElement.SetParent(Transform.Parent, keepWorldPose: false);
        _fakeElement.SiblingIndex = index;
        _fakeElement.Position = position;
        _fakeElement.Object.SetActive(true);
        if (_selectPanelData is { } data)
        {
            Fill(_firstButton, _firstButtonText, data.FirstButton);
            Fill(_secondButton, _secondButtonText, data.SecondButton);
        }
        _home = RectTransform.AnchoredPosition;
        Transform.SetParent(panel, keepWorldPose: true);
        Transform.Position = position;
    }

    void Fill(Button button, Label label, SelectPanelButtonData data)
    {
        label.Text = Localization.Translate(data.Text);
        button.Interactable = data.IsInteractable?.Invoke(Owner) ?? true;
    }

    void PutBack()
    {
        int index = _fakeElement.SiblingIndex;
        Transform.SetParent(_fakeElement.Parent, keepWorldPose: false);
        RectTransform.AnchoredPosition = _home;        // an equipment slot has no layout that moves the item back
        Transform.LocalScale = Vector3.One;
        Transform.SiblingIndex = index;
        _fakeElement.SetParent(Transform, keepWorldPose: false);
        _fakeElement.Object.SetActive(false);
    }
}
