// A mesh in the memory of the graphics card. The mesh of a place is divided into cells, so that invisible parts can be skipped.
using System.Runtime.InteropServices;
using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

/// <summary>The triangles above one square of ground. Without a graphics card, each square has a detailed cell and one with fewer triangles.</summary>
/// <param name="Middle">Centre of the square. The detailed cell is drawn when the camera is near it.</param>
/// <param name="Seen">Near for the detailed cell, Far for the one with fewer triangles, Everywhere if the square has only one cell.</param>
readonly record struct Cell(int First, int Count, Vector3 Low, Vector3 High, Vector3 Middle = default, SeenFrom Seen = SeenFrom.Everywhere);

enum SeenFrom { Everywhere, Near, Far }

sealed unsafe class GpuMesh : IDisposable
{
    /// <summary>Metres from the camera beyond which places are drawn with fewer triangles, on computers without a graphics card.</summary>
    const float NearDistance = 9;

    readonly uint _vertexArray;
    readonly int _vertexCount;
    uint _vertices, _indices, _keptIndices;
    readonly Cell[] _cells;
    readonly float[] _distances;
    readonly int[] _seen;
    readonly TriangleSieve? _sieve;
    readonly int[] _boneEnds;

    /// <summary>Everything that can be prepared on any thread before a mesh is copied to the graphics card.</summary>
    /// <param name="Sieve">Skips invisible triangles on computers without a graphics card. May be null.</param>
    /// <param name="BoneEnds">For each bone, the position in Mesh.Indices right after its last triangle. Empty for scenery.</param>
    public sealed record Parts(Mesh Mesh, Cell[] Cells, TriangleSieve? Sieve, int[] BoneEnds);

    public GpuMesh(Mesh mesh, params Cell[] cells) : this(OfPlace(mesh, cells)) { }

    /// <param name="isEmpty">True to copy the mesh to the graphics card later, with <see cref="Fill"/>.</param>
    public GpuMesh(Parts parts, bool isEmpty = false)
    {
        _cells = parts.Cells;
        _sieve = parts.Sieve;
        _boneEnds = parts.BoneEnds;
        (Triangles, _vertexCount) = (parts.Mesh.Indices.Length / 3, parts.Mesh.Vertices.Length);
        _distances = new float[_cells.Length];
        _seen = new int[_cells.Length];
        _vertexArray = Rlgl.LoadVertexArray();
        if (isEmpty)
            return;
        foreach (bool _ in Fill(parts.Mesh))
        {
        }
    }

    /// <summary>Copies the mesh to the graphics card in small steps, so that the caller can spread them over several frames.</summary>
    /// <param name="reserved">Memory from <see cref="Reserve"/>, or 0 to reserve it now.</param>
    public IEnumerable<bool> Fill(Mesh mesh, uint reserved = 0)
    {
        Rlgl.EnableVertexArray(_vertexArray);
        _vertices = reserved != 0 ? reserved : NewVertices(mesh.Vertices.Length);
        Rlgl.EnableVertexBuffer(_vertices);
        Gl.Attributes(3, 3, 2, Gl.Bytes, Gl.Bytes, Gl.Bytes);
        yield return true;
        int most = PieceWork.Piece / Marshal.SizeOf<Vertex>();
        for (int at = 0; at < mesh.Vertices.Length; at += most)
        {
            CopyVertices(mesh.Vertices.AsSpan(at, Math.Min(most, mesh.Vertices.Length - at)), at);
            yield return true;
        }
        if (_sieve != null)
        {
            _keptIndices = NewIndices(mesh.Indices.Length, isChanging: true);
            yield return true;
        }
        if (_sieve != null && _cells.Length > 0)
            yield break;                // without a graphics card, places are drawn with _keptIndices, so _indices is not needed
        _indices = NewIndices(mesh.Indices.Length, isChanging: false);
        yield return true;
        most = PieceWork.Piece / sizeof(uint);
        for (int at = 0; at < mesh.Indices.Length; at += most)
        {
            CopyIndices(mesh.Indices.AsSpan(at, Math.Min(most, mesh.Indices.Length - at)), at);
            yield return true;
        }
    }

    /// <summary>Reserves memory for a copy of the vertices with different light. Pass the result to <see cref="Fill"/>.</summary>
    public uint Reserve() => NewVertices(_vertexCount);

    static uint NewVertices(int count) => Rlgl.LoadVertexBuffer(null, count * sizeof(Vertex), false);

    /// <summary>Creates a buffer for indices, and connects it to the vertex array of this mesh.</summary>
    uint NewIndices(int count, bool isChanging)
    {
        Rlgl.EnableVertexArray(_vertexArray);
        uint indices = Rlgl.LoadVertexBufferElement(null, count * sizeof(uint), isChanging);
        Rlgl.DisableVertexArray();
        return indices;
    }

