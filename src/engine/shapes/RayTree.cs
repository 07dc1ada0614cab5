// Finds the first triangle that a ray hits. Triangles are stored in a tree of boxes. Each box
// contains four smaller boxes or up to four triangles, because the processor can test four at once.
using System.Runtime.Intrinsics;

namespace Korvel.Engine.Shapes;

public sealed class RayTree
{
    const int Lanes = 4;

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

        /// <summary>A box that no ray hits. It fills up groups of fewer than four boxes.</summary>
        public static readonly Bounds OutOfReach = new(new(float.MaxValue), new(float.MaxValue));

        public Vector3 Size => High - Low;
        public float Surface => Size.X * Size.Y + Size.Y * Size.Z + Size.Z * Size.X;
        public Bounds With(in Triangle triangle) => new(Vector3.Min(Low, triangle.Low), Vector3.Max(High, triangle.High));
    }

    /// <summary>Four points or directions, so that one operation calculates with all of them.</summary>
    readonly record struct Four(Vector128<float> X, Vector128<float> Y, Vector128<float> Z)
    {
        public static Four Of(Vector3 all) => new(Vector128.Create(all.X), Vector128.Create(all.Y), Vector128.Create(all.Z));

        public static Four Of(ReadOnlySpan<Vector3> each) => new(
            Vector128.Create(each[0].X, each[1].X, each[2].X, each[3].X),
            Vector128.Create(each[0].Y, each[1].Y, each[2].Y, each[3].Y),
            Vector128.Create(each[0].Z, each[1].Z, each[2].Z, each[3].Z));

        public static Four operator -(in Four a, in Four b) => new(a.X - b.X, a.Y - b.Y, a.Z - b.Z);

        public static Four operator *(in Four a, in Four b) => new(a.X * b.X, a.Y * b.Y, a.Z * b.Z);

        public static Four Cross(in Four a, in Four b) => new(a.Y * b.Z - a.Z * b.Y, a.Z * b.X - a.X * b.Z, a.X * b.Y - a.Y * b.X);

        public static Vector128<float> Dot(in Four a, in Four b) => a.X * b.X + a.Y * b.Y + a.Z * b.Z;
    }

    /// <param name="Inside">What each box contains: an index in _boxes, or the complement (~) of an index in _triangles.</param>
    readonly record struct Boxes(Four Low, Four High, Vector128<int> Inside);

    readonly record struct Triangles(Four Corner, Four SideA, Four SideB);

    readonly Triangle[] _sorted;
    readonly List<Boxes> _cut = [];
    readonly List<(int First, Triangles All)> _ends = [];
    readonly Boxes[] _boxes;
    readonly (int First, Triangles All)[] _triangles;
    int _deepest;

    public RayTree(Mesh mesh)
    {
        _sorted = new Triangle[mesh.Indices.Length / 3];
        for (int i = 0; i < _sorted.Length; i++)
        {
            var (a, b, c) = (Corner(i, 0), Corner(i, 1), Corner(i, 2));
            var color = new Vector3(a.Color & 255, a.Color >> 8 & 255, a.Color >> 16 & 255) / 255;
            _sorted[i] = new(a.Position, b.Position - a.Position, c.Position - a.Position, color * color);
        }
        Cut(0, _sorted.Length, 1);
        (_boxes, _triangles) = ([.. _cut], [.. _ends]);

        Vertex Corner(int triangle, int corner) => mesh.Vertices[mesh.Indices[triangle * 3 + corner]];
    }

    /// <summary>Returns the nearest triangle that a ray hits, or null if there is none within reach.</summary>
    /// <param name="any">True to return any triangle that the ray hits. That is faster.</param>
    public Triangle? Meet(Vector3 origin, Vector3 direction, float reach, out float distance, bool any = false)
    {
        const float nearlyZero = 1e-20f;        // dividing by it still gives a finite number
        int found = -1;
        distance = reach;
        var (from, along) = (Four.Of(origin), Four.Of(direction));
        var inverse = Four.Of(Vector3.One / new Vector3(
            direction.X == 0 ? nearlyZero : direction.X, direction.Y == 0 ? nearlyZero : direction.Y, direction.Z == 0 ? nearlyZero : direction.Z));
        Span<(int Inside, float Enter)> open = stackalloc (int, float)[_deepest * (Lanes - 1) + 1];
        open[0] = (_boxes.Length > 0 ? 0 : ~0, 0);
        for (int count = 1; count > 0;)
        {
            var (inside, begin) = open[--count];
            if (begin > distance)
                continue;
            if (inside < 0)
            {
                ref readonly var end = ref _triangles[~inside];
                int nearest = Nearest(end.All, from, along, ref distance);
                if (nearest < 0)
                    continue;
                found = end.First + nearest;
                if (any)
                    break;
                continue;
            }
            ref readonly var boxes = ref _boxes[inside];
            var (a, b) = ((boxes.Low - from) * inverse, (boxes.High - from) * inverse);
            var enter = Vector128.MaxNative(Vector128.MaxNative(Vector128.MinNative(a.X, b.X), Vector128.MinNative(a.Y, b.Y)),
                Vector128.MaxNative(Vector128.MinNative(a.Z, b.Z), Vector128<float>.Zero));
            var leave = Vector128.MinNative(Vector128.MinNative(Vector128.MaxNative(a.X, b.X), Vector128.MaxNative(a.Y, b.Y)),
                Vector128.MinNative(Vector128.MaxNative(a.Z, b.Z), Vector128.Create(distance)));
            int first = count;
            for (uint crossed = Vector128.LessThanOrEqual(enter, leave).ExtractMostSignificantBits(); crossed != 0; crossed &= crossed - 1)
            {
                int lane = BitOperations.TrailingZeroCount(crossed), at = count++;
                float its = enter[lane];
                for (; at > first && open[at - 1].Enter < its; at--)
                    open[at] = open[at - 1];
                open[at] = (boxes.Inside[lane], its);
            }
        }
        return found < 0 ? null : _sorted[found];
    }

    /// <summary>Does for four triangles what <see cref="Crosses"/> does for one. Returns the index of the nearest one that is hit, or −1.</summary>
    static int Nearest(in Triangles all, in Four origin, in Four direction, ref float distance)
    {
        var p = Four.Cross(direction, all.SideB);
        var determinant = Four.Dot(all.SideA, p);
        var inverse = Vector128<float>.One / determinant;
        var from = origin - all.Corner;
        var a = Four.Dot(from, p) * inverse;
        var q = Four.Cross(from, all.SideA);
        var b = Four.Dot(direction, q) * inverse;
        var distances = Four.Dot(all.SideB, q) * inverse;
        var met = Vector128.GreaterThanOrEqual(Vector128.Abs(determinant), Vector128.Create(1e-9f))
            & Vector128.GreaterThanOrEqual(Vector128.MinNative(a, b), Vector128<float>.Zero) & Vector128.LessThanOrEqual(a + b, Vector128<float>.One)
            & Vector128.GreaterThanOrEqual(distances, Vector128.Create(1e-4f)) & Vector128.LessThan(distances, Vector128.Create(distance));
        int nearest = -1;
        for (uint lanes = met.ExtractMostSignificantBits(); lanes != 0; lanes &= lanes - 1)
        {
            int lane = BitOperations.TrailingZeroCount(lanes);
            if (distances[lane] < distance)
                (nearest, distance) = (lane, distances[lane]);
        }
        return nearest;
    }

    /// <summary>Whether a ray hits a triangle within the distance. If so, sets the distance to that of the hit. Uses the Möller–Trumbore algorithm.</summary>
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
        float toHit = Vector3.Dot(triangle.SideB, q) / determinant;
        bool isBeside = a < 0 || b < 0 || a + b > 1;
        if (isBeside || toHit < 1e-4f || toHit >= distance)
            return false;
        distance = toHit;
        return true;
    }

    /// <summary>Divides triangles into smaller and smaller groups, until each group has at most four.</summary>
    int Cut(int first, int count, int depth)
    {
        _deepest = Math.Max(_deepest, depth);
        if (count <= Lanes)
        {
            var all = new Triangle[Lanes];          // unset triangles have no area, so that no ray hits them
            _sorted.AsSpan(first, count).CopyTo(all);
            _ends.Add((first, new(FourOf(all, static triangle => triangle.Corner), FourOf(all, static triangle => triangle.SideA), FourOf(all, static triangle => triangle.SideB))));
            return ~(_ends.Count - 1);
        }
        int half = Half(first, count), box = _cut.Count;
        int low = half > Lanes ? Half(first, half) : half, high = count - half > Lanes ? Half(first + half, count - half) : count - half;
        _cut.Add(default);
        Span<int> counts = [low, half - low, high, count - half - high], inside = stackalloc int[Lanes];
        var bounds = new Bounds[Lanes];
        for (int i = 0; i < Lanes; i++)
        {
            (bounds[i], inside[i]) = counts[i] > 0 ? (BoundsOf(first, counts[i]), Cut(first, counts[i], depth + 1)) : (Bounds.OutOfReach, 0);
            first += counts[i];
        }
        _cut[box] = new(FourOf(bounds, static bounds => bounds.Low), FourOf(bounds, static bounds => bounds.High), Vector128.Create<int>(inside));
        return box;
    }

    static Four FourOf<T>(T[] all, Func<T, Vector3> part) => Four.Of(Array.ConvertAll(all, each => part(each)));

    Bounds BoundsOf(int first, int count)
    {
        var bounds = Bounds.Nothing;
        foreach (ref readonly var triangle in _sorted.AsSpan(first, count))
            bounds = bounds.With(triangle);
        return bounds;
    }

    /// <summary>Sorts triangles along the longest side of their box, and divides them into two parts. Returns how many are in the first part.</summary>
    int Half(int first, int count)
    {
        var size = BoundsOf(first, count).Size;
        int axis = size.X > size.Y && size.X > size.Z ? 0 : size.Y > size.Z ? 1 : 2;
        var triangles = _sorted.AsSpan(first, count);
        var middles = new float[count];
        for (int i = 0; i < count; i++)
            middles[i] = triangles[i].Middle[axis];
        middles.AsSpan().Sort(triangles);
        return BestCut(triangles);
    }

    /// <summary>Returns how many sorted triangles to put into the first box. A box with a large surface is hit more often, so it should contain few.</summary>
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
