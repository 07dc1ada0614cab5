// All windows share one dark background. It lies directly behind the topmost window that needs it.
namespace Korvel.Vosk.Core;

public sealed partial class WindowsController
{
    const float Overhang = 100;

    [Authored] RectTransform _background = null!;
    [Authored] BackgroundController _backgroundController = null!;
    [Authored] ClickHandlerMediator _backgroundClicker = null!;

    public void ShowBackground() => _backgroundController.Show();

    public void HideBackground() => _backgroundController.Hide();

    public Window? FindTopmostWindowWithBackground() => _visibleWindows.FindLast(window => window.NeedShowBackground);

    void UpdateBackground(Window? window)
    {
        if (window == null)
        {
            // If another window is about to open, the background stays. Otherwise it would flicker.
            if (_windowQueue.Count == 0)
                HideBackground();
            return;
        }
        PushBackgroundUnder(window);
        StretchBackground();
        ShowBackground();
    }

    void PushBackgroundUnder(Window window)
    {
        _background.SiblingIndex = 0;       // this can change the window's index, which the next line needs
        _background.SiblingIndex = Math.Max(0, window.Transform.SiblingIndex - 1);
    }

    void StretchBackground()
    {
        _background.OffsetMin = new(-Overhang, -Overhang);
        _background.OffsetMax = new(Overhang, Overhang);
    }

    void TryCloseActiveWindow()
    {
        if (GetTopmostWindow() is { CanBeClosedByBackground: true, NeedShowBackground: true } window)
            window.Close();
    }
}
