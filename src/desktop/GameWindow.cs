// The game's window. It passes the player's input on to the game.
using System.Diagnostics;
using System.Runtime.InteropServices;
using Korvel.Vosk;
using Raylib_cs;

namespace Korvel.Desktop;

public sealed class GameWindow : IDisposable
{
    /// <summary>Longest time step in seconds, so that nothing jumps after an interruption.</summary>
    const float LongestFrame = 0.1f;

    /// <summary>Frames per second while the game starts. Each frame does one step of loading.</summary>
    const int StartRate = 250;

    /// <summary>Frames per second while the player uses another program.</summary>
    const int CalmRate = 10;

    readonly Host _host;
    readonly Stopwatch _clock = new();
    readonly GameRenderer _renderer;
    readonly Speakers _speakers;
    readonly Mouse _mouse;
    readonly WindowPlace _place;
    bool _focused = true, _hidden;
    int _frameRate;
    volatile bool _closes;

    public GameWindow(Host host)
    {
        _host = host;
        // The letters and the image of the first loading screen are loaded on other threads while the window opens.
        var letters = LetterAtlas.Begin();
        var photograph = RenderTextures.Begin(LoadingPicture.Dawn);
        WindowOpening.Open();
        var first = WindowOpening.ShowWait(photograph);
        _renderer = new GameRenderer(QualityChoice.Load(), letters);
        _renderer.Keep(LoadingPicture.Dawn, first);
        _speakers = new Speakers();
        _speakers.Open();
        _mouse = new Mouse();
        _place = new WindowPlace();
        host.ScreenSize = Size;
        host.Draw = Draw;
    }

    static int FrameRate
    {
        get
        {
            var places = Host.Current.Store<PlaceList>();
            if (G.ECS == null)
                return StartRate;
            if (G.Phase == Phase.MenuLoads)
                return G.MainLoaderIsVisible && !places.LacksIcons ? StartRate : Clock.TargetFrameRate;
            bool isLoading = places.LacksIcons || places.OnlySeen != null || G.Phase == Phase.FightLoads;
            return Host.Current.HasFocus || isLoading ? Clock.TargetFrameRate : CalmRate;
        }
    }

    static Vector2 Size => new(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());

    public void Run()
    {
        // These signals mean that the game has to end, for example because the computer shuts down.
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
            // The game is paused until the window is visible again.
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
        if (!G.MainLoaderIsVisible)     // during loading, long frames do no harm
            time = MathF.Min(time, LongestFrame);
        _clock.Restart();
        Raylib.BeginDrawing();  // to limit the frame rate, EndDrawing measures the time since this call
        _host.Step(time);
        int wanted = FrameRate;
        if (wanted != _frameRate)
        {
            _frameRate = wanted;
            Raylib.SetTargetFPS(wanted);
        }
        Raylib.EndDrawing();    // shows the frame, waits until the next one is due and collects input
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
        if (focused)
            _speakers.Open();       // the player may have plugged in headphones
        if (hidden != _hidden)
            _host.Pause(hidden);
        (_focused, _hidden) = (focused, hidden);
        _speakers.IsSilent = hidden;
        if (hidden)
            _host.Step(0);      // one last step, so that the game can be saved before it stops
    }
}
