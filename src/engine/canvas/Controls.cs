namespace Korvel.Engine;

/// <summary>An event whose listeners can be removed with one call.</summary>
public sealed class Signal
{
    readonly List<Action> _listeners = [];

    public void Add(Action listener) => _listeners.Add(listener);

    public void Remove(Action listener) => _listeners.Remove(listener);

    public void RemoveAll() => _listeners.Clear();

    public void Raise()
    {
        foreach (var listener in _listeners.ToArray())
            listener();
    }
}

public sealed class Signal<T>
{
    readonly List<Action<T>> _listeners = [];

    public void Add(Action<T> listener) => _listeners.Add(listener);

    public void Remove(Action<T> listener) => _listeners.Remove(listener);

    public void Raise(T value)
    {
        foreach (var listener in _listeners.ToArray())
            listener(value);
    }
}

public class Button : Component, IPointerTarget
{
    /// <summary>Seconds within which two taps count as a double tap.</summary>
    public const double DoubleClick = 0.25;

    double _changed = -1, _lastTap = double.NegativeInfinity;
    bool _down;

    [Authored] public bool Interactable { get; set; } = true;

    /// <summary>Whether a tap buys something without a confirmation. Several quick taps count as one.</summary>
    [Authored] public bool Costs;

    public Signal Clicked { get; } = new();

    /// <summary>An element that becomes fainter while the button is pressed.</summary>
    public Graphic? Target
    {
        get;
        set
        {
            if (field is not null)
                field.PressedWith = null;
            field = value;
            if (value is not null)
                value.PressedWith = this;
        }
    }

    /// <summary>From 0 to 1: how far the button looks pressed at the moment.</summary>
    public float Pressed
    {
        get
        {
            float part = Maths.Clamp01((float)(Host.Current.Clock.UnscaledTime - _changed) / 0.08f);
            if (_down)
                return part;
            return _changed < 0 ? 0 : 1 - part;
        }
    }

    public bool LetsDragGo => true;

    /// <summary>Whether the button reacts to taps. A <see cref="CanvasGroup"/> around it can forbid that.</summary>
    public bool CanBePressed => Interactable && IsActiveAndEnabled && Controls.IsInteractable(Transform);

    public virtual void OnPress(Vector2 pixel)
    {
        if (CanBePressed)
            (_down, _changed) = (true, Host.Current.Clock.UnscaledTime);
    }

    public virtual void OnRelease(Vector2 pixel)
    {
        if (_down)
            (_down, _changed) = (false, Host.Current.Clock.UnscaledTime);
    }

    public virtual void OnClick()
    {
        if (!CanBePressed)
            return;
        bool isQuick = Host.Current.Clock.UnscaledTime - _lastTap < DoubleClick;
        NoteTap();                              // even for an ignored tap, so that many quick taps buy only once
        if (Costs && isQuick)
            return;
        Controls.Clicked.Raise(this);
        Clicked.Raise();
    }

    internal void NoteTap() => _lastTap = Host.Current.Clock.UnscaledTime;
}

public sealed class Toggle : Component, IPointerTarget
{
    bool _isOn;

    /// <summary>Raised when the player or code changes the value.</summary>
    public Signal<bool> Changed { get; } = new();

    /// <summary>Raised when the value is set, even by <see cref="SetSilently"/>.</summary>
    public Signal<bool> Shown { get; } = new();

    [Authored]
    public bool IsOn
    {
        get => _isOn;
        set
        {
            if (value == _isOn)
                return;
            _isOn = value;
            Shown.Raise(value);
            Changed.Raise(value);
        }
    }

    /// <summary>Changes the switch without raising <see cref="Changed"/>.</summary>
    public void SetSilently(bool isOn)
    {
        _isOn = isOn;
        Shown.Raise(isOn);
    }

    public bool LetsDragGo => true;

    public void OnClick()
    {
        if (!IsActiveAndEnabled || !Controls.IsInteractable(Transform))
            return;
        IsOn = !IsOn;
        Controls.Clicked.Raise(this);           // afterwards, because the click should be heard when the player switches the sound on
    }
}

public class Slider : Component, IPointerTarget
{
    float _value;

    [Authored] public float Min, Max = 1;

    /// <summary>A bar that is filled up to the value.</summary>
    [Authored] public Image? Fill;

    /// <summary>An element that moves along its parent to show the value.</summary>
    [Authored] public RectTransform? Knob;
    [Authored] public bool Draggable;

    public Signal<float> Changed { get; } = new();