    void CopyVertices(ReadOnlySpan<Vertex> vertices, int at)
    {
        fixed (void* data = vertices)
            Rlgl.UpdateVertexBuffer(_vertices, data, vertices.Length * sizeof(Vertex), at * sizeof(Vertex));
    }

    void CopyIndices(ReadOnlySpan<uint> indices, int at)
    {
        Rlgl.EnableVertexArray(_vertexArray);
        fixed (void* data = indices)
            Rlgl.UpdateVertexBufferElements(_indices, data, indices.Length * sizeof(uint), at * sizeof(uint));
        Rlgl.DisableVertexArray();
    }

    public static Parts OfPlace(Mesh mesh, Cell[] cells)
    {
        // SeenFrom.Near and SeenFrom.Far are used only for computers without a graphics card.
        bool isForSoftware = cells is [{ Seen: not SeenFrom.Everywhere }, ..];
        return new(mesh, cells, isForSoftware ? new TriangleSieve(mesh) : null, []);
    }

    /// <summary>Sorts the triangles of a figure or an object by bone, as DrawSeen needs them.</summary>
    public static Parts OfBody(Mesh mesh)
    {
        int count = mesh.Indices.Length / 3;
        int[] bones = [.. Enumerable.Range(0, count).Select(triangle => (int)(mesh.Vertices[mesh.Indices[triangle * 3]].Material >> 24))];
        uint[] sorted = [.. Enumerable.Range(0, count).OrderBy(triangle => bones[triangle]).SelectMany(triangle => mesh.Indices[(triangle * 3)..(triangle * 3 + 3)])];
        int[] ends = [.. Enumerable.Range(0, bones.Max() + 1).Select(bone => bones.Count(other => other <= bone) * 3)];
        mesh = mesh with { Indices = sorted };
        return new(mesh, [], new TriangleSieve(mesh), ends);
    }

    /// <summary>Replaces the vertices by new ones that contain baked light.</summary>
    public void Renew(Vertex[] vertices) => CopyVertices(vertices, 0);

    public int Triangles { get; }

    /// <summary>Number of triangles that were drawn since the start, for all meshes together.</summary>
    public static long Drawn { get; private set; }

    public void Draw()
    {
        Rlgl.EnableVertexArray(_vertexArray);
        if (_sieve != null)
            Rlgl.EnableVertexBufferElement(_indices);
        Gl.DrawElements(Gl.Triangles, Triangles * 3, Gl.UnsignedInt, null);
        Drawn += Triangles;
    }

    /// <summary>Draws only the visible triangles of a figure or an object. This is for computers without a graphics card.</summary>
    /// <param name="size">Size of the framebuffer in pixels.</param>
    public void DrawSeen(Vector3 eye, in Matrix4x4 toScreen, Vector2 size, ReadOnlySpan<Matrix4x4> bones)
    {
        _sieve!.Begin();
        int first = 0;
        for (int bone = 0; bone < _boneEnds.Length; bone++)
        {
            int count = _boneEnds[bone] - first;
            if (count > 0 && Matrix4x4.Invert(bones[bone], out var back))
                _sieve.Add(first, count, Vector3.Transform(eye, back), bones[bone] * toScreen, size);
            first = _boneEnds[bone];
        }
        DrawKept();
    }

    /// <summary>Draws the visible cells of a place, from near to far.</summary>
    /// <param name="eye">Position of the camera. For shadows, a far point in the direction of the sun.</param>
    /// <param name="size">Size of the framebuffer in pixels.</param>
    /// <param name="isCoarse">True to draw everything with fewer triangles, even close to the camera.</param>
    public void DrawSeen(Vector3 eye, in Matrix4x4 toScreen, Vector2 size, bool isCoarse = false)
    {
        int count = 0;
        for (int i = 0; i < _cells.Length; i++)
            if (IsWanted(_cells[i], eye, isCoarse) && IsSeen(_cells[i], toScreen))
            {
                _distances[count] = Vector3.DistanceSquared(eye, Vector3.Clamp(eye, _cells[i].Low, _cells[i].High));
                _seen[count++] = i;
            }
        _distances.AsSpan(0, count).Sort(_seen.AsSpan(0, count));
        if (_sieve != null)
        {
            DrawSieved(_seen.AsSpan(0, count), eye, toScreen, size);
            return;
        }
        Rlgl.EnableVertexArray(_vertexArray);
        for (int i = 0; i < count; i++)
        {
            ref readonly var cell = ref _cells[_seen[i]];
            Gl.DrawElements(Gl.Triangles, cell.Count, Gl.UnsignedInt, (void*)(cell.First * sizeof(uint)));
            Drawn += cell.Count / 3;
        }
    }

