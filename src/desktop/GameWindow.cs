// The window on the player's desktop. It has the shape of a phone held upright, takes the mouse for the finger, and tells
// the game what happens to it: hidden, behind other windows, closed.
using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Korvel.Logs;
using Korvel.Vosk;
using Raylib_cs;

namespace Korvel.Desktop;

public sealed class GameWindow : IDisposable
{
    const float Shape = 9f / 16, PartOfScreen = 0.9f;
    const int SmallestWidth = 270, SmallestHeight = 480;

    /// <summary>After a longer stall the game goes on as if this much time had passed.</summary>
    const float LongestFrame = 0.1f;

    /// <summary>The window library has said so before it failed.</summary>
    static bool _hasNoDesktop;

    readonly Host _host;
    readonly Stopwatch _clock = new();
    readonly GameRenderer _renderer;
    readonly Speakers _speakers;
    readonly Mouse _mouse;
    readonly FrameRateChoice _idle = new();
    bool _focused = true, _hidden;
    int _frameRate;
    volatile bool _closes;

    /// <summary>Opens the window; the host must already run.</summary>
    public GameWindow(Host host)
    {
        _host = host;
        Open();
        ShowWait();
        _renderer = new GameRenderer(QualityChoice.Load());
        _speakers = new Speakers();
        _mouse = new Mouse();
        host.ScreenSize = Size;
        host.Draw = Draw;
    }

    static Vector2 Size => new(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());

    /// <summary>Frame by frame, until the player closes the window or the game ends by itself.</summary>
    public void Run()
    {
        // A system that shuts down, a terminal that closes, or Ctrl+C in it, closes the window: the game is still saved. Who asks twice
        // does not want to wait for that.
        using var shutdown = PosixSignalRegistration.Create(PosixSignal.SIGTERM, Close);
        using var hangup = PosixSignalRegistration.Create(PosixSignal.SIGHUP, Close);
        using var interrupt = PosixSignalRegistration.Create(PosixSignal.SIGINT, Close);
        _clock.Restart();
        while (!_host.HasQuit && !_closes && !Raylib.WindowShouldClose())
            Step();
        _host.Quit();

        void Close(PosixSignalContext signal) => (signal.Cancel, _closes) = (!_closes, true);
    }

    public void Step()
    {
        TellApplicationEvents();
        if (_hidden)
        {
            // Nobody sees it: the game stands still, as on a phone, until the window is back.
            Raylib.WaitTime(0.1);
            Raylib.PollInputEvents();
            _clock.Restart();
            return;
        }
        _host.ScreenSize = Size;
        _mouse.Read(Pointer.Current, Size);
        ReadKeys();
        float time = MathF.Min((float)_clock.Elapsed.TotalSeconds, LongestFrame);
        _clock.Restart();
        Raylib.BeginDrawing();  // the wait at the end counts from here
        _host.Step(time);
        int frameRate = _idle.FrameRate(time);
        if (_frameRate != frameRate)
            Raylib.SetTargetFPS(_frameRate = frameRate);
        Raylib.EndDrawing();    // shows the picture, waits for the next frame and collects events
    }

    public void Dispose()
    {
        _host.Draw = null;
        _speakers.Dispose();
        _renderer.Dispose();
        Raylib.CloseWindow();
    }

    static unsafe void Open()
    {
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        // Elsewhere a window counts in real pixels anyway, and the flag would only scale the mouse.
        var sharp = OperatingSystem.IsMacOS() ? ConfigFlags.HighDpiWindow : 0;
        Raylib.SetConfigFlags(ConfigFlags.HiddenWindow | ConfigFlags.ResizableWindow | ConfigFlags.VSyncHint | ConfigFlags.AlwaysRunWindow | sharp);
        Raylib.SetTraceLogCallback(&TellWhyNoWindow);
        Raylib.InitWindow(SmallestWidth, SmallestHeight, "Vosk");
        Raylib.SetTraceLogCallback(null);
        Gl.Load();
        Raylib.SetExitKey(KeyboardKey.Null);
        SetIcon();
        Raylib.SetWindowMinSize(SmallestWidth, SmallestHeight);
        int monitor = Raylib.GetCurrentMonitor();
        int height = (int)(Raylib.GetMonitorHeight(monitor) * PartOfScreen), width = (int)(height * Shape);
        if (height < SmallestHeight)
            return;
        Raylib.SetWindowSize(width, height);
        var corner = Raylib.GetMonitorPosition(monitor);
        Raylib.SetWindowPosition((int)corner.X + (Raylib.GetMonitorWidth(monitor) - width) / 2,
            (int)corner.Y + (Raylib.GetMonitorHeight(monitor) - height) / 2);
        Raylib.PollInputEvents();
    }

    /// <summary>
    /// Raylib crashes when the system gives it no window: on a remote desktop, with an old driver. The last chance to say so is
    /// the line that it writes before.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static unsafe void TellWhyNoWindow(int level, sbyte* format, sbyte* values)
    {
        string line = Logging.GetLogMessage((nint)format, (nint)values);
        Log.Info(line);
        _hasNoDesktop |= line.Contains("Error: 65550", StringComparison.Ordinal);
        string[] last = ["Failed to create", "Failed to initialize", "Error: 65542"];       // the number says that there is no OpenGL at all
        if (!Array.Exists(last, part => line.Contains(part, StringComparison.Ordinal)))
            return;
        string reason = _hasNoDesktop
            ? "Vosk needs a desktop to open its window on, and here is none."
            : "Vosk needs a screen with OpenGL 3.3; a newer driver for the graphics card may help.";
        Console.Error.WriteLine(reason);
        if (OperatingSystem.IsWindows())
            MessageBox(0, reason + "\n\n" + line, "Vosk", 0x10);
        Environment.Exit(1);
    }

