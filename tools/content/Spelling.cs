namespace Korvel.Content;

/// <summary>Suggests the name that was probably meant, for messages about unknown names.</summary>
static class Spelling
{
    const int ShortList = 20;

    const int ShortestPart = 4;

    static readonly char[] Digits = [.. "0123456789"];

    /// <summary>Returns "; did you mean ...?" with the most similar name, or an empty string if none is similar.</summary>
    public static string Near(string wrong, IEnumerable<string> known)
    {
        string? best = known.MinBy(name => Distance(wrong, name));
        if (best == null || Distance(wrong, best) > Math.Max(1, wrong.Length / 4))
            best = wrong.Length >= ShortestPart ? known.Where(name => name.Contains(wrong, StringComparison.OrdinalIgnoreCase)).MinBy(name => name.Length) : null;
        return best != null ? $"; did you mean \"{best}\"?" : "";
    }

    /// <summary>Returns the known name that differs by a single typo, or null. "Cover2" does not count as a typo of "Cover1".</summary>
    public static string? Slip(string wrong, IEnumerable<string> known) => wrong.Length < ShortestPart ? null
        : known.FirstOrDefault(name => Distance(wrong, name) <= 1 && wrong.TrimEnd(Digits) != name.TrimEnd(Digits));

    /// <summary>Returns the end of a message about a wrong name, such as "; did you mean ...?" or "; it has ...". May be empty.</summary>
    public static string OneOf(string wrong, IReadOnlyCollection<string> known)
    {
        string near = Near(wrong, known);
        if (near.Length > 0)
            return near;
        return known.Count <= ShortList ? $"; it has {string.Join(", ", known)}" : "";
    }

    /// <summary>Counts letters that are wrong, missing, added, or exchanged with the next one.</summary>
    static int Distance(string a, string b)
    {
        var slips = new int[a.Length + 1, b.Length + 1];
        for (int i = 0; i <= a.Length; i++)
            for (int k = 0; k <= b.Length; k++)
            {
                slips[i, k] = i + k;
                if (i == 0 || k == 0)
                    continue;
                slips[i, k] = Math.Min(slips[i - 1, k - 1] + (IsSame(i, k) ? 0 : 1), 1 + Math.Min(slips[i - 1, k], slips[i, k - 1]));
                bool areExchanged = i > 1 && k > 1 && IsSame(i - 1, k) && IsSame(i, k - 1);
                if (areExchanged)
                    slips[i, k] = Math.Min(slips[i, k], slips[i - 2, k - 2] + 1);
            }
        return slips[a.Length, b.Length];

        bool IsSame(int i, int k) => char.ToLowerInvariant(a[i - 1]) == char.ToLowerInvariant(b[k - 1]);
    }
}
