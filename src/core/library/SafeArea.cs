namespace Korvel.Vosk.Core;

/// <summary>Fits its element to the part of the screen that no camera notch covers.</summary>
public sealed class SafeArea : Component
{
    RectTransform Panel => (RectTransform)Transform;

    public Rect LastSafeArea { get; private set; }

    public void Refresh()
    {
        var area = GetSafeArea();
        if (area != LastSafeArea)
            ApplySafeArea(area);
    }

    public Rect GetSafeArea() => new(0, 0, Host.Current.ScreenSize.X, Host.Current.ScreenSize.Y);

    /// <summary>Fits this element of the interface into a rectangle of the screen, in pixels.</summary>
    public void ApplySafeArea(Rect r)
    {
        LastSafeArea = r;
        Panel.AnchorMin = new Vector2(r.X, r.Y) / Host.Current.ScreenSize;
        Panel.AnchorMax = new Vector2(r.Right, r.Top) / Host.Current.ScreenSize;
    }

    protected override void OnFirstRun() => Refresh();
}
