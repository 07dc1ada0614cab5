// Collects the licences of the font and the libraries that are delivered with the game.
using System.Buffers.Binary;
using System.Text;
using System.Xml.Linq;

namespace Korvel.Content;

public static class Licences
{
    /// <summary>Returns the licences of all packages that these files come from.</summary>
    /// <param name="own">The folder of the game. Files in it need no licence.</param>
    /// <param name="texts">The texts of the licences that packages only name, such as "MIT".</param>
    /// <exception cref="InvalidDataException">A file is in no package, or the licence of a package is unknown.</exception>
    public static string Of(IEnumerable<string> files, string own, string texts)
    {
        var text = new StringBuilder();
        foreach (string package in files.Select(file => PackageOf(file, own)).OfType<string>().Distinct().Order(StringComparer.OrdinalIgnoreCase))
            AddPackage(text, package, texts);
        return text.Append(texts).ToString();
    }

    /// <summary>Returns the licence in the font file. The package that contains the font may have another one.</summary>
    public static string OfFont(ReadOnlySpan<byte> font)
    {
        const int Owner = 0, Name = 4, Trademark = 7, Licence = 13;
        int names = 0;
        for (int table = 12; names == 0; table += 16)
            if (font.Slice(table, 4).SequenceEqual("name"u8))
                names = BinaryPrimitives.ReadInt32BigEndian(font[(table + 8)..]);
        var said = new SortedDictionary<int, string>();
        for (int i = 0, at = names + 6; i < Word(font, names + 2); i++, at += 12)
            if (Word(font, at) == 3)        // platform 3: text in UTF-16
                said[Word(font, at + 6)] = Encoding.BigEndianUnicode.GetString(font.Slice(names + Word(font, names + 4) + Word(font, at + 10), Word(font, at + 8)));
        if (!said.ContainsKey(Licence))
            throw new InvalidDataException($"The font {said[Name]} does not say its licence");
        return Title($"The font {said[Name]}") + string.Join('\n', new[] { Owner, Trademark, Licence }.Where(said.ContainsKey).Select(number => said[number])) + "\n\n";

        static int Word(ReadOnlySpan<byte> font, int at) => BinaryPrimitives.ReadUInt16BigEndian(font[at..]);
    }

    static string? PackageOf(string file, string own)
    {
        for (string? folder = Path.GetDirectoryName(file); folder != null; folder = Path.GetDirectoryName(folder))
            if (Directory.EnumerateFiles(folder, "*.nuspec").FirstOrDefault() is { } description)
                return description;
        return file.StartsWith(own, StringComparison.Ordinal) ? null : throw new InvalidDataException($"{file} is in no package, so its licence is unknown");
    }

    static void AddPackage(StringBuilder text, string description, string texts)
    {
        var about = XDocument.Load(description).Descendants().Where(element => !element.HasElements).ToLookup(element => element.Name.LocalName);
        string name = $"{about["id"].First().Value} {about["version"].First().Value}", folder = Path.GetDirectoryName(description)!;
        var licence = about["license"].FirstOrDefault();
        bool isFile = licence?.Attribute("type")?.Value == "file";
        var files = Directory.EnumerateFiles(folder).Where(file => IsLicence(Path.GetFileName(file))).ToHashSet();
        if (isFile)
            files.Add(Path.GetFullPath(Path.Combine(folder, licence!.Value)));
        if (licence == null && files.Count == 0)
            throw new InvalidDataException($"The package {name} does not say its licence");
        if (licence != null && !isFile && !texts.Contains(Title(licence.Value), StringComparison.Ordinal))
            throw new InvalidDataException($"The package {name} has the licence {licence.Value}. Add its text to tools/content/licences.txt");

        text.Append(Title(name)).Append((about["copyright"].FirstOrDefault() ?? about["authors"].First()).Value).Append('\n');
        if (licence != null && !isFile)
            text.Append($"Licence: {licence.Value}, {about["licenseUrl"].FirstOrDefault()?.Value}\n");
        foreach (string file in files.Order(StringComparer.Ordinal))
            text.Append('\n').Append(File.ReadAllText(file).ReplaceLineEndings("\n").Trim()).Append('\n');
        text.Append('\n');
    }

    static bool IsLicence(string file) => file.StartsWith("LICEN", StringComparison.OrdinalIgnoreCase) || file.Contains("NOTICE", StringComparison.OrdinalIgnoreCase);

    static string Title(string name) => $"{name}\n{new string('=', name.Length)}\n";
}
