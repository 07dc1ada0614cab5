namespace Korvel.Vosk;

/// <summary>Methods that set the distance of an edge from its anchor. Positive values move the edge inward.</summary>
public static class RectTransformExtensions
{
    public static void Left(this RectTransform rect, float left) => rect.OffsetMin = rect.OffsetMin with { X = left };

    public static void Right(this RectTransform rect, float right) => rect.OffsetMax = rect.OffsetMax with { X = -right };

    public static void Top(this RectTransform rect, float top) => rect.OffsetMax = rect.OffsetMax with { Y = -top };

    public static void Bottom(this RectTransform rect, float bottom) => rect.OffsetMin = rect.OffsetMin with { Y = bottom };
}

public enum Corner
{
    BOTTOM_LEFT = 0,
    TOP_LEFT = 1,
    TOP_RIGHT = 2,
    BOTTOM_RIGHT = 3,
}

/// <summary>Tests which corners of a rectangle are on the screen.</summary>
public static class RendererExtensions
{
    static readonly Corner[] Corners = [Corner.BOTTOM_LEFT, Corner.TOP_LEFT, Corner.TOP_RIGHT, Corner.BOTTOM_RIGHT];

    static Rect ScreenBounds => new(0, 0, Host.Current.ScreenSize.X, Host.Current.ScreenSize.Y);

    public static int CountCornersVisibleFrom(this RectTransform rect, Camera camera) =>
        Corners.Count(corner => ScreenBounds.Contains(OnScreen(rect, WorldCorner(rect, corner), camera)));

    public static bool IsFullyVisibleFrom(this RectTransform rect, Camera camera) => rect.CountCornersVisibleFrom(camera) == Corners.Length;

    public static bool IsVisibleFrom(this RectTransform rect, Camera camera) => rect.CountCornersVisibleFrom(camera) > 0;

    public static bool IsCornerVisibleFrom(this RectTransform rect, Camera camera, Corner corner)
    {
        var point = OnScreen(rect, WorldCorner(rect, corner), camera);
        Log.Error($"screenBounds  {ScreenBounds}");
        Log.Error($"WorldToScreenPoint {point}");
        return ScreenBounds.Contains(point);
    }

    static Vector3 WorldCorner(RectTransform rect, Corner corner)
    {
        var area = rect.Rect;
        return corner switch
        {
            Corner.BOTTOM_LEFT => rect.ToWorldPoint(new(area.X, area.Y, 0)),
            Corner.TOP_LEFT => rect.ToWorldPoint(new(area.X, area.Top, 0)),
            Corner.TOP_RIGHT => rect.ToWorldPoint(new(area.Right, area.Top, 0)),
            Corner.BOTTOM_RIGHT => rect.ToWorldPoint(new(area.Right, area.Y, 0)),
            _ => Vector3.Zero,
        };
    }

    static Vector2 OnScreen(RectTransform rect, Vector3 point, Camera camera)
    {
        if (rect.GetComponentInParent<Canvas>() is { UnitsInMetre: 0 } canvas)
            return canvas.ToScreen(point);
        var seen = camera.WorldToScreen(point);
        return new(seen.X, seen.Y);
    }
}
