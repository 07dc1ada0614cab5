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

    /// <summary>Shows the background behind a window. Hides it if the window is null or needs none.</summary>
    public void UpdateBackground(Window? window)
    {
        if (window == null && _windowQueue.Count > 0)
            return;         // another window is about to open: hiding the background now would make it flicker
        if (window is not { NeedShowBackground: true })
        {
            HideBackground();
            return;
        }
        PushBackgroundUnder(window);
        StretchBackground();
        ShowBackground();
    }

    public void PushBackgroundUnder(Window window)
    {
        _background.SiblingIndex = 0;       // this can change the window's index, which the next line needs
        _background.SiblingIndex = Math.Max(0, window.Transform.SiblingIndex - 1);
    }

    /// <summary>Makes the background larger than the screen, so that its edges are never visible.</summary>
    public void StretchBackground()
    {
        _background.OffsetMin = new(-Overhang, -Overhang);
        _background.OffsetMax = new(Overhang, Overhang);
    }

    /// <summary>Closes the topmost window if a tap on the background may do that.</summary>
    public void TryCloseActiveWindow()
    {
        if (GetTopmostWindow() is { CanBeClosedByBackground: true, NeedShowBackground: true } window)
            window.Close();
    }
}
