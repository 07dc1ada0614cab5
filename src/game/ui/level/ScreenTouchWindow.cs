namespace Korvel.Vosk;

/// <summary>Covers the screen and says when a finger comes or goes.</summary>
public sealed class ScreenTouchWindow : ParameterlessWindow
{
    [Authored] Button _viewPanel = null!;

    public event Action? OnPointerDown, OnPointerUp;

    protected override void OnInit()
    {
        var listener = _viewPanel.Object.AddComponent<PointerListener>();
        listener.Pressed += _ => OnPointerDown?.Invoke();
        listener.Released += _ => OnPointerUp?.Invoke();
    }
}
