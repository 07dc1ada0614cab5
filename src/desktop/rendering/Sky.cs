// The sky is an image on a dome around the camera.
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

static class Sky
{
    /// <summary>Creates the dome. The image covers a quarter of it and is mirrored for the rest.</summary>
    public static Mesh Dome()
    {
        const int around = 48, up = 14;
        var vertices = new List<Vertex>();
        var indices = new List<uint>();
        for (uint i = 0; i <= around; i++)
        {
            for (uint row = 0; row <= up; row++)
            {
                var (x, z) = MathF.SinCos(i * MathF.Tau / around);
                float angle = row == 0 ? -1 : -0.12f + 1.12f * row / up;       // from -1 (down) to 1 (up). Row 0 closes the dome, because the ground can end before the horizon
                var (y, width) = MathF.SinCos(angle * MathF.PI / 2);
                var texture = new Vector2(i * 4f / around + 0.5f, 1 - (float)row / up);
                var position = new Vector3(x * width, y, z * width);
                vertices.Add(new() { Position = position, Normal = -position, Texture = texture });
                uint corner = i * (up + 1) + row, right = corner + up + 1;
                if (i < around && row < up)
                    indices.AddRange([corner, right, right + 1, corner, right + 1, corner + 1]);
            }
        }
        return new([.. vertices], [.. indices]);
    }

    /// <param name="isPlain">True for half the resolution, on computers without a graphics card.</param>
    public static Bitmap Paint(string light, bool isPlain)
    {
        var day = new DaylightTable(light);
        return DiskCache.Get($"sky-{light}{(isPlain ? "-plain" : "")}", [.. DiskCache.Table("daylight"), .. DiskCache.Table("colors")],
            Bitmap.Read, () => Paint(day, isPlain ? new(1024, 512) : new(2048, 1024)), Bitmap.Write);
    }

    /// <summary>Paints long, flat clouds in front of a sky whose colors change with the height.</summary>
    static Bitmap Paint(DaylightTable day, Vector2 size)
    {
        var colors = Enumerable.Range(0, 4).Select(i => Palette.Find(day.Sky.Text(i))).ToArray();
        var (lit, shade) = (Palette.Find(day.Clouds.Text(0)), Palette.Find(day.Clouds.Text(1)));
        float amount = day.Clouds.Number(2);
        return Bitmap.Paint((int)size.X, (int)size.Y, (x, y) =>
        {
            float around = ((x + 0.5f) / size.X - 0.5f) * MathF.PI / 2;
            float height = Math.Clamp(1 - 1.12f * (y + 0.5f) / size.Y, 0, 1);
            var sky = Vector3.Lerp(colors[3], colors[2], MathF.Min(1, height / 0.07f));
            sky = Vector3.Lerp(sky, colors[1], Noise.Step(0.07f, 0.22f, height));
            sky = Vector3.Lerp(sky, colors[0], Noise.Step(0.20f, 0.55f, height));
            float glow = MathF.Exp(-MathF.Pow((around + 0.55f) * 1.5f, 2) - 6 * height);
            sky = Vector3.Lerp(sky, lit, 0.55f * glow);

            float across = around * 3.2f + 20, up = 7.5f * MathF.Pow(height, 0.75f);
            float density = Density(across, up), edge = 0.72f - 0.22f * amount;
            float cover = Noise.Step(edge, edge + 0.07f, density) * Noise.Step(0.03f, 0.12f, height) * Noise.Step(1, 0.45f, height);
            // The light comes from the top left. Five steps of brightness make the clouds look painted.
            float light = Math.Clamp(0.45f + 6 * (density - Density(across - 0.10f, up + 0.12f)), 0, 1);
            light = 0.6f * MathF.Round(light * 5) / 5 + 0.4f * light;
            var cloud = Vector3.Lerp(Vector3.Lerp(shade, lit, light), sky, 0.18f + 0.5f * Noise.Step(0.30f, 0, height));
            sky = Vector3.Lerp(sky, cloud, 0.92f * cover);
            return new(sky + new Vector3((Noise.Hash(x, y, 3) - 0.5f) / 255), 1);     // a little noise hides the steps between colors of 8 bits
        });

        static float Density(float across, float up)
        {
            float billows = 1 - MathF.Abs(2 * Noise.Layers(across * 2.1f, up * 2.6f, 4, 23) - 1);
            return 0.75f * Noise.Layers(across * 0.8f, up * 1.6f, 5, 11) + 0.33f * billows;
        }
    }
}
