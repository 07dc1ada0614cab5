using System.Globalization;
using Korvel.Autogen;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

/// <summary>
/// Rows of a table that grow evenly: "{first: {damage_min: 8, damage_max: 12}, growth: 1.115, levels: 16}". Each number is that of
/// the first row, times the growth for every level since, rounded to tenths or to what "round" says.
/// </summary>
sealed record Growth(YamlMappingNode First, double Factor, int Levels, double Step)
{
    public const string Example = "{first: {...}, growth: 1.1, levels: 16}";

    /// <summary>Returns what the node says, or null when it is no growth.</summary>
    public static Growth? In(YamlMappingNode node)
    {
        var children = node.Children;
        return children.TryGetValue("first", out var first) && first is YamlMappingNode row
            && Number("growth") is >= 1 and <= 2 and var factor && Number("levels") is >= 2 and <= 1000 and var levels
            && (children.ContainsKey("round") ? Number("round") : 0.1) is > 0 and var step
            && children.Count == (children.ContainsKey("round") ? 4 : 3)
            ? new(row, factor, (int)levels, step) : null;

        double? Number(string key) => children.TryGetValue(key, out var value) ? Read(value) : null;
    }

    /// <summary>Makes the first row that of a later level.</summary>
    public void Apply(object row, int level)
    {
        if (level == 0)
            return;
        foreach (var field in AutogenBundle.Type(row.GetType().Name)!.Fields)
            if (field.SetNumber != null && First.Children.TryGetValue(field.Name, out var written) && Read(written) is { } number)
                field.SetNumber(row, Math.Round(number * Math.Pow(Factor, level) / Step, MidpointRounding.AwayFromZero) * Step);
    }

    static double? Read(YamlNode node) =>
        double.TryParse((node as YamlScalarNode)?.Value, NumberStyles.Float, CultureInfo.InvariantCulture, out double number) ? number : null;
}
