// The host's present state as a picture: the world first, the interface over it.
using System.Runtime;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Raylib_cs;

namespace Korvel.Desktop;

public sealed unsafe class GameRenderer : IDisposable
{
    readonly DrawListBuilder _world = new();
    readonly CanvasPainter _interface;
    readonly RenderTextures _aside;

    /// <summary>
    /// Without a graphics card a shader is compiled again for each new way to draw with it, and the picture stops for up to 100 ms. What
    /// would first be seen in a fight is therefore drawn before, one of these a frame, while a level loads.
    /// </summary>
    readonly Queue<Action> _rehearsals = [];
    WorldPainter _painter;
    int _quality;
    bool _hasDrawn, _hasDrawnWhole, _wasPaused;

    /// <param name="quality">From 0, the best, to 3; see <see cref="Quality.Levels"/>.</param>
    public GameRenderer(int quality)
    {
        GCSettings.LatencyMode = GCLatencyMode.SustainedLowLatency;         // all memory is tidied beside the pictures, never between two of them
        var letters = LetterAtlas.Begin();
        _painter = new(Desktop.Quality.Levels[_quality = quality]);
        _world.IsPlain = Desktop.Quality.Levels[quality].Simple;
        _aside = new RenderTextures(_world);
        _interface = new CanvasPainter(_aside, letters.GetAwaiter().GetResult()) { KeepsStill = _world.IsPlain };
        PlanRehearsals();
    }

    public Action<string>? AfterStep { get; set; }

    /// <summary>How large the world is drawn before it is stretched over the picture; the interface is always sharp.</summary>
    public float Scale
    {
        get => _painter.Scale;
        set => _painter.Scale = value;
    }

    /// <summary>Whether the world was drawn for the last picture: it is not while a window hides it, and a pause shows what is there already.</summary>
    public bool HasDrawnWorld { get; private set; }

    /// <summary>Chooses how finely the world is drawn; the change takes a moment.</summary>
    public void SetQuality(int quality)
    {
        if (quality == _quality)
            return;
        var former = _painter;
        _painter = new(Desktop.Quality.Levels[_quality = quality]);
        former.Dispose();           // only now, since both have some shaders alike
        _interface.KeepsStill = _world.IsPlain = Desktop.Quality.Levels[quality].Simple;
        _aside.Renew();
        PlanRehearsals();
    }

    void PlanRehearsals()
    {
        _rehearsals.Clear();
        foreach (var rehearsal in (Action[])[() => _painter.Rehearse(), _aside.Rehearse, () => _interface.Picture(RenderTextures.Nothing, 0, 0)])
            _rehearsals.Enqueue(rehearsal);
    }

    /// <summary>Waits until nothing is missing in a picture, as it would be during a first start.</summary>
    public void Complete()
    {
        _world.IsPatient = true;
        while (_interface.MakeIcon())
        {
        }
    }

    /// <param name="destination">A framebuffer; 0 is the window.</param>
    public void Draw(uint destination, Vector2 size)
    {
        AfterStep?.Invoke("game");
        bool isLevel = G.ECS?.Has(Korvel.Autogen.EnumWorld.LEVEL) == true;
        if (_hasDrawn)          // the first picture comes sooner without
            _interface.MakeIcon(isFight: isLevel);
        var places = Host.Current.Store<PlaceList>();
        places.LacksIcons = !_interface.HasIcons;
        _hasDrawn = true;
        AfterStep?.Invoke("icons");
        _painter.AfterStep = AfterStep;
        _world.IsFight = isLevel && UI.IsShowed<PlayerWindow>() && !UI.IsShowed<LoadLevelWindow>();
        // Behind the first loading screen nobody sees the world, and what is still to be made needs the processors.
        bool isHidden = places.LacksIcons && G.MainLoaderIsVisible;
        bool hasWorld = _world.Read() && !isHidden, isRepeated = hasWorld && G.IsPause && _wasPaused && _painter.Repeat(destination, size);
        _wasPaused = hasWorld && G.IsPause;
        if (hasWorld && !isRepeated)
        {
            AfterStep?.Invoke("reading");
            if (isLevel && _rehearsals.TryDequeue(out var rehearse))
            {
                rehearse();
                places.IsIncomplete = true;         // so the loading screen waits for the next one
                AfterStep?.Invoke("rehearsal");
            }
            _aside.Draw(Scale, _painter);
            AfterStep?.Invoke("sight");
        }
        _interface.Read(Host.Current.Store<ActiveList<Canvas>>().All, size);
        // Behind a loading screen the world is drawn all the same: a first picture takes long. Behind the first one that is enough, since a
        // question may stand there for minutes.
        bool isMenu = !isLevel && (G.MainLoaderIsVisible ? _hasDrawnWhole : G.ECS?.Has(Korvel.Autogen.EnumWorld.MENU) == true) && !UI.IsShowed<LoadLevelWindow>();
        bool isCovered = isMenu && _interface.HidesWorld && !places.IsIncomplete;
        HasDrawnWorld = hasWorld && !isRepeated && !isCovered;
        if (HasDrawnWorld)
        {
            _painter.Draw(_world.DrawList, destination, size);
            _hasDrawnWhole |= !places.IsIncomplete;
        }
        else if (!isRepeated)
        {
            Gl.BindFramebuffer(Gl.Framebuffer, destination);
            Rlgl.Viewport(0, 0, (int)size.X, (int)size.Y);
            Rlgl.ClearColor(11, 24, 34, 255);
            Rlgl.ClearScreenBuffers();
        }
        _interface.Draw(destination);
        AfterStep?.Invoke("interface");
    }

    /// <summary>Writes the present picture into a file.</summary>
    public void Save(string file, Vector2 size)
    {
        using var target = new Target(size, 0);
        Draw(target.Framebuffer, size);
        fixed (byte* data = target.Read())
            Raylib.ExportImage(new Raylib_cs.Image { Data = data, Width = (int)size.X, Height = (int)size.Y, Mipmaps = 1, Format = PixelFormat.UncompressedR8G8B8A8 }, file);
    }

    public void Dispose()
    {
        _painter.Dispose();
        _aside.Dispose();
        _interface.Dispose();
        _world.Dispose();
    }
}
