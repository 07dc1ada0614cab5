// A mesh in the memory of the graphics card. A place is one mesh, cut into cells: those out of sight are left out, the
// others are drawn from near to far, so that most hidden pixels are never shaded.
using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

/// <summary>Triangles that stand above one square of ground.</summary>
readonly record struct Cell(int First, int Count, Vector3 Low, Vector3 High);

sealed unsafe class GpuMesh : IDisposable
{
    readonly uint _vertexArray, _vertices, _indices;
    readonly Cell[] _cells;
    readonly float[] _distances;
    readonly int[] _seen;

    public GpuMesh(Mesh mesh, params Cell[] cells)
    {
        Triangles = mesh.Indices.Length / 3;
        _cells = cells;
        _distances = new float[cells.Length];
        _seen = new int[cells.Length];
        _vertexArray = Rlgl.LoadVertexArray();
        Rlgl.EnableVertexArray(_vertexArray);
        fixed (void* data = mesh.Vertices)
            _vertices = Rlgl.LoadVertexBuffer(data, mesh.Vertices.Length * sizeof(Vertex), false);
        fixed (void* data = mesh.Indices)
            _indices = Rlgl.LoadVertexBufferElement(data, mesh.Indices.Length * sizeof(uint), false);
        Gl.Attributes(3, 3, 2, Gl.Bytes, Gl.Bytes, Gl.Bytes);
    }

    public int Triangles { get; }

    /// <summary>Triangles that all meshes together were drawn with so far.</summary>
    public static long Drawn { get; private set; }

    public void Draw()
    {
        Rlgl.EnableVertexArray(_vertexArray);
        Gl.DrawElements(Gl.Triangles, Triangles * 3, Gl.UnsignedInt, null);
        Drawn += Triangles;
    }

    public void DrawSeen(Vector3 eye, in Matrix4x4 toScreen)
    {
        int count = 0;
        for (int i = 0; i < _cells.Length; i++)
            if (IsSeen(_cells[i], toScreen))
            {
                _distances[count] = Vector3.DistanceSquared(eye, Vector3.Clamp(eye, _cells[i].Low, _cells[i].High));
                _seen[count++] = i;
            }
        _distances.AsSpan(0, count).Sort(_seen.AsSpan(0, count));
        Rlgl.EnableVertexArray(_vertexArray);
        for (int i = 0; i < count; i++)
        {
            ref readonly var cell = ref _cells[_seen[i]];
            Gl.DrawElements(Gl.Triangles, cell.Count, Gl.UnsignedInt, (void*)(cell.First * sizeof(uint)));
            Drawn += cell.Count / 3;
        }
    }

    public void Dispose()
    {
        Rlgl.UnloadVertexArray(_vertexArray);
        Rlgl.UnloadVertexBuffer(_vertices);
        Rlgl.UnloadVertexBuffer(_indices);
    }

    /// <summary>Sorts a mesh's triangles by the square of ground above which they lie.</summary>
    public static (Mesh Mesh, Cell[] Cells) Cut(Mesh mesh, float size)
    {
        var squares = new SortedDictionary<(int X, int Z), List<uint>>();
        for (int i = 0; i < mesh.Indices.Length; i += 3)
        {
            var corner = mesh.Vertices[mesh.Indices[i]].Position;
            var square = ((int)MathF.Floor(corner.X / size), (int)MathF.Floor(corner.Z / size));
            if (!squares.TryGetValue(square, out var indices))
                squares.Add(square, indices = []);
            indices.AddRange(mesh.Indices.AsSpan(i, 3));
        }
        var sorted = new List<uint>(mesh.Indices.Length);
        var cells = new List<Cell>();
        foreach (var indices in squares.Values)
        {
            var box = Box.Empty;
            foreach (uint index in indices)
                box = box.Including(mesh.Vertices[index].Position);
            cells.Add(new(sorted.Count, indices.Count, box.Min, box.Max));
            sorted.AddRange(indices);
        }
        return (mesh with { Indices = [.. sorted] }, [.. cells]);
    }

    /// <summary>False when all corners of a cell lie beyond the same edge of the picture, or behind the eye.</summary>
    static bool IsSeen(in Cell cell, in Matrix4x4 toScreen)
    {
        int left = 0, right = 0, below = 0, above = 0, behind = 0;
        for (int i = 0; i < 8; i++)
        {
            var corner = cell.Low + (cell.High - cell.Low) * new Vector3(i & 1, i >> 1 & 1, i >> 2);
            var place = Vector4.Transform(new Vector4(corner, 1), toScreen);
            left += place.X < -place.W ? 1 : 0;
            right += place.X > place.W ? 1 : 0;
            below += place.Y < -place.W ? 1 : 0;
            above += place.Y > place.W ? 1 : 0;
            behind += place.W < 0 ? 1 : 0;
        }
        return left < 8 && right < 8 && below < 8 && above < 8 && behind < 8;
    }
}
