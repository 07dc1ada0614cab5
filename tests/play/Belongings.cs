using Korvel.Autogen;

namespace Korvel.Vosk.Tests;

/// <summary>The equipment that players usually have in each level, as the command "life" in tests/balance has measured it.</summary>
static class Belongings
{
    sealed record Worn(int Won, string Sidearm, uint SidearmLevel, string Rifle, uint RifleLevel, float Health);

    /// <summary>The equipment by the number of won levels. A row applies until the next one.</summary>
    static readonly Worn[] Campaign =
    [
        new(0, "pistol", 0, "rifle", 0, 100),
        new(1, "pistol", 1, "rifle", 1, 100),
        new(2, "pistol", 1, "rifle", 1, 132),
        new(3, "shotgun", 5, "rifle", 1, 132),
        new(4, "shotgun", 6, "rifle", 1, 140),
        new(5, "shotgun", 6, "rifle", 2, 145),
        new(6, "shotgun", 6, "rifle", 2, 195),
        new(7, "shotgun", 6, "rifle", 2, 202),
        new(8, "shotgun", 6, "rifle", 2, 207),
        new(9, "shotgun", 7, "rifle", 2, 209),
        new(10, "shotgun", 7, "rifle", 2, 230),
        new(11, "shotgun", 7, "machine_gun", 6, 230),
        new(12, "shotgun", 7, "machine_gun", 7, 246),
        new(14, "revolver", 13, "machine_gun", 7, 251),
        new(16, "revolver", 13, "machine_gun", 7, 278),
        new(17, "revolver", 13, "burst_rifle", 11, 278),
        new(18, "revolver", 14, "burst_rifle", 11, 286),
        new(19, "revolver", 14, "burst_rifle", 12, 286),
        new(22, "revolver", 14, "burst_rifle", 12, 292),
        new(23, "revolver", 14, "automatic_shotgun", 14, 308),
        new(25, "revolver", 14, "automatic_shotgun", 14, 313),
        new(26, "revolver", 14, "automatic_shotgun", 14, 320),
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

    /// <summary>Replaces all weapons of the player by this one, with the highest upgrade level that any of them had.</summary>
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
