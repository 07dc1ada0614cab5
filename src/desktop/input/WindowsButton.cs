// Reads messages from Windows before raylib gets them: about clicks, about the mouse wheel, and about the user logging off.
using System.Collections.Concurrent;
using System.Runtime.InteropServices;

namespace Korvel.Desktop;

static unsafe partial class WindowsButton
{
    const string User = "user32";
    const int Procedure = -4;
    const uint EndSession = 0x0016, LeftDown = 0x0201, LeftUp = 0x0202, MouseWheel = 0x020A, AskTouchGestures = 0x02CC;

    /// <summary>The answer to <see cref="AskTouchGestures"/>: a long touch is no right click. Otherwise Windows would report every touch late.</summary>
    const nint NoPressAndHold = 1;

    /// <summary>The number that a message contains for one step of the wheel. Touch pads send smaller numbers.</summary>
    const float WheelStep = 120;

    static nint _library;
    static ConcurrentQueue<ButtonEvent> _heard = new();
    static float _wheel;

    /// <summary>Called when the user logs off or shuts down. Windows may end the program as soon as this returns.</summary>
    public static Action? SessionEnding { get; set; }

    /// <summary>Begins to read the messages that a window gets. Must be called on the thread that has opened the window.</summary>
    public static void Listen(nint window, ConcurrentQueue<ButtonEvent> heard)
    {
        _heard = heard;
        _library = SetWindowLongPtr(window, Procedure, (nint)(delegate* unmanaged<nint, uint, nint, nint, nint>)&Hear);
    }

    /// <summary>Returns how many steps the wheel has turned since the last call. Steps towards the player are positive.</summary>
    public static float TakeWheel()
    {
        float wheel = _wheel;
        _wheel = 0;
        return wheel;
    }

    [UnmanagedCallersOnly]
    static nint Hear(nint window, uint message, nint keys, nint position)
    {
        if (message is LeftDown or LeftUp)
            _heard.Enqueue(new(message == LeftDown, new((short)position, (short)(position >> 16))));
        if (message == MouseWheel)
            _wheel -= (short)(keys >> 16) / WheelStep;
        if (message == EndSession && keys != 0)
            SessionEnding?.Invoke();
        if (message == AskTouchGestures)
            return NoPressAndHold;
        return CallWindowProc(_library, window, message, keys, position);
    }

    [LibraryImport(User, EntryPoint = "SetWindowLongPtrW")] private static partial nint SetWindowLongPtr(nint window, int what, nint value);

    [LibraryImport(User, EntryPoint = "CallWindowProcW")]
    private static partial nint CallWindowProc(nint procedure, nint window, uint message, nint keys, nint position);
}
