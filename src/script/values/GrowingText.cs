using System.Text;

namespace quill;

/// <summary>A text to which a script appends again and again, for example in a loop. The parts are joined when the text is read.</summary>
sealed class GrowingText(string start, string? more)
{
    /// <summary>If a text has at least this many characters, it becomes a GrowingText when a script appends to it. Shorter texts are joined at once.</summary>
    public const int ShortestLength = 256;

    StringBuilder? _all;

    public void Add(string? text)
    {
        _all ??= new StringBuilder(start).Append(more);
        _all.Append(text);
    }

    public override string ToString() => _all?.ToString() ?? start + more;
}
