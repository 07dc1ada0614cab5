using Korvel.Pictures;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Raylib_cs;
using Color = Raylib_cs.Color;

[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)]

namespace Korvel.Desktop.Tests;

/// <summary>Opens the real window with the scene of a fight. Needs a display.</summary>
public sealed class WindowTests : IDisposable
{
    readonly Host _host;
    readonly GameWindow _window;

    public WindowTests()
    {
        ComponentTypes.Add(typeof(Actor).Assembly);
        string root = Path.GetDirectoryName(Path.GetDirectoryName(FolderContent.OfGame().PathOf("colors.txt")))!;
        _host = new Host(new HostOptions
        {
            Content = new FolderContent(Path.Combine(root, "tests", "pictures", "content"), Path.Combine(root, "content")),
        });
        _window = new GameWindow(_host);
        Scenes.Load("fight");
    }

    public void Dispose()
    {
        _window.Dispose();
        _host.Dispose();
    }

    [Fact]
    public void A_fight_shows_the_player_the_sky_and_readable_text()
    {
        static bool IsSky(Color pixel) => pixel is { B: > 120, G: > 120 };
        for (int i = 0; i < 5; i++)
            _window.Step();
        if (_host.Store<PlaceList>().IsIncomplete)
            Assert.True(Screen.Read().Part(0.3f, 0.02f, 0.9f, 0.2f, IsSky) < 0.05f, "The sky appears before the scene is complete");
        for (int i = 0; i < 90 || _host.Store<PlaceList>().IsIncomplete; i++)
            _window.Step();
        for (int i = 0; i < 30; i++)
            _window.Step();          // the scene fades in

        Assert.Empty(_host.Errors);
        var screen = Screen.Read();
        Assert.InRange(screen.Width / (float)screen.Height, 0.55f, 0.58f);
        // The player has a teal mat on his backpack. His health is written in white on a dark plate at the lower left.
        Assert.True(screen.Part(0.05f, 0.55f, 0.35f, 0.70f, pixel => pixel.G > 150 && pixel.B > 140 && pixel.R < 90) > 0.02f, "The player is not visible");
        Assert.True(screen.Part(0.3f, 0.02f, 0.9f, 0.2f, IsSky) > 0.5f, "The sky is not visible");
        float letters = screen.Part(0.11f, 0.895f, 0.22f, 0.93f, pixel => pixel is { R: > 225, G: > 225, B: > 215 });
        Assert.True(letters is > 0.15f and < 0.7f, $"The player's health cannot be read: {letters:P0} of its area is white");
    }

    [Fact]
    public void While_the_player_aims_a_change_of_the_window_does_not_move_the_crosshair()
    {
        _window.Step();
        var pointer = Pointer.Current;
        pointer.IsHidden = true;
        Raylib.SetMousePosition(200, 300);
        for (int i = 0; i < 5; i++)
            _window.Step();
        var before = pointer.Position;
        var (width, height) = (Raylib.GetScreenWidth(), Raylib.GetScreenHeight());
        Raylib.SetWindowPosition(40, 10);
        Raylib.SetWindowSize(width + 300, height + 200);
        for (int i = 0; i < 10; i++)
        {
            _window.Step();
            Assert.InRange(Vector3.Distance(before, pointer.Position), 0, 1.5f);
        }
        Assert.Equal(height + 200, Raylib.GetScreenHeight());
        var arrow = Raylib.GetMousePosition();
        Raylib.SetMousePosition((int)arrow.X + 30, (int)arrow.Y - 20);
        for (int i = 0; i < 5; i++)
            _window.Step();
        Assert.InRange(Vector3.Distance(before + new Vector3(30, 20, 0), pointer.Position), 0, 2);
    }

    [Fact]
    public void Drawing_allocates_no_memory()
    {
        using var renderer = RendererAfterASecond();
        renderer.Draw(0, _host.ScreenSize);
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 30; i++)
            renderer.Draw(0, _host.ScreenSize);
        Assert.Equal(before, GC.GetAllocatedBytesForCurrentThread());
    }

    [Fact]
    public void During_a_pause_the_world_is_only_drawn_again_if_the_window_changes()
    {
        using var renderer = RendererAfterASecond();
        new SceneObject("Time").AddComponent<TimeService>();
        G.SetPause(true);
        renderer.Draw(0, _host.ScreenSize);
        var drawn = Screen.Read();
        Raylib.ClearBackground(Color.Red);
        renderer.Draw(0, _host.ScreenSize);
        Assert.False(renderer.HasDrawnWorld);
        Assert.Equal(drawn.Pixels, Screen.Read().Pixels);
        renderer.Draw(0, _host.ScreenSize / 2);
        Assert.True(renderer.HasDrawnWorld);
    }

    /// <summary>Plays the fight for a second, and returns a renderer that has loaded everything it needs.</summary>
    GameRenderer RendererAfterASecond()
    {
        for (int i = 0; i < 60; i++)
            _host.Step(1 / 60f);
        var renderer = new GameRenderer(Quality.Levels.Length - 1);
        renderer.Complete();
        return renderer;
    }

    sealed record Screen(int Width, int Height, Color[] Pixels)
    {
        public static unsafe Screen Read()
        {
            var image = Raylib.LoadImageFromScreen();
            var pixels = new Span<Color>(image.Data, image.Width * image.Height).ToArray();
            Raylib.UnloadImage(image);
            return new(image.Width, image.Height, pixels);
        }

        /// <summary>Returns the share of matching pixels in an area. 0 is the left or top edge of the screen, 1 the right or bottom edge.</summary>
        public float Part(float left, float top, float right, float bottom, Func<Color, bool> matches)
        {
            int count = 0, found = 0;
            for (int y = (int)(top * Height); y < bottom * Height; y++)
                for (int x = (int)(left * Width); x < right * Width; x++, count++)
                    found += matches(Pixels[y * Width + x]) ? 1 : 0;
            return (float)found / count;
        }
    }
}
