using Korvel.Desktop;
using Raylib_cs;

namespace Korvel.Pictures;

/// <summary>Draws images of the running game without showing a window.</summary>
public sealed unsafe class PictureCamera : IDisposable
{
    readonly GameRenderer _renderer;
    Vector2 _size;
    Target _target;

    /// <param name="quality">From 0, the best, to 3.</param>
    /// <param name="isPatient">True to wait until everything is loaded, instead of drawing only what is ready.</param>
    public PictureCamera(int width, int height, int quality, bool isPatient = true)
    {
        _size = new(width, height);
        OpenWindow();
        _target = new Target(_size, 0);
        _renderer = new GameRenderer(quality);
        if (isPatient)
            _renderer.Complete();
    }

    public GameRenderer Renderer => _renderer;

    /// <summary>Opens the invisible window that drawing needs. Dispose closes it.</summary>
    public static void OpenWindow()
    {
        if (Raylib.IsWindowReady())
            return;
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        Raylib.SetConfigFlags(ConfigFlags.HiddenWindow);
        Raylib.InitWindow(64, 64, "Vosk");
        Gl.Load();
    }

    public Vector2 Size
    {
        get => _size;
        set
        {
            _target.Dispose();
            (_size, _target) = (value, new Target(value, 0));
        }
    }

    public void Draw() => _renderer.Draw(_target.Framebuffer, _size);

    /// <summary>Draws a frame. Returns its pixels from the top row down, with four bytes each.</summary>
    public byte[] Take()
    {
        Draw();
        return _target.Read();
    }

    /// <summary>Saves images of the same size side by side in one file.</summary>
    /// <param name="most">The number of images in each row.</param>
    public static void Save(IReadOnlyList<byte[]> pictures, int width, int height, string file, int most = int.MaxValue) =>
        Save(pictures, [.. pictures.Select(_ => new Vector2(width, height))], file, most);

    /// <summary>Saves images side by side in one file. Each row is as high as the first image, and higher images are cut off.</summary>
    /// <param name="most">The number of images in each row.</param>
    public static void Save(IReadOnlyList<byte[]> pictures, IReadOnlyList<Vector2> sizes, string file, int most = int.MaxValue)
    {
        int height = (int)sizes[0].Y;
        int wide = sizes.Chunk(most).Max(static row => row.Sum(static size => (int)size.X)) * 4;
        int rows = (int)(((long)pictures.Count + most - 1) / most);
        var sheet = new byte[wide * height * rows];
        for (int i = 0, at = 0; i < pictures.Count; i++)
        {
            int line = (int)sizes[i].X * 4;
            at = i % most == 0 ? i / most * height * wide : at;
            for (int y = 0; y < Math.Min(height, (int)sizes[i].Y); y++)
                pictures[i].AsSpan(y * line, line).CopyTo(sheet.AsSpan(y * wide + at));
            at += line;
        }
        for (int i = 3; i < sheet.Length; i += 4)
            sheet[i] = 255;
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        fixed (byte* data = sheet)
        {
            var image = new Raylib_cs.Image { Data = data, Width = wide / 4, Height = height * rows, Mipmaps = 1, Format = PixelFormat.UncompressedR8G8B8A8 };
            Raylib.ExportImage(image, file);
        }
    }

    /// <param name="piece">Left, top, width and height, as fractions of the image's size.</param>
    public static (byte[] Piece, int Width, int Height) Cut(byte[] picture, int width, int height, Vector4 piece)
    {
        int left = (int)(piece.X * width), top = (int)(piece.Y * height);
        int wide = Math.Min((int)(piece.Z * width), width - left), high = Math.Min((int)(piece.W * height), height - top);
        var cut = new byte[wide * high * 4];
        for (int y = 0; y < high; y++)
            picture.AsSpan(((top + y) * width + left) * 4, wide * 4).CopyTo(cut.AsSpan(y * wide * 4));
        return (cut, wide, high);
    }

    public void Dispose()
    {
        _renderer.Dispose();
        _target.Dispose();
        Raylib.CloseWindow();
    }
}
