namespace Korvel.Engine;

/// <summary>An element that is drawn on a canvas. It fills its rectangle.</summary>
public abstract class Graphic : Component
{
    /// <summary>A tint for the element. Some kinds of elements use only the alpha of this color.</summary>
    [Authored] public Color Color = Color.White;

    /// <summary>Whether the element receives the pointer.</summary>
    [Authored] public bool IsTarget;

    public RectTransform Rect => (RectTransform)Transform;

    /// <summary>The button whose <see cref="Button.Target"/> is this element, or null.</summary>
    internal Button? PressedWith { get; set; }

    protected internal abstract void Draw(ICanvasPainter painter, Vector2 size);
}

public enum PanelKind { Plain, Plate, Chosen, Card, Button, Cell, Grade }

/// <summary>The background of an element such as a window, a card or a button.</summary>
public sealed class Panel : Graphic
{
    [Authored] public PanelKind Style;

    /// <summary>Colors for the styles Plain and Button: see <see cref="Shades.Find"/>.</summary>
    [Authored] public string Shade = "plate";
    [Authored] public float Cut, Border, Soft;
    [Authored] public string Line = "line@.42";

    /// <summary>Height of the colored bar at the top of a card.</summary>
    [Authored] public float Head;

    /// <summary>Whether this is the amber button. A window has only one.</summary>
    public bool IsMainButton => Style == PanelKind.Button && ButtonShade == "amber";

    protected internal override void Draw(ICanvasPainter painter, Vector2 size)
    {
        painter.Strength *= Color.A;
        switch (Style)
        {
            case PanelKind.Plate: painter.Plate(size.X, size.Y, Cut == 0 ? 22 : Cut); break;
            case PanelKind.Chosen: painter.Plate(size.X, size.Y, Cut == 0 ? 22 : Cut, chosen: true); break;
            case PanelKind.Card: painter.Card(size.X, size.Y, Head); break;
            case PanelKind.Button: DrawButton(painter, size); break;
            case PanelKind.Cell: painter.Cell(size.X, size.Y, Color with { A = 1 }); break;
            case PanelKind.Grade: painter.Grade(size.X, size.Y, Color with { A = 1 }); break;
            default:
                painter.Box(0, 0, size.X, size.Y, Shades.Find(Shade), Cut, Border, Border > 0 ? Shades.One(Line) : default, Soft);
                break;
        }
    }

    string ButtonShade => Shade == "plate" ? "amber" : Shade;

    void DrawButton(ICanvasPainter painter, Vector2 size)
    {
        var button = GetComponent<Button>();
        bool isOff = button is { Interactable: false };
        if (isOff)
            painter.Strength *= 0.5f;
        painter.Button(size.X, size.Y, isOff ? "card-head" : ButtonShade, button?.Pressed ?? 0);
    }
}

public enum FillKind { None, Straight, Round }

/// <summary>Draws an icon. If <see cref="Sprite"/> is null, it draws a rectangle, a bar or a ring.</summary>
public sealed class Image : Graphic
{
    [Authored] public Sprite? Sprite;
    [Authored] public FillKind Fill;

    /// <summary>Part of the bar or ring that is filled, from 0 to 1. With <see cref="FillKind.Straight"/>, also the part of the icon that is drawn.</summary>
    [Authored] public float FillAmount = 1;

    /// <summary>Colors of a rectangle, bar or ring: see <see cref="Shades.Find"/>. If empty, <see cref="Graphic.Color"/> is used.</summary>
    [Authored] public string Shade = "";

    /// <summary>Number of parts of a bar, with lines between them.</summary>
    [Authored] public int Parts = 1;
    [Authored] public float Thickness = 8;

    /// <summary>Whether a bar shows for a moment what it has just lost.</summary>
    [Authored] public bool ShowsLoss;

    float _before = -1;
    double _lostAt;

    /// <summary>Whether the icon is a simple shape that is drawn in <see cref="Graphic.Color"/>.</summary>
    [Authored] public bool IsSign;

    /// <summary>Whether a bar is drawn without a background.</summary>
    [Authored] public bool IsBare;

