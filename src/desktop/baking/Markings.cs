// Markings are paint on walls and on the ground: words, stripes, arrows, stains.
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

sealed class Markings : IMarkings
{
    public const int AtlasSize = 2048;

    readonly AtlasPacker _packer = new(AtlasSize, 1);
    readonly Dictionary<string, TexturePart> _parts = [];
    readonly MeshBuilder _builder = new();

    /// <summary>Adds a marking, such as a word on a wall. content/shapes/props.txt explains the format of the line.</summary>
    public void Add(TableLine line, Matrix4x4 frame, Vector3 color)
    {
        string name = line.Text(0);
        if (!_parts.TryGetValue(name, out var part))
            _parts[name] = part = _packer.Add(Picture(name));
        float height = line.Number(5), width = line.Number(6, height * part.Aspect);
        var turn = Angles.Turn(line.Number("yaw", 0), line.Number("flat", 0) * -90);
        _builder.Brush = new() { Color = color, Frame = turn * Matrix4x4.CreateTranslation(line.Vector(2)) * frame };
        _builder.Picture(new(width, height), part.Low, part.High);
    }

    public Mesh Build() => _builder.Build();

    /// <summary>Makes the markings look worn and returns their texture, with one byte per pixel: 0 is no paint, 255 is full paint.</summary>
    public Bitmap Paint()
    {
        var pixels = _packer.Picture.Pixels;
        Parallel.For(0, AtlasSize, LightBaking.Threads.Current, y =>
        {
            for (int x = 0; x < AtlasSize; x++)
            {
                ref byte pixel = ref pixels[y * AtlasSize + x];
                if (pixel > 0)
                    pixel = (byte)(pixel * (0.5f + 0.5f * Math.Clamp(9 * (Noise.Layers(x / 34f, y / 34f, 4, 8) - 0.30f), 0, 1)));
            }
        });
        return _packer.Picture;
    }

    static Bitmap Picture(string name) => name switch
    {
        "stripes" => Draw(512, 64, (x, y) => (x * 8 + y) % 1 < 0.5f ? 1 : 0),
        "arrow" => Draw(128, 192, (x, y) => MathF.Abs(x - 0.5f) < (y < 0.45f ? 1.05f * y : 0.17f) ? 1 : 0),
        "line" => Draw(64, 64, (_, _) => 1),
        "stain" => Draw(128, 128, (x, y) =>
        {
            float radius = 2 * Vector2.Distance(new(x, y), new(0.5f));
            return Noise.Step(0, 1, 2 * (1 - radius) + 1.6f * (Noise.Layers(x * 5, y * 5, 3, 5) - 0.5f));
        }),
        _ => Glyphs.Word(name, 150),
    };

    static Bitmap Draw(int width, int height, Func<float, float, float> strength)
    {
        var pixels = new byte[width * height];
        for (int i = 0; i < pixels.Length; i++)
        {
            float sum = 0;
            for (int sample = 0; sample < 4; sample++)
                sum += strength((i % width + 0.25f + sample % 2 * 0.5f) / width, (i / width + 0.25f + sample / 2 * 0.5f) / height);
            pixels[i] = (byte)(sum / 4 * 255);
        }
        return new(width, height, pixels);
    }
}
