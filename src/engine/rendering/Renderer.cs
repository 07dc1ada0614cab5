using Korvel.Engine.Shapes;

namespace Korvel.Engine;

/// <summary>Changes how an object is drawn. Each of its numbers and colors has a name, such as "_BaseColor".</summary>
public sealed class Material : DataAsset
{
    [Authored] Dictionary<string, float> _floats = [];
    [Authored] Dictionary<string, Color> _colors = [];

    /// <summary>Moves the pattern of the surface. Change it in each frame to make water flow.</summary>
    [Authored] public Vector2 MainOffset;

    public float GetFloat(string name) => _floats.GetValueOrDefault(name);

    public void SetFloat(string name, float value) => _floats[name] = value;

    public Color GetColor(string name) => _colors.GetValueOrDefault(name);

    public void SetColor(string name, Color value) => _colors[name] = value;

    /// <summary>Returns a material that leaves the colors of a shape unchanged.</summary>
    public static Material Plain()
    {
        var plain = new Material();
        plain.SetColor("_BaseColor", Color.White);
        return plain;
    }

    public override Material Copy()
    {
        var copy = new Material { Name = Name, MainOffset = MainOffset };
        foreach (var (name, value) in _floats)
            copy._floats.Add(name, value);
        foreach (var (name, value) in _colors)
            copy._colors.Add(name, value);
        return copy;
    }
}

/// <summary>One of several shapes that are combined into a single mesh, and its position there.</summary>
/// <param name="Line">The shape with its colors, written as in content/shapes.</param>
public sealed record RendererPart(string Line, int Coarse, Matrix4x4 Frame)
{
    /// <summary>Returns what a renderer draws, with its position relative to <paramref name="root"/>.</summary>
    public static RendererPart Of(Renderer renderer, Transform root)
    {
        _ = renderer.ShapeBox;                      // throws here if the shape has a mistake, and not later on another thread
        return new(renderer.Line, renderer.Coarse, MatrixOf(renderer.Transform) * Inverse(MatrixOf(root)));
    }

    static Matrix4x4 MatrixOf(Transform transform) => Matrix4x4.CreateScale(transform.WorldScale)
        * Matrix4x4.CreateFromQuaternion(transform.Rotation) * Matrix4x4.CreateTranslation(transform.Position);

    static Matrix4x4 Inverse(Matrix4x4 matrix) => Matrix4x4.Invert(matrix, out var inverse) ? inverse
        : throw new InvalidOperationException("Shapes cannot be combined below an object with a scale of 0");
}

/// <summary>Draws a shape from content/shapes or the body of a person.</summary>
public sealed class Renderer : Component
{
    Material[]? _materials;
    (string Shape, Box Box) _box;

    /// <summary>Name of the shape. If it is empty, the <see cref="Animation.FigureBody"/> on the same object is drawn.</summary>
    [Authored] public string Shape = "";

    /// <summary>Several shapes that are drawn instead of <see cref="Shape"/>, or null.</summary>
    public IReadOnlyList<RendererPart>? Parts { get; set; }

    /// <summary>For each color name that the shape uses, the color to draw, such as "86663d" for "wood".</summary>
    [Authored] public Dictionary<string, string> Colors = [];

    /// <summary>0 draws all details; 1 and 2 draw fewer triangles, for objects that are always far away.</summary>
    [Authored] public int Coarse;

    /// <summary>Flat objects in the same plane are sorted by SortingLayer (alphabetically), then by SortingOrder. The last one is on top.</summary>
    [Authored] public int SortingOrder;
    [Authored] public string SortingLayer = "";

    /// <summary>Whether the object is visible only inside a <see cref="SpriteMask"/>.</summary>
    [Authored] public bool IsMasked;

    public bool CastsShadow { get; set; } = true;

    /// <summary>The shape with its colors, written as in content/shapes.</summary>
    public string Line => $"{Shape} 0 0 0 {string.Join(' ', Colors.Select(static color => $"{color.Key}={color.Value}"))}";

    /// <summary>Whether the object has a fixed place in the drawing order.</summary>
    public bool IsSorted => SortingOrder != 0 || SortingLayer.Length > 0 || IsMasked;

    /// <summary>The mask on the same object, or null.</summary>
    public SpriteMask? Mask { get; internal set; }

    /// <summary>The box around the shape, relative to the object. Null if there is no shape.</summary>
    public Box? ShapeBox
    {
        get
        {
            if (Shape.Length == 0)
                return null;
            if (_box.Shape != Shape)
                _box = (Shape, ShapeReader.BoxOf(Line));
            return _box.Box;
        }
    }

    /// <summary>The materials of this renderer only. Changing them does not affect other objects.</summary>
    public Material[] Materials
    {
        get => _materials ??= [Material.Plain()];
        set => _materials = value;
    }

    /// <summary>The first material, or null if there is none. Unlike <see cref="Materials"/>, this does not create one.</summary>
    public Material? FirstMaterial => _materials is [var first, ..] ? first : null;

    protected internal override void OnEnabled() => Host.Current.Store<ActiveList<Renderer>>().Items.Add(this);

    protected internal override void OnDisabled() => Host.Current.Store<ActiveList<Renderer>>().Items.Remove(this);
}

/// <summary>Turns the shape on the same object into a mask. Renderers with <see cref="Renderer.IsMasked"/> are visible only inside a mask.</summary>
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
