// Collects triangles. Its other files: .Solids and .Outlines make solids of them, .Normals joins them into a mesh.
namespace Korvel.Engine.Shapes;

/// <summary>How the next solid is drawn. Copy it before a change and put it back afterwards.</summary>
public record struct Brush()
{
    public Matrix4x4 Frame = Matrix4x4.Identity;
    public Vector3 Color = Vector3.One;
    public float Gloss = 0.1f;
    public float Glow = 0;
    public float Detail = 0.5f;          // how much of the detail texture's grain and stains shows
    public float EdgeLight = 1.14f;     // bevels are painted that much lighter than their face
    public int Bone = 0;

    // The longest side of a cell of a flat face. Light is baked into corners, so near ground needs small cells.
    public float Cell = 99;

    // 1: fewer sides, and no bevels under 16 mm. 2: half the sides and no bevels, for what is far away. 3: four sides, for shadows.
    public int Coarse = 0;

    // What a table last said about that: whoever only wants boxes begins with more.
    public int GivenCoarse = 0;

    // Light and dark patches over large grounds.
    public Func<Vector3, float>? Patches = null;
}

public sealed partial class MeshBuilder
{
    record struct Corner(Vector3 Position, Vector2 Texture, uint Color, uint Material, int Solid, Vector3 Face);

    readonly List<Corner> corners = [];
    readonly List<(int End, Vector3 Origin)> groups = [];
    int solid;      // number of the solid that is being drawn; each is smoothed for itself

    public Brush Brush = new();

    /// <summary>Everything is drawn at least as coarsely as this, and with cells that are so many times as long.</summary>
    public int LeastCoarse { get; init; }
    public float CellLength { get; init; } = 1;

    /// <summary>A thing by itself: what lies on bones keeps their frames, but does not move with them.</summary>
    public bool IsStiff { get; init; }

    /// <summary>Solids that are smaller than this are left out, unless they glow.</summary>
    public float SmallestSolid { get; init; }

    /// <summary>Whether nothing is added for now. What is left out in a coarse mesh still takes its share of chance, so that all else keeps its color.</summary>
    internal bool IsMuted { get; set; }

    internal int Coarse => Math.Max(Brush.Coarse, LeastCoarse);

    /// <summary>The corners since the last call belong to something that stands here; it is the same at every coarseness.</summary>
    internal void EndGroup(Vector3 origin) => groups.Add((corners.Count, origin));

    /// <summary>Returns for each triangle where the thing stands that it belongs to.</summary>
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

    /// <summary>Three for each triangle.</summary>
    internal Vector3[] Points() => [.. corners.Select(static corner => corner.Position)];

    /// <summary>The box around all corners from one on, in a frame.</summary>
    internal Engine.Box BoundsSince(int first, Matrix4x4 frame)
    {
        var box = Engine.Box.Empty;
        if (Matrix4x4.Invert(frame, out var back))
            for (int i = first; i < corners.Count; i++)
                box = box.Including(Vector3.Transform(corners[i].Position, back));
        return box;
    }

    /// <summary>Draws from now on in a frame within the present one.</summary>
    public void Move(Matrix4x4 frame) => Brush.Frame = frame * Brush.Frame;

    /// <summary>A parallelogram that is a solid of its own, so that its rim stays sharp.</summary>
    public void Sheet(Vector3 corner, Vector3 across, Vector3 up)
    {
        solid++;
        Patch(corner, across, up, Brush.Color);
    }

    /// <summary>Flat parts of one solid that look up.</summary>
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

    /// <summary>A part of a texture, upright and looking along z.</summary>
    public void Picture(Vector2 size, Vector2 low, Vector2 high)
    {
        // Unfold lays a point on x and y on the same point of the texture. So the part is drawn where it lies in the texture
        // and then moved and stretched; textures count downwards, hence the minus.
        var before = Brush;
        var (middle, part) = ((low + high) / 2, high - low);
        Move(Matrix4x4.CreateTranslation(-middle.X, -middle.Y, 0)
            * Matrix4x4.CreateScale(size.X / part.X, -size.Y / part.Y, 1));
        Sheet(new(low, 0), new(part.X, 0, 0), new(0, part.Y, 0));
        Brush = before;
    }

    /// <summary>A flat parallelogram that looks along across x up, cut into cells.</summary>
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
            (b, c, colorB, colorC) = (c, b, colorC, colorB);
        var normal = Vector3.Cross(b - a, c - a);
        var face = Vector3.Cross(Moved(b) - Moved(a), Moved(c) - Moved(a));
        if (normal.LengthSquared() < 1e-14f || face.LengthSquared() < 1e-30f)
            return;     // where there is no bevel, for example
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

    /// <summary>Textures are laid on flat, seen along the axis that the face looks at most.</summary>
    static Vector2 Unfold(Vector3 point, Vector3 normal)
    {
        var facing = Vector3.Abs(normal);
        return facing.X > facing.Y && facing.X > facing.Z ? new(point.Z, point.Y)
            : facing.Y > facing.Z ? new(point.X, point.Z)
            : new(point.X, point.Y);
    }
}
