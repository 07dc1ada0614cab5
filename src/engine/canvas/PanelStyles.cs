// Draws the panels, buttons and bars that all windows share.
namespace Korvel.Engine;

public static class PanelStyles
{
    static readonly Color Shadow = new(0, 0, 0, 0.45f);

    static Color Light(float strength) => new(1, 1, 1, strength);

    /// <summary>Draws a dark plate whose upper left and lower right corners are cut off.</summary>
    public static void Plate(this ICanvasPainter painter, float width, float height, float cut, bool chosen = false)
    {
        painter.Box(2, 10, width - 4, height - 4, Shadow, cut, soft: 18);
        if (chosen)
            painter.Box(0, 0, width, height, Shades.Find("chosen@.88"), cut, 5, Shades.One("amber"));
        else
            painter.Box(0, 0, width, height, Shades.Find("plate@.88"), cut, 2.5f, Shades.One("line@.42"));
    }

    /// <summary>Draws the background of a window. <paramref name="head"/> is the height of the colored bar at its top.</summary>
    public static void Card(this ICanvasPainter painter, float width, float height, float head = 0)
    {
        painter.Box(0, 14, width, height, Shadow, 40, soft: 30);
        painter.Box(0, 0, width, height, Shades.Find("card@.97"), 40, 3, Shades.One("line@.42"));
        if (head > 0)
            painter.Box(4, 4, width - 8, head, Shades.Find("card-head@.9"), 36);
    }

    /// <param name="pressed">How far the button is pressed down, from 0 to 1.</param>
    public static void Button(this ICanvasPainter painter, float width, float height, string shade, float pressed)
    {
        const float cut = 26;
        float lip = MathF.Max(8, height * 0.085f), face = height - lip, sunk = lip * 0.8f * pressed;
        painter.Box(4, 16, width - 8, height - 4, Shadow, cut, soft: 22);
        painter.Box(0, lip, width, face, Shades.Lip(shade), cut);
        painter.Box(0, sunk, width, face, Shades.Find(shade), cut);
        painter.Box(5, sunk + 5, width - 10, face - 10, Light(0), cut - 3, 3, Light(0.34f));
        painter.Box(8, sunk + 8, width - 16, face * 0.42f, new Shade(Light(0.26f), Light(0.05f)), cut - 6);
    }

    /// <param name="before">The previous value, if it was higher. The difference is drawn in a pale color.</param>
    public static void Bar(this ICanvasPainter painter, float width, float height, float value, in Shade shade, float before = 0, int parts = 1)
    {
        painter.Box(-4, -4, width + 8, height + 8, Shades.Find("groove@.86"));
        if (before > value)
            painter.Box(0, 0, width * before, height, Shades.Find("pale"));
        if (value > 0)
        {
            painter.Box(0, 0, width * value, height, shade);
            painter.Box(0, 1, width * value, height * 0.36f, Light(0.3f));
        }
        for (int i = 1; i < parts; i++)
            painter.Box(width * i / parts - 1.5f, 0, 3, height, Shades.Find("groove@.86"));
    }

    /// <summary>Draws the background of a reward or an offer.</summary>
    public static void Cell(this ICanvasPainter painter, float width, float height, Color color) => painter.Ground(width, height, color, 0.45f, 0.8f, 0.25f);

    /// <summary>Draws the background of an item, in the color of its quality (common to legendary).</summary>
    public static void Grade(this ICanvasPainter painter, float width, float height, Color color) => painter.Ground(width, height, color, 0.1f, 1, 0.2f);

    static void Ground(this ICanvasPainter painter, float width, float height, Color grade, float darkAbove, float darkBelow, float glow)
    {
        var plate = Shades.Find("plate").Bottom;
        painter.Box(0, 0, width, height, new Shade(Color.Lerp(grade, plate, darkAbove), Color.Lerp(grade, plate, darkBelow)), 18, 3.5f, grade);
        painter.Box(10, height / 2, width - 20, height * 0.42f, new Shade(grade with { A = 0 }, grade with { A = glow }), -20, soft: 16);
    }
}
