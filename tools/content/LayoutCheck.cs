// Checks the layout of levels: all units stand on solid ground, can reach a cover, and have a free line of fire.
// The names of objects say what they are: EnemyCover0A and EnemyCover0B are covers for enemies in stage 0.
using System.Numerics;
using System.Text.RegularExpressions;
using Korvel.Engine;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

public sealed partial class LayoutCheck
{
    const float Eye = 1.45f, Chest = 1.25f, Knee = 0.4f;

    /// <summary>Height of the camera, in metres.</summary>
    const float View = 1.86f;

    /// <summary>A cover has to hide an enemy up to this height, in metres.</summary>
    const float Hidden = 0.6f;

    /// <summary>The largest distance, in metres, between a unit and the object that protects it.</summary>
    const float Near = 2;

    const float Body = 0.5f;

    /// <summary>Distance in metres from the place where the player hides behind a StandingCover to the place from which he fires.</summary>
    const float Aside = 0.62f;

    /// <summary>If the heights of two objects differ by less than one metre, they are on the same floor.</summary>
    const float SameFloor = 1;

    /// <summary>Height of the highest step, in metres, that enemies walk up. If a step is higher, they jump.</summary>
    const float HighestStep = 0.6f;

    /// <summary>The largest angle, in degrees, by which a cover may face away from an opponent.</summary>
    const float WidestView = 60;

    /// <param name="IsEdge">True if the object is at the edge of a roof, from which enemies jump down.</param>
    sealed record Spot(string Name, string Kind, int Stage, Vector3 At, float Turn, string Template, bool IsEdge, YamlMappingNode Node)
    {
        public bool IsForEnemies => Kinds.Contains((Template, "EnemyCover"));
    }

    static readonly (string Template, string Kind)[] Kinds = [("Levels/PlayerCover", "PlayerCover"), ("Levels/StandingCover", "PlayerCover"),
        ("Levels/EnemyCover", "EnemyCover"), ("Levels/OpenCover", "EnemyCover"), ("Levels/Spawner", "Spawner")];

    const float LongestWay = 45;

    /// <summary>The layer for walls of objects that can break, open or move. They protect units, but do not block paths.</summary>
    const string Objects = "DestructibleWall";

    readonly string _file;
    readonly Problems _problems;
    readonly List<Spot> _spots = [];
    readonly List<SceneObject> _places = [];

    LayoutCheck(string file, Problems problems) => (_file, _problems) = (file, problems);

    /// <summary>Checks the layout of these scenes. Can run on another thread.</summary>
    /// <param name="scenes">Paths below the folder "scenes". Missing scenes are skipped.</param>
    public static Problems Run(ContentSource content, IEnumerable<string> scenes)
    {
        using var host = new Host(new HostOptions { Content = content });
        var problems = new Problems();
        foreach (string file in scenes.Select(scene => $"scenes/{scene}.yaml").Where(content.Has))
        {
            var check = new LayoutCheck(file, problems);
            problems.Try(file, check.Check);
            check._places.ForEach(place => place.SetActive(false));         // so that the next scene has only its own walls
        }
        return problems;
    }

    void Check()
    {
        foreach (var child in (Yaml.Read(_file, Resources.Content.ReadText(_file)) as YamlMappingNode)?.List("children") ?? [])
        {
            BuildPlace(child);
            ReadSpot(child);
        }
        // If a place cannot be built, its walls are missing, and this check would report false faults.
        if (Host.Current.Errors.Count > 0)
            return;
        var start = Needs("PlayerStart", "the player starts there");
        var first = Needs("PlayerCover0", "it is the first cover of the player");
        if (start == null || first == null || _places.Count == 0)
            return;
        var stages = Of("PlayerCover").Select(static cover => cover.Stage).ToHashSet();
        foreach (var spot in _spots.Where(spot => spot.Kind.Length > 0 && !stages.Contains(spot.Stage)).DistinctBy(static spot => spot.Stage))
            Fault(spot, $"belongs to stage {spot.Stage}, but there is no \"PlayerCover{spot.Stage}\" for the player");
        _spots.RemoveAll(spot => NeedsGround(spot) && !Stands(spot));
        BuildObjects();
        Walk(start, first);
        CheckStages();

        bool NeedsGround(Spot spot) => spot.Kind.Length > 0 || spot == start;
    }

    Spot? Needs(string name, string why)
    {
        var found = _spots.Find(spot => spot.Name == name);
        if (found == null)
            _problems.Add(_file, 1, $"the scene needs an object \"{name}\": {why}");
        return found;
    }

