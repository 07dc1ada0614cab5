namespace Korvel.Engine;

public sealed class ContentException(string message, Exception? inner = null) : Exception(message, inner)
{
    /// <summary>Whether the message begins with the file and line of the mistake.</summary>
    public bool HasSource { get; init; }
}

/// <summary>The content files. Their paths are relative to the content folder and contain "/" on all operating systems.</summary>
public abstract class ContentSource
{
    public static readonly ContentSource Empty = new MemoryContent();

    public abstract IEnumerable<string> Files { get; }

    public abstract byte[] Read(string path);

    public string ReadText(string path)
    {
        using var reader = new StreamReader(new MemoryStream(Read(path)));
        return reader.ReadToEnd();
    }

    public bool Has(string path) => Files.Contains(path);
}

/// <summary>Content from one or more folders. If several contain the same file, the first folder counts.</summary>
public sealed class FolderContent : ContentSource
{
    readonly Dictionary<string, string> _files = [];

    public FolderContent(params IEnumerable<string> folders)
    {
        foreach (string folder in folders.Where(Directory.Exists))
            foreach (string file in Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories).Where(static file => !IsLeftover(file)))
                _files.TryAdd(Path.GetRelativePath(folder, file).Replace('\\', '/'), file);
    }

    /// <summary>Whether a file such as ".DS_Store" belongs to the operating system or an editor and not to the content.</summary>
    public static bool IsLeftover(string path) => Path.GetFileName(path) is ['.', ..] or [.., '~'] or ['#', .., '#'] or "Thumbs.db" or "desktop.ini";

    /// <summary>Finds the folders "content" and "packed" in the program's folder or in a folder above it.</summary>
    public static FolderContent OfGame()
    {
        for (var at = new DirectoryInfo(AppContext.BaseDirectory); at != null; at = at.Parent)
            if (File.Exists(Path.Combine(at.FullName, "content", "colors.txt")))
                return new(Path.Combine(at.FullName, "content"), Path.Combine(at.FullName, "packed"), Path.Combine(at.FullName, "artifacts", "packed"));
        throw new DirectoryNotFoundException($"There is no folder \"content\" in {AppContext.BaseDirectory} or above it");
    }

    public override IEnumerable<string> Files => _files.Keys;

    public override byte[] Read(string path) => File.ReadAllBytes(PathOf(path));

    /// <summary>Returns the path of a content file on the disk.</summary>
    public string PathOf(string path) =>
        _files.TryGetValue(path, out string? file) ? file : throw new ContentException($"There is no file \"{path}\"");
}

/// <summary>Content in memory, for tests.</summary>
public sealed class MemoryContent : ContentSource
{
    readonly Dictionary<string, byte[]> _files = [];

    public string this[string path]
    {
        set => _files[path] = System.Text.Encoding.UTF8.GetBytes(value);
    }

    public override IEnumerable<string> Files => _files.Keys;

    public override byte[] Read(string path) => _files[path];

    public void Add(string path, byte[] bytes) => _files[path] = bytes;
}
