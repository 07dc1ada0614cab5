// What the interface is made of: plates, rings, icons and letters. The window puts them on the screen; a test may just list
// them. Points count from an element's upper left corner, downwards.
namespace Korvel.Engine;

/// <summary>What a plate or a letter is filled with: one color at its top, another at its bottom.</summary>
public readonly record struct Shade(Color Top, Color Bottom)
{
    public static implicit operator Shade(Color color) => new(color, color);

    public static Shade operator *(in Shade shade, float strength) =>
        new(shade.Top with { A = shade.Top.A * strength }, shade.Bottom with { A = shade.Bottom.A * strength });
}

public interface ICanvasPainter
{
    /// <summary>The way from the element to the canvas's middle, y downwards.</summary>
    Matrix3x2 Matrix { get; set; }

    float Strength { get; set; }

    /// <param name="cut">Size of the two cut corners; negative rounds all four instead.</param>
    /// <param name="soft">How far the edge is blurred: for shadows and glows.</param>
    void Box(float x, float y, float width, float height, in Shade shade, float cut = 0, float border = 0, Color line = default, float soft = 0);

    /// <summary>A plain box that may lie below everything else. It can change in each frame, and what lies over it need not be drawn anew.</summary>
    void Wash(float x, float y, float width, float height, in Shade shade);

    /// <param name="part">How much of the ring is drawn, clockwise from the top.</param>
    void Ring(float x, float y, float radius, float thickness, Color color, float part = 1);

    /// <param name="sign">Signs are only an outline and take this color; pictures keep their own.</param>
    void Icon(string name, float x, float y, float height, Color sign = default);

    /// <summary>Width of an icon by its height.</summary>
    float AspectOf(string name);

    /// <param name="y">The middle of the capitals.</param>
    void Text(ReadOnlySpan<char> text, float x, float y, float size, in Shade shade, float outline = 0, Color line = default,
        float spacing = 0, float soft = 0, float lean = 0);

    /// <summary>A picture that a camera draws.</summary>
    void Picture(RenderTexture source, float width, float height);

    void BeginClip(RectTransform area);

    void EndClip();

    /// <summary>Moves and scales everything that is drawn until the end, around a point of the canvas.</summary>
    void BeginMove(Vector3 way, float scale, Vector3 center);

    void EndMove();
}
