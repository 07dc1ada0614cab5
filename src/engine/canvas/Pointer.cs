// The finger or the mouse. Its events reach the interface at the beginning of the next frame.
// Positions are in pixels from the lower left corner of the screen.
namespace Korvel.Engine;

/// <summary>A component that reacts to the pointer on its own element and on the elements below it in the tree.</summary>
public interface IPointerTarget
{
    /// <summary>False to leave the pointer to a component further up in the tree.</summary>
    bool WantsPointer => true;

    void OnPress(Vector2 pixel) { }

    /// <summary>Called on the element that was pressed, even if the pointer has left it.</summary>
    void OnRelease(Vector2 pixel) { }

    /// <summary>Called if the pointer was pressed and released on the same element.</summary>
    void OnClick() { }

    void OnDrag(Vector2 movement) { }

    /// <summary>Whether a list around this component can take over the pointer when the player drags.</summary>
    bool LetsDragGo => false;

    /// <summary>Whether this component, such as a list, takes over the pointer when the player drags in this direction.</summary>
    bool TakesDrag(Vector2 movement) => false;

    /// <summary>Positive steps scroll down or to the right. Returns false to leave the wheel to a component further up in the tree.</summary>
    bool TakesWheel(float steps) => false;
}

public sealed class Pointer
{
    enum Kind { Move, Press, Release }

    const float Tremble = 12;                       // pixels that a finger can move during a tap, and between the taps of a double tap

    readonly Queue<(Kind Kind, Vector2 Pixel)> _events = new();
    readonly List<IPointerTarget> _pressed = [];
    readonly HashSet<int> _otherEvents = [], _others = [];
    Vector2 _pressedAt;
    float _wheel;
    double _wentDown;
    bool _dragged;
    (SceneObject? Element, double Time, Vector2 Pixel) _tapped;

    public static Pointer Current => Host.Current.Store<Pointer>();

    /// <summary>The last position of the finger or the mouse, in pixels.</summary>
    public Vector3 Position { get; private set; }

    public bool IsDown { get; private set; }

    /// <summary>Whether the pointer was pressed in this frame.</summary>
    public bool WentDown { get; private set; }

    public bool WentUp { get; private set; }

    /// <summary>Whether a mouse button was pressed in this frame: 1 for the right button, 2 for the middle button.</summary>
    public bool OtherWentDown(int button) => _others.Contains(button);

    /// <summary>Reports that the pointer has moved. The desktop program and tests call this and the methods below.</summary>
    public void Move(Vector2 pixel) => _events.Enqueue((Kind.Move, pixel));

    public void Press(Vector2 pixel) => _events.Enqueue((Kind.Press, pixel));

    public void Release(Vector2 pixel) => _events.Enqueue((Kind.Release, pixel));

    public void PressOther(int button) => _otherEvents.Add(button);

    /// <summary>Reports a turn of the mouse wheel. Positive steps are towards the player.</summary>
    public void Turn(float steps) => _wheel += steps;

    /// <summary>Whether the mouse arrow is hidden and does not move, for example while the player aims.</summary>
    public bool IsHidden { get; set; }

    /// <summary>Taps an element, as a finger would. Returns false if no finger could reach it.</summary>
    public bool Tap(RectTransform element)
    {
        if (!CanReach(element, out var pixel))
            return false;
        var before = new Vector2(Position.X, Position.Y);
        Release(before);
        Press(pixel);
        Release(pixel);
        Move(before);
        return true;
    }

    /// <summary>Whether an element is on the screen and no other element covers its middle.</summary>
    public static bool CanReach(RectTransform element) => CanReach(element, out _);

    static bool CanReach(RectTransform element, out Vector2 pixel)
    {
        pixel = default;
        if (!element.Object.ActiveInScene || element.Object.GetComponentInParent<Canvas>() is not { } canvas)
            return false;
        pixel = canvas.ToScreen(element.ToWorldPoint(new(element.Rect.Center, 0)));
        var screen = Host.Current.ScreenSize;
        if (!new Rect(0, 0, screen.X, screen.Y).Contains(pixel))
            return false;
        for (Transform? at = Find(pixel)?.Transform; at is not null; at = at.Parent)
            if (ReferenceEquals(at, element))
                return true;
        return false;
    }

    /// <summary>Returns the topmost element that receives the pointer at this pixel, or null.</summary>
    public static Graphic? Find(Vector2 pixel)
    {
        var canvases = Host.Current.Store<ActiveList<Canvas>>().Items;
        Graphic? found = null;
        int order = int.MinValue;
        foreach (var canvas in canvases)
            if (canvas.SortingOrder >= order && Find(canvas.Transform, canvas.FromScreen(pixel), true, true) is { } hit)
                (found, order) = (hit, canvas.SortingOrder);
        return found;
    }

    internal void Deliver()
    {
        (WentDown, WentUp) = (false, false);
        _others.Clear();
        _others.UnionWith(_otherEvents);
        _otherEvents.Clear();
        while (_events.TryDequeue(out var next))
        {
            var movement = next.Pixel - new Vector2(Position.X, Position.Y);
            Position = new(next.Pixel, 0);
            if (IsDown && movement != Vector2.Zero)
                Drag(movement, next.Pixel);
            if (next.Kind == Kind.Press && !IsDown)
                Down(next.Pixel);
            else if (next.Kind == Kind.Release && IsDown)
                Up(next.Pixel);
        }
        if (_wheel != 0 && !IsDown)
            Scroll(_wheel);
        _wheel = 0;
    }

