// The sections, titles and offers of the market. They come from the design data.
using quill;

namespace Korvel.Vosk;

public enum MarketItemState
{
    NONE,

    /// <summary>The player owns the item, and <see cref="MarketOffer.IsEquipped"/> is true.</summary>
    EQUIPMENT,
    PURCHASED,
    NOT_PURCHASED,
    NO_MONEY,
    CANT_BUY,
}

public sealed class Market
{
    readonly ConfMarket _conf;

    public Market(string confPath)
    {
        _conf = G.Configs.Get<ConfMarket>(confPath);
        Sections = [.. _conf.sections.Select(section => new MarketSection(section)).OrderBy(section => section.Locked)];
    }

    /// <summary>All sections. Locked ones come last.</summary>
    public IReadOnlyList<MarketSection> Sections { get; }

    public bool ConfirmationForPurchase => _conf.need_purchase_confirmation;
}

public sealed class MarketSection(ConfMarketSection conf)
{
    public string Title { get; } = conf.name;

    /// <summary>Template of the 3D preview for the items of this section.</summary>
    public string Previewer { get; } = conf.previewer;

    public Sprite Icon { get; } = Assets.Load<Sprite>(conf.icon);

    public bool Locked { get; } = !conf.Available();

    public List<MarketSectionItem> Items { get; } = [.. conf.items.Select(Make)];

    static MarketSectionItem Make(ConfMarketSectionItem item) => item switch
    {
        ConfMarketSectionOfferItem offer => new MarketOffer(G.Configs.Get<ConfMarketOffer>(offer.offer)),
        ConfMarketSectionTitleItem title => new MarketSectionTitle(title.title),
        _ => throw new Exception("Unexpected type"),
    };
}

public abstract class MarketSectionItem
{
    public abstract MarketItemView CreateView(Transform parent);
}

public sealed class MarketSectionTitle(string title) : MarketSectionItem
{
    public string Title => title;

    public override MarketItemView CreateView(Transform parent)
    {
        var view = MarketTitleView.CreateItem(parent);
        view.SetTitle(title);
        return view;
    }
}

public sealed class MarketOffer(ConfMarketOffer config) : MarketSectionItem
{
    public ConfMarketOffer Config => config;

    public ProtoEquipment Proto => G.Configs.Get<ProtoEquipment>(config.offer.proto_id);

    /// <summary>Whether the player has an unequipped copy of the item. If the item is free, an equipped copy counts, too.</summary>
    public bool IsOwned
    {
        get
        {
            if (Inventory.GetTotalAmount(config.offer.proto_id) > 0)
                return true;
            bool isFree = config.price.amount == 0;
            return isFree && G.Character.Equipment.Slots.Exists(slot => slot.Item.ProtoId == config.offer.proto_id);
        }
    }

    /// <summary>Despite its name, this is also true if another item is in the equipment slot.</summary>
    public bool IsEquipped => G.Character.Equipment.FindSlots(Proto.equipment_slot).Exists(slot => slot.Occupied);

    public bool CanBuy => Inventory.GetTotalAmount(config.price.proto_id) >= config.price.amount;

    static Inventory Inventory => G.Character.Inventory;

    public MarketItemState GetState()
    {
        if (IsOwned)
            return IsEquipped ? MarketItemState.EQUIPMENT : MarketItemState.PURCHASED;
        if (config.type != EnumMarketItemType.DEFAULT)
            return MarketItemState.NOT_PURCHASED;
        if (config.price.amount == 0)
            return MarketItemState.CANT_BUY;
        return CanBuy ? MarketItemState.NOT_PURCHASED : MarketItemState.NO_MONEY;
    }

    public void Buy()
    {
        if (!CanBuy)
            return;
        Inventory.ConsumeItem(config.price.proto_id, config.price.amount);
        Inventory.AddItem(LootSpawn.Create(config.offer));
        G.SaveGameState();
        G.Metrics.AddEvent("Market", "buy_" + Proto.strid);
    }

    /// <summary>Does nothing. To equip an item that the player owns, call <see cref="Equipment.EquipFromInventory(Item, Inventory)"/>.</summary>
    public void Equip() { }

    /// <summary>Does nothing, like <see cref="Equip"/>.</summary>
    public void Unequip() { }

    public override MarketItemView CreateView(Transform parent)
    {
        var view = MarketOfferView.CreateItem(parent, config.grade);
        view.Init();
        view.SetItemConf(this);
        return view;
    }
}

public static class ConfMarketExtensions
{
    /// <summary>Whether the player can use this section. A script in the design data can lock the section.</summary>
    public static bool Available(this ConfMarketSection section)
    {
        if (ConfQuillExtensions.IsEmpty(section.available))
            return true;
        var fiber = section.available.Execute();
        try
        {
            return fiber.result.PopRelease().bval;
        }
        finally
        {
            fiber.Release();
        }
    }

    /// <summary>Whether the player can pay for at least one offer. Free offers and locked sections do not count.</summary>
    public static bool CanPurchaseItem(this ConfMarket market) =>
        market.OpenOffers().Any(static offer => offer.price.amount > 0 && new MarketOffer(offer).CanBuy);

    /// <summary>Whether the player has an item from the market that he has not equipped yet.</summary>
    public static bool HasNewItem(this ConfMarket market) =>
        market.OpenOffers().Any(offer => G.Character.Inventory.GetTotalAmount(offer.offer.proto_id) > 0);

    /// <summary>Not in use. To check whether the player can buy a market upgrade, call <see cref="MarketUpgradeSectionView.CanBuy"/>.</summary>
    public static bool CanUpgradeItem(this ConfGameUpgrades upgrades) => false;

    static IEnumerable<ConfMarketOffer> OpenOffers(this ConfMarket market) =>
        from section in market.sections
        where section.Available()
        from item in section.items.OfType<ConfMarketSectionOfferItem>()
        select G.Configs.Get<ConfMarketOffer>(item.offer);
}
