using System.Globalization;
using System.Numerics;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;
using Korvel.Engine.Sounds;

namespace Korvel.Content;

/// <summary>Colors, light, shapes, places, figures, poses, movements, icons, effects and sounds: each is read once, as the game does it.</summary>
/// <param name="given">Names of colors that templates give to shapes.</param>
sealed class TableCheck(Problems problems, IEnumerable<string> given)
{
    /// <summary>Paint on walls: only the window can draw it, but its numbers are read.</summary>
    sealed class Paint : IMarkings
    {
        public void Add(TableLine line, Matrix4x4 frame, Vector3 color) => 
            _ = (line.Text(0), line.Vector(2), line.Number(5), line.Number(6, 1), line.Number("yaw", 0), line.Number("flat", 0));
    }

    /// <summary>More would be drawn one by one for seconds.</summary>
    const int MostSprites = 2000;

    /// <summary>Seconds; whoever writes 2600 means 2.6.</summary>
    const int LongestEffect = 60, LongestMove = 20;

    /// <summary>Options that are on or off; any other word would pass for off, or for on.</summary>
    static readonly string[] Switches = ["adds", "loop", "mirrored", "solid", "stays"];

    readonly HashSet<string> _broken = [];
    readonly Dictionary<string, HashSet<string>> _wanted = [];

