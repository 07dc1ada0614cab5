using Korvel.Engine.Shapes;

namespace Korvel.Engine;

/// <summary>Numbers and colors by name, such as "_BaseColor", that a renderer is drawn with. It can be a file below "assets".</summary>
public sealed class Material : DataAsset
{
    [Authored] Dictionary<string, float> _floats = [];
    [Authored] Dictionary<string, Color> _colors = [];

    /// <summary>Moves the grain of the surface along it: belts run, water flows.</summary>
    [Authored] public Vector2 MainOffset;

    public float GetFloat(string name) => _floats.GetValueOrDefault(name);

    public void SetFloat(string name, float value) => _floats[name] = value;

    public Color GetColor(string name) => _colors.GetValueOrDefault(name);

    public void SetColor(string name, Color value) => _colors[name] = value;

    /// <summary>Returns a material that changes nothing about how a shape is painted.</summary>
    public static Material Plain()
    {
        var plain = new Material();
        plain.SetColor("_BaseColor", Color.White);
        return plain;
    }

    public Material Copy()
    {
        var copy = new Material { Name = Name, MainOffset = MainOffset };
        foreach (var (name, value) in _floats)
            copy._floats.Add(name, value);
        foreach (var (name, value) in _colors)
            copy._colors.Add(name, value);
        return copy;
    }
}

/// <summary>A shape that is drawn together with others, and where it stands among them.</summary>
/// <param name="Line">As a table would draw it: its name, frame and colors.</param>
public sealed record RendererPart(string Line, int Coarse, Matrix4x4 Frame)
{
    /// <summary>What a renderer draws, as seen from an object above it.</summary>
    public static RendererPart Of(Renderer renderer, Transform root)
    {
        _ = renderer.ShapeBox;                      // says what is wrong while it is known who asked
        return new(renderer.Line, renderer.Coarse, MatrixOf(renderer.Transform) * Inverse(MatrixOf(root)));
    }

    static Matrix4x4 MatrixOf(Transform transform) => Matrix4x4.CreateScale(transform.WorldScale)
        * Matrix4x4.CreateFromQuaternion(transform.Rotation) * Matrix4x4.CreateTranslation(transform.Position);

    static Matrix4x4 Inverse(Matrix4x4 matrix) => Matrix4x4.Invert(matrix, out var inverse) ? inverse
        : throw new InvalidOperationException("What has no size cannot hold anything together");
}

/// <summary>Draws a shape of content/shapes, or the body of a figure, where its object is.</summary>
public sealed class Renderer : Component
{
    Material[]? _materials;

    /// <summary>A shape; empty where a <see cref="Figures.FigureBody"/> on the same object is drawn.</summary>
    [Authored] public string Shape = "";

    /// <summary>The shapes that are drawn in place of a single one.</summary>
    public IReadOnlyList<RendererPart>? Parts { get; set; }

    /// <summary>Colors of the shape by their names in it.</summary>
    [Authored] public Dictionary<string, string> Colors = [];

    /// <summary>1 and 2 leave out details, for what is seen from afar.</summary>
    [Authored] public int Coarse;

    /// <summary>
    /// Of flat things that lie in one plane the highest is seen: that of the later layer, by their names, and among those of one
    /// layer that of the higher order.
    /// </summary>
    [Authored] public int SortingOrder;
    [Authored] public string SortingLayer = "";

    /// <summary>Seen only where a <see cref="SpriteMask"/> for its order lies over it.</summary>
    [Authored] public bool IsMasked;

    /// <summary>Half the size of the box around it, and its middle above the object.</summary>
    [Authored] public Vector3 Extents = new(0.5f, 0.95f, 0.5f);
    [Authored] public Vector3 Center = new(0, 0.92f, 0);

    /// <summary>What a table would say to draw its shape.</summary>
    public string Line => $"{Shape} 0 0 0 {string.Join(' ', Colors.Select(static color => $"{color.Key}={color.Value}"))}";

    /// <summary>Whether it lies in a layer of its own, not simply where its depth puts it.</summary>
    public bool IsSorted => SortingOrder != 0 || SortingLayer.Length > 0 || IsMasked;

    /// <summary>It is no thing but the hole of this mask.</summary>
    public SpriteMask? Mask { get; internal set; }

    /// <summary>The box around its shape, in the object's own space; none without a shape.</summary>
    public Box? ShapeBox => Shape.Length > 0 ? ShapeReader.BoxOf(Line) : null;

    public Box Bounds
    {
        get
        {
            var center = Transform.ToWorldPoint(Center);
            return new(center - Extents, center + Extents);
        }
    }

    /// <summary>The renderer's own materials; changing them touches no other renderer.</summary>
    public Material[] Materials
    {
        get => _materials ??= [Material.Plain()];
        set => _materials = value;
    }

    /// <summary>The first material, or null where nobody has asked for materials yet, so nothing about it is changed.</summary>
    public Material? FirstMaterial => _materials is [var first, ..] ? first : null;

    protected internal override void OnEnabled() => Host.Current.Store<ActiveList<Renderer>>().Items.Add(this);

    protected internal override void OnDisabled() => Host.Current.Store<ActiveList<Renderer>>().Items.Remove(this);
}

/// <summary>Makes a hole of the shape on its object: through it masked things are seen whose order lies between its two.</summary>
public sealed class SpriteMask : Component
{
    [Authored] public int BackSortingOrder, FrontSortingOrder;

    public bool Shows(Renderer thing) => thing.SortingOrder >= BackSortingOrder && thing.SortingOrder <= FrontSortingOrder;

    protected internal override void OnEnabled() => Set(this);

    protected internal override void OnDisabled() => Set(null);

    void Set(SpriteMask? mask)
    {
        if (GetComponent<Renderer>() is { } renderer)
            renderer.Mask = mask;
    }
}
