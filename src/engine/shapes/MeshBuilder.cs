// Collects triangles for a mesh. MeshBuilder.Solids.cs and MeshBuilder.Outlines.cs draw solids, and MeshBuilder.Normals.cs builds the mesh.
namespace Korvel.Engine.Shapes;

/// <summary>How the next solid is drawn. Save a copy before you change the brush, and restore it afterwards.</summary>
public record struct Brush()
{
    public Matrix4x4 Frame = Matrix4x4.Identity;        // position, rotation and scale of the solids
    public Vector3 Color = Vector3.One;
    public float Gloss = 0.1f;
    public float Glow = 0;
    public float Detail = 0.5f;          // how strongly scratches and stains show
    public float EdgeLight = 1.14f;     // brightness of bevelled edges, relative to the faces beside them
    public int Bone = 0;

    // Metres between the points at which light is calculated. Small distances show finer shadows.
    public float Cell = 99;

    // Level of detail. 0: everything. 1: fewer sides, and no bevels under 16 mm. 2:
    // half the sides and no bevels, for what is far away. 3: four sides, for shadows.
    public int Coarse = 0;

    // The number after the word "coarse" in a content table, or 0 if there is none. Higher numbers mean fewer triangles.
    public int GivenCoarse = 0;

    // Returns the brightness at a position, so that a large area of ground has light and dark patches.
    public Func<Vector3, float>? Patches = null;
}

public sealed partial class MeshBuilder
{
    record struct Corner(Vector3 Position, Vector2 Texture, uint Color, uint Material, int Solid, Vector3 Face);

    readonly List<Corner> corners = [];
    readonly List<(int End, Vector3 Origin)> groups = [];
    int solid;      // number of the current solid; only triangles of the same solid are smoothed together

    public Brush Brush = new();

    /// <summary>Minimum for <see cref="Brush.Coarse"/>. Higher numbers mean fewer triangles.</summary>
    public int LeastCoarse { get; init; }

    /// <summary>Factor for <see cref="Brush.Cell"/>, the distance between the points at which light is calculated.</summary>
    public float CellLength { get; init; } = 1;

    /// <summary>Whether the mesh is rigid: no part of it moves with a bone.</summary>
    public bool IsStiff { get; init; }

    /// <summary>Size in metres below which solids are left out, unless they glow.</summary>
    public float SmallestSolid { get; init; }

    /// <summary>Whether new solids are left out of the mesh. They still use up random numbers, so that later solids keep their colors.</summary>
    internal bool IsMuted { get; set; }

    internal int Coarse => Math.Max(Brush.Coarse, LeastCoarse);

    /// <summary>Groups all triangles since the last call as one object, such as a crate.</summary>
    /// <param name="origin">Position of the object, the same at every level of detail.</param>
    internal void EndGroup(Vector3 origin) => groups.Add((corners.Count, origin));

    /// <summary>Returns, for each triangle, the position of the object that it belongs to: see <see cref="EndGroup"/>.</summary>
    public IEnumerable<Vector3> Origins()
    {
        int triangle = 0;
        foreach (var (end, origin) in groups)
            for (; triangle < end / 3; triangle++)
                yield return origin;
        for (; triangle < corners.Count / 3; triangle++)
            yield return corners[triangle * 3].Position;
    }

    internal int Corners => corners.Count;

    /// <summary>Returns the corners of all triangles, three for each.</summary>
    internal Vector3[] Points() => [.. corners.Select(static corner => corner.Position)];

    /// <summary>Returns the box around the newest triangles, in the coordinates of <paramref name="frame"/>.</summary>
    /// <param name="first">The value of <see cref="Corners"/> before these triangles were drawn.</param>
    internal Engine.Box BoundsSince(int first, Matrix4x4 frame)
    {
        var box = Engine.Box.Empty;
        if (Matrix4x4.Invert(frame, out var back))
            for (int i = first; i < corners.Count; i++)
                box = box.Including(Vector3.Transform(corners[i].Position, back));
        return box;
    }

    /// <summary>Moves, turns or scales everything that is drawn from now on.</summary>
    public void Move(Matrix4x4 frame) => Brush.Frame = frame * Brush.Frame;

