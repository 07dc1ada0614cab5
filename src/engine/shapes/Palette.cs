// Colors as they look on the screen. A table writes them as six hexadecimal digits or as a name of content/colors.txt,
// with '*' for lighter or darker and '@' for see-through: 8f4f38, rust, rust*0.7, rust@0.5
// In a shape, a name that stands for several colors means one of them at random.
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

    /// <param name="random">Chooses where a name stands for several colors; otherwise it is the first one.</param>
    public static Vector3? TryFind(string text, Random? random = null)
    {
        var (name, light) = Split(text, '*');
        if (Host.Current.Store<Cache>().Names.TryGetValue(name, out var several))
            name = several[random?.Next(several.Length) ?? 0];
        if (name.Length != 6 || !int.TryParse(name, NumberStyles.HexNumber, CultureInfo.InvariantCulture, out int digits))
            return null;
        return new Vector3(digits >> 16, digits >> 8 & 255, digits & 255) / 255 * light;
    }

    /// <summary>A color of the interface, with its strength.</summary>
    public static Vector4 FindInk(string text)
    {
        var (name, strength) = Split(text, '@');
        return strength is >= 0 and <= 1 ? new Vector4(Find(name), strength)
            : throw new ContentException($"'{text}' is no color: its strength goes from 0 to 1");
    }

    /// <summary>A word and the number behind the mark; 1 when there is none.</summary>
    public static (string Word, float Number) Split(string text, char mark) => text.Split(mark) is [var word, var number]
        ? (word, Numbers.TryRead(number, out float part) ? part : throw new ContentException($"'{text}' is no color: '{number}' is no number"))
        : (text, 1);

    /// <summary>Four values from 0 to 1 as the bytes of a vertex, the first one lowest.</summary>
    public static uint Pack(float first, float second, float third, float fourth)
    {
        return Byte(first) | Byte(second) << 8 | Byte(third) << 16 | Byte(fourth) << 24;

        static uint Byte(float value) => (uint)(Math.Clamp(value, 0, 1) * 255 + 0.5f);
    }

    public static uint Pack(Vector3 color) => Pack(color.X, color.Y, color.Z, 1);
    public static uint Pack(Vector4 ink) => Pack(ink.X, ink.Y, ink.Z, ink.W);
}
