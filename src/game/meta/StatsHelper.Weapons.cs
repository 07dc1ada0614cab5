namespace Korvel.Vosk;

/// <summary>What a weapon does in the hands of the player.</summary>
/// <param name="Bullets">For each pull of the trigger.</param>
/// <param name="Magazine">In bullets, or for a weapon that fires several at once in such shots.</param>
/// <param name="IsRow">Bullets leave it one after the other, and the magazine counts each.</param>
public readonly record struct WeaponFigures(
    float DamageMin, float DamageMax, float Bullets, float ShotDuration, int Magazine, float ReloadDuration, float CritChance, bool IsRow)
{
    /// <summary>Damage in a second, reloading included.</summary>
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
    /// <param name="worn">What its owner wears: that may help. What lies in the weapon's own slot does not.</param>
    /// <param name="isImproved">With what the market has improved for all of its kind.</param>
    public static WeaponFigures GetWeaponFigures(Item item, Equipment? worn = null, bool isImproved = true)
    {
        var weapon = item.Weapon ?? throw new ArgumentException($"{item} is no weapon");
        var (stats, row) = (weapon.tech_stats, weapon.level_stats.AtLevel(item.GetEffectiveLevel()) ?? new());
        var ownSlot = worn?.Slots.Find(slot => slot.Item.IsSame(item)) ?? worn?.FindSlotsFor(item).FirstOrDefault();
        var (bonus, factor, improvement) = (Sum(EnumModifier.BONUS_DAMAGE), Sum(EnumModifier.MULTIPLIER_DAMAGE), Improvement(EnumStatType.DAMAGE));
        return new(
            GetShotDamageMin(row.damage_min, bonus, factor, improvement), GetShotDamageMax(row.damage_max, bonus, factor, improvement), stats.shot_bullet,
            GetShootDurationTotal(stats.shot_duration, Sum(EnumModifier.SHOOT_ACCELERATION), Improvement(EnumStatType.FIRERATE)),
            GetMagazineTotal((int)stats.magazine, Sum(EnumModifier.MAGAZINE_INCREASE)),
            GetDurationReloadTotal(stats.duration_reload, Sum(EnumModifier.RELOAD_ACCELERATION), Improvement(EnumStatType.RELOAD)),
            GetShotCritChanceTotal(stats.shot_crit_chance, Sum(EnumModifier.SHOT_CRIT_CHANCE_INCREASE)), weapon.shootType == EnumShootType.IN_A_ROW);

        float Improvement(EnumStatType stat) => isImproved ? GetImprovement(weapon, stat) : 0;

        float Sum(EnumModifier type) => item.TryGetAffixValue(type) + (worn == null ? 0 : GetAffixesOwnerTypeInfluence(worn, type, ownSlot));
    }

    /// <summary>
    /// Damage in a second, reloading included. Without a character it is the weapon's own, with each bullet of a row counted as a shot; with
    /// one it is what he does with it.
    /// </summary>
    public static int GetPlayerWeaponDps(Item item, Character? character = null) =>
        item.Weapon == null ? 0
        : Numbers.ToInt32((character != null ? GetWeaponFigures(item, character.Equipment) : GetWeaponFigures(item, isImproved: false) with { IsRow = false }).Dps);

    /// <summary>What the market has improved for a whole kind of weapon: by how much the saved level is above the first one.</summary>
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

    /// <summary>None for a kind that cannot be improved.</summary>
    public static ConfItemStats? FindImprovements(ProtoEquipment equipment)
    {
        foreach (uint id in G.Configs.Find<ConfGameUpgrades>("@game_upgrades")?.all ?? [])
            if (G.Configs.Get<ConfItemStats>(id) is var table && table.type == equipment.type)
                return table;
        return null;
    }
}
