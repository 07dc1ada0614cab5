using System.Text;

namespace quill;

/// <summary>
/// A text that a script adds to again and again, as loops do. It is only put together when somebody wants to read it. One value
/// owns it, and nobody else ever sees it.
/// </summary>
sealed class GrowingText(string start, string? more)
{
    /// <summary>Shorter texts are joined at once.</summary>
    public const int ShortestLength = 256;

    StringBuilder? _all;

    public void Add(string? text)
    {
        _all ??= new StringBuilder(start).Append(more);
        _all.Append(text);
    }

    public override string ToString() => _all?.ToString() ?? start + more;
}
