using Korvel.Desktop;
using Raylib_cs;

namespace Korvel.Pictures;

/// <summary>Takes pictures of the running host without showing a window.</summary>
public sealed unsafe class PictureCamera : IDisposable
{
    readonly Vector2 _size;
    readonly GameRenderer _renderer;
    readonly Target _target;

    /// <param name="quality">From 0, the best, to 3.</param>
    public PictureCamera(int width, int height, int quality)
    {
        _size = new(width, height);
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        Raylib.SetConfigFlags(ConfigFlags.HiddenWindow);
        Raylib.InitWindow(64, 64, "Vosk");
        Gl.Load();
        _target = new Target(_size, 0);
        _renderer = new GameRenderer(quality);
        _renderer.Complete();
    }

    public GameRenderer Renderer => _renderer;

    public void Draw() => _renderer.Draw(_target.Framebuffer, _size);

    /// <summary>Top row first, four bytes a pixel.</summary>
    public byte[] Take()
    {
        Draw();
        return _target.Read();
    }

    /// <summary>Pictures of one size, side by side in one file.</summary>
    public static void Save(IReadOnlyList<byte[]> pictures, int width, int height, string file)
    {
        int row = width * 4, wide = row * pictures.Count;
        var sheet = new byte[wide * height];
        for (int i = 0; i < pictures.Count; i++)
            for (int y = 0; y < height; y++)
                pictures[i].AsSpan(y * row, row).CopyTo(sheet.AsSpan(y * wide + i * row));
        for (int i = 3; i < sheet.Length; i += 4)
            sheet[i] = 255;
        fixed (byte* data = sheet)
        {
            var image = new Raylib_cs.Image { Data = data, Width = width * pictures.Count, Height = height, Mipmaps = 1, Format = PixelFormat.UncompressedR8G8B8A8 };
            Raylib.ExportImage(image, file);
        }
    }

    public void Dispose()
    {
        _renderer.Dispose();
        _target.Dispose();
        Raylib.CloseWindow();
    }
}
