// Hears the left button on Windows: every message for the window passes here on its way to the window library.
using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Korvel.Desktop;

static unsafe partial class WindowsButton
{
    const string User = "user32";
    const int Procedure = -4;
    const uint LeftDown = 0x0201, LeftUp = 0x0202;

    static nint _library;
    static ConcurrentQueue<ButtonEvent> _heard = new();

    /// <summary>Has to be called on the thread that opened the window.</summary>
    public static void Listen(nint window, ConcurrentQueue<ButtonEvent> heard)
    {
        _heard = heard;
        _library = SetWindowLongPtr(window, Procedure, (nint)(delegate* unmanaged<nint, uint, nint, nint, nint>)&Hear);
    }

    [UnmanagedCallersOnly]
    static nint Hear(nint window, uint message, nint keys, nint position)
    {
        if (message is LeftDown or LeftUp)
            _heard.Enqueue(new(message == LeftDown, new((short)position, (short)(position >> 16))));
        return CallWindowProc(_library, window, message, keys, position);
    }

    [LibraryImport(User, EntryPoint = "SetWindowLongPtrW")] private static partial nint SetWindowLongPtr(nint window, int what, nint value);

    [LibraryImport(User, EntryPoint = "CallWindowProcW")]
    private static partial nint CallWindowProc(nint procedure, nint window, uint message, nint keys, nint position);
}
