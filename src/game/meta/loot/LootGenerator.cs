// Chooses items from a loot table:
//   1. Keeps each row with a probability of drop_chance percent, but only if the row's conditions are met.
//   2. Of these rows, takes all that have no weight.
//   3. Chooses some of the others at random. A higher weight makes a row more likely.
// A row can also name another loot table, from which items are chosen in the same way.
using Korvel.Vosk.Progress;

namespace Korvel.Vosk;

public sealed partial class LootGenerator(ConfLootSheet lootSheet)
{
    internal const int DeepestNesting = 16;

    /// <summary>Draws rows from the loot table, and returns an item for each of them.</summary>
    public List<Item> GetLoots() => GetItems(lootSheet).ConvertAll(GetLoot);

    public List<ConfLootItem> GetItems(ConfLootSheet sheet) => GetItems(sheet, 0);

    List<ConfLootItem> GetItems(ConfLootSheet sheet, int depth)
    {
        CheckDepth(sheet, depth);
        var rows = sheet.items.Where(row => Dice.Int(0, 100) < row.drop_chance).ToList();
        rows.RemoveAll(row => !IsItemNeeded(row));
        var result = rows.Where(row => row.weight == 0).SelectMany(row => GetLootItem(row, depth)).ToList();
        rows.RemoveAll(row => row.weight == 0);
        for (uint draws = sheet.amount; draws > 0; draws--)
        {
            int drawn = Dice.Int(0, (int)Math.Min(rows.Sum(row => (long)row.weight), int.MaxValue));
            if (rows.Count == 0)
                continue;
            int chosen = 0;
            while (chosen < rows.Count - 1 && drawn >= rows[chosen].weight)
            {
                drawn -= (int)rows[chosen].weight;
                chosen++;
            }
            result.AddRange(GetLootItem(rows[chosen], depth));
            rows.RemoveAt(chosen);
        }
        return result;
    }

    public List<ConfLootItem> GetLootItem(ConfLootItem row) => GetLootItem(row, 0);

    List<ConfLootItem> GetLootItem(ConfLootItem row, int depth) => row.type is EnumLootType.LOOT_SHEET or EnumLootType.GENERATE_SHEET
        ? GetItems(G.Configs.Get<ConfLootSheet>(row.item), depth + 1) : [row];

    public bool IsItemNeeded(ConfLootItem row)
    {
        if (row.needs != EnumNeedsType.LEVEL_LVL_EFFECTIVE)
            return true;
        Location current = Save.Progress.EnsureLocation(WorldNavigator.GetCurrentLocation().id);
        uint level = WorldNavigator.GetConf<ConfLevel>(current.GetEnabledLevel()).units_level;
        uint highest = row.needs_value_max == 0 ? uint.MaxValue : row.needs_value_max;
        return level >= row.needs_value_min && level <= highest;
    }

    public Item GetLoot(ConfLootItem row) => row.type == EnumLootType.EQUIPMENT_GENERATOR_SHEET
        ? GenerateEquipment(G.Configs.Get<ConfLootSheet>(row.item), row.priority)
        : Item.Make(row.item, Dice.Int((int)row.amount_min, (int)row.amount_max), row.priority, true);

    /// <summary>Returns the highest amount that <see cref="GetLoot"/> can choose for a row.</summary>
    public static uint GreatestAmount(ConfLootItem row) => row.amount_max > row.amount_min ? row.amount_max - 1 : row.amount_max;

    public Item GetLootById(int position) => GetLoot(lootSheet.items[position]);

    internal static void CheckDepth(ConfLootSheet sheet, int depth)
    {
        if (depth > DeepestNesting)
            throw new InvalidOperationException($"The loot table {sheet.id} \"{sheet.strid}\" contains itself");
    }
}