    public void Run()
    {
        Each("colors", color =>
        {
            if (color.Words.Count == 0)
                throw color.Wrong("a color has six digits, RRGGBB; a # in front of them begins a comment");
            foreach (string word in color.Words)
                if (word.Length != 6 || !uint.TryParse(word, NumberStyles.HexNumber, CultureInfo.InvariantCulture, out _))
                    throw color.Wrong($"'{word}' is no color (RRGGBB)");
        });
        Each("daylight", light =>
        {
            if (light.Find("like") is { } like)
            {
                if (!Has("daylight", like.Text(0)))
                    throw like.Wrong($"there is no light \"{like.Text(0)}\"");
                if (_broken.Contains(like.Text(0)))
                    return;         // that one is to blame
            }
            Knows(light, "a light", [.. RootOf("daylight", light, static light => light.Find("like")?.Text(0)).Below.Select(line => line.Word), "like", "air"]);
            var day = new DaylightTable(light.Word);
            if (light.Find("victory") is { } victory && !Has("daylight", victory.Text(0)))
                throw victory.Wrong($"there is no light \"{victory.Text(0)}\"");
            for (int i = 0; i < 4; i++)
                Palette.Find(day.Sky.Text(i));
            _ = (Palette.Find(day.Clouds.Text(0)), Palette.Find(day.Clouds.Text(1)), day.Clouds.Number(2));
            if (light.Find("exposure") is { } exposure)
                Within(exposure, "the exposure", exposure.Number(0), 0.05f, 5);
            if (light.Find("saturation") is { } saturation)
                Within(saturation, "the saturation", saturation.Number(0), 0, 3);
            foreach (var color in light.Below.Where(static line => line.Word is "sun-light" or "sky-top" or "sky-horizon" or "ground" or "fog" or "fog-to-sun"))
                for (int i = 0; i < 3; i++)
                    Within(color, "light", color.Number(i), 0, 20);
            if (light.Find("sun-from") is { } sun && sun.Number(1) <= 0)
                throw sun.Wrong("the sun would shine from below; the second number has to be above 0");
            if (light.Find("air") is { } air && !Has("effects", air.Text(0)))
                throw air.Wrong($"there is no effect \"{air.Text(0)}\"");
        });
        string colors = GivenColors();
        Each("shapes", shape =>
        {
            try
            {
                new ShapeReader(new MeshBuilder(), new Paint()).Draw([TableLine.Read(shape.Source, $"{shape.Word} 0 0 0 {colors}")]);
            }
            catch (ContentException failure) when (failure.InnerException is ContentException inside)
            {
                throw inside;
            }
        });
        foreach (string file in Resources.Content.Files.Where(file => file.StartsWith("places/", StringComparison.Ordinal)))
            foreach (var line in Lines(file))
                if (problems.Try(file, () => new ShapeReader(new MeshBuilder(), new Paint()) { Drawn = (shape, _, _) => shape.Text("solid") }.Draw([line])))
                    Options(file, line);
        Each("figures", figure =>
        {
            Knows(figure, "a figure", ["wears", "colors"]);
            Within(figure, "width", figure.Number("width", 1), 0.5f, 2);
            if (figure["wears"].Words.Count == 0)
                throw figure["wears"].Wrong("nobody would see it: here stands what it is made of");
            try
            {
                new ShapeReader(new MeshBuilder()).DrawFigure(figure);
            }
            catch (ContentException failure) when (failure.HasSource && !failure.Message.StartsWith(figure.Source.Split(':')[0], StringComparison.Ordinal))
            {
                // Shapes were read before, with all colors that there are: this figure does not give one that it wears.
                throw figure["colors"].Wrong(failure.Message, failure);
            }
        });
        Each("poses", pose =>
        {
            RootOf("poses", pose, static pose => pose.Text("like"));
            Pose.Read(pose.Word);
            if (pose.Find("hips") is { } hips)
                Within(hips, "the height of the hips", hips.Number(1), -2, 2);
        });
        Each("effects", effect =>
        {
            if (effect.Number("seconds", 0) > LongestEffect)
                throw effect.Wrong($"an effect has no more than {LongestEffect} seconds");
            _ = (effect.Vector("light", default), effect.Number("lit", 0));
            foreach (var sprites in effect.Below)
                At(sprites, () =>
                {
                    SpriteRecipe.Read(sprites);
                    if (sprites.Number("many", 1) is not (>= 1 and <= MostSprites) || sprites.Number("life", 1) is not (> 0 and <= LongestEffect))
                        throw sprites.Wrong($"'many' goes from 1 to {MostSprites}, and 'life' is above 0 and no more than {LongestEffect} seconds");
                });
        });
        Each("sounds", sound =>
        {
            if (sound.Number("seconds", 1) is not (> 0 and <= 60))
                throw sound.Wrong("a sound has more than 0 seconds, and no more than 60");
            Within(sound, "volume", sound.Number("volume", 0.1f), 0.001f, 1);
            foreach (var part in sound.Below)
                if (sound.Text("seconds") != null && part.Number("at", 0) >= sound.Number("seconds", 1))
                    throw part.Wrong("nobody would hear this: the sound has ended before it begins");
            Recipe.Read(Resources.Load<AudioClip>(sound.Word)!);
        });
        Each("moves", move =>
        {
            if (move.Below is [.., var last] && Numbers.TryRead(last.Word, out float end))
                Within(last, "the time", end, 0, LongestMove);
            foreach (var moment in move.Below)
                if (!Has("poses", moment.Text(0)))
                    throw moment.Wrong($"there is no pose \"{moment.Text(0)}\"");
            if (move.Below.Exists(moment => _broken.Contains(moment.Text(0))))
                _broken.Add(move.Word);         // its pose is to blame
            else
                BodyMove.Read(move.Word);
        });
        Each("icons", icon =>
        {
            Within(icon, "the height", icon.Number(0), 16, 1024);
            if (icon.Text("portrait") is not { Length: > 0 } figure)
            {
                if (icon.Below.Count == 0)
                    throw icon.Wrong("nobody would see it: the lines below it say what is drawn");
                _ = (icon.Number(1), icon.Number(2));
                new ShapeReader(new MeshBuilder()).Draw(icon.Below);
            }
            else if (!Has("figures", figure))
                throw icon.Wrong($"there is no figure \"{figure}\"");
        });
        // Only shapes and music have more below their lines.
        foreach (string table in new[] { "colors", "daylight", "figures", "poses", "effects", "moves" }.Where(Tables.Has))
            foreach (var line in Tables.Read(table).Below.SelectMany(entry => table == "colors" ? [entry] : entry.Below))
                if (line.Below is [var lost, ..])
                    problems.Try(table, () => throw lost.Wrong($"nobody reads this below '{line.Word}': it begins too far to the right"));
        foreach (string table in new[] { "shapes", "figures", "poses", "effects", "sounds", "moves", "icons" }.Where(Tables.Has))
            foreach (var entry in Tables.Read(table).Below.Where(entry => !_broken.Contains(entry.Word)))
                Options(entry.Source.Split(':')[0], entry);
    }

    /// <summary>An option that nothing asked for while its line was read is misspelt, or belongs to another kind of line.</summary>
    void Options(string file, TableLine line)
    {
        foreach (string name in line.Unread)
            if (!IsColor(line, name))
                problems.Try(file, () => throw line.Wrong($"there is nothing that '{name}' could change"));
        foreach (var (name, text) in line.Options)
            if (Switches.Contains(name) && text is not ("yes" or "no"))
                problems.Try(file, () => throw line.Wrong($"'{name}' is yes or no, not '{text}'"));
        foreach (var below in line.Below)
            Options(file, below);
    }

