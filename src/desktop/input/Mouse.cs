// The mouse is the game's finger.
using System.Collections.Concurrent;
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class Mouse
{
    static readonly ConcurrentQueue<ButtonEvent> Heard = new();

    readonly Clicks _clicks = new(Heard);
    Vector2 _told, _jumps;

    /// <summary>Where the arrow went, as a part of the window: it may have another size when the arrow comes back.</summary>
    Vector2 _hiddenAt;
    Vector2? _jumpedFrom;
    bool _isHidden;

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
        Hide(pointer.IsHidden);
        var position = ReadPosition();
        var change = _clicks.Next(Raylib.IsMouseButtonDown(MouseButton.Left), position - _jumps, out bool isComplete);
        if (change is { } button)
        {
            _told = ToPixel(button.Position + _jumps);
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
    }

    /// <summary>Of several steps in one frame the library tells the last; the others come from the layer that hears the system.</summary>
    float ReadWheel()
    {
        float told = -Raylib.GetMouseWheelMove(), heard = OperatingSystem.IsLinux() ? X11Button.TakeWheel() : 0, ahead = _wheelAhead + told - heard;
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
        if (OperatingSystem.IsLinux())
            X11Button.ShowArrow(!hides);
        else if (hides)
            Raylib.HideCursor();
        else
            Raylib.ShowCursor();
        if (hides)
        {
            _hiddenAt = Raylib.GetMousePosition() / Window;
            return;
        }
        var back = _hiddenAt * Window;
        Raylib.SetMousePosition((int)MathF.Round(back.X), (int)MathF.Round(back.Y));
        (_jumps, _jumpedFrom) = (default, null);
    }

    /// <summary>Hidden, it jumps back into the middle before it leaves the window, or the hand's way would end at the edge of the screen.</summary>
    Vector2 ReadPosition()
    {
        var (position, middle) = (Raylib.GetMousePosition(), Window / 2);
        if (!_isHidden)
            return position;
        if (_jumpedFrom is { } from)
        {
            if (Vector2.Distance(position, from) < Vector2.Distance(position, middle))
                return middle + _jumps;     // that was before the jump
            _jumpedFrom = null;
        }
        if (position.X > 1 && position.Y > 1 && position.X < Window.X - 2 && position.Y < Window.Y - 2)
            return position + _jumps;
        Raylib.SetMousePosition((int)middle.X, (int)middle.Y);
        middle = Raylib.GetMousePosition();
        (_jumpedFrom, _jumps) = (position, _jumps + position - middle);
        return middle + _jumps;
    }
}
