using Korvel.Engine;

namespace Korvel.Content;

/// <summary>Finds files that the game never reads, and files that are not in UTF-8.</summary>
static class Strangers
{
    static readonly Dictionary<string, string[]> Endings = new()
    {
        ["assets"] = [".yaml"], ["configs"] = [".yaml"], ["scenes"] = [".yaml"], ["templates"] = [".yaml"],
        ["scripts"] = [".quill"], ["shaders"] = [".vert", ".frag"], ["pictures"] = [".jpg"],
    };

    /// <summary>Kinds of content that are stored in .txt files.</summary>
    static readonly string[] Tables = ["colors", "daylight", "effects", "figures", "icons", "moves", "places", "poses", "shapes", "sounds", "texts"];

    public static void Check(string content, Problems problems)
    {
        var names = new HashSet<string>(StringComparer.OrdinalIgnoreCase);
        var files = Directory.EnumerateFiles(content, "*", SearchOption.AllDirectories).Select(file => Path.GetRelativePath(content, file).Replace('\\', '/'));
        foreach (string file in files.Where(static file => !FolderContent.IsLeftover(file) && Path.GetFileName(file) != "README.md"))
            if (!names.Add(file))
                problems.Add(file, 0, "another file has the same name in other capitals, so Windows and macOS could store only one of them");
            else if (Fault(file) is { } fault)
                problems.Add(file, 0, "this file is never read: " + fault);
            else if (!file.StartsWith("pictures/", StringComparison.Ordinal))
                CheckEncoding(content, file, problems);
    }

    static void CheckEncoding(string content, string file, Problems problems)
    {
        int wrong = Array.FindIndex(File.ReadAllLines(Path.Combine(content, file)), static line => line.Contains('\uFFFD'));
        if (wrong >= 0)
            problems.Add(file, wrong + 1, "this letter is in another encoding; save the file as UTF-8");
    }

    static string? Fault(string file)
    {
        string folder = file.Split('/', '.')[0];
        string[]? endings = Endings.GetValueOrDefault(folder) ?? (Tables.Contains(folder) ? [".txt"] : null);
        if (endings == null)
            return $"there is no kind of content \"{folder}\"{Spelling.OneOf(folder, [.. Endings.Keys, .. Tables])}";
        return endings.Contains(Path.GetExtension(file)) ? null : $"files in {folder} end in {string.Join(" or ", endings)}";
    }
}
