// Draws the solids that a shape can consist of. The words for them are explained in content/shapes/props.txt.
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
        // Row[0] is the word that begins the ring's line and Number(0) the value after it: "0.5
        // 0.2 0.3" gives 0.5, 0.2, 0.3.
        var rings = line.Below.Select(ring => new Ring(ring.Row[0], ring.Number(0), ring.Number(1),
            ring.Number(2, 0), ring.Number(3, 0), Optional(ring, "paint")));
        mesh.Loft(line.Count(0), line.Number("square", 2), [.. rings]);
    }

    void Extrude(TableLine line)
    {
        // The numbers of all lines below are joined before they are paired, so line breaks do not
        // matter. An odd count leaves one number over, which PointOf rejects.
        var outline = line.Find("star") is { } star
            ? MeshBuilder.Star(star.Count(0), star.Number(1), star.Number(2))
            : [.. line.Below.SelectMany(row => row.Row).Chunk(2).Select(PointOf)];
        mesh.Extrude(outline, line.Number(0), line.Number(1), line.Number(2, 0), Optional(line, "face"));

        Vector2 PointOf(float[] numbers) =>
            numbers is [var x, var y] ? new(x, y) : throw line.Wrong("an outline has two numbers for each point");
    }

    /// <summary>Draws flat ground, except where an earlier floor already is: two surfaces at the same height would flicker.</summary>
    void Floor(TableLine line)
    {
        Vector2 middle = new(line.Number(0), line.Number(1)), half = new Vector2(line.Number(2), line.Number(3)) / 2;
        mesh.Ground(Uncovered(middle - half, middle + half));
    }

    /// <summary>Returns the parts of a new floor that no earlier floor covers.</summary>
    List<(Vector2 Low, Vector2 High)> Uncovered(Vector2 low, Vector2 high)
    {
        const float least = 0.001f;
        List<(Vector2 Low, Vector2 High)> uncovered = [(low, high)];
        var frame = mesh.Brush.Frame;
        // A rectangle stays parallel to the axes only if the frame does not turn it. Turned or
        // muted floors are drawn whole and not remembered, so later floors do not avoid them.
        if (mesh.IsMuted || !Matrix4x4.Invert(frame, out var back) || frame is not { M12: 0, M13: 0, M21: 0, M23: 0, M31: 0, M32: 0 })
            return uncovered;
        foreach (var floor in floors)
        {
            if (MathF.Abs(floor.Min.Y - frame.M42) > least)
                continue;
            // Brings the earlier floor into the coordinates of the new one. A mirrored frame swaps
            // its corners, so the lower and upper ends are sorted again.
            var (a, b) = (Vector3.Transform(floor.Min, back), Vector3.Transform(floor.Max, back));
            Vector2 from = new(MathF.Min(a.X, b.X), MathF.Min(a.Z, b.Z)), to = new(MathF.Max(a.X, b.X), MathF.Max(a.Z, b.Z));
            uncovered = [.. uncovered.SelectMany(part => Around(part.Low, part.High, from, to))];
        }
        // Remembers the whole rectangle, in coordinates of the mesh. This has to follow the loop,
        // or the floor would be cut away by itself.
        floors.Add(Box.Empty.Including(Vector3.Transform(new(low.X, 0, low.Y), frame)).Including(Vector3.Transform(new(high.X, 0, high.Y), frame)));
        return uncovered;

        // Cuts a hole out of a rectangle and returns up to four sides. A square from 0 to 4 with a
        // hole from 1 to 3 leaves two strips of 4 by 1 and two of 1 by 2.
        static IEnumerable<(Vector2 Low, Vector2 High)> Around(Vector2 low, Vector2 high, Vector2 from, Vector2 to)
        {
            (from, to) = (Vector2.Clamp(from, low, high), Vector2.Clamp(to, low, high));
            // Clamping has shrunk a hole that lies outside to no width or depth, so the rectangle
            // stays whole.
            if (to.X - from.X < least || to.Y - from.Y < least)
                return [(low, high)];
            (Vector2 Low, Vector2 High)[] sides = [(low, high with { Y = from.Y }), (low with { Y = to.Y }, high),
                (new(low.X, from.Y), new(from.X, to.Y)), (new(to.X, from.Y), new(high.X, to.Y))];
            return sides.Where(static side => side.High.X - side.Low.X >= least && side.High.Y - side.Low.Y >= least);
        }
    }

    /// <summary>Draws a wall of corrugated metal that faces z.</summary>
    void Corrugated(TableLine line)
    {
        const float depth = 0.05f;
        var before = mesh.Brush;
        // Coarser meshes get fewer but wider waves over the same length: 20 waves at coarseness 2
        // become 20 * 3 / 5 = 12.
        int waves = line.Count(5) * (5 - mesh.Coarse) / 5;
        float wave = line.Number(3) / waves;
        bool isFlat = mesh.LeastCoarse >= 2;
        // Points across one wave, as fractions of its width, and how far each lies behind the
        // front. The flat version has two strips instead of four.
        float[] across = isFlat ? [0, 0.5f, 1] : [0, 0.3f, 0.5f, 0.8f, 1], inwards = isFlat ? [0, 0, 0] : [0, 0, depth, depth, 0];
        int strips = across.Length - 1;
        for (int i = 0; i < waves; i++)
        {
            for (int strip = 0; strip < strips; strip++)
            {
                // The strip at the bottom of the groove is darker, which also suggests a groove
                // where the wall is flat. The others differ slightly by wave: wave 1 gets 0.97 +
                // 0.02 = 0.99.
                mesh.Brush.Color = before.Color * (strip == strips / 2 ? 0.72f : 0.97f + 0.01f * (i * 7 % 5));
                mesh.Sheet(line.Vector(0) + Edge(i, strip), Edge(i, strip + 1) - Edge(i, strip), new(0, line.Number(4), 0));
            }
        }
        mesh.Brush = before;

        Vector3 Edge(int i, int strip) => new((i + across[strip]) * wave, 0, -inwards[strip]);
    }

    /// <summary>Draws a leaf or wing along x: a bent strip with a fold along its middle.</summary>
    void Leaf(TableLine line)
    {
        const int parts = 5;
        for (int i = 0; i < parts * 2; i++)
        {
            int part = i / 2, side = i % 2 * 2 - 1;
            Vector3 a = Middle(part), b = Rim(part, side), c = Rim(part + 1, side), d = Middle(part + 1);
            mesh.Quad(a, b, c, d);
            // The same corners in reverse order make a second face that looks the other way.
            mesh.Quad(d, c, b, a);
        }

        // Returns a point on the middle line of the leaf, which is a quadratic Bézier curve.
        Vector3 Middle(int part)
        {
            // Value 3 is the height of the tip, and value 2 bends the way there: at t = 0.5 the
            // height is half of value 2 plus a quarter of value 3.
            float t = (float)part / parts;
            return new(line.Number(0) * t, 2 * t * (1 - t) * line.Number(2) + t * t * line.Number(3), 0);
        }

        Vector3 Rim(int part, int side)
        {
            // The sine starts at about 0.25, is largest near part 2 and ends at 0, so the leaf has
            // a narrow base and a pointed tip.
            float width = line.Number(1) * MathF.Sin(MathF.PI * (0.08f + 0.92f * part / parts));
            return Middle(part) + new Vector3(0, -width / 3, width * side);
        }
    }
}
