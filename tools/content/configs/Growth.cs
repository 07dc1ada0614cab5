using System.Globalization;
using Korvel.Autogen;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

/// <summary>"{first: {...}, growth: 1.1, levels: 16}" stands for 16 rows. In each row, every number is 1.1 times as large as in the row before.</summary>
/// <param name="Step">Numbers are rounded to multiples of this value. It is 0.1, unless the file sets "round".</param>
sealed record Growth(YamlMappingNode First, double Factor, int Levels, double Step)
{
    public const string Example = "{first: {...}, growth: 1.1, levels: 16}";

    /// <summary>Reads a node such as "{first: {...}, growth: 1.1, levels: 16}". Returns null for other nodes.</summary>
    public static Growth? In(YamlMappingNode node)
    {
        var fields = node.Children;
        bool hasStep = fields.ContainsKey("round");
        int expected = hasStep ? 4 : 3;
        if (fields.Count != expected || !fields.TryGetValue("first", out var first) || first is not YamlMappingNode row)
            return null;
        if (Number("growth") is not (>= 1 and <= 2 and var factor))
            return null;
        if (Number("levels") is not (>= 2 and <= 1000 and var levels))
            return null;
        double? step = hasStep ? Number("round") : 0.1;
        return step > 0 ? new(row, factor, (int)levels, step.Value) : null;

        double? Number(string key) => fields.TryGetValue(key, out var value) ? Read(value) : null;
    }

    /// <summary>Changes a copy of the first row into the row with this index, by multiplying its numbers.</summary>
    public void Apply(object row, int level)
    {
        if (level == 0)
            return;
        double factor = Math.Pow(Factor, level);
        foreach (var field in AutogenBundle.Type(row.GetType().Name)!.Fields)
            if (field.SetNumber != null && First.Children.TryGetValue(field.Name, out var written) && Read(written) is { } number)
                field.SetNumber(row, Math.Round(number * factor / Step, MidpointRounding.AwayFromZero) * Step);
    }

    static double? Read(YamlNode node) =>
        double.TryParse((node as YamlScalarNode)?.Value, NumberStyles.Float, CultureInfo.InvariantCulture, out double number) ? number : null;
}
