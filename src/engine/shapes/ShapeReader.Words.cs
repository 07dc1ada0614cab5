// What the words of shapes mean: solids with their usual sizes, and things that need a curve or a long loop.
namespace Korvel.Engine.Shapes;

public sealed partial class ShapeReader
{
    void Rod(TableLine line) => mesh.Rod(line.Vector(0), line.Vector(3),
        line.Number(6), line.Count(7, 6), line.Number("end", line.Number(6)));

    void Cylinder(TableLine line) => mesh.Cylinder(line.Vector(0), line.Number(3), line.Number(4),
        line.Count(5, 12), line.Number(6, 0.02f), line.Number("top", line.Number(3)));

    void Ball(TableLine line) => mesh.Ball(line.Vector(0), line.Vector(3),
        line.Count(6, 8), line.Count(7, 6), line.Number("noise", 0));

    void Loft(TableLine line)
    {
        var rings = line.Below.Select(ring => new Ring(ring.Row[0], ring.Number(0), ring.Number(1),
            ring.Number(2, 0), ring.Number(3, 0), Optional(ring, "paint")));
        mesh.Loft(line.Count(0), line.Number("square", 2), [.. rings]);
    }

    void Extrude(TableLine line)
    {
        var outline = line.Find("star") is { } star
            ? MeshBuilder.Star(star.Count(0), star.Number(1), star.Number(2))
            : [.. line.Below.SelectMany(row => row.Row).Chunk(2)
                .Select(point => point.Length == 2 ? new Vector2(point[0], point[1]) : throw line.Wrong("an outline has two numbers for each point"))];
        mesh.Extrude(outline, line.Number(0), line.Number(1), line.Number(2, 0), Optional(line, "face"));
    }

    /// <summary>Ground is only seen from above, so it has no sides and no underside.</summary>
    void Floor(TableLine line)
    {
        float width = line.Number(2), depth = line.Number(3);
        mesh.Sheet(new(line.Number(0) - width / 2, 0, line.Number(1) + depth / 2), new(width, 0, 0), new(0, 0, -depth));
    }

    /// <summary>
    /// Sheet metal that looks along z. Each wave has an outer strip, a slope, a dark inner strip and a slope; far away it is
    /// flat, a light strip and a dark one.
    /// </summary>
    void Corrugated(TableLine line)
    {
        const float depth = 0.05f;
        var before = mesh.Brush;
        int waves = line.Count(5) * (5 - mesh.Coarse) / 5;
        float wave = line.Number(3) / waves;
        bool isFlat = mesh.LeastCoarse >= 2;
        float[] across = isFlat ? [0, 0.5f, 1] : [0, 0.3f, 0.5f, 0.8f, 1], inwards = isFlat ? [0, 0, 0] : [0, 0, depth, depth, 0];
        int strips = across.Length - 1;
        for (int i = 0; i < waves; i++)
        {
            for (int strip = 0; strip < strips; strip++)
            {
                mesh.Brush.Color = before.Color * (strip == strips / 2 ? 0.72f : 0.97f + 0.01f * (i * 7 % 5));
                mesh.Sheet(line.Vector(0) + Edge(i, strip), Edge(i, strip + 1) - Edge(i, strip), new(0, line.Number(4), 0));
            }
        }
        mesh.Brush = before;

        Vector3 Edge(int i, int strip) => new((i + across[strip]) * wave, 0, -inwards[strip]);
    }

    /// <summary>A leaf or wing along x: a bent strip, folded along its middle, that is seen from both sides.</summary>
    void Leaf(TableLine line)
    {
        const int parts = 5;
        for (int i = 0; i < parts * 2; i++)
        {
            int part = i / 2, side = i % 2 * 2 - 1;
            Vector3 a = Middle(part), b = Rim(part, side), c = Rim(part + 1, side), d = Middle(part + 1);
            mesh.Quad(a, b, c, d);
            mesh.Quad(d, c, b, a);
        }

        // A curve that leaves the ground towards half the length and the rise, and ends at the length and the end's height.
        Vector3 Middle(int part)
        {
            float t = (float)part / parts;
            return new(line.Number(0) * t, 2 * t * (1 - t) * line.Number(2) + t * t * line.Number(3), 0);
        }

        Vector3 Rim(int part, int side)
        {
            float width = line.Number(1) * MathF.Sin(MathF.PI * (0.08f + 0.92f * part / parts));
            return Middle(part) + new Vector3(0, -width / 3, width * side);
        }
    }
}
