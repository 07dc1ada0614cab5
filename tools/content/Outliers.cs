using System.Globalization;
using System.Text.RegularExpressions;
using Korvel.Engine;
using Korvel.Engine.Shapes;
using YamlDotNet.Core;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

/// <summary>
/// A forgotten point makes ten of one, and seconds written as milliseconds a thousand. No number needs bounds of its own for that: all
/// others of its kind tell how large it may be, and the better the closer together they lie. The first of a new sort can be meant, so this is
/// told once and stops nothing.
/// </summary>
sealed partial class Outliers(Problems problems)
{
    /// <summary>How many times as large as all others, or as small, a number is before somebody is asked; and how many there have to be.</summary>
    const int TooLarge = 12, TooSmall = 100, Fewest = 3;

    /// <summary>The same, in both directions, where the others are close together; and how many times as large as another one they may be there.</summary>
    const float TooFarFromClose = 4, Close = 3;

    /// <summary>The same for those beside it, and where one of them is 1: that may stand for nothing, like the blow of somebody who never strikes.</summary>
    const int FewestNear = 4;

    /// <summary>The same for the smallest, which often stands for nothing, too.</summary>
    const int FewestAbove = 6;

    /// <summary>Where things stand is no amount, and a number that names a record none either. What stars ask for is compared with what their level has.</summary>
    static readonly HashSet<string> Passed = ["position", "rotation", "scale", "rect", "id", "star_1_value", "star_2_value", "star_3_value"];

    /// <summary>What says of which sort the numbers beside it are: coins are not compared with tokens.</summary>
    static readonly string[] Sorts = ["type", "item", "proto_id"];

    readonly record struct Found(string Name, float Size, string Text, string File, int Line);

    readonly Dictionary<string, List<Found>> _kinds = [];

    /// <summary>What several entries take over stands in the file once.</summary>
    readonly HashSet<YamlNode> _seen = new(ReferenceEqualityComparer.Instance);

    public void Run()
    {
        foreach (string file in Resources.Content.Files.Order(StringComparer.Ordinal))
            // What cannot be read is told by those who need it.
            new Problems().Try(file, () => Read(file));
        foreach (var kind in _kinds.Values.Where(static kind => kind.Count >= Fewest && (kind.Count >= FewestNear || !kind.Exists(static number => number.Size == 1))))
        {
            Compare(kind, isUp: true);
            Compare(kind, isUp: false);
        }
    }

    void Compare(List<Found> kind, bool isUp)
    {
        var sorted = kind.OrderBy(Reach).ToList();
        var (farthest, next) = (sorted[^1], sorted[^2]);
        // Only design data have rows that are alike; what is drawn or heard differs as it likes.
        bool isDesign = farthest.File.StartsWith("configs/", StringComparison.Ordinal);
        bool areAlike = isDesign && (isUp || kind.Count >= FewestAbove), areClose = areAlike && Reach(next) < Reach(sorted[(kind.Count - 1) / 2]) * Close;
        if (Reach(farthest) >= Reach(next) * (areClose ? TooFarFromClose : isUp ? TooLarge : TooSmall))
            Ask(farthest, $"nowhere else {(isUp ? "above" : "below")} {next.Text}");
        else if (areAlike)
            for (int i = 0; i < kind.Count; i++)
                CompareNeighbours(kind[i], kind[Math.Max(i - 2, 0)..Math.Min(i + 3, kind.Count)]);

        float Reach(Found number) => isUp ? number.Size : 1 / number.Size;

        // What grows from level to level has no bounds as a whole, but the two before it and the two behind it are much like it.
        void CompareNeighbours(Found number, List<Found> near)
        {
            near.Remove(number);
            var most = near.MaxBy(Reach);
            if (near.Count >= FewestNear - 1 && Reach(number) > Reach(most) * TooFarFromClose && Reach(most) < near.Min(Reach) * Close)
                Ask(number, $"nowhere beside it {(isUp ? "above" : "below")} {most.Text}");
        }
    }

    void Ask(Found number, string others)
    {
        if (!problems.All.Any(known => known.File == number.File && known.Line == number.Line && known.IsMistake))
            problems.Add(new(number.File, number.Line, $"{number.Name} is {number.Text} here, and {others}: does a point miss, or is another unit meant?", IsMistake: false));
    }

    void Read(string file)
    {
        string table = file.Split('/', '.')[0];
        if (file.EndsWith(".yaml", StringComparison.Ordinal) && Yaml.Read(file, Resources.Content.ReadText(file)) is { } root)
            Walk(root, "", "", file);
        else if (table is "effects" or "figures" or "icons" or "moves" or "places" or "poses" or "shapes" or "sounds")
            foreach (var entry in Tables.ReadFile(file).Below)
                Walk(entry, table, file);
    }

    void Walk(YamlNode node, string kind, string name, string file)
    {
        if (node is YamlMappingNode fields)
        {
            // What lies in one folder is alike: an enemy is not measured by the player.
            if (fields.Children.TryGetValue("class", out var type))
                kind = $"{(file.StartsWith("configs/", StringComparison.Ordinal) ? Path.GetDirectoryName(file) : "")} {type}";
            foreach (string sort in Sorts)
                if (fields.Children.TryGetValue(sort, out var which) && which is YamlScalarNode)
                    kind += $" {which}";
            foreach (var (key, value) in fields.Children)
                if (!Passed.Contains($"{key}"))
                    Walk(value, $"{key}" is "children" or "components" or "<<" ? kind : $"{kind}.{key}", $"{key}", file);
        }
        else if (node is YamlSequenceNode items)
            foreach (var item in items)
                Walk(item, kind, name, file);
        else if (node is YamlScalarNode { Style: ScalarStyle.Plain, Value: { } text } && _seen.Add(node))
            Add(kind, name, text, file, (int)node.Start.Line);
    }

    /// <summary>Entries have names of their own; the words of the lines below them are those of the table.</summary>
    void Walk(TableLine line, string kind, string file)
    {
        int number = int.Parse(line.Source.Split(':')[1], CultureInfo.InvariantCulture);
        foreach (var (name, values) in line.Options)
            foreach (string value in values.Split(','))
                Add($"{kind} {name}", name, value, file, number);
        // Of shapes and places these say where something is.
        if (kind.Split(' ') is ["effects" or "sounds" or "poses", _])
            for (int i = 0; i < line.Length; i++)
                Add($"{kind} {i}", line.Word, line.Words[i], file, number);
        foreach (var below in line.Below)
            Walk(below, $"{file.Split('/', '.')[0]} {below.Word}", file);
    }

    void Add(string kind, string name, string text, string file, int line)
    {
        if (!Amount().IsMatch(text) || Color().IsMatch(text) && !file.StartsWith("configs/", StringComparison.Ordinal)
            || !Numbers.TryRead(text, out float value) || value == 0)
            return;
        if (!_kinds.TryGetValue(kind, out var known))
            _kinds[kind] = known = [];
        known.Add(new(name, MathF.Abs(value), text, file, line));
    }

    [GeneratedRegex(@"^-?[\d.]+$")]
    private static partial Regex Amount();

    [GeneratedRegex(@"^\d{6}(\d\d)?$")]
    private static partial Regex Color();
}
