using System.Globalization;
using System.Text.RegularExpressions;
using System.Web;
using Korvel.Autogen;

namespace Korvel.Vosk.Core;

public static partial class Extensions
{
    public static TValue? GetOr<TKey, TValue>(this IReadOnlyDictionary<TKey, TValue> dictionary, TKey key, TValue? default_val) =>
        dictionary.TryGetValue(key, out var value) ? value : default_val;

    public static string Trace<T>(this IReadOnlyList<T> list) =>
        list.Count == 0 ? "<empty list>" : string.Join(", ", list.Select(item => item?.ToString() ?? "<null>"));

    public static string Trace<TKey, TValue>(this IReadOnlyDictionary<TKey, TValue> dictionary, string separator = ": ") =>
        string.Join(", ", dictionary.Select(pair => pair.Key + separator + pair.Value));

    public static string Truncate(this string str, int max_length) =>
        string.IsNullOrEmpty(str) || str.Length <= max_length ? str : str[..max_length];

    public static string ReplaceFirst(this string text, string search, string replace)
    {
        int at = text.IndexOf(search, StringComparison.Ordinal);
        return at < 0 ? text : text[..at] + replace + text[(at + search.Length)..];
    }

    /// <summary>Replaces slashes by a character that looks the same but does not separate parts of a path.</summary>
    public static string EscapeSlash(this string src) => src.Replace('/', '\u2215');

    /// <summary>Replaces escape sequences such as \n by the characters they stand for. Returns "???" if one of them is invalid.</summary>
    public static string Unescape(this string? str)
    {
        try
        {
            // A single backslash at the end is an incomplete escape sequence, but Regex.Unescape accepts it.
            bool isWhole = (str!.Length - str.TrimEnd('\\').Length) % 2 == 0;
            return isWhole ? Regex.Unescape(str) : throw new ArgumentException("incomplete");
        }
        catch (Exception failure) when (failure is ArgumentException or NullReferenceException)
        {
            Log.Error("Could not unescape string '" + str + "'");
            return "???";
        }
    }

    public static string UnescapeName(this string str, int NAME_MAX_LENGTH) => str.Unescape().Truncate(NAME_MAX_LENGTH);

    /// <summary>Reads a version such as 1.2 or 1.2.3. Returns false if the text is something else.</summary>
    public static bool ExtractVersion(this string? v, out int maj, out int min, out int pat)
    {
        maj = min = pat = 0;
        string[] parts = v?.Split('.') ?? [];
        if (parts.Length is not (2 or 3))
            return false;
        if (!Read(parts[0], ref maj) || !Read(parts[1], ref min))
            return false;
        return parts.Length == 2 || Read(parts[2], ref pat);

        static bool Read(string part, ref int number)
        {
            if (!int.TryParse(part, NumberStyles.Integer, CultureInfo.InvariantCulture, out int read))
                return false;
            number = read;
            return true;
        }
    }

    public static string RemoveQueryStringByKey(this string url, string key)
    {
        if (string.IsNullOrEmpty(url))
            return url;
        var address = new Uri(url, UriKind.Absolute);
        var parameters = HttpUtility.ParseQueryString(address.Query);
        parameters.Remove(key);
        return address.ReplaceURIQueryString(parameters);
    }

    public static string ReplaceURIQueryString(this Uri address, System.Collections.Specialized.NameValueCollection parameters)
    {
        string path = address.GetLeftPart(UriPartial.Path);
        return parameters.Count == 0 ? path
            : $"{path}?{string.Join("&", parameters.AllKeys.Select(key => $"{key}={Uri.EscapeDataString(parameters[key] ?? "")}"))}";
    }

    public static long ParseStockAmount(this string amount_str) =>
        (long)double.Parse(amount_str, NumberStyles.Float | NumberStyles.AllowThousands, CultureInfo.InvariantCulture);

    public static string BaseName(this string stats_str) => stats_str[(stats_str.LastIndexOf('/') + 1)..];

    /// <summary>Returns "money" for "@stocks/money".</summary>
    public static string ShortAlias(this ConfBase proto) => proto.strid.BaseName();

    /// <summary>Returns "stocks/money" for "@stocks/money".</summary>
    public static string StatsAlias(this ConfBase proto) => proto.strid[1..];

    public static string StatsAliasWithout(this ConfBase proto, string to_remove) => proto.StatsAlias().Replace(to_remove, "");

    public static uint SafeId(this ConfBase? proto) => proto?.id ?? 0;

    /// <summary>Returns "levels_game_levels_0" for "@levels/game_levels_0".</summary>
    public static string GetSceneName(this ConfBase self) => self.strid.Replace("@", "").Replace('/', '_');
}
