// Position and size of the window. The position is saved. The size depends on the screen.
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Korvel.Desktop;

sealed partial class WindowPlace
{
    /// <summary>Height of the window, as a fraction of the screen's height. On macOS the Dock would cover a taller window.</summary>
    static readonly float PartOfScreen = OperatingSystem.IsMacOS() ? 0.8f : 0.9f;

    /// <summary>Height of the title bar, as a fraction of the screen's height.</summary>
    const float PartOfTitle = 0.03f;

    /// <summary>Tells Windows to return the nearest monitor if a point is outside all monitors.</summary>
    const uint NearestMonitor = 2;

    /// <summary>Width of the window divided by its height.</summary>
    const float Shape = 9f / 16;

    /// <summary>Milliseconds between two checks of the window's position.</summary>
    const int Calm = 400;

    const string Key = "window_corner";

    Vector2 _corner;
    float _height = Screen(Raylib.GetCurrentMonitor()).Height;
    long _looksAt;

    public static Rectangle Find()
    {
        var screens = new Rectangle[Raylib.GetMonitorCount()];
        for (int i = 0; i < screens.Length; i++)
            screens[i] = Screen(i);
        // A new window opens on the main monitor, except sometimes on Linux. On Linux, the main monitor has the number 0.
        int main = OperatingSystem.IsLinux() ? 0 : Raylib.GetCurrentMonitor();
        return Find(Storage.Current.Preferences.GetString(Key), screens, main);
    }

    internal static Rectangle Find(string kept, Rectangle[] screens, int main)
    {
        if (!TryRead(kept, out var corner))
            return InMiddle(screens[main]);
        foreach (var screen in screens)
        {
            var size = SizeOn(screen);
            if (Raylib.CheckCollisionPointRec(corner + size / 2, screen))
                return Within(screen, corner, size);
        }
        return InMiddle(screens[main]);
    }

    static bool TryRead(string kept, out Vector2 corner)
    {
        corner = default;
        if (kept.Split(' ') is not [var left, var top])
            return false;
        if (!int.TryParse(left, CultureInfo.InvariantCulture, out int x) || !int.TryParse(top, CultureInfo.InvariantCulture, out int y))
            return false;
        corner = new(x, y);
        return true;
    }

    /// <summary>Saves the window's position for the next start.</summary>
    public static void Keep()
    {
        if (Raylib.IsWindowMinimized())     // a minimised window has no position
            return;
        var corner = Raylib.IsWindowMaximized() ? InMiddle(Screen(Raylib.GetCurrentMonitor())).Position : Raylib.GetWindowPosition();
        Storage.Current.Preferences.SetString(Key, string.Create(CultureInfo.InvariantCulture, $"{corner.X:0} {corner.Y:0}"));
    }

    static Rectangle InMiddle(Rectangle screen)
    {
        var size = SizeOn(screen);
        return new(screen.Position + Whole((screen.Size - size) / 2), size);
    }

    static Vector2 SizeOn(Rectangle screen) => Whole(new Vector2(Shape, 1) * (int)(screen.Height * PartOfScreen));

    /// <summary>Resizes the window when the player has dragged it to a larger or smaller screen. Must be called once per frame.</summary>
    public void Follow()
    {
        // macOS itself makes windows look equally large on every screen.
        if (OperatingSystem.IsMacOS() || Environment.TickCount64 < _looksAt)
            return;
        _looksAt = Environment.TickCount64 + Calm;
        var corner = Raylib.GetWindowPosition();
        bool isMoving = corner != _corner;
        bool isDragged = OperatingSystem.IsLinux() && X11Button.IsHeld;
        _corner = corner;
        if (isMoving || isDragged)
            return;
        var screen = Screen(Raylib.GetCurrentMonitor());
        if (Raylib.IsWindowMaximized() || screen.Height == _height)
            return;
        var place = Moved(new(corner, Raylib.GetScreenWidth(), Raylib.GetScreenHeight()), _height, screen);
        _height = screen.Height;
        Raylib.SetWindowSize((int)place.Width, (int)place.Height);
        Raylib.SetWindowPosition((int)place.X, (int)place.Y);
    }

    /// <summary>Returns the new position and size of a window that was dragged to another screen. Its centre does not move.</summary>
    /// <param name="height">Height of the screen on which the window was before.</param>
    internal static Rectangle Moved(Rectangle window, float height, Rectangle screen)
    {
        var size = Whole(window.Size * screen.Height / height);
        return Within(screen, Whole(window.Position + (window.Size - size) / 2), size);
    }

    /// <summary>Corrects a window's position, so that the whole window is on the screen, including its title bar.</summary>
    static Rectangle Within(Rectangle screen, Vector2 corner, Vector2 size)
    {
        var first = screen.Position + new Vector2(0, (int)(screen.Height * PartOfTitle));
        var last = screen.Position + screen.Size - size;
        return new(Vector2.Max(Vector2.Min(corner, last), first), size);
    }

    /// <summary>Returns the part of a screen that windows can use. On Windows, that excludes the taskbar.</summary>
    static Rectangle Screen(int monitor)
    {
        var corner = Raylib.GetMonitorPosition(monitor);
        var info = new MonitorInfo { Size = Unsafe.SizeOf<MonitorInfo>() };
        if (OperatingSystem.IsWindows() && GetMonitorInfo(MonitorFromPoint(new((int)corner.X, (int)corner.Y), NearestMonitor), ref info) != 0)
            return new(info.Free.Left, info.Free.Top, info.Free.Right - info.Free.Left, info.Free.Bottom - info.Free.Top);
        return new(corner, Raylib.GetMonitorWidth(monitor), Raylib.GetMonitorHeight(monitor));
    }

    static Vector2 Whole(Vector2 point) => new((int)point.X, (int)point.Y);

    [LibraryImport("user32")] private static partial nint MonitorFromPoint(Point point, uint otherwise);

    [LibraryImport("user32", EntryPoint = "GetMonitorInfoW")] private static partial int GetMonitorInfo(nint monitor, ref MonitorInfo info);

    readonly record struct Point(int X, int Y);

    struct Edges
    {
        public int Left, Top, Right, Bottom;
    }

    struct MonitorInfo
    {
        public int Size;
        public Edges Whole, Free;
        public uint Flags;
    }
}
