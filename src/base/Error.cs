using System.Diagnostics.CodeAnalysis;
using System.Globalization;

namespace Korvel.Asserts;

/// <summary>Checks conditions that must always be true, and throws an exception if one is not.</summary>
public static class Error
{
    public static void Verify([DoesNotReturnIf(false)] bool condition)
    {
        if (!condition)
            throw new Exception();
    }

    public static void Verify([DoesNotReturnIf(false)] bool condition, string msg)
    {
        if (!condition)
            throw new Exception(msg);
    }

    public static void Verify([DoesNotReturnIf(false)] bool condition, string fmt, params ReadOnlySpan<object?> vals)
    {
        if (!condition)
            throw new Exception(string.Format(CultureInfo.InvariantCulture, fmt, vals));
    }
}
