// Images in the interface that are drawn by cameras of their own, such as the view
// through a rifle scope or the model of an item. Some are loaded from a file instead.
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class RenderTextures(DrawListBuilder world) : IDisposable
{
    readonly record struct Drawn(uint Texture, uint Framebuffer);

    /// <summary>An empty image. Drawing it while a level loads compiles the shaders, so that the fight does not freeze.</summary>
    public static readonly RenderTexture Nothing = new(8, 8);

    readonly Dictionary<RenderTexture, Drawn> _drawn = [];
    WorldPainter? _painter;

    /// <summary>Returns the texture of an image, or 0 if no camera has drawn it yet.</summary>
    public uint TextureOf(RenderTexture picture)
    {
        if (picture.File.Length > 0 && !_drawn.ContainsKey(picture))
            Keep(picture, Upload(Begin(picture).GetAwaiter().GetResult()));
        return _drawn.GetValueOrDefault(picture).Texture;
    }

    /// <summary>Sets the texture of an image whose file has already been loaded.</summary>
    public void Keep(RenderTexture picture, Texture2D texture) => _drawn[picture] = new(texture.Id, 0);

    /// <summary>Loads an image file on another thread. The image is turned upside down, like the images that cameras draw.</summary>
    public static Task<Raylib_cs.Image> Begin(RenderTexture picture)
    {
        byte[] file = Resources.Content.Read(picture.File);
        return Task.Run(() =>
        {
            var image = Raylib.LoadImageFromMemory(Path.GetExtension(picture.File), file);
            Raylib.ImageFlipVertical(&image);
            return image;
        });
    }

    public static Texture2D Upload(Raylib_cs.Image image)
    {
        var texture = Raylib.LoadTextureFromImage(image);
        Raylib.SetTextureFilter(texture, TextureFilter.Bilinear);
        Raylib.UnloadImage(image);
        return texture;
    }

    /// <summary>Draws the images of all cameras except the main one.</summary>
    /// <param name="scale">Resolution of the view through a rifle scope, as a fraction of the full resolution.</param>
    /// <param name="screen">The painter for the main camera. It draws the shadows that all cameras share.</param>
    public void Draw(float scale, WorldPainter screen)
    {
        foreach (var camera in Host.Current.Store<CameraDirector>().Cameras)
        {
            if (camera.Target is not { } picture)
                continue;
            if (!_drawn.TryGetValue(picture, out var drawn))
                _drawn[picture] = drawn = Make(picture);
            _painter ??= NewPainter();
            bool showsWorld = camera.Backdrop == null && (camera.Layers & DrawListBuilder.World) != 0;
            if (showsWorld && world.DrawList is { Shadows: 0, World.Count: > 0 })
                screen.DrawShadows(world.DrawList);
            var drawList = world.ReadAside(camera);
            _painter.Scale = world.IsPlain && camera.Backdrop == null && drawList.World.Count > 0 ? scale : 1;
            _painter.Draw(drawList, drawn.Framebuffer, new(picture.Width, picture.Height));
        }
    }

    /// <summary>Applies a new graphics quality to the images of all cameras except the main one.</summary>
    public void Renew()
    {
        if (_painter == null)
            return;
        var former = _painter;
        _painter = NewPainter();
        former.Dispose();           // disposed last, so that the new painter can reuse the compiled shaders
    }

    /// <summary>Compiles the shaders that cameras may need in a fight, and creates the empty image <see cref="Nothing"/>.</summary>
    public void Rehearse()
    {
        if (!_drawn.ContainsKey(Nothing))
            _drawn[Nothing] = Make(Nothing);
        _painter?.Rehearse();
    }

    public void Dispose()
    {
        _painter?.Dispose();
        foreach (var drawn in _drawn.Values.Where(static drawn => drawn.Framebuffer != 0))
            Rlgl.UnloadFramebuffer(drawn.Framebuffer);
    }

    WorldPainter NewPainter() => new(Quality.Levels[world.IsPlain ? 2 : 1]);

    static Drawn Make(RenderTexture picture)
    {
        uint texture = Rlgl.LoadTexture(null, picture.Width, picture.Height, PixelFormat.UncompressedR8G8B8A8, 1);
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_MIN_FILTER, Rlgl.TEXTURE_FILTER_LINEAR);
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_MAG_FILTER, Rlgl.TEXTURE_FILTER_LINEAR);
        uint framebuffer = Rlgl.LoadFramebuffer();
        Rlgl.FramebufferAttach(framebuffer, texture, FramebufferAttachType.ColorChannel0, FramebufferAttachTextureType.Texture2D, 0);
        return new(texture, framebuffer);
    }
}
