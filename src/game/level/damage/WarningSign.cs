namespace Korvel.Vosk;

/// <summary>
/// The arrows of a warning, which say what to do. The view turns with the aim, and the player's weapon and his buttons go with it: so the
/// arrows stand before all that, as large as they would be at their place in the level, and aside of the buttons and a rifle's sight.
/// </summary>
public sealed class WarningSign : Component
{
    /// <summary>Of the way from the eye to their place: before the player's back and his weapon.</summary>
    const float Near = 0.45f;

    /// <summary>Between them and a button or the edge of the screen.</summary>
    const float Gap = 14;

    /// <summary>What the plates of health and weapons leave of it, from the edge below: their upper parts are empty.</summary>
    const float Plates = 190;

    Vector3 _place, _size;
    Renderer _arrows = null!;
    Box _box;

    protected override void OnCreated()
    {
        (_place, _size, _arrows) = (Transform.LocalPosition, Transform.LocalScale, GetComponent<Renderer>()!);
        _box = _arrows.ShapeBox!.Value;         // reads and builds the whole shape, so only once
    }

    protected override void OnLateUpdate()
    {
        (Transform.LocalPosition, Transform.LocalScale) = (_place, _size);
        if (!_arrows.Enabled || CameraManager.Main is not { } camera || camera.WorldToViewport(Transform.Position).Z is not (> 0 and var away))
            return;
        var area = Area(_box, camera);
        var way = new Vector2(MathF.Min(0, UI.Canvas.Size.X / 2 - Gap - area.Right) + MathF.Max(0, -UI.Canvas.Size.X / 2 + Gap - area.X), 0);
        if (UI.GetWindow<PointAimWindow>() is { } aim)
            way += aim.FindWayBesideSight(Moved(area, way), aside => HasRoom(Moved(area, way + aside)));
        if (UI.GetWindow<BoostersWindow>() is { } buttons)
            way += buttons.FindWayBeside(Moved(area, way));
        var seen = UI.Canvas.WorldToCanvasPosition(Transform.Position, camera);
        Transform.Position = UI.Canvas.CanvasToWorldPosition(seen + new Vector3(way, 0), away * Near, camera);
        Transform.LocalScale = _size * Near;
    }

    static Rect Moved(Rect area, Vector2 way) => area with { X = area.X + way.X, Y = area.Y + way.Y };

    static bool HasRoom(Rect area)
    {
        var half = UI.Canvas.Size / 2;
        return area.X >= -half.X && area.Right <= half.X && area.Y >= Plates - half.Y && area.Top <= half.Y
            && UI.GetWindow<BoostersWindow>()?.FindWayBeside(area) is null or { X: 0, Y: 0 };
    }

    /// <summary>On the canvas.</summary>
    Rect Area(Box box, Camera camera)
    {
        var (low, high) = (new Vector2(float.MaxValue), new Vector2(float.MinValue));
        for (int corner = 0; corner < 8; corner++)
        {
            var point = new Vector3((corner & 1) == 0 ? box.Min.X : box.Max.X, (corner & 2) == 0 ? box.Min.Y : box.Max.Y, (corner & 4) == 0 ? box.Min.Z : box.Max.Z);
            var seen = UI.Canvas.WorldToCanvasPosition(Transform.ToWorldPoint(point), camera);
            (low, high) = (Vector2.Min(low, new(seen.X, seen.Y)), Vector2.Max(high, new(seen.X, seen.Y)));
        }
        return new(low.X - Gap, low.Y - Gap, high.X - low.X + 2 * Gap, high.Y - low.Y + 2 * Gap);
    }
}
