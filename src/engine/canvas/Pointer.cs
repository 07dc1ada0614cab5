// The pointer of the frame: one finger or the mouse. Events that came since the last frame go to the interface before
// anything else runs; positions count pixels from the screen's lower left corner.
namespace Korvel.Engine;

/// <summary>A component that wants the pointer's events on its element, or on what stands on it.</summary>
public interface IPointerTarget
{
    /// <summary>False lets the pointer through to what is above it in the tree.</summary>
    bool WantsPointer => true;

    void OnPress(Vector2 pixel) { }

    /// <summary>Goes to the element that got the press, wherever the pointer is by then.</summary>
    void OnRelease(Vector2 pixel) { }

    /// <summary>Press and release on the same element.</summary>
    void OnClick() { }

    void OnDrag(Vector2 way) { }

    /// <summary>Gives up a press that turns into a drag, to whoever above it moves that way.</summary>
    bool LetsDragGo => false;

    /// <summary>Takes a drag in this direction away from an element that stands on it.</summary>
    bool TakesDrag(Vector2 way) => false;

    /// <summary>Moves by the wheel's steps, down or to the right if they are positive; false leaves it to whoever is above.</summary>
    bool TakesWheel(float steps) => false;
}

public sealed class Pointer
{
    enum Kind { Move, Press, Release }

    const float Tremble = 12;                       // pixels between a press and its release, or between the two taps of a double tap

    readonly Queue<(Kind Kind, Vector2 Pixel)> _events = new();
    readonly List<IPointerTarget> _pressed = [];
    readonly HashSet<int> _otherEvents = [], _others = [];
    Vector2 _pressedAt;
    float _wheel;
    double _wentDown;
    bool _dragged;
    (SceneObject? Element, double Time, Vector2 Pixel) _tapped;

    public static Pointer Current => Host.Current.Store<Pointer>();

    /// <summary>Where the pointer is on the screen; after it was lifted, where it was last.</summary>
    public Vector3 Position { get; private set; }

    public bool IsDown { get; private set; }

    /// <summary>Whether the pointer went down in this frame; everybody who asks is told.</summary>
    public bool WentDown { get; private set; }

    public bool WentUp { get; private set; }

    /// <summary>Whether another button of a mouse went down in this frame: 1 is the right one, 2 the middle one. Elements hear only of the first.</summary>
    public bool OtherWentDown(int button) => _others.Contains(button);

    /// <summary>The window's and the tests' way in.</summary>
    public void Move(Vector2 pixel) => _events.Enqueue((Kind.Move, pixel));

    public void Press(Vector2 pixel) => _events.Enqueue((Kind.Press, pixel));

    public void Release(Vector2 pixel) => _events.Enqueue((Kind.Release, pixel));

    public void PressOther(int button) => _otherEvents.Add(button);

    /// <summary>Turns the wheel towards the player if the steps are positive.</summary>
    public void Turn(float steps) => _wheel += steps;

    /// <summary>
    /// Set while only the pointer's way counts, not its position: the window then hides the system's arrow, and puts it back where it was
    /// when this ends.
    /// </summary>
    public bool IsHidden { get; set; }

    /// <summary>
    /// Taps an element for a key that stands for it, in this frame or the next; a finger that is down is lifted before. False, and nothing
    /// happens, where a finger could not reach it.
    /// </summary>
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

    /// <summary>Whether an element is on the screen, and its middle covered by no other.</summary>
    public static bool CanReach(RectTransform element) => CanReach(element, out _);

    static bool CanReach(RectTransform element, out Vector2 pixel)
    {
        pixel = default;
        if (!element.Object.ActiveInScene || element.Object.GetComponentInParent<Canvas>() is not { } canvas)
            return false;
        pixel = canvas.ToScreen(element.ToWorldPoint(new(element.Rect.Center, 0)));
        var screen = Host.Current.ScreenSize;
        if (pixel.X < 0 || pixel.Y < 0 || pixel.X >= screen.X || pixel.Y >= screen.Y)
            return false;
        for (Transform? at = Find(pixel)?.Transform; at is not null; at = at.Parent)
            if (ReferenceEquals(at, element))
                return true;
        return false;
    }

    /// <summary>The topmost element under a point that takes the pointer.</summary>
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
            var way = next.Pixel - new Vector2(Position.X, Position.Y);
            Position = new(next.Pixel, 0);
            if (IsDown && way != Vector2.Zero)
                Drag(way, next.Pixel);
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
        (IsDown, WentDown, _pressedAt, _wentDown, _dragged) = (true, true, pixel, Host.Current.Clock.UnscaledTime, false);
        _pressed.Clear();
        if (Find(pixel) is { } graphic)
            for (Transform? at = graphic.Transform; at is not null && _pressed.Count == 0; at = at.Parent)
                foreach (var component in at.Object.ComponentList)
                    if (component is IPointerTarget { WantsPointer: true } target && component.IsActiveAndEnabled)
                        _pressed.Add(target);
        foreach (var target in _pressed.ToArray())
            Tell(target, static (target, pixel) => target.OnPress(pixel), pixel);
    }

    void Up(Vector2 pixel)
    {
        (IsDown, WentUp) = (false, true);
        var targets = _pressed.ToArray();
        _pressed.Clear();
        foreach (var target in targets)
            Tell(target, static (target, pixel) => target.OnRelease(pixel), pixel);
        if (targets.Length == 0 || targets[0] is not Component first || !first.IsAlive())
            return;
        for (Transform? at = Find(pixel)?.Transform; at is not null; at = at.Parent)
            if (ReferenceEquals(at.Object, first.Object))
            {
                if (Array.Exists(targets, static target => target is Button) && EndsDoubleTap(first.Object, pixel))
                {
                    foreach (var button in targets.OfType<Button>())
                        button.Miss();
                    return;
                }
                foreach (var target in targets)
                    Tell(target, static (target, _) => target.OnClick(), pixel);
                return;
            }
    }

    /// <summary>
    /// Whether a tap meant what the one before it has closed or covered: its second half must press neither what lay under that, nor what
    /// has come over it. A finger that stayed down, as to aim, began no double tap.
    /// </summary>
    bool EndsDoubleTap(SceneObject element, Vector2 pixel)
    {
        double now = Host.Current.Clock.UnscaledTime;
        var (before, time, at) = _tapped;
        _tapped = now - _wentDown < Button.DoubleClick ? (element, now, pixel) : default;
        return before is not null && before != element && now - time < Button.DoubleClick && Vector2.Distance(pixel, at) <= Tremble;
    }

    void Drag(Vector2 way, Vector2 pixel)
    {
        if (!_dragged && Vector2.Distance(pixel, _pressedAt) > Tremble)
        {
            _dragged = true;
            HandOver(pixel);
        }
        foreach (var target in _pressed.ToArray())
            Tell(target, static (target, way) => target.OnDrag(way), way);
    }

    /// <summary>A list that is dragged takes the pointer from the button under it, which then is not clicked.</summary>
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
                        Tell(target, static (target, pixel) => target.OnRelease(pixel), pixel);
                    Tell(taker, static (target, pixel) => target.OnPress(pixel), pixel);
                    return;
                }
    }

    static void Tell(IPointerTarget target, Action<IPointerTarget, Vector2> call, Vector2 value)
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

/// <summary>Raises events for the pointer on its element, for code that has no component of its own there.</summary>
public sealed class PointerListener : Component, IPointerTarget
{
    public event Action<Vector2>? Pressed, Released;

    public void OnPress(Vector2 pixel) => Pressed?.Invoke(pixel);

    public void OnRelease(Vector2 pixel) => Released?.Invoke(pixel);
}
