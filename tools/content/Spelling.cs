namespace Korvel.Content;

/// <summary>What a message about an unknown name adds, so that nobody has to look the right one up.</summary>
static class Spelling
{
    const int ShortList = 20;

    /// <summary>Returns the known name that was probably meant.</summary>
    public static string Near(string wrong, IEnumerable<string> known)
    {
        string? best = known.MinBy(name => Distance(wrong, name));
        return best != null && Distance(wrong, best) <= Math.Max(1, wrong.Length / 4) ? $"; did you mean \"{best}\"?" : "";
    }

    /// <summary>The same, and where nothing is near, all of a short list.</summary>
    public static string OneOf(string wrong, IReadOnlyCollection<string> known) =>
        Near(wrong, known) is { Length: > 0 } near ? near : known.Count <= ShortList ? $"; it has {string.Join(", ", known)}" : "";

    static int Distance(string a, string b)
    {
        int[] row = [.. Enumerable.Range(0, b.Length + 1)];
        for (int i = 0; i < a.Length; i++)
        {
            int corner = row[0];
            row[0] = i + 1;
            for (int k = 0; k < b.Length; k++)
            {
                int step = char.ToLowerInvariant(a[i]) == char.ToLowerInvariant(b[k]) ? corner : 1 + Math.Min(corner, Math.Min(row[k], row[k + 1]));
                (corner, row[k + 1]) = (row[k + 1], step);
            }
        }
        return row[b.Length];
    }
}
