using System.Numerics;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Measures for how many seconds texts on the screen overlap in a fight.</summary>
sealed class SignWatch : ICanvasPainter
{
    /// <summary>Texts with a lower opacity are ignored.</summary>
    const float Readable = 0.4f;

    /// <summary>The largest overlap of two texts that is ignored, as a fraction of the smaller text's area.</summary>
    const float Covered = 0.15f;

    /// <summary>The height of capital letters, relative to the text size.</summary>
    const float Capitals = 0.6f;

    readonly record struct Word(string Text, Matrix3x2 Place, Vector2 Low, Vector2 High);

    readonly List<Word> _words = [];

    /// <summary>Seconds for which one text covered another. The covered text comes first in the key.</summary>
    public Dictionary<(string, string), float> Overlaps { get; } = [];

    /// <summary>Seconds in which floating texts, such as the damage of a hit, were visible. Includes the seconds of <see cref="Unreadable"/>.</summary>
    public float Seconds { get; private set; }

    /// <summary>Seconds in which texts on the screen overlapped.</summary>
    public float Unreadable { get; private set; }

    public Matrix3x2 Matrix { get; set; }

    public float Strength { get; set; }

    /// <summary>Reads the texts of the current frame. Must be called while the frame is drawn.</summary>
    public void Look()
    {
        _words.Clear();
        UI.Canvas.Draw(this);
        bool isCovered = false;
        for (int i = 0; i < _words.Count; i++)
            for (int k = 0; k < i; k++)
                if (IsOver(_words[i], _words[k]))
                {
                    var pair = (_words[k].Text, _words[i].Text);
                    Overlaps[pair] = Overlaps.GetValueOrDefault(pair) + GameDriver.Frame;
                    isCovered = true;
                }
        if (!isCovered && UI.GetWindow<FloatTextWindow>()?.GetComponentInChildren<FloatTextUIItem>() == null)
            return;
        Seconds += GameDriver.Frame;
        Unreadable += isCovered ? GameDriver.Frame : 0;
    }

    static bool IsOver(in Word a, in Word b)
    {
        if (a.Place == b.Place)
            return false;                           // parts of one label, which never overlap
        var common = Vector2.Min(a.High, b.High) - Vector2.Max(a.Low, b.Low);
        return common is { X: > 0, Y: > 0 } && common.X * common.Y > Covered * MathF.Min(Area(a), Area(b));
    }

    static float Area(in Word word) => (word.High.X - word.Low.X) * (word.High.Y - word.Low.Y);

    public void Text(ReadOnlySpan<char> text, float x, float y, float size, in Shade shade, float outline = 0, Color line = default,
        float spacing = 0, float soft = 0, float lean = 0)
    {
        if (Strength * shade.Top.A < Readable || text.IsWhiteSpace())
            return;
        var half = new Vector2(Font.WidthOf(text) * size, Capitals * size) / 2;
        Vector2 from = Vector2.Transform(new(x, y - half.Y), Matrix), to = Vector2.Transform(new(x + half.X * 2, y + half.Y), Matrix);
        _words.Add(new(text.ToString(), Matrix, Vector2.Min(from, to), Vector2.Max(from, to)));
    }

    public float AspectOf(string name) => 1;

    public void Box(float x, float y, float width, float height, in Shade shade, float cut = 0, float border = 0, Color line = default, float soft = 0) { }

    public void Wash(float x, float y, float width, float height, in Shade shade) { }

    public void Ring(float x, float y, float radius, float thickness, Color color, float part = 1) { }

    public void Icon(string name, float x, float y, float height, Color sign = default, float part = 1) { }

    public void Picture(RenderTexture source, float width, float height) { }

    public void BeginClip(RectTransform area) { }

    public void EndClip() { }

    public void BeginMove(Vector3 way, float scale, Vector3 center) { }

    public void EndMove() { }
}
