// Draws letters in the game's font, as images with one byte per pixel: 0 is outside the letter, 255 inside.
using Raylib_cs;
using GameFont = Korvel.Engine.Font;

namespace Korvel.Desktop;

/// <summary>An image of a letter, without empty borders. All lengths are in pixels.</summary>
/// <param name="Offset">Distance of the image from the start of the letter (X) and from the top of the line (Y).</param>
/// <param name="Advance">Distance from the start of this letter to the start of the next one.</param>
readonly record struct Glyph(Bitmap Ink, Vector2 Offset, float Advance);

static unsafe class Glyphs
{
    public static Dictionary<char, Glyph> Draw(IEnumerable<char> letters, int lineHeight)
    {
        char[] wanted = [.. letters.Distinct()];
        int[] codes = [.. wanted.Select(letter => (int)letter)];
        GlyphInfo* glyphs;
        fixed (byte* file = GameFont.File)
        fixed (int* code = codes)
            glyphs = Raylib.LoadFontData(file, GameFont.File.Length, lineHeight, code, codes.Length, FontType.Default);
        var drawn = new Dictionary<char, Glyph>();
        for (int i = 0; i < wanted.Length; i++)
        {
            var image = glyphs[i].Image;
            var ink = image.Width * image.Height == 0 ? new Bitmap(1, 1, new byte[1])             // the space character has no pixels
                : new Bitmap(image.Width, image.Height, new Span<byte>(image.Data, image.Width * image.Height).ToArray());
            drawn[wanted[i]] = new(ink, new(glyphs[i].OffsetX, glyphs[i].OffsetY), glyphs[i].AdvanceX);
        }
        Raylib.UnloadFontData(glyphs, codes.Length);
        return drawn;
    }

    /// <summary>Draws a word as an image without empty borders.</summary>
    public static Bitmap Word(string word, int lineHeight)
    {
        var letters = Draw(word, lineHeight);
        int width = (int)word.Sum(letter => letters[letter].Advance + 2) + 8;
        var line = new Bitmap(width, lineHeight, new byte[width * lineHeight]);
        float at = 2;
        foreach (char letter in word)
        {
            var (ink, offset, advance) = letters[letter];
            for (int y = 0; y < ink.Height; y++)
                for (int x = 0; x < ink.Width; x++)
                {
                    int column = (int)(at + offset.X) + x, row = (int)offset.Y + y;
                    if (column >= 0 && column < width && row >= 0 && row < lineHeight)
                        line.Pixels[row * width + column] = Math.Max(line.Pixels[row * width + column], ink.Pixels[y * ink.Width + x]);
                }
            at += advance + 2;
        }
        var cut = line.Cropped();
        return cut.Shrunk(Math.Max(1, (int)(cut.Width * GameFont.Squeeze)), cut.Height);
    }
}
