// Calculates the textures of worn surfaces and of sprites.
using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

static class Textures
{
    public const int SpriteCount = 8;

    /// <summary>Must be changed when new code would paint other textures. Old ones in the cache are then ignored.</summary>
    const string Version = "2";

    public static uint Detail() => Keep("detail", PaintDetail).WithSmaller().Upload(Rlgl.TEXTURE_WRAP_REPEAT);

    public static uint Sprites() => Keep("sprites", PaintSprites).WithSmaller().Upload(Rlgl.TEXTURE_WRAP_CLAMP);

    static Bitmap Keep(string name, Func<Bitmap> paint) => DiskCache.Get(name, [Version], Bitmap.Read, paint, Bitmap.Write);

    /// <summary>Paints the wear of surfaces: a cloudy grain in the red channel, stains and scratches in the green channel.</summary>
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

    /// <summary>Paints all sprites side by side, each 128 pixels wide. They are white, because effects color them.</summary>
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
                strength = 0.9f * Noise.Step(1, 0.2f, radius + 1.1f * (puff - 0.5f)) * Noise.Step(0, 0.25f, MathF.Min(across, along));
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
