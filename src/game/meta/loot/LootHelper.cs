namespace Korvel.Vosk;

/// <summary>Draws items from loot tables, and lists what the tables can give.</summary>
public static class LootHelper
{
    public static List<Item> GenerateLoot(ConfLootSheet sheet) => new LootGenerator(sheet).GetLoots();

    /// <summary>Draws items from a loot table and gives them to the player. The returned list does not contain chests.</summary>
    public static List<Item> GenerateAndAddLootToCharacter(ConfLootSheet sheet)
    {
        var items = GenerateLoot(sheet);
        AddLootToCharacter(items);
        return items;
    }

    /// <summary>Gives items to the player. Chests go to <see cref="Save.Chests"/> instead, and are removed from the list.</summary>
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

    /// <summary>Returns each item that the loot table can give, with its highest amount.</summary>
    public static List<Item> GetUniqueLoot(ConfLootSheet sheet) => GetPossibleLoot(sheet).ConvertAll(static possible => possible.Most);

    /// <summary>Returns each item that the loot table can give, in its worst and its best version.</summary>
    public static List<(Item Least, Item Most)> GetPossibleLoot(ConfLootSheet sheet) =>
        [.. GetLootFromSheet(sheet).GroupBy(static row => row.item).Select(static rows => GetRange([.. rows]))];

    static (Item Least, Item Most) GetRange(List<ConfLootItem> rows)
    {
        var first = rows[0];
        var made = rows.OfType<MadeLoot>().ToList();
        var least = made.MinBy(static row => row.Least.CalculatePower())?.Least;
        var most = made.MaxBy(static row => row.Most.CalculatePower())?.Most;
        return (Preview(first, least, LeastAmount(first)), Preview(first, most, LootGenerator.GreatestAmount(first)));
    }

    static uint LeastAmount(ConfLootItem row) => IsCertain(row) ? row.amount_min : 0;

    static bool IsCertain(ConfLootItem row) => row.drop_chance >= 100 && row.weight == 0;

    static Item Preview(ConfLootItem row, Item? made, uint amount) =>
        made is { } item ? item with { Priority = row.priority } : Item.Make(row.item, amount, row.priority);

    /// <summary>Equipment that a loot table can generate, in its worst and best version.</summary>
    sealed class MadeLoot : ConfLootItem
    {
        public Item Least, Most;
    }

    public static List<ConfLootItem> GetLootFromSheet(ConfLootSheet sheet) => GetLootFromSheet(sheet, 0);

    static List<ConfLootItem> GetLootFromSheet(ConfLootSheet sheet, int depth)
    {
        LootGenerator.CheckDepth(sheet, depth);
        return [.. sheet.items.SelectMany(row => row.type switch
        {
            EnumLootType.LOOT_SHEET or EnumLootType.GENERATE_SHEET => GetLootFromSheet(Nested(row), depth + 1),
            EnumLootType.EQUIPMENT_GENERATOR_SHEET => Made(row),
            _ => [row],
        })];

        static ConfLootSheet Nested(ConfLootItem row) => G.Configs.Get<ConfLootSheet>(row.item);

        List<ConfLootItem> Made(ConfLootItem row)
        {
            var made = GetEquipmentGeneratorSheetLoots(Nested(row), depth + 1);
            if (!IsCertain(row) || made.Count > 1)
                foreach (var one in made.OfType<MadeLoot>())
                    one.Least.Amount = 0;
            return made;
        }
    }

    public static List<ConfLootItem> GetEquipmentGeneratorSheetLoots(ConfLootSheet sheet) => GetEquipmentGeneratorSheetLoots(sheet, 0);

    /// <summary>Returns one row for every combination of equipment type and tier that the loot table can generate.</summary>
    static List<ConfLootItem> GetEquipmentGeneratorSheetLoots(ConfLootSheet sheet, int depth)
    {
        var rows = GetLootFromSheet(sheet, depth);
        var tiers = rows.FindAll(row => row.type == EnumLootType.TAG_TIER).ConvertAll(row => G.Configs.Get<ConfEnumItemTier>(row.item).item_tier);
        var grades = rows.FindAll(row => row.type == EnumLootType.TAG_GRADE).ConvertAll(row => G.Configs.Get<ConfEnumQuality>(row.item).quality);
        var affixes = rows.FindAll(row => row.type == EnumLootType.TAG_AFFIX).ConvertAll(row => row.item).Distinct().ToList();
        var level = rows.Find(row => row.type == EnumLootType.BASE_LEVEL);
        int affixCount = CountAffixes(sheet);
        return [.. from row in rows
            where row.type is EnumLootType.ITEM_WEAPON_CLASS or EnumLootType.ITEM_EQUIPMENT_CLASS
            from tier in tiers
            let proto = LootGenerator.ProtoOf(row, tier).id
            let levels = GetLootLevelsByTier(tier, (int)(level?.amount_min ?? 0), (int)(level?.amount_max ?? 0))
            select new MadeLoot
            {
                Least = Make(proto, levels.Least, grades.DefaultIfEmpty().Min()),
                Most = Make(proto, levels.Most, grades.DefaultIfEmpty().Max()),
                type = EnumLootType.EQUIPMENT, item = proto, drop_chance = 100, weight = 100, amount_min = 1, amount_max = 1,
            }];

        Item Make(uint proto, uint level, EnumItemQuality grade)
        {
            var item = new Item(proto, 1) { Level = level, Grade = grade };
            item.SetAffixes([.. affixes.Take(affixCount).Select(id => new AffixInfo(id, grade, item.GetEffectiveLevel()))]);
            return item;
        }
    }

    /// <summary>Returns the number of affixes that the loot table gives to each item it generates.</summary>
    static int CountAffixes(ConfLootSheet sheet)
    {
        var own = sheet.items.FindAll(static row => row.type == EnumLootType.TAG_AFFIX);
        int drawn = Math.Min((int)sheet.amount, own.Count(static row => row.weight > 0));
        int always = own.Count(static row => row.weight == 0);
        var inner = sheet.items.Where(static row => row.type is EnumLootType.LOOT_SHEET or EnumLootType.GENERATE_SHEET);
        return drawn + always + inner.Sum(static row => CountAffixes(G.Configs.Get<ConfLootSheet>(row.item)));
    }

    public static ConfTiersInfo GetTiersInfo() => G.Configs.Get<ConfTiersInfo>("@item_info/tiers_info");

    public static ConfTierInfo? GetTierInfo(EnumItemTier tier) => GetTiersInfo().tiers_info.Find(row => row.tier == (uint)tier);

    /// <param name="min">The lowest level, or 0 for the lowest level of the tier.</param>
    /// <param name="max">The highest level plus 1, or 0 for the highest level of the tier.</param>
    /// <returns>The level minus 1, because <see cref="Item"/> counts levels from 0.</returns>
    public static uint GetRandomLootLevelByTier(EnumItemTier tier, int min, int max)
    {
        var (least, most) = GetLootLevelsByTier(tier, min, max);
        return (uint)Dice.Int((int)least, (int)most + 1);
    }

    /// <summary>Returns the lowest and the highest level that an item can get. The first level is 0.</summary>
    static (uint Least, uint Most) GetLootLevelsByTier(EnumItemTier tier, int min, int max)
    {
        if (min == 0)
            min = (int)Tier().min_base_level;
        if (max == 0)
            max = (int)Tier().max_base_level;
        return ((uint)Math.Max(0, min - 1), (uint)Math.Max(0, Math.Max(min - 1, max - 2)));

        ConfTierInfo Tier() => GetTierInfo(tier) ?? throw new KeyNotFoundException($"There are no levels for {tier}");
    }
}
