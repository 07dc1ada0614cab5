using Korvel.Autogen;

namespace Korvel.Vosk.Tests;

/// <summary>What a player who buys sensibly wears by a level; "tests/balance life sensible" plays such campaigns.</summary>
static class Belongings
{
    sealed record Worn(int Won, string Sidearm, uint SidearmLevel, string Rifle, uint RifleLevel, float Health);

    /// <summary>After so many won levels, up to the next row.</summary>
    static readonly Worn[] Campaign =
    [
        new(0, "pistol", 0, "rifle", 0, 100),
        new(1, "pistol", 1, "rifle", 0, 100),
        new(2, "pistol", 2, "rifle", 1, 119),
        new(3, "shotgun", 5, "rifle", 1, 119),
        new(4, "shotgun", 5, "rifle", 1, 132),
        new(5, "shotgun", 5, "rifle", 1, 138),
        new(6, "shotgun", 5, "rifle", 2, 154),
        new(8, "shotgun", 5, "rifle", 2, 161),
        new(9, "shotgun", 5, "machine_gun", 6, 173),
        new(10, "shotgun", 5, "machine_gun", 7, 173),
        new(12, "shotgun", 6, "machine_gun", 8, 222),
        new(15, "revolver", 10, "machine_gun", 8, 227),
        new(16, "revolver", 11, "burst_rifle", 9, 245),
        new(18, "revolver", 12, "burst_rifle", 10, 262),
        new(19, "revolver", 12, "burst_rifle", 10, 266),
        new(23, "revolver", 12, "automatic_shotgun", 14, 274),
        new(24, "revolver", 12, "automatic_shotgun", 15, 275),
        new(25, "revolver", 12, "automatic_shotgun", 15, 288),
        new(26, "revolver", 12, "automatic_shotgun", 16, 294),
    ];

    static readonly string[] Clothes = ["vest", "trousers", "helmet", "belt", "gloves", "charm"];

    public static void Give(int won)
    {
        var row = Campaign.Last(row => row.Won <= won);
        Arm(row.Sidearm, row.SidearmLevel);
        Arm(row.Rifle, row.RifleLevel);
        var worn = G.Character.Equipment;
        foreach (string piece in Clothes)
            if (G.Character.GetTotalHealth() < row.Health - 2)
                worn.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>($"@outfits/{piece}/tier_1"));
        for (uint level = 1; level < 10; level++)
            foreach (string piece in Clothes)
                if (G.Character.GetTotalHealth() < row.Health - 2
                    && worn.FindSlot(G.Configs.Get<ProtoEquipment>($"@outfits/{piece}/tier_1").equipment_slot[0]) is { Occupied: true } slot)
                    slot.Item.SetCraftLevel(level);
    }

    /// <summary>He has no other weapon then, and this one is improved as far as his best one was.</summary>
    public static void GiveOnly(string weapon)
    {
        var armed = G.Character.Equipment.Slots.Where(static slot => slot.Occupied && slot.Item.Weapon != null).ToList();
        uint level = armed.Max(static slot => slot.Item.GetEffectiveLevel());
        armed.ForEach(static slot => slot.Reset());
        Arm(weapon, level);
    }

    static void Arm(string weapon, uint level)
    {
        G.Character.Equipment.Equip(new Item(G.Configs.Get<ProtoEquipment>($"@weapons/{weapon}/tier_1").id, 1) { Level = level });
    }
}
