namespace Korvel.Content;

/// <summary>What is wrong with the content, gathered so that one run shows everything.</summary>
public sealed class Problems
{
    readonly List<Problem> _all = [];

    /// <param name="File">Relative to the folder of the content, with "/".</param>
    /// <param name="Line">From 1; 0 for the file as a whole.</param>
    /// <param name="Source">The line itself, where it helps.</param>
    public readonly record struct Problem(string File, int Line, string Text, int Column = 1, string Source = "");

    public IReadOnlyList<Problem> All => _all;

    public void Add(string file, long line, string text) => _all.Add(new(file, (int)line, text));

    public void Add(Problem problem) => _all.Add(problem);
}
