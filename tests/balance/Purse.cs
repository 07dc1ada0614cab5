using Korvel.Autogen;

namespace Korvel.Vosk.Tests;

/// <summary>How a simulated player spends coins and parts.</summary>
enum Buyer
{
    /// <summary>Buys better weapons first, then the cheapest upgrades.</summary>
    Sensible,

    /// <summary>Buys and upgrades at random after every second level.</summary>
    Careless,

    /// <summary>Buys only what a lesson tells the player to buy.</summary>
    Never,
}

/// <summary>Buys items and upgrades for a simulated player.</summary>
sealed class Purse(Buyer buyer = Buyer.Sensible, int seed = 0)
{
    readonly Random _chance = new(seed);
    readonly HashSet<string> _known = [.. Weapons()];
    readonly List<string> _bought = [];

    static Inventory Inventory => G.Character.Inventory;

    public static long Coins => Inventory.GetTotalAmount(EnumStock.MONEY);

    public static long Tokens => Inventory.GetTotalAmount(EnumStock.UPGRADE_TOKEN);

    public long SpentCoins { get; private set; }

    public long SpentTokens { get; private set; }

    public long EarnedCoins => Coins + SpentCoins;

    public long EarnedTokens => Tokens + SpentTokens;

    public static Item BestWeapon => Worn.Where(static slot => slot.Item.Weapon != null).MaxBy(static slot => Worth(slot.Item))!.Item;

    public static int BestDamage => (int)Worth(BestWeapon);

    public static IEnumerable<EquipmentSlot> Worn => G.Character.Equipment.Slots.Where(static slot => slot.Occupied && slot.Item.Equipment is ProtoWeapon or ProtoOutfitEquipment);

    static IEnumerable<Item> Everything => Inventory.GetAllItems().Concat(G.Character.Equipment.Slots.Select(static slot => slot.Item));

    /// <summary>Spends coins and parts. Returns what was bought: items by name, upgrades with a "+", and market upgrades with a "*".</summary>
    public string Spend(int level)
    {
        _bought.Clear();
        Collect();
        if (buyer == Buyer.Sensible)
            BuySensibly();
        else if (buyer == Buyer.Careless && level % 2 == 0)
            BuyCarelessly();
        return string.Join(',', _bought);
    }

    /// <summary>Returns the weapons that are new since the last call.</summary>
    public string NewWeapons() => string.Join(", ", Weapons().Where(_known.Add).ToList());

    public static string Name(Item item) => (item.Color == EnumColorMarkType.NONE ? "" : $"{item.Color} ") + (item.Equipment?.name.Split('/')[^1] ?? "?");

    static IEnumerable<string> Weapons() => Everything.Where(static item => item.Weapon != null).Select(Name).Distinct();

