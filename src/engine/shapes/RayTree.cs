// Finds what a ray meets first. The triangles are sorted along their longest extent and cut in two, again and again; a ray
// looks only into the boxes it crosses. The boxes lie in the order in which they were cut, and each knows the box that
// follows everything inside it, so a search is one loop without a stack.
namespace Korvel.Engine.Shapes;

public sealed class RayTree
{
    public readonly record struct Triangle(Vector3 Corner, Vector3 SideA, Vector3 SideB, Vector3 Color)
    {
        public Vector3 Low => Corner + Vector3.Min(Vector3.Zero, Vector3.Min(SideA, SideB));
        public Vector3 High => Corner + Vector3.Max(Vector3.Zero, Vector3.Max(SideA, SideB));
        public Vector3 Middle => Corner + (SideA + SideB) / 3;
        public Vector3 Normal => Vector3.Normalize(Vector3.Cross(SideA, SideB));
    }

    readonly record struct Bounds(Vector3 Low, Vector3 High)
    {
        public static readonly Bounds Nothing = new(new(float.MaxValue), new(float.MinValue));
        public Vector3 Size => High - Low;
        public float Surface => Size.X * Size.Y + Size.Y * Size.Z + Size.Z * Size.X;
        public Bounds With(in Triangle triangle) => new(Vector3.Min(Low, triangle.Low), Vector3.Max(High, triangle.High));
    }

    readonly record struct Box(Bounds Bounds, int First, int Count, int Next);

    readonly Triangle[] triangles;
    readonly List<Box> cut = [];
    readonly Box[] boxes;

    public RayTree(Mesh mesh)
    {
        triangles = new Triangle[mesh.Indices.Length / 3];
        for (int i = 0; i < triangles.Length; i++)
        {
            var (a, b, c) = (Corner(i, 0), Corner(i, 1), Corner(i, 2));
            var color = new Vector3(a.Color & 255, a.Color >> 8 & 255, a.Color >> 16 & 255) / 255;
            triangles[i] = new(a.Position, b.Position - a.Position, c.Position - a.Position, color * color);
        }
        Cut(0, triangles.Length);
        boxes = [.. cut];

        Vertex Corner(int triangle, int corner) => mesh.Vertices[mesh.Indices[triangle * 3 + corner]];
    }

    /// <summary>The triangle that a ray meets within reach, and how far away; null when there is none.</summary>
    /// <param name="any">Any triangle will do: enough to know that the sun is hidden.</param>
    public Triangle? Meet(Vector3 origin, Vector3 direction, float reach, out float distance, bool any = false)
    {
        int found = -1;
        distance = reach;
        var inverse = Vector3.One / direction;
        for (int i = 0; i < boxes.Length;)
        {
            ref readonly var box = ref boxes[i];
            var (a, b) = ((box.Bounds.Low - origin) * inverse, (box.Bounds.High - origin) * inverse);
            var (near, far) = (Vector3.Min(a, b), Vector3.Max(a, b));
            float enter = MathF.Max(MathF.Max(near.X, near.Y), MathF.Max(near.Z, 0));
            if (enter > MathF.Min(MathF.Min(far.X, far.Y), MathF.Min(far.Z, distance)))
            {
                i = box.Next;
                continue;
            }
            for (int t = box.First; t < box.First + box.Count; t++)
            {
                if (!Crosses(triangles[t], origin, direction, ref distance))
                    continue;
                found = t;
                if (any)
                    return triangles[t];
            }
            i++;
        }
        return found < 0 ? null : triangles[found];
    }

    /// <summary>The ray's way to a triangle, when it is shorter than the way so far (Möller and Trumbore's test).</summary>
    internal static bool Crosses(in Triangle triangle, Vector3 origin, Vector3 direction, ref float distance)
    {
        var p = Vector3.Cross(direction, triangle.SideB);
        float determinant = Vector3.Dot(triangle.SideA, p);
        if (MathF.Abs(determinant) < 1e-9f)
            return false;
        var from = origin - triangle.Corner;
        float a = Vector3.Dot(from, p) / determinant;
        var q = Vector3.Cross(from, triangle.SideA);
        float b = Vector3.Dot(direction, q) / determinant;
        float way = Vector3.Dot(triangle.SideB, q) / determinant;
        if (a < 0 || b < 0 || a + b > 1 || way < 1e-4f || way >= distance)
            return false;
        distance = way;
        return true;
    }

    void Cut(int first, int count)
    {
        var bounds = Bounds.Nothing;
        foreach (ref readonly var triangle in triangles.AsSpan(first, count))
            bounds = bounds.With(triangle);
        int box = cut.Count;
        bool small = count <= 4;
        cut.Add(new(bounds, first, small ? count : 0, 0));
        if (!small)
        {
            var size = bounds.Size;
            int axis = size.X > size.Y && size.X > size.Z ? 0 : size.Y > size.Z ? 1 : 2;
            triangles.AsSpan(first, count).Sort((a, b) => a.Middle[axis].CompareTo(b.Middle[axis]));
            int half = BestCut(triangles.AsSpan(first, count));
            Cut(first, half);
            Cut(first + half, count - half);
        }
        cut[box] = cut[box] with { Next = cut.Count };
    }

    /// <summary>Rays meet a box as often as its surface is large, and then all that is in it. So the best cut is where the
    /// surfaces of both halves, each times its triangles, are smallest.</summary>
    static int BestCut(ReadOnlySpan<Triangle> sorted)
    {
        var costs = new float[sorted.Length];
        var bounds = Bounds.Nothing;
        for (int i = 1; i < sorted.Length; i++)
        {
            bounds = bounds.With(sorted[i - 1]);
            costs[i] = i * bounds.Surface;
        }
        bounds = Bounds.Nothing;
        int best = sorted.Length - 1;
        for (int i = sorted.Length - 1; i > 0; i--)
        {
            bounds = bounds.With(sorted[i]);
            costs[i] += (sorted.Length - i) * bounds.Surface;
            if (costs[i] < costs[best])
                best = i;
        }
        return best;
    }
}
