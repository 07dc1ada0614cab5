// Text of the interface. It may hold marks: <color=#RRGGBB>...</color>, <sprite=0> or <sprite=NAME> for an icon within the
// line, <link=NAME>...</link> for words that can be touched, and <br>. It is cut into pieces once, when it changes.
using System.Globalization;

namespace Korvel.Engine;

public enum TextAlign { Left, Middle, Right }

public sealed class Label : Graphic
{
    readonly record struct Piece(string Text, string? Icon, Color? Color, float Width, bool BreaksLine, string? Link = null);

    readonly List<Piece> _pieces = [];
    string _text = "", _shown = "\0", _wrappedText = "";
    float _widthAtOne, _wrappedAt = -1;
    int _lines = 1;

    [Authored]
    public string Text
    {
        get => _text;
        set => _text = value ?? "";
    }

    /// <summary>Height of a line; capitals are 0.6 of it.</summary>
    [Authored] public float Size = 42;
    [Authored] public TextAlign Align = TextAlign.Left;

    /// <summary>Colors from top to bottom, by name; multiplied by the color.</summary>
    [Authored] public string Shade = "text";
    [Authored] public float Outline, Spacing, Lean;
    [Authored] public string Line = "ink";

    /// <summary>A title has a soft shadow and an outline.</summary>
    [Authored] public bool IsTitle;

    /// <summary>Breaks lines at the width of the rectangle; otherwise a long text becomes smaller to fit.</summary>
    [Authored] public bool Wraps;

    /// <summary>Left out where it would be lower than so many pixels: nobody could read it.</summary>
    [Authored] public float LeastPixels;

    /// <summary>Says the same in short, and is seen only where that one is left out.</summary>
    [Authored] public Label? InPlaceOf;

    /// <summary>Whether marks such as <color=...> are obeyed; otherwise the text is shown letter for letter.</summary>
    public bool HasMarks = true;

    /// <summary>Icons that &lt;sprite=0&gt; and so on stand for.</summary>
    [Authored] public List<string> Sprites = [];

    /// <summary>What a text that does not wrap covers, in the middle of its rectangle or at the side to which it is aligned.</summary>
    public Vector2 Written
    {
        get
        {
            Read();
            return new(_widthAtOne * Size, _lines * Size);
        }
    }

    /// <summary>Height of a line as it is drawn: less than <see cref="Size"/> where a long text has become smaller to fit.</summary>
    public float LineHeight => Lay(Rect.Size);

    protected internal override void Draw(ICanvasPainter painter, Vector2 size)
    {
        if (_text.Length == 0 || IsTooLow(size) || InPlaceOf is { } longer && !longer.IsTooLow(longer.Rect.Size))
            return;
        painter.Strength *= Color.A;
        float height = Lay(size);
        float y = FirstLine(size, height);
        for (int first = 0; first < _pieces.Count; y += height)
        {
            int last = EndOfLine(first, height, out float width);
            float x = BeginOfLine(size, width);
            for (; first < last; first++)
            {
                DrawPiece(painter, _pieces[first], x, y, height);
                x += _pieces[first].Width * height;
            }
        }
    }

    bool IsTooLow(Vector2 size) =>
        LeastPixels > 0 && GetComponentInParent<Canvas>() is { } canvas && Lay(size) * Rect.WorldScale.Y * canvas.ScaleFactor < LeastPixels;

    /// <summary>The name of the link under a point of the canvas, or none.</summary>
    public string? LinkAt(Vector3 point)
    {
        var (size, local) = (Rect.Size, Rect.ToLocalPoint(point));
        var at = new Vector2(local.X + size.X * Rect.Pivot.X, size.Y * (1 - Rect.Pivot.Y) - local.Y);
        float height = Lay(size), y = FirstLine(size, height);
        for (int first = 0; first < _pieces.Count; y += height)
        {
            int last = EndOfLine(first, height, out float width);
            float x = BeginOfLine(size, width);
            for (; first < last; first++)
            {
                float end = x + _pieces[first].Width * height;
                if (_pieces[first].Link != null && at.X >= x && at.X < end && at.Y >= y - height / 2 && at.Y < y + height / 2)
                    return _pieces[first].Link;
                x = end;
            }
        }
        return null;
    }

