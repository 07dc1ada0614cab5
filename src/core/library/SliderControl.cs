namespace Korvel.Vosk.Core;

/// <summary>Lets the player choose one of up to three states, with a tap or by dragging a handle.</summary>
public sealed class SliderControl : Component
{
    const int MostItems = 3;
    const float SLIDER_SPEED = 20, WidthBeyondMarkers = 217;

    readonly OrderedDictionary<uint, SliderItem> _itemsDictionary = [];
    RectTransform[] _circlesForeground = [], _circlesBackground = [];
    SceneObject _circleBackgroundTemplate = null!, _circleForegroundTemplate = null!, _itemTemplate = null!;
    RectTransform _backgroundLine = null!;
    CustomSlider _slider = null!;
    SliderHandle _handle = null!;

    /// <summary>Raised when the player chooses a state, even if it was already active.</summary>
    public event Action<uint>? OnSelectedState;

    public int ItemsCount => _itemsDictionary.Count;

    public void SetControlStates(IReadOnlyList<uint> states)
    {
        foreach (var old in _itemsDictionary.Values.Select(item => item.Object)
            .Concat(_circlesBackground.Concat(_circlesForeground).Select(circle => circle.Object)))
            EngineObject.Destroy(old);
        _itemsDictionary.Clear();
        for (int i = 0; i < states.Count && i < MostItems; i++)
        {
            var made = EngineObject.Instantiate(_itemTemplate, _itemTemplate.Transform.Parent);
            made.SetActive(true);
            var item = made.AddComponent<SliderItem>();
            item.OnClick += OnItemClick;
            _itemsDictionary.Add(states[i], item);
        }
        _circlesBackground = [.. states.Select(_ => Copy(_circleBackgroundTemplate))];
        _circlesForeground = [.. states.Select(_ => Copy(_circleForegroundTemplate))];
        _itemTemplate.SetActive(false);
        StartRoutine(SyncWidths());

        static RectTransform Copy(SceneObject template)
        {
            var made = EngineObject.Instantiate(template, template.Transform.Parent);
            made.SetActive(true);
            return (RectTransform)made.Transform;
        }
    }

    /// <summary>Activates a state without raising <see cref="OnSelectedState"/>. Unknown states are ignored.</summary>
    public void SetActiveItemForState(uint state) => SetOnlyActiveItem(GetButtonFromState(state));

    public SliderItem? GetButtonFromState(uint state) => _itemsDictionary.GetValueOrDefault(state);

    /// <summary>Returns the state that an item stands for, or 0 if the item is not part of this control.</summary>
    public uint GetStateFromButton(SliderItem item) => _itemsDictionary.FirstOrDefault(pair => pair.Value == item).Key;

    public SliderItem GetItem(int index) => _itemsDictionary.GetAt(index).Value;

    public SliderItem? GetActiveItem()
    {
        int index = GetActiveItemIndex();
        return index >= 0 ? GetItem(index) : null;
    }

    public bool HaveActiveItem() => GetActiveItemIndex() >= 0;

    public int GetActiveItemIndex()
    {
        for (int i = 0; i < ItemsCount; i++)
            if (GetItem(i).IsActive)
                return i;
        return -1;
    }

    public void SetOnlyActiveItem(SliderItem? item)
    {
        if (item == null || item == GetActiveItem())
            return;
        bool isFirst = !HaveActiveItem();
        foreach (var other in _itemsDictionary.Values)
            other.SetActiveState(other == item);
        _handle.SetHandleSprite(item.ActiveSprite);
        if (isFirst)
            _slider.Value = GetActiveItemIndex();
    }

    public float GetDesiredSliderValue()
    {
        int index = GetActiveItemIndex();
        return index >= 0 ? index : _slider.Value;
    }

    /// <summary>Returns the item that is nearest to a value of the slider.</summary>
    public SliderItem? GetDesiredActiveItemFromSliderValue(float value)
    {
        for (int i = 0; i < ItemsCount; i++)
        {
            GetSliderValueRangeForItemIndex(i, out float min, out float max);
            if (value >= min && value <= max)
                return GetItem(i);
        }
        return null;
    }

    public void GetSliderValueRangeForItemIndex(int index, out float min, out float max)
    {
        bool isLast = index > 0 && index == ItemsCount - 1;
        min = index == 0 ? 0 : index - 0.5f;
        max = isLast ? index : index + 0.5f;
    }

    public void OnItemClick(SliderItem item) => Select(item);

    public void SyncLineWidth() => _backgroundLine.Size = _backgroundLine.Size with { X = MarkerDistance };

    public void SyncSliderWidth()
    {
        var rect = (RectTransform)_slider.Transform;
        rect.Size = rect.Size with { X = _circlesBackground.Length > 0 ? MarkerDistance + WidthBeyondMarkers : 0 };
        _slider.Max = Math.Max(_circlesBackground.Length - 1, 0);
    }

    float MarkerDistance =>
        _circlesBackground is [var first, .., var last] ? MathF.Abs(first.AnchoredPosition.X - last.AnchoredPosition.X) : 0;

    protected override void OnCreated()
    {
        _circleBackgroundTemplate = Object.GetChild("ItemsPanel/Background/CircleBackgrounds/CircleTemplate");
        _circleForegroundTemplate = Object.GetChild("ItemsPanel/Background/CircleForegrounds/CircleTemplate");
        _circleBackgroundTemplate.SetActive(false);
        _circleForegroundTemplate.SetActive(false);
        _backgroundLine = (RectTransform)Transform.GetChild("ItemsPanel/Background/Line");
        _itemTemplate = Object.GetChild("ItemsPanel/Items/ItemTemplate");
        _slider = Object.GetChild<CustomSlider>("Slider");
        _handle = _slider.Handle;
    }

    protected override void OnFirstRun() => _handle.SetShowState(false);

    protected override void OnUpdate()
    {
        _handle.SetShowState(HaveActiveItem());
        if (!_handle.IsShowing)
            return;
        if (!_handle.HandleIsPressed)
            _slider.Value = Maths.MoveToward(_slider.Value, GetDesiredSliderValue(), Clock.DeltaTime * SLIDER_SPEED);
        else if (GetDesiredActiveItemFromSliderValue(_slider.Value) is { } under && under != GetActiveItem())
            Select(under);
    }

    void Select(SliderItem item)
    {
        uint state = GetStateFromButton(item);
        OnSelectedState?.Invoke(state);
        SetActiveItemForState(state);
    }

    IEnumerator SyncWidths()
    {
        yield return null;
        SyncLineWidth();
        SyncSliderWidth();
    }
}
