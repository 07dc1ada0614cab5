namespace Korvel.Vosk;

/// <summary>The arrows of a warning sign. They are drawn close to the camera, so that no object hides them.</summary>
public sealed class WarningSign : Component
{
    /// <summary>How far the arrows are from the camera: 0 is at the camera, 1 is at the warning sign.</summary>
    const float Near = 0.45f;

    /// <summary>Distance that the arrows keep from buttons and from the edge of the screen, in canvas units.</summary>
    const float Gap = 14;

    /// <summary>Height of the player's health bar and weapons at the bottom of the screen, in canvas units.</summary>
    const float Plates = 190;

    /// <summary>Whether the attacker comes close. In an upright window, it can then be behind the ability buttons, so they fade.</summary>
    [Authored] bool _isStrike;

    Vector3 _position, _size;
    Renderer _arrows = null!;

    protected override void OnCreated()
    {
        _position = Transform.LocalPosition;
        _size = Transform.LocalScale;
        _arrows = GetComponent<Renderer>()!;
    }

    protected override void OnLateUpdate()
    {
        Transform.LocalPosition = _position;
        Transform.LocalScale = _size;
        if (!_arrows.Enabled || CameraManager.Main is not { } camera)
            return;
        if (_isStrike && !Canvas.IsWide)
            UI.GetWindow<BoostersWindow>()?.FadeForStrike();
        float distance = camera.WorldToViewport(Transform.Position).Z;
        if (distance <= 0)
            return;
        var shift = FindShift(AreaOnCanvas(camera));
        var onCanvas = UI.Canvas.WorldToCanvasPosition(Transform.Position, camera) + new Vector3(shift, 0);
        Transform.Position = UI.Canvas.CanvasToWorldPosition(onCanvas, distance * Near, camera);
        Transform.LocalScale = _size * Near;
    }

    /// <summary>Returns how far the arrows must move to be completely visible.</summary>
    static Vector2 FindShift(Rect area)
    {
        float right = UI.Canvas.Size.X / 2 - Gap;
        var shift = new Vector2(MathF.Min(0, right - area.Right) + MathF.Max(0, -right - area.X), 0);
        if (UI.GetWindow<PointAimWindow>() is { } aim)
            shift += aim.FindWayBesideSight(Moved(area, shift), aside => HasRoom(Moved(area, shift + aside)));
        if (UI.GetWindow<BoostersWindow>() is { } buttons)
            shift += buttons.FindWayBeside(Moved(area, shift));
        return shift;
    }

    static Rect Moved(Rect area, Vector2 shift) => area with { X = area.X + shift.X, Y = area.Y + shift.Y };

    static bool HasRoom(Rect area)
    {
        var half = UI.Canvas.Size / 2;
        bool isOnScreen = area.X >= -half.X && area.Right <= half.X && area.Top <= half.Y;
        if (!isOnScreen || area.Y < Plates - half.Y)
            return false;
        return UI.GetWindow<BoostersWindow>()?.FindWayBeside(area) is null or { X: 0, Y: 0 };
    }

    /// <summary>Returns the rectangle around the arrows on the canvas, with a gap on each side.</summary>
    Rect AreaOnCanvas(Camera camera)
    {
        var box = _arrows.ShapeBox!.Value;
        var (low, high) = (new Vector2(float.MaxValue), new Vector2(float.MinValue));
        for (int corner = 0; corner < 8; corner++)
        {
            var point = new Vector3(
                (corner & 1) == 0 ? box.Min.X : box.Max.X, (corner & 2) == 0 ? box.Min.Y : box.Max.Y, (corner & 4) == 0 ? box.Min.Z : box.Max.Z);
            var onCanvas = UI.Canvas.WorldToCanvasPosition(Transform.ToWorldPoint(point), camera);
            low = Vector2.Min(low, new(onCanvas.X, onCanvas.Y));
            high = Vector2.Max(high, new(onCanvas.X, onCanvas.Y));
        }
        return new(low.X - Gap, low.Y - Gap, high.X - low.X + 2 * Gap, high.Y - low.Y + 2 * Gap);
    }
}
