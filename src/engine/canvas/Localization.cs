// Finds translated texts by name. Each language is a file or a folder in
// content/texts. If a language lacks a text, the English one is used.
using System.Text.RegularExpressions;

namespace Korvel.Engine;

public sealed partial class Localization
{
    const string First = "en";

    Dictionary<string, string>? _terms;
    string _language = First;

    public static Localization Current => Host.Current.Store<Localization>();

    public event Action? LanguageChanged;

    /// <summary>Returns the number that replaces "{@record.field}" in a text, or null if there is no such field.</summary>
    public Func<string, string?> NumberOf { get; set; } = static _ => null;

    public IReadOnlyList<string> Languages { get; } =
        [.. Resources.Content.Files.Where(file => file.StartsWith("texts/", StringComparison.Ordinal) && file.EndsWith(".txt", StringComparison.Ordinal))
            .Select(file => Path.ChangeExtension(file, null).Split('/')[1]).Distinct().Order()];

    public string Language
    {
        get => _language;
        set
        {
            if (value == _language)
                return;
            (_language, _terms) = (value, null);
            LanguageChanged?.Invoke();
        }
    }

    Dictionary<string, string> Terms => _terms ??= ReadWithFirst(_language);

    public IEnumerable<string> Categories => Terms.Keys.Where(term => term.Contains('/')).Select(term => term[..term.LastIndexOf('/')]).Distinct();

    public static bool Has(string term) => Current.Terms.ContainsKey(term);

    public static string? Find(string term) => Current.Fill(Current.Terms.GetValueOrDefault(term));

    public static string? FindIn(string language, string term) =>
        language == Current._language ? Find(term) : Current.Fill(Read(language).GetValueOrDefault(term));

    /// <summary>Returns the names of English texts that a language does not translate. Skips texts such as "Language/en", which need no translation.</summary>
    public static IReadOnlyList<string> MissingIn(string language)
    {
        var known = Read(language);
        return [.. Read(First).Keys.Where(term => !known.ContainsKey(term) && !term.StartsWith("Language/", StringComparison.Ordinal))];
    }

    /// <summary>Returns the text with the name <paramref name="term"/>, or this name if there is no such text. Replaces each {KEY} by its value.</summary>
    public static string Translate(string term, IReadOnlyDictionary<string, string>? values = null)
    {
        string text = Find(term) ?? term;
        if (values != null)
            foreach (var (name, value) in values)
                text = text.Replace("{" + name + "}", value);
        return text;
    }

    string? Fill(string? text) => text?.Contains("{@", StringComparison.Ordinal) != true ? text
        : RecordNumber().Replace(text, found => NumberOf(found.Groups[1].Value) ?? found.Value);

    [GeneratedRegex(@"\{(@[^}]+)\}")]
    private static partial Regex RecordNumber();

    static Dictionary<string, string> ReadWithFirst(string language)
    {
        var terms = Read(language);
        if (language != First && terms.Count > 0)
            foreach (var (term, text) in Read(First))
                terms.TryAdd(term, text);
        return terms;
    }

    static Dictionary<string, string> Read(string language)
    {
        var terms = new Dictionary<string, string>();
        foreach (string file in Shapes.Tables.Files("texts/" + language))
            Read(file, terms);
        return terms;
    }

    static void Read(string file, Dictionary<string, string> terms)
    {
        int number = 0;
        foreach (string raw in Resources.Content.ReadText(file).Split('\n'))
        {
            number++;
            string line = raw.Trim();
            if (line.Length == 0 || line[0] == '#')
                continue;
            int equals = line.IndexOf('=');
            if (equals < 0)
                throw new ContentException($"{file}:{number}: expected NAME = TEXT, not \"{line}\"");
            if (!terms.TryAdd(line[..equals].Trim(), line[(equals + 1)..].Trim().Replace("\\n", "\n")))
                throw new ContentException($"{file}:{number}: this term has a text already: \"{terms[line[..equals].Trim()]}\"");
        }
    }
}

/// <summary>Shows a translated text in the <see cref="Label"/> on the same object.</summary>
public sealed class Localize : Component
{
    readonly Dictionary<string, string> _values = [];
    string _term = "";

    [Authored]
    public string Term
    {
        get => _term;
        set { _term = value; Refresh(); }
    }

    /// <summary>Sets the value that replaces {name} in the text.</summary>
    public void SetParameter(string name, string value)
    {
        _values[name] = value;
        Refresh();
    }

    protected internal override void OnEnabled()
    {
        Localization.Current.LanguageChanged += Refresh;
        Refresh();
    }

    protected internal override void OnDisabled() => Localization.Current.LanguageChanged -= Refresh;

    void Refresh()
    {
        if (IsActiveAndEnabled && _term.Length > 0 && GetComponent<Label>() is { } label)
            label.Text = Localization.Translate(_term, _values);
    }
}
