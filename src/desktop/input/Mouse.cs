// Reports the movements and clicks of the mouse to the game, which treats them like touches of a finger.
using System.Collections.Concurrent;
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class Mouse
{
    enum Arrow
    {
        Visible,

        /// <summary>While the player aims, the mouse arrow is invisible but still moves.</summary>
        Hidden,

        /// <summary>Used instead of Hidden on Wayland. The mouse arrow does not move.</summary>
        Held,

        /// <summary>The first frame after Held. The position of the mouse arrow is set again, because raylib may have changed it.</summary>
        Returning,
    }

    /// <summary>For this many milliseconds after aiming, clicks may be reported where the mouse arrow was before it returned.</summary>
    const long LongestReturn = 150;

    static readonly ConcurrentQueue<ButtonEvent> Heard = new();
    static readonly bool IsWayland = OperatingSystem.IsLinux() && Environment.GetEnvironmentVariable("WAYLAND_DISPLAY") is { Length: > 0 };

    readonly Clicks _clicks = new(Heard);
    readonly HiddenArrow _hidden = new();
    Arrow _arrow;

    /// <summary>The last mouse position that was reported to the game, in pixels from the bottom left corner of the window.</summary>
    Vector2 _sent;

    /// <summary>Where the left button was pressed, as a fraction of the window's width and height. The mouse arrow returns there after aiming.</summary>
    Vector2 _pressedAt;

    /// <summary>When the mouse arrow returned after aiming, in milliseconds.</summary>
    long _returnedAt;

    /// <summary>The window's layout in the last frame, to notice when the player moves or resizes the window. Null while the mouse arrow is visible.</summary>
    (Vector2 Corner, Vector2 Size, Vector2 Screen)? _layout;

    /// <summary>Added to raylib's positions while the mouse arrow is <see cref="Arrow.Held"/>, so that aiming begins where the arrow was.</summary>
    Vector2 _heldOffset;

    /// <summary>Steps of the wheel that raylib has reported, but the operating system has not yet.</summary>
    float _wheelAhead;

    /// <summary>Begins to listen to the mouse. Must be called on the thread that has opened the window.</summary>
    public Mouse()
    {
        if (OperatingSystem.IsWindows())
            WindowsButton.Listen((nint)Raylib.GetWindowHandle(), Heard);
        else if (OperatingSystem.IsLinux())
            X11Button.Listen(Heard);
    }

    static Vector2 Window => new(Raylib.GetScreenWidth(), Raylib.GetScreenHeight());

    /// <summary>Tells the game about all movements and clicks since the last frame.</summary>
    /// <param name="screen">Size of the game's screen in pixels.</param>
    public void Read(Pointer pointer, Vector2 screen)
    {
        UpdateArrow(pointer.IsHidden);
        if (_arrow == Arrow.Hidden)
        {
            var layout = (Raylib.GetWindowPosition(), Window, screen);
            if (_layout is { } before && before != layout)
            {
                KeepInReach();
                _hidden.StayAt(FromPixel(_sent), Jump);
            }
            _layout = layout;
        }
        var position = Raylib.GetMousePosition();
        if (_arrow == Arrow.Held)
            position += _heldOffset;
        else if (_arrow == Arrow.Hidden)
            position = _hidden.Follow(position, Jump);
        var change = _clicks.Next(Raylib.IsMouseButtonDown(MouseButton.Left), position - _hidden.Jumps, out bool isComplete);
        if (change is { } button)
        {
            bool isVisible = _arrow is Arrow.Visible or Arrow.Returning;
            bool isReturning = isVisible && Environment.TickCount64 < _returnedAt + LongestReturn;
            _sent = ToPixel(_arrow == Arrow.Held || isReturning ? position : _hidden.PlaceOf(button.Position));
            if (button.IsDown && isVisible && !isReturning)
                _pressedAt = button.Position / Window;
            if (button.IsDown)
                pointer.Press(_sent);
            else
                pointer.Release(_sent);
        }
        var pixel = ToPixel(position);
        if (isComplete && pixel != _sent)
        {
            _sent = pixel;
            pointer.Move(pixel);
        }
        if (Raylib.IsMouseButtonPressed(MouseButton.Right))
            pointer.PressOther(1);
        if (Raylib.IsMouseButtonPressed(MouseButton.Middle))
            pointer.PressOther(2);
        pointer.Turn(ReadWheel());

        Vector2 ToPixel(Vector2 position) => new Vector2(position.X, Window.Y - position.Y) / Window * screen;

        Vector2 FromPixel(Vector2 pixel)
        {
            var up = pixel / screen * Window;
            return up with { Y = Window.Y - up.Y };
        }
    }

    /// <summary>Returns how many steps the wheel has turned since the last frame.</summary>
    float ReadWheel()
    {
        float fromRaylib = -Raylib.GetMouseWheelMove(), fromSystem = 0;
        if (OperatingSystem.IsLinux())
            fromSystem = X11Button.TakeWheel();
        else if (OperatingSystem.IsWindows())
            fromSystem = WindowsButton.TakeWheel();
        float ahead = _wheelAhead + fromRaylib - fromSystem;
        bool hasMissed = ahead * fromSystem < 0;        // raylib has reported fewer steps than the operating system
        _wheelAhead = hasMissed ? 0 : ahead;
        return hasMissed ? fromRaylib - ahead : fromRaylib;
    }

    /// <summary>Ends a press, for example because the player has switched to another window.</summary>
    public void Lift(Pointer pointer) => pointer.Release(_sent);

    void UpdateArrow(bool hides)
    {
        bool isHidden = _arrow is Arrow.Hidden or Arrow.Held;
        if (hides && !isHidden)
            _arrow = Hide();
        else if (!hides && isHidden)
            _arrow = Show();
        else if (_arrow == Arrow.Returning)
        {
            MoveBack();
            _arrow = Arrow.Visible;
        }
    }

    Arrow Hide()
    {
        if (IsWayland)
        {
            var position = Raylib.GetMousePosition();
            Raylib.DisableCursor();
            _heldOffset = position - Raylib.GetMousePosition();
            return Arrow.Held;
        }
        if (OperatingSystem.IsLinux())
            X11Button.ShowArrow(false);
        else
            Raylib.HideCursor();
        KeepInReach();
        return Arrow.Hidden;
    }

    Arrow Show()
    {
        if (OperatingSystem.IsLinux() && !IsWayland)
            X11Button.ShowArrow(true);
        else
            Raylib.ShowCursor();        // EnableCursor() would leave the mouse arrow in the middle of the window
        MoveBack();
        _returnedAt = Environment.TickCount64;
        _hidden.Forget();
        _layout = null;
        return IsWayland ? Arrow.Returning : Arrow.Visible;
    }

    void MoveBack()
    {
        var back = _pressedAt * Window;
        Raylib.SetMousePosition((int)MathF.Round(back.X), (int)MathF.Round(back.Y));
    }

    /// <summary>Limits the hidden mouse arrow to the part of the window that is on the screen.</summary>
    void KeepInReach()
    {
        int monitor = Raylib.GetCurrentMonitor();
        var corner = Raylib.GetMonitorPosition(monitor) - Raylib.GetWindowPosition();
        var end = corner + new Vector2(Raylib.GetMonitorWidth(monitor), Raylib.GetMonitorHeight(monitor));
        var (from, to) = (Vector2.Max(corner, Vector2.Zero), Vector2.Min(end, Window));
        if (from.X < to.X && from.Y < to.Y)
            _hidden.Keep(from, to);
        else
            _hidden.Keep(Vector2.Zero, Window);
    }

    static Vector2 Jump(Vector2 to)
    {
        Raylib.SetMousePosition((int)to.X, (int)to.Y);
        return Raylib.GetMousePosition();
    }
}
