using System.Globalization;
using System.Numerics;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;
using Korvel.Engine.Sounds;

namespace Korvel.Content;

/// <summary>Checks tables, such as those of shapes and sounds, by reading every entry as the game does.</summary>
/// <param name="given">Names of colors that templates pass to shapes.</param>
sealed class TableCheck(Problems problems, IEnumerable<string> given)
{
    /// <summary>Reads the options of markings on walls, to find faults, but paints nothing.</summary>
    sealed class UnpaintedMarkings : IMarkings
    {
        public void Add(TableLine line, Matrix4x4 frame, Vector3 color) =>
            _ = (line.Text(0), line.Vector(2), line.Number(5), line.Number(6, 1), line.Number("yaw", 0), line.Number("flat", 0));
    }

    /// <summary>Largest number of sprites that one group in an effect may have.</summary>
    const int MostSprites = 2000;

    /// <summary>Largest number of seconds that an effect or a movement may last.</summary>
    const int LongestEffect = 60, LongestMove = 20;

    /// <summary>Options whose value has to be "yes" or "no".</summary>
    static readonly string[] Switches = ["adds", "loop", "mirrored", "solid", "stays"];

    readonly HashSet<string> _broken = [];
    readonly Dictionary<string, HashSet<string>> _wanted = [];

    public void Run()
    {
        Each("colors", CheckColor);
        Each("daylight", CheckLight);
        string colors = GivenColors();
        Each("shapes", shape => CheckShape(shape, colors));
        CheckPlaces();
        Each("figures", CheckFigure);
        Each("poses", CheckPose);
        Each("effects", CheckEffect);
        Each("sounds", CheckSound);
        Each("moves", CheckMove);
        Each("icons", CheckIcon);
        CheckIndentation();
        foreach (string table in new[] { "shapes", "figures", "poses", "effects", "sounds", "moves", "icons" }.Where(Tables.Has))
            foreach (var entry in Tables.Read(table).Below.Where(entry => !_broken.Contains(entry.Word)))
                CheckOptions(entry.Source.Split(':')[0], entry);
    }

    static void CheckColor(TableLine color)
    {
        if (color.Words.Count == 0)
            throw color.Wrong("a color needs six digits, RRGGBB, without a #, which begins a comment");
        foreach (string word in color.Words)
            if (word.Length != 6 || !uint.TryParse(word, NumberStyles.HexNumber, CultureInfo.InvariantCulture, out _))
                throw color.Wrong($"'{word}' is no color (RRGGBB)");
    }

    void CheckLight(TableLine light)
    {
        if (light.Find("like") is { } like)
        {
            CheckExists("light", "daylight", like.Text(0), like);
            if (_broken.Contains(like.Text(0)))
                return;         // the fault is in the light that this one copies, and was reported there
        }
        var root = RootOf("daylight", light, static light => light.Find("like")?.Text(0));
        CheckWords(light, "a light", [.. root.Below.Select(static line => line.Word), "like", "air"]);
        var day = new DaylightTable(light.Word);
        if (light.Find("victory") is { } victory)
            CheckExists("light", "daylight", victory.Text(0), victory);
        for (int i = 0; i < 4; i++)
            Palette.Find(day.Sky.Text(i));
        _ = (Palette.Find(day.Clouds.Text(0)), Palette.Find(day.Clouds.Text(1)), day.Clouds.Number(2));
        CheckBrightness(light);
        if (light.Find("sun-from") is { } sun && sun.Number(1) <= 0)
            throw sun.Wrong("the sun would shine from below; the second number has to be above 0");
        if (light.Find("air") is { } air)
            CheckExists("effect", "effects", air.Text(0), air);
    }

    static void CheckBrightness(TableLine light)
    {
        if (light.Find("exposure") is { } exposure)
            Within(exposure, "the exposure", exposure.Number(0), 0.05f, 5);
        if (light.Find("saturation") is { } saturation)
            Within(saturation, "the saturation", saturation.Number(0), 0, 3);
        foreach (var color in light.Below.Where(static line => line.Word is "sun-light" or "sky-top" or "sky-horizon" or "ground" or "fog" or "fog-to-sun"))
            for (int i = 0; i < 3; i++)
                Within(color, "light", color.Number(i), 0, 20);
    }

