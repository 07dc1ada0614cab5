// Checks the texts of all languages, and the {VALUES}, <tags> and icons in them.
using System.Text.RegularExpressions;
using Korvel.Engine;
using Korvel.Engine.Shapes;

namespace Korvel.Content;

public sealed partial class ContentCheck
{
    /// <summary>A message lists at most this many missing texts.</summary>
    const int MostNamed = 20;

    void ReadTexts()
    {
        var languages = Localization.Current.Languages;
        var broken = languages.Where(language => !_problems.Try($"texts/{language}.txt", () => Localization.FindIn(language, ""))).ToList();
        if (broken.Contains(Localization.Current.Language))
        {
            _broken.Add("text");
            return;
        }
        foreach (string language in languages.Except(broken))
        {
            string file = $"texts/{language}.txt";
            var missing = Localization.MissingIn(language);
            if (missing.Count > 0)
                _problems.Add(new(file, 0, $"these texts are missing and appear in English: {string.Join(", ", missing.Take(MostNamed))}"
                    + (missing.Count > MostNamed ? $" and {missing.Count - MostNamed} more" : ""), IsMistake: false));
            if (Localization.FindIn(language, "Language/" + language) == null)
                _problems.Add(file, 0, $"the language has no name in the settings window; it needs a line \"Language/{language} = ...\"");
            foreach (string part in Tables.Files($"texts/{language}"))
                CheckLines(part);
        }
    }

    void CheckLines(string file)
    {
        string[] lines = Resources.Content.ReadText(file).Split('\n');
        for (int i = 0; i < lines.Length; i++)
            if (!lines[i].TrimStart().StartsWith('#'))
                foreach (string problem in ProblemsOf(lines[i]))
                    _problems.Add(file, i + 1, problem);
    }

    /// <param name="line">A line of a text file: "Name = text".</param>
    IEnumerable<string> ProblemsOf(string line)
    {
        string term = line.Split('=')[0].Trim();
        if (line.Trim().Except([.. Font.Letters, '\uFFFD']).ToArray() is { Length: > 0 } unknown)
            yield return $"\"{string.Concat(unknown)}\" would be drawn as '?'; add it to Font.Letters in src/engine/canvas";
        if (line.Split('=', 2) is [_, var text] && string.IsNullOrWhiteSpace(text))
            yield return $"{term} has no text";

        var values = ValuesIn(line);
        foreach (string value in values.Where(value => !IsFilledIn(value)))
            yield return $"{{{value}}} is never replaced by a value" + Spelling.Near(value, _codeTexts.Value.Where(static name => name.All(char.IsAsciiLetterUpper)));
        if (Localization.Find(term) is { } first && !values.SetEquals(ValuesIn(first)))
            yield return $"{term} has {Listed(values)}, but {Listed(ValuesIn(first))} in {Localization.Current.Language}";

        foreach (string mark in Mark().Matches(line).Select(static match => match.Groups[1].Value).Except(Label.Marks))
            yield return $"there is no tag <{mark}>; the tags are {string.Join(", ", Label.Marks)}";
        foreach (Match match in ColorOrIcon().Matches(line))
        {
            string name = match.Groups[2].Value;
            bool isColor = match.Groups[1].Value == "color";
            if (!(isColor ? IsColor(name) : IsIcon(name)))
                yield return $"there is no {(isColor ? "color" : "icon")} \"{name}\"";
        }

        // An icon may also be named by its number.
        static bool IsIcon(string name) => name.All(char.IsAsciiDigit) || Resources.Load<Sprite>(name) != null;

        static HashSet<string> ValuesIn(string text) => [.. Value().Matches(text).Select(static match => match.Groups[1].Value)];

        static string Listed(HashSet<string> values) => values.Count > 0 ? string.Join(", ", values.Select(static value => $"{{{value}}}")) : "no values";
    }

    /// <summary>Whether the game replaces {value} in a text.</summary>
    bool IsFilledIn(string value) => _data.HasNumber(value) || _codeTexts.Value.Contains(value) || _scripts.Texts.Exists(text => text.Text == value);

    /// <summary>Matches "{COUNT}" and "{@abilities/medkit.level_stats.heal}".</summary>
    [GeneratedRegex(@"\{(\w+|@[^}]+)\}")]
    private static partial Regex Value();

    [GeneratedRegex("<(/?[a-z]+)")]
    private static partial Regex Mark();

    [GeneratedRegex("<(color|sprite)=\"?#?([^\" >]+)")]
    private static partial Regex ColorOrIcon();
}
