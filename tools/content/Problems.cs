namespace Korvel.Content;

/// <summary>What is wrong with the content, gathered so that one run shows everything.</summary>
public sealed class Problems
{
    readonly List<Problem> _all = [];

    /// <param name="File">Relative to the folder of the content, with "/".</param>
    /// <param name="Line">From 1; 0 for the file as a whole.</param>
    public readonly record struct Problem(string File, int Line, string Text);

    public IReadOnlyList<Problem> All => _all;

    public void Add(string file, long line, string text) => _all.Add(new(file, (int)line, text));
}
