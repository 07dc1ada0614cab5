using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

/// <summary>Pixels on their way to the graphics card; one byte each, or four.</summary>
sealed record Bitmap(int Width, int Height, byte[] Pixels)
{
    public static Bitmap Paint(int width, int height, Func<int, int, Vector4> pixel)
    {
        var pixels = new byte[width * height * 4];
        Parallel.For(0, height, y =>
        {
            var row = pixels.AsSpan(y * width * 4, width * 4);
            for (int x = 0; x < width; x++)
                BitConverter.TryWriteBytes(row[(x * 4)..], Palette.Pack(pixel(x, y)));
        });
        return new(width, height, pixels);
    }

    int Depth => Pixels.Length / (Width * Height);

    /// <summary>Returns the picture without the empty rows and columns around what is drawn.</summary>
    public Bitmap Cropped()
    {
        int depth = Depth, left = Width, right = -1, top = Height, bottom = -1;
        for (int i = 0; i < Width * Height; i++)
            if (Pixels[i * depth + depth - 1] > 5)
            {
                (left, right) = (Math.Min(left, i % Width), Math.Max(right, i % Width));
                (top, bottom) = (Math.Min(top, i / Width), Math.Max(bottom, i / Width));
            }
        if (right < 0)
            return new(1, 1, new byte[depth]);
        var cut = new Bitmap(right - left + 1, bottom - top + 1, new byte[(right - left + 1) * (bottom - top + 1) * depth]);
        for (int y = 0; y < cut.Height; y++)
            Pixels.AsSpan(((top + y) * Width + left) * depth, cut.Width * depth).CopyTo(cut.Pixels.AsSpan(y * cut.Width * depth));
        return cut;
    }

    /// <summary>Made smaller: each pixel becomes the mean of what it covers.</summary>
    public Bitmap Shrunk(int width, int height)
    {
        int depth = Depth;
        var small = new byte[width * height * depth];
        float stepX = (float)Width / width, stepY = (float)Height / height;
        Parallel.For(0, height, y =>
        {
            Span<float> sum = stackalloc float[4];
            for (int x = 0; x < width; x++)
            {
                sum.Clear();
                for (int row = (int)(y * stepY); row < Height && row < (y + 1) * stepY; row++)
                {
                    float tall = MathF.Min((y + 1) * stepY, row + 1) - MathF.Max(y * stepY, row);
                    for (int column = (int)(x * stepX); column < Width && column < (x + 1) * stepX; column++)
                    {
                        float weight = tall * (MathF.Min((x + 1) * stepX, column + 1) - MathF.Max(x * stepX, column));
                        for (int i = 0; i < depth; i++)
                            sum[i] += weight * Pixels[(row * Width + column) * depth + i];
                    }
                }
                for (int i = 0; i < depth; i++)
                    small[(y * width + x) * depth + i] = (byte)Math.Min(255, sum[i] / (stepX * stepY) + 0.5f);
            }
        });
        return new(width, height, small);
    }

    public static Bitmap Read(BinaryReader reader) => new(reader.ReadInt32(), reader.ReadInt32(), reader.ReadArray<byte>());

    public static void Write(BinaryWriter writer, Bitmap bitmap)
    {
        writer.Write(bitmap.Width);
        writer.Write(bitmap.Height);
        writer.WriteArray(bitmap.Pixels);
    }

    public unsafe uint Upload(int wrap)
    {
        var format = Pixels.Length == Width * Height ? PixelFormat.UncompressedGrayscale : PixelFormat.UncompressedR8G8B8A8;
        uint texture;
        fixed (void* data = Pixels)
            texture = Rlgl.LoadTexture(data, Width, Height, format, 1);
        int mipmaps;
        Rlgl.GenTextureMipmaps(texture, Width, Height, format, &mipmaps);
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_MIN_FILTER, Rlgl.TEXTURE_FILTER_MIP_LINEAR);
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_MAG_FILTER, Rlgl.TEXTURE_FILTER_LINEAR);
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_WRAP_S, wrap);
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_WRAP_T, wrap);
        return texture;
    }
}
