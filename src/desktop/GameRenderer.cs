// Draws each frame of the game: first the world, then the interface on top.
using System.Runtime;
using Korvel.Autogen;
using Korvel.Vosk;
using Raylib_cs;

namespace Korvel.Desktop;

public sealed unsafe class GameRenderer : IDisposable
{
    readonly DrawListBuilder _world = new();
    readonly CanvasPainter _interface;
    readonly RenderTextures _aside;

    /// <summary>Seconds to wait after the menu has appeared, before drawing icons that are not needed yet.</summary>
    const float MenuSeconds = 1.5f;

    /// <summary>Actions that compile shaders while a level loads, so that the fight does not freeze.</summary>
    readonly Queue<Action> _rehearsals = [];
    WorldPainter? _painter;
    int _quality;
    bool _hasDrawn, _hasDrawnWhole, _wasPaused, _isTidy;
    double _menuStands;

    /// <param name="quality">Index in <see cref="Quality.Levels"/>; 0 is the best quality.</param>
    /// <param name="letters">The letters of the interface, if the caller has already begun to load them.</param>
    internal GameRenderer(int quality, Task<LetterAtlas.Made>? letters = null)
    {
        GCSettings.LatencyMode = GCLatencyMode.SustainedLowLatency;         // garbage is collected in the background, so that it does not interrupt the game
        letters ??= LetterAtlas.Begin();
        _quality = quality;
        Scale = Desktop.Quality.Levels[quality].Scale;
        _world.IsPlain = Desktop.Quality.Levels[quality].Simple;
        _aside = new RenderTextures(_world);
        _interface = new CanvasPainter(_aside, letters.GetAwaiter().GetResult()) { KeepsStill = _world.IsPlain };
        PlanRehearsals();
    }

    public Action<string>? AfterStep { get; set; }

    /// <summary>Resolution of the world: 0.5 is half the width and height of the screen.</summary>
    public float Scale { get; set; }

    /// <summary>Whether the last frame drew the world, not only the interface.</summary>
    public bool HasDrawnWorld { get; private set; }

    /// <summary>Uses an existing texture for an image, so that its file is not loaded again.</summary>
    public void Keep(RenderTexture picture, Texture2D texture) => _aside.Keep(picture, texture);

    /// <summary>Changes the graphics quality. The game may freeze for a moment.</summary>
    public void SetQuality(int quality)
    {
        if (quality == _quality)
            return;
        _quality = quality;
        Scale = Desktop.Quality.Levels[quality].Scale;
        if (_painter is { } former)
        {
            _painter = new(Desktop.Quality.Levels[quality]);
            former.Dispose();       // disposed last, so that the new painter can reuse the compiled shaders
        }
        _interface.KeepsStill = _world.IsPlain = Desktop.Quality.Levels[quality].Simple;
        _aside.Renew();
        PlanRehearsals();
    }

    void PlanRehearsals()
    {
        _rehearsals.Clear();
        foreach (var rehearsal in (Action[])[() => _painter!.Rehearse(), _aside.Rehearse, _interface.Rehearse])
            _rehearsals.Enqueue(rehearsal);
    }

    /// <summary>Draws all icons, and makes later frames wait until everything is loaded. This is for tools that save single frames.</summary>
    public void Complete()
    {
        _world.IsPatient = true;
        while (_interface.MakeIcon())
        {
        }
    }

    /// <param name="destination">The framebuffer to draw to; 0 is the window.</param>
    /// <param name="isMeasured">True to draw the world even if a window covers it.</param>
    public void Draw(uint destination, Vector2 size, bool isMeasured = false)
    {
        AfterStep?.Invoke("game");
        bool isLevel = G.ECS?.Has(EnumWorld.LEVEL) == true;
        MakeIcon(isLevel);
        var places = Host.Current.Store<PlaceList>();
        places.LacksIcons = !_interface.HasIcons;
        AfterStep?.Invoke("icons");
        _world.IsFight = G.Phase == Phase.Fight;
        // The world is not drawn behind the first loading screen, so that the icons are ready sooner.
        bool isHidden = places.LacksIcons && G.MainLoaderIsVisible;
        bool hasWorld = _world.Read() && !isHidden;
        bool isPaused = hasWorld && G.IsPause;
        bool isRepeated = isPaused && _wasPaused && _painter?.Repeat(destination, size) == true;
        _wasPaused = isPaused;
        if (hasWorld && !isRepeated)
            DrawAside(places, isLevel);
        _interface.Read(Host.Current.Store<ActiveList<Canvas>>().All, size);
        _hasDrawnWhole &= !places.IsIncomplete;
        _isTidy &= isLevel;
        bool isLevelComplete = isLevel && hasWorld && !places.IsIncomplete;
        if (isLevelComplete && !_isTidy && G.Phase == Phase.FightLoads)
            TidyMemory();
        bool isFirstFrameDue = !places.IsIncomplete && IsFirstFrameDue(isLevel);
        bool isCovered = _interface.HidesWorld && !isMeasured && !isFirstFrameDue;
        HasDrawnWorld = hasWorld && !isRepeated && !isCovered;
        if (HasDrawnWorld)
        {
            _painter!.Draw(_world.DrawList, destination, size);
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

    void MakeIcon(bool isLevel)
    {
        if (G.Phase == Phase.MenuLoads)
            _menuStands = Clock.UnscaledTime + MenuSeconds;
        if (_hasDrawn)          // an icon would delay the first frame
            _interface.MakeIcon(isBusy: isLevel || Clock.UnscaledTime < _menuStands);
        _hasDrawn = true;
    }

    /// <summary>Draws the images of all other cameras, such as the view through a rifle scope.</summary>
    void DrawAside(PlaceList places, bool isLevel)
    {
        _painter ??= new(Desktop.Quality.Levels[_quality]);         // not created earlier, because that would delay the start
        _painter.Scale = Scale;
        _painter.AfterStep = AfterStep;
        AfterStep?.Invoke("reading");
        if (isLevel && _rehearsals.TryDequeue(out var rehearse))
        {
            rehearse();
            places.IsIncomplete = true;         // keeps the loading screen until all shaders are compiled
            AfterStep?.Invoke("rehearsal");
        }
        _aside.Draw(Scale, _painter);
        AfterStep?.Invoke("sight");
    }

    /// <summary>Whether to draw the world behind a loading screen, so that the player does not notice the world's slow first frame.</summary>
    bool IsFirstFrameDue(bool isLevel)
    {
        if (isLevel || G.Phase == Phase.FightLoads)
            return true;
        return !_hasDrawnWhole && G.ECS?.Has(EnumWorld.MENU) == true;
    }

    /// <summary>Defragments the memory during the loading screen. Later, this would freeze the fight.</summary>
    void TidyMemory()
    {
        _isTidy = true;
        GCSettings.LargeObjectHeapCompactionMode = GCLargeObjectHeapCompactionMode.CompactOnce;
        GC.Collect(GC.MaxGeneration, GCCollectionMode.Forced, blocking: true, compacting: true);
    }

    /// <summary>Draws the current state of the game into an image file.</summary>
    public void Save(string file, Vector2 size)
    {
        using var target = new Target(size, 0);
        Draw(target.Framebuffer, size);
        fixed (byte* data = target.Read())
            Raylib.ExportImage(new Raylib_cs.Image { Data = data, Width = (int)size.X, Height = (int)size.Y, Mipmaps = 1, Format = PixelFormat.UncompressedR8G8B8A8 }, file);
    }

    public void Dispose()
    {
        _painter?.Dispose();
        _aside.Dispose();
        _interface.Dispose();
        _world.Dispose();
    }
}
