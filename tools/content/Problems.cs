using System.Text.RegularExpressions;
using Korvel.Engine;

namespace Korvel.Content;

/// <summary>What is wrong with the content, gathered so that one run shows everything.</summary>
public sealed partial class Problems
{
    readonly List<Problem> _all = [];

    /// <param name="File">Relative to the folder of the content, with "/".</param>
    /// <param name="Line">From 1; 0 for the file as a whole.</param>
    /// <param name="Source">The line itself, where it helps.</param>
    /// <param name="IsMistake">Otherwise the game can be built all the same.</param>
    public readonly record struct Problem(string File, int Line, string Text, int Column = 1, string Source = "", bool IsMistake = true);

    public IReadOnlyList<Problem> All => _all;

    public bool HasMistakes => _all.Exists(problem => problem.IsMistake);

    public void Add(string file, long line, string text) => Add(new(file, (int)line, text));

    /// <summary>Several things may stumble over one mistake; it is told once.</summary>
    public void Add(Problem problem)
    {
        if (!_all.Exists(known => known.File == problem.File && known.Line == problem.Line && known.Text == problem.Text))
            _all.Add(problem);
    }

    /// <summary>Reads something of a file. Whatever that fails with is a mistake in the content, and the others are read all the same.</summary>
    public bool Try(string file, Action read)
    {
        try
        {
            read();
            return true;
        }
        catch (ContentException failure)
        {
            // Who uses something broken is not to blame.
            bool isKnown = failure.InnerException is ContentException { HasSource: true } cause
                && _all.Exists(known => cause.Message.StartsWith($"{known.File}:{known.Line}:", StringComparison.Ordinal));
            if (!isKnown)
                Add(file, failure);
        }
        catch (Exception failure)
        {
            Add(file, 0, $"this cannot be read: {failure.Message}");
        }
        return false;
    }

    /// <summary>The engine says "file:line: what".</summary>
    public void Add(string file, ContentException failure)
    {
        if (Where().Match(failure.Message) is { Success: true } where)
            Add(where.Groups["file"].Value, int.Parse(where.Groups["line"].Value), where.Groups["what"].Value);
        else
            Add(file, 0, failure.Message);
    }

    [GeneratedRegex(@"^(?<file>[^:]+):(?<line>\d+): (?<what>.*)$", RegexOptions.Singleline)]
    private static partial Regex Where();
}
