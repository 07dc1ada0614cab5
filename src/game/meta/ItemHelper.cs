namespace Korvel.Vosk;

/// <summary>What the quality of an item means, and what crafting costs.</summary>
public static class ItemHelper
{
    public static ConfGradesInfo GetGradesInfo() => G.Configs.Get<ConfGradesInfo>("@item_info/grades_info");

    public static ConfUpgradesInfo GetUpgradesInfo() => G.Configs.Get<ConfUpgradesInfo>("@item_info/upgrades_info");

    public static int ConvertQualityToLevel(EnumItemQuality quality) => (int)(Row(quality)?.grade_level ?? 0);

    public static int GetMaxCraftLevelByQuality(EnumItemQuality quality) => (int)(Row(quality)?.max_craft_level ?? 0);

    /// <summary>Returns the highest craft level of all qualities.</summary>
    public static uint GetMaxCraftLevel() => GetGradesInfo().grades_info.Select(row => row.max_craft_level).DefaultIfEmpty().Max();

    /// <summary>
    /// Whether the player could come by another one: the market sells it, or it is among the clothes that are found. Weapons are won
    /// once, and so is what a season gives.
    /// </summary>
    public static bool CanBeHadAgain(Item item) => item.Equipment == null || item.Color == EnumColorMarkType.NONE && item.Level == 0 && IsSold(item.ProtoId)
        || G.Configs.Find<ConfEquipmentOutfitTiersInfo>("@equipment/outfit/equipment_tiers_info")?.equipments_info
            .Exists(kind => kind.tiers_info.Exists(tier => tier.proto == item.ProtoId)) == true;

    static bool IsSold(uint protoId) =>
        G.Configs.All<ConfMarketOffer>().Any(offer => offer.offer.proto_id == protoId && offer.type == EnumMarketItemType.DEFAULT && offer.price.amount > 0);

    /// <summary>
    /// Figures by level end with a last row, which then serves every level above it: design data may shrink, and an old
    /// item must not keep the game from starting.
    /// </summary>
    public static T? AtLevel<T>(this List<T> rows, long level) where T : class =>
        rows.Count == 0 ? null : rows[(int)Math.Clamp(level, 0, rows.Count - 1)];

    static ConfGradeInfo? Row(EnumItemQuality quality)
    {
        foreach (var row in GetGradesInfo().grades_info)
            if (row.quality == quality)
                return row;
        return null;
    }
}

public static class ConfigsExtensions
{
    public static ConfBase GetConfig(this ConfItemAmount amount) => G.Configs.Get<ConfBase>(amount.proto_id);

    public static ProtoStock GetConfig(this ConfPrice price) => G.Configs.Get<ProtoStock>(price.proto_id);
}
