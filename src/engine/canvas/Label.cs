// Text of the interface. It can contain marks: <color=#RRGGBB>...</color>, <sprite=0> or <sprite=NAME>
// for an icon in the line, <link=NAME>...</link> for words that can be tapped, and <br>.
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

    /// <summary>Height of a line in canvas units. Capital letters are 0.6 times as high.</summary>
    [Authored] public float Size = 42;
    [Authored] public TextAlign Align = TextAlign.Left;

    /// <summary>Colors of the letters: see <see cref="Shades.Find"/>.</summary>
    [Authored] public string Shade = "text";
    [Authored] public float Outline, Spacing, Lean;
    [Authored] public string Line = "ink";

    /// <summary>Whether the text has the look of a title, with a soft shadow and an outline.</summary>
    [Authored] public bool IsTitle;

    /// <summary>Whether a long text continues in the next line. Otherwise it becomes smaller until it fits.</summary>
    [Authored] public bool Wraps;

    /// <summary>Smallest height of a line in pixels. Smaller text is not drawn.</summary>
    [Authored] public float LeastPixels;

    /// <summary>Another label, with a longer text. This label replaces it while the longer text is too small to read.</summary>
    [Authored] public Label? InPlaceOf;

    /// <summary>Whether marks such as &lt;br&gt; have an effect.</summary>
    public bool HasMarks = true;

    /// <summary>The icons for &lt;sprite=0&gt;, &lt;sprite=1&gt; and so on.</summary>
    [Authored] public List<string> Sprites = [];

    /// <summary>Width and height of the text. Only for texts that neither wrap nor become smaller.</summary>
    public Vector2 Written
    {
        get
        {
            Read();
            return new(_widthAtOne * Size, _lines * Size);
        }
    }

    /// <summary>Height of a line as it is drawn. Long texts become smaller.</summary>
    public float LineHeight => LayOut(Rect.Size);

    protected internal override void Draw(ICanvasPainter painter, Vector2 size)
    {
        if (_text.Length == 0 || IsTooLow(size))
            return;
        if (InPlaceOf is { } longer && !longer.IsTooLow(longer.Rect.Size))
            return;
        painter.Strength *= Color.A;
        float height = LayOut(size);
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
        LeastPixels > 0 && GetComponentInParent<Canvas>() is { } canvas && LayOut(size) * Rect.WorldScale.Y * canvas.ScaleFactor < LeastPixels;

    /// <summary>Returns the name of the link at a point of the canvas, or null.</summary>
    public string? LinkAt(Vector3 point)
    {
        var (size, local) = (Rect.Size, Rect.ToLocalPoint(point));
        var at = new Vector2(local.X + size.X * Rect.Pivot.X, size.Y * (1 - Rect.Pivot.Y) - local.Y);
        float height = LayOut(size), y = FirstLine(size, height);
        for (int first = 0; first < _pieces.Count; y += height)
        {
            int last = EndOfLine(first, height, out float width);
            float x = BeginOfLine(size, width);
            for (; first < last; first++)
            {
                float end = x + _pieces[first].Width * height;
                bool isOnLine = at.Y >= y - height / 2 && at.Y < y + height / 2, isOnPiece = at.X >= x && at.X < end;
                if (isOnLine && isOnPiece && _pieces[first].Link != null)
                    return _pieces[first].Link;
                x = end;
            }
        }
        return null;
    }

    /// <summary>Returns where the letter with this index begins. Only for texts without marks such as &lt;br&gt;.</summary>
    public Vector3 PositionOf(int letter)
    {
        var size = Rect.Size;
        float height = LayOut(size), x = BeginOfLine(size, 0), y = FirstLine(size, height);
        for (int first = 0; first < _pieces.Count; y += height)
        {
            int last = EndOfLine(first, height, out float width);
            x = BeginOfLine(size, width);
            for (; first < last; first++)
            {
                string text = _pieces[first].Text;
                if (letter < text.Length || first == _pieces.Count - 1)
                    return OnLine(x + WidthOf(text.AsSpan(0, Math.Min(letter, text.Length))) * height);
                letter -= text.Length;
                x += _pieces[first].Width * height;
            }
        }
        return OnLine(x);

        Vector3 OnLine(float x) => Rect.ToWorldPoint(new(x - size.X * Rect.Pivot.X, size.Y * (1 - Rect.Pivot.Y) - y, 0));
    }

    /// <summary>Returns the index of the letter that begins nearest to a point of the canvas. Only for texts without marks such as &lt;br&gt;.</summary>
    public int LetterAt(Vector3 point)
    {
        int nearest = 0;
        float least = float.MaxValue;
        for (int i = 0; i <= _text.Length; i++)
        {
            var offset = PositionOf(i) - point;
            float distance = MathF.Abs(offset.X) + 100 * MathF.Abs(offset.Y);     // prefers letters on the same line
            if (distance < least)
                (least, nearest) = (distance, i);
        }
        return nearest;
    }

    /// <summary>Divides the text into lines that fit into the rectangle. Returns the height of a line.</summary>
    float LayOut(Vector2 size)
    {
        Read();
        if (Wraps)
            Wrap(size.X / Size);
        else if (_widthAtOne * Size > size.X && size.X > 1)
            return size.X / _widthAtOne;
        return Size;
    }

    /// <summary>Returns the distance from the upper edge to the middle of the first line.</summary>
    float FirstLine(Vector2 size, float height) => size.Y / 2 - (_lines - 1) * height * 0.5f;

    float BeginOfLine(Vector2 size, float width) => (size.X - width) * ((int)Align * 0.5f);

    int EndOfLine(int first, float height, out float width)
    {
        int last = first;
        width = 0;
        for (; last < _pieces.Count; last++)
        {
            if (last > first && _pieces[last].BreaksLine)
                break;
            width += _pieces[last].Width * height;
        }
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
        float spacing = Spacing * height / Size;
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

    /// <summary>Replaces a dark color on a button that cannot be pressed, because such a button is dark itself.</summary>
    Shade Readable(in Shade shade)
    {
        bool isDark = MathF.Max(shade.Top.R, MathF.Max(shade.Top.G, shade.Top.B)) < 0.3f;
        bool isOnDark = isDark && Transform.Parent?.Object.GetComponent<Button>() is { Interactable: false };
        return isOnDark ? Shades.Find("quiet") : shade;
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

        // Adds a piece of text, or an empty line between two line breaks.
        void Add(string text)
        {
            bool isEmptyLine = breaks && at < _text.Length && _text[at] == '\n';
            if (text.Length > 0 || isEmptyLine)
                _pieces.Add(new(text, null, color, WidthOf(text), breaks, link));
            breaks &= text.Length == 0;
        }
    }

    /// <summary>All marks that have an effect, such as &lt;br&gt;. Unknown marks are left out of the text.</summary>
    public static readonly IReadOnlyList<string> Marks = ["color", "/color", "link", "/link", "br", "sprite"];

    void Mark(string mark, ref Color? color, ref string? link, ref bool breaks)
    {
        string name = mark.Split('=', ' ')[0].ToLowerInvariant();
        string value = mark[(mark.IndexOf('=') + 1)..].Split(' ')[0].Trim('"');
        switch (name)
        {
            case "color":
                color = ReadColor(value);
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
                _pieces.Add(new("", icon, ColorIn(mark), 0.9f, breaks));
                breaks = false;
                break;
        }
    }

    /// <summary>Reads #RRGGBB or the name of a color. Returns null if there is no such color.</summary>
    static Color? ReadColor(string value)
    {
        if (Color.TryParse(value, out var number))
            return number;
        return Shapes.Palette.TryFind(value) is { } named ? new(named.X, named.Y, named.Z, 1) : null;
    }

    /// <summary>Returns the color of an icon, as in &lt;sprite=0 color=#FFFFFF&gt;, or null.</summary>
    static Color? ColorIn(string mark)
    {
        int at = mark.IndexOf("color=#", StringComparison.Ordinal);
        return at >= 0 && Color.TryParse(mark.AsSpan(at + "color=#".Length), out var color) ? color : null;
    }

    /// <summary>Returns the width of a text, divided by <see cref="Size"/>.</summary>
    float WidthOf(ReadOnlySpan<char> text) => Font.WidthOf(text) + Spacing / Size * text.Length;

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
                    bool isFirst = end == start && at == 0;         // the first word stays, even if it is longer than the line
                    if (!isFirst && at + WidthOf(piece.Text.AsSpan(start, word - start).TrimEnd()) > width)
                        break;
                    end = next = word;
                }
                if (end == start)
                {
                    Break();
                    continue;
                }
                string part = piece.Text[start..end];
                _pieces.Add(piece with { Text = part, Width = WidthOf(part), BreaksLine = at == 0 && _pieces.Count > 0 });
                at += WidthOf(part);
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
