// Whether a scene can be fought in where its props stand: everybody stands on the ground, gets to a hiding place, and can be shot at
// from the other side. It reads what the names of objects say, as people give them: PlayerStart, PlayerCover0, EnemyCover0A,
// Spawner0A; the number is that of the stage. Whoever is called otherwise has a script of his own that knows better.
using System.Numerics;
using System.Text.RegularExpressions;
using Korvel.Engine;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

public sealed partial class LayoutCheck
{
    const float Eye = 1.45f, Chest = 1.25f, Knee = 0.4f;

    /// <summary>The eye that looks over the player's shoulder, and the chest of an enemy who hides.</summary>
    const float View = 1.86f, Hidden = 0.6f;

    /// <summary>What covers somebody stands so close to him, or it covers whoever fires.</summary>
    const float Near = 2;

    const float Body = 0.5f;

    /// <summary>The way round the corner of Levels/StandingCover.</summary>
    const float Aside = 0.62f;

    /// <summary>An enemy takes only a hiding place of his own floor, though it may have steps.</summary>
    const float SameFloor = 1, HighestStep = 0.5f;

    /// <summary>Degrees to each side in which a foe may be.</summary>
    const float WidestView = 60;

    /// <param name="IsEdge">Of a roof, from where he jumps down.</param>
    sealed record Spot(string Name, string Kind, int Stage, Vector3 At, float Turn, string Template, bool IsEdge, YamlMappingNode Node)
    {
        public bool IsForEnemies => Template is "Levels/EnemyCover" or "Levels/OpenCover";
    }

    /// <summary>Others, such as those that can break, say by themselves what they are.</summary>
    static readonly (string Template, string Kind)[] Kinds = [("Levels/PlayerCover", "PlayerCover"), ("Levels/StandingCover", "PlayerCover"),
        ("Levels/EnemyCover", "EnemyCover"), ("Levels/OpenCover", "EnemyCover"), ("Levels/Spawner", "Spawner")];

    const float LongestWay = 45;

    readonly string _file;
    readonly Problems _problems;
    readonly List<Spot> _spots = [];
    readonly List<SceneObject> _places = [];

    LayoutCheck(string file, Problems problems) => (_file, _problems) = (file, problems);

    /// <summary>Needs a host of its own, since it builds the places.</summary>
    /// <param name="scenes">Their paths below the folder of scenes; what is not there is passed over.</param>
    public static Problems Run(ContentSource content, IEnumerable<string> scenes)
    {
        using var host = new Host(new HostOptions { Content = content });
        var problems = new Problems();
        foreach (string file in scenes.Select(scene => $"scenes/{scene}.yaml").Where(content.Has))
        {
            var check = new LayoutCheck(file, problems);
            problems.Try(file, check.Check);
            check._places.ForEach(place => place.SetActive(false));         // the next scene has its own
        }
        return problems;
    }

