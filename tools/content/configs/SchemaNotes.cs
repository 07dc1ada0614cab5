using System.Globalization;
using System.Text.RegularExpressions;
using static System.FormattableString;

namespace Korvel.Content;

/// <summary>Reads records.schema, in which the comment on each field contains the rules for its values.</summary>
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

    /// <summary>Returns the comment on a field or on a member of an enumeration. Empty if there is none.</summary>
    public string Of(string owner, string member) => _notes.GetValueOrDefault((owner, member), "");

    /// <summary>Returns the classes of records that a field may refer to: "ConfTask" for the comment "-> ConfTask". Empty for other fields.</summary>
    public static string[] Targets(string note) =>
        note.StartsWith("->", StringComparison.Ordinal) ? [.. RecordName().Matches(note).Select(match => match.Value)] : [];

    /// <summary>Returns the classes of records whose ids are in saved games.</summary>
    public IEnumerable<string> SavedTargets() =>
        _notes.Where(note => note.Key.Owner.StartsWith("Data", StringComparison.Ordinal)).SelectMany(note => Targets(note.Value)).Distinct();

    /// <summary>Returns the types that a script function in this field may have: "func(Entity)" for "func(Entity); needed". Empty for other comments.</summary>
    public static string[] FunctionTypes(string note) => Function().IsMatch(note) ? note.Split(';')[0].Split(" or ") : [];

    /// <summary>Returns the enumeration whose comments contain the rules for a field: "EnumLootType" for "see EnumLootType". Null for other comments.</summary>
    public static string? EnumWithRules(string note) => note.StartsWith("see ", StringComparison.Ordinal) ? note[4..].Trim() : null;

    /// <summary>Returns the text that the game puts in front of a field's value, such as "AffixDescription/". Empty for most fields.</summary>
    public static string Before(string note) => note.Split(", without \"") is [_, var rest] ? rest.Split('"')[0] : "";

    public static bool IsNeeded(string note) => Clauses(note).Contains("needed");

    public static bool IsTime(string note) => Clauses(note).Contains("hours:minutes");

    /// <summary>Returns the rule that a number breaks, such as "0 to 1", or null.</summary>
    /// <param name="fieldOf">Returns the value of the field with a given name, for rules such as "damage_min or more".</param>
    public static string? Misfit(string note, double number, Func<string, double?> fieldOf)
    {
        return Array.Find(Clauses(note), IsBroken);

        bool IsBroken(string rule)
        {
            if (rule == "whole")
                return number % 1 != 0;
            var limits = Limits().Match(rule).Groups;       // a missing limit is null, and a comparison with null is false
            return number < Read(limits["least"]) || number > Read(limits["most"]) || number <= Read(limits["above"]);
        }

        double? Read(Group limit)
        {
            if (!limit.Success)
                return null;
            return double.TryParse(limit.Value, CultureInfo.InvariantCulture, out double plain) ? plain : fieldOf(limit.Value);
        }
    }

    /// <summary>Checks a field of a row by comparing it with the row before. If it is wrong, returns what it has to be, such as "above 5".</summary>
    /// <param name="row">Index of the row.</param>
    public static string? MisfitInRow(string note, int row, double number, double before) =>
        Clauses(note).Select(clause => clause switch
        {
            "counts from 0" when number != row => Invariant($"{row}: rows count from 0"),
            "counts from 1" when number != row + 1 => Invariant($"{row + 1}: rows count from 1"),
            "rises from row to row" when row > 0 && number <= before => Invariant($"above {before}, the value of the row before"),
            "never falls from row to row" when number < before => Invariant($"{before} or more, the value of the row before"),
            _ => null,
        }).FirstOrDefault(static rule => rule != null);

    static string[] Clauses(string note) => note.Split("; ");

    [GeneratedRegex(@"^(?:(?<least>\S+) to (?<most>\S+)|(?<least>\S+) or more|above (?<above>\S+))$")]
    private static partial Regex Limits();

    [GeneratedRegex(@"^(?:coro )?func\b.*\(")]
    private static partial Regex Function();

    [GeneratedRegex(@"^(?:record|struct|enum) (\w+)")]
    private static partial Regex Heading();

    [GeneratedRegex(@"^  (\w+)\s*[:=][^#]*# (.*)$")]
    private static partial Regex Member();

    [GeneratedRegex(@"\b(?:Conf?|Proto)[A-Z]\w+")]
    private static partial Regex RecordName();
}
