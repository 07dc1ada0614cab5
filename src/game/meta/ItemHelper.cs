namespace Korvel.Vosk;

/// <summary>Looks up the qualities, upgrades and levels of items in the design data.</summary>
public static class ItemHelper
{
    public static ConfGradesInfo GetGradesInfo() => G.Configs.Get<ConfGradesInfo>("@item_info/grades_info");

    public static ConfUpgradesInfo GetUpgradesInfo() => G.Configs.Get<ConfUpgradesInfo>("@item_info/upgrades_info");

    public static int ConvertQualityToLevel(EnumItemQuality quality) => (int)(Row(quality)?.grade_level ?? 0);

    public static int GetMaxCraftLevelByQuality(EnumItemQuality quality) => (int)(Row(quality)?.max_craft_level ?? 0);

    public static uint GetMaxCraftLevel() => GetGradesInfo().grades_info.Select(row => row.max_craft_level).DefaultIfEmpty().Max();

    public static bool CanGetAgain(Item item)
    {
        if (item.Equipment == null)
            return true;
        if (item.CraftLevel > 0)
            return false;
        bool isSold = item.Color == EnumColorMarkType.NONE && item.Level == 0 && IsSold(item.ProtoId);
        return isSold || IsInLoot(item.ProtoId);
    }

    static bool IsSold(uint protoId) => G.Configs.All<ConfMarketOffer>().Any(offer =>
        offer.offer.proto_id == protoId && offer.type == EnumMarketItemType.DEFAULT && offer.price.amount > 0);

    /// <summary>Whether this is a piece of clothing that loot tables can generate.</summary>
    static bool IsInLoot(uint protoId)
    {
        var clothes = G.Configs.Find<ConfEquipmentOutfitTiersInfo>("@equipment/outfit/equipment_tiers_info")?.equipments_info ?? [];
        return clothes.Exists(kind => kind.tiers_info.Exists(tier => tier.proto == protoId));
    }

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
