// Reports every event of the left mouse button and the mouse wheel on X11, because raylib misses some.
using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Korvel.Desktop;

static unsafe partial class X11Button
{
    const string X11 = "libX11.so.6", Recording = "libXtst.so.6";
    const int Press = 4, Release = 5, Left = 1, WheelUp = 4, WheelDown = 5, AllClients = 3, FromServer = 0, Cardinal = 6, MostButtons = 32;

    static ConcurrentQueue<ButtonEvent> _heard = new();
    static nint _display, _pid, _noArrow, _hiddenOn;
    static delegate* unmanaged[Cdecl]<nint, nint, int> _otherErrors;

    static int _wheel;

    /// <summary>The window on which the button was last pressed, or 0 if that window belongs to another program.</summary>
    static nint _pressed;

    static volatile bool _isHeld;

    /// <summary>Whether the left button is down anywhere on the screen, even on the title bar of a window.</summary>
    public static bool IsHeld => _isHeld;

    /// <summary>Starts a thread that reports the left button and the wheel. Does nothing if a library of X11 is missing.</summary>
    public static void Listen(ConcurrentQueue<ButtonEvent> heard)
    {
        if (_display != 0 || !NativeLibrary.TryLoad(X11, out _) || !NativeLibrary.TryLoad(Recording, out _))
            return;
        _heard = heard;
        _display = XOpenDisplay(0);
        nint recorder = XOpenDisplay(0);
        if (_display == 0 || recorder == 0 || XRecordQueryVersion(_display, out _, out _) == 0)
            return;
        _otherErrors = XSetErrorHandler(&Forgive);
        _pid = XInternAtom(_display, "_NET_WM_PID", 0);
        var range = XRecordAllocRange();
        (range->FirstOfDevice, range->LastOfDevice) = (Press, Release);
        nint clients = AllClients, context = XRecordCreateContext(_display, 0, &clients, 1, &range, 1);
        XFree(range);
        XSync(_display, 0);
        if (context != 0)
            new Thread(() => XRecordEnableContext(recorder, context, &Hear, 0)) { IsBackground = true, Name = "Mouse button" }.Start();
    }

    /// <summary>Returns how many steps the wheel has turned since the last call. Steps towards the player are positive.</summary>
    public static int TakeWheel() => Interlocked.Exchange(ref _wheel, 0);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Hear(nint nothing, Record* record)
    {
        if (record->Category == FromServer && record->Event != null)
        {
            bool isDown = (record->Event->Kind & 0x7f) == Press;
            int x = record->Event->X, y = record->Event->Y;
            int button = MeaningOf(record->Event->Button);
            if (isDown && button is (WheelUp or WheelDown) && OwnWindowAt(x, y) != 0)
                Interlocked.Add(ref _wheel, button == WheelDown ? 1 : -1);
            if (button == Left)
                _isHeld = isDown;
            if (isDown && button == Left)
                _pressed = OwnWindowAt(x, y);
            if (button == Left && _pressed != 0 && XTranslateCoordinates(_display, XDefaultRootWindow(_display), _pressed, x, y, out int left, out int top, out _) != 0)
                _heard.Enqueue(new(isDown, new(left, top)));
        }
        XRecordFreeData(record);
    }

    /// <summary>Returns which button was pressed. Left-handed people may have swapped the left and the right button.</summary>
    static int MeaningOf(byte button)
    {
        byte* meanings = stackalloc byte[MostButtons];
        int count = Math.Min(XGetPointerMapping(_display, meanings, MostButtons), MostButtons);
        return button >= 1 && button <= count ? meanings[button - 1] : button;
    }

    /// <summary>Shows or hides the mouse arrow. With raylib's own function, the game would miss movements outside the window during a drag.</summary>
    public static void ShowArrow(bool shows)
    {
        if (!shows)
            _hiddenOn = _pressed;
        if (_hiddenOn == 0)
            return;
        if (_noArrow == 0)
        {
            byte nothing = 0;
            var color = default(Color);
            nint picture = XCreateBitmapFromData(_display, _hiddenOn, &nothing, 1, 1);
            _noArrow = XCreatePixmapCursor(_display, picture, picture, &color, &color, 0, 0);
        }
        XDefineCursor(_display, _hiddenOn, shows ? 0 : _noArrow);
        XFlush(_display);
    }

