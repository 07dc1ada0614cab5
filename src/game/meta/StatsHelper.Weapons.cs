namespace Korvel.Vosk;

/// <summary>The damage, fire rate and other values of a weapon, including the effects of the player's equipment.</summary>
/// <param name="Bullets">Bullets for one pull of the trigger.</param>
/// <param name="IsRow">True if the bullets of one pull leave the weapon one after the other.</param>
/// <param name="Magazine">Size of the magazine: in bullets if <paramref name="IsRow"/> is true, otherwise in pulls of the trigger.</param>
public readonly record struct WeaponFigures(
    float DamageMin, float DamageMax, float Bullets, float ShotDuration, int Magazine, float ReloadDuration, float CritChance, bool IsRow)
{
    /// <summary>Damage per second, including the time for reloading.</summary>
    public float Dps
    {
        get
        {
            int pulls = IsRow ? (int)MathF.Ceiling(Magazine / Bullets) : Magazine;
            if (pulls <= 0)
                return 0;
            float secondsPerPull = (pulls * ShotDuration + ReloadDuration) / pulls;
            float bulletsPerPull = IsRow ? (float)Magazine / pulls : Bullets;
            float damage = (DamageMin + DamageMax) * 0.5f;
            float crit = 1 - CritChance + CritChance * (1 + StatsHelper.MultiplierDamageCrit);
            return secondsPerPull > 0 ? damage * bulletsPerPull / secondsPerPull * crit : 0;
        }
    }
}

public static partial class StatsHelper
{
    /// <param name="worn">Equipment whose affixes improve the weapon, or null for none.</param>
    /// <param name="isImproved">True to include market upgrades.</param>
    public static WeaponFigures GetWeaponFigures(Item item, Equipment? worn = null, bool isImproved = true)
    {
        var weapon = item.Weapon ?? throw new ArgumentException($"{item} is no weapon");
        var stats = weapon.tech_stats;
        var row = weapon.level_stats.AtLevel(item.GetEffectiveLevel()) ?? new();
        var ownSlot = worn?.Slots.Find(slot => slot.Item.IsSame(item)) ?? worn?.FindSlotsFor(item).FirstOrDefault();
        float bonus = Sum(EnumModifier.BONUS_DAMAGE);
        float factor = Sum(EnumModifier.MULTIPLIER_DAMAGE);
        float improvement = Improvement(EnumStatType.DAMAGE);
        return new(
            GetShotDamageMin(row.damage_min, bonus, factor, improvement), GetShotDamageMax(row.damage_max, bonus, factor, improvement), stats.shot_bullet,
            GetShootDurationTotal(stats.shot_duration, Sum(EnumModifier.SHOOT_ACCELERATION), Improvement(EnumStatType.FIRERATE)),
            GetMagazineTotal((int)stats.magazine, Sum(EnumModifier.MAGAZINE_INCREASE)),
            GetDurationReloadTotal(stats.duration_reload, Sum(EnumModifier.RELOAD_ACCELERATION), Improvement(EnumStatType.RELOAD)),
            GetShotCritChanceTotal(stats.shot_crit_chance, Sum(EnumModifier.SHOT_CRIT_CHANCE_INCREASE)), weapon.shootType == EnumShootType.IN_A_ROW);

        float Improvement(EnumStatType stat) => isImproved ? GetImprovement(weapon, stat) : 0;

        float Sum(EnumModifier type) => item.TryGetAffixValue(type) + (worn == null ? 0 : GetAffixesOwnerTypeInfluence(worn, type, ownSlot));
    }

    /// <summary>Returns a weapon's damage per second. Ignores equipment and market upgrades if <paramref name="character"/> is null.</summary>
    public static int GetPlayerWeaponDps(Item item, Character? character = null)
    {
        if (item.Weapon == null)
            return 0;
        var figures = character != null ? GetWeaponFigures(item, character.Equipment)
            : GetWeaponFigures(item, isImproved: false) with { IsRow = false };      // a rough estimate, as if a burst took only one bullet from the magazine
        return Numbers.ToInt32(figures.Dps);
    }

    /// <summary>Returns how much market upgrades change the weapon's damage, fire rate or reload time.</summary>
    public static float GetImprovement(ProtoWeapon weapon, EnumStatType stat)
    {
        var table = FindImprovements(weapon);
        uint reached = table == null ? 0 : Save.Upgrades.GetLevel(table.id);
        return reached == 0 ? 0 : ValueAt(table!, reached, stat) - ValueAt(table!, 0, stat);
    }

    static float ValueAt(ConfItemStats table, uint level, EnumStatType stat)
    {
        foreach (var row in table.levels)
            if (row.level == level)
                foreach (var value in row.stats)
                    if (value.type == stat)
                        return value.value;
        return 0;
    }

    /// <summary>Returns the market upgrades for this type of equipment, or null if there are none.</summary>
    public static ConfItemStats? FindImprovements(ProtoEquipment equipment)
    {
        foreach (uint id in G.Configs.Find<ConfGameUpgrades>("@game_upgrades")?.all ?? [])
            if (G.Configs.Get<ConfItemStats>(id) is var table && table.type == equipment.type)
                return table;
        return null;
    }
}