    /// <summary>Whoever places a shape, or says what a figure wears, gives colors that only these know.</summary>
    bool IsColor(TableLine line, string name) => line.Word == "colors" || Has("shapes", line.Word) && Wanted(line.Word).Contains(name);

    /// <summary>Every word in a shape, and in those that it is made of, that could be a color's name.</summary>
    HashSet<string> Wanted(string shape)
    {
        if (_wanted.TryGetValue(shape, out var words))
            return words;
        _wanted[shape] = words = [];
        var open = new Stack<TableLine>(Tables.Read("shapes")[shape].Below);
        while (open.TryPop(out var line))
        {
            words.UnionWith(line.Words.Concat(line.Options.Select(option => option.Text)).Select(word => word.Split('*')[0]));
            if (Has("shapes", line.Word))
                words.UnionWith(Wanted(line.Word));
            line.Below.ForEach(open.Push);
        }
        return words;
    }

    public static bool Has(string table, string name) => Tables.Has(table) && Tables.Read(table).Find(name) != null;

    /// <summary>A point that was forgotten makes a hundred of one: .88 and 88.</summary>
    static void Within(TableLine line, string what, float number, float least, float most)
    {
        if (!(number >= least && number <= most))
            throw line.Wrong(FormattableString.Invariant($"{what} goes from {least} to {most}, and here it is {number}"));
    }

    /// <summary>What an entry begins with that is like another, which may be like a third: the last of them, which says everything itself.</summary>
    static TableLine RootOf(string table, TableLine entry, Func<TableLine, string?> modelOf)
    {
        var seen = new HashSet<string> { entry.Word };
        while (modelOf(entry) is { Length: > 0 } model)
            entry = seen.Add(model) ? Tables.Read(table)[model] : throw entry.Wrong($"it is like \"{model}\", which begins with this one itself");
        return entry;
    }

    /// <summary>A misspelt line, or a second one of the same name, would be passed over in silence.</summary>
    static void Knows(TableLine entry, string what, HashSet<string> words)
    {
        var seen = new HashSet<string>();
        foreach (var line in entry.Below)
            if (!words.Contains(line.Word))
                throw line.Wrong($"{what} has no such line");
            else if (!seen.Add(line.Word))
                throw line.Wrong($"{what} has this line once");
    }

    /// <summary>All entries of all files of a table. One mistake does not hide the others.</summary>
    void Each(string table, Action<TableLine> read)
    {
        var names = new Dictionary<string, TableLine>();
        foreach (string file in Tables.Files(table))
            foreach (var line in Lines(file))
                if (!problems.Try(file, () =>
                {
                    if (!names.TryAdd(line.Word, line))
                        throw line.Wrong($"this name is taken; it stands in {names[line.Word].Source} too");
                    At(line, () => read(line));
                }))
                    _broken.Add(line.Word);
    }

    /// <summary>A mistake that does not say where it is, is here.</summary>
    static void At(TableLine line, Action read)
    {
        try
        {
            read();
        }
        catch (Exception failure) when (failure is not ContentException { HasSource: true })
        {
            throw line.Wrong(failure.Message);
        }
    }

    List<TableLine> Lines(string file)
    {
        List<TableLine> lines = [];
        problems.Try(file, () => lines = Tables.ReadFile(file).Below);
        return lines;
    }

    /// <summary>
    /// A shape may use colors that only those give who place it. Alone it gets every name that anybody gives to any shape; a
    /// name that nobody gives is a mistake.
    /// </summary>
    string GivenColors()
    {
        var names = new HashSet<string>(given);
        var open = new Stack<TableLine>();
        foreach (string file in Resources.Content.Files.Where(file => file.EndsWith(".txt", StringComparison.Ordinal) && file.Split('/', '.')[0] is "shapes" or "places" or "icons" or "figures"))
            Lines(file).ForEach(open.Push);
        while (open.TryPop(out var line))
        {
            foreach (var (name, value) in line.Options)
                if (!char.IsAsciiDigit(value[0]) && value[0] is not ('.' or '-') || value.Length == 6)
                    names.Add(name);
            line.Below.ForEach(open.Push);
        }
        return string.Join(' ', names.Except(["size", "turn", "name", "solid"]).Select(name => name + "=ffffff"));
    }
}
