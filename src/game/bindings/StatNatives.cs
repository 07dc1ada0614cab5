namespace Korvel.Vosk.Bindings;

/// <summary>What a weapon does in the hands that hold it.</summary>
[Natives]
public static class StatNatives
{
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
