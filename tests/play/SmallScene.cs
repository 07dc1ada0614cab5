using Korvel.Autogen;
using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>A small scene in tests/pictures/content that can replace a level.</summary>
sealed record SmallScene(string Name, string Script = "level.Level", uint Strength = 1)
{
    /// <summary>The game's content, together with scenes and templates that exist only for tests.</summary>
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
