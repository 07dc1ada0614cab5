namespace Korvel.Pictures;

/// <summary>
/// The data folder of a new player, for one run. What all players have alike, shapes and places with their light, stays for the
/// next run: making it takes longer than most pictures.
/// </summary>
static class Installation
{
    static string Cache => Directory.CreateDirectory(Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "..", "..", "..", "cache"))).FullName;

    /// <param name="cache">Another folder for what all players have alike.</param>
    public static string Make(string? cache = null)
    {
        string folder = Directory.CreateTempSubdirectory("pictures").FullName;
        Directory.CreateSymbolicLink(Path.Combine(folder, "cache"), cache ?? Cache);
        return folder;
    }
}
