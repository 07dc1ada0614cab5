/*
 * Blends colours and converts them to and from hexadecimal text. Parts are stored as given; only
 * ToHex limits them to 0 to 1, so larger values are lost in the text.
 */
using System.Globalization;

namespace Korvel.Engine;

/// <summary>Red, green, blue and opacity, usually from 0 to 1. Larger values are allowed.</summary>
public record struct Color(float R, float G, float B, float A = 1)
{
    public static readonly Color White = new(1, 1, 1), Black = new(0, 0, 0), Clear = new(0, 0, 0, 0);

    public static Color Lerp(Color from, Color to, float factor)
    {
        factor = Maths.Clamp01(factor);
        return new(from.R + (to.R - from.R) * factor, from.G + (to.G - from.G) * factor,
            from.B + (to.B - from.B) * factor, from.A + (to.A - from.A) * factor);
    }

    public readonly Color WithAlpha(float alpha) => this with { A = alpha };

    /// <summary>Reads RRGGBB or RRGGBBAA, with or without a "#" in front.</summary>
    public static bool TryParse(ReadOnlySpan<char> text, out Color color)
    {
        // What the caller gets when the text cannot be read.
        color = White;
        if (text.StartsWith("#"))
            text = text[1..];
        if (text.Length is not (6 or 8) || !uint.TryParse(text, NumberStyles.HexNumber, CultureInfo.InvariantCulture, out uint bits))
            return false;
        // Adds full opacity as the lowest byte: FF8000 becomes FF8000FF, so both lengths are split
        // in the same way below.
        if (text.Length == 6)
            bits = bits << 8 | 0xFF;
        color = new((bits >> 24) / 255f, (bits >> 16 & 255) / 255f, (bits >> 8 & 255) / 255f, (bits & 255) / 255f);
        return true;
    }

    public readonly string ToHex()
    {
        return $"{Byte(R):X2}{Byte(G):X2}{Byte(B):X2}{Byte(A):X2}";

        // 0.5 gives 127.5, which rounds to 128 and is written as 80.
        static int Byte(float part) => (int)MathF.Round(Maths.Clamp01(part) * 255);
    }
}