    static void Collect()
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
    }

    void BuySensibly()
    {
        PutOnTheBest();
        var weapons = Offers().Where(static offer => G.Configs.Get<ConfBase>(offer.offer.proto_id) is ProtoWeapon).ToList();
        foreach (var offer in weapons.Where(IsWanted).ToList())
            Buy(offer);
        PutOnTheBest();

        long saved = weapons.Where(IsWanted).Select(static offer => (long)offer.price.amount).DefaultIfEmpty(0).Min() * 55 / 100;
        while (Worn.Where(HasPartsFor).MinBy(Price) is { } cheapest)
            if (cheapest.Item.GetCurrentCraftPrice().Money > Coins - saved || !Improve(cheapest))
                break;

        // The remaining coins are for market upgrades, first for the types of weapons that the player carries.
        var weaponSlots = Worn.Where(static slot => slot.Item.Weapon != null).OrderByDescending(static slot => Worth(slot.Item));
        var carried = weaponSlots.Select(static slot => KindOf(slot.Item.Weapon!)).ToList();
        foreach (var kind in carried.TrueForAll(static kind => Next(kind) == null) ? Kinds : carried)
            while (Next(kind) is { } row && CoinsFor(row) <= Coins - saved - 150 && Improve(kind, row)) { }

        static bool HasPartsFor(EquipmentSlot slot) => !slot.Item.IsMaxCraftLevel() && slot.Item.GetCurrentCraftPrice().Resource <= Tokens;

        // Players prefer to upgrade weapons, so these upgrades count as cheaper.
        static float Price(EquipmentSlot slot) => slot.Item.GetCurrentCraftPrice().Money * (slot.Item.Weapon != null ? 0.7f : 1);

        static bool IsWanted(ConfMarketOffer offer)
        {
            var item = LootSpawn.Create(offer.offer);
            return !Owns(offer) && Worth(item) > Worth(G.Character.Equipment.FindSlot(item.Equipment!.equipment_slot[0])!.Item);
        }
    }

    static IEnumerable<ConfItemStats> Kinds => G.Configs.Get<ConfGameUpgrades>("@game_upgrades").all.Select(G.Configs.Get<ConfItemStats>);

    static ConfItemStats KindOf(ProtoWeapon weapon) => Kinds.First(kind => kind.type == weapon.type);

    static ConfUpgradeLevel? Next(ConfItemStats kind) => kind.levels.Find(row => row.level == Save.Upgrades.GetLevel(kind.id) + 1);

    static long CoinsFor(ConfUpgradeLevel row) => PartOf(row, EnumStock.MONEY);

    static long PartOf(ConfUpgradeLevel row, EnumStock stock) => row.price.Where(part => part.proto_id == (uint)stock).Sum(static part => part.amount);

    bool Improve(ConfItemStats kind, ConfUpgradeLevel row)
    {
        if (!Pay(CoinsFor(row), PartOf(row, EnumStock.UPGRADE_TOKEN)))
            return false;
        Save.Upgrades.SetLevel(kind.id, row.level);
        _bought.Add($"*{kind.type}");
        return true;
    }

    void BuyCarelessly()
    {
        var affordable = Offers().Where(static offer => !Owns(offer) && offer.price.amount <= Coins);
        if (affordable.OrderBy(_ => _chance.Next()).FirstOrDefault() is { } offer)
            Buy(offer);
        PutOnTheBest();
        var kinds = Kinds.ToList();
        for (int touches = 0; touches < 12; touches++)
        {
            var worn = Worn.ToList();
            int touched = _chance.Next(worn.Count + kinds.Count);
            if (touched < worn.Count)
                Improve(worn[touched]);
            else if (Next(kinds[touched - worn.Count]) is { } row)
                Improve(kinds[touched - worn.Count], row);
        }
    }

    static List<ConfMarketOffer> Offers()
    {
        var sections = G.Configs.Get<ConfMarket>("@market/main").sections.Where(static section => section.Available());
        var items = sections.SelectMany(static section => section.items).OfType<ConfMarketSectionOfferItem>();
        return [.. items.Select(static item => G.Configs.Get<ConfMarketOffer>(item.offer)).Where(static offer => offer.price.amount > 0)];
    }

    static bool Owns(ConfMarketOffer offer) => Everything.Any(item => item.ProtoId == offer.offer.proto_id);

    void Buy(ConfMarketOffer offer)
    {
        var item = LootSpawn.Create(offer.offer);
        if (!Pay(offer.price.amount, 0))
            return;
        Inventory.AddItem(item);
        _bought.Add(Name(item));
    }

    bool Improve(EquipmentSlot slot)
    {
        var (coins, tokens) = slot.Item.GetCurrentCraftPrice();
        if (slot.Item.IsMaxCraftLevel() || !Pay(coins, tokens))
            return false;
        var item = slot.Item;
        item.SetCraftLevel(item.CraftLevel + 1);
        slot.Item = item;
        _bought.Add($"+{Name(item)}");
        return true;
    }

    bool Pay(long coins, long tokens)
    {
        if (Coins < coins || Tokens < tokens)
            return false;
        Inventory.ConsumeItem((uint)EnumStock.MONEY, (uint)coins);
        if (tokens > 0)
            Inventory.ConsumeItem((uint)EnumStock.UPGRADE_TOKEN, (uint)tokens);
        (SpentCoins, SpentTokens) = (SpentCoins + coins, SpentTokens + tokens);
        return true;
    }

    /// <summary>Equips the best items, but no weapons that fire when the finger leaves the screen.</summary>
    static void PutOnTheBest()
    {
        foreach (var slot in G.Character.Equipment.Slots.ToList())
        {
            var fitting = Inventory.GetAllItems().Where(item => item.Equipment?.equipment_slot.Contains(slot.Conf.name) == true);
            var best = fitting.Where(static item => item.Weapon?.shoot_type != EnumWeaponShootType.RELEASE_TO_SHOT).OrderByDescending(Worth).FirstOrDefault();
            if (!best.IsValid())
                continue;
            if (!slot.Occupied || Worth(best) > Worth(slot.Item))
                G.Character.Equipment.EquipFromInventory(best, slot, Inventory);
        }
    }

    static float Worth(Item item) => item.Weapon != null ? StatsHelper.GetWeaponFigures(item).Dps : StatsHelper.GetOutfitHealth(item);
}
