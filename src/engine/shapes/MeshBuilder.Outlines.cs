// Solids with any outline: signs, stars, barriers, the island of the map. The outline is in x and y, and the solid extends along z.
namespace Korvel.Engine.Shapes;

public sealed partial class MeshBuilder
{
    /// <param name="bevel">Width of the sloping edge around front and back.</param>
    /// <param name="face">Color of front and back. The sides always have the color of the brush.</param>
    public void Extrude(Vector2[] outline, float back, float front, float bevel = 0, Vector3? face = null)
    {
        solid++;
        int count = outline.Length;
        if (Enumerable.Range(0, count).Sum(i => Cross(outline[i], outline[(i + 1) % count])) < 0)
            outline = [.. outline.Reverse()];   // from here on it is anticlockwise
        var inner = new Vector2[count];
        for (int i = 0; i < count; i++)
            inner[i] = Inset(outline[(i + count - 1) % count], outline[i], outline[(i + 1) % count], bevel);
        foreach (var (a, b, c) in Triangulate(inner))
        {
            Triangle(new(inner[a], front), new(inner[b], front), new(inner[c], front), face ?? Brush.Color);
            Triangle(new(inner[a], back), new(inner[c], back), new(inner[b], back), face ?? Brush.Color);
        }

        float slope = bevel * 0.8f, top = front - slope, bottom = back + slope;
        for (int i = 0; i < count; i++)
        {
            int next = (i + 1) % count;
            Patch(new(outline[i], bottom), new(outline[next] - outline[i], 0), new(0, 0, top - bottom), Brush.Color);
            Rim(new(outline[i], top), new(outline[next], top), new(inner[next], front), new(inner[i], front));
            Rim(new(inner[i], back), new(inner[next], back), new(outline[next], bottom), new(outline[i], bottom));
        }

        void Rim(Vector3 a, Vector3 b, Vector3 c, Vector3 d)
        {
            Triangle(a, b, c, Brush.Color * Brush.EdgeLight);
            Triangle(a, c, d, Brush.Color * Brush.EdgeLight);
        }
    }

    static float Cross(Vector2 a, Vector2 b) => a.X * b.Y - a.Y * b.X;

    /// <summary>Returns the new position of a corner when the outline shrinks by <paramref name="width"/> on every side.</summary>
    static Vector2 Inset(Vector2 before, Vector2 corner, Vector2 after, float width)
    {
        var inwards = Left(before, corner) + Left(corner, after);
        return corner + inwards * (2 * width / MathF.Max(inwards.LengthSquared(), 0.5f));   // 0.5 limits how far sharp corners move

        static Vector2 Left(Vector2 from, Vector2 to)
        {
            var direction = Vector2.Normalize(to - from);
            return new(-direction.Y, direction.X);
        }
    }

    /// <summary>Divides an outline into triangles by cutting off one corner after the other.</summary>
    static IEnumerable<(int, int, int)> Triangulate(Vector2[] outline)
    {
        var left = Enumerable.Range(0, outline.Length).ToList();
        for (int i = 0; left.Count > 2 && i < 2 * outline.Length * outline.Length; i++)
        {
            int at = i % left.Count;
            var (a, b, c) = (left[(at + left.Count - 1) % left.Count], left[at], left[(at + 1) % left.Count]);
            if (Side(a, b, c) <= 0)
                continue;           // here the outline bends inwards
            if (left.Exists(other => other != a && other != b && other != c && IsInside(other)))
                continue;           // the triangle would cover a part that does not belong to the solid
            left.RemoveAt(at);
            yield return (a, b, c);

            bool IsInside(int point) => Side(a, b, point) >= 0 && Side(b, c, point) >= 0 && Side(c, a, point) >= 0;
        }

        float Side(int from, int to, int point) => Cross(outline[to] - outline[from], outline[point] - outline[from]);
    }

    /// <summary>Returns the outline of a star. Outer and inner corners alternate, and the first one is at the top.</summary>
    public static Vector2[] Star(int points, float outside, float inside)
    {
        var outline = new Vector2[points * 2];
        for (int i = 0; i < outline.Length; i++)
        {
            var (sin, cos) = MathF.SinCos(MathF.PI / 2 + i * MathF.PI / points);
            outline[i] = new Vector2(cos, sin) * (i % 2 == 0 ? outside : inside);
        }
        return outline;
    }
}