    bool Stands(Spot spot)
    {
        var knee = spot.At + Vector3.UnitY * Knee;
        if (spot.At.Y < -Knee)
            Fault(spot, "is below the floor");
        else if (!Physics.Raycast(knee, -Vector3.UnitY, out _, layers: Layers.MaskOf("Ground")))
            Fault(spot, "is off the ground");
        // A spawner may be inside a prop, such as a hut.
        else if (spot.Kind != "Spawner" && Physics.OverlapSphere(knee, 0.01f, Layers.MaskOf("Wall")) is [var wall, ..])
            Fault(spot, $"is inside \"{wall.Object.Name}\"");
        else
            return true;
        return false;
    }

    void CheckStages()
    {
        var players = Of("PlayerCover").OrderBy(cover => cover.Stage).ToList();
        for (int i = 1; i < players.Count; i++)
            Walk(players[i - 1], players[i]);
        foreach (var player in players)
        {
            var covers = Of("EnemyCover").Where(cover => cover.Stage == player.Stage).ToList();
            foreach (var spawner in Of("Spawner").Where(spawner => spawner.Stage == player.Stage))
            {
                if (!_spots.Exists(cover => cover.IsForEnemies && cover.Stage == spawner.Stage && IsOnFloorOf(cover, spawner)))
                    Fault(spawner, $"has no enemy cover in stage {spawner.Stage} at its height, so the stage would never end");
                foreach (var cover in covers.Where(cover => IsOnFloorOf(cover, spawner)))
                    Walk(spawner.IsEdge ? spawner with { Name = "below " + spawner.Name, At = Landing(spawner.At, cover.At) } : spawner, cover);
            }
            foreach (var cover in covers)
            {
                var before = covers.TakeWhile(other => other != cover);
                if (before.FirstOrDefault(other => Vector3.Distance(other.At, cover.At) < Body) is { } same)
                    Fault(cover, $"is in the same place as {same.Name}: two enemies would stand inside each other");
                CheckSight(cover, player);
                CheckTurn(cover, player);
            }
            if (covers.Count > 0)
                CheckTurn(player, covers[0]);
        }
    }

    void CheckSight(Spot cover, Spot player)
    {
        var right = Vector3.Transform(Vector3.UnitX, Maths.FromEuler(new(0, player.Turn, 0)));
        var fires = player.At + right * (player.Template == "Levels/StandingCover" ? Aside : 0);
        if (IsBlocked(cover.At + Vector3.UnitY * Eye, fires + Vector3.UnitY * Chest))
            Fault(cover, $"has no line of fire to {player.Name}: something is in between");

        bool isOnBoat = _spots.Exists(thing => thing.Node.Component("Renderer") != null && Vector3.Distance(thing.At, player.At) < 1);
        if (!isOnBoat && !HasShelter(player.At + Vector3.UnitY * Knee, cover.At + Vector3.UnitY * Knee))
            Fault(player, $"has nothing that protects it from {cover.Name}");

        var (view, hidden) = (fires + Vector3.UnitY * View, cover.At + Vector3.UnitY * Hidden);
        if (cover.Template != "Levels/OpenCover" && !IsBlocked(view, hidden) && !HasShelter(hidden, view))
            Fault(cover, $"does not hide an enemy from {player.Name}; if that is intended, use Levels/OpenCover");
    }

    /// <summary>Whether something near a unit protects it from an opponent.</summary>
    static bool HasShelter(Vector3 at, Vector3 foe) => IsBlocked(at, at + Vector3.Normalize(foe - at) * Near, Objects);

    /// <summary>Checks that a cover faces an opponent, because a unit in cover looks in the same direction as its cover.</summary>
    void CheckTurn(Spot spot, Spot foe)
    {
        var way = foe.At - spot.At;
        float wanted = MathF.Atan2(way.X, way.Z) * 180 / MathF.PI;
        if (MathF.Abs(MathF.IEEERemainder(wanted - spot.Turn, 360)) > WidestView)
            Fault(spot, $"faces away from {foe.Name}; turn it with \"rotation: [0, {wanted:0}, 0]\"");
    }

