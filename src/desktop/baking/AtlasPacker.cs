// Pictures side by side in one texture, in rows like books on shelves.
namespace Korvel.Desktop;

/// <summary>A part of a texture, and how wide it is for its height.</summary>
readonly record struct TexturePart(Vector2 Low, Vector2 High, float Aspect);

/// <param name="depth">Bytes of a pixel: 1 or 4.</param>
sealed class AtlasPacker(int size, int depth)
{
    const int Gap = 8;      // pixels between pictures, so that smaller mipmaps do not mix them

    int _x = Gap, _y = Gap, _shelf;

    public Bitmap Picture { get; } = new(size, size, new byte[size * size * depth]);

    public TexturePart Add(Bitmap picture)
    {
        if (_x + picture.Width + Gap > size)
            (_x, _y, _shelf) = (Gap, _y + _shelf + Gap, 0);
        if (_y + picture.Height + Gap > size)
            throw new InvalidOperationException($"A texture of {size} pixels is too small for all pictures in it");
        int row = picture.Width * depth;
        for (int i = 0; i < picture.Height; i++)
            picture.Pixels.AsSpan(i * row, row).CopyTo(Picture.Pixels.AsSpan(((_y + i) * size + _x) * depth));
        var (corner, extent) = (new Vector2(_x, _y), new Vector2(picture.Width, picture.Height));
        _x += picture.Width + Gap;
        _shelf = Math.Max(_shelf, picture.Height);
        return new(corner / size, (corner + extent) / size, extent.X / extent.Y);
    }
}
