// The window on the player's desktop. It takes the mouse for the finger, and tells the game what happens to it: hidden, behind
// other windows, closed.
using System.Diagnostics;
using System.Runtime.InteropServices;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Raylib_cs;

namespace Korvel.Desktop;

public sealed class GameWindow : IDisposable
{
    /// <summary>After a longer stall the game goes on as if this much time had passed.</summary>
    const float LongestFrame = 0.1f;

    /// <summary>Pictures a second: while the game starts, whose every step waits for one, and while the player works in another window.</summary>
    const int StartRate = 250, CalmRate = 10;

    readonly Host _host;
    readonly Stopwatch _clock = new();
    readonly GameRenderer _renderer;
    readonly Speakers _speakers;
    readonly Mouse _mouse;
    readonly WindowPlace _place;
    bool _focused = true, _hidden;
    int _frameRate;
    volatile bool _closes;

    /// <summary>Opens the window; the host must already run.</summary>
    public GameWindow(Host host)
    {
        _host = host;
        // Both are read while the window opens.
        var (letters, photograph) = (LetterAtlas.Begin(), RenderTextures.Begin(LoadingPicture.Dawn));
        WindowOpening.Open();
        var first = WindowOpening.ShowWait(photograph);
        _renderer = new GameRenderer(QualityChoice.Load(), letters);
        _renderer.Keep(LoadingPicture.Dawn, first);
        _speakers = new Speakers();
        _mouse = new Mouse();
        _place = new WindowPlace();
        host.ScreenSize = Size;
        host.Draw = Draw;
    }

    /// <summary>It is calm only when nothing is made ready: that goes on frame by frame.</summary>
    static int FrameRate
    {
        get
        {
            var places = Host.Current.Store<PlaceList>();
            if (G.ECS == null || G.MainLoaderIsVisible && GameRenderer.IsMenuAwaited && !places.LacksIcons)
                return StartRate;
            bool isCalm = !Host.Current.HasFocus && !GameRenderer.IsMenuAwaited && !places.LacksIcons && places.OnlySeen == null && !UI.IsShowed<LoadLevelWindow>();
            return isCalm ? CalmRate : Clock.TargetFrameRate;
        }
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
        WindowsButton.SessionEnding = End;         // Windows sends no signals to programs with a window
        _clock.Restart();
        while (!_host.HasQuit && !_closes && !Raylib.WindowShouldClose())
            Step();
        End();

        void End()
        {
            WindowPlace.Keep();
            _host.Quit();
        }

        void Close(PosixSignalContext signal)
        {
            signal.Cancel = !_closes;           // the second signal ends the program at once
            _closes = true;
        }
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
        _place.Follow();
        _host.ScreenSize = Size;
        _mouse.Read(Pointer.Current, Size);
        Keys.Read();
        float time = (float)_clock.Elapsed.TotalSeconds;
        if (!G.MainLoaderIsVisible)     // behind it nothing can jump, and the start waits for real time
            time = MathF.Min(time, LongestFrame);
        _clock.Restart();
        Raylib.BeginDrawing();  // the wait at the end counts from here
        _host.Step(time);
        if (_frameRate != FrameRate)
            Raylib.SetTargetFPS(_frameRate = FrameRate);
        Raylib.EndDrawing();    // shows the picture, waits for the next frame and collects events
    }

    public void Dispose()
    {
        _host.Draw = null;
        _speakers.Dispose();
        _renderer.Dispose();
        Raylib.CloseWindow();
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
}
