using System.Text.RegularExpressions;
using Korvel.Engine;

namespace Korvel.Content;

/// <summary>Collects the faults of the content, so that one run shows all of them.</summary>
public sealed partial class Problems
{
    readonly List<Problem> _all = [];

    /// <param name="File">The path inside the content folder, such as "configs/tasks.yaml".</param>
    /// <param name="Line">Counted from 1, or 0 for the file as a whole.</param>
    /// <param name="Source">The text of the line, or empty.</param>
    /// <param name="IsMistake">False for a warning. Warnings do not stop the build.</param>
    public readonly record struct Problem(string File, int Line, string Text, int Column = 1, string Source = "", bool IsMistake = true);

    public IReadOnlyList<Problem> All => _all;

    public bool HasMistakes => _all.Exists(problem => problem.IsMistake);

    public void Add(string file, long line, string text) => Add(new(file, (int)line, text));

    public void Add(Problem problem)
    {
        if (!_all.Exists(known => known.File == problem.File && known.Line == problem.Line && known.Text == problem.Text))
            _all.Add(problem);
    }

    /// <summary>Runs code that reads a file, and reports its exceptions as faults of the file. Returns true if there were none.</summary>
    public bool Try(string file, Action read)
    {
        try
        {
            read();
            return true;
        }
        catch (ContentException failure)
        {
            // The fault of a broken file is not reported again for each file that uses it.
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

    /// <summary>Adds a fault that the engine found. The message begins with "file:line: " if the engine knows the line.</summary>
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
