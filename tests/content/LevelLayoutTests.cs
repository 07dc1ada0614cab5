using System.Globalization;
using Korvel.Engine;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content.Tests;

/// <summary>Whether a level can be played where its props stand: everybody gets to a hiding place and can be shot at from there.</summary>
public class LevelLayoutTests
{
    const float Eye = 1.45f, Chest = 1.25f, Knee = 0.4f;

    internal readonly Dictionary<string, Vector3> _spots = [];

    [Theory]
    [InlineData("Yard1")]
    [InlineData("Yard2")]
    [InlineData("Yard3")]
    [InlineData("Yard4")]
    [InlineData("Town1")]
    [InlineData("Town2")]
    [InlineData("Town3")]
    [InlineData("Snow1")]
    [InlineData("Snow2")]
    [InlineData("Snow3")]
    [InlineData("Snow4")]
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
                    Walk(spawner, cover);
            foreach (string cover in Of($"EnemyCover{stage}"))
            {
                if (!Sees(Chest, cover, player))
                    faults.Add($"{cover} cannot hit {player}");
                if (Sees(Knee, cover, player))
                    faults.Add($"nothing covers {player} from {cover}");
            }
        }
        Assert.True(faults.Count == 0, string.Join("\n", faults));

        List<string> Of(string kind) => [.. _spots.Keys.Where(name => name.StartsWith(kind, StringComparison.Ordinal))];

        void Walk(string from, string to)
        {
            var path = new List<Vector3>();
            NavMesh.Current.FindPath(_spots[from], _spots[to], path);
            for (int i = 1; i < path.Count; i++)
                if (Physics.Raycast(path[i - 1] + Vector3.UnitY * Knee, path[i] - path[i - 1], out var hit, Vector3.Distance(path[i - 1], path[i]), Layers.MaskOf("Wall")))
                    faults.Add($"{from} cannot walk to {to}: {hit.Collider!.Object.Name} is in the way at {hit.Point}");
        }

        bool Sees(float height, string from, string to)
        {
            var (eye, target) = (_spots[from] + Vector3.UnitY * (height == Knee ? Knee : Eye), _spots[to] + Vector3.UnitY * height);
            return !Physics.Raycast(eye, target - eye, out _, Vector3.Distance(eye, target), Layers.MaskOf("Wall"));
        }
    }

    internal void Read(string level)
    {
        var scene = new YamlStream();
        scene.Load(new StringReader(Resources.Content.ReadText($"scenes/Levels/{level}.yaml")));
        foreach (var child in (YamlSequenceNode)scene.Documents[0].RootNode["children"])
        {
            var fields = (YamlMappingNode)child;
            string name = fields.Children["name"].ToString();
            if (name == "Place")
            {
                var place = new SceneObject(name);
                place.SetActive(false);
                place.AddComponent<Place>().File = fields["components"][0]["Place"]["File"].ToString();
                place.SetActive(true);
            }
            else
                _spots[name] = fields["position"] is YamlSequenceNode at ? new(Number(at[0]), Number(at[1]), Number(at[2])) : default;
        }
    }

    static float Number(YamlNode node) => float.Parse(node.ToString(), CultureInfo.InvariantCulture);
}

public class Probe
{
    [Theory]
    [InlineData("")]
    [InlineData("/work/shared/look/content")]
    public void Heights(string extra)
    {
        var lines = new List<string>();
        foreach (string level in (string[])["Yard1","Yard2","Yard3","Yard4","Town1","Town2","Town3","Snow1","Snow2","Snow3","Snow4"])
        {
            var game = FolderContent.OfGame();
            string root = Path.GetDirectoryName(game.PathOf("colors.txt"))!;
            var memory = new MemoryContent();
            foreach (string f in game.Files) memory.Add(f, game.Read(f));
            if (extra != "") { 
                foreach (string f in Directory.GetFiles(extra + "/places")) memory[$"places/{Path.GetFileName(f)}"] = File.ReadAllText(f).Replace("colour", "color");
                var all = new System.Text.StringBuilder(memory.ReadText("shapes/props.txt"));
                foreach (string f in Directory.GetFiles(extra + "/shapes")) all.Append('\n').Append(File.ReadAllText(f).Replace("colour", "color"));
                memory["shapes/props.txt"] = all.ToString();
            }
            using var host = new Host(new HostOptions { Content = memory });
            var t = new LevelLayoutTests(); 
            try { t.Read(level); } catch (Exception e) { lines.Add(level + " " + e.Message); continue; }
            foreach (var (name, at) in t._spots)
            {
                if (!name.StartsWith("EnemyCover")) continue;
                var player = t._spots["PlayerCover" + name[10]];
                float top = 0; string what = "-"; float dist = 0;
                for (float y = 0.1f; y < 1.6f; y += 0.05f)
                    if (Physics.Raycast(at + Vector3.UnitY * y, (player - at) with { Y = 0 }, out var hit, 1.6f, Layers.MaskOf("Wall")))
                        (top, what, dist) = (y, hit.Collider!.Object.Name, hit.Distance);
                lines.Add($"{level} {name} {at} top {top:0.00} {what} {dist:0.0}");
            }
        }
        File.WriteAllLines("/tmp/heights" + (extra == "" ? "0" : "1") + ".txt", lines);
    }
}
