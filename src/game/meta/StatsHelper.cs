// The numbers of equipment: what a weapon does, what an item is worth, what the worn items give together.
namespace Korvel.Vosk;

public static partial class StatsHelper
{
    public const float MultiplierDamageCrit = 0.3f, MultiplierDamageHead = 0.5f, MultiplierDamageElement = 0.5f;
    public const float KtShareWeapon = 0.05f, KtShareWeaponStep = 275, KtShareEquipment = 0.3f, KtShareEquipmentStep = 71;
    public const float KtShareAffix = 0.05f;

    /// <summary>Damage in a second, reloading included. With a character, what that wears counts too.</summary>
    public static int GetPlayerWeaponDps(Item item, Character? character = null)
    {
        if (item.Weapon is not { } weapon || weapon.level_stats.AtLevel(item.GetEffectiveLevel()) is not { } row)
            return 0;
        var stats = weapon.tech_stats;
        float bonus = Affix(EnumModifier.BONUS_DAMAGE), factor = Affix(EnumModifier.MULTIPLIER_DAMAGE) + 1;
        float damage = (factor * (bonus + row.damage_min) + factor * (bonus + row.damage_max)) * 0.5f;
        int magazine = GetMagazineTotal((int)stats.magazine, Affix(EnumModifier.MAGAZINE_INCREASE));
        float shot = GetShootDurationTotal(stats.shot_duration, Affix(EnumModifier.SHOOT_ACCELERATION));
        float reload = GetDurationReloadTotal(stats.duration_reload, Affix(EnumModifier.RELOAD_ACCELERATION));
        float crit = Affix(EnumModifier.SHOT_CRIT_CHANCE_INCREASE) + stats.shot_crit_chance;
        float timePerShot = (magazine * shot + reload) / magazine;
        if (magazine <= 0 || timePerShot <= 0)
            return 0;
        return Numbers.ToInt32(damage * stats.shot_bullet / timePerShot * (1 - crit + crit * (1 + MultiplierDamageCrit)));

        float Affix(EnumModifier type) => item.TryGetAffixValue(type)
            + (character == null ? 0 : GetAffixesOwnerTypeInfluence(character.Equipment, type));
    }

    /// <summary>The one number by which items are compared and sold.</summary>
    public static int CalculateEquipmentPower(Item item, Character? character = null)
    {
        uint level = item.GetEffectiveLevel();
        float power = item.Equipment switch
        {
            ProtoOutfitEquipment outfit => (outfit.level_stats.AtLevel(level)?.hp ?? 0) * KtShareEquipment + (level + 1) * KtShareEquipmentStep,
            ProtoWeapon => GetPlayerWeaponDps(item, character) * KtShareWeapon + (level + 1) * KtShareWeaponStep,
            _ => 0,
        };
        return Numbers.ToInt32(power * (item.Affixes.Length * KtShareAffix + 1));
    }

    /// <summary>What the rolled affixes of the worn items do for the one who wears them.</summary>
    public static float GetAffixesOwnerTypeInfluence(Equipment equipment, EnumModifier modifier)
    {
        float sum = 0;
        foreach (var slot in equipment.Slots)
        {
            var proto = slot.GetProtoEquipment();
            if (proto is not (ProtoOutfitEquipment or ProtoWeapon))
                continue;
            foreach (var affix in slot.Item.Affixes)
                if (affix.Conf is { } conf && conf.type == modifier && (proto is ProtoOutfitEquipment || conf.influence_type == EnumAffixInfluence.OWNER))
                    sum += affix.GetAffixModifier().value;
        }
        return sum;
    }

    /// <summary>What every piece of the worn prototypes brings along.</summary>
    public static float GetModificatorFromAdditionalEquipmentAffixes(Equipment equipment, EnumModifier modifier)
    {
        float sum = 0;
        foreach (var slot in equipment.Slots)
            if (slot.GetProtoEquipment() is { } proto)
                foreach (uint id in proto.affixes)
                    if (G.Configs.Get<ConfAffix>(id) is { } conf && conf.type == modifier)
                        sum += conf.GetValue(proto.quality, slot.Item.GetEffectiveLevel());
        return sum;
    }

    public static float GetHpCoverTotal(Equipment equipment) =>
        GetHpCoverTotal(GetBasePlayerInfo().hp_cover, GetModificatorFromAdditionalEquipmentAffixes(equipment, EnumModifier.HP_COVER_INCREASE)
            + GetAffixesOwnerTypeInfluence(equipment, EnumModifier.HP_COVER_INCREASE));

    public static ConfPlayerBase GetBasePlayerInfo() => EnergyHelper.GetStats().player_info;

    public static int GetMagazineTotal(int magazine, float increase) => Numbers.ToInt32((increase + 1) * magazine);

    public static float GetShootDurationTotal(float duration, float acceleration) => (1 - acceleration) * duration;

    public static float GetDurationReloadTotal(float duration, float acceleration) => (1 - acceleration) * duration;

    public static float GetTotalMeleeDuration(float duration, float acceleration) => (1 - acceleration) * duration;

    public static float GetAbilityReloadTotal(float duration, float acceleration) => (1 - acceleration) * duration;

    public static float GetShotCritChanceTotal(float chance, float increase) => chance + increase;

    public static float GetMultiplierDamageCritTotal(float multiplier, float increase) => multiplier + increase;

    public static float GetMultiplierDamageHeadTotal(float multiplier, float increase) => multiplier + increase;

    public static float GetMultiplierDamageElementTotal(float multiplier, float increase) => multiplier + increase;

    public static float MultiplierMeleeDamageCritTotal(float multiplier, float increase) => multiplier + increase;

    public static float GetMeleeCritChanceTotal(float chance, float increase) => (increase + 1) * chance;

    public static float GetHpCoverTotal(float hp, float increase) => (increase + 1) * hp;

    public static float GetShotDamageMin(float damage, float bonus, float multiplier) => (damage + bonus) * (multiplier + 1);

    public static float GetShotDamageMax(float damage, float bonus, float multiplier) => (damage + bonus) * (multiplier + 1);

    public static float GetPlayerHealth(float hp, float equipment) => hp + equipment;

    public static float GetMultiplierHpSumTotal(float bonus, float multiplier) => (multiplier + 1) * bonus;
}
