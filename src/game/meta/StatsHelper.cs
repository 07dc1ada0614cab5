// Calculates the power of items, and the damage and health that they give the player.
namespace Korvel.Vosk;

public static partial class StatsHelper
{
    public const float MultiplierDamageCrit = 0.3f, MultiplierDamageHead = 0.5f, MultiplierDamageElement = 0.5f;
    public const float KtShareWeapon = 0.05f, KtShareWeaponStep = 275, KtShareEquipment = 0.3f, KtShareEquipmentStep = 71;
    public const float KtShareAffix = 0.05f, KtShareAbility = 0.2f;

    public static int CalculateEquipmentPower(Item item, Character? character = null)
    {
        uint level = item.GetEffectiveLevel() + 1;
        float power = item.Equipment switch
        {
            ProtoOutfitEquipment => GetOutfitHealth(item) * KtShareEquipment + level * KtShareEquipmentStep,
            ProtoWeapon => GetPlayerWeaponDps(item, character) * KtShareWeapon + level * KtShareWeaponStep,
            _ => 0,
        };
        return Numbers.ToInt32(power * (item.Affixes.Length * KtShareAffix + 1));
    }

    /// <summary>Returns the health that a piece of clothing adds, not counting its affixes.</summary>
    public static float GetOutfitHealth(Item item) => item.OutfitEquipment?.level_stats.AtLevel(item.GetEffectiveLevel())?.hp ?? 0;

    /// <summary>Converts a modifier to what the player gains: if a shot takes 10% less time, he fires 11% more shots.</summary>
    public static float GetGain(ConfModifier bonus) =>
        bonus.type is EnumModifier.SHOOT_ACCELERATION or EnumModifier.RELOAD_ACCELERATION or EnumModifier.ABILITY_RELOAD_ACCELERATION
            ? bonus.value / (1 - bonus.value) : bonus.value;

    /// <summary>Adds up the equipment's affixes that have this modifier. Affixes that only improve a weapon do not count.</summary>
    public static float GetAffixesOwnerTypeInfluence(Equipment equipment, EnumModifier modifier) => GetAffixesOwnerTypeInfluence(equipment, modifier, null);

    static float GetAffixesOwnerTypeInfluence(Equipment equipment, EnumModifier modifier, EquipmentSlot? except)
    {
        float sum = 0;
        foreach (var slot in equipment.Slots)
            if (slot != except)
                foreach (var affix in slot.Item.Affixes)
                    if (affix.Conf is { } conf && conf.type == modifier && ActsOn(slot.GetProtoEquipment(), conf, EnumAffixInfluence.OWNER))
                        sum += affix.GetAffixModifier().value;
        return sum;
    }

    /// <param name="influence">OWNER for effects on the player, ITEM for effects on the weapon itself.</param>
    static bool ActsOn(ProtoEquipment? equipment, ConfAffix affix, EnumAffixInfluence influence) => equipment switch
    {
        ProtoOutfitEquipment or ProtoUnit => true,
        ProtoWeapon => affix.influence_type == influence,
        _ => false,
    };

    /// <summary>Returns the sum of one modifier over the whole equipment. Counts only the affixes that every copy of an item has.</summary>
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
        GetHpCoverTotal(GetBasePlayerInfo().hp_cover, GetModificatorFromAdditionalEquipmentAffixes(equipment, EnumModifier.HP_COVER_INCREASE));

    public static ConfPlayerBase GetBasePlayerInfo() => EnergyHelper.GetStats().player_info;

    public static int GetMagazineTotal(int magazine, float increase) => Numbers.ToInt32((increase + 1) * magazine);

    /// <param name="improvement">Additional shots per second from market upgrades.</param>
    public static float GetShootDurationTotal(float duration, float acceleration, float improvement = 0)
    {
        float total = (1 - acceleration) * duration;
        return improvement == 0 ? total : 1 / (1 / total + improvement);
    }

    /// <param name="improvement">Seconds that market upgrades add; negative if they make reloading faster.</param>
    public static float GetDurationReloadTotal(float duration, float acceleration, float improvement = 0) => (1 - acceleration) * duration + improvement;

    public static float GetTotalMeleeDuration(float duration, float acceleration) => (1 - acceleration) * duration;

    public static float GetAbilityReloadTotal(float duration, float acceleration) => (1 - acceleration) * duration;

    public static float GetShotCritChanceTotal(float chance, float increase) => chance + increase;

    public static float GetMultiplierDamageCritTotal(float multiplier, float increase) => multiplier + increase;

    public static float GetMultiplierDamageHeadTotal(float multiplier, float increase) => multiplier + increase;

    public static float GetMultiplierDamageElementTotal(float multiplier, float increase) => multiplier + increase;

    public static float MultiplierMeleeDamageCritTotal(float multiplier, float increase) => multiplier + increase;

    public static float GetMeleeCritChanceTotal(float chance, float increase) => (increase + 1) * chance;

    public static float GetHpCoverTotal(float hp, float increase) => (increase + 1) * hp;

    public static float GetShotDamageMin(float damage, float bonus, float multiplier, float improvement = 0) => (damage + bonus) * (multiplier + 1) + improvement;

    public static float GetShotDamageMax(float damage, float bonus, float multiplier, float improvement = 0) => (damage + bonus) * (multiplier + 1) + improvement;

    public static float GetPlayerHealth(float hp, float equipment) => hp + equipment;

    public static float GetMultiplierHpSumTotal(float bonus, float multiplier) => (multiplier + 1) * bonus;
}
