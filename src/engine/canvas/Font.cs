// The game's font is Inter Bold, drawn narrower. It comes with the package Avalonia.Fonts.Inter, in a resource that contains several
// files. The resource begins with an index:
//
//   number of bytes in the rest of the index
//   version of the format
//   number of files
//   name, start and size of each file          the start is counted from the end of the index
using System.Buffers.Binary;
using System.Reflection;

namespace Korvel.Engine;

public static class Font
{
    /// <summary>Squeeze is a factor for the width of letters. Spacing is the space between two letters, divided by the line height.</summary>
    public const float Squeeze = 0.80f, Spacing = 0.012f;

    static readonly Lazy<byte[]> LazyFile = new(() => Read("/Assets/Inter-Bold.ttf"));
    static readonly Lazy<Metrics> Table = new(() => new Metrics(LazyFile.Value));

    /// <summary>All letters that the game can draw. Add the letters of a new language here.</summary>
    public static readonly char[] Letters = [.. Enumerable.Range(' ', 95).Concat(Enumerable.Range(0xA1, 95)).Select(static code => (char)code)
        .Concat("–—‘’“”„•…€−∞→").Where(static letter => Table.Value.Has(letter))];

    public static byte[] File => LazyFile.Value;

    /// <summary>Returns the width of a letter and the space after it, divided by the line height.</summary>
    public static float AdvanceOf(char letter) =>
        Table.Value.AdvanceOf(char.IsAsciiDigit(letter) ? '0' : letter) * Squeeze + Spacing;

    /// <summary>Returns the width of a text, divided by the line height.</summary>
    public static float WidthOf(ReadOnlySpan<char> text)
    {
        float width = 0;
        foreach (char letter in text)
            width += AdvanceOf(letter);
        return width;
    }

    static byte[] Read(string wanted)
    {
        var library = Assembly.LoadFrom(Path.Combine(AppContext.BaseDirectory, "Avalonia.Fonts.Inter.dll"));
        using var reader = new BinaryReader(library.GetManifestResourceStream("!AvaloniaResources")!);
        int files = reader.ReadInt32() + sizeof(int);
        reader.ReadInt32();
        for (int count = reader.ReadInt32(); count > 0; count--)
        {
            string name = reader.ReadString();
            int start = reader.ReadInt32();
            int size = reader.ReadInt32();
            if (name != wanted)
                continue;
            reader.BaseStream.Position = files + start;
            return reader.ReadBytes(size);
        }
        throw new FileNotFoundException("The package has no such font", wanted);
    }

    /// <summary>Reads the widths of letters from a TrueType file.</summary>
    sealed class Metrics
    {
        readonly byte[] _file;
        readonly Dictionary<string, int> _tables = [];
        readonly int _wide;
        readonly float _lineHeight;
        readonly float[] _known = new float[0x2200];

        public Metrics(byte[] file)
        {
            _file = file;
            for (int i = 0; i < Word(4); i++)
                _tables[System.Text.Encoding.ASCII.GetString(file, 12 + i * 16, 4)] = Long(12 + i * 16 + 8);
            int head = _tables["hhea"];
            _lineHeight = (short)Word(head + 4) - (short)Word(head + 6);
            _wide = Word(head + 34);
        }

        public float AdvanceOf(char letter)
        {
            if (letter >= _known.Length)
                return Measure(letter);
            if (_known[letter] == 0)
                _known[letter] = Measure(letter);
            return _known[letter];
        }

        public bool Has(char letter) => GlyphOf(letter) != 0;

        float Measure(char letter) => Word(_tables["hmtx"] + Math.Min(GlyphOf(letter), _wide - 1) * 4) / _lineHeight;

        /// <summary>Returns the index of a letter's glyph in the font file, or 0 if the font does not have the letter.</summary>
        int GlyphOf(char letter)
        {
            int map = _tables["cmap"];
            for (int i = 0; i < Word(map + 2); i++)
            {
                int table = map + Long(map + 4 + i * 8 + 4);
                if (Word(table) != 4)
                    continue;
                int segments = Word(table + 6) / 2, ends = table + 14, starts = ends + segments * 2 + 2;
                int deltas = starts + segments * 2, ranges = deltas + segments * 2;
                for (int s = 0; s < segments; s++)
                {
                    if (letter > Word(ends + s * 2))
                        continue;
                    int start = Word(starts + s * 2), range = Word(ranges + s * 2);
                    if (letter < start)
                        return 0;
                    if (range == 0)
                        return (letter + Word(deltas + s * 2)) & 0xFFFF;
                    int glyph = Word(ranges + s * 2 + range + (letter - start) * 2);
                    return glyph == 0 ? 0 : (glyph + Word(deltas + s * 2)) & 0xFFFF;
                }
            }
            return 0;
        }

        int Word(int at) => BinaryPrimitives.ReadUInt16BigEndian(_file.AsSpan(at));

        int Long(int at) => BinaryPrimitives.ReadInt32BigEndian(_file.AsSpan(at));
    }
}
