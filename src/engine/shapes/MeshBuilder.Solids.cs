// The solids that nearly everything consists of: boxes with bevelled edges, and lofts. A loft is a skin over a stack of rings, and
// each ring can be anything between round and square. Bodies, barrels, trunks and boots are lofts.
namespace Korvel.Engine.Shapes;

/// <summary>The outline of a solid, such as a barrel, at one height. X and Z are half the width of the outline along these axes.</summary>
public readonly record struct Ring(float Height, float X, float Z, float ShiftX = 0, float ShiftZ = 0, Vector3? Color = null);

public sealed partial class MeshBuilder
{
    static readonly int[] BothSides = [-1, 1];

    /// <summary>Thickness in metres below which a distant plank is drawn without its narrow sides.</summary>
    public const float NarrowSide = 0.05f;

    /// <summary>Thickness in metres below which a distant beam is drawn without its ends.</summary>
    public const float SmallEnd = 0.25f;

    float SmallestBevel => Coarse switch { 0 => 0, 1 => 0.016f, _ => float.MaxValue };

    int Sides(int wanted)
    {
        bool isLeaf = wanted == 2 && LeastCoarse > 0;           // a leaf has only a front and a back, and the code below would add sides
        if (Coarse == 0 || isLeaf)
            return wanted;
        if (Coarse == 3)
            return 4;
        return Math.Max(5, (int)MathF.Round(wanted * (Coarse == 1 ? 0.7f : 0.5f)));
    }

    public void Box(Vector3 middle, Vector3 size, float bevel = 0.02f)
    {
        solid++;
        var half = size / 2;
        bevel = bevel < SmallestBevel ? 0 : MathF.Min(bevel, 0.98f * MathF.Min(half.X, MathF.Min(half.Y, half.Z)));
        var flat = half - new Vector3(bevel);
        var edge = Brush.Color * Brush.EdgeLight;
        float largest = MathF.Max(size.X * size.Y, MathF.Max(size.Y * size.Z, size.Z * size.X));
        Vector3[] axes = [Vector3.UnitX, Vector3.UnitY, Vector3.UnitZ];
        for (int i = 0; i < 3; i++)
        {
            var (x, y, z) = (axes[i], axes[(i + 1) % 3], axes[(i + 2) % 3]);
            Vector3 a = x * flat, b = y * flat, c = z * flat;       // from the middle to where the bevel begins
            Vector3 A = x * half, B = y * half, C = z * half;       // from the middle to the side of the box
            if (LeastCoarse >= 2 && IsNarrow((2 * b).Length(), (2 * c).Length(), largest))
                continue;
            foreach (int side in BothSides)
            {
                Outward(A * side - b - c, 2 * b, 2 * c, Brush.Color);
                foreach (int other in BothSides)
                    Outward(B * side + c * other - a, 2 * a, (b - B) * side + (C - c) * other, edge);
            }
        }
        for (int corner = 0; corner < 8; corner++)
        {
            var sign = new Vector3((corner & 1) * 2 - 1, (corner & 2) - 1, (corner & 4) / 2 - 1);
            var (a, b, c) = (flat with { X = half.X }, flat with { Y = half.Y }, flat with { Z = half.Z });
            if (sign.X * sign.Y * sign.Z < 0)
                (a, b) = (b, a);
            Triangle(middle + a * sign, middle + b * sign, middle + c * sign, edge);
        }

        static bool IsNarrow(float width, float height, float largest)
        {
            bool isPlank = MathF.Min(width, height) < NarrowSide && width * height < largest / 5;
            bool isEndOfBeam = MathF.Max(width, height) < SmallEnd && width * height < largest / 12;
            return isPlank || isEndOfBeam;
        }

        void Outward(Vector3 corner, Vector3 across, Vector3 up, Vector3 color)
        {
            if (Vector3.Dot(Vector3.Cross(across, up), corner + (across + up) / 2) < 0)
                (across, up) = (up, across);
            Patch(middle + corner, across, up, color);
        }
    }

    /// <param name="squareness">Exponent of a superellipse: 2 is round, and with higher values the rings become square.</param>
    public void Loft(int sides, float squareness, params ReadOnlySpan<Ring> rings)
    {
        sides = Sides(sides);
        if (Coarse == 3 && rings.Length > 3)
            rings = [rings[0], rings[rings.Length / 2], rings[^1]];
        var points = new Vector3[rings.Length, sides];
        var colors = new Vector3[rings.Length];
        for (int i = 0; i < rings.Length; i++)
        {
            var ring = rings[i];
            colors[i] = ring.Color ?? Brush.Color;
            for (int side = 0; side < sides; side++)
            {
                var (sin, cos) = MathF.SinCos((side + 0.5f) / sides * MathF.Tau);
                float x = ring.X * Squared(cos), z = ring.Z * Squared(sin);
                points[i, side] = new(ring.ShiftX + x, ring.Height, ring.ShiftZ + z);
            }
        }
        Skin(points, colors);

        float Squared(float part) => MathF.Sign(part) * MathF.Pow(MathF.Abs(part), 2 / squareness);
    }

