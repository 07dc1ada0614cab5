// A place from content/places, such as the scenery of a level. This
// component gives the props their colliders. src/desktop draws the place.
using Korvel.Engine.Shapes;

namespace Korvel.Engine;

public sealed class Place : Component
{
    public const string UsualLight = "docks";
    public const float UsualShadows = 15.5f;

    /// <summary>Name of the file in content/places.</summary>
    [Authored] public string File = "";

    /// <summary>The lighting: an entry of content/daylight.txt or content/daylight/.</summary>
    [Authored] public string Light = UsualLight;

    /// <summary>How strongly scratches and stains show on surfaces. 1 is normal.</summary>
    [Authored] public float Grain = 1;

    /// <summary>Metres within which surfaces shade each other and reflect light onto each other.</summary>
    [Authored] public float Reach = 14;

    /// <summary>Size in metres of the parts into which the place is divided. Only the visible parts are drawn.</summary>
    [Authored] public float Cells = 12;

    /// <summary>Radius in metres of the area in which moving objects cast shadows. The smaller it is, the sharper the shadows are.</summary>
    [Authored] public float Shadows = UsualShadows;

    /// <summary>Whether the ground and the props get colliders.</summary>
    [Authored] public bool IsSolid = true;

    /// <summary>Whether this place hides all others while it is active, as a loading screen does.</summary>
    [Authored] public bool IsAlone;

    /// <summary>Whether to show a simplified version, which is ready sooner.</summary>
    [Authored] public bool IsSketch;

    /// <summary>Whether the place is built and can be drawn. Add it to <see cref="PlaceList.UpcomingPlaces"/> to build it before it is active.</summary>
    public bool IsReady { get; set; }

    protected internal override void OnEnabled() => Host.Current.Store<PlaceList>().All.Add(this);

    protected internal override void OnDisabled()
    {
        Host.Current.Store<PlaceList>().All.Remove(this);
        NavMesh.Current.Remove(this);
    }

    protected internal override void OnCreated()
    {
        if (!IsSolid)
            return;
        var ground = new SceneObject("Ground") { Layer = Layers.IndexOf("Ground") };
        ground.Transform.SetParent(Transform, keepWorldPose: false);
        ground.Transform.LocalPosition = new(0, -0.5f, 0);
        ground.AddComponent<BoxCollider>().Size = new(400, 1, 400);

        var builder = new MeshBuilder();
        builder.Brush.Coarse = 2;
        new ShapeReader(builder) { Drawn = (line, frame, box) => AddProp(line, frame, box, builder.Brush.GivenCoarse) }.Draw(Tables.Read("places/" + File).Below);
    }

    void AddProp(TableLine line, Matrix4x4 frame, Box box, int coarse)
    {
        if (line.Text("solid") == "no" || box.Min.X > box.Max.X)
            return;
        // Forward is −z in content tables and +z in scenes.
        Matrix4x4.Decompose(frame, out var scale, out var turn, out _);
        scale = Vector3.Abs(scale);
        var middle = Vector3.Transform(box.Center, frame) * new Vector3(1, 1, -1);
        var size = box.Size * scale;
        bool isThin = size.Y < 0.3f && MathF.Min(size.X, size.Z) < 0.2f;
        bool isOnGround = middle.Y + size.Y / 2 < 0.3f;
        bool isOverhead = middle.Y - size.Y / 2 > 8;
        if (isThin || isOnGround || isOverhead)
            return;
        var prop = new SceneObject(line.Word) { Layer = Layers.IndexOf("Wall") };
        prop.Transform.SetParent(Transform, keepWorldPose: false);
        prop.Transform.LocalPosition = middle;
        prop.Transform.LocalRotation = new(-turn.X, -turn.Y, turn.Z, turn.W);
        var collider = prop.AddComponent<BoxCollider>();
        collider.Size = size;
        collider.Follow(force: true);
        prop.AddComponent<Surface>().Init(line, frame, coarse, Transform);
        var (at, tall) = (prop.Transform.Position, new Vector3(0, size.Y / 2, 0));
        NavMesh.Current.Add(this, new(new(at.X, at.Z), new Vector2(size.X, size.Z) / 2, Maths.ToEuler(prop.Transform.Rotation).Y,
            (at - tall).Y, (at + tall).Y));
    }
}

/// <summary>Replaces the lighting and fog of all places while it is the value of <see cref="PlaceList.Biome"/>.</summary>
/// <param name="Sky">Name of another lighting whose sky is shown, or empty.</param>
public sealed record BiomeLight(string Light, Color Fog, float FogStart, float FogEnd, string Sky);

public sealed class PlaceList
{
    public BiomeLight? Biome { get; set; }

    /// <summary>Entries of content/daylight.txt or content/daylight/ that the scene can use later. Their light is calculated in advance.</summary>
    public HashSet<string> BakedLights { get; } = [];

    /// <summary>Places that will be shown soon. They are built in advance, and stay in memory until they are removed from this list.</summary>
    public List<Place> UpcomingPlaces { get; } = [];

    /// <summary>Whether a window draws the places. False in most tests.</summary>
    public bool IsDrawn { get; set; }

    /// <summary>Whether models or light were missing in the last frame.</summary>
    public bool IsIncomplete { get; set; }

    /// <summary>Whether icons of the interface are still being made.</summary>
    public bool LacksIcons { get; set; }

    /// <summary>Returns a task that ends when all models, light and icons are ready, or at once if there is no window.</summary>
    public Task Completion()
    {
        IsIncomplete = IsDrawn;
        return IsIncomplete ? FrameTask.Until(() => !IsIncomplete && !LacksIcons) : Task.CompletedTask;
    }

    /// <summary>The active place that hides all others (see <see cref="Place.IsAlone"/>), or null.</summary>
    public Place? OnlySeen => All.FindLast(static place => place.IsAlone);

    internal List<Place> All { get; } = [];

    internal List<Daylight> Lights { get; } = [];

    public IReadOnlyList<Place> Places => All;

    public Daylight? Light => Lights.Count > 0 ? Lights[^1] : null;

    /// <summary>The lighting before the current one. Both are mixed while <see cref="Light"/> has a <see cref="Daylight.Weight"/> below 1.</summary>
    public Daylight? FormerLight => Lights.Count > 1 ? Lights[^2] : null;
}

/// <summary>Replaces the lighting, fog and sky of all places while it is active. If several are active, the last one that was activated counts.</summary>
public sealed class Daylight : Component
{
    /// <summary>An entry of content/daylight.txt or content/daylight/.</summary>
    [Authored] public string Light = Place.UsualLight;

    /// <summary>From 0 to 1: how far the previous lighting has changed into this one.</summary>
    [Authored] public float Weight = 1;

    protected internal override void OnEnabled() => Host.Current.Store<PlaceList>().Lights.Add(this);

    protected internal override void OnDisabled() => Host.Current.Store<PlaceList>().Lights.Remove(this);
}
