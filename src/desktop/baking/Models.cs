// The meshes of figures (people from content/figures) and of objects. They are built when they are first seen, and kept on disk.
using System.Globalization;
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

sealed class Models : IDisposable
{
    readonly Dictionary<(string Look, int Coarse), PendingMesh> _figures = [];
    readonly Dictionary<(string Shape, int Coarse, string Colors), PendingMesh> _things = [];
    readonly Dictionary<Engine.Renderer, (string Shape, bool IsPlain, PendingMesh Mesh, bool NeedsShadow)> _found = [];

    readonly PendingMeshes _coming = new();

    public bool IsPatient { set => _coming.IsPatient = value; }

    public bool IsFight { set => _coming.IsFight = value; }

    /// <summary>Whether all meshes that were requested are ready.</summary>
    public bool IsComplete => _coming.IsComplete;

    /// <summary>Copies finished meshes to the graphics card. Must be called once per frame.</summary>
    public void Step() => _coming.Step();

    public void Dispose() => _coming.Dispose();

    /// <summary>Returns the mesh of a person from content/figures, or null until it is ready.</summary>
    public GpuMesh? Figure(string look, int coarse)
    {
        if (!_figures.TryGetValue((look, coarse), out var mesh))
            _figures[(look, coarse)] = mesh = MakeFigure(look, coarse);
        return mesh.Mesh;
    }

    /// <summary>Returns how simply a figure is drawn: 0 for full detail, 1 or 2 for fewer triangles.</summary>
    public static int CoarsenessOf(Engine.Renderer body)
    {
        if (body.Coarse < 0)
            return 0;
        bool isEnemy = body.FirstMaterial?.GetFloat("_Danger") > 0;
        return isEnemy ? Math.Max(body.Coarse, 1) : body.Coarse;
    }

    /// <summary>Returns the mesh for the current shape of an object, or null until it is ready.</summary>
    /// <param name="isPlain">True for computers without a graphics card. Some objects then have fewer triangles.</param>
    /// <param name="needsShadow">False for fire, and for objects that a figure holds or wears.</param>
    public GpuMesh? Thing(Engine.Renderer renderer, bool isPlain, out bool needsShadow)
    {
        if (!_found.TryGetValue(renderer, out var found) || !ReferenceEquals(found.Shape, renderer.Shape) || found.IsPlain != isPlain)
        {
            var mesh = FindThing(renderer, isPlain);
            bool isAlone = BodyOf(renderer) == null;
            _found[renderer] = found = (renderer.Shape, isPlain, mesh, isAlone && !IsFire(renderer));
        }
        needsShadow = found.NeedsShadow;
        return found.Mesh.Mesh;
    }

    /// <summary>Forgets renderers that were destroyed, but keeps their meshes for other renderers.</summary>
    public void Tidy()
    {
        foreach (var renderer in _found.Keys)
            if (!renderer.IsAlive())
                _found.Remove(renderer);
    }

    PendingMesh FindThing(Engine.Renderer renderer, bool isPlain)
    {
        if (renderer.Parts is { } parts)
            return FindMerged(parts);
        string colors = string.Join(' ', renderer.Colors.Select(color => $"{color.Key}={color.Value}"));
        int least = isPlain && IsFire(renderer) ? 1 : 0;
        if (BodyOf(renderer) is { } body)
            least = Math.Min(CoarsenessOf(body) + (isPlain ? 1 : 0), 2);
        int coarse = Math.Max(renderer.Coarse, least);
        var key = (renderer.Shape, coarse, colors);
        if (!_things.TryGetValue(key, out var mesh))
        {
            string name = string.Create(CultureInfo.InvariantCulture, $"thing-{renderer.Shape}-{coarse}-{(uint)Hash.CRC32(colors):x}"), line = renderer.Line;
            _things[key] = mesh = Make(name, () => [colors], () => Build(line, coarse));
        }
        return mesh;
    }

    static bool IsFire(Engine.Renderer thing) => thing.GetComponent<Vosk.Flame>() != null;

    /// <summary>Returns the figure that holds or wears an object, or null if there is none.</summary>
    static Engine.Renderer? BodyOf(Engine.Renderer thing) => (thing.GetComponentInParent<ISkin>() as Component)?.GetComponent<Engine.Renderer>();

    PendingMesh FindMerged(IReadOnlyList<RendererPart> parts)
    {
        string all = string.Join('\n', parts);
        string name = $"merged-{(uint)Hash.CRC32(all):x}";
        if (!_things.TryGetValue((name, 0, ""), out var mesh))
            _things[(name, 0, "")] = mesh = Make(name, () => [all], () => Build(parts));
        return mesh;
    }

    PendingMesh MakeFigure(string look, int coarse) =>
        Make($"figure-{look}-{coarse}", () => [$"{FigureMesh.CoarseDetail}", .. DiskCache.Table("figures"), .. DiskCache.Table("poses")], () => FigureMesh.Build(look, coarse));

    static Mesh Build(string line, int coarse) => Build([new(line, coarse, Matrix4x4.Identity)]);

    static Mesh Build(IReadOnlyList<RendererPart> parts)
    {
        var builder = new MeshBuilder { IsStiff = true };
        var mirror = Matrix4x4.CreateScale(1, 1, -1);       // in content/shapes, forward is -z
        foreach (var part in parts)
        {
            var before = builder.Brush;
            builder.Brush.Coarse = part.Coarse;
            builder.Move(mirror * part.Frame * mirror);
            new ShapeReader(builder).Draw([TableLine.Read("a renderer", part.Line)]);
            builder.Brush = before;
        }
        var mesh = builder.Build();
        LightBaking.BakeOcclusion(mesh);
        return mesh.InWorld();
    }

    PendingMesh Make(string name, Func<IEnumerable<string>> inputs, Func<Mesh> build) => _coming.Make(name, () => inputs().Concat(DiskCache.ShapeTables), build);
}
