using Korvel.Autogen;
using Korvel.Config;

namespace Korvel.Vosk.Tests;

/// <summary>Lists levels and weapons without a running game.</summary>
static class LevelList
{
    static readonly Configs Configs = Read();

    static readonly List<ConfLevel> All = [.. Configs.All<ConfLevel>().OrderBy(static level => level.level_id)];

    /// <summary>The names of the weapons that a player can own, such as "rifle".</summary>
    public static string[] Weapons => [.. FirstTiers.Select(static weapon => weapon.strid.Split('/')[1])];

    static IEnumerable<ProtoWeapon> FirstTiers =>
        Configs.All<ProtoWeapon>().Where(static weapon => weapon.script.fn == "weapon.Player" && weapon.strid.EndsWith("/tier_1", StringComparison.Ordinal));

    public static IEnumerable<int> Numbers => Enumerable.Range(1, All.Count);

    public static bool IsBoss(int level) => level <= All.Count && All[level - 1].is_boss;

    /// <param name="name">The name of the level's file in configs/levels.</param>
    public static int NumberOf(string name) => All.FindIndex(level => level.strid == "@levels/" + name) + 1;

    static Configs Read()
    {
        var configs = new Configs(AutogenBundle.createById, AutogenBundle.id2type);
        configs.Load(SmallScene.Content.Read("bytes/ext_config/configs/packed_bundle.bytes"));
        return configs;
    }
}
