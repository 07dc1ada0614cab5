// The texts of all languages: every letter can be drawn, every value is filled in, every mark is known.
using System.Text.RegularExpressions;
using Korvel.Engine;
using Korvel.Engine.Shapes;
using Korvel.Vosk.Core;

namespace Korvel.Content;

public sealed partial class ContentCheck
{
    /// <summary>How many missing terms a message names: a new language lacks hundreds.</summary>
    const int MostNamed = 20;

    void ReadTexts()
    {
        var languages = Localization.Current.Languages;
        var broken = languages.Where(language => !_problems.Try($"texts/{language}.txt", () => Localization.FindIn(language, ""))).ToList();
        if (broken.Contains(Localization.Current.Language))
        {
            _broken.Add("term");
            return;
        }
        foreach (string language in languages.Except(broken))
        {
            string file = $"texts/{language}.txt";
            var missing = Localization.MissingIn(language);
            if (missing.Count > 0)
                _problems.Add(new(file, 0, $"English stands in for {string.Join(", ", missing.Take(MostNamed))}"
                    + (missing.Count > MostNamed ? $" and {missing.Count - MostNamed} more" : ""), IsMistake: false));
            if (Localization.FindIn(language, "Language/" + language) == null)
                _problems.Add(file, 0, $"the settings don't know what to call it; it needs a line \"Language/{language} = ...\"");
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

    /// <param name="line">"Term = text".</param>
    IEnumerable<string> ProblemsOf(string line)
    {
        string term = line.Split('=')[0].Trim();
        if (line.Trim().Except([.. Font.Letters, '\uFFFD']).ToArray() is { Length: > 0 } unknown)
            yield return $"'?' would stand for \"{string.Concat(unknown)}\"; Font.Letters in src/engine/canvas has the letters that are drawn";
        if (line.Split('=', 2) is [_, var text] && string.IsNullOrWhiteSpace(text))
            yield return $"{term} says nothing";

        var values = ValuesIn(line);
        foreach (string value in values.Where(value => !IsFilledIn(value)))
            yield return $"nothing ever fills in {{{value}}}" + Spelling.Near(value, _spoken.Value.Where(static name => name.All(char.IsAsciiLetterUpper)));
        if (Localization.Find(term) is { } first && !values.SetEquals(ValuesIn(first)))
            yield return $"{term} has {Listed(values)} to fill in, and in {Localization.Current.Language} {Listed(ValuesIn(first))}";

        foreach (string mark in Mark().Matches(line).Select(static match => match.Groups[1].Value).Except(Label.Marks))
            yield return $"a text knows no <{mark}>; it has {string.Join(", ", Label.Marks)}";
        foreach (Match match in ColorOrSprite().Matches(line))
            if (!(match.Groups[1].Value == "color" ? IsColor(match.Groups[2].Value) : IsSprite(match.Groups[2].Value)))
                yield return $"there is no {match.Groups[1]} \"{match.Groups[2]}\"";

        // A sprite may also be named by its number.
        static bool IsSprite(string name) => name.All(char.IsAsciiDigit) || Resources.Load<Sprite>(name) != null;

        static HashSet<string> ValuesIn(string text) => [.. Value().Matches(text).Select(static match => match.Groups[1].Value)];

        static string Listed(HashSet<string> values) => values.Count > 0 ? string.Join(", ", values.Select(static value => $"{{{value}}}")) : "nothing";
    }

    /// <summary>Whether a record has this value, or the game or a script names it.</summary>
    bool IsFilledIn(string value) => _data.HasNumber(value) || _spoken.Value.Contains(value) || _scripts.Texts.Exists(text => text.Text == value);

    /// <summary>"{COUNT}" or "{@abilities/medkit.level_stats.heal}".</summary>
    [GeneratedRegex(@"\{(\w+|@[^}]+)\}")]
    private static partial Regex Value();

    [GeneratedRegex("<(/?[a-z]+)")]
    private static partial Regex Mark();

    [GeneratedRegex("<(color|sprite)=\"?#?([^\" >]+)")]
    private static partial Regex ColorOrSprite();
}
