// Where the window opens: where it was closed, as long as a screen shows that place; otherwise in the middle of the main one.
using System.Globalization;
using Raylib_cs;

namespace Korvel.Desktop;

static class WindowPlace
{
    const float Shape = 9f / 16, PartOfScreen = 0.9f;

    const string Key = "window_corner";

    /// <summary>Remembers where it lies now. A minimised one lies nowhere.</summary>
    public static void Keep()
    {
        if (!Raylib.IsWindowMinimized() && Raylib.GetWindowPosition() is var corner)
            Storage.Current.Preferences.SetString(Key, string.Create(CultureInfo.InvariantCulture, $"{corner.X:0} {corner.Y:0}"));
    }

    public static Rectangle Find()
    {
        var screens = new Rectangle[Raylib.GetMonitorCount()];
        for (int i = 0; i < screens.Length; i++)
            screens[i] = new(Raylib.GetMonitorPosition(i), Raylib.GetMonitorWidth(i), Raylib.GetMonitorHeight(i));
        // On X11 a new window lies in the upper left corner of all screens, whichever is there; the first monitor is the main one.
        return Find(Storage.Current.Preferences.GetString(Key), screens, OperatingSystem.IsLinux() ? 0 : Raylib.GetCurrentMonitor());
    }

    /// <summary>In the shape of a phone, as high as the screen allows: so it is as large on each, however finely that one draws.</summary>
    internal static Rectangle Find(string kept, Rectangle[] screens, int main)
    {
        if (kept.Split(' ') is [var left, var top] && int.TryParse(left, CultureInfo.InvariantCulture, out int x) && int.TryParse(top, CultureInfo.InvariantCulture, out int y))
            foreach (var screen in screens)
                if (SizeOn(screen) is var size && Raylib.CheckCollisionPointRec(new Vector2(x, y) + size / 2, screen))
                    return new(Vector2.Clamp(new(x, y), screen.Position, screen.Position + screen.Size - size), size);
        var usual = SizeOn(screens[main]);
        return new(screens[main].Position + Whole((screens[main].Size - usual) / 2), usual);

        static Vector2 SizeOn(Rectangle screen) => Whole(new Vector2(Shape, 1) * (int)(screen.Height * PartOfScreen));

        static Vector2 Whole(Vector2 point) => new((int)point.X, (int)point.Y);
    }
}
