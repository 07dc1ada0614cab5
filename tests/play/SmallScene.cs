using Korvel.Autogen;
using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>A scene of tests/pictures/content that is laid out as a level and played in the place of one.</summary>
sealed record SmallScene(string Name, string Script = "level.Level", uint Strength = 1)
{
    /// <summary>What exists for pictures and tests only, before the game's own.</summary>
    public static FolderContent Content
    {
        get
        {
            string root = Path.GetDirectoryName(Path.GetDirectoryName(FolderContent.OfGame().PathOf("colors.txt")))!;
            return new(Path.Combine(root, "tests", "pictures", "content"), Path.Combine(root, "content"), Path.Combine(root, "artifacts", "packed"));
        }
    }

    public void Replace(ConfLevel level)
    {
        level.prefab = Name;
        level.script = new() { module = Script.Split('.')[0], fn = Script };
        level.units_level = Strength;
    }
}
