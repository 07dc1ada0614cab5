// Picks the triangles that face the eye. A graphics card does that by itself; without one each triangle costs more than this
// whole sieve, and half of them look away.
using System.Runtime.Intrinsics;

namespace Korvel.Desktop;

sealed class TriangleSieve
{
    readonly uint[] _indices, _kept;

    /// <summary>The planes of the triangles: normal, and distance from the origin along it.</summary>
    readonly float[] _x, _y, _z, _distance;
    int _count;

    public TriangleSieve(Mesh mesh)
    {
        int triangles = mesh.Indices.Length / 3, room = triangles + Vector256<float>.Count;
        (_indices, _kept) = (mesh.Indices, new uint[mesh.Indices.Length]);
        (_x, _y, _z, _distance) = (new float[room], new float[room], new float[room], new float[room]);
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
        }
    }

    /// <summary>Three numbers of vertices for each triangle.</summary>
    public ReadOnlySpan<uint> Kept => _kept.AsSpan(0, _count);

    public void Begin() => _count = 0;

    /// <param name="first">Of the mesh's indices, as <paramref name="count"/>.</param>
    /// <param name="eye">In the frame of these triangles.</param>
    public void Add(int first, int count, Vector3 eye)
    {
        var (x, y, z) = (Vector256.Create(eye.X), Vector256.Create(eye.Y), Vector256.Create(eye.Z));
        int end = (first + count) / 3;
        for (int i = first / 3; i < end; i += Vector256<float>.Count)
        {
            var toward = Load(_x, i) * x + Load(_y, i) * y + Load(_z, i) * z;
            uint facing = Vector256.GreaterThan(toward, Load(_distance, i)).ExtractMostSignificantBits();
            if (end - i < Vector256<float>.Count)
                facing &= (1u << (end - i)) - 1;
            for (; facing != 0; facing &= facing - 1)
            {
                int triangle = (i + BitOperations.TrailingZeroCount(facing)) * 3;
                _kept[_count] = _indices[triangle];
                _kept[_count + 1] = _indices[triangle + 1];
                _kept[_count + 2] = _indices[triangle + 2];
                _count += 3;
            }
        }

        static Vector256<float> Load(float[] values, int at) => Vector256.LoadUnsafe(ref values[at]);
    }
}
