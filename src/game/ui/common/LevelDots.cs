namespace Korvel.Vosk;

public enum EnumFillerItemState
{
    COMPLETED,
    CURRENT,
    UNREACHED,
}

public readonly record struct FillerItemData(bool IsSpecial);

/// <summary>A dot that stands for one level of a location.</summary>
public sealed class FillerItem : Component
{
    const float Seconds = 0.75f;

    [Authored] Color _completedColor, _currentColor;
    [Authored] float _defaultHeight, _currentHeight;
    [Authored] Graphic _image = null!;
    [Authored] SceneObject? _specialIcon;

    public void Init(bool isSpecial) => _specialIcon.OrNull()?.SetActive(isSpecial);

    public void SetState(EnumFillerItemState state, bool animated)
    {
        _image.Color = GetColor(state);
        _image.Object.SetActive(state != EnumFillerItemState.UNREACHED);
        var rect = _image.Rect;
        float height = GetHeight(state);
        if (animated)
            Tweens.Float(() => rect.SizeDelta.Y, value => rect.SizeDelta = rect.SizeDelta with { Y = value }, height, Seconds)
                .Eased(Ease.OutBack).OwnedBy(this);
        else
            rect.SizeDelta = rect.SizeDelta with { Y = height };
    }

    public Color GetColor(EnumFillerItemState state) => state == EnumFillerItemState.CURRENT ? _currentColor : _completedColor;

    public float GetHeight(EnumFillerItemState state) => state == EnumFillerItemState.CURRENT ? _currentHeight : _defaultHeight;
}

/// <summary>A row with a dot for each level of a location.</summary>
public sealed class ItemsFiller : Component
{
    /// <summary>Seconds between two click sounds while the progress changes.</summary>
    const float Step = 0.07f;

    readonly List<FillerItem> _items = [];

    [Authored] Transform _itemsContainer = null!;
    [Authored] FillerItem _itemTemplate = null!;

    public void Init(List<FillerItemData> data, int current)
    {
        for (int i = 0; i < data.Count; i++)
        {
            var item = GetItem(i);
            item.Object.SetActive(true);
            item.Init(data[i].IsSpecial);
            item.SetState(StateOf(i, current), animated: false);
        }
        foreach (var unused in _items.Skip(data.Count))
            unused.Object.SetActive(false);
    }

    /// <summary>Returns the dot of a level, counted from 0. Creates the dot if the row is too short.</summary>
    public FillerItem GetItem(int index)
    {
        while (_items.Count <= index)
            _items.Add(CreateItem());
        return _items[index];
    }

    /// <summary>Marks another level as the current one, with click sounds.</summary>
    public void ChangeCurrentLevel(int current)
    {
        var steps = new Sequence().OwnedBy(this);
        for (int i = 0; i < _items.Count; i++)
        {
            _items[i].SetState(StateOf(i, current), animated: true);
            if (i <= current && _items[i].Object.ActiveSelf)
                steps.Call(static () => Sound.PlayOneShot("button_click")).Pause(Step);
        }
    }

    static EnumFillerItemState StateOf(int index, int current)
    {
        if (index == current)
            return EnumFillerItemState.CURRENT;
        return index < current ? EnumFillerItemState.COMPLETED : EnumFillerItemState.UNREACHED;
    }

    FillerItem CreateItem()
    {
        var item = Assets.Create(_itemTemplate, _itemsContainer);
        item.Transform.SiblingIndex = _itemsContainer.ChildCount - 2;        // before the last child, which marks the end of the row
        return item;
    }
}

/// <summary>Shows how many levels of a location the player has completed, and the icon of the location's boss.</summary>
public sealed class LocationProgressFiller : Component
{
    [Authored] Image? _bossIcon;
    [Authored] ItemsFiller _itemsFiller = null!;

    public void Init(string? iconPath, List<FillerItemData> data, int current)
    {
        if (_bossIcon.IsAlive() && iconPath is { Length: > 0 })
            _bossIcon.Sprite = Resources.Load<Sprite>(iconPath);
        _itemsFiller.Init(data, current);
    }

    public void ChangeCurrentLevel(int current) => _itemsFiller.ChangeCurrentLevel(current);
}