    void Check()
    {
        int errors = Host.Current.Errors.Count;
        foreach (var child in (Yaml.Read(_file, Resources.Content.ReadText(_file)) as YamlMappingNode)?.List("children") ?? [])
        {
            BuildPlace(child);
            ReadSpot(child);
        }
        // A place with a mistake is told by its own line. Who stands there may be right.
        if (Host.Current.Errors.Count > errors)
            return;
        var start = Needs("PlayerStart", "the player comes in there");
        var first = Needs("PlayerCover0", "the player hides there first");
        if (start == null || first == null || _places.Count == 0)
            return;
        var stages = Of("PlayerCover").Select(static cover => cover.Stage).ToHashSet();
        foreach (var spot in _spots.Where(spot => spot.Kind.Length > 0 && !stages.Contains(spot.Stage)).DistinctBy(static spot => spot.Stage))
            Fault(spot, $"is of stage {spot.Stage}, and there is no \"PlayerCover{spot.Stage}\" where the player hides then");
        _spots.RemoveAll(spot => (spot.Kind.Length > 0 || spot == start) && !Stands(spot));
        Walk(start, first);
        CheckStages();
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
            Fault(spot, "lies under the floor");
        else if (!Physics.Raycast(knee, -Vector3.UnitY, out _, layers: Layers.MaskOf("Ground")))
            Fault(spot, "lies outside the ground");
        // Enemies may come out of a hut.
        else if (spot.Kind != "Spawner" && Physics.OverlapSphere(knee, 0.01f, Layers.MaskOf("Wall")) is [var wall, ..])
            Fault(spot, $"lies inside \"{wall.Object.Name}\"");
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
                    Fault(spawner, $"finds no hiding place for enemies in stage {spawner.Stage} at its height, so the stage never ends");
                foreach (var cover in covers.Where(cover => IsOnFloorOf(cover, spawner)))
                    Walk(spawner.IsEdge ? spawner with { Name = "below " + spawner.Name, At = Landing(spawner.At, cover.At) } : spawner, cover);
            }
            foreach (var cover in covers)
            {
                if (covers.Find(other => other != cover && Vector3.Distance(other.At, cover.At) < Body) is { } same && covers.IndexOf(same) < covers.IndexOf(cover))
                    Fault(cover, $"lies where {same.Name} does: two men would hide in each other");
                CheckSight(cover, player);
                CheckTurn(cover, player);
            }
            if (covers.Count > 0)
                CheckTurn(player, covers[0]);
        }
    }

    void CheckSight(Spot cover, Spot player)
    {
        var fires = player.At + Vector3.UnitX * (player.Template == "Levels/StandingCover" ? Aside : 0);
        if (IsBlocked(cover.At + Vector3.UnitY * Eye, fires + Vector3.UnitY * Chest))
            Fault(cover, $"cannot hit {player.Name}: something stands between them");

        // One that can break brings its own block, and a boat of the scene is not built here.
        bool isCovered = player.Template == "Objects/BreakingCover" || IsBeside(player, static thing => thing.Node.Component("Renderer") != null);
        var knee = player.At + Vector3.UnitY * Knee;
        if (!isCovered && !IsBlocked(knee, knee + Vector3.Normalize(cover.At - player.At) * Near))
            Fault(player, $"has nothing that covers it from {cover.Name}");

        bool isHidden = cover.Template == "Levels/OpenCover" || IsBeside(cover, static thing => thing.Template == "Objects/ClayWall");
        if (!isHidden && !IsBlocked(fires + Vector3.UnitY * View, cover.At + Vector3.UnitY * Hidden))
            Fault(cover, $"hides nobody from {player.Name}; who wants to be seen there uses Levels/OpenCover");
    }

    bool IsBeside(Spot spot, Func<Spot, bool> isWanted) => _spots.Exists(thing => Vector3.Distance(thing.At, spot.At) < 1 && isWanted(thing));

    /// <summary>Whoever hides looks over his cover, and the view with him.</summary>
    void CheckTurn(Spot spot, Spot foe)
    {
        var way = foe.At - spot.At;
        float wanted = MathF.Atan2(way.X, way.Z) * 180 / MathF.PI;
        if (MathF.Abs(MathF.IEEERemainder(wanted - spot.Turn, 360)) > WidestView)
            Fault(spot, $"looks away from {foe.Name}; \"rotation: [0, {wanted:0}, 0]\" would turn it there");
    }

    void Walk(Spot from, Spot to)
    {
        var path = new List<Vector3>();
        if (!NavMesh.Current.FindPath(from.At, to.At, path))
            Fault(from, $"has no way to {to.Name}");
        float length = path.Zip(path.Skip(1), Vector3.Distance).Sum();
        if (length > LongestWay)
            Fault(from, FormattableString.Invariant($"is {length:0} m from {to.Name}: nobody wants to wait so long"));
        // From roof to roof they jump.
        for (int i = 1; i < path.Count && MathF.Abs(from.At.Y - to.At.Y) < HighestStep; i++)
            if (Physics.Raycast(path[i - 1] + Vector3.UnitY * Knee, path[i] - path[i - 1], out var hit, Vector3.Distance(path[i - 1], path[i]), Layers.MaskOf("Wall")))
                Fault(from, $"has no way to {to.Name}: a {hit.Collider!.Object.Name} is in the way at {hit.Point}");
    }

    static bool IsOnFloorOf(Spot one, Spot other) => MathF.Abs(one.At.Y - other.At.Y) < SameFloor;

    static bool IsBlocked(Vector3 from, Vector3 to) => Physics.Raycast(from, to - from, out _, Vector3.Distance(from, to), Layers.MaskOf("Wall"));

    /// <summary>Whoever jumps down comes so far on his way.</summary>
    static Vector3 Landing(Vector3 edge, Vector3 cover) => edge + Vector3.Normalize((cover - edge).WithY(0)) * 2.4f;

    IEnumerable<Spot> Of(string kind) => _spots.Where(spot => spot.Kind == kind);

    void Fault(Spot spot, string what) => _problems.Add(_file, spot.Node.Start.Line, $"{spot.Name} {what}");

    /// <summary>The props of a place as the game builds them, without anything else of the scene.</summary>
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

    void ReadSpot(YamlMappingNode child)
    {
        string name = child.Text("name"), template = child.Text("use");
        var words = Names().Match(name);
        bool isEdge = child.List("children").Any(static part => part.Text("name") == "Edge");
        int stage = child.Component("TargetLevelStageAC") is YamlMappingNode level ? (int)Number(level.Field("_targetWave")) : 0;
        var (at, turn) = (Vector(child.Field("position")), Vector(child.Field("rotation")).Y);
        var spot = new Spot(name, words.Groups["kind"].Value, stage, at, turn, template, isEdge, child);
        _spots.Add(spot);
        if (spot.Kind.Length > 0 && template.Length == 0)
            Fault(spot, $"is only a name: it needs \"use: Levels/{spot.Kind}\"");
        else if (spot.Kind.Length > 0 && Array.Find(Kinds, kind => kind.Template == template).Kind is { } made && made != spot.Kind)
            Fault(spot, $"is made as a {made}: \"use: {template}\"");
        if (words.Groups["stage"] is { Success: true, Value: var named } && named != $"{stage}")
            Fault(spot, $"is of stage {stage}; its name wants \"components: [TargetLevelStageAC: {{_targetWave: {named}}}]\"");
    }

    static Vector3 Vector(YamlNode? node) =>
        node is YamlSequenceNode { Children: [var x, var y, var z] } ? new(Number(x), Number(y), Number(z)) : default;

    static float Number(YamlNode? node) => Numbers.TryRead($"{node}", out float number) ? number : 0;

    [GeneratedRegex(@"^(?:(?<kind>PlayerCover|EnemyCover|Spawner)(?<stage>\d+)|PlayerStart$)")]
    private static partial Regex Names();
}
