namespace Korvel.Vosk;

public static class UiText
{
    /// <summary>Formats a number with spaces between the thousands, such as 12 480.</summary>
    public static string Number(long number) => number.ToString("#,0", System.Globalization.CultureInfo.InvariantCulture).Replace(',', ' ');

    public static string InCapitals(this string text) => text.ToUpperInvariant().Replace("ß", "SS", StringComparison.Ordinal);

    /// <summary>Formats a number with the decimal separator of the current language.</summary>
    public static string Decimal(float number, string format) =>
        number.ToString(format, System.Globalization.CultureInfo.InvariantCulture).Replace(".", Localization.Translate("DecimalPoint"), StringComparison.Ordinal);

    /// <summary>Returns a number from the design data as text, given a name such as "@abilities/medkit.level_stats.heal". Null if there is none.</summary>
    public static string? OfRecord(string name)
    {
        if (name.Split('.', 2) is not [var record, var field])
            return null;
        var number = AutogenBundle.FindNumber(G.Configs.Find<ConfBase>(record), field);
        return number is { } found ? Decimal((float)found, "0.##") : null;
    }

    /// <summary>Formats a share from 0 to 1 as a percentage. It is rounded down, so that 99.9% does not look complete.</summary>
    public static string Percent(float part) => $"{(int)(part * 100)}%";

    public static string Range(long least, long most) => least < most ? $"{Number(least)}–{Number(most)}" : Number(most);

    /// <summary>Colors a text. "color" is a name from content/colors.txt, such as "quiet".</summary>
    public static string Colored(string color, object text) => $"<color={color}>{text}</color>";

    /// <summary>Formats a value with its name before it, such as "Damage  120".</summary>
    public static string Fact(string term, long value) => $"{Colored("quiet", Localization.Translate(term))}  {Number(value)}";
}