    static void CheckShape(TableLine shape, string colors)
    {
        try
        {
            new ShapeReader(new MeshBuilder(), new UnpaintedMarkings()).Draw([TableLine.Read(shape.Source, $"{shape.Word} 0 0 0 {colors}")]);
        }
        catch (ContentException failure) when (failure.InnerException is ContentException inside)
        {
            throw inside;
        }
    }

    void CheckPlaces()
    {
        foreach (string file in Resources.Content.Files.Where(file => file.StartsWith("places/", StringComparison.Ordinal)))
            foreach (var line in Lines(file))
                if (problems.Try(file, () => Draw(line)))
                    CheckOptions(file, line);

        static void Draw(TableLine line) =>
            new ShapeReader(new MeshBuilder(), new UnpaintedMarkings()) { Drawn = static (shape, _, _) => shape.Text("solid") }.Draw([line]);
    }

    static void CheckFigure(TableLine figure)
    {
        CheckWords(figure, "a figure", ["wears", "colors"]);
        Within(figure, "width", figure.Number("width", 1), 0.5f, 2);
        if (figure["wears"].Words.Count == 0)
            throw figure["wears"].Wrong("the figure would be invisible: this line has to say what it wears");
        try
        {
            new ShapeReader(new MeshBuilder()).DrawFigure(figure);
        }
        catch (ContentException failure) when (failure.HasSource && !failure.Message.StartsWith(figure.Source.Split(':')[0], StringComparison.Ordinal))
        {
            // The cause is probably a missing color in the figure's line "colors".
            throw figure["colors"].Wrong(failure.Message, failure);
        }
    }

    static void CheckPose(TableLine pose)
    {
        RootOf("poses", pose, static pose => pose.Text("like"));
        Pose.Read(pose.Word);
        if (pose.Find("hips") is { } hips)
            Within(hips, "the height of the hips", hips.Number(1), -2, 2);
    }

    static void CheckEffect(TableLine effect)
    {
        if (effect.Number("seconds", 0) > LongestEffect)
            throw effect.Wrong($"an effect lasts at most {LongestEffect} seconds");
        _ = (effect.Vector("light", default), effect.Number("lit", 0));
        foreach (var sprites in effect.Below)
            At(sprites, () =>
            {
                SpriteRecipe.Read(sprites);
                if (sprites.Number("many", 1) is not (>= 1 and <= MostSprites) || sprites.Number("life", 1) is not (> 0 and <= LongestEffect))
                    throw sprites.Wrong($"'many' has to be 1 to {MostSprites}, and 'life' above 0 and at most {LongestEffect} seconds");
            });
    }

    static void CheckSound(TableLine sound)
    {
        if (sound.Number("seconds", 1) is not (> 0 and <= 60))
            throw sound.Wrong("a sound has to last more than 0 and at most 60 seconds");
        Within(sound, "volume", sound.Number("volume", 0.1f), 0.001f, 1);
        foreach (var part in sound.Below)
            if (sound.Text("seconds") != null && part.Number("at", 0) >= sound.Number("seconds", 1))
                throw part.Wrong("this is never heard: the sound ends before it begins");
        Recipe.Read(Resources.Load<AudioClip>(sound.Word)!);
    }

    void CheckMove(TableLine move)
    {
        if (move.Below is [.., var last] && Numbers.TryRead(last.Word, out float end))
            Within(last, "the time", end, 0, LongestMove);
        foreach (var moment in move.Below)
            CheckExists("pose", "poses", moment.Text(0), moment);
        if (move.Below.Exists(moment => _broken.Contains(moment.Text(0))))
            _broken.Add(move.Word);
        else
            BodyMove.Read(move.Word);
    }

    static void CheckIcon(TableLine icon)
    {
        Within(icon, "the height", icon.Number(0), 16, 1024);
        if (icon.Text("portrait") is { Length: > 0 } figure)
        {
            CheckExists("figure", "figures", figure, icon);
            return;
        }
        if (icon.Below.Count == 0)
            throw icon.Wrong("the icon would be empty: the lines below it have to say what is drawn");
        _ = (icon.Number(1), icon.Number(2));
        new ShapeReader(new MeshBuilder()).Draw(icon.Below);
    }

