namespace Korvel.Vosk.Bindings;

[Natives]
public static class WeaponNatives
{
    public static Entity CreateWeaponEntity(
        ProtoWeapon proto, Entity owner, int level, Transform? transform, bool isPlayerWeapon, float overridenDamage = -1)
    {
        ScriptValue.Require(owner);
        return UnitEntityCreator.CreateWeaponEntity(proto, owner, level, transform, isPlayerWeapon, overridenDamage);
    }

    public static void DestroyWeapon(Entity weapon)
    {
        if (!weapon.IsAlive)
            return;
        if (weapon.Has<ecs.WeaponView>())
            ecs.Integration.DestroyEntity(weapon.Get<ecs.WeaponView>().Model);
        weapon.Destroy();
    }

    public static float Stats_GetTotalMeleeCritMultiplier(Entity weapon) => StatsHelper.GetTotalMeleeCritMultiplier(weapon);

    public static float Stats_GetTotalMeleeDuration(float currentCritChance, Entity weapon) => StatsHelper.GetTotalMeleeDuration(currentCritChance, weapon);

    public static float Stats_GetTotalFirerate(Entity weapon) => StatsHelper.GetTotalFirerate(weapon);

    public static float Stats_GetMultiplierDamageCritTotal(Entity weapon) => StatsHelper.GetMultiplierDamageCritTotal(weapon);

    public static float Stats_GetMultiplierDamageElementTotal(Entity weapon) => StatsHelper.GetMultiplierDamageElementTotal(weapon);

    public static float Stats_GetMultiplierDamageHeadTotal(Entity weapon) => StatsHelper.GetMultiplierDamageHeadTotal(weapon);

    public static float Stats_GetMeleeCritChanceTotal(float currentValue, Entity weapon) => StatsHelper.GetMeleeCritChanceTotal(currentValue, weapon);

    public static float Stats_GetDurationReloadTotal(Entity weapon) => StatsHelper.GetDurationReloadTotal(weapon);

    public static float Stats_GetShotCritChanceTotal(Entity weapon) => StatsHelper.GetShotCritChanceTotal(weapon);

    public static float Stats_GetAbilityReloadTotal(float currentValue, Entity owner) => StatsHelper.GetAbilityReloadTotal(currentValue, owner);

    public static float Stats_GetShotDamageMax(Entity weapon) => StatsHelper.GetShotDamageMax(weapon);

    public static float Stats_GetShotDamageMin(Entity weapon) => StatsHelper.GetShotDamageMin(weapon);
}
