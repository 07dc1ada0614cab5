// Skips invisible triangles before they are drawn. This is faster on computers without a graphics card.
using System.Runtime.Intrinsics;

namespace Korvel.Desktop;

sealed class TriangleSieve
{
    /// <summary>OpenGL rounds the position of each corner of a triangle to this fraction of a pixel.</summary>
    const float Grid = 1 / 64f;

    readonly uint[] _indices, _kept;

    /// <summary>The plane of each triangle: the direction that it faces, and its distance from the origin.</summary>
    readonly float[] _x, _y, _z, _distance;

    /// <summary>Nine arrays: x, y and z of the first, second and third corner of each triangle.</summary>
    readonly float[][] _corners = new float[9][];
    int _count;

    public TriangleSieve(Mesh mesh)
    {
        int triangles = mesh.Indices.Length / 3, room = triangles + Vector256<float>.Count;
        _indices = mesh.Indices;
        _kept = new uint[mesh.Indices.Length];
        _x = new float[room];
        _y = new float[room];
        _z = new float[room];
        _distance = new float[room];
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
            _x[i] = normal.X;
            _y[i] = normal.Y;
            _z[i] = normal.Z;
            _distance[i] = Vector3.Dot(normal, a.Position);
            SetCorner(i, 0, a.Position);
            SetCorner(i, 1, b.Position);
            SetCorner(i, 2, c.Position);
        }
    }

    void SetCorner(int triangle, int corner, Vector3 position)
    {
        for (int axis = 0; axis < 3; axis++)
            _corners[corner * 3 + axis][triangle] = position[axis];
    }

    /// <summary>The vertex indices of all triangles that were not skipped, three for each.</summary>
    public ReadOnlySpan<uint> Kept => _kept.AsSpan(0, _count);

    public void Begin() => _count = 0;

    /// <summary>Tests some triangles of the mesh, and adds the visible ones to <see cref="Kept"/>.</summary>
    /// <param name="first">Where the first triangle begins in the mesh's vertex indices.</param>
    /// <param name="count">Number of vertex indices to test: three for each triangle.</param>
    /// <param name="eye">Position of the camera, relative to the mesh.</param>
    /// <param name="toScreen">Converts positions relative to the mesh into positions on the screen.</param>
    /// <param name="size">Size of the framebuffer in pixels.</param>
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

    /// <summary>Tests eight triangles at once. Returns a bit for each: 1 if the triangle is invisible.</summary>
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

        // Only triangles that are completely in front of the camera have valid positions on the screen.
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

        // Whether triangles are so narrow that they lie between the centres of two pixels.
        static Vector256<float> IsBetween(Vector256<float> a, Vector256<float> b, Vector256<float> c, float size)
        {
            var middle = Vector256.Create(size / 2 - 0.5f);     // the centre of pixel n is at n + 0.5
            var low = Vector256.Min(a, Vector256.Min(b, c)) * (size / 2) + middle - Vector256.Create(Grid);
            var high = Vector256.Max(a, Vector256.Max(b, c)) * (size / 2) + middle + Vector256.Create(Grid);
            return Vector256.Equals(Vector256.Floor(low), Vector256.Floor(high));
        }
    }

    static Vector256<float> Load(float[] values, int at) => Vector256.LoadUnsafe(ref values[at]);
}
