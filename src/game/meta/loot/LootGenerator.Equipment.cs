namespace Korvel.Vosk;

// Generates random equipment. Each row that is chosen from the loot table sets one property of the item, such as its quality.
public sealed partial class LootGenerator
{
    public Item GenerateEquipment(ConfLootSheet sheet, int priority)
    {
        var rows = GetItems(sheet);
        var item = GetEquipmentProtoByLootItem(
            rows.Find(row => row.type is EnumLootType.ITEM_EQUIPMENT_CLASS or EnumLootType.ITEM_WEAPON_CLASS) ?? throw Lacks("class"),
            First(EnumLootType.TAG_TIER) ?? throw Lacks("tier"), First(EnumLootType.BASE_LEVEL), priority);
        if (First(EnumLootType.TAG_GRADE) is { } grade)
            item.Grade = G.Configs.Get<ConfEnumQuality>(grade.item).quality;
        if (First(EnumLootType.TAG_ELEMENT) is { } element)
            item.Color = G.Configs.Get<ConfEnumColorMarkType>(element.item).color_mark;
        var (quality, level) = (item.Grade, item.GetEffectiveLevel());
        item.SetAffixes([.. rows.Where(static row => row.type == EnumLootType.TAG_AFFIX).Select(row => new AffixInfo(row.item, quality, level))]);
        item.SetPower(0);
        item.CalculatePower();
        return item;

        ConfLootItem? First(EnumLootType type) => rows.Find(row => row.type == type);

        Exception Lacks(string what) => new InvalidOperationException($"The loot table {sheet.id} \"{sheet.strid}\" gave equipment without a {what}");
    }

    public Item GetEquipmentProtoByLootItem(ConfLootItem classRow, ConfLootItem tierRow, ConfLootItem? levelRow, int priority)
    {
        var tier = G.Configs.Get<ConfEnumItemTier>(tierRow.item).item_tier;
        var item = Item.Make(ProtoOf(classRow, tier).id, 1, priority, true);
        item.Level = LootHelper.GetRandomLootLevelByTier(tier, (int)(levelRow?.amount_min ?? 0), (int)(levelRow?.amount_max ?? 0));
        return item;
    }

    internal static ProtoEquipment ProtoOf(ConfLootItem classRow, EnumItemTier tier) => classRow.type == EnumLootType.ITEM_EQUIPMENT_CLASS
        ? ConfQuillExtensions.GetOutfitProtoByTier(G.Configs.Get<ConfEnumUnitEquipmentSlot>(classRow.item).slot_type, tier)
        : G.Configs.Get<ProtoEquipment>($"{G.Configs.Get<ConSubclassInfo>(classRow.item).path}/{GetTierString(tier)}");

    public static string GetTierString(EnumItemTier tier) => tier switch
    {
        EnumItemTier.TIER_1 => "tier_1",
        EnumItemTier.TIER_2 => "tier_2",
        EnumItemTier.TIER_3 => "tier_3",
        _ => throw new ArgumentOutOfRangeException(nameof(tier), tier, null),
    };
}
