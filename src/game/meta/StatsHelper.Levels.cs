// The same numbers in a level: what a weapon's owner carries and what the weapon itself carries count together.
using ecs;

namespace Korvel.Vosk;

public static partial class StatsHelper
{
    public const float MultiplierMeleeDamageCrit = 2;

    /// <summary>The rolled affixes of everything that is worn, as far as they act on that side.</summary>
    public static void InitEquipmentAdditionalAffixes(ref Modifiers modifiers, Equipment equipment, EnumAffixInfluence influence)
    {
        foreach (var slot in equipment.Slots)
            SetStatsFromSlot(ref modifiers, slot, influence);
    }

    /// <summary>Clothes and bodies always act on who wears them; for a weapon each affix says on whom.</summary>
    public static void SetStatsFromSlot(ref Modifiers modifiers, EquipmentSlot slot, EnumAffixInfluence influence)
    {
        var proto = slot.GetProtoEquipment();
        if (proto is not (ProtoOutfitEquipment or ProtoUnit or ProtoWeapon))
            return;
        foreach (var affix in slot.Item.Affixes)
            if (proto is not ProtoWeapon || affix.Conf?.influence_type == influence)
                modifiers.Add(affix.GetAffixModifier(), 0);
    }

    public static float GetPlayerHealth(ref Modifiers modifiers, float hpPlayer) =>
        modifiers.GetValue(EnumModifier.HP_BOOST) * (modifiers.GetValue(EnumModifier.HP_INCREASE) + 1) + hpPlayer;

    public static int GetMagazineTotal(Entity owner, Entity weapon) => GetMagazineTotal(
        (int)weapon.Get<Weapon>().GetTechnicalStats().magazine, Value(owner, EnumModifier.MAGAZINE_INCREASE) + Value(weapon, EnumModifier.MAGAZINE_INCREASE));

    public static float GetTotalFirerate(Entity weapon) =>
        GetShootDurationTotal(weapon.Get<Weapon>().GetTechnicalStats().shot_duration, Both(weapon, EnumModifier.SHOOT_ACCELERATION));

    public static float GetDurationReloadTotal(Entity weapon) =>
        GetDurationReloadTotal(weapon.Get<Weapon>().GetTechnicalStats().duration_reload, Both(weapon, EnumModifier.RELOAD_ACCELERATION));

    public static float GetShotCritChanceTotal(Entity weapon) =>
        GetShotCritChanceTotal(weapon.Get<Weapon>().GetTechnicalStats().shot_crit_chance, Both(weapon, EnumModifier.SHOT_CRIT_CHANCE_INCREASE));

    public static float GetMultiplierDamageCritTotal(Entity weapon) => Both(weapon, EnumModifier.DAMAGE_MULTIPLIER_CRIT_INCREASE) + MultiplierDamageCrit;

    public static float GetMultiplierDamageHeadTotal(Entity weapon) => Both(weapon, EnumModifier.DAMAGE_MULTIPLIER_HEAD_INCREASE) + MultiplierDamageHead;

    public static float GetMultiplierDamageElementTotal(Entity weapon) =>
        Both(weapon, EnumModifier.DAMAGE_MULTIPLIER_ELEMENT_INCREASE) + MultiplierDamageElement;

    public static float GetTotalMeleeCritMultiplier(Entity weapon) =>
        Both(weapon, EnumModifier.DAMAGE_MULTIPLIER_CRIT_MELEE_INCREASE) + MultiplierMeleeDamageCrit;

    public static float GetTotalMeleeDuration(float currentAcceleration, Entity weapon) =>
        GetTotalMeleeDuration(currentAcceleration, Both(weapon, EnumModifier.MELEE_ACCELERATION));

    public static float GetMeleeCritChanceTotal(float currentChance, Entity weapon) =>
        GetMeleeCritChanceTotal(currentChance, Both(weapon, EnumModifier.MELEE_CRIT_CHANCE_INCREASE));

    public static float GetAbilityReloadTotal(float currentDuration, Entity owner) =>
        GetAbilityReloadTotal(currentDuration, Value(owner, EnumModifier.ABILITY_RELOAD_ACCELERATION));

    public static float GetShotDamageMin(Entity weapon) => GetShotDamageMin(
        weapon.Get<Weapon>().GetStats().damage_min, Both(weapon, EnumModifier.BONUS_DAMAGE), Both(weapon, EnumModifier.MULTIPLIER_DAMAGE));

    public static float GetShotDamageMax(Entity weapon) => GetShotDamageMax(
        weapon.Get<Weapon>().GetStats().damage_max, Both(weapon, EnumModifier.BONUS_DAMAGE), Both(weapon, EnumModifier.MULTIPLIER_DAMAGE));

    static float Both(Entity weapon, EnumModifier type) => Value(weapon.Get<Owner>().Entity, type) + Value(weapon, type);

    static float Value(Entity entity, EnumModifier type) => entity.Get<Modifiers>().GetValue(type);
}
