// Textures that further cameras draw into: the sight of a rifle, the model of an item. They are drawn before the screen, by
// a painter of their own, since they are small. Some are drawn by nobody, but read from a file.
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class RenderTextures(DrawListBuilder world) : IDisposable
{
    readonly record struct Drawn(uint Texture, uint Framebuffer);

    /// <summary>What no camera draws into.</summary>
    public static readonly RenderTexture Nothing = new(8, 8);

    readonly Dictionary<RenderTexture, Drawn> _drawn = [];
    WorldPainter? _painter;

    /// <summary>Returns the texture of a picture, 0 for one that no camera has drawn yet.</summary>
    public uint TextureOf(RenderTexture picture)
    {
        if (picture.File.Length > 0 && !_drawn.ContainsKey(picture))
            Keep(picture, Upload(Begin(picture).GetAwaiter().GetResult()));
        return _drawn.GetValueOrDefault(picture).Texture;
    }

    /// <summary>From now on its file is not read any more.</summary>
    public void Keep(RenderTexture picture, Texture2D texture) => _drawn[picture] = new(texture.Id, 0);

    /// <summary>Reads the picture of a file on another thread, upside down as cameras leave theirs.</summary>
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

    /// <param name="scale">Of the world around the sight of a rifle; the processor has no time to draw what is seen in it more finely.</param>
    /// <param name="screen">Draws the world afterwards, with the same shadows.</param>
    public void Draw(float scale, WorldPainter screen)
    {
        foreach (var camera in Host.Current.Store<CameraDirector>().Cameras)
        {
            if (camera.Target is not { } picture)
                continue;
            if (!_drawn.TryGetValue(picture, out var drawn))
                _drawn[picture] = drawn = Make(picture);
            _painter ??= NewPainter();
            if (camera.Backdrop == null && (camera.Layers & DrawListBuilder.World) != 0 && world.DrawList is { Shadows: 0, World.Count: > 0 })
                screen.DrawShadows(world.DrawList);
            var drawList = world.ReadAside(camera);
            _painter.Scale = world.IsPlain && camera.Backdrop == null && drawList.World.Count > 0 ? scale : 1;
            _painter.Draw(drawList, drawn.Framebuffer, new(picture.Width, picture.Height));
        }
    }

    /// <summary>Has to be called when the quality has changed: a sight shows the world as it is seen beside it.</summary>
    public void Renew()
    {
        if (_painter == null)
            return;
        var former = _painter;
        _painter = NewPainter();
        former.Dispose();           // only now, since both have some shaders alike
    }

    /// <summary>The same for the other cameras' painter; from then on <see cref="Nothing"/> can be shown.</summary>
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
