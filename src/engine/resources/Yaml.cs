using YamlDotNet.Core;
using YamlDotNet.RepresentationModel;

namespace Korvel.Engine;

/// <summary>Reads YAML, and says where it cannot be read.</summary>
public static class Yaml
{
    /// <summary>The whole content of a file; none when it is empty.</summary>
    public static YamlNode? Read(string file, string text)
    {
        var stream = new YamlStream();
        try
        {
            stream.Load(new StringReader(text));
        }
        catch (Exception failure) when (failure is YamlException or InvalidOperationException)
        {
            // After an open bracket the reader goes on until it stumbles over something innocent, and sometimes over itself.
            if (OpenBracket(text) is { } open)
                throw new ContentException($"{file}:{open.Line}: this {open.Bracket} is never closed", failure);
            if (Array.FindIndex(text.Split('\n'), static line => line.TrimStart(' ').StartsWith('\t')) is >= 0 and var tab)
                throw new ContentException($"{file}:{tab + 1}: a line begins with spaces, never with a tab", failure);
            throw new ContentException($"{file}:{(failure as YamlException)?.Start.Line ?? 1}: {failure.Message}", failure);
        }
        return stream.Documents.FirstOrDefault()?.RootNode;
    }

    static (char Bracket, int Line)? OpenBracket(string text)
    {
        var open = new Stack<(char Bracket, int Line)>();
        int line = 1;
        char quote = '\0';
        for (int i = 0; i < text.Length; i++)
        {
            char letter = text[i];
            if (letter == '\n')
                line++;
            else if (quote != '\0')
                quote = letter == quote ? '\0' : quote;
            else if (letter is '"' or '\'' && (i == 0 || !char.IsLetterOrDigit(text[i - 1])))
                quote = letter;
            else if (letter == '#' && (i == 0 || char.IsWhiteSpace(text[i - 1])))
                i = text.IndexOf('\n', i) is var end and >= 0 ? end - 1 : text.Length;
            else if (letter is '[' or '{')
                open.Push((letter, line));
            else if (letter is ']' or '}')
                open.TryPop(out _);
        }
        return quote == '\0' && open.TryPeek(out var last) ? last : null;
    }
}
