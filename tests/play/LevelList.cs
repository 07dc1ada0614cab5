using Korvel.Autogen;
using Korvel.Config;

namespace Korvel.Vosk.Tests;

/// <summary>The levels of the campaign, for whoever has to know them before a game runs.</summary>
static class LevelList
{
    static readonly List<ConfLevel> All = Read();

    public static IEnumerable<int> Numbers => Enumerable.Range(1, All.Count);

    public static bool IsBoss(int level) => level <= All.Count && All[level - 1].is_boss;

    static List<ConfLevel> Read()
    {
        var configs = new Configs(AutogenBundle.createById, AutogenBundle.id2type);
        configs.Load(SmallScene.Content.Read("bytes/ext_config/configs/packed_bundle.bytes"));
        return [.. configs.All<ConfLevel>().OrderBy(static level => level.level_id)];
    }
}
