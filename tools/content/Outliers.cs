using System.Globalization;
using System.Text.RegularExpressions;
using Korvel.Engine;
using Korvel.Engine.Shapes;
using YamlDotNet.Core;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

/// <summary>Warns of probable typos, such as a forgotten decimal point, by comparing each number with others of the same field.</summary>
sealed partial class Outliers(Problems problems)
{
    /// <summary>One of the two ways in which a number can be unusual: too large or too small.</summary>
    /// <param name="ReachOf">Returns how unusual a number is.</param>
    /// <param name="Limit">A number is probably a typo if it is this many times larger (or smaller) than all others.</param>
    /// <param name="FewestRows">If the field has at least this many numbers, each one is also compared with those in the rows around it.</param>
    sealed record Direction(string Word, Func<Found, float> ReachOf, float Limit, int FewestRows);

    static readonly Direction[] Directions =
    [
        new("above", static number => number.Size, 12, 3),
        new("below", static number => 1 / number.Size, 100, 6),
    ];

    /// <summary>Numbers are similar if the largest is less than three times as large as the smallest (or, for a whole field, as the median).</summary>
    const float Similar = 3;

    /// <summary>A number that is four times as large as several similar ones is probably a typo.</summary>
    const float LimitIfSimilar = 4;

    const int FewestToCompare = 3;

    const int RowsToEachSide = 2;

    /// <summary>A number is compared with the rows around it only if there are at least three such rows.</summary>
    const int FewestNeighbours = 3;

    /// <summary>Fields that are not compared, because their numbers may differ widely.</summary>
    static readonly HashSet<string> Skipped = ["position", "rotation", "scale", "rect", "id", "star_1_value", "star_2_value", "star_3_value"];

    /// <summary>Tables in which each position in a line has a fixed meaning.</summary>
    static readonly string[] FixedOrder = ["effects", "sounds", "poses"];

    /// <summary>Fields that say what a number is about. An amount of coins is not compared with an amount of energy.</summary>
    static readonly string[] Sorts = ["type", "item", "proto_id"];

    readonly record struct Found(string Name, float Size, string Text, string File, int Line);

    /// <summary>All numbers in the content. For example, "poses hips" has the numbers in the lines "hips" of all poses.</summary>
    readonly Dictionary<string, List<Found>> _kinds = [];

    /// <summary>Values that were read already. A value that several records share counts only once.</summary>
    readonly HashSet<YamlNode> _seen = new(ReferenceEqualityComparer.Instance);

    public void Run()
    {
        foreach (string file in Resources.Content.Files.Order(StringComparer.Ordinal))
            new Problems().Try(file, () => Read(file));     // other checks report files that cannot be read
        foreach (var kind in _kinds.Values)
        {
            bool hasOne = kind.Exists(static number => number.Size == 1);
            if (kind.Count - (hasOne ? 1 : 0) < FewestToCompare)         // 1 often means "no effect", so it says nothing about the others
                continue;
            foreach (var direction in Directions)
                Compare(kind, direction);
        }
    }

    void Compare(List<Found> kind, Direction direction)
    {
        var sorted = kind.OrderBy(direction.ReachOf).ToList();
        // Numbers in neighbouring rows are usually similar in design data, but not in other files.
        bool hasRows = sorted[^1].File.StartsWith("configs/", StringComparison.Ordinal) && kind.Count >= direction.FewestRows;
        if (CompareWithAll(sorted, direction, hasRows) || !hasRows)
            return;
        for (int i = 0; i < kind.Count; i++)
            CompareWithNeighbours(kind, i, direction);
    }

    /// <summary>Warns if the most unusual number is far from all others. Returns true after a warning.</summary>
    /// <param name="sorted">All numbers of a kind, the most unusual one last.</param>
    bool CompareWithAll(List<Found> sorted, Direction direction, bool hasRows)
    {
        var (farthest, next, usual) = (sorted[^1], sorted[^2], sorted[(sorted.Count - 1) / 2]);
        float others = direction.ReachOf(next);
        bool areSimilar = hasRows && others < direction.ReachOf(usual) * Similar;
        if (direction.ReachOf(farthest) < others * (areSimilar ? LimitIfSimilar : direction.Limit))
            return false;
        Warn(farthest, $"nowhere else {direction.Word} {next.Text}");
        return true;
    }

    /// <summary>Warns if a number is far from the numbers in the rows around it.</summary>
    void CompareWithNeighbours(List<Found> kind, int index, Direction direction)
    {
        var number = kind[index];
        var near = kind[Math.Max(index - RowsToEachSide, 0)..Math.Min(index + RowsToEachSide + 1, kind.Count)];
        near.Remove(number);
        if (near.Count < FewestNeighbours)
            return;
        var next = near.MaxBy(direction.ReachOf);
        float others = direction.ReachOf(next);
        bool areSimilar = others < near.Min(direction.ReachOf) * Similar;
        if (areSimilar && direction.ReachOf(number) > others * LimitIfSimilar)
            Warn(number, $"in the rows around it never {direction.Word} {next.Text}");
    }

    void Warn(Found number, string others)
    {
        if (!problems.All.Any(known => known.File == number.File && known.Line == number.Line && known.IsMistake))
            problems.Add(new(number.File, number.Line, $"{number.Name} is {number.Text} here, but {others}: is a decimal point missing, or is the unit wrong?", IsMistake: false));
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
            // Records are compared only within their folder, because numbers for enemies differ from numbers for the player.
            if (fields.Children.TryGetValue("class", out var type))
                kind = $"{(file.StartsWith("configs/", StringComparison.Ordinal) ? Path.GetDirectoryName(file) : "")} {type}";
            foreach (string sort in Sorts)
                if (fields.Children.TryGetValue(sort, out var which) && which is YamlScalarNode)
                    kind += $" {which}";
            foreach (var (key, value) in fields.Children)
                if (!Skipped.Contains($"{key}"))
                    Walk(value, $"{key}" is "children" or "components" or "<<" ? kind : $"{kind}.{key}", $"{key}", file);
        }
        else if (node is YamlSequenceNode items)
            foreach (var item in items)
                Walk(item, kind, name, file);
        else if (node is YamlScalarNode { Style: ScalarStyle.Plain, Value: { } text } && _seen.Add(node))
            Add(kind, name, text, file, (int)node.Start.Line);
    }

    /// <summary>Collects the numbers in a line of a table and in the indented lines below it.</summary>
    /// <param name="kind">The kind of the numbers, such as "poses hips". Only numbers of the same kind are compared.</param>
    void Walk(TableLine line, string kind, string file)
    {
        string table = file.Split('/', '.')[0];
        int number = int.Parse(line.Source.Split(':')[1], CultureInfo.InvariantCulture);
        foreach (var (name, values) in line.Options)
            foreach (string value in values.Split(','))
                Add($"{kind} {name}", name, value, file, number);
        bool isEntry = kind == table;
        if (!isEntry && FixedOrder.Contains(table))
            for (int i = 0; i < line.Length; i++)
                Add($"{kind} {i}", line.Word, line.Words[i], file, number);
        foreach (var below in line.Below)
            Walk(below, $"{table} {below.Word}", file);
    }

    void Add(string kind, string name, string text, string file, int line)
    {
        bool isColor = Color().IsMatch(text) && !file.StartsWith("configs/", StringComparison.Ordinal);
        if (isColor || !Amount().IsMatch(text))
            return;
        if (!Numbers.TryRead(text, out float value) || value == 0)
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
