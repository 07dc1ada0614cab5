// Pictures side by side in one texture. They may come in any order: each goes as far up as there is room for it.
namespace Korvel.Desktop;

/// <summary>A part of a texture, and how wide it is for its height.</summary>
readonly record struct TexturePart(Vector2 Low, Vector2 High, float Aspect);

/// <param name="depth">Bytes of a pixel: 1 or 4.</param>
sealed class AtlasPacker(int size, int depth)
{
    const int Gap = 8;      // pixels between pictures, so that smaller mipmaps do not mix them
    const int Column = 4;

    /// <summary>For each column of a few pixels, how far down it is full.</summary>
    readonly int[] _depths = [.. Enumerable.Repeat(Gap, size / Column)];

    /// <summary>Goes on where another one ended.</summary>
    /// <param name="pixels">Begin with its picture.</param>
    /// <param name="parts">What it has added.</param>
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
            if (Deepest(_depths.AsSpan(i, columns)) is var depthThere && depthThere < y)
                (left, y) = (i, depthThere);
        if (y + picture.Height + Gap > size)
            throw new InvalidOperationException($"A texture of {size} pixels is too small for all pictures in it");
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
