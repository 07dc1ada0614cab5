using System.Globalization;
using Korvel.Engine;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content.Tests;

/// <summary>Whether a level can be played where its props stand: everybody gets to a hiding place and can be shot at from there.</summary>
public class LevelLayoutTests
{
    const float Eye = 1.45f, Chest = 1.25f, Knee = 0.4f;

    /// <summary>The eye that looks over the player's shoulder, and the chest of an enemy who hides.</summary>
    const float View = 1.86f, Hidden = 0.6f;

    /// <summary>The way round the corner of Levels/StandingCover.</summary>
    const float Aside = 0.62f;

    /// <summary>Who stands here wants to be seen.</summary>
    static readonly HashSet<string> _open = ["Town3/EnemyCover0D", "Town4/EnemyCover2A", "Yard6/EnemyCover0A"];

    /// <summary>Covers that bring their own block, since it can break.</summary>
    readonly HashSet<string> _whole = [];

    /// <summary>Covers that the player steps beside when he shoots.</summary>
    readonly HashSet<string> _corners = [];

    /// <summary>Walls that enemies hide behind until they are shot to pieces.</summary>
    readonly List<string> _walls = [];

    readonly Dictionary<string, Vector3> _spots = [];

    /// <summary>Spawners at the edge of a roof.</summary>
    readonly HashSet<string> _edges = [];

    /// <summary>Those that are fought from cover to cover.</summary>
    public static TheoryData<string> Levels
    {
        get
        {
            var game = FolderContent.OfGame();
            return [.. game.Files.Where(file => file.StartsWith("scenes/Levels/", StringComparison.Ordinal) && game.ReadText(file).Contains("PlayerCover0", StringComparison.Ordinal))
                .Select(file => Path.GetFileNameWithoutExtension(file)!)];
        }
    }

    [Theory]
    [MemberData(nameof(Levels))]
    public void Everyone_reaches_a_cover_and_sees_the_other(string level)
    {
        using var host = new Host(new HostOptions { Content = FolderContent.OfGame() });
        Read(level);
        var faults = new List<string>();
        Walk("PlayerStart", "PlayerCover0");
        int stages = Of("PlayerCover").Count;
        for (int stage = 0; stage < stages; stage++)
        {
            string player = $"PlayerCover{stage}";
            if (stage > 0)
                Walk($"PlayerCover{stage - 1}", player);
            foreach (string spawner in Of($"Spawner{stage}"))
                foreach (string cover in Of($"EnemyCover{stage}").Where(cover => MathF.Abs(_spots[cover].Y - _spots[spawner].Y) < 1))
                {
                    string from = _edges.Contains(spawner) ? $"below {spawner}" : spawner;
                    if (from != spawner)
                        _spots[from] = Landing(_spots[spawner], _spots[cover]);
                    Walk(from, cover);
                }
            foreach (string cover in Of($"EnemyCover{stage}"))
            {
                var fires = _spots[player] + Vector3.UnitX * (_corners.Contains(player) ? Aside : 0);
                if (IsBlocked(_spots[cover] + Vector3.UnitY * Eye, fires + Vector3.UnitY * Chest))
                    faults.Add($"{cover} cannot hit {player}");
                if (!_whole.Contains(player) && !IsBlocked(_spots[cover] + Vector3.UnitY * Knee, _spots[player] + Vector3.UnitY * Knee))
                    faults.Add($"nothing covers {player} from {cover}");
                if (!_open.Contains($"{level}/{cover}") && !_walls.Exists(wall => Vector3.Distance(_spots[wall], _spots[cover]) < 1) && !IsBlocked(fires + Vector3.UnitY * View, _spots[cover] + Vector3.UnitY * Hidden))
                    faults.Add($"{cover} hides nobody from {player}");
            }
        }
        Assert.True(faults.Count == 0, string.Join("\n", faults));

        List<string> Of(string kind) => [.. _spots.Keys.Where(name => name.StartsWith(kind, StringComparison.Ordinal))];

        void Walk(string from, string to)
        {
            var path = new List<Vector3>();
            if (!NavMesh.Current.FindPath(_spots[from], _spots[to], path))
                faults.Add($"there is no way from {from} to {to}");
            for (int i = 1; i < path.Count; i++)
                if (Physics.Raycast(path[i - 1] + Vector3.UnitY * Knee, path[i] - path[i - 1], out var hit, Vector3.Distance(path[i - 1], path[i]), Layers.MaskOf("Wall")))
                    faults.Add($"{from} cannot walk to {to}: {hit.Collider!.Object.Name} is in the way at {hit.Point}");
        }

        static bool IsBlocked(Vector3 from, Vector3 to) =>
            Physics.Raycast(from, to - from, out _, Vector3.Distance(from, to), Layers.MaskOf("Wall"));
    }

    /// <summary>Whoever jumps down comes so far on his way.</summary>
    static Vector3 Landing(Vector3 edge, Vector3 cover) => edge + Vector3.Normalize((cover - edge).WithY(0)) * 2.4f;

    void Read(string level)
    {
        var scene = new YamlStream();
        scene.Load(new StringReader(Resources.Content.ReadText($"scenes/Levels/{level}.yaml")));
        foreach (var child in (YamlSequenceNode)scene.Documents[0].RootNode["children"])
        {
            var fields = (YamlMappingNode)child;
            string name = fields.Children["name"].ToString();
            if (name == "Place")
            {
                var scenery = new SceneObject(name);
                scenery.SetActive(false);
                scenery.AddComponent<Place>().File = fields["components"][0]["Place"]["File"].ToString();
                scenery.SetActive(true);
            }
            else
            {
                if (fields.Children.TryGetValue("use", out var template) && template.ToString() == "Objects/BreakingCover")
                    _whole.Add(name);
                if (template?.ToString() == "Levels/StandingCover")
                    _corners.Add(name);
                if (template?.ToString() == "Objects/ClayWall")
                    _walls.Add(name);
                if (fields.Children.TryGetValue("children", out var parts) && parts.ToString().Contains("Edge", StringComparison.Ordinal))
                    _edges.Add(name);
                _spots[name] = fields.Children.TryGetValue("position", out var place) && place is YamlSequenceNode at
                    ? new(Number(at[0]), Number(at[1]), Number(at[2])) : default;
            }
        }
    }

    static float Number(YamlNode node) => float.Parse(node.ToString(), CultureInfo.InvariantCulture);
}
