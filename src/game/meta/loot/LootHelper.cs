namespace Korvel.Vosk;

/// <summary>Rolls loot and gives it to the player, or lists what a sheet can give.</summary>
public static class LootHelper
{
    public static List<Item> GenerateLoot(ConfLootSheet sheet) => new LootGenerator(sheet).GetLoots();

    /// <summary>Returns what went into the inventory.</summary>
    public static List<Item> GenerateAndAddLootToCharacter(ConfLootSheet sheet)
    {
        var items = GenerateLoot(sheet);
        AddLootToCharacter(items);
        return items;
    }

    /// <summary>Chests leave the list: they are kept apart until they are opened.</summary>
    public static void AddLootToCharacter(List<Item> items)
    {
        ProcessChests(items);
        items.ForEach(AddItemToCharacter);
    }

    public static void ProcessChests(List<Item> items) => items.RemoveAll(item =>
    {
        if (item.Conf is not ConfLootChest chest)
            return false;
        Save.Chests.SaveChest(EnumChestPlacement.LOOT, chest.id, 0, 0, 0);
        return true;
    });

    public static void AddItemToCharacter(Item item) => G.Character.Inventory.AddItemEx(item);

    /// <summary>One of each, as many as can come at once.</summary>
    public static List<Item> GetUniqueLoot(ConfLootSheet sheet) => GetPossibleLoot(sheet).ConvertAll(static possible => possible.Most);

    /// <summary>One of each, with the least and the greatest amount that is drawn.</summary>
    public static List<(uint Least, Item Most)> GetPossibleLoot(ConfLootSheet sheet) => [.. GetLootFromSheet(sheet).DistinctBy(row => row.item)
        .Select(row => (row.amount_min, Preview(row)))];

    /// <summary>Equipment that is made only when it is given is at least as good as this.</summary>
    static Item Preview(ConfLootItem row)
    {
        var item = Item.Make(row.item, LootGenerator.GreatestAmount(row), row.priority);
        if (row is MadeLoot made)
            (item.Level, item.Grade) = (made.LeastLevel, made.LeastGrade);
        return item;
    }

    /// <summary>A row for something that a sheet can make.</summary>
    sealed class MadeLoot : ConfLootItem
    {
        public uint LeastLevel;
        public EnumItemQuality LeastGrade;
    }

    public static List<ConfLootItem> GetLootFromSheet(ConfLootSheet sheet) => GetLootFromSheet(sheet, 0);

    static List<ConfLootItem> GetLootFromSheet(ConfLootSheet sheet, int depth)
    {
        LootGenerator.CheckDepth(sheet, depth);
        return [.. sheet.items.SelectMany(row => row.type switch
        {
            EnumLootType.LOOT_SHEET or EnumLootType.GENERATE_SHEET => GetLootFromSheet(Nested(row), depth + 1),
            EnumLootType.EQUIPMENT_GENERATOR_SHEET => GetEquipmentGeneratorSheetLoots(Nested(row), depth + 1),
            _ => [row],
        })];

        static ConfLootSheet Nested(ConfLootItem row) => G.Configs.Get<ConfLootSheet>(row.item);
    }

    public static List<ConfLootItem> GetEquipmentGeneratorSheetLoots(ConfLootSheet sheet) => GetEquipmentGeneratorSheetLoots(sheet, 0);

    /// <summary>Each class in each tier that the sheet names.</summary>
    static List<ConfLootItem> GetEquipmentGeneratorSheetLoots(ConfLootSheet sheet, int depth)
    {
        var rows = GetLootFromSheet(sheet, depth);
        var tiers = rows.FindAll(row => row.type == EnumLootType.TAG_TIER).ConvertAll(row => G.Configs.Get<ConfEnumItemTier>(row.item).item_tier);
        var grades = rows.FindAll(row => row.type == EnumLootType.TAG_GRADE).ConvertAll(row => G.Configs.Get<ConfEnumQuality>(row.item).quality);
        uint level = rows.Find(row => row.type == EnumLootType.BASE_LEVEL)?.amount_min ?? 0;
        return [.. from row in rows
            where row.type is EnumLootType.ITEM_WEAPON_CLASS or EnumLootType.ITEM_EQUIPMENT_CLASS
            from tier in tiers
            select new MadeLoot
            {
                LeastLevel = Math.Max(1, level == 0 ? GetTierInfo(tier)?.min_base_level ?? 1 : level) - 1, LeastGrade = grades.DefaultIfEmpty().Min(),
                type = EnumLootType.EQUIPMENT, item = LootGenerator.ProtoOf(row, tier).id, drop_chance = 100, weight = 100, amount_min = 1, amount_max = 1,
            }];
    }

    public static ConfTiersInfo GetTiersInfo() => G.Configs.Get<ConfTiersInfo>("@item_info/tiers_info");

    public static ConfTierInfo? GetTierInfo(EnumItemTier tier) => GetTiersInfo().tiers_info.Find(row => row.tier == (uint)tier);

    /// <param name="min">From 1; 0 takes the limit of the tier.</param>
    /// <returns>From 0.</returns>
    public static uint GetRandomLootLevelByTier(EnumItemTier tier, int min, int max)
    {
        if (min == 0)
            min = (int)Tier().min_base_level;
        if (max == 0)
            max = (int)Tier().max_base_level;
        return (uint)Math.Max(0, Dice.Int(min - 1, max - 1));

        ConfTierInfo Tier() => GetTierInfo(tier) ?? throw new KeyNotFoundException($"There are no levels for {tier}");
    }
}
