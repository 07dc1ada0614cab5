using quill;

namespace Korvel.Vosk.Bindings;

/// <summary>Units and weapons that scripts bring into a level.</summary>
[Natives]
public static class SpawnNatives
{
    public static Entity SpawnPlayer(Transform? pos, bool use_stats) => Script_SpawnPlayer.SpawnPlayer(Worlds.Level, pos, use_stats, previewer: false);

    public static Entity SpawnUnitByStats(ProtoCharacter proto, int level, Transform? pos, EnumParty party,
        EnumColorMarkType color_mark = EnumColorMarkType.NONE, bool use_overriden_loot = false, List<Item>? overriden_loot = null) =>
        Script_SpawnUnitByStats.Spawn(proto, level, pos, party, color_mark, use_overriden_loot ? overriden_loot ?? [] : null);

    public static Entity CreateWeaponEntity(
        ProtoWeapon proto, Entity owner, int level, Transform? transform, bool isPlayerWeapon, float overridenDamage = -1) =>
        UnitEntityCreator.CreateWeaponEntity(proto, owner, level, transform, isPlayerWeapon, overridenDamage);

    /// <summary>With its model. The weapon's script ends itself when it sees that the weapon is gone.</summary>
    public static void DestroyWeapon(Entity weapon)
    {
        if (!weapon.IsAlive)
            return;
        if (weapon.Has<ecs.WeaponView>())
            ecs.Integration.DestroyEntity(weapon.Get<ecs.WeaponView>().Model);
        weapon.Destroy();
    }
}
