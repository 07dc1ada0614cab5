using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public sealed class MarketTests : WindowTests
{
    const string Page = "Pages/Content/Market/", Clothes = Page + "Sections/Section2/List/Page/", FirstOffer = "Line(Clone)/CommonItem(Clone)";

    MainWindow _menu;

    public MarketTests()
    {
        WindowStage.BeginCampaign();
        UI.Show<StockCountersWindow>();
        _menu = UI.Show<MainWindow>();
        _stage.Run(1.5f);
        _stage.Tap(_menu, "Menu/Market");
        _stage.Run(1);
    }

    static Inventory Owned => G.Character.Inventory;

    static uint Shotgun => G.Configs.Get<ConfBase>("@weapons/shotgun/tier_1").id;

    static uint Helmet => G.Configs.Get<ConfBase>("@outfits/helmet/market").id;

    static uint HelmetPrice => G.Configs.Get<ConfMarketOffer>("@market/offers/helmet").price.amount;

    public override void Dispose()
    {
        _menu.Close();
        _stage.Run(0.1f);
        base.Dispose();
    }

    [Fact]
    public void An_item_is_bought_for_its_price_after_the_player_has_confirmed()
    {
        _stage.Tap(_menu, Page + "Tabs/All/Tab2");
        _stage.Run(0.1f);
        Assert.True(_stage.Tap(_menu, Clothes + FirstOffer + "/Buy"));
        Assert.True(UI.IsShowed<SimpleConfirmationWindow>());       // says that there are not enough coins
        _stage.Run(0.3f);
        _stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, "Card/Answers/Yes");
        _stage.Run(0.6f);
        var price = _menu.Transform.Find(Clothes + FirstOffer + "/Buy/Price")!.GetComponent<Label>()!;
        Assert.Contains("red", price.Text);
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, HelmetPrice));
        Assert.DoesNotContain("red", price.Text);

        _stage.Tap(_menu, Clothes + FirstOffer + "/Buy");
        _stage.Run(0.3f);
        Assert.True(_stage.Tap(UI.GetWindow<ConfirmationWindow>()!, "Card/Back"));
        _stage.Run(0.4f);
        Assert.Equal((0, HelmetPrice), (Owned.GetTotalAmount(Helmet), Owned.GetTotalAmount(EnumStock.MONEY)));

        _stage.Tap(_menu, Clothes + FirstOffer + "/Buy");
        _stage.Run(0.3f);
        Assert.True(_stage.Tap(UI.GetWindow<ConfirmationWindow>()!, "Card/Buy"));
        _stage.Run(0.1f);
        Assert.Equal((1, 0), (Owned.GetTotalAmount(Helmet), Owned.GetTotalAmount(EnumStock.MONEY)));
        Assert.False(_menu.Transform.Find(Clothes + FirstOffer + "/Buy")!.Object.ActiveInScene);
    }

    [Fact]
    public void Two_quick_taps_on_a_price_buy_only_one_item()
    {
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 2 * HelmetPrice));
        _stage.Tap(_menu, Page + "Tabs/All/Tab2");
        _stage.Run(0.1f);
        for (int i = 0; i < 2; i++)
            _menu.Transform.Find(Clothes + FirstOffer + "/Buy")!.GetComponent<Button>()!.Clicked.Raise();
        _stage.Run(0.3f);
        Assert.True(_stage.Tap(UI.GetWindow<ConfirmationWindow>()!, "Card/Buy"));
        _stage.Run(1);
        Assert.Equal((1, HelmetPrice), (Owned.GetTotalAmount(Helmet), Owned.GetTotalAmount(EnumStock.MONEY)));
    }

    [Fact]
    public void Locked_sections_come_last_and_open_with_the_levels_that_are_won()
    {
        var market = _menu.GetMarket()!;
        Assert.Equal((0, 2), (market.GetSectionIdxWithItem(Shotgun), market.GetSectionIdxWithItem(Helmet)));
        _menu.Transform.Find(Page + "Tabs/All/Tab3")!.GetComponentInChildren<Button>()!.Clicked.Raise();
        Assert.Equal(0, market.ActiveSection);
        foreach (var level in WorldNavigator.Levels.TakeWhile(static level => level.strid != "@levels/yard_5"))
            Save.Progress.SetCompleted(WorldNavigator.GetFirstLocation(), level.id, true);
        _menu.Close();
        _stage.Run(0.2f);
        _menu = UI.Show<MainWindow>();
        _stage.Run(0.1f);
        Assert.Equal(4, _menu.GetMarket()!.GetSectionIdxWithItem(Helmet));            // two more sections have opened, and come before the one with the helmet
    }

    [Fact]
    public void Marks_lead_to_owned_items_that_are_not_worn()
    {
        Assert.Equal((false, false), (IsSeen(_menu, "Menu/Market/Notify"), IsSeen(_menu, Page + "Tabs/All/Tab0/Dot")));     // no marks, because the player already uses his only weapon
        Owned.AddItem(LootSpawn.Create(Helmet, 1));
        _stage.Tap(_menu, Page + "Tabs/All/Tab2");
        _stage.Run(2);
        Assert.Equal((true, true, true), (IsSeen(_menu, "Menu/Market/Notify"), IsSeen(_menu, Page + "Tabs/All/Tab2/Dot"), IsSeen(_menu, Clothes + FirstOffer + "/Dot")));
    }

    [Fact]
    public void Each_section_shows_its_own_items_and_only_one_of_them_has_a_preview()
    {
        var market = _menu.GetMarket()!;
        uint vest = G.Configs.Get<ConfBase>("@outfits/vest/market").id;
        Assert.Equal((0, 2, -1), (market.GetSectionIdxWithItem(Shotgun), market.GetSectionIdxWithItem(vest), market.GetSectionIdxWithItem(1)));
        int stages = Scenes.FindAll<PreviewContainer>().Count;
        Assert.True(_stage.Tap(_menu, Page + "Tabs/All/Tab2"));
        _stage.Run(0.1f);
        Assert.Equal((false, true), (IsSeen(_menu, Page + "Sections/Section0"), IsSeen(_menu, Page + "Sections/Section2")));
        Assert.Equal((1, 1), (stages, Scenes.FindAll<PreviewContainer>().Count));
        Assert.NotNull(market.GetItemTransform(2, vest));
        _stage.Tap(_menu, "Menu/Campaign");
        _stage.Run(0.5f);
        Assert.Equal(-1, market.ActiveSection);
        Assert.Empty(Scenes.FindAll<PreviewContainer>());
    }

    [Fact]
    public void A_market_upgrade_is_sold_only_for_its_full_price()
    {
        var table = G.Configs.Get<ConfItemStats>("@upgrades/pistol");
        const string Panel = Page + "Upgrade/", Gain = Panel + "Stats/UpgradeStat(Clone)/Gain";
        string Text(string path) => _menu.Transform.Find(path)!.GetComponent<Label>()!.Text;
        Assert.Equal(("Lvl 1", "21", "+3"), (Text(Panel + "Head/Level"), Text(Panel + "Stats/UpgradeStat(Clone)/Value"), Text(Gain)));

        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 119));
        var button = _menu.Transform.Find(Panel + "Buy/Button")!.GetComponent<Button>()!;
        Assert.True(_stage.Tap(_menu, Panel + "Buy/Button"));
        Assert.True(UI.IsShowed<SimpleConfirmationWindow>());
        _stage.Run(0.3f);
        _stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, "Card/Answers/Yes");
        _stage.Run(0.6f);
        var price = _menu.Transform.Find(Panel + "Buy/Price/PriceItem(Clone)/Amount")!.GetComponent<Label>()!;
        Assert.Equal((0u, Shades.One("red")), (Save.Upgrades.GetLevel(table.id), price.Color));

        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 9000));
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.UPGRADE_TOKEN, 200));
        Assert.Equal((Color.White, true), (price.Color, button.Interactable));
        foreach (var row in table.levels.Skip(1))
        {
            Assert.True(_stage.Tap(_menu, Panel + "Buy/Button"));
            _stage.Run(0.3f);
            Assert.Equal(row.level, Save.Upgrades.GetLevel(table.id));
        }
        long Cost(EnumStock stock) => table.levels.SelectMany(static row => row.price).Where(part => part.proto_id == (uint)stock).Sum(static part => part.amount);
        Assert.Equal((9119 - Cost(EnumStock.MONEY), 200 - Cost(EnumStock.UPGRADE_TOKEN)), (Owned.GetTotalAmount(EnumStock.MONEY), Owned.GetTotalAmount(EnumStock.UPGRADE_TOKEN)));
        Assert.Equal(("MAX", false), (Text(Panel + "Head/Level"), button.Interactable));
        Assert.False(_menu.Transform.Find(Gain)!.Object.ActiveInScene);

        var market = _menu.GetMarket()!;
        uint burst = G.Configs.Get<ConfBase>("@weapons/burst_rifle/tier_1").id;
        market.SetActiveSection(1);
        market.GetItemTransform(1, burst)!.GetComponent<Button>()!.Clicked.Raise();
        _stage.Run(0.1f);
        // These have to be the numbers of the tapped weapon, not of the first weapon of the same type.
        Assert.Equal(["10.6", "1.7", "2.2"],
            _menu.Transform.Find(Panel + "Stats")!.GetComponentsInChildren<StatView>().ConvertAll(static row => row.Transform.Find("Value")!.GetComponent<Label>()!.Text));
    }

    /// <summary>An answer can open the next question at once, while the window of the first question is still closing.</summary>
    [Fact]
    public void A_question_waits_until_the_one_before_has_closed()
    {
        string said = "";
        WindowsHelper.ShowConfirmationWindow("Arsenal/SellForGood", static () => WindowsHelper.ShowConfirmationWindow("Pause/Leave", static () => { }));
        _stage.Run(0.5f);
        foreach (string answer in new[] { "Yes", "No" })
        {
            Assert.True(_stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, "Card/Answers/" + answer));
            if (answer == "No")
                WindowsHelper.ShowConfirmationWindow("Pause/Leave", () => said = "left");
            _stage.Run(1);
            Assert.True(UI.IsShowed<SimpleConfirmationWindow>());
        }
        Assert.True(_stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, "Card/Answers/Yes"));
        _stage.Run(1);
        Assert.Equal(("left", false), (said, UI.IsShowed<SimpleConfirmationWindow>()));
    }

    [Fact]
    public void Offers_that_are_season_rewards_lead_to_the_page_of_the_season()
    {
        var market = _menu.GetMarket()!;
        uint vest = G.Configs.Get<ProtoOutfitEquipment>("@outfits/vest/season").id;
        market.SetActiveSection(market.GetSectionIdxWithItem(vest));
        _stage.Run(0.5f);
        market.GetItemTransform(market.ActiveSection, vest)!.Find("Buy")!.GetComponent<Button>()!.Clicked.Raise();
        _stage.Run(1.5f);
        Assert.True(_menu.GetScreen<MainWindowBattlePassScreen>()!.IsOpen);

        var now = DateTime.UtcNow;
        Save.BattlePass.SetBattlePass(G.Configs.Get<ConfBattlePass>("@battle_passes/low_sun"), now.AddDays(8), now, now.AddDays(7), resetProgress: true);
        Assert.Equal(MarketItemState.NOT_PURCHASED, new MarketOffer(G.Configs.Get<ConfMarketOffer>("@market/offers/season_vest")).GetState());      // the vest stays on offer while another season runs
    }

    [Fact]
    public void Bought_items_are_common_and_not_put_on()
    {
        var worn = G.Character.Equipment.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1);
        var offer = new MarketOffer(G.Configs.Get<ConfMarketOffer>("@market/offers/submachine_gun"));
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, offer.Config.price.amount));
        offer.Buy();
        var bought = Owned.GetAllItems().Find(item => item.ProtoId == offer.Config.offer.proto_id);
        Assert.Equal((0u, 0u, EnumItemQuality.COMMON), (bought.Level, bought.CraftLevel, bought.Grade));
        Assert.True(G.Character.Equipment.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).IsSame(worn));
    }

    [Fact]
    public void An_offer_knows_whether_the_player_can_buy_it()
    {
        var price = new ConfPrice { proto_id = (uint)EnumStock.MONEY, amount = 10 };
        MarketOffer Offer(EnumMarketItemType type, uint amount) => new(new()
        {
            offer = new() { proto_id = Shotgun, amount = 1 }, price = new() { proto_id = price.proto_id, amount = amount }, type = type,
        });
        Assert.Equal(MarketItemState.NO_MONEY, Offer(EnumMarketItemType.DEFAULT, 10).GetState());
        Assert.Equal(MarketItemState.CANT_BUY, Offer(EnumMarketItemType.DEFAULT, 0).GetState());
        foreach (var elsewhere in (EnumMarketItemType[])[EnumMarketItemType.BATTLE_PASS, EnumMarketItemType.IN_APP, EnumMarketItemType.CAMPAIGN])
            Assert.Equal(MarketItemState.NOT_PURCHASED, Offer(elsewhere, 0).GetState());
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 10));
        Assert.Equal(MarketItemState.NOT_PURCHASED, Offer(EnumMarketItemType.DEFAULT, 10).GetState());
        Offer(EnumMarketItemType.DEFAULT, 10).Buy();
        Offer(EnumMarketItemType.DEFAULT, 10).Buy();
        Assert.Equal((1, 0), (Owned.GetTotalAmount(Shotgun), Owned.GetTotalAmount(EnumStock.MONEY)));
        Assert.Equal(MarketItemState.EQUIPMENT, Offer(EnumMarketItemType.DEFAULT, 10).GetState());      // the player owns the shotgun, but another weapon is in its slot
        G.Character.Equipment.EquipFromInventory(Owned.GetAllItems().Find(static item => item.ProtoId == Shotgun), Owned);
        Assert.Equal(MarketItemState.NO_MONEY, Offer(EnumMarketItemType.DEFAULT, 10).GetState());       // the market ignores the equipped shotgun, and the player has no coins for another one
    }
}