    /// <summary>Returns where a letter of a text without marks begins, in the middle of its line; the number after the last one is the end.</summary>
    public Vector3 PositionOf(int letter)
    {
        var size = Rect.Size;
        float height = Lay(size), x = BeginOfLine(size, 0), y = FirstLine(size, height);
        for (int first = 0; first < _pieces.Count; y += height)
        {
            int last = EndOfLine(first, height, out float width);
            x = BeginOfLine(size, width);
            for (; first < last; first++)
            {
                string text = _pieces[first].Text;
                if (letter < text.Length || first == _pieces.Count - 1)
                    return OnLine(x + (Font.WidthOf(text.AsSpan(0, Math.Min(letter, text.Length))) + Spacing / Size * letter) * height);
                letter -= text.Length;
                x += _pieces[first].Width * height;
            }
        }
        return OnLine(x);

        Vector3 OnLine(float x) => Rect.ToWorldPoint(new(x - size.X * Rect.Pivot.X, size.Y * (1 - Rect.Pivot.Y) - y, 0));
    }

    /// <summary>The letter whose beginning is nearest to a point of the canvas, in a text without marks.</summary>
    public int LetterAt(Vector3 point)
    {
        int nearest = 0;
        float least = float.MaxValue;
        for (int i = 0; i <= _text.Length; i++)
        {
            var way = PositionOf(i) - point;
            float distance = MathF.Abs(way.X) + 100 * MathF.Abs(way.Y);     // the line first
            if (distance < least)
                (least, nearest) = (distance, i);
        }
        return nearest;
    }

    /// <summary>Cuts the text into lines for a size; answers with the height of one.</summary>
    float Lay(Vector2 size)
    {
        Read();
        if (Wraps)
            Wrap(size.X / Size);
        else if (_widthAtOne * Size > size.X && size.X > 1)
            return size.X / _widthAtOne;
        return Size;
    }

    /// <summary>The middle of the first line, from above.</summary>
    float FirstLine(Vector2 size, float height) => size.Y / 2 - (_lines - 1) * height * 0.5f;

    float BeginOfLine(Vector2 size, float width) => (size.X - width) * ((int)Align * 0.5f);

    int EndOfLine(int first, float height, out float width)
    {
        int last = first;
        width = 0;
        while (last < _pieces.Count && (last == first || !_pieces[last].BreaksLine))
            width += _pieces[last++].Width * height;
        return last;
    }

    void DrawPiece(ICanvasPainter painter, in Piece piece, float x, float y, float height)
    {
        if (piece.Icon != null)
        {
            painter.Icon(piece.Icon, x + piece.Width * height / 2, y, height * 0.86f, piece.Color ?? default);
            return;
        }
        var shade = piece.Color is { } own ? own : Tinted(Readable(Shades.Find(Shade)));
        float spacing = Spacing * height / Size;            // a text that shrinks stays as wide as it was measured
        if (piece.Link != null)
            painter.Box(x, y + height * 0.36f, piece.Width * height, height * 0.05f, shade);
        if (IsTitle)
        {
            painter.Text(piece.Text, x, y + height * 0.05f, height, new Color(0, 0, 0, 0.45f), height * 0.07f, new(0, 0, 0, 0.45f), spacing, 0.06f, Lean);
            painter.Text(piece.Text, x, y, height, shade, height * 0.05f, Shades.One("ink"), spacing, 0, Lean);
        }
        else
        {
            painter.Text(piece.Text, x, y, height, shade, Outline, Outline > 0 ? Shades.One(Line) : default, spacing, 0, Lean);
        }
    }

    /// <summary>What is dark on a bright button would be dark on dark while that cannot be pressed and is faint.</summary>
    Shade Readable(in Shade shade)
    {
        const float dark = 0.3f;
        return MathF.Max(shade.Top.R, MathF.Max(shade.Top.G, shade.Top.B)) < dark
            && Transform.Parent?.Object.GetComponent<Button>() is { Interactable: false } ? Shades.Find("quiet") : shade;
    }

    Shade Tinted(in Shade shade) => Color is { R: 1, G: 1, B: 1 } ? shade
        : new(Mix(shade.Top), Mix(shade.Bottom));

    Color Mix(Color color) => new(color.R * Color.R, color.G * Color.G, color.B * Color.B, color.A);

