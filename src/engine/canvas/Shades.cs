namespace Korvel.Engine;

/// <summary>Colors and gradients of the interface, from content/colors.txt.</summary>
public static class Shades
{
    sealed class Cache
    {
        public readonly Dictionary<string, Shade> Known = [];
        public readonly Dictionary<string, Color> Single = [], Lips = [];
    }

    /// <summary>Reads NAME, NAME@OPACITY or RRGGBB. Two colors with a space between them are a gradient from top to bottom.</summary>
    public static Shade Find(string text)
    {
        var known = Host.Current.Store<Cache>().Known;
        if (known.TryGetValue(text, out var shade))
            return shade;
        if (text.Split(' ') is [var top, var bottom])
            shade = new(One(top), One(bottom));
        else
        {
            var (name, strength) = Shapes.Palette.Split(text, '@');
            var low = Shapes.Palette.TryFind(name + "-low");
            shade = new(One(text), low is { } found ? new(found.X, found.Y, found.Z, strength) : One(text));
        }
        return known[text] = shade;
    }

    public static Color One(string text)
    {
        var known = Host.Current.Store<Cache>().Single;
        if (known.TryGetValue(text, out var color))
            return color;
        var ink = Shapes.Palette.FindInk(text);
        return known[text] = new(ink.X, ink.Y, ink.Z, ink.W);
    }

    /// <summary>Returns the color of the edge below a button that has the color <paramref name="shade"/>.</summary>
    public static Color Lip(string shade)
    {
        var known = Host.Current.Store<Cache>().Lips;
        if (!known.TryGetValue(shade, out var color))
            known[shade] = color = Shapes.Palette.TryFind(shade + "-lip") is { } lip ? new(lip.X, lip.Y, lip.Z, 1) : One(shade + "-low*.55");
        return color;
    }
}
