// A place of content/places in a scene. The window draws it; here its props become colliders that stop shots and obstacles
// that people walk around, from the boxes of their shapes. A line that says solid=no is only seen.
using Korvel.Engine.Shapes;

namespace Korvel.Engine;

public sealed class Place : Component
{
    public const string UsualLight = "docks";
    public const float UsualShadows = 15.5f;

    /// <summary>What ends lower is stepped over; what is thinner than it is low is a sign, a rope or a lamp's arm.</summary>
    const float LowestWall = 0.3f, ThinnestWall = 0.2f;

    /// <summary>Name of the place: a file of content/places.</summary>
    [Authored] public string File = "";

    /// <summary>Name of the light: an entry of the table "daylight".</summary>
    [Authored] public string Light = UsualLight;

    /// <summary>Grain of surfaces, reach of baked light and size of cells, as content/places explains.</summary>
    [Authored] public float Grain = 1, Reach = 14, Cells = 12;

    /// <summary>Radius of the ground that gets shadows of what moves; a model needs less and gets finer ones.</summary>
    [Authored] public float Shadows = UsualShadows;

    /// <summary>Without this it is a model that nobody walks in.</summary>
    [Authored] public bool IsSolid = true;

    /// <summary>While it is seen nothing else is: no other place, and of things only those that its camera picks out.</summary>
    [Authored] public bool IsAlone;

    /// <summary>Only a picture of it is wanted, and that soon: it has fewer shapes and softer light, unless all of it is there already.</summary>
    [Authored] public bool IsSketch;

    /// <summary>Whether it can be seen without a wait: see <see cref="PlaceList.UpcomingPlaces"/>.</summary>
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
        // From the space of tables into the world: what is ahead has a negative z there.
        Matrix4x4.Decompose(frame, out var scale, out var turn, out _);
        scale = Vector3.Abs(scale);
        var middle = Vector3.Transform(box.Center, frame) * new Vector3(1, 1, -1);
        var size = box.Size * scale;
        if (middle.Y + size.Y / 2 < LowestWall || size.Y < LowestWall && MathF.Min(size.X, size.Z) < ThinnestWall || middle.Y - size.Y / 2 > 8)
            return;
        var prop = new SceneObject(line.Word) { Layer = Layers.IndexOf("Wall") };
        prop.Transform.SetParent(Transform, keepWorldPose: false);
        prop.Transform.LocalPosition = middle;
        prop.Transform.LocalRotation = new(-turn.X, -turn.Y, turn.Z, turn.W);
        var collider = prop.AddComponent<BoxCollider>();
        collider.Size = size;
        collider.Follow(force: true);
        prop.AddComponent<Surface>().Is(line, frame, coarse, Transform);
        var (at, tall) = (prop.Transform.Position, new Vector3(0, size.Y / 2, 0));
        NavMesh.Current.Add(this, new(new(at.X, at.Z), new Vector2(size.X, size.Z) / 2, Maths.ToEuler(prop.Transform.Rotation).Y,
            (at - tall).Y, (at + tall).Y));
    }
}

/// <summary>A light that all places of a scene take instead of their own. Without a sky they keep theirs.</summary>
public sealed record BiomeLight(string Light, Color Fog, float FogStart, float FogEnd, string Sky);

/// <summary>All places that are switched on.</summary>
public sealed class PlaceList
{
    public BiomeLight? Biome { get; set; }

    /// <summary>Lights that places can change to while they are seen: they are made ready for all of them.</summary>
    public HashSet<string> BakedLights { get; } = [];

    /// <summary>
    /// Not seen yet, and wanted without a wait: whoever draws makes them ready beside the running game, and keeps them so until
    /// they are taken out.
    /// </summary>
    public List<Place> UpcomingPlaces { get; } = [];

    /// <summary>Whether anybody draws places; otherwise none ever gets ready.</summary>
    public bool IsDrawn { get; set; }

    /// <summary>
    /// The last picture lacked something that is still being made, or nothing was drawn since a scene came: a loading screen stays until
    /// then. Where nobody draws, nothing is missing.
    /// </summary>
    public bool IsIncomplete { get; set; }

    /// <summary>Icons of the interface are still to come.</summary>
    public bool LacksIcons { get; set; }

    /// <summary>Waits until the next picture shows everything.</summary>
    public Task Completion()
    {
        IsIncomplete = IsDrawn;
        return IsIncomplete ? FrameTask.Until(() => !IsIncomplete && !LacksIcons) : Task.CompletedTask;
    }

    /// <summary>The one that hides all others.</summary>
    public Place? OnlySeen => All.FindLast(static place => place.IsAlone);

    internal List<Place> All { get; } = [];

    internal List<Daylight> Lights { get; } = [];

    public IReadOnlyList<Place> Places => All;

    public Daylight? Light => Lights.Count > 0 ? Lights[^1] : null;

    /// <summary>What was seen before that one, while it comes up.</summary>
    public Daylight? FormerLight => Lights.Count > 1 ? Lights[^2] : null;
}

/// <summary>
/// Light, fog and sky while its object is active; the one that became active last counts. Without one the nearest place
/// has its own.
/// </summary>
public sealed class Daylight : Component
{
    /// <summary>Name of the light: an entry of the table "daylight".</summary>
    [Authored] public string Light = Place.UsualLight;

    /// <summary>From 0 to 1: how much of it is seen over the light before it.</summary>
    [Authored] public float Weight = 1;

    protected internal override void OnEnabled() => Host.Current.Store<PlaceList>().Lights.Add(this);

    protected internal override void OnDisabled() => Host.Current.Store<PlaceList>().Lights.Remove(this);
}
