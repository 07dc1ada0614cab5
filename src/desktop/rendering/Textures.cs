// Textures are computed: the wear of surfaces and the soft sprites of effects. The sky is painted in Sky.cs.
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

static class Textures
{
    public const int SpriteCount = 8;

    public static uint Detail() => Keep("detail", PaintDetail).Upload(Rlgl.TEXTURE_WRAP_REPEAT);

    public static uint Sprites() => Keep("sprites", PaintSprites).Upload(Rlgl.TEXTURE_WRAP_CLAMP);

    static Bitmap Keep(string name, Func<Bitmap> paint) => DiskCache.Get(name, [], Bitmap.Read, paint, Bitmap.Write);

    /// <summary>2.9 m of any surface. Red: cloudy grain; green: stains and scratches.</summary>
    static Bitmap PaintDetail() => Bitmap.Paint(512, 512, (x, y) =>
    {
        float u = x / 512f, v = y / 512f;
        float grain = 0.5f + 1.1f * (Noise.Layers(u * 6, v * 6, 5, 1, 6) - 0.5f) + 0.1f * (Noise.Hash(x, y, 9) - 0.5f);
        float stains = Noise.Step(0.56f, 0.74f, Noise.Layers(u * 4, v * 4, 4, 30, 4));
        float bend = 2 * Noise.Single(u * 8, v * 8, 3, 8);
        float scratches = Noise.Step(0.80f, 0.9f, Noise.Single(u * 64 + bend, v * 5, 50, 64))
            * Noise.Step(0.5f, 0.7f, Noise.Layers(u * 5, v * 5, 2, 70, 5));
        return new(grain, 0.8f * stains + 0.5f * scratches, 0, 1);
    });

    /// <summary>The sprites side by side, 128 pixels each, white; smoke carries its own shading.</summary>
    static Bitmap PaintSprites() => Bitmap.Paint(SpriteCount * 128, 128, (x, y) =>
    {
        float u = (x % 128 + 0.5f) / 64 - 1, v = (y + 0.5f) / 64 - 1;
        float radius = MathF.Sqrt(u * u + v * v), angle = MathF.Atan2(v, u);
        float across = Inside(MathF.Abs(u)), along = Inside(MathF.Abs(v)), within = Inside(radius);
        float light = 1, strength = 0;
        switch ((SpriteShape)(x / 128))
        {
            case SpriteShape.Glow:
                strength = MathF.Pow(within, 2.2f);
                break;
            case SpriteShape.Star:
                float ray = MathF.Pow(MathF.Abs(MathF.Cos(angle * 2.5f + 0.4f)), 7) * (0.7f + 0.3f * MathF.Sin(angle * 3));
                strength = MathF.Max(Noise.Step(1, 0.25f, radius / (0.18f + 0.8f * ray)), MathF.Pow(within, 4));
                break;
            case SpriteShape.Smoke:
                float puff = Noise.Layers(u * 2 + 9, v * 2 + 9, 4, 17);
                strength = 0.9f * Noise.Step(1, 0.2f, radius + 1.1f * (puff - 0.5f));
                light = 0.57f + 0.5f * puff - 0.18f * v;
                break;
            case SpriteShape.Streak:
                strength = MathF.Pow(across, 3) * Noise.Step(0, 0.4f, along);
                break;
            case SpriteShape.Spark:
                strength = MathF.Pow(across, 6) * along + MathF.Pow(Inside(2.2f * radius), 2);
                break;
            case SpriteShape.Shaft:
                strength = MathF.Pow(across, 1.6f) * Noise.Step(-1, -0.2f, v) * Noise.Step(1, 0.1f, v);
                break;
            case SpriteShape.Dust:
                float cloud = Noise.Layers(u * 4 + 9, v * 4 + 9, 3, 91);
                strength = Noise.Step(1, 0.1f, radius + 0.9f * (cloud - 0.5f)) * Noise.Step(0.1f, 0.6f, cloud);
                break;
            case SpriteShape.Flake:
                strength = Noise.Step(0.08f, 0.2f, MathF.Min(across, along));
                break;
        }
        return new(light, light, light, strength);

        static float Inside(float distance) => MathF.Max(0, 1 - distance);
    });
}