    protected internal override void Draw(ICanvasPainter painter, Vector2 size)
    {
        var shade = Shade.Length > 0 ? Shades.Find(Shade) * Color.A : Color;
        if (Sprite.IsAlive())
        {
            painter.Strength *= Color.A;
            float height = MathF.Min(size.Y, size.X / MathF.Max(painter.AspectOf(Sprite.Name), 0.01f));
            float part = Fill == FillKind.Straight ? Maths.Clamp01(FillAmount) : 1;
            painter.Icon(Sprite.Name, size.X / 2, size.Y / 2, height, IsSign ? Color with { A = 1 } : default, part);
        }
        else if (Fill == FillKind.Straight && IsBare)
            painter.Box(0, 0, size.X * Maths.Clamp01(FillAmount), size.Y, shade);
        else if (Fill == FillKind.Round)
            painter.Ring(size.X / 2, size.Y / 2, size.X / 2, Thickness, shade.Top, FillAmount);
        else if (Fill == FillKind.Straight)
            painter.Bar(size.X, size.Y, Maths.Clamp01(FillAmount), shade, ShowsLoss ? Before() : 0, Parts);
        else
            painter.Box(0, 0, size.X, size.Y, shade);
    }

    float Before()
    {
        const float rests = 0.3f, aSecond = 1.2f;
        double now = Host.Current.Clock.UnscaledTime;
        if (_before < FillAmount)
            (_before, _lostAt) = (FillAmount, now);
        else if (_before > FillAmount && now - _lostAt > rests)
            _before = MathF.Max(FillAmount, _before - aSecond * Host.Current.Clock.UnscaledDeltaTime);
        else if (_before == FillAmount)
            _lostAt = now;
        return Maths.Clamp01(_before);
    }
}

/// <summary>A band of light that crosses the element from time to time. It shows the player where to tap next.</summary>
public sealed class Gleam : Graphic
{
    [Authored] public float Wide = 220, Seconds = 0.5f, Every = 4;

    protected internal override void Draw(ICanvasPainter painter, Vector2 size)
    {
        float part = (float)(Host.Current.Clock.UnscaledTime % Every) / Seconds;
        if (part >= 1)
            return;
        float middle = (size.X + Wide) * part - Wide / 2, left = MathF.Max(0, middle - Wide / 2), right = MathF.Min(size.X, middle + Wide / 2);
        const int strips = 24;                      // so narrow that together they look like a smooth gradient
        for (int i = 0; i < strips; i++)
        {
            float from = MathF.Max(left, middle - Wide / 2 + Wide * i / strips), to = MathF.Min(right, middle - Wide / 2 + Wide * (i + 1) / strips);
            if (to > from)
                painter.Box(from, 0, to - from, size.Y, Color with { A = Color.A * MathF.Sin((i + 0.5f) / strips * MathF.PI) });
        }
    }
}

/// <summary>Shows what a camera sees, or an icon if <see cref="Source"/> is null.</summary>
public sealed class RawImage : Graphic
{
    public RenderTexture? Source { get; set; }

    public Sprite? Sprite { get; set; }

    protected internal override void Draw(ICanvasPainter painter, Vector2 size)
    {
        painter.Strength *= Color.A;
        if (Source != null)
            painter.Picture(Source, size.X, size.Y);
        else if (Sprite.IsAlive())
            painter.Icon(Sprite.Name, size.X / 2, size.Y / 2, MathF.Min(size.Y, size.X / MathF.Max(painter.AspectOf(Sprite.Name), 0.01f)));
    }
}

/// <summary>An invisible element that receives the pointer.</summary>
public sealed class TouchArea : Graphic
{
    public TouchArea() => IsTarget = true;

    protected internal override void Draw(ICanvasPainter painter, Vector2 size) { }
}

/// <summary>An icon from content/icons.txt or content/icons/. "UI/Icons/rifle" and "rifle" are the same icon.</summary>
public sealed class Sprite : Asset
{
    internal static Sprite? Load(string path)
    {
        string name = path[(path.LastIndexOf('/') + 1)..];
        return Shapes.Tables.Has("icons") && Shapes.Tables.Read("icons").Find(name) != null
            ? new Sprite { Name = name } : null;
    }
}
