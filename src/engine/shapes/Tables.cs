// Reads the tables in content/. A table is one text file or a folder of them. A line
// is a word with its values. The lines that are indented below it belong to it:
//
//   bollard                            # a shape
//     paint 33383d gloss=0.4            # values without a name come first
//     cylinder 0 0 0  0.26 0.06
//
// Lengths are in metres, angles in degrees. Texts with spaces are in "quotes", and # starts a comment.
using System.Diagnostics.CodeAnalysis;
using System.Text.RegularExpressions;

namespace Korvel.Engine.Shapes;

/// <summary>Reads tables from the text files in content/. Each file is read only once.</summary>
public static class Tables
{
    const string Extension = ".txt";

    sealed class Cache
    {
        public readonly Dictionary<string, TableLine> Read = [];
    }

    /// <summary>Returns the files of a table: content/NAME.txt, then all text files in the folder content/NAME.</summary>
    public static IEnumerable<string> Files(string name)
    {
        string whole = name + Extension, folder = name + "/";
        var parts = Resources.Content.Files.Where(file => file.StartsWith(folder, StringComparison.Ordinal) && file.EndsWith(Extension, StringComparison.Ordinal));
        return (Resources.Content.Has(whole) ? [whole] : Array.Empty<string>()).Concat(parts.Order(StringComparer.Ordinal));
    }

    public static bool Has(string name) => Host.Current.Store<Cache>().Read.ContainsKey(name) || Files(name).Any();

    /// <summary>Reads all files of a table. Their lines are in <see cref="TableLine.Below"/> of the result.</summary>
    public static TableLine Read(string name)
    {
        var known = Host.Current.Store<Cache>().Read;
        if (known.TryGetValue(name, out var table))
            return table;
        table = TableLine.Read(name, name);
        if (!Has(name))
            throw new ContentException($"There is no table \"{name}\"");
        foreach (string file in Files(name))
            table.Below.AddRange(ReadFile(file).Below);
        return known[name] = table;
    }

    public static TableLine ReadFile(string file)
    {
        var known = Host.Current.Store<Cache>().Read;
        if (known.TryGetValue(file, out var table))
            return table;
        table = TableLine.Read(file, file);
        var above = new Stack<(int Indent, TableLine Line)>([(-1, table)]);
        int number = 0;
        foreach (string text in Resources.Content.ReadText(file).Split('\n'))
        {
            number++;
            string words = text.Split('#')[0].TrimEnd();
            int indent = words.Length - words.TrimStart().Length;
            if (words.Length == 0)
                continue;
            while (above.Peek().Indent >= indent)
                above.Pop();
            var line = TableLine.Read($"{file}:{number}", words);
            above.Peek().Line.Below.Add(line);
            above.Push((indent, line));
        }
        return known[file] = table;
    }
}

public sealed partial class TableLine(string source, string word, string[] values, (string Name, string Text)[] options)
{
    ulong _read;    // one bit for each option that was read

    /// <summary>File and line number, such as "places/yard1.txt:12".</summary>
    public string Source => source;
    public string Word => word;
    public int Length => values.Length;
    public IReadOnlyList<string> Words => values;
    /// <summary>All values that are written as name=value.</summary>
    public IReadOnlyList<(string Name, string Text)> Options => options;
    /// <summary>Options that the code never read: they are misspelt, or belong to another kind of line.</summary>
    public IEnumerable<string> Unread => options.Where((_, i) => (_read & 1ul << i) == 0).Select(option => option.Name);
    public List<TableLine> Below { get; } = [];

    public string Text(int index) => index < Length ? values[index] : throw Wrong($"value {index + 1} is missing");
    public string Text(string name, string otherwise = "") => TryGet(name, out string? text) ? text : otherwise;
    public bool Has(string name) => TryGet(name, out _);

    public bool TryGet(string name, [NotNullWhen(true)] out string? text)
    {
        int i = Array.FindIndex(options, option => option.Name == name);
        text = i < 0 ? null : options[i].Text;
        if (i >= 0)
            _read |= 1ul << i;
        return i >= 0;
    }

    public float Number(int index) => Number(Text(index));
    public float Number(int index, float otherwise) => index < Length ? Number(index) : otherwise;
    public float Number(string name, float otherwise) => TryGet(name, out var text) ? Number(text) : otherwise;

    /// <summary>Reads a whole number, such as a number of sides.</summary>
    public int Count(int index) => (int)Number(index);
    public int Count(int index, int otherwise) => (int)Number(index, otherwise);
    public int Count(string name, int otherwise) => (int)Number(name, otherwise);

    public Vector3 Vector(int index) => new(Number(index), Number(index + 1), Number(index + 2));

    public Vector3 Vector(int index, Vector3 otherwise) => index < Length ? Vector(index) : otherwise;

    /// <summary>Reads three numbers with commas between them, or a single number that is used for all three.</summary>
    public Vector3 Vector(string name, Vector3 otherwise)
    {
        if (!TryGet(name, out var text))
            return otherwise;
        return text.Split(',') is [var x, var y, var z] ? new(Number(x), Number(y), Number(z)) : new(Number(text));
    }

    /// <summary>All numbers of a line that begins with a number, such as "0.55 0 0.07".</summary>
    public float[] Row => [Number(word), .. values.Select(value => Number(value))];

    public TableLine? Find(string wanted) => Below.Find(line => line.Word == wanted);
    public TableLine this[string wanted] => Find(wanted) ?? throw Wrong($"there is no '{wanted}' below");

    public ContentException Wrong(string what, Exception? cause = null) => new($"{source}: '{word}': {what}", cause) { HasSource = source.Contains(':') };

    float Number(string text) => Numbers.TryRead(text, out float number) ? number : throw Wrong($"'{text}' is no number");

    [GeneratedRegex("""(?<name>[\w-]+)=(?:"(?<value>[^"]*)"|(?<value>\S+))|"(?<value>[^"]*)"|(?<value>[^\s"]+)""")]
    private static partial Regex Pattern();

    public static TableLine Read(string source, string text)
    {
        var values = new List<string>();
        var options = new List<(string Name, string Text)>();
        foreach (Match match in Pattern().Matches(text))
        {
            if (match.Groups["name"].Success)
                options.Add((match.Groups["name"].Value, match.Groups["value"].Value));
            else
                values.Add(match.Groups["value"].Value);
        }
        return values.Count > 0 ? new TableLine(source, values[0], [.. values.Skip(1)], [.. options])
            : throw new ContentException($"{source}: a line begins with a word, not with \"{text.Trim()}\"") { HasSource = true };
    }
}
