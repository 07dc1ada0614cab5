using System.Text.RegularExpressions;

namespace Korvel.Content;

/// <summary>
/// What a field of the schema refers to, read from the comments there: "-> ConfTask", "term", "sprite", "template". So the
/// check knows as much as a person who reads the schema.
/// </summary>
public sealed partial class SchemaNotes
{
    readonly Dictionary<(string Owner, string Member), string> _notes = [];

    public SchemaNotes(string schema)
    {
        string owner = "";
        foreach (string line in schema.Split('\n'))
        {
            if (Heading().Match(line) is { Success: true } heading)
                owner = heading.Groups[1].Value;
            else if (Member().Match(line) is { Success: true } member)
                _notes[(owner, member.Groups[1].Value)] = member.Groups[2].Value;
        }
    }

    public static SchemaNotes Load()
    {
        using var schema = new StreamReader(typeof(SchemaNotes).Assembly.GetManifestResourceStream("records.schema")!);
        return new(schema.ReadToEnd());
    }

    /// <summary>The comment behind a field of a record or a member of an enumeration; empty without one.</summary>
    public string Of(string owner, string member) => _notes.GetValueOrDefault((owner, member), "");

    /// <summary>The kinds of records whose id stands in the field; none when it holds a plain number.</summary>
    public static string[] Targets(string note) =>
        note.StartsWith("->", StringComparison.Ordinal) ? [.. RecordName().Matches(note).Select(match => match.Value)] : [];

    /// <summary>The kinds of records that a saved game names: its own records refer to them.</summary>
    public IEnumerable<string> SavedTargets() =>
        _notes.Where(note => note.Key.Owner.StartsWith("Data", StringComparison.Ordinal)).SelectMany(note => Targets(note.Value)).Distinct();

    /// <summary>"coro func(Entity) or func(Entity, Entity); plays the level": how the game calls the function that the field names.</summary>
    public static string[] Calls(string note) => Function().IsMatch(note) ? note.Split(';')[0].Split(" or ") : [];

    /// <summary>"see EnumLootType": another field of that enumeration decides.</summary>
    public static string? DecidedBy(string note) => note.StartsWith("see ", StringComparison.Ordinal) ? note[4..].Trim() : null;

    /// <summary>"term, after "Affixes/"": the game puts that before the name.</summary>
    public static string Before(string note) => note.Split(", after \"") is [_, var rest] ? rest.Split('"')[0] : "";

    [GeneratedRegex(@"^(?:coro )?func\b.*\(")]
    private static partial Regex Function();

    [GeneratedRegex(@"^(?:record|struct|enum) (\w+)")]
    private static partial Regex Heading();

    [GeneratedRegex(@"^  (\w+)\s*[:=][^#]*# (.*)$")]
    private static partial Regex Member();

    [GeneratedRegex(@"\b(?:Conf?|Proto)[A-Z]\w+")]
    private static partial Regex RecordName();
}
