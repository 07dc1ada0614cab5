// Picks the triangles that can be seen: they face the eye, lie in the picture and cover the middle of a pixel. A graphics card
// does that by itself; without one each triangle costs more than this whole sieve, and most of them fail. The picture stays
// the same, pixel by pixel.
using System.Runtime.Intrinsics;

namespace Korvel.Desktop;

sealed class TriangleSieve
{
    /// <summary>Pixels. Corners are moved to a fine grid before they are drawn, so a near miss may be a hit.</summary>
    const float Grid = 1 / 64f;

    readonly uint[] _indices, _kept;

    /// <summary>The planes of the triangles: normal, and distance from the origin along it.</summary>
    readonly float[] _x, _y, _z, _distance;

    /// <summary>The corners: x, y and z of the first, then of the second and third.</summary>
    readonly float[][] _corners = new float[9][];
    int _count;

    public TriangleSieve(Mesh mesh)
    {
        int triangles = mesh.Indices.Length / 3, room = triangles + Vector256<float>.Count;
        (_indices, _kept) = (mesh.Indices, new uint[mesh.Indices.Length]);
        (_x, _y, _z, _distance) = (new float[room], new float[room], new float[room], new float[room]);
        for (int i = 0; i < _corners.Length; i++)
            _corners[i] = new float[room];
        for (int i = 0; i < triangles; i++)
        {
            ref readonly var a = ref mesh.Vertices[_indices[i * 3]];
            ref readonly var b = ref mesh.Vertices[_indices[i * 3 + 1]];
            ref readonly var c = ref mesh.Vertices[_indices[i * 3 + 2]];
            var normal = Vector3.Cross(b.Position - a.Position, c.Position - a.Position);
            if (Vector3.Dot(normal, a.Normal + b.Normal + c.Normal) < 0)
                normal = -normal;
            normal = normal.Normalized();
            (_x[i], _y[i], _z[i], _distance[i]) = (normal.X, normal.Y, normal.Z, Vector3.Dot(normal, a.Position));
            (_corners[0][i], _corners[1][i], _corners[2][i]) = (a.Position.X, a.Position.Y, a.Position.Z);
            (_corners[3][i], _corners[4][i], _corners[5][i]) = (b.Position.X, b.Position.Y, b.Position.Z);
            (_corners[6][i], _corners[7][i], _corners[8][i]) = (c.Position.X, c.Position.Y, c.Position.Z);
        }
    }

    /// <summary>Three numbers of vertices for each triangle.</summary>
    public ReadOnlySpan<uint> Kept => _kept.AsSpan(0, _count);

    public void Begin() => _count = 0;

    /// <param name="first">Of the mesh's indices, as <paramref name="count"/>.</param>
    /// <param name="eye">In the frame of these triangles.</param>
    /// <param name="toScreen">From their frame.</param>
    /// <param name="size">Of the picture, in pixels.</param>
    public void Add(int first, int count, Vector3 eye, in Matrix4x4 toScreen, Vector2 size)
    {
        var (x, y, z) = (Vector256.Create(eye.X), Vector256.Create(eye.Y), Vector256.Create(eye.Z));
        int end = (first + count) / 3;
        for (int i = first / 3; i < end; i += Vector256<float>.Count)
        {
            var toward = Load(_x, i) * x + Load(_y, i) * y + Load(_z, i) * z;
            uint seen = Vector256.GreaterThan(toward, Load(_distance, i)).ExtractMostSignificantBits();
            if (end - i < Vector256<float>.Count)
                seen &= (1u << (end - i)) - 1;
            if (seen != 0)
                seen &= ~Missed(i, toScreen, size);
            for (; seen != 0; seen &= seen - 1)
            {
                int triangle = (i + BitOperations.TrailingZeroCount(seen)) * 3;
                _kept[_count] = _indices[triangle];
                _kept[_count + 1] = _indices[triangle + 1];
                _kept[_count + 2] = _indices[triangle + 2];
                _count += 3;
            }
        }
    }

    /// <summary>Returns a bit for each of eight triangles that lies beyond one edge of the picture, or between the middles of pixels.</summary>
    uint Missed(int at, in Matrix4x4 toScreen, Vector2 size)
    {
        var (ax, ay, aw) = Project(0, toScreen);
        var (bx, by, bw) = Project(3, toScreen);
        var (cx, cy, cw) = Project(6, toScreen);
        var behind = Vector256.LessThan(Vector256.Max(aw, Vector256.Max(bw, cw)), Vector256<float>.Zero);
        var beyond = behind
            | Vector256.LessThan(Vector256.Max(ax + aw, Vector256.Max(bx + bw, cx + cw)), Vector256<float>.Zero)
            | Vector256.LessThan(Vector256.Max(aw - ax, Vector256.Max(bw - bx, cw - cx)), Vector256<float>.Zero)
            | Vector256.LessThan(Vector256.Max(ay + aw, Vector256.Max(by + bw, cy + cw)), Vector256<float>.Zero)
            | Vector256.LessThan(Vector256.Max(aw - ay, Vector256.Max(bw - by, cw - cy)), Vector256<float>.Zero);

        // Only what lies wholly ahead can be found among the pixels.
        var ahead = Vector256.GreaterThan(Vector256.Min(aw, Vector256.Min(bw, cw)), Vector256.Create(0.01f));
        var between = ahead & (IsBetween(ax / aw, bx / bw, cx / cw, size.X) | IsBetween(ay / aw, by / bw, cy / cw, size.Y));
        return (beyond | between).ExtractMostSignificantBits();

        (Vector256<float> X, Vector256<float> Y, Vector256<float> W) Project(int corner, in Matrix4x4 m)
        {
            var (x, y, z) = (Load(_corners[corner], at), Load(_corners[corner + 1], at), Load(_corners[corner + 2], at));
            return (x * m.M11 + y * m.M21 + z * m.M31 + Vector256.Create(m.M41),
                x * m.M12 + y * m.M22 + z * m.M32 + Vector256.Create(m.M42),
                x * m.M14 + y * m.M24 + z * m.M34 + Vector256.Create(m.M44));
        }

        // The middle of pixel n lies at n + 0.5.
        static Vector256<float> IsBetween(Vector256<float> a, Vector256<float> b, Vector256<float> c, float size)
        {
            var middle = Vector256.Create(size / 2 - 0.5f);
            var low = Vector256.Min(a, Vector256.Min(b, c)) * (size / 2) + middle - Vector256.Create(Grid);
            var high = Vector256.Max(a, Vector256.Max(b, c)) * (size / 2) + middle + Vector256.Create(Grid);
            return Vector256.Equals(Vector256.Floor(low), Vector256.Floor(high));
        }
    }

    static Vector256<float> Load(float[] values, int at) => Vector256.LoadUnsafe(ref values[at]);
}
