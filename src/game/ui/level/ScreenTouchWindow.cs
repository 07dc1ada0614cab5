namespace Korvel.Vosk;

/// <summary>Covers the screen, and reports when a finger goes down or is lifted.</summary>
public sealed class ScreenTouchWindow : ParameterlessWindow
{
    [Authored] Button _viewPanel = null!;

    public event Action? OnPointerDown, OnPointerUp;

    public void OnViewPointerDownHandler() => OnPointerDown?.Invoke();

    public void OnViewPointerUpHandler() => OnPointerUp?.Invoke();

    protected override void OnInit()
    {
        var listener = _viewPanel.Object.AddComponent<PointerListener>();
        listener.Pressed += _ => OnViewPointerDownHandler();
        listener.Released += _ => OnViewPointerUpHandler();
    }
}
