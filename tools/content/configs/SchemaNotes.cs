using System.Globalization;
using System.Text.RegularExpressions;
using static System.FormattableString;

namespace Korvel.Content;

/// <summary>
/// What a field of the schema refers to and may be, read from the comments there: "-> ConfTask", "term", "sprite", "0 to 1",
/// "needed". So the check knows as much as a person who reads the schema.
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

    public static bool IsNeeded(string note) => Clauses(note).Contains("needed");

    /// <summary>"0 to 1", "1 or more", "above 0", "whole": returns the rule that a number breaks, or null.</summary>
    /// <param name="fieldOf">Tells another field of the record, which may stand in place of a bound.</param>
    public static string? Misfit(string note, double number, Func<string, double?> fieldOf)
    {
        return Array.Find(Clauses(note), clause => clause == "whole" && number % 1 != 0 || Bounds().Match(clause).Groups is var bounds
            && (number < Read(bounds["least"]) || number > Read(bounds["most"]) || number <= Read(bounds["above"])));

        double? Read(Group bound) => !bound.Success ? null
            : double.TryParse(bound.Value, CultureInfo.InvariantCulture, out double plain) ? plain : fieldOf(bound.Value);
    }

    /// <summary>"from 0", "rises", "never falls": returns what the number has to be in this row, or null when it is so.</summary>
    public static string? MisfitInRow(string note, int row, double number, double before) =>
        Clauses(note).Select(clause => clause switch
        {
            "from 0" when number != row => Invariant($"{row}: rows count from 0"),
            "from 1" when number != row + 1 => Invariant($"{row + 1}: rows count from 1"),
            "rises" when row > 0 && number <= before => Invariant($"above {before}, as the row before has it"),
            "never falls" when number < before => Invariant($"{before} or more, as the row before has it"),
            _ => null,
        }).FirstOrDefault(static rule => rule != null);

    static string[] Clauses(string note) => note.Split("; ");

    [GeneratedRegex(@"^(?:(?<least>\S+) to (?<most>\S+)|(?<least>\S+) or more|above (?<above>\S+))$")]
    private static partial Regex Bounds();

    [GeneratedRegex(@"^(?:coro )?func\b.*\(")]
    private static partial Regex Function();

    [GeneratedRegex(@"^(?:record|struct|enum) (\w+)")]
    private static partial Regex Heading();

    [GeneratedRegex(@"^  (\w+)\s*[:=][^#]*# (.*)$")]
    private static partial Regex Member();

    [GeneratedRegex(@"\b(?:Conf?|Proto)[A-Z]\w+")]
    private static partial Regex RecordName();
}