    /// <summary>Draws a parallelogram as a solid of its own, so that its edges stay sharp.</summary>
    public void Sheet(Vector3 corner, Vector3 across, Vector3 up)
    {
        solid++;
        Patch(corner, across, up, Brush.Color);
    }

    /// <summary>Draws horizontal rectangles that face up.</summary>
    internal void Ground(IEnumerable<(Vector2 Low, Vector2 High)> parts)
    {
        solid++;
        foreach (var (low, high) in parts)
            Patch(new(low.X, 0, high.Y), new(high.X - low.X, 0, 0), new(0, 0, low.Y - high.Y), Brush.Color);
    }

    public void Quad(Vector3 a, Vector3 b, Vector3 c, Vector3 d)
    {
        solid++;
        Triangle(a, b, c, Brush.Color);
        Triangle(a, c, d, Brush.Color);
    }

    /// <summary>Draws an upright rectangle that faces z and shows a part of a texture.</summary>
    public void Picture(Vector2 size, Vector2 low, Vector2 high)
    {
        // The corners for Sheet() are also the texture coordinates, so Move() has to set the size of the rectangle.
        var before = Brush;
        var (middle, part) = ((low + high) / 2, high - low);
        Move(Matrix4x4.CreateTranslation(-middle.X, -middle.Y, 0)
            * Matrix4x4.CreateScale(size.X / part.X, -size.Y / part.Y, 1));
        Sheet(new(low, 0), new(part.X, 0, 0), new(0, part.Y, 0));
        Brush = before;
    }

    /// <summary>Draws a parallelogram that is divided into cells. It faces the cross product of its two sides.</summary>
    void Patch(Vector3 corner, Vector3 across, Vector3 up, Vector3 color)
    {
        int columns = Cells(across.Length()), rows = Cells(up.Length());
        (across, up) = (across / columns, up / rows);
        for (int column = 0; column < columns; column++)
        {
            for (int row = 0; row < rows; row++)
            {
                var low = corner + across * column + up * row;
                Triangle(low, low + across, low + across + up, color);
                Triangle(low, low + across + up, low + up, color);
            }
        }
    }

    int Cells(float length) => Math.Clamp((int)MathF.Ceiling(length / (Brush.Cell * CellLength)), 1, 60);

    void Triangle(Vector3 a, Vector3 b, Vector3 c, Vector3 color) => Triangle(a, b, c, color, color, color);

    void Triangle(Vector3 a, Vector3 b, Vector3 c, Vector3 colorA, Vector3 colorB, Vector3 colorC)
    {
        if (IsMuted)
            return;
        if (Brush.Frame.GetDeterminant() < 0)   // a mirrored frame turns triangles inside out
        {
            (b, c) = (c, b);
            (colorB, colorC) = (colorC, colorB);
        }
        var normal = Vector3.Cross(b - a, c - a);
        var face = Vector3.Cross(Moved(b) - Moved(a), Moved(c) - Moved(a));
        if (normal.LengthSquared() < 1e-14f || face.LengthSquared() < 1e-30f)
            return;     // a triangle without area, for example of a bevel without width
        uint material = Palette.Pack(Brush.Gloss, Brush.Glow, Brush.Detail, IsStiff ? 0 : Brush.Bone / 255f);
        Add(a, colorA);
        Add(b, colorB);
        Add(c, colorC);

        Vector3 Moved(Vector3 point) => Vector3.Transform(point, Brush.Frame);

        void Add(Vector3 point, Vector3 color)
        {
            var position = Moved(point);
            color *= Brush.Patches?.Invoke(position) ?? 1;
            corners.Add(new(position, Unfold(point, normal), Palette.Pack(color), material, solid, face));
        }
    }

    /// <summary>Returns two of the three coordinates of a point as texture coordinates. Leaves out the axis that is nearest to the normal.</summary>
    static Vector2 Unfold(Vector3 point, Vector3 normal)
    {
        var facing = Vector3.Abs(normal);
        return facing.X > facing.Y && facing.X > facing.Z ? new(point.Z, point.Y)
            : facing.Y > facing.Z ? new(point.X, point.Z)
            : new(point.X, point.Y);
    }
}
