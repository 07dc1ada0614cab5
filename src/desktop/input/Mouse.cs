// The mouse is the game's finger.
using System.Collections.Concurrent;
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class Mouse
{
    static readonly ConcurrentQueue<ButtonEvent> Heard = new();

    readonly Clicks _clicks = new(Heard);
    readonly HiddenArrow _arrow = new();
    Vector2 _told;

    /// <summary>
    /// Where the arrow was pressed and comes back to, as a part of the window: that may have another size by then. When the arrow is hidden,
    /// a quick hand has gone on, and with each aim it would come nearer to the edge.
    /// </summary>
    Vector2 _pressedAt;

    /// <summary>While the arrow is hidden: where the window lay in the frame before, its size, and that of its picture.</summary>
    (Vector2 Corner, Vector2 Size, Vector2 Screen)? _lay;
    bool _isHidden;

    /// <summary>
    /// On Wayland an arrow that jumps is lost once it is past the window's edge. There the library holds it and counts the way of the hand, from
    /// the middle of the window on: so much further the finger is.
    /// </summary>
    Vector2? _held;

    /// <summary>It was let go in the frame before, and the library may have told since where it was while it was held.</summary>
    bool _comesBack;

    static readonly bool IsWayland = OperatingSystem.IsLinux() && Environment.GetEnvironmentVariable("WAYLAND_DISPLAY") is { Length: > 0 };

    /// <summary>Steps of the wheel that the library has told and the system's layer has not heard yet.</summary>
    float _wheelAhead;

    /// <summary>Has to be made after the window, on its thread.</summary>
    public Mouse()
    {
        if (OperatingSystem.IsWindows())
            WindowsButton.Listen((nint)Raylib.GetWindowHandle(), Heard);
        else if (OperatingSystem.IsLinux())
            X11Button.Listen(Heard);
    }

    static Vector2 Window => new(Raylib.GetScreenWidth(), Raylib.GetScreenHeight());

    /// <summary>Tells the game what has happened since the last frame.</summary>
    /// <param name="screen">Size of the game's picture in pixels.</param>
    public void Read(Pointer pointer, Vector2 screen)
    {
        if (_comesBack && !pointer.IsHidden)
            ComeBack();
        _comesBack = false;
        Hide(pointer.IsHidden);
        if (_isHidden && _held == null)
        {
            var lies = (Raylib.GetWindowPosition(), Window, screen);
            if (_lay is { } before && before != lies)
            {
                KeepInReach();
                _arrow.StayAt(FromPixel(_told), Jump);
            }
            _lay = lies;
        }
        var position = Raylib.GetMousePosition();
        if (_held is { } held)
            position += held;
        else if (_isHidden)
            position = _arrow.Follow(position, Jump);
        var change = _clicks.Next(Raylib.IsMouseButtonDown(MouseButton.Left), position - _arrow.Jumps, out bool isComplete);
        if (change is { } button)
        {
            _told = ToPixel(_held != null ? position : _arrow.PlaceOf(button.Position));
            if (button.IsDown && !_isHidden)
                _pressedAt = button.Position / Window;
            if (button.IsDown)
                pointer.Press(_told);
            else
                pointer.Release(_told);
        }
        if (isComplete && ToPixel(position) is var pixel && pixel != _told)
            pointer.Move(_told = pixel);
        if (Raylib.IsMouseButtonPressed(MouseButton.Right))
            pointer.PressOther(1);
        if (Raylib.IsMouseButtonPressed(MouseButton.Middle))
            pointer.PressOther(2);
        pointer.Turn(ReadWheel());

        Vector2 ToPixel(Vector2 position) => new Vector2(position.X, Window.Y - position.Y) / Window * screen;

        Vector2 FromPixel(Vector2 pixel) => pixel / screen * Window is var up ? up with { Y = Window.Y - up.Y } : default;
    }

    /// <summary>Returns the steps of the wheel. Of several in one frame raylib reports only the last, so the others come from the system's messages.</summary>
    float ReadWheel()
    {
        float told = -Raylib.GetMouseWheelMove();
        float heard = OperatingSystem.IsLinux() ? X11Button.TakeWheel() : OperatingSystem.IsWindows() ? WindowsButton.TakeWheel() : 0;
        float ahead = _wheelAhead + told - heard;
        bool isMissing = ahead * heard < 0;
        _wheelAhead = isMissing ? 0 : ahead;
        return isMissing ? told - ahead : told;
    }

    /// <summary>Lifts the finger, where nobody sees it any more.</summary>
    public void Lift(Pointer pointer) => pointer.Release(_told);

    /// <summary>The arrow would run away from what is aimed at. Afterwards it stands where it was.</summary>
    void Hide(bool hides)
    {
        if (hides == _isHidden)
            return;
        _isHidden = hides;
        if (IsWayland)
        {
            Hold(hides);
            return;
        }
        if (OperatingSystem.IsLinux())
            X11Button.ShowArrow(!hides);
        else if (hides)
            Raylib.HideCursor();
        else
            Raylib.ShowCursor();
        if (hides)
        {
            KeepInReach();
            return;
        }
        ComeBack();
        _arrow.Forget();
        _lay = null;
    }

    void Hold(bool holds)
    {
        if (holds)
        {
            var position = Raylib.GetMousePosition();
            Raylib.DisableCursor();
            _held = position - Raylib.GetMousePosition();
            return;
        }
        (_held, _comesBack) = (null, true);
        Raylib.ShowCursor();        // EnableCursor() would leave it in the middle of the window
        ComeBack();
    }

    void ComeBack()
    {
        var back = _pressedAt * Window;
        Raylib.SetMousePosition((int)MathF.Round(back.X), (int)MathF.Round(back.Y));
    }

    /// <summary>The arrow stays in the window, and on its screen: a part of the window may lie past the edge.</summary>
    void KeepInReach()
    {
        int monitor = Raylib.GetCurrentMonitor();
        var corner = Raylib.GetMonitorPosition(monitor) - Raylib.GetWindowPosition();
        var (from, to) = (Vector2.Max(corner, Vector2.Zero), Vector2.Min(corner + new Vector2(Raylib.GetMonitorWidth(monitor), Raylib.GetMonitorHeight(monitor)), Window));
        if (from.X < to.X && from.Y < to.Y)
            _arrow.Keep(from, to);
        else
            _arrow.Keep(Vector2.Zero, Window);
    }

    static Vector2 Jump(Vector2 to)
    {
        Raylib.SetMousePosition((int)to.X, (int)to.Y);
        return Raylib.GetMousePosition();
    }
}
