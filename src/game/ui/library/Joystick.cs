namespace Korvel.Vosk;

/// <summary>A joystick on the screen. Its knob follows the finger.</summary>
public sealed class Joystick : Component, IPointerTarget
{
    [Authored] RectTransform _knob = null!;

    bool _isHeld;

    /// <summary>How far the knob can move, in units of the canvas.</summary>
    float Reach => MathF.Min(((RectTransform)Transform).Width, ((RectTransform)Transform).Height) / 2;

    public void OnPress(Vector2 pixel)
    {
        _isHeld = true;
        Follow(pixel);
    }

    public void OnDrag(Vector2 movement) => Follow(new(Pointer.Current.Position.X, Pointer.Current.Position.Y));

    public void OnRelease(Vector2 pixel) => LetGo();

    protected override void OnDisabled() => LetGo();

    void Follow(Vector2 pixel)
    {
        var area = (RectTransform)Transform;
        var finger = area.ToLocalPoint(GetComponentInParent<Canvas>()!.FromScreen(pixel));
        var axis = (new Vector2(finger.X, finger.Y) - area.Rect.Center) / Reach;
        Push(axis.Length() > 1 ? Vector2.Normalize(axis) : axis);
    }

    void LetGo()
    {
        if (!_isHeld)
            return;
        _isHeld = false;
        Push(Vector2.Zero);
    }

    void Push(Vector2 axis)
    {
        JoystickInput.Instance.IsPressed = _isHeld;
        JoystickInput.Instance.Axis = axis;
        _knob.AnchoredPosition = axis * Reach;
    }
}