    void Walk(Spot from, Spot to)
    {
        var path = new List<Vector3>();
        if (!NavMesh.Current.FindPath(from.At, to.At, path))
            Fault(from, $"has no path to {to.Name}");
        float length = path.Zip(path.Skip(1), Vector3.Distance).Sum();
        if (length > LongestWay)
            Fault(from, FormattableString.Invariant($"has a path of {length:0} m to {to.Name}, which takes too long: the limit is {LongestWay} m"));
        // Enemies reach another height by jumping, so walls do not stop them.
        if (MathF.Abs(from.At.Y - to.At.Y) > HighestStep)
            return;
        foreach (var (start, end) in path.Zip(path.Skip(1)))
            if (Physics.Raycast(start + Vector3.UnitY * Knee, end - start, out var hit, Vector3.Distance(start, end), Layers.MaskOf("Wall")))
                Fault(from, $"has no path to {to.Name}: \"{hit.Collider!.Object.Name}\" blocks it at {hit.Point}");
    }

    static bool IsOnFloorOf(Spot one, Spot other) => MathF.Abs(one.At.Y - other.At.Y) < SameFloor;

    static bool IsBlocked(Vector3 from, Vector3 to, params ReadOnlySpan<string> others) =>
        Physics.Raycast(from, to - from, out _, Vector3.Distance(from, to), Layers.MaskOf(["Wall", .. others]));

    /// <summary>Returns where an enemy lands after a jump from the edge of a roof.</summary>
    static Vector3 Landing(Vector3 edge, Vector3 cover) => edge + Vector3.Normalize((cover - edge).WithY(0)) * 2.4f;

    IEnumerable<Spot> Of(string kind) => _spots.Where(spot => spot.Kind == kind);

    void Fault(Spot spot, string what) => _problems.Add(_file, spot.Node.Start.Line, $"{spot.Name} {what}");

    /// <summary>Builds the place (a group of props) that an object of the scene refers to, if any.</summary>
    void BuildPlace(YamlMappingNode child)
    {
        string file = (child.Component("Place") as YamlMappingNode)?.Text("File") ?? "";
        if (file.Length == 0 || !Resources.Content.Has($"places/{file}.txt"))
            return;
        var scenery = new SceneObject("Place");
        _places.Add(scenery);
        scenery.SetActive(false);
        scenery.AddComponent<Place>().File = file;
        scenery.SetActive(true);
    }

    /// <summary>Builds only the walls of the objects in the scene, such as a clay wall.</summary>
    void BuildObjects()
    {
        var scene = Scenes.Check(_file["scenes/".Length..^".yaml".Length]);
        foreach (var part in scene.GetComponentsInChildren<Component>(inactive: true))
        {
            bool isWall = part is Collider && part.Object.Layer == Layers.IndexOf("Wall");
            if (!isWall && part is not Transform)
                EngineObject.DestroyNow(part);
        }
        scene.SetLayer(Layers.IndexOf(Objects));
        _places.Add(EngineObject.Instantiate(scene));
    }

    void ReadSpot(YamlMappingNode child)
    {
        string name = child.Text("name"), template = child.Text("use");
        var words = Names().Match(name);
        bool isEdge = child.List("children").Any(static part => part.Text("name") == "Edge");
        int stage = child.Component("TargetLevelStageAC") is YamlMappingNode level ? (int)Number(level.Field("_targetWave")) : 0;
        var (at, turn) = (Vector(child.Field("position")), Vector(child.Field("rotation")).Y);
        var spot = new Spot(name, words.Groups["kind"].Value, stage, at, turn, template, isEdge, child);
        _spots.Add(spot);
        string? made = Array.Find(Kinds, kind => kind.Template == template).Kind;
        if (spot.Kind.Length > 0 && template.Length == 0)
            Fault(spot, $"does nothing without \"use: Levels/{spot.Kind}\"");
        else if (spot.Kind.Length > 0 && made != null && made != spot.Kind)
            Fault(spot, $"is a {made}, because it has \"use: {template}\"");
        if (words.Groups["stage"] is { Success: true, Value: var named } && named != $"{stage}")
            Fault(spot, $"belongs to stage {stage}; for the stage in its name, it needs \"components: [TargetLevelStageAC: {{_targetWave: {named}}}]\"");
    }

    static Vector3 Vector(YamlNode? node) =>
        node is YamlSequenceNode { Children: [var x, var y, var z] } ? new(Number(x), Number(y), Number(z)) : default;

    static float Number(YamlNode? node) => Numbers.TryRead($"{node}", out float number) ? number : 0;

    [GeneratedRegex(@"^(?:(?<kind>PlayerCover|EnemyCover|Spawner)(?<stage>\d+)|PlayerStart$)")]
    private static partial Regex Names();
}