    void Read()
    {
        if (ReferenceEquals(_shown, _text))
            return;
        _shown = _text;
        _pieces.Clear();
        _lines = 1;
        Color? color = null;
        string? link = null;
        bool breaks = false;
        int at = 0;
        while (at < _text.Length)
        {
            int mark = HasMarks ? _text.IndexOf('<', at) : -1, end = mark < 0 ? -1 : _text.IndexOf('>', mark);
            int line = _text.IndexOf('\n', at);
            if (end < 0)
                mark = _text.Length;
            if (line >= 0 && line < mark)
            {
                Add(_text[at..line]);
                breaks = true;
                _lines++;
                at = line + 1;
                continue;
            }
            Add(_text[at..mark]);
            if (end < 0)
                break;
            Mark(_text[(mark + 1)..end], ref color, ref link, ref breaks);
            at = end + 1;
        }
        _widthAtOne = 0;
        float width = 0;
        foreach (var piece in _pieces)
        {
            width = (piece.BreaksLine ? 0 : width) + piece.Width;
            _widthAtOne = MathF.Max(_widthAtOne, width);
        }

        // Two breaks after one another leave an empty line.
        void Add(string text)
        {
            if (text.Length > 0 || breaks && at < _text.Length && _text[at] == '\n')
                _pieces.Add(new(text, null, color, Font.WidthOf(text) + Spacing / Size * text.Length, breaks, link));
            breaks &= text.Length == 0;
        }
    }

    /// <summary>What may stand between &lt; and &gt; in a text with marks; anything else is passed over.</summary>
    public static readonly IReadOnlyList<string> Marks = ["color", "/color", "link", "/link", "br", "sprite"];

    void Mark(string mark, ref Color? color, ref string? link, ref bool breaks)
    {
        string name = mark.Split('=', ' ')[0].ToLowerInvariant();
        string value = mark[(mark.IndexOf('=') + 1)..].Split(' ')[0].Trim('"');
        switch (name)
        {
            case "color":
                color = Color.TryParse(value, out var read) ? read : Shapes.Palette.TryFind(value) is { } named ? new(named.X, named.Y, named.Z, 1) : null;
                break;
            case "/color":
                color = null;
                break;
            case "link":
                link = mark[(mark.IndexOf('=') + 1)..].Trim('"');
                break;
            case "/link":
                link = null;
                break;
            case "br":
                breaks = true;
                _lines++;
                break;
            case "sprite":
                string icon = int.TryParse(value, CultureInfo.InvariantCulture, out int index) && index < Sprites.Count ? Sprites[index] : value;
                _pieces.Add(new("", icon, mark.Contains("color=#") && Color.TryParse(mark.AsSpan(mark.IndexOf("color=#", StringComparison.Ordinal) + 7), out var tint)
                    ? tint : null, 0.9f, breaks));
                breaks = false;
                break;
        }
    }

    /// <summary>Breaks pieces at spaces where a line would become too long.</summary>
    void Wrap(float width)
    {
        if (ReferenceEquals(_wrappedText, _text) && width == _wrappedAt)
            return;
        _shown = "\0";
        Read();
        (_wrappedText, _wrappedAt) = (_text, width);
        var pieces = _pieces.ToArray();
        _pieces.Clear();
        _lines = 1;
        float at = 0;
        foreach (var piece in pieces)
        {
            if (piece.BreaksLine)
                Break();
            if (piece.Icon != null)
            {
                _pieces.Add(piece with { BreaksLine = at == 0 && _pieces.Count > 0 });
                at += piece.Width;
                continue;
            }
            if (piece.Text.Length == 0)
                _pieces.Add(piece with { BreaksLine = _pieces.Count > 0 });
            int start = 0;
            while (start < piece.Text.Length)
            {
                int end = start;
                for (int next = start; next < piece.Text.Length;)
                {
                    int space = piece.Text.IndexOf(' ', next);
                    int word = space < 0 ? piece.Text.Length : space + 1;
                    bool isFirst = end == start && at == 0;         // it has to go somewhere, however long it is
                    if (!isFirst && at + Font.WidthOf(piece.Text.AsSpan(start, word - start).TrimEnd()) > width)
                        break;
                    end = next = word;
                }
                if (end == start)
                {
                    Break();
                    continue;
                }
                string part = piece.Text[start..end];
                _pieces.Add(piece with { Text = part, Width = Font.WidthOf(part), BreaksLine = at == 0 && _pieces.Count > 0 });
                at += Font.WidthOf(part);
                start = end;
                if (start < piece.Text.Length)
                    Break();
            }
        }

        void Break()
        {
            at = 0;
            _lines++;
        }
    }
}