    void Scroll(float steps)
    {
        for (Transform? at = Find(new(Position.X, Position.Y))?.Transform; at is not null; at = at.Parent)
            foreach (var component in at.Object.ComponentList)
                if (component is IPointerTarget target && component.IsActiveAndEnabled && target.TakesWheel(steps))
                    return;
    }

    void Down(Vector2 pixel)
    {
        IsDown = true;
        WentDown = true;
        _pressedAt = pixel;
        _wentDown = Host.Current.Clock.UnscaledTime;
        _dragged = false;
        _pressed.Clear();
        if (Find(pixel) is { } graphic)
            for (Transform? at = graphic.Transform; at is not null && _pressed.Count == 0; at = at.Parent)
                foreach (var component in at.Object.ComponentList)
                    if (component is IPointerTarget { WantsPointer: true } target && component.IsActiveAndEnabled)
                        _pressed.Add(target);
        foreach (var target in _pressed.ToArray())
            Call(target, static (target, pixel) => target.OnPress(pixel), pixel);
    }

    void Up(Vector2 pixel)
    {
        (IsDown, WentUp) = (false, true);
        var targets = _pressed.ToArray();
        _pressed.Clear();
        foreach (var target in targets)
            Call(target, static (target, pixel) => target.OnRelease(pixel), pixel);
        if (targets.Length == 0 || targets[0] is not Component first || !first.IsAlive())
            return;
        for (Transform? at = Find(pixel)?.Transform; at is not null; at = at.Parent)
            if (ReferenceEquals(at.Object, first.Object))
            {
                if (Array.Exists(targets, static target => target is Button) && EndsDoubleTap(first.Object, pixel))
                {
                    foreach (var button in targets.OfType<Button>())
                        button.NoteTap();
                    return;
                }
                foreach (var target in targets)
                    Call(target, static (target, _) => target.OnClick(), pixel);
                return;
            }
    }

    /// <summary>Whether this is the second tap of a double tap that began on another element. Such a tap is ignored.</summary>
    bool EndsDoubleTap(SceneObject element, Vector2 pixel)
    {
        double now = Host.Current.Clock.UnscaledTime;
        var (before, time, at) = _tapped;
        _tapped = now - _wentDown < Button.DoubleClick ? (element, now, pixel) : default;       // a long touch, such as aiming, is no tap
        bool isOther = before is not null && before != element;
        bool isNear = now - time < Button.DoubleClick && Vector2.Distance(pixel, at) <= Tremble;
        return isOther && isNear;
    }

    void Drag(Vector2 movement, Vector2 pixel)
    {
        if (!_dragged && Vector2.Distance(pixel, _pressedAt) > Tremble)
        {
            _dragged = true;
            HandOver(pixel);
        }
        foreach (var target in _pressed.ToArray())
            Call(target, static (target, movement) => target.OnDrag(movement), movement);
    }

    /// <summary>Lets the player scroll a list by dragging one of its buttons.</summary>
    void HandOver(Vector2 pixel)
    {
        if (_pressed is not [Component first, ..] || !_pressed.TrueForAll(target => target.LetsDragGo))
            return;
        for (Transform? at = first.Transform; at is not null; at = at.Parent)
            foreach (var component in at.Object.ComponentList)
                if (component is IPointerTarget taker && component.IsActiveAndEnabled && taker.TakesDrag(pixel - _pressedAt))
                {
                    if (_pressed.Contains(taker))
                        return;
                    var left = _pressed.ToArray();
                    _pressed.Clear();
                    _pressed.Add(taker);
                    foreach (var target in left)
                        Call(target, static (target, pixel) => target.OnRelease(pixel), pixel);
                    Call(taker, static (target, pixel) => target.OnPress(pixel), pixel);
                    return;
                }
    }

    static void Call(IPointerTarget target, Action<IPointerTarget, Vector2> call, Vector2 value)
    {
        if (target is Component component && !component.IsAlive())
            return;
        try
        {
            call(target, value);
        }
        catch (Exception failure)
        {
            Host.Current.Report(failure, $"A pointer event of {target}");
        }
    }

    static Graphic? Find(Transform at, Vector3 point, bool blocks, bool seen)
    {
        if (!at.Object.ActiveSelf || at is not RectTransform rect)
            return null;
        foreach (var component in at.Object.ComponentList)
            if (component is CanvasGroup { Enabled: true } group)
                blocks = group.BlocksPointer && (group.IgnoresParents || blocks);
            else if (component is Mask && !rect.Contains(point))
                return null;
        for (int i = at.ChildCount - 1; i >= 0; i--)
            if (Find(at.GetChild(i), point, blocks, seen) is { } found)
                return found;
        if (!blocks || !rect.Contains(point))
            return null;
        foreach (var component in at.Object.ComponentList)
            if (component is Graphic { IsTarget: true, Enabled: true } graphic)
                return graphic;
        return null;
    }
}

public sealed class PointerListener : Component, IPointerTarget
{
    public event Action<Vector2>? Pressed, Released;

    public void OnPress(Vector2 pixel) => Pressed?.Invoke(pixel);

    public void OnRelease(Vector2 pixel) => Released?.Invoke(pixel);
}
