namespace Korvel.Vosk;

/// <summary>Scrolls a list until the selected element is visible. A touch or a key stops the scrolling.</summary>
public sealed class VoskUIScrollToSelection : Component
{
    [Flags]
    public enum Axis
    {
        NONE = 0,
        HORIZONTAL = 1,
        VERTICAL = 16,
        ANY = HORIZONTAL | VERTICAL,
    }

    public enum ScrollMethod
    {
        MOVE_TOWARDS,
        LERP,
    }

    [Flags]
    public enum MouseButton
    {
        NONE = 0,
        LEFT = 1,
        RIGHT = 16,
        MIDDLE = 256,
        ANY = LEFT | RIGHT | MIDDLE,
    }

    /// <summary>Pixels per inch, assumed for every screen.</summary>
    const float DotsPerInch = 96;

    const float Near = 1e-5f;

    [Authored] RectTransform? _viewportRectTransform;
    [Authored] ScrollView? _targetScrollRect;
    [Authored] Axis _scrollAxes = Axis.ANY;
    [Authored] ScrollMethod _usedScrollMethod = ScrollMethod.MOVE_TOWARDS;
    [Authored] float _scrollSpeed = 50, _endOfListJumpScrollSpeed = 150;

    /// <summary>If the list has to scroll by at least this share of the screen, it uses <see cref="_endOfListJumpScrollSpeed"/>.</summary>
    [Authored] float _jumpOffsetThreshold = 1;

    [Authored] MouseButton _cancelScrollMouseButtons = MouseButton.ANY;

    /// <summary>Keys that stop the scrolling: capital letters and digits without separators, such as "WASD1".</summary>
    [Authored] string _cancelScrollKeys = "";

    SceneObject? _selection, _lastCheckedSelection;
    Routine? _animationRoutine;

    public RectTransform? ViewRectTransform { get => _viewportRectTransform; set => _viewportRectTransform = value; }

    public ScrollView? TargetScrollRect { get => _targetScrollRect; set => _targetScrollRect = value; }

    public Axis ScrollAxes => _scrollAxes;

    public ScrollMethod UsedScrollMethod => _usedScrollMethod;

    public float ScrollSpeed => _scrollSpeed;

    public float EndOfListJumpScrollSpeed => _endOfListJumpScrollSpeed;

    public float JumpOffsetThreshold => _jumpOffsetThreshold;

    public MouseButton CancelScrollMouseButtons => _cancelScrollMouseButtons;

    public string CancelScrollKeys => _cancelScrollKeys;

    /// <summary>Scrolls to an element, even if this element is selected already. Null ends the selection.</summary>
    public void SetSelection(SceneObject? selection) => (_selection, _lastCheckedSelection) = (selection, null);

    protected override void OnCreated()
    {
        _targetScrollRect ??= GetComponent<ScrollView>();
        if (_targetScrollRect.IsAlive())
        {
            _viewportRectTransform ??= (RectTransform)_targetScrollRect.Transform;
            return;
        }
        Log.Error($"VoskUIScrollToSelection on {Object.Name} finds no ScrollView: it has to be on the same object, or in _targetScrollRect");
        Object.SetActive(false);
    }

    protected override void OnLateUpdate()
    {
        if (_selection is not { ActiveInScene: true } || ReferenceEquals(_selection, _lastCheckedSelection) || !IsInside(_selection.Transform))
            return;
        _lastCheckedSelection = _selection;
        ScrollTo((RectTransform)_selection.Transform);
    }

    bool IsInside(Transform? at)
    {
        while (at is not null && at != Transform)
            at = at.Parent;
        return at is not null;
    }

    void ScrollTo(RectTransform element)
    {
        var (view, shown) = (BoxOf(_viewportRectTransform!), BoxOf(element));
        var hidden = Vector2.Min(shown.Min - view.Min, Vector2.Zero) + Vector2.Max(shown.Max - view.Max, Vector2.Zero);
        var share = Vector2.Abs(hidden) / UI.Canvas.Size;
        float speed = MathF.Max(share.X, share.Y) >= _jumpOffsetThreshold ? _endOfListJumpScrollSpeed : _scrollSpeed;
        StopRoutine(_animationRoutine);
        _animationRoutine = StartRoutine(Scroll(_targetScrollRect!.Content!.AnchoredPosition - hidden, speed));
    }

    static (Vector2 Min, Vector2 Max) BoxOf(RectTransform rect)
    {
        var min = rect.ToWorldPoint(new(rect.Rect.X, rect.Rect.Y, 0));
        var max = rect.ToWorldPoint(new(rect.Rect.Right, rect.Rect.Top, 0));
        return (new(min.X, min.Y), new(max.X, max.Y));
    }

    IEnumerator Scroll(Vector2 target, float speed)
    {
        var content = _targetScrollRect!.Content!;
        var at = content.AnchoredPosition;
        target = new(_scrollAxes.HasFlag(Axis.HORIZONTAL) ? target.X : at.X, _scrollAxes.HasFlag(Axis.VERTICAL) ? target.Y : at.Y);
        var speeds = Host.Current.ScreenSize / DotsPerInch * speed;
        while (Vector2.DistanceSquared(at, target) >= Near && !IsInterrupted())
        {
            at = new(Move(at.X, target.X, speeds.X), Move(at.Y, target.Y, speeds.Y));
            content.AnchoredPosition = at;
            yield return null;
        }
    }

    float Move(float from, float to, float speed)
    {
        float step = Clock.UnscaledDeltaTime * speed;
        if (_usedScrollMethod == ScrollMethod.LERP)
            return Maths.Lerp(from, to, Maths.Clamp01(step));
        return MathF.Abs(to - from) <= step ? to : from + MathF.Sign(to - from) * step;
    }

    bool IsInterrupted()
    {
        var pointer = Pointer.Current;
        bool left = _cancelScrollMouseButtons.HasFlag(MouseButton.LEFT) && pointer.WentDown;
        bool right = _cancelScrollMouseButtons.HasFlag(MouseButton.RIGHT) && pointer.OtherWentDown(1);
        bool middle = _cancelScrollMouseButtons.HasFlag(MouseButton.MIDDLE) && pointer.OtherWentDown(2);
        return left || right || middle || _cancelScrollKeys.Any(Keyboard.Current.WentDown);
    }
}
