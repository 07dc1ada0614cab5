using YamlDotNet.Core;
using YamlDotNet.RepresentationModel;

namespace Korvel.Engine;

/// <summary>Reads YAML. Mistakes throw an exception with their file and line.</summary>
public static class Yaml
{
    /// <summary>Returns the root of the file, or null if the file is empty.</summary>
    public static YamlNode? Read(string file, string text)
    {
        var stream = new YamlStream();
        try
        {
            stream.Load(new StringReader(text));
        }
        catch (Exception failure) when (failure is YamlException or InvalidOperationException)
        {
            // If a bracket is never closed, the parser reports a wrong line. So look for such a bracket first.
            if (OpenBracket(text) is { } open)
                throw new ContentException($"{file}:{open.Line}: this {open.Bracket} is never closed", failure);
            int tab = Array.FindIndex(text.Split('\n'), static line => line.TrimStart(' ').StartsWith('\t'));
            if (tab >= 0)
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
            char letter = text[i], before = i == 0 ? ' ' : text[i - 1];
            if (letter == '\n')
                line++;
            else if (quote != '\0')
                quote = letter == quote ? '\0' : quote;
            else if (letter is '"' or '\'' && !char.IsLetterOrDigit(before))
                quote = letter;
            else if (letter == '#' && char.IsWhiteSpace(before))
                i = EndOfLine(text, i) - 1;
            else if (letter is '[' or '{')
                open.Push((letter, line));
            else if (letter is ']' or '}')
                open.TryPop(out _);
        }
        return quote == '\0' && open.TryPeek(out var last) ? last : null;

        static int EndOfLine(string text, int from)
        {
            int end = text.IndexOf('\n', from);
            return end >= 0 ? end : text.Length;
        }
    }
}