    /// <summary>Covers a stack of rings with triangles and closes both ends. The rings can go upwards or downwards.</summary>
    void Skin(Vector3[,] points, Vector3[] colors)
    {
        solid++;
        int last = colors.Length - 1, sides = points.GetLength(1);
        bool upwards = points[last, 0].Y >= points[0, 0].Y;
        Vector3 first = Middle(0), end = Middle(last);
        for (int side = 0; side < sides; side++)
        {
            int next = (side + 1) % sides;
            var (left, right) = upwards ? (next, side) : (side, next);      // as seen from outside
            for (int i = 0; i < last; i++)
            {
                var (a, b, c, d) = (points[i, left], points[i, right], points[i + 1, right], points[i + 1, left]);
                Triangle(a, b, c, colors[i], colors[i], colors[i + 1]);
                Triangle(a, c, d, colors[i], colors[i + 1], colors[i + 1]);
            }
            Triangle(first, points[0, right], points[0, left], colors[0]);
            Triangle(end, points[last, left], points[last, right], colors[last]);
        }

        Vector3 Middle(int ring) =>
            Enumerable.Range(0, sides).Aggregate(Vector3.Zero, (sum, side) => sum + points[ring, side] / sides);
    }

    public void Cylinder(Vector3 foot, float radius, float height, int sides, float bevel, float topRadius)
    {
        var edge = Brush.Color * Brush.EdgeLight;
        var rings = new List<Ring> { new(0, radius - bevel, radius - bevel), new(bevel, radius, radius) };
        int cells = Cells(height);
        for (int i = 1; i < cells; i++)
        {
            float part = (float)i / cells, here = float.Lerp(radius, topRadius, part);
            rings.Add(new(height * part, here, here));
        }
        rings.Add(new(height - bevel, topRadius, topRadius, Color: edge));
        rings.Add(new(height, topRadius - bevel, topRadius - bevel, Color: edge));
        var before = Brush;
        Move(Matrix4x4.CreateTranslation(foot));
        Loft(sides, 2, [.. rings]);
        Brush = before;
    }

    public void Rod(Vector3 from, Vector3 to, float radius, int sides, float endRadius)
    {
        var before = Brush;
        Move(Along(from, to));
        Loft(sides, 2, new Ring(0, radius, radius), new Ring(Vector3.Distance(from, to), endRadius, endRadius));
        Brush = before;
    }

    public void Beam(Vector3 from, Vector3 to, float width, float depth)
    {
        var before = Brush;
        Move(Along(from, to));
        float length = Vector3.Distance(from, to);
        Box(new(0, length / 2, 0), new(width, length, depth), 0);
        Brush = before;
    }

    /// <summary>Returns a matrix that moves the origin to the first point and turns the y axis towards the second one. The x axis stays horizontal.</summary>
    static Matrix4x4 Along(Vector3 from, Vector3 to)
    {
        var y = Vector3.Normalize(to - from);
        var x = Vector3.Normalize(Vector3.Cross(y, MathF.Abs(y.Y) > 0.95f ? Vector3.UnitZ : Vector3.UnitY));
        var z = Vector3.Cross(x, y);
        return new(x.X, x.Y, x.Z, 0, y.X, y.Y, y.Z, 0, z.X, z.Y, z.Z, 0, from.X, from.Y, from.Z, 1);
    }

    /// <param name="noise">Moves corners randomly in or out, to make rocks and hills. With 0.1, they move by up to a tenth of the radius.</param>
    public void Ball(Vector3 middle, Vector3 radii, int sides, int rings, float noise)
    {
        sides = Sides(sides);
        var points = new Vector3[rings + 1, sides];
        var random = new Random(solid);
        for (int ring = 0; ring <= rings; ring++)
        {
            var (height, width) = MathF.SinCos((2f * ring / rings - 1) * MathF.PI / 2);
            width = MathF.Max(width, 0.01f);     // top and bottom are tiny flat faces, not points
            for (int side = 0; side < sides; side++)
            {
                var (sin, cos) = MathF.SinCos((side + 0.5f) / sides * MathF.Tau);
                float push = 1 + noise * (random.NextSingle() * 2 - 1);
                points[ring, side] = middle + radii * new Vector3(cos * width, height, sin * width) * push;
            }
        }
        Skin(points, [.. Enumerable.Repeat(Brush.Color, rings + 1)]);
    }
}
