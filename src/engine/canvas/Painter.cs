// Draws the interface. Positions are relative to the upper left corner of an element, and y points down.
namespace Korvel.Engine;

/// <summary>A color gradient from top to bottom, which fills a box or a letter.</summary>
public readonly record struct Shade(Color Top, Color Bottom)
{
    public static implicit operator Shade(Color color) => new(color, color);

    public static Shade operator *(in Shade shade, float strength) =>
        new(shade.Top with { A = shade.Top.A * strength }, shade.Bottom with { A = shade.Bottom.A * strength });
}

public interface ICanvasPainter
{
    /// <summary>Converts a position in an element into one relative to the middle of the canvas. In both, y points down.</summary>
    Matrix3x2 Matrix { get; set; }

    float Strength { get; set; }

    /// <param name="cut">Size of the corners that are cut off, at the upper left and lower right. A negative value rounds all four instead.</param>
    /// <param name="soft">Width of a blurred edge, for shadows and glows.</param>
    void Box(float x, float y, float width, float height, in Shade shade, float cut = 0, float border = 0, Color line = default, float soft = 0);

    /// <summary>Draws a background that changes often. <see cref="ICanvasPainter.Box"/> would be slower.</summary>
    void Wash(float x, float y, float width, float height, in Shade shade);

    /// <param name="part">Part of the ring that is drawn, from 0 to 1, clockwise from the top.</param>
    void Ring(float x, float y, float radius, float thickness, Color color, float part = 1);

    /// <param name="sign">Color for icons that are a simple shape. Icons with several colors ignore it.</param>
    /// <param name="part">Part of the icon that is drawn, from 0 to 1, beginning on the left.</param>
    void Icon(string name, float x, float y, float height, Color sign = default, float part = 1);

    /// <summary>Returns the width of an icon divided by its height.</summary>
    float AspectOf(string name);

    /// <param name="y">Vertical position of the middle of the capital letters.</param>
    void Text(ReadOnlySpan<char> text, float x, float y, float size, in Shade shade, float outline = 0, Color line = default,
        float spacing = 0, float soft = 0, float lean = 0);

    void Picture(RenderTexture source, float width, float height);

    void BeginClip(RectTransform area);

    void EndClip();

    /// <summary>Moves everything that is drawn until <see cref="EndMove"/>, and scales it around a point of the canvas.</summary>
    void BeginMove(Vector3 offset, float scale, Vector3 center);

    void EndMove();
}
