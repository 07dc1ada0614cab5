namespace Korvel.Vosk;

/// <summary>Texts that windows put together. Colors are names of content/colors.txt.</summary>
public static class UiText
{
    /// <summary>Writes a number with its thousands apart: 12 480.</summary>
    public static string Number(long number) => number.ToString("#,0", System.Globalization.CultureInfo.InvariantCulture).Replace(',', ' ');

    /// <summary>Writes a name as a title. No capital stands for ß, so it becomes two.</summary>
    public static string InCapitals(this string text) => text.ToUpperInvariant().Replace("ß", "SS", StringComparison.Ordinal);

    /// <summary>Writes a number with what is behind its point, which is a comma in some languages.</summary>
    public static string Decimal(float number, string format) =>
        number.ToString(format, System.Globalization.CultureInfo.InvariantCulture).Replace(".", Localization.Translate("DecimalPoint"), StringComparison.Ordinal);

    /// <summary>Writes what a text names as "@abilities/medkit.level_stats.heal": that number of the record. Null when there is none.</summary>
    public static string? OfRecord(string name) =>
        name.Split('.', 2) is [var record, var field] && AutogenBundle.FindNumber(G.Configs.Find<ConfBase>(record), field) is { } number ? Decimal((float)number, "0.##") : null;

    /// <summary>Writes a part, 0 to 1, and only a whole one as 100.</summary>
    public static string Percent(float part) => $"{(int)(part * 100)}%";

    /// <summary>What can come of something that is drawn: one number where that is certain.</summary>
    public static string Range(long least, long most) => least < most ? $"{Number(least)}–{Number(most)}" : Number(most);

    public static string Colored(string color, object text) => $"<color={color}>{text}</color>";

    /// <summary>Writes what something is, quietly, and how much of it.</summary>
    public static string Fact(string term, long value) => $"{Colored("quiet", Localization.Translate(term))}  {Number(value)}";
}
