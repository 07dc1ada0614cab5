namespace Korvel.Vosk;

/// <summary>Reports a swipe when the finger is lifted. The swipe may begin on a button.</summary>
public sealed class SwipeDetector : Component, IPointerTarget
{
    public enum SwipeDirection
    {
        UP,
        DOWN,
        LEFT,
        RIGHT,
    }

    const float SWIPE_THRESHOLD = 50;           // pixels on the screen

    Vector2 _fingerDown, _fingerUp, _movedBeforePress;

    public event Action<SwipeDirection> OnSwipe = static _ => { };

    /// <summary>Whether swipes in this direction are reported. Other swipes go to the parent element.</summary>
    public Func<SwipeDirection, bool> Wants { get; set; } = static _ => true;

    public float VerticalMove => MathF.Abs(_fingerDown.Y - _fingerUp.Y);

    public float HorizontalValMove => MathF.Abs(_fingerDown.X - _fingerUp.X);

    public bool LetsDragGo => true;

    public bool TakesDrag(Vector2 way)
    {
        bool takes = Wants(DirectionOf(way));
        _movedBeforePress = takes ? way : Vector2.Zero;
        return takes;
    }

    /// <summary>If the swipe begins on a button, this is called only when the finger has already moved.</summary>
    public void OnPress(Vector2 pixel) => _fingerUp = _fingerDown = pixel - _movedBeforePress;

    public void OnRelease(Vector2 pixel)
    {
        _fingerDown = pixel;
        _movedBeforePress = Vector2.Zero;
        if (MathF.Max(VerticalMove, HorizontalValMove) <= SWIPE_THRESHOLD || VerticalMove == HorizontalValMove)
            return;
        var direction = DirectionOf(_fingerDown - _fingerUp);
        _fingerUp = _fingerDown;
        OnSwipe(direction);
    }

    static SwipeDirection DirectionOf(Vector2 way)
    {
        if (MathF.Abs(way.Y) > MathF.Abs(way.X))
            return way.Y > 0 ? SwipeDirection.UP : SwipeDirection.DOWN;
        return way.X > 0 ? SwipeDirection.RIGHT : SwipeDirection.LEFT;
    }
}
