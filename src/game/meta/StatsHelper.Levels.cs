// The damage, fire rate and other values of a weapon during a fight.
using ecs;

namespace Korvel.Vosk;

public static partial class StatsHelper
{
    public const float MultiplierMeleeDamageCrit = 2;

    /// <param name="influence">OWNER to add affixes that improve the unit, ITEM to add affixes that improve only its weapon.</param>
    public static void InitEquipmentAdditionalAffixes(ref Modifiers modifiers, Equipment equipment, EnumAffixInfluence influence)
    {
        foreach (var slot in equipment.Slots)
            SetStatsFromSlot(ref modifiers, slot, influence);
    }

    public static void SetStatsFromSlot(ref Modifiers modifiers, EquipmentSlot slot, EnumAffixInfluence influence)
    {
        foreach (var affix in slot.Item.Affixes)
            if (affix.Conf is { } conf && ActsOn(slot.GetProtoEquipment(), conf, influence))
                modifiers.Add(affix.GetAffixModifier(), 0);
    }

    public static float GetPlayerHealth(ref Modifiers modifiers, float hpPlayer) =>
        GetPlayerHealth(hpPlayer, GetMultiplierHpSumTotal(modifiers.GetValue(EnumModifier.HP_BOOST), modifiers.GetValue(EnumModifier.HP_INCREASE)));

    public static int GetMagazineTotal(Entity owner, Entity weapon) =>
        GetMagazineTotal((int)weapon.Get<Weapon>().GetTechnicalStats().magazine, GetMagazineAffix(owner) + GetMagazineAffix(weapon));

    public static float GetTotalFirerate(Entity weapon) => GetShootDurationTotal(
        weapon.Get<Weapon>().GetTechnicalStats().shot_duration, Both(weapon, GetShootAccelerationAffix), Improvement(weapon, EnumStatType.FIRERATE));

    public static float GetDurationReloadTotal(Entity weapon) => GetDurationReloadTotal(
        weapon.Get<Weapon>().GetTechnicalStats().duration_reload, Both(weapon, GetReloadAcceleration), Improvement(weapon, EnumStatType.RELOAD));

    public static float GetShotCritChanceTotal(Entity weapon) =>
        GetShotCritChanceTotal(weapon.Get<Weapon>().GetTechnicalStats().shot_crit_chance, Both(weapon, GetShotCritChanceAffix));

    public static float GetMultiplierDamageCritTotal(Entity weapon) => Both(weapon, GetCritMultiplierAffix) + MultiplierDamageCrit;

    public static float GetMultiplierDamageHeadTotal(Entity weapon) => Both(weapon, GetMultiplierHeadAffix) + MultiplierDamageHead;

    public static float GetMultiplierDamageElementTotal(Entity weapon) => Both(weapon, GetMultiplierElementAffix) + MultiplierDamageElement;

    public static float GetTotalMeleeCritMultiplier(Entity weapon) => Both(weapon, GetMeleeCritAffix) + MultiplierMeleeDamageCrit;

    public static float GetTotalMeleeDuration(float currentAcceleration, Entity weapon) =>
        GetTotalMeleeDuration(currentAcceleration, Both(weapon, GetMeleeAccelerationAffix));

    public static float GetMeleeCritChanceTotal(float currentChance, Entity weapon) =>
        GetMeleeCritChanceTotal(currentChance, Both(weapon, GetMeleeCritChanceAffix));

    public static float GetAbilityReloadTotal(float currentDuration, Entity owner) =>
        GetAbilityReloadTotal(currentDuration, GetAbilityReloadAccelerationAffix(owner.Get<Modifiers>()));

    public static float GetShotDamageMin(Entity weapon) => GetShotDamageMin(
        weapon.Get<Weapon>().GetStats().damage_min, Both(weapon, GetBonusDamage), Both(weapon, GetMultiplierDamage), Improvement(weapon, EnumStatType.DAMAGE));

    public static float GetShotDamageMax(Entity weapon) => GetShotDamageMax(
        weapon.Get<Weapon>().GetStats().damage_max, Both(weapon, GetBonusDamage), Both(weapon, GetMultiplierDamage), Improvement(weapon, EnumStatType.DAMAGE));

    public static float GetShootAccelerationAffix(Modifiers modifiers) => modifiers.GetValue(EnumModifier.SHOOT_ACCELERATION);

    public static float GetMeleeAccelerationAffix(Modifiers modifiers) => modifiers.GetValue(EnumModifier.MELEE_ACCELERATION);

    public static float GetReloadAcceleration(Modifiers modifiers) => modifiers.GetValue(EnumModifier.RELOAD_ACCELERATION);

    public static float GetAbilityReloadAccelerationAffix(Modifiers modifiers) => modifiers.GetValue(EnumModifier.ABILITY_RELOAD_ACCELERATION);

    public static float GetShotCritChanceAffix(Modifiers modifiers) => modifiers.GetValue(EnumModifier.SHOT_CRIT_CHANCE_INCREASE);

    public static float GetMeleeCritChanceAffix(Modifiers modifiers) => modifiers.GetValue(EnumModifier.MELEE_CRIT_CHANCE_INCREASE);

    public static float GetMultiplierHeadAffix(Modifiers modifiers) => modifiers.GetValue(EnumModifier.DAMAGE_MULTIPLIER_HEAD_INCREASE);

    public static float GetCritMultiplierAffix(Modifiers modifiers) => modifiers.GetValue(EnumModifier.DAMAGE_MULTIPLIER_CRIT_INCREASE);

    public static float GetMultiplierElementAffix(Modifiers modifiers) => modifiers.GetValue(EnumModifier.DAMAGE_MULTIPLIER_ELEMENT_INCREASE);

    public static float GetMeleeCritAffix(Modifiers modifiers) => modifiers.GetValue(EnumModifier.DAMAGE_MULTIPLIER_CRIT_MELEE_INCREASE);

    public static float GetBonusDamage(Modifiers modifiers) => modifiers.GetValue(EnumModifier.BONUS_DAMAGE);

    public static float GetMultiplierDamage(Modifiers modifiers) => modifiers.GetValue(EnumModifier.MULTIPLIER_DAMAGE);

    public static float GetMagazineAffix(Entity entity) => entity.Get<Modifiers>().GetValue(EnumModifier.MAGAZINE_INCREASE);

    static float Both(Entity weapon, Func<Modifiers, float> affix) => affix(weapon.Get<Owner>().Entity.Get<Modifiers>()) + affix(weapon.Get<Modifiers>());

    /// <summary>Returns the effect of market upgrades, or 0 if the weapon is not the player's.</summary>
    static float Improvement(Entity weapon, EnumStatType stat) => weapon.Has<WeaponUIIndicators>() ? GetImprovement(weapon.Get<Weapon>().Proto!, stat) : 0;
}
