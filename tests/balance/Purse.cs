using Korvel.Autogen;

namespace Korvel.Vosk.Tests;

/// <summary>Spends as most players do: takes what is given, buys the next weapon, then the cheapest improvements, and saves for the weapon after that.</summary>
sealed class Purse
{
    long _spentCoins, _spentTokens;

    static Inventory Inventory => G.Character.Inventory;

    public long EarnedCoins => Inventory.GetTotalAmount(EnumStock.MONEY) + _spentCoins;

    public long EarnedTokens => Inventory.GetTotalAmount(EnumStock.UPGRADE_TOKEN) + _spentTokens;

    public int BestDamage => Worn.Where(static slot => slot.Item.Weapon != null).Max(static slot => StatsHelper.GetPlayerWeaponDps(slot.Item));

    static IEnumerable<EquipmentSlot> Worn => G.Character.Equipment.Slots.Where(static slot => slot.Occupied && slot.Item.Equipment != null);

    /// <summary>Returns the new weapons.</summary>
    public string Spend(int level)
    {
        for (int tier = 1; tier <= G.Season.Level; tier++)
        {
            G.Season.Collect(tier, isFree: true);
            G.Season.Collect(tier, isFree: false);
        }
        foreach (var location in WorldNavigator.Locations)
            while (G.Quests.GetQuest(location.quest_id) is { IsFinished: false } quest && quest.GetActiveStage().IsCompleted)
            {
                LootHelper.AddItemToCharacter(quest.GetActiveStage().GetReward());
                quest.FinishActiveStage();
            }

        var offers = G.Configs.Get<ConfMarket>("@market/main").sections.Where(static section => section.Available()).SelectMany(static section => section.items)
            .OfType<ConfMarketSectionOfferItem>().Select(static item => G.Configs.Get<ConfMarketOffer>(item.offer)).Where(static offer => offer.price.amount > 0).ToList();
        foreach (var offer in offers)
            if (G.Configs.Get<ConfBase>(offer.offer.proto_id) is ProtoWeapon && !Owns(offer.offer.proto_id) && Pay(offer.price.amount, 0))
                Inventory.AddItem(LootSpawn.Create(offer.offer.proto_id, 1));
        PutOnTheBest();

        long next = offers.Where(static offer => G.Configs.Get<ConfBase>(offer.offer.proto_id) is ProtoWeapon && !Owns(offer.offer.proto_id)).Select(static offer => (long)offer.price.amount).DefaultIfEmpty(0).Min();
        while (true)
        {
            var slot = Worn.Where(static slot => !slot.Item.IsMaxCraftLevel() && slot.Item.GetCurrentCraftPrice().Money > 0).MinBy(static slot => slot.Item.GetCurrentCraftPrice().Money);
            if (slot == null)
                break;
            var (money, tokens) = slot.Item.GetCurrentCraftPrice();
            if (money > Inventory.GetTotalAmount(EnumStock.MONEY) - next * 0.55f || !Pay(money, tokens))
                break;
            var item = slot.Item;
            item.SetCraftLevel(item.CraftLevel + 1);
            slot.Item = item;
        }
        return string.Join(", ", NewWeapons());
    }

    readonly HashSet<string> _known = [.. Weapons()];

    IEnumerable<string> NewWeapons() => Weapons().Where(_known.Add).ToList();

    static IEnumerable<string> Weapons() => Inventory.GetAllItems().Concat(G.Character.Equipment.Slots.Select(static slot => slot.Item))
        .Select(static item => item.Weapon is { } weapon ? $"{(item.Color == EnumColorMarkType.NONE ? "" : $"{item.Color} ")}{weapon.name.Split('/')[^1]}" : "").Where(static name => name != "").Distinct();

    static bool Owns(uint proto) => Inventory.GetAllItems().Concat(G.Character.Equipment.Slots.Select(static slot => slot.Item)).Any(item => item.ProtoId == proto);

    bool Pay(long coins, long tokens)
    {
        if (Inventory.GetTotalAmount(EnumStock.MONEY) < coins || Inventory.GetTotalAmount(EnumStock.UPGRADE_TOKEN) < tokens)
            return false;
        Inventory.ConsumeItem((uint)EnumStock.MONEY, (uint)coins);
        if (tokens > 0)
            Inventory.ConsumeItem((uint)EnumStock.UPGRADE_TOKEN, (uint)tokens);
        (_spentCoins, _spentTokens) = (_spentCoins + coins, _spentTokens + tokens);
        return true;
    }

    /// <summary>Weapons that wait for the finger to lift are left to those who like them.</summary>
    static void PutOnTheBest()
    {
        foreach (var slot in G.Character.Equipment.Slots.ToList())
        {
            var better = Inventory.GetAllItems().Where(item => item.Equipment is { } proto && item.Weapon?.shoot_type != EnumWeaponShootType.RELEASE_TO_SHOT
                && proto.equipment_slot.Contains(slot.Conf.name)).OrderByDescending(Worth).FirstOrDefault();
            if (better.IsValid() && Worth(better) > Worth(slot.Item))
                G.Character.Equipment.EquipFromInventory(better, slot, Inventory);
        }

        static float Worth(Item item) => item.Weapon != null ? StatsHelper.GetPlayerWeaponDps(item) : item.OutfitEquipment?.level_stats.AtLevel(item.GetEffectiveLevel())?.hp ?? 0;
    }
}
