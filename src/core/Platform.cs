namespace Korvel.Vosk.Core;

public static class Platform
{
    public static byte[]? ReadResourceBytes(string rel_path, bool strict)
    {
        var found = Resources.Load<BytesAsset>(rel_path);
        Error.Verify(found != null || !strict, "No such resource file {0}", rel_path);
        return found?.Bytes;
    }

    /// <summary>Returns the path of a file in the player's data folder, which also contains the saved game.</summary>
    public static string GetPersistentPath(string rel_path) => Path.Combine(Storage.Current.DataFolder, rel_path);
}