    public bool WantsPointer => Draggable;

    [Authored]
    public float Value
    {
        get => _value;
        set
        {
            value = Math.Clamp(value, Min, MathF.Max(Min, Max));
            bool changed = value != _value;
            _value = value;
            Show();
            if (changed)
                Changed.Raise(value);
        }
    }

    public float Normalized
    {
        get => Max <= Min ? 0 : (_value - Min) / (Max - Min);
        set => Value = Min + (Max - Min) * Maths.Clamp01(value);
    }

    public virtual void OnPress(Vector2 pixel) => Take(pixel);

    public virtual void OnRelease(Vector2 pixel) { }

    public void OnDrag(Vector2 movement) => Take(new(Pointer.Current.Position.X, Pointer.Current.Position.Y));

    protected internal override void OnEnabled() => Show();

    void Take(Vector2 pixel)
    {
        if (!Draggable || GetComponentInParent<Canvas>() is not { } canvas)
            return;
        var rect = (RectTransform)(Knob.OrNull()?.Parent ?? Transform);
        if (rect.Width > 0)
            Normalized = (rect.ToLocalPoint(canvas.FromScreen(pixel)).X - rect.Rect.X) / rect.Width;
    }

    void Show()
    {
        if (Fill.IsAlive())
            Fill.FillAmount = Normalized;
        if (Knob.IsAlive())
            (Knob.AnchorMin, Knob.AnchorMax) = (Knob.AnchorMin with { X = Normalized }, Knob.AnchorMax with { X = Normalized });
    }
}

/// <summary>Shows one page at a time. The player swipes sideways to see the next one.</summary>
public sealed class PageView : Component, IPointerTarget
{
    const float Friction = 14;
    float _offset;
    bool _dragging;

    /// <summary>The parent of the pages. Each page must be as wide as the <see cref="PageView"/>.</summary>
    [Authored] public RectTransform? Content;
    [Authored] public int StartPage;

    public int Page { get; private set; } = -1;

    public int PageCount => Content.IsAlive() ? Content.ChildCount : 0;

    public Signal<int> Changed { get; } = new();

    public void GoTo(int page, bool atOnce = false)
    {
        page = Math.Clamp(page, 0, Math.Max(PageCount - 1, 0));
        if (atOnce || Page < 0)         // when the view first opens, its page does not slide in
            _offset = page;
        if (page == Page)
            return;
        Page = page;
        Changed.Raise(page);
    }

    public bool LetsDragGo => true;

    public bool TakesDrag(Vector2 movement) => MathF.Abs(movement.X) > MathF.Abs(movement.Y);

    public void OnPress(Vector2 pixel) => _dragging = true;

    public void OnDrag(Vector2 movement)
    {
        if (GetComponentInParent<Canvas>() is { } canvas)
            _offset -= movement.X / canvas.ScaleFactor / ((RectTransform)Transform).Width;
    }

    public void OnRelease(Vector2 pixel)
    {
        _dragging = false;
        float distance = _offset - Page;
        GoTo(MathF.Abs(distance) > 0.15f ? Page + MathF.Sign(distance) : Page);
    }

    protected internal override void OnFirstRun()
    {
        if (Page < 0)
            GoTo(StartPage, atOnce: true);
    }

    protected internal override void OnLateUpdate()
    {
        if (!_dragging)
            _offset = Maths.Lerp(_offset, Page, 1 - MathF.Exp(-Friction * Clock.UnscaledDeltaTime));
        if (!Content.IsAlive())
            return;
        float width = ((RectTransform)Transform).Width;
        for (int i = 0; i < Content.ChildCount; i++)
            if (Content.GetChild(i) is RectTransform page)
                page.AnchoredPosition = page.AnchoredPosition with { X = MathF.Round((i - _offset) * width) };
    }
}

public static class Controls
{
    sealed class State
    {
        public readonly Signal<Component> Clicked = new();
    }

    /// <summary>Raised when any button or switch is tapped, before its own listeners are called.</summary>
    public static Signal<Component> Clicked => Host.Current.Store<State>().Clicked;

    /// <summary>Whether the player can use an element. A <see cref="CanvasGroup"/> around it can forbid that.</summary>
    public static bool IsInteractable(Transform at)
    {
        for (Transform? above = at; above is not null; above = above.Parent)
            if (above.Object.GetComponent<CanvasGroup>() is { Enabled: true } group)
            {
                if (!group.Interactable)
                    return false;
                if (group.IgnoresParents)
                    return true;
            }
        return true;
    }
}
