// The few keys that a window on a desktop is expected to know. They press what a finger could press, and nothing else.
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

    /// <summary>A list that somebody has opened goes alone; its window stays.</summary>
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

    /// <summary>What lies under another window cannot be reached, so at most one of them hears the key.</summary>
    void PressTopmost(Func<Window, Button?> choose)
    {
        for (int i = _visibleWindows.Count - 1; i >= 0; i--)
            if (choose(_visibleWindows[i]) is { } button && Pointer.Current.Tap((RectTransform)button.Transform))
                return;
    }
}
