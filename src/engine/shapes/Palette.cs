// Reads colors in content tables, such as 8f4f38, rust, rust*0.7 and rust@0.5. The name "rust" is from content/colors.txt.
// A number after "*" makes a color lighter or darker, and a number after "@" is its opacity. A name can stand for several
// colors. Shapes choose one of them at random.
using System.Globalization;

namespace Korvel.Engine.Shapes;

public static class Palette
{
    sealed class Cache
    {
        public readonly Dictionary<string, string[]> Names = !Tables.Has("colors") ? []
            : Tables.Read("colors").Below.DistinctBy(line => line.Word).ToDictionary(line => line.Word, line => line.Words.ToArray());
    }

    public static Vector3 Find(string text) => TryFind(text) ?? throw new ContentException($"'{text}' is no color");

    /// <param name="random">Chooses the color if a name stands for several. Null to take the first one.</param>
    public static Vector3? TryFind(string text, Random? random = null)
    {
        var (name, light) = Split(text, '*');
        if (Host.Current.Store<Cache>().Names.TryGetValue(name, out var several))
            name = several[random?.Next(several.Length) ?? 0];
        if (name.Length != 6 || !int.TryParse(name, NumberStyles.HexNumber, CultureInfo.InvariantCulture, out int digits))
            return null;
        return new Vector3(digits >> 16, digits >> 8 & 255, digits & 255) / 255 * light;
    }

    /// <summary>Returns a color and its opacity, which is written after "@".</summary>
    public static Vector4 FindInk(string text)
    {
        var (name, strength) = Split(text, '@');
        return strength is >= 0 and <= 1 ? new Vector4(Find(name), strength)
            : throw new ContentException($"'{text}' is no color: the number after @ has to be from 0 to 1");
    }

    /// <summary>Splits a text such as "rust*0.7" at the mark. Without a mark, the number is 1.</summary>
    public static (string Word, float Number) Split(string text, char mark) => text.Split(mark) is [var word, var number]
        ? (word, Numbers.TryRead(number, out float part) ? part : throw new ContentException($"'{text}' is no color: '{number}' is no number"))
        : (text, 1);

    /// <summary>Packs four values from 0 to 1 into one number, a byte each. The first one is in the lowest byte.</summary>
    public static uint Pack(float first, float second, float third, float fourth)
    {
        return Byte(first) | Byte(second) << 8 | Byte(third) << 16 | Byte(fourth) << 24;

        static uint Byte(float value) => (uint)(Math.Clamp(value, 0, 1) * 255 + 0.5f);
    }

    public static uint Pack(Vector3 color) => Pack(color.X, color.Y, color.Z, 1);
    public static uint Pack(Vector4 ink) => Pack(ink.X, ink.Y, ink.Z, ink.W);
}
