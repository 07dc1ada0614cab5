namespace Korvel.Pictures;

/// <summary>Creates the data folder of a new player. All runs share one cache of models, icons and sounds.</summary>
static class Installation
{
    static string Cache => Directory.CreateDirectory(Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "..", "..", "..", "cache"))).FullName;

    /// <param name="cache">The folder of the cache, or null for the shared one.</param>
    public static string Make(string? cache = null)
    {
        string folder = Directory.CreateTempSubdirectory("pictures").FullName;
        Directory.CreateSymbolicLink(Path.Combine(folder, "cache"), cache ?? Cache);
        return folder;
    }
}
