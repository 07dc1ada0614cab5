using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>What the player buys with the finger.</summary>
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

    public override void Dispose()
    {
        _menu.Close();
        _stage.Run(0.1f);
        base.Dispose();
    }

    [Fact]
    public void A_thing_is_bought_for_its_price_once_the_player_has_said_yes()
    {
        _stage.Tap(_menu, Page + "Tabs/All/Tab2");
        _stage.Run(0.1f);
        Assert.True(_stage.Tap(_menu, Clothes + FirstOffer + "/Buy"));
        Assert.True(UI.IsShowed<SimpleConfirmationWindow>());       // no money
        _stage.Run(0.3f);
        _stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, "Card/Answers/Yes");
        _stage.Run(0.6f);
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 200));

        _stage.Tap(_menu, Clothes + FirstOffer + "/Buy");
        _stage.Run(0.3f);
        Assert.True(_stage.Tap(UI.GetWindow<ConfirmationWindow>()!, "Card/Back"));
        _stage.Run(0.4f);
        Assert.Equal((0, 200), (Owned.GetTotalAmount(Helmet), Owned.GetTotalAmount(EnumStock.MONEY)));

        _stage.Tap(_menu, Clothes + FirstOffer + "/Buy");
        _stage.Run(0.3f);
        Assert.True(_stage.Tap(UI.GetWindow<ConfirmationWindow>()!, "Card/Buy"));
        _stage.Run(0.1f);
        Assert.Equal((1, 140), (Owned.GetTotalAmount(Helmet), Owned.GetTotalAmount(EnumStock.MONEY)));
        Assert.False(_menu.Transform.Find(Clothes + FirstOffer + "/Buy")!.Object.ActiveInScene);
        Assert.False(_menu.GetMarket()!.HaveNewItem);
    }

    [Fact]
    public void Who_was_asked_twice_pays_once()
    {
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 500));
        _stage.Tap(_menu, Page + "Tabs/All/Tab2");
        _stage.Run(0.1f);
        for (int i = 0; i < 2; i++)
            _menu.Transform.Find(Clothes + FirstOffer + "/Buy")!.GetComponent<Button>()!.Clicked.Raise();
        _stage.Run(0.3f);
        Assert.True(_stage.Tap(UI.GetWindow<ConfirmationWindow>()!, "Card/Buy"));
        _stage.Run(1);
        Assert.Equal((1, 440), (Owned.GetTotalAmount(Helmet), Owned.GetTotalAmount(EnumStock.MONEY)));
    }

    [Fact]
    public void What_is_closed_says_after_which_level_it_opens()
    {
        UI.Show<InfoBubbleWindow>();
        _menu.Transform.Find(Page + "Tabs/All/Tab3")!.GetComponentInChildren<Button>()!.Clicked.Raise();
        _stage.Run(0.3f);
        Assert.Contains(Scenes.FindAll<Label>(), static label => label.Text == "Opens after level 4");
    }

    [Fact]
    public void The_mark_for_news_goes_out_when_the_player_looks()
    {
        Owned.AddItem(LootSpawn.Create(Helmet, 1));
        _menu.Close();
        _stage.Run(0.2f);
        _menu = UI.Show<MainWindow>();
        _stage.Run(0.1f);
        Assert.True(IsSeen(_menu, "Menu/Market/Notify"));
        _stage.Tap(_menu, "Menu/Market");
        _stage.Run(2);
        Assert.False(IsSeen(_menu, "Menu/Market/Notify"));
        Assert.True(IsSeen(_menu, Page + "Tabs/All/Tab2/Dot"));         // it says where, until he leaves
        _stage.Tap(_menu, "Menu/Campaign");
        _stage.Run(2);
        Assert.False(IsSeen(_menu, "Menu/Market/Notify"));
    }

    [Fact]
    public void Each_section_shows_its_own_things_on_its_stage()
    {
        var market = _menu.GetMarket()!;
        uint vest = G.Configs.Get<ConfBase>("@outfits/vest/market").id;
        Assert.Equal((0, 2, -1), (market.GetSectionIdxWithItem(Shotgun), market.GetSectionIdxWithItem(vest), market.GetSectionIdxWithItem(1)));
        string Name() => _menu.Transform.Find(Page + "Name")!.GetComponent<Label>()!.Text;
        string before = Name();
        int stages = Scenes.FindAll<PreviewContainer>().Count;
        Assert.True(_stage.Tap(_menu, Page + "Tabs/All/Tab2"));
        _stage.Run(0.1f);
        Assert.NotEqual(before, Name());
        Assert.Equal((1, 1), (stages, Scenes.FindAll<PreviewContainer>().Count));
        Assert.NotNull(market.GetItemTransform(2, vest));
        _stage.Tap(_menu, "Menu/Campaign");
        _stage.Run(0.5f);
        Assert.Equal(-1, market.ActiveSection);
        Assert.Empty(Scenes.FindAll<PreviewContainer>());
    }

    [Fact]
    public void The_list_of_things_without_improvements_is_as_long_when_the_screen_was_turned()
    {
        var list = (RectTransform)_menu.Transform.Find(Page + "Sections")!;
        var market = _menu.GetMarket()!;
        market.SetActiveSection(2);
        var (size, upright) = (list.Size, Host.Current.ScreenSize);
        market.SetActiveSection(0);
        Assert.True(list.Size.Y < size.Y);
        Host.Current.ScreenSize = new(upright.Y, upright.X);
        _stage.Run(0.1f);
        market.SetActiveSection(2);
        Host.Current.ScreenSize = upright;
        _stage.Run(0.1f);
        Assert.Equal(size, list.Size);
    }

    [Fact]
    public void A_whole_kind_of_weapon_is_improved_for_all_of_its_price_or_not_at_all()
    {
        var table = G.Configs.Get<ConfItemStats>("@upgrades/pistol");
        const string Panel = Page + "Upgrade/", Gain = Panel + "Stats/UpgradeStat(Clone)/Gain";
        string Text(string path) => _menu.Transform.Find(path)!.GetComponent<Label>()!.Text;
        Assert.Equal(("Lvl 1", "21", "+3"), (Text(Panel + "Head/Level"), Text(Panel + "Stats/UpgradeStat(Clone)/Value"), Text(Gain)));

        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 119));
        var button = _menu.Transform.Find(Panel + "Buy/Button")!.GetComponent<Button>()!;
        Assert.False(button.Interactable);              // dimmed, but not dumb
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
        Assert.Equal("EQUIPPED   Lvl 1   <color=quiet>Damage per second</color>  39", Text(Page + "Stats"));
        foreach (var row in table.levels.Skip(1))
        {
            Assert.True(_stage.Tap(_menu, Panel + "Buy/Button"));
            _stage.Run(0.3f);
            Assert.Equal(row.level, Save.Upgrades.GetLevel(table.id));
        }
        long Cost(EnumStock stock) => table.levels.SelectMany(static row => row.price).Where(part => part.proto_id == (uint)stock).Sum(static part => part.amount);
        Assert.Equal((9119 - Cost(EnumStock.MONEY), 200 - Cost(EnumStock.UPGRADE_TOKEN)), (Owned.GetTotalAmount(EnumStock.MONEY), Owned.GetTotalAmount(EnumStock.UPGRADE_TOKEN)));
        Assert.Equal("MAX", Text(Panel + "Head/Level"));
        Assert.False(_menu.Transform.Find(Gain)!.Object.ActiveInScene);
        Assert.Equal("EQUIPPED   Lvl 1   <color=quiet>Damage per second</color>  87", Text(Page + "Stats"));
    }

    [Fact]
    public void Whoever_owns_none_of_a_kind_is_asked_before_he_improves_it()
    {
        uint table = G.Configs.Get<ConfItemStats>("@upgrades/shotgun").id;
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 5000));
        var market = _menu.GetMarket()!;
        market.GetItemTransform(0, Shotgun)!.GetComponent<Button>()!.Clicked.Raise();
        Assert.Equal((0u, 0u, 1u), (Improve("No"), Improve("Close"), Improve("Yes")));

        Owned.AddItem(LootSpawn.Create(Shotgun, 1));
        market.SetActiveSection(1);
        market.SetActiveSection(0);
        market.GetItemTransform(0, Shotgun)!.GetComponent<Button>()!.Clicked.Raise();
        Assert.Equal(2u, Improve(null));

        uint Improve(string? answer)
        {
            _menu.Transform.Find(Page + "Upgrade/Buy/Button")!.GetComponent<Button>()!.Clicked.Raise();
            _stage.Run(0.3f);
            Assert.Equal(answer != null, UI.IsShowed<SimpleConfirmationWindow>());
            if (answer != null)
                Assert.True(_stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, answer == "Close" ? "Card/Close" : "Card/Answers/" + answer));
            _stage.Run(0.6f);
            return Save.Upgrades.GetLevel(table);
        }
    }

    /// <summary>Whoever taps quickly asks while the question before still goes, or answers one that brings the next.</summary>
    [Fact]
    public void A_question_that_is_asked_while_the_one_before_closes_comes_after_it()
    {
        string said = "";
        WindowsHelper.ShowConfirmationWindow("Arsenal/SellForGood", static () => WindowsHelper.ShowConfirmationWindow("Arsenal/SellBetter", static () => { }));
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

    /// <summary>For each weapon of the market, also for those that the player has not got yet.</summary>
    [Fact]
    public void What_an_improvement_adds_is_what_is_read_after_it()
    {
        var panel = Scenes.FindFirst<MarketUpgradeSectionView>()!;
        int steps = 0;
        foreach (var offer in G.Configs.All<ConfMarketOffer>().Where(static offer => G.Configs.Get<ConfBase>(offer.offer.proto_id) is ProtoWeapon))
        {
            foreach (uint table in G.Configs.Get<ConfGameUpgrades>("@game_upgrades").all)
                Save.Upgrades.SetLevel(table, 0);
            panel.SetItem(new(offer));
            _stage.Run(0.02f);
            for (; panel.HasUpgrade() && Save.Upgrades.GetLevel(StatsHelper.FindImprovements(new MarketOffer(offer).Proto)!.id) < 7; steps++)
            {
                Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 9000));
                Owned.AddItem(LootSpawn.Create((uint)EnumStock.UPGRADE_TOKEN, 200));
                var promised = Read().ConvertAll(static row => MathF.Round(row.Value + row.Gain, 1));
                panel.Transform.Find("Buy/Button")!.GetComponent<Button>()!.Clicked.Raise();
                if (new MarketOffer(offer).IsKindMissing)
                    UI.GetWindow<SimpleConfirmationWindow>()!.Transform.Find("Card/Answers/Yes")!.GetComponent<Button>()!.Clicked.Raise();
                Assert.Equal((offer.strid, string.Join(' ', promised)), (offer.strid, string.Join(' ', Read().ConvertAll(static row => row.Value))));
            }
        }
        Assert.True(steps > 50);

        List<(float Value, float Gain)> Read() => panel.GetComponentsInChildren<StatView>().ConvertAll(static row => (Number(row, "Value"), Number(row, "Gain")));

        static float Number(StatView row, string name) => row.Transform.Find(name) is { Object.ActiveSelf: true } text ? float.Parse(text.GetComponent<Label>()!.Text, System.Globalization.CultureInfo.InvariantCulture) : 0;
    }

    [Fact]
    public void What_a_season_pays_leads_to_its_page()
    {
        var market = _menu.GetMarket()!;
        uint vest = G.Configs.Get<ProtoOutfitEquipment>("@outfits/vest/season").id;
        market.SetActiveSection(market.GetSectionIdxWithItem(vest));
        _stage.Run(0.5f);
        market.GetItemTransform(market.ActiveSection, vest)!.Find("Buy")!.GetComponent<Button>()!.Clicked.Raise();
        _stage.Run(1.5f);
        Assert.True(_menu.GetScreen<MainWindowBattlePassScreen>()!.IsOpen);
        var given = Season.Make(G.Configs.Get<ConfBattlePass>("@battle_passes/cold_harbour").tiers[^1], isFree: false);
        Assert.True(new MarketOffer(G.Configs.Get<ConfMarketOffer>("@market/offers/season_vest")).Shown.IsSame(given));

        var now = DateTime.UtcNow;
        Save.BattlePass.SetBattlePass(G.Configs.Get<ConfBattlePass>("@battle_passes/low_sun"), now.AddDays(8), now, now.AddDays(7), resetProgress: true);
        Assert.Equal(MarketItemState.NOT_PURCHASED, new MarketOffer(G.Configs.Get<ConfMarketOffer>("@market/offers/season_vest")).GetState());      // also while another season runs
    }

    [Fact]
    public void What_is_bought_is_plain_and_lies_in_the_bag()
    {
        var worn = G.Character.Equipment.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1);
        var offer = new MarketOffer(G.Configs.Get<ConfMarketOffer>("@market/offers/submachine_gun"));
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, offer.Config.price.amount));
        var paid = offer.Buy();
        Assert.Equal((0u, 0u, EnumItemQuality.COMMON), (paid.Level, paid.CraftLevel, paid.Grade));
        Assert.True(Owned.GetAllItems().Exists(paid.IsSame) && G.Character.Equipment.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).IsSame(worn));
    }

    [Fact]
    public void An_offer_says_whether_it_can_be_had()
    {
        var price = new ConfPrice { proto_id = (uint)EnumStock.MONEY, amount = 10 };
        MarketOffer Offer(EnumMarketItemType type, uint amount) => new(new()
        {
            offer = new() { proto_id = Shotgun, amount = 1 }, price = new() { proto_id = price.proto_id, amount = amount }, type = type,
        });
        Assert.Equal(MarketItemState.NO_MONEY, Offer(EnumMarketItemType.DEFAULT, 10).GetState());
        Assert.Equal(MarketItemState.CANT_BUY, Offer(EnumMarketItemType.DEFAULT, 0).GetState());
        Assert.Equal(MarketItemState.NOT_PURCHASED, Offer(EnumMarketItemType.CAMPAIGN, 10).GetState());
        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 10));
        Assert.Equal(MarketItemState.NOT_PURCHASED, Offer(EnumMarketItemType.DEFAULT, 10).GetState());
        Offer(EnumMarketItemType.DEFAULT, 10).Buy();
        Offer(EnumMarketItemType.DEFAULT, 10).Buy();
        Assert.Equal((1, 0), (Owned.GetTotalAmount(Shotgun), Owned.GetTotalAmount(EnumStock.MONEY)));
        Assert.Equal(MarketItemState.EQUIPMENT, Offer(EnumMarketItemType.DEFAULT, 10).GetState());
    }
}
