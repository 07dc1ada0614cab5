// The letters of the interface. Each pixel of the texture contains the distance to the outline
// of the letter, so one texture is enough for all sizes. All digits have the same width.
using Raylib_cs;
using GameFont = Korvel.Engine.Font;

namespace Korvel.Desktop;

/// <summary>Where a letter is in the texture, and how it is placed in a line of text. Lengths are fractions of the line's height.</summary>
readonly record struct Letter(TexturePart Part, Vector2 Offset, Vector2 Size, float Advance);

sealed class LetterAtlas
{
    const int LineHeight = 72;      // pixels of the texture
    const int Margin = 12;          // pixels around each letter, for its outline and its soft shadow
    const int Fine = 4;             // letters are drawn larger by this factor, and then made smaller
    const int Spread = 3;           // pixels by which vertical strokes are widened on each side, before the letter is made smaller
    const int Size = 2048;

    /// <summary>Pixels of the texture contain their distance to a letter's outline. This is the largest distance, as a fraction of the line's height.</summary>
    public const float Reach = (float)Margin / LineHeight;

    readonly Letter[] _letters = new Letter[0x2300];
    readonly Letter _unknown;

    public sealed record Made(char[] Signs, Letter[] Letters, Mipmaps Picture);

    public LetterAtlas(Made made)
    {
        for (int i = 0; i < made.Signs.Length; i++)
            _letters[made.Signs[i]] = made.Letters[i];
        _unknown = _letters['?'];
        Texture = made.Picture.Upload(Rlgl.TEXTURE_WRAP_CLAMP);
    }

    /// <summary>Loads or draws the letters on another thread.</summary>
    public static Task<Made> Begin()
    {
        var kept = DiskCache.Find("letters", ["Inter Bold", GameFont.File.Length.ToString(), new(GameFont.Letters)]);
        return Task.Run(() =>
        {
            var (signs, letters, picture) = kept.Get(Read, Draw, Write);
            return new Made(signs, letters, picture.WithSmaller());
        });
    }

    public uint Texture { get; }

    public ref readonly Letter this[char letter]
    {
        get
        {
            if (letter < _letters.Length && _letters[letter].Advance > 0)
                return ref _letters[letter];
            return ref _unknown;
        }
    }

    static (char[], Letter[], Bitmap) Read(BinaryReader reader) =>
        (reader.ReadArray<char>(), reader.ReadArray<Letter>(), Bitmap.Read(reader));

    static void Write(BinaryWriter writer, (char[] Signs, Letter[] Letters, Bitmap Picture) atlas)
    {
        writer.WriteArray(atlas.Signs);
        writer.WriteArray(atlas.Letters);
        Bitmap.Write(writer, atlas.Picture);
    }

    static (char[], Letter[], Bitmap) Draw()
    {
        char[] wanted = GameFont.Letters;
        var glyphs = Glyphs.Draw(wanted, LineHeight * Fine);
        var pictures = new Bitmap[wanted.Length];
        Parallel.For(0, wanted.Length, i => pictures[i] = Distances(glyphs[wanted[i]].Ink));

        var packer = new AtlasPacker(Size, 1);
        var letters = new Letter[wanted.Length];
        for (int i = 0; i < wanted.Length; i++)
        {
            var glyph = glyphs[wanted[i]];
            float advance = GameFont.AdvanceOf(wanted[i]), own = glyph.Advance * GameFont.Squeeze / Fine / LineHeight + GameFont.Spacing;
            var offset = (new Vector2(glyph.Offset.X * GameFont.Squeeze, glyph.Offset.Y) / Fine - new Vector2(Margin)) / LineHeight;
            offset.X += char.IsAsciiDigit(wanted[i]) ? (advance - own) / 2 : 0;
            letters[i] = new(packer.Add(pictures[i]), offset, new Vector2(pictures[i].Width, pictures[i].Height) / LineHeight, advance);
        }
        return (wanted, letters, packer.Picture);
    }

    /// <summary>Returns the distance field of a letter: white is deep inside the letter, gray is its outline, black is far outside.</summary>
    static Bitmap Distances(Bitmap letter)
    {
        const int far = Margin * Fine;
        var (ink, fineWidth, fineHeight) = SpreadInk(letter, far);
        float[] outside = ToNearest(ink, fineWidth, fineHeight, true), inside = ToNearest(ink, fineWidth, fineHeight, false);
        int width = fineWidth / Fine, height = fineHeight / Fine;
        var picture = new Bitmap(width, height, new byte[width * height]);
        for (int i = 0; i < width * height; i++)
        {
            int at = (i / width * Fine + Fine / 2) * fineWidth + i % width * Fine + Fine / 2;
            float distance = ink[at] ? MathF.Sqrt(inside[at]) : -MathF.Sqrt(outside[at]);
            picture.Pixels[i] = (byte)(127.5f + 127.5f * Math.Clamp(distance / far, -1, 1));
        }
        return picture;
    }

    /// <summary>Narrows a letter, widens its vertical strokes again and adds an empty border.</summary>
    static (bool[] Ink, int Width, int Height) SpreadInk(Bitmap letter, int border)
    {
        letter = letter.Shrunk(Math.Max(1, (int)(letter.Width * GameFont.Squeeze)), letter.Height);
        int width = letter.Width + 2 * border, height = letter.Height + 2 * border;
        var ink = new bool[width * height];
        for (int i = 0; i < letter.Width * letter.Height; i++)
            if (letter.Pixels[i] > 127)
                ink.AsSpan((border + i / letter.Width) * width + border + i % letter.Width - Spread, 2 * Spread + 1).Fill(true);
        return (ink, width, height);
    }

    /// <summary>Returns for each pixel the squared distance to the nearest pixel with ink, or without ink if <paramref name="wanted"/> is false.</summary>
    static float[] ToNearest(bool[] ink, int width, int height, bool wanted)
    {
        const float never = 1e12f;
        var field = new float[ink.Length];
        for (int i = 0; i < ink.Length; i++)
            field[i] = ink[i] == wanted ? 0 : never;
        // Calculates the distances along each column, then along each row, with the algorithm of Felzenszwalb and Huttenlocher.
        int longest = Math.Max(width, height);
        float[] line = new float[longest], borders = new float[longest + 1];
        var hull = new int[longest];
        for (int x = 0; x < width; x++)
            Along(x, width, height);
        for (int y = 0; y < height; y++)
            Along(y * width, 1, width);
        return field;

        void Along(int start, int step, int count)
        {
            for (int i = 0; i < count; i++)
                line[i] = field[start + i * step];
            int last = 0;
            hull[0] = 0;
            (borders[0], borders[1]) = (float.MinValue, float.MaxValue);
            for (int i = 1; i < count; i++)
            {
                float meet = Meet(i, hull[last]);
                while (last > 0 && meet <= borders[last])
                    meet = Meet(i, hull[--last]);
                hull[++last] = i;
                (borders[last], borders[last + 1]) = (meet, float.MaxValue);
            }
            for (int i = 0, at = 0; i < count; i++)
            {
                while (borders[at + 1] < i)
                    at++;
                field[start + i * step] = (i - hull[at]) * (i - hull[at]) + line[hull[at]];
            }
        }

        float Meet(int a, int b) => (float)(((double)line[a] + a * a - line[b] - b * b) / (2 * (a - b)));
    }
}
