// The host's present state as a picture: the world first, the interface over it.
using System.Runtime;
using Korvel.Autogen;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Raylib_cs;

namespace Korvel.Desktop;

public sealed unsafe class GameRenderer : IDisposable
{
    readonly DrawListBuilder _world = new();
    readonly CanvasPainter _interface;
    readonly RenderTextures _aside;

    /// <summary>Until all of a menu stands that has just come.</summary>
    const float MenuSeconds = 1.5f;

    /// <summary>
    /// Without a graphics card a shader is compiled again for each new way to draw with it, and the picture stops for up to 100 ms. What
    /// would first be seen in a fight is therefore drawn before, one of these a frame, while a level loads.
    /// </summary>
    readonly Queue<Action> _rehearsals = [];
    WorldPainter? _painter;
    int _quality;
    bool _hasDrawn, _hasDrawnWhole, _wasPaused, _isTidy;
    double _menuStands;

    /// <param name="quality">From 0, the best, to 3; see <see cref="Quality.Levels"/>.</param>
    /// <param name="letters">Whoever opens a window meanwhile has begun to read them.</param>
    internal GameRenderer(int quality, Task<LetterAtlas.Made>? letters = null)
    {
        GCSettings.LatencyMode = GCLatencyMode.SustainedLowLatency;         // all memory is tidied beside the pictures, never between two of them
        letters ??= LetterAtlas.Begin();
        (_quality, Scale, _world.IsPlain) = (quality, Desktop.Quality.Levels[quality].Scale, Desktop.Quality.Levels[quality].Simple);
        _aside = new RenderTextures(_world);
        _interface = new CanvasPainter(_aside, letters.GetAwaiter().GetResult()) { KeepsStill = _world.IsPlain };
        PlanRehearsals();
    }

    public Action<string>? AfterStep { get; set; }

    /// <summary>How large the world is drawn before it is stretched over the picture; the interface is always sharp.</summary>
    public float Scale { get; set; }

    /// <summary>Whether the world was drawn for the last picture: it is not while a window hides it, and a pause shows what is there already.</summary>
    public bool HasDrawnWorld { get; private set; }

    /// <summary>Nobody can do anything until the menu is seen, so all that is not needed for it comes later.</summary>
    public static bool IsMenuAwaited => G.ECS == null || (G.MainLoaderIsVisible ? !UI.IsShowed<GDPRWindow>() : UI.IsShowed<FadeWindow>());

    /// <summary>Takes a picture of a file that is a texture already.</summary>
    public void Keep(RenderTexture picture, Texture2D texture) => _aside.Keep(picture, texture);

    /// <summary>Chooses how finely the world is drawn; the change takes a moment.</summary>
    public void SetQuality(int quality)
    {
        if (quality == _quality)
            return;
        (_quality, Scale) = (quality, Desktop.Quality.Levels[quality].Scale);
        if (_painter is { } former)
        {
            _painter = new(Desktop.Quality.Levels[quality]);
            former.Dispose();       // only now, since both have some shaders alike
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

    /// <summary>Waits until nothing is missing in a picture, as it would be during a first start.</summary>
    public void Complete()
    {
        _world.IsPatient = true;
        while (_interface.MakeIcon())
        {
        }
    }

    /// <param name="destination">A framebuffer; 0 is the window.</param>
    /// <param name="isMeasured">The world is drawn although a window hides it.</param>
    public void Draw(uint destination, Vector2 size, bool isMeasured = false)
    {
        AfterStep?.Invoke("game");
        bool isLevel = G.ECS?.Has(EnumWorld.LEVEL) == true;
        MakeIcon(isLevel);
        var places = Host.Current.Store<PlaceList>();
        places.LacksIcons = !_interface.HasIcons;
        AfterStep?.Invoke("icons");
        _world.IsFight = isLevel && UI.IsShowed<PlayerWindow>() && !UI.IsShowed<LoadLevelWindow>();
        // Behind the first loading screen nobody sees the world, and what is still to be made needs the processors.
        bool isHidden = places.LacksIcons && G.MainLoaderIsVisible;
        bool hasWorld = _world.Read() && !isHidden, isRepeated = hasWorld && G.IsPause && _wasPaused && _painter?.Repeat(destination, size) == true;
        _wasPaused = hasWorld && G.IsPause;
        if (hasWorld && !isRepeated)
            DrawAside(places, isLevel);
        _interface.Read(Host.Current.Store<ActiveList<Canvas>>().All, size);
        _hasDrawnWhole &= !places.IsIncomplete;
        _isTidy &= isLevel;
        if (isLevel && !_isTidy && hasWorld && !places.IsIncomplete && UI.IsShowed<LoadLevelWindow>())
            TidyMemory();
        bool isCovered = _interface.HidesWorld && !isMeasured && (places.IsIncomplete || !IsFirstPictureDue(isLevel));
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

    /// <summary>Makes an icon that is still missing, unless somebody waits for something else.</summary>
    void MakeIcon(bool isLevel)
    {
        if (IsMenuAwaited)
            _menuStands = Clock.UnscaledTime + MenuSeconds;
        if (_hasDrawn)          // the first picture comes sooner without
            _interface.MakeIcon(isBusy: isLevel || Clock.UnscaledTime < _menuStands);
        _hasDrawn = true;
    }

    /// <summary>Draws what is seen in the pictures of other cameras, before the world itself.</summary>
    void DrawAside(PlaceList places, bool isLevel)
    {
        _painter ??= new(Desktop.Quality.Levels[_quality]);         // not before there is something to draw: the start waits for it
        (_painter.Scale, _painter.AfterStep) = (Scale, AfterStep);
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

    /// <summary>
    /// Behind a loading screen the world is drawn although nobody sees it: a first picture takes long. For the menu one is enough, when
    /// nothing is missing any more: a question may stand there for minutes.
    /// </summary>
    bool IsFirstPictureDue(bool isLevel) =>
        isLevel || G.ECS != null && UI.IsShowed<LoadLevelWindow>() || !_hasDrawnWhole && G.ECS?.Has(EnumWorld.MENU) == true;

    /// <summary>
    /// Loading leaves many gaps in memory. Where there are too many of them they are closed at the next chance, and everything stands still
    /// for 100 ms: in the midst of a fight. So it is done while the loading screen still covers the level.
    /// </summary>
    void TidyMemory()
    {
        _isTidy = true;
        GCSettings.LargeObjectHeapCompactionMode = GCLargeObjectHeapCompactionMode.CompactOnce;
        GC.Collect(GC.MaxGeneration, GCCollectionMode.Forced, blocking: true, compacting: true);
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
        _painter?.Dispose();
        _aside.Dispose();
        _interface.Dispose();
        _world.Dispose();
    }
}
