namespace Korvel.Vosk;

/// <summary>Keeps the upper or lower edge of its rectangle away from the notch in a phone's screen.</summary>
public sealed class SafeAreaCustom : Component
{
    [Authored] bool _safeBottom, _safeTop;

    public Rect LastSafeArea { get; private set; }

    public RectTransform Panel => (RectTransform)Transform;

    public void Refresh(Rect safeArea)
    {
        if (safeArea == LastSafeArea)
            return;
        LastSafeArea = safeArea;
        if (_safeBottom)
            Panel.AnchorMin = new Vector2(safeArea.X, safeArea.Y) / Host.Current.ScreenSize;
        if (_safeTop)
            Panel.AnchorMax = new Vector2(safeArea.Right, safeArea.Top) / Host.Current.ScreenSize;
    }

    /// <summary>Uses the whole screen, because a computer's screen has no notch.</summary>
    protected override void OnFirstRun() => Refresh(new(0, 0, Host.Current.ScreenSize.X, Host.Current.ScreenSize.Y));
}