    /// <summary>Returns the innermost window at a point of the screen, or 0 if it belongs to another program.</summary>
    static nint OwnWindowAt(int x, int y)
    {
        nint root = XDefaultRootWindow(_display), window = root;
        while (XTranslateCoordinates(_display, root, window, x, y, out _, out _, out nint child) != 0 && child != 0)
            window = child;
        if (XGetWindowProperty(_display, window, _pid, 0, 1, 0, Cardinal, out _, out _, out nint count, out _, out nint* data) != 0 || data == null)
            return 0;
        bool isOwn = count == 1 && (int)*data == Environment.ProcessId;
        XFree(data);
        return isOwn ? window : 0;
    }

    /// <summary>Ignores errors on <see cref="_display"/>. By default, they would end the program.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Forgive(nint display, nint error) => display == _display || _otherErrors == null ? 0 : _otherErrors(display, error);

    /// <summary>Has the layout of XRecordRange. Of its fields, only the range of mouse and keyboard events is needed.</summary>
    struct Range
    {
        fixed byte _others[18];
        public byte FirstOfDevice, LastOfDevice;
    }

    struct Color
    {
        public nint Number;
        public short Red, Green, Blue;
        public byte Flags, Nothing;
    }

    struct Record
    {
        public nint Client, Time, Number;
        public int Category, IsSwapped;
        public DeviceEvent* Event;
    }

    struct DeviceEvent
    {
        public byte Kind, Button;
        fixed byte _others[18];
        public short X, Y;
    }

    [LibraryImport(X11)] private static partial nint XOpenDisplay(nint name);
    [LibraryImport(X11)] private static partial nint XDefaultRootWindow(nint display);
    [LibraryImport(X11)] private static partial int XSync(nint display, int discard);
    [LibraryImport(X11)] private static partial int XFlush(nint display);
    [LibraryImport(X11)] private static partial int XGetPointerMapping(nint display, byte* meanings, int most);
    [LibraryImport(X11)] private static partial int XDefineCursor(nint display, nint window, nint cursor);
    [LibraryImport(X11)] private static partial nint XCreateBitmapFromData(nint display, nint window, byte* data, uint width, uint height);
    [LibraryImport(X11)]
    private static partial nint XCreatePixmapCursor(nint display, nint picture, nint mask, Color* ink, Color* paper, uint x, uint y);
    [LibraryImport(X11)] private static partial int XFree(void* data);
    [LibraryImport(X11, StringMarshalling = StringMarshalling.Utf8)] private static partial nint XInternAtom(nint display, string name, int onlyIfExists);
    [LibraryImport(X11)] private static partial delegate* unmanaged[Cdecl]<nint, nint, int> XSetErrorHandler(delegate* unmanaged[Cdecl]<nint, nint, int> handler);
    [LibraryImport(X11)]
    private static partial int XTranslateCoordinates(nint display, nint from, nint to, int x, int y, out int toX, out int toY, out nint child);
    [LibraryImport(X11)]
    private static partial int XGetWindowProperty(nint display, nint window, nint property, nint offset, nint length, int delete, nint wantedType,
        out nint type, out int format, out nint count, out nint left, out nint* data);
    [LibraryImport(Recording)] private static partial int XRecordQueryVersion(nint display, out int major, out int minor);
    [LibraryImport(Recording)] private static partial Range* XRecordAllocRange();
    [LibraryImport(Recording)] private static partial nint XRecordCreateContext(nint display, int flags, nint* clients, int clientCount, Range** ranges, int rangeCount);
    [LibraryImport(Recording)]
    private static partial int XRecordEnableContext(nint display, nint context, delegate* unmanaged[Cdecl]<nint, Record*, void> hear, nint closure);
    [LibraryImport(Recording)] private static partial void XRecordFreeData(Record* record);
}
