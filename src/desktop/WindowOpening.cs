// Opens the window with its icon and the first loading screen, or tells the player why it cannot be opened.
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Korvel.Logs;
using Raylib_cs;

namespace Korvel.Desktop;

static class WindowOpening
{
    const int SmallestWidth = 270, SmallestHeight = 480;

    /// <summary>True if raylib has reported that there is no desktop to open a window on.</summary>
    static bool _hasNoDesktop;

    public static unsafe void Open()
    {
        if (!NativeLibrary.TryLoad("raylib", typeof(Raylib).Assembly, null, out _))
            GiveUp("Failure/NoRaylib");
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        // Only macOS needs this flag. On other systems, it would make mouse positions wrong.
        var sharp = OperatingSystem.IsMacOS() ? ConfigFlags.HighDpiWindow : 0;
        Raylib.SetConfigFlags(ConfigFlags.HiddenWindow | ConfigFlags.ResizableWindow | ConfigFlags.VSyncHint | ConfigFlags.AlwaysRunWindow | sharp);
        Raylib.SetTraceLogCallback(&TellWhyNoWindow);
        Raylib.InitWindow(SmallestWidth, SmallestHeight, "Vosk");
        Raylib.SetTraceLogCallback(null);
        Gl.Load();
        Raylib.SetExitKey(KeyboardKey.Null);
        if (!OperatingSystem.IsMacOS())     // windows have no icons on macOS
            SetIcon();
        Raylib.SetWindowMinSize(SmallestWidth, SmallestHeight);
        var place = WindowPlace.Find();
        if (place.Height < SmallestHeight)
            return;
        Raylib.SetWindowSize((int)place.Width, (int)place.Height);
        Raylib.SetWindowPosition((int)place.X, (int)place.Y);
        Raylib.PollInputEvents();
    }

    /// <summary>Tells the player why no window can be opened. This cannot wait, because raylib crashes right after it has logged the error.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static unsafe void TellWhyNoWindow(int level, sbyte* format, sbyte* values)
    {
        string line = Logging.GetLogMessage((nint)format, (nint)values);
        Log.Info(line);
        _hasNoDesktop |= line.Contains("Error: 65550", StringComparison.Ordinal);
        // "Error: 65542" and "WGL: " mean that OpenGL is missing or too old.
        string[] last = ["Failed to create", "Failed to initialize", "Error: 65542", "WGL: "];
        if (!Array.Exists(last, part => line.Contains(part, StringComparison.Ordinal)))
            return;
        GiveUp(ReasonForNoWindow(), "\n\n" + line);
    }

    static string ReasonForNoWindow()
    {
        if (!_hasNoDesktop)
            return "Failure/NoOpenGL";
        if (Environment.GetEnvironmentVariable("WAYLAND_DISPLAY") is { Length: > 0 })
            return "Failure/NoX11";
        return "Failure/NoDesktop";
    }

    /// <param name="term">The name of the text that tells the player what is missing.</param>
    static void GiveUp(string term, string details = "")
    {
        string reason = Localization.Translate(term);
        Console.Error.WriteLine(reason);
        if (OperatingSystem.IsWindows())
            MessageBox(0, reason + details, "Vosk", 0x10);
        Environment.Exit(1);
    }

    [DllImport("user32", EntryPoint = "MessageBoxW", CharSet = CharSet.Unicode)]
    static extern int MessageBox(nint owner, string text, string title, uint kind);

    /// <summary>Reads the first image of the icon file, which is the largest, and makes all other sizes from it.</summary>
    static unsafe void SetIcon()
    {
        using var resource = typeof(WindowOpening).Assembly.GetManifestResourceStream("Vosk.ico")!;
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

    /// <summary>Shows the window with a simple copy of the loading screen (content/scenes/loader.yaml), until the real one is ready.</summary>
    public static Texture2D ShowWait(Task<Raylib_cs.Image> photograph)
    {
        float width = Raylib.GetScreenWidth(), height = Raylib.GetScreenHeight();
        var bar = new Rectangle(width * 0.066f, height * 0.843f, width * 0.868f, height * 0.018f);
        var picture = RenderTextures.Upload(photograph.GetAwaiter().GetResult());
        float scale = MathF.Max(width / picture.Width, height / picture.Height);
        var seen = new Vector2(width, height) / scale;
        Raylib.ClearWindowState(ConfigFlags.HiddenWindow);
        Raylib.SwapScreenBuffer();      // otherwise, the first frame would have the wrong size
        Raylib.BeginDrawing();
        Raylib.DrawTexturePro(picture, new((picture.Width - seen.X) / 2, (picture.Height - seen.Y) / 2, seen.X, -seen.Y), new(0, 0, width, height), Vector2.Zero, 0, Raylib_cs.Color.White);
        Raylib.DrawRectangleGradientV(0, 0, (int)width, (int)(height * 0.213f), Night(0.55f), Night(0));
        Raylib.DrawRectangleGradientV(0, (int)(height * 0.583f), (int)width, (int)(height * 0.417f) + 1, Night(0), Night(1));
        Raylib.DrawRectangleRec(bar, new Raylib_cs.Color(5, 10, 16, 255));
        Raylib.DrawRectangleRec(new(bar.X + 2, bar.Y + 2, bar.Width * 0.04f, bar.Height - 4), new Raylib_cs.Color(255, 157, 46, 255));
        Raylib.EndDrawing();
        return picture;

        static Raylib_cs.Color Night(float strength) => new(11, 24, 34, (int)(255 * strength));
    }
}
