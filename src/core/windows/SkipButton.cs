namespace Korvel.Vosk.Core;

/// <summary>The button for players who do not want to watch a video for a larger reward.</summary>
public sealed class SkipButton : Component
{
    Button? _button;
    Action? _callback;

    public void SetHandler(Action? handler) => _callback = handler;

    public void ShowView() => _button?.Object.SetActive(true);

    public void HideView() => _button?.Object.SetActive(false);

    protected override void OnCreated()
    {
        _button = Object.GetChild<Button>("Button");
        _button.Clicked.Add(() => _callback?.Invoke());
    }
}
