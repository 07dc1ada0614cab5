namespace Korvel.Engine;

/// <summary>Content that cannot be used, with the file and line at fault.</summary>
public sealed class ContentException(string message, Exception? inner = null) : Exception(message, inner)
{
    /// <summary>The message begins with file and line.</summary>
    public bool HasSource { get; init; }
}

/// <summary>Files by their path, with "/" between folders, relative to the root of the content.</summary>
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

/// <summary>One or more folders; a file of an earlier one hides that of a later one.</summary>
public sealed class FolderContent : ContentSource
{
    readonly Dictionary<string, string> _files = [];

    public FolderContent(params IEnumerable<string> folders)
    {
        foreach (string folder in folders.Where(Directory.Exists))
            foreach (string file in Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories).Where(static file => !IsLeftover(file)))
                _files.TryAdd(Path.GetRelativePath(folder, file).Replace('\\', '/'), file);
    }

    /// <summary>Whether the file is not content but was left by the system or an editor, such as ".DS_Store".</summary>
    public static bool IsLeftover(string path) => Path.GetFileName(path) is ['.', ..] or [.., '~'] or "Thumbs.db" or "desktop.ini";

    /// <summary>
    /// The game's content: what people write in "content", and what the build packs from it. Both are searched from the
    /// program's own folder upward, so a built copy and a working copy find theirs.
    /// </summary>
    public static FolderContent OfGame()
    {
        for (var at = new DirectoryInfo(AppContext.BaseDirectory); at != null; at = at.Parent)
            if (File.Exists(Path.Combine(at.FullName, "content", "colors.txt")))
                return new(Path.Combine(at.FullName, "content"), Path.Combine(at.FullName, "packed"), Path.Combine(at.FullName, "artifacts", "packed"));
        throw new DirectoryNotFoundException("The folder \"content\" is missing");
    }

    public override IEnumerable<string> Files => _files.Keys;

    public override byte[] Read(string path) => File.ReadAllBytes(PathOf(path));

    /// <summary>Returns where the file really lies.</summary>
    public string PathOf(string path) =>
        _files.TryGetValue(path, out string? file) ? file : throw new ContentException($"There is no file \"{path}\"");
}

/// <summary>Content that is held in memory, for tests.</summary>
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
