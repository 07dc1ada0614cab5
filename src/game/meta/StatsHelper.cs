// The numbers of equipment: what an item is worth, what the worn items give together. Whoever shows such a number asks here, and
// so does the fight: no number is reckoned twice.
namespace Korvel.Vosk;

public static partial class StatsHelper
{
    public const float MultiplierDamageCrit = 0.3f, MultiplierDamageHead = 0.5f, MultiplierDamageElement = 0.5f;
    public const float KtShareWeapon = 0.05f, KtShareWeaponStep = 275, KtShareEquipment = 0.3f, KtShareEquipmentStep = 71;
    public const float KtShareAffix = 0.05f, KtShareAbility = 0.2f;

    /// <summary>
    /// The one number by which items are compared and sold. Nearly all of it is the level, so all weapons for the same hand do as much at
    /// the same level, and so do clothes: see content/configs/weapons.
    /// </summary>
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

    /// <summary>What a piece of clothing adds to the health of who wears it, before its affixes.</summary>
    public static float GetOutfitHealth(Item item) => item.OutfitEquipment?.level_stats.AtLevel(item.GetEffectiveLevel())?.hp ?? 0;

    /// <summary>What a bonus is to whoever has it: what takes a tenth less time is done a ninth more often.</summary>
    public static float GetGain(ConfModifier bonus) =>
        bonus.type is EnumModifier.SHOOT_ACCELERATION or EnumModifier.RELOAD_ACCELERATION or EnumModifier.ABILITY_RELOAD_ACCELERATION
            ? bonus.value / (1 - bonus.value) : bonus.value;

    /// <summary>What the rolled affixes of the worn items do for the one who wears them.</summary>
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

    /// <summary>Clothes and bodies always act on who wears them; for a weapon each affix says on whom.</summary>
    static bool ActsOn(ProtoEquipment? equipment, ConfAffix affix, EnumAffixInfluence influence) =>
        equipment is ProtoOutfitEquipment or ProtoUnit || equipment is ProtoWeapon && affix.influence_type == influence;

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
        GetHpCoverTotal(GetBasePlayerInfo().hp_cover, GetModificatorFromAdditionalEquipmentAffixes(equipment, EnumModifier.HP_COVER_INCREASE));

    public static ConfPlayerBase GetBasePlayerInfo() => EnergyHelper.GetStats().player_info;

    public static int GetMagazineTotal(int magazine, float increase) => Numbers.ToInt32((increase + 1) * magazine);

    /// <param name="improvement">So many shots more in a second.</param>
    public static float GetShootDurationTotal(float duration, float acceleration, float improvement = 0)
    {
        float total = (1 - acceleration) * duration;
        return improvement == 0 ? total : 1 / (1 / total + improvement);
    }

    /// <param name="improvement">So many seconds more.</param>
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
