using Korvel.Autogen;

namespace Korvel.Vosk.Tests;

/// <summary>What players have by a level: the damage of their rifle and their health grow as the campaign's economy pays for it.</summary>
static class Belongings
{
    /// <summary>After so many won levels: damage a second, and health.</summary>
    static readonly (int Won, float Damage, float Health)[] Wealth =
        [(0, 51, 100), (1, 57, 100), (3, 63, 120), (6, 75, 144), (9, 85, 158), (12, 93, 166), (15, 95, 175), (18, 104, 205), (20, 104, 208), (23, 124, 228), (27, 138, 279)];

    static readonly string[] Clothes = ["vest", "trousers", "helmet", "belt", "gloves", "charm"];

    public static void Give(int won)
    {
        int after = Math.Max(1, Array.FindIndex(Wealth, row => row.Won >= won));
        var (from, to) = (Wealth[after - 1], Wealth[after]);
        float part = Math.Clamp((won - from.Won) / (float)(to.Won - from.Won), 0, 1);
        Improve(EnumUnitEquipmentSlot.WEAPON_2, LevelOf("@weapons/rifle/tier_1", (from.Damage + (to.Damage - from.Damage) * part) / Wealth[0].Damage));
        float health = from.Health + (to.Health - from.Health) * part;
        var worn = G.Character.Equipment;
        foreach (string piece in Clothes)
            if (G.Character.GetTotalHealth() < health - 2)
                worn.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>($"@outfits/{piece}/tier_1"));
        for (uint level = 1; level < 10 && G.Character.GetTotalHealth() < health - 2; level++)
            foreach (string piece in Clothes)
                Improve(G.Configs.Get<ProtoEquipment>($"@outfits/{piece}/tier_1").equipment_slot[0], level);
    }

    /// <summary>The level at which a weapon does so many times what it did at first.</summary>
    static uint LevelOf(string weapon, float times)
    {
        var rows = G.Configs.Get<ProtoWeapon>(weapon).level_stats;
        return (uint)rows.IndexOf(rows.MinBy(row => MathF.Abs(MathF.Log(row.damage_max / rows[0].damage_max / times)))!);
    }

    static void Improve(EnumUnitEquipmentSlot slot, uint level)
    {
        if (G.Character.Equipment.FindSlot(slot) is { Occupied: true } worn)
            worn.Item.SetCraftLevel(level);
    }
}