    static bool IsWanted(in Cell cell, Vector3 eye, bool isCoarse)
    {
        if (cell.Seen == SeenFrom.Everywhere)
            return true;
        bool isNear = !isCoarse && Vector3.DistanceSquared(cell.Middle, eye with { Y = cell.Middle.Y }) < NearDistance * NearDistance;
        return isNear == (cell.Seen == SeenFrom.Near);
    }

    void DrawSieved(ReadOnlySpan<int> cells, Vector3 eye, in Matrix4x4 toScreen, Vector2 size)
    {
        _sieve!.Begin();
        foreach (int cell in cells)
            _sieve.Add(_cells[cell].First, _cells[cell].Count, eye, toScreen, size);
        DrawKept();
    }

    void DrawKept()
    {
        var kept = _sieve!.Kept;
        if (kept.Length == 0)
            return;
        Rlgl.EnableVertexArray(_vertexArray);
        fixed (void* data = kept)
            Rlgl.UpdateVertexBufferElements(_keptIndices, data, kept.Length * sizeof(uint), 0);
        Gl.DrawElements(Gl.Triangles, kept.Length, Gl.UnsignedInt, null);
        Drawn += kept.Length / 3;
    }

    public void Dispose()
    {
        Rlgl.UnloadVertexArray(_vertexArray);
        Rlgl.UnloadVertexBuffer(_vertices);
        Rlgl.UnloadVertexBuffer(_indices);
        if (_sieve != null)
            Rlgl.UnloadVertexBuffer(_keptIndices);
    }

    /// <summary>Divides a mesh into cells, one for each square of the ground.</summary>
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
            cells.Add(Take(indices, mesh.Vertices, sorted));
        return (mesh with { Indices = [.. sorted] }, [.. cells]);
    }

    /// <summary>Joins a detailed and a simplified mesh of a place, and divides both into cells.</summary>
    /// <param name="nearOrigins">For each triangle, the position of the object that it belongs to.</param>
    public static (Mesh Mesh, Cell[] Cells) Join(Mesh near, Vector3[] nearOrigins, Mesh far, Vector3[] farOrigins, float size)
    {
        var squares = new SortedDictionary<(int X, int Z, SeenFrom Seen), List<uint>>();
        Sort(near, nearOrigins, SeenFrom.Near, 0);
        Sort(far, farOrigins, SeenFrom.Far, near.Vertices.Length);
        Vertex[] vertices = [.. near.Vertices, .. far.Vertices];
        var sorted = new List<uint>(near.Indices.Length + far.Indices.Length);
        var cells = new List<Cell>();
        foreach (var (square, indices) in squares)
            cells.Add(Take(indices, vertices, sorted) with { Middle = new((square.X + 0.5f) * size, 0, (square.Z + 0.5f) * size), Seen = square.Seen });
        return (new(vertices, [.. sorted]), [.. cells]);

        void Sort(Mesh mesh, Vector3[] origins, SeenFrom seen, int first)
        {
            for (int i = 0; i < mesh.Indices.Length; i++)
            {
                var middle = origins[i / 3];
                var square = ((int)MathF.Floor(middle.X / size), (int)MathF.Floor(middle.Z / size), seen);
                if (!squares.TryGetValue(square, out var indices))
                    squares.Add(square, indices = []);
                indices.Add(mesh.Indices[i] + (uint)first);
            }
        }
    }

    /// <summary>Appends triangles to <paramref name="sorted"/>, and returns a cell that contains them.</summary>
    static Cell Take(List<uint> indices, Vertex[] vertices, List<uint> sorted)
    {
        var box = Box.Empty;
        foreach (uint index in indices)
            box = box.Including(vertices[index].Position);
        sorted.AddRange(indices);
        return new(sorted.Count - indices.Count, indices.Count, box.Min, box.Max);
    }

    static bool IsSeen(in Cell cell, in Matrix4x4 toScreen) => IsSeen(cell.Low, cell.High, toScreen);

    public static bool IsSeen(Vector3 low, Vector3 high, in Matrix4x4 toScreen)
    {
        int left = 0, right = 0, below = 0, above = 0, behind = 0;
        for (int i = 0; i < 8; i++)
        {
            var corner = low + (high - low) * new Vector3(i & 1, i >> 1 & 1, i >> 2);
            var projected = Vector4.Transform(new Vector4(corner, 1), toScreen);
            left += projected.X < -projected.W ? 1 : 0;
            right += projected.X > projected.W ? 1 : 0;
            below += projected.Y < -projected.W ? 1 : 0;
            above += projected.Y > projected.W ? 1 : 0;
            behind += projected.W < 0 ? 1 : 0;
        }
        return left < 8 && right < 8 && below < 8 && above < 8 && behind < 8;
    }
}
