namespace Korvel.Desktop;

/// <summary>A rectangle of a texture, in coordinates from 0 to 1. Aspect is its width divided by its height.</summary>
readonly record struct TexturePart(Vector2 Low, Vector2 High, float Aspect);

/// <param name="depth">Bytes per pixel: 1 or 4.</param>
sealed class AtlasPacker(int size, int depth)
{
    const int Gap = 8;      // pixels between images, so that their colors do not mix in smaller mipmaps
    const int Column = 4;   // pixels; the texture is filled in columns of this width

    /// <summary>How far down each column of the texture is filled, in pixels.</summary>
    readonly int[] _depths = [.. Enumerable.Repeat(Gap, size / Column)];

    /// <summary>Copies an existing texture, so that more images can be added to the copy.</summary>
    /// <param name="pixels">The pixels of that texture. Smaller mipmaps may follow them.</param>
    /// <param name="parts">The rectangles of that texture that are already in use.</param>
    public AtlasPacker(int size, int depth, ReadOnlySpan<byte> pixels, IEnumerable<TexturePart> parts) : this(size, depth)
    {
        pixels[..Picture.Pixels.Length].CopyTo(Picture.Pixels);
        foreach (var part in parts)
        {
            var (low, high) = (part.Low * size, part.High * size);
            int left = (int)MathF.Round(low.X), right = (int)MathF.Round(high.X), bottom = (int)MathF.Round(high.Y) + Gap;
            foreach (ref int full in _depths.AsSpan(left / Column, ColumnsOf(right - left)))
                full = Math.Max(full, bottom);
        }
    }

    public Bitmap Picture { get; } = new(size, size, new byte[size * size * depth]);

    public TexturePart Add(Bitmap picture)
    {
        int columns = ColumnsOf(picture.Width), left = 0, y = size;
        for (int i = Gap / Column; i + columns <= _depths.Length; i++)
        {
            int depthThere = Deepest(_depths.AsSpan(i, columns));
            if (depthThere < y)
                (left, y) = (i, depthThere);
        }
        if (y + picture.Height + Gap > size)
            throw new InvalidOperationException($"A texture with {size} x {size} pixels is too small for all its images");
        _depths.AsSpan(left, columns).Fill(y + picture.Height + Gap);
        int x = left * Column;
        picture.CopyTo(Picture.Pixels, size, x, y);
        var (corner, extent) = (new Vector2(x, y), new Vector2(picture.Width, picture.Height));
        return new(corner / size, (corner + extent) / size, extent.X / extent.Y);
    }

    static int ColumnsOf(int width) => (width + Gap + Column - 1) / Column;

    static int Deepest(ReadOnlySpan<int> depths)
    {
        int deepest = 0;
        foreach (int depth in depths)
            deepest = Math.Max(deepest, depth);
        return deepest;
    }
}