    [DllImport("user32", EntryPoint = "MessageBoxW", CharSet = CharSet.Unicode)]
    static extern int MessageBox(nint owner, string text, string title, uint kind);

    /// <summary>The largest picture of the icon's file comes first, and whole; the system takes the size that it needs.</summary>
    static unsafe void SetIcon()
    {
        using var resource = typeof(GameWindow).Assembly.GetManifestResourceStream("Vosk.ico")!;
        var file = new byte[resource.Length];
        resource.ReadExactly(file);
        int length = BitConverter.ToInt32(file, 14), from = BitConverter.ToInt32(file, 18);
        int[] sizes = [256, 64, 48, 32, 16];
        var icons = stackalloc Raylib_cs.Image[sizes.Length];
        for (int i = 0; i < sizes.Length; i++)
        {
            icons[i] = Raylib.LoadImageFromMemory(".png", file.AsSpan(from, length).ToArray());
            Raylib.ImageFormat(&icons[i], PixelFormat.UncompressedR8G8B8A8);
            Raylib.ImageResize(&icons[i], sizes[i], sizes[i]);
        }
        Raylib.SetWindowIcons(icons, sizes.Length);
        for (int i = 0; i < sizes.Length; i++)
            Raylib.UnloadImage(icons[i]);
    }

    /// <summary>
    /// The first start makes letters before it can draw anything else: seconds in which the window would show what happened to be in its
    /// memory. It is seen only now, and shows the loading screen without words, as content/scenes/loader.yaml has it.
    /// </summary>
    static void ShowWait()
    {
        float width = Raylib.GetScreenWidth(), height = Raylib.GetScreenHeight();
        var bar = new Rectangle(width * 0.066f, height * 0.843f, width * 0.868f, height * 0.018f);
        var picture = RenderTextures.Read(LoadingPicture.Dawn);
        float scale = MathF.Max(width / picture.Width, height / picture.Height);
        var seen = new Vector2(width, height) / scale;
        Raylib.ClearWindowState(ConfigFlags.HiddenWindow);
        Raylib.SwapScreenBuffer();      // or the first picture would still have the old size
        Raylib.BeginDrawing();
        Raylib.DrawTexturePro(picture, new((picture.Width - seen.X) / 2, (picture.Height - seen.Y) / 2, seen.X, -seen.Y), new(0, 0, width, height), Vector2.Zero, 0, Raylib_cs.Color.White);
        Raylib.DrawRectangleGradientV(0, 0, (int)width, (int)(height * 0.213f), Night(0.55f), Night(0));
        Raylib.DrawRectangleGradientV(0, (int)(height * 0.583f), (int)width, (int)(height * 0.417f) + 1, Night(0), Night(1));
        Raylib.DrawRectangleRec(bar, new Raylib_cs.Color(5, 10, 16, 255));
        Raylib.DrawRectangleRec(new(bar.X + 2, bar.Y + 2, bar.Width * 0.04f, bar.Height - 4), new Raylib_cs.Color(255, 157, 46, 255));
        Raylib.EndDrawing();
        Raylib.UnloadTexture(picture);

        static Raylib_cs.Color Night(float strength) => new(11, 24, 34, (int)(255 * strength));
    }

    void Draw()
    {
        long begun = Stopwatch.GetTimestamp();
        _renderer.Draw(0, Size);
        if (Settings.BuildSettings.CHEATS_ENABLE && Keyboard.Current.WentDown('0'))
            _renderer.Save("scr.png", Size * 2);
        QualityChoice.Watch(_renderer, begun);
    }

    void TellApplicationEvents()
    {
        bool focused = Raylib.IsWindowFocused(), hidden = Raylib.IsWindowMinimized();
        if ((focused, hidden) == (_focused, _hidden))
            return;
        if (!focused || hidden)
            _mouse.Lift(Pointer.Current);
        if (focused != _focused)
            _host.Focus(focused);
        if (hidden != _hidden)
            _host.Pause(hidden);
        (_focused, _hidden) = (focused, hidden);
        _speakers.IsSilent = hidden;
        if (hidden)
            _host.Step(0);      // the game hears of it before it stands still
    }

    /// <summary>Letters and digits have the numbers of their characters. A key that went up again within the frame counts, too.</summary>
    static void ReadKeys()
    {
        string editing = Raylib.IsKeyPressedRepeat(KeyboardKey.Backspace) ? "\b" : "";
        for (int key = Raylib.GetKeyPressed(); key != 0; key = Raylib.GetKeyPressed())
            if (key < 128)
                Keyboard.Current.Press((char)key);
            else if (key == (int)KeyboardKey.Escape)
                Keyboard.Current.Press(Keyboard.Escape);
            else if (key == (int)KeyboardKey.Backspace)
                editing += '\b';
            else if (key is (int)KeyboardKey.Enter or (int)KeyboardKey.KpEnter)
            {
                Keyboard.Current.Press(Keyboard.Enter);
                editing += '\r';
            }
        for (int letter = Raylib.GetCharPressed(); letter != 0; letter = Raylib.GetCharPressed())
            if (letter <= char.MaxValue)
                Keyboard.Current.Type((char)letter);
        foreach (char letter in editing)
            Keyboard.Current.Type(letter);
    }
}
