// Keys that control windows: Escape, Enter and the space bar. They press only buttons that the player could also tap.
namespace Korvel.Vosk.Core;

public sealed partial class WindowsController
{
    protected override void OnUpdate()
    {
        var keys = Keyboard.Current;
        if (keys.WentDown(Keyboard.Escape))
        {
            if (!TryCloseList())
                PressTopmost(static window => window.ClosingButton);
        }
        else if (keys.WentDown(Keyboard.Enter) || keys.WentDown(Keyboard.Space))
            PressTopmost(static window => window.MainButton);
    }

    /// <summary>Closes an open drop-down list, but not its window. Returns false if no list is open.</summary>
    bool TryCloseList()
    {
        foreach (var window in _visibleWindows)
            if (window.GetComponentsInChildren<Dropdown>().Find(static list => list.IsOpen) is { } open)
            {
                open.Close();
                return true;
            }
        return false;
    }

    /// <summary>Searches the visible windows from front to back for a button that is not covered, and presses it.</summary>
    /// <param name="choose">Returns the button that the key presses in a window, or null.</param>
    void PressTopmost(Func<Window, Button?> choose)
    {
        for (int i = _visibleWindows.Count - 1; i >= 0; i--)
            if (choose(_visibleWindows[i]) is { } button && Pointer.Current.Tap((RectTransform)button.Transform))
                return;
    }
}