    /// <summary>Reports lines that the game never reads, because they are indented too far.</summary>
    void CheckIndentation()
    {
        foreach (string table in new[] { "colors", "daylight", "figures", "poses", "effects", "moves" }.Where(Tables.Has))
            foreach (var line in Tables.Read(table).Below.SelectMany(entry => table == "colors" ? [entry] : entry.Below))
                if (line.Below is [var lost, ..])
                    problems.Try(table, () => throw lost.Wrong($"this line is never read, because it is indented below '{line.Word}'"));
    }

    /// <summary>Reports options that have no effect or a wrong value.</summary>
    void CheckOptions(string file, TableLine line)
    {
        foreach (string name in line.Unread)
            if (!IsColor(line, name))
                problems.Try(file, () => throw line.Wrong($"'{name}' has no effect here"));
        foreach (var (name, text) in line.Options)
            if (Switches.Contains(name) && text is not ("yes" or "no"))
                problems.Try(file, () => throw line.Wrong($"'{name}' is yes or no, not '{text}'"));
        foreach (var below in line.Below)
            CheckOptions(file, below);
    }

    /// <summary>Whether an option, such as "door=red", gives a color to a shape.</summary>
    bool IsColor(TableLine line, string name)
    {
        if (line.Word == "colors")
            return true;
        return Has("shapes", line.Word) && Wanted(line.Word).Contains(name);
    }

    /// <summary>Returns all words in the definition of a shape. Each of them could be the name of a color.</summary>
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

    static void CheckExists(string kind, string table, string name, TableLine user)
    {
        if (!Has(table, name))
            throw user.Wrong($"there is no {kind} \"{name}\"");
    }

    static void Within(TableLine line, string what, float number, float least, float most)
    {
        if (!(number >= least && number <= most))
            throw line.Wrong(FormattableString.Invariant($"{what} has to be {least} to {most}, not {number}"));
    }

    /// <summary>Returns the original of an entry that copies another one with "like". Throws if entries copy each other in a circle.</summary>
    static TableLine RootOf(string table, TableLine entry, Func<TableLine, string?> modelOf)
    {
        var seen = new HashSet<string> { entry.Word };
        while (modelOf(entry) is { Length: > 0 } model)
        {
            if (!seen.Add(model))
                throw entry.Wrong($"it is like \"{model}\", which is like this one");
            entry = Tables.Read(table)[model];
        }
        return entry;
    }

    /// <summary>Checks that each line below an entry begins with one of the words, and that no two lines begin with the same word.</summary>
    static void CheckWords(TableLine entry, string what, HashSet<string> words)
    {
        var seen = new HashSet<string>();
        foreach (var line in entry.Below)
            if (!words.Contains(line.Word))
                throw line.Wrong($"{what} has no such line");
            else if (!seen.Add(line.Word))
                throw line.Wrong($"{what} has this line only once");
    }

    /// <summary>Reads all entries of a table, even if some have faults.</summary>
    void Each(string table, Action<TableLine> read)
    {
        var names = new Dictionary<string, TableLine>();
        foreach (string file in Tables.Files(table))
            foreach (var line in Lines(file))
                if (!problems.Try(file, () => ReadEntry(line)))
                    _broken.Add(line.Word);

        void ReadEntry(TableLine line)
        {
            if (!names.TryAdd(line.Word, line))
                throw line.Wrong($"this name is used already, in {names[line.Word].Source}");
            At(line, () => read(line));
        }
    }

    /// <summary>Adds the file and the line to exceptions that do not say where the fault is.</summary>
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

    /// <summary>Returns options that make every part of a shape white, such as "door=ffffff leaves=ffffff". Shapes cannot be drawn without colors.</summary>
    string GivenColors()
    {
        var names = new HashSet<string>(given);
        var open = new Stack<TableLine>();
        foreach (string file in Resources.Content.Files.Where(static file => file.EndsWith(".txt", StringComparison.Ordinal)))
            if (file.Split('/', '.')[0] is "shapes" or "places" or "icons" or "figures")
                Lines(file).ForEach(open.Push);
        while (open.TryPop(out var line))
        {
            foreach (var (name, value) in line.Options)
            {
                bool isNumber = char.IsAsciiDigit(value[0]) || value[0] is '.' or '-';
                if (!isNumber || value.Length == 6)         // 202020 may be a color
                    names.Add(name);
            }
            line.Below.ForEach(open.Push);
        }
        return string.Join(' ', names.Except(["size", "turn", "name", "solid"]).Select(name => name + "=ffffff"));
    }
}
