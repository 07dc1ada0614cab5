using Korvel.Engine.Shapes;

namespace Korvel.Engine;

/// <summary>Colours of the interface by their names in content/colours.txt: "amber" is the pair amber and amber-low.</summary>
public static class Shades
{
    sealed class Cache
    {
        public readonly Dictionary<string, Shade> Known = [];
    }

    /// <summary>NAME, NAME@STRENGTH, RRGGBB, or two of them with a space between: top and bottom.</summary>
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

    public static Colour One(string text)
    {
        var ink = Shapes.Palette.FindInk(text);
        return new(ink.X, ink.Y, ink.Z, ink.W);
    }
}
