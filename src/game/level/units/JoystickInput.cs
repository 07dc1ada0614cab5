namespace Korvel.Vosk.Core;

/// <summary>Where the player pushes a stick; controls write it, whoever moves the player reads it.</summary>
public sealed class JoystickInput : LazySingleton<JoystickInput>
{
    /// <summary>To the right and upwards, up to 1.</summary>
    public Vector2 Axis { get; set; }

    public bool IsPressed { get; set; }
}

/// <summary>A stick on the screen: the knob follows the finger, as far as the element reaches.</summary>
public sealed class Joystick : Component
{
    [Authored] RectTransform _knob = null!;

    bool _isHeld;

    protected override void OnCreated()
    {
        var finger = Object.GetOrCreate<PointerListener>();
        finger.Pressed += _ => Hold(true);
        finger.Released += _ => Hold(false);
    }

    protected override void OnDisabled() => Hold(false);

    protected override void OnUpdate()
    {
        if (!_isHeld)
            return;
        var area = (RectTransform)Transform;
        var way = area.ToLocalPoint(UI.Canvas.ScreenToCanvasPosition(Pointer.Current.Position)) - new Vector3(area.Rect.Center, 0);
        float reach = MathF.Min(area.Rect.Width, area.Rect.Height) / 2;
        var axis = new Vector2(way.X, way.Y) / reach;
        JoystickInput.Instance.Axis = axis.Length() > 1 ? Vector2.Normalize(axis) : axis;
        _knob.AnchoredPosition = JoystickInput.Instance.Axis * reach;
    }

    void Hold(bool isHeld)
    {
        if (isHeld == _isHeld)
            return;
        (_isHeld, JoystickInput.Instance.IsPressed, JoystickInput.Instance.Axis) = (isHeld, isHeld, default);
        _knob.AnchoredPosition = default;
    }
}
