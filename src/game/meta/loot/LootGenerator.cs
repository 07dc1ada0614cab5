// Rolls a loot sheet. Every row first has to pass its chance and its needs; rows without a weight are then given at once, and
// of the others as many are drawn as the sheet says, none of them twice. A row may stand for a whole sheet.
using Korvel.Vosk.Progress;

namespace Korvel.Vosk;

public sealed partial class LootGenerator(ConfLootSheet lootSheet)
{
    internal const int DeepestNesting = 16;

    /// <summary>All rows are chosen before the first amount is drawn.</summary>
    public List<Item> GetLoots() => GetItems(lootSheet).ConvertAll(GetLoot);

    public List<ConfLootItem> GetItems(ConfLootSheet sheet) => GetItems(sheet, 0);

    List<ConfLootItem> GetItems(ConfLootSheet sheet, int depth)
    {
        CheckDepth(sheet, depth);
        var rows = sheet.items.Where(row => Dice.Int(0, 100) < row.drop_chance).ToList();      // a draw for each row, also those dropped below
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
                drawn -= (int)rows[chosen++].weight;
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
        return level >= row.needs_value_min && (row.needs_value_max == 0 || level <= row.needs_value_max);
    }

    public Item GetLoot(ConfLootItem row) => row.type == EnumLootType.EQUIPMENT_GENERATOR_SHEET
        ? GenerateEquipment(G.Configs.Get<ConfLootSheet>(row.item), row.priority)
        : Item.Make(row.item, Dice.Int((int)row.amount_min, (int)row.amount_max), row.priority, true);

    /// <summary>The greater number of a row is not reached, unless it has only one.</summary>
    public static uint GreatestAmount(ConfLootItem row) => row.amount_max > row.amount_min ? row.amount_max - 1 : row.amount_max;

    public Item GetLootById(int position) => GetLoot(lootSheet.items[position]);

    internal static void CheckDepth(ConfLootSheet sheet, int depth)
    {
        if (depth > DeepestNesting)
            throw new InvalidOperationException($"The loot sheet {sheet.id} \"{sheet.strid}\" contains itself");
    }
}
