using System.Text;

namespace quill;

/// <summary>A text to which a script appends again and again, for example in a loop. The parts are joined when the text is read.</summary>
sealed class GrowingText(string start, string? more)
{
    /// <summary>Number of characters that a text must have to become a GrowingText.</summary>
    public const int ShortestLength = 256;

    StringBuilder? _all;

    public void Add(string? text)
    {
        _all ??= new StringBuilder(start).Append(more);
        _all.Append(text);
    }

    public override string ToString() => _all?.ToString() ?? start + more;
}
