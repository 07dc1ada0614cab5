using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public sealed class ArsenalTests : WindowTests
{
    const string Page = "Pages/Content/Arsenal/", First = "InventoryItem_0";
    const uint Money = (uint)EnumStock.MONEY;

    readonly MainWindow _menu;

    public ArsenalTests()
    {
        WindowStage.BeginCampaign();
        Save.Progress.EnsureLocation(WorldNavigator.GetFirstLocation()).GetLevel(WorldNavigator.Levels[0].id)!.IsCompleted = true;
        UI.Show<InfoBubbleWindow>();                 // as the game does when it starts
        UI.Show<StockCountersWindow>();
        _menu = UI.Show<MainWindow>();
        _stage.Run(1.5f);
        _stage.Tap(_menu, "Menu/Arsenal");
        _stage.Run(1);
    }

    static Inventory Owned => G.Character.Inventory;

    static Equipment Worn => G.Character.Equipment;

    static uint IdOf(string name) => G.Configs.Get<ConfBase>(name).id;

    public override void Dispose()
    {
        _menu.Close();
        _stage.Run(0.1f);
        base.Dispose();
    }

    void Give(string name, uint amount = 1)
    {
        Owned.AddItem(LootSpawn.Create(IdOf(name), amount));
        _stage.Run(0.1f);
    }

    /// <summary>Selects an item, then taps one of the two buttons that appear on it.</summary>
    void Use(string item, string parent, string button)
    {
        Assert.True(_stage.Tap(_menu, Page + parent + item + "/Cell"));
        _stage.Run(0.1f);
        Assert.True(_stage.Tap(_menu, Page + "Chosen/" + item + "/Selection/" + button));
        _stage.Run(0.1f);
    }

    [Fact]
    public void The_character_turns_back_to_the_front_even_if_the_player_turns_it_twice()
    {
        var pixel = WindowStage.PixelOf((RectTransform)_menu.Transform.Find(Page + "Model")!);
        var turntable = Scenes.FindFirst<PreviewContainer>()!.Previewer.Transform;
        for (int i = 0; i < 2; i++)
        {
            Pointer.Current.Press(pixel);
            Pointer.Current.Move(pixel + new Vector2(150, 0));
            _stage.Run(0.1f);
            Assert.NotEqual(Quaternion.Identity, turntable.LocalRotation);
            Pointer.Current.Release(pixel);
            _stage.Run(0.4f);
        }
        _stage.Run(1);
        Assert.Equal(Quaternion.Identity, turntable.LocalRotation);
    }

    [Fact]
    public void A_worn_item_returns_to_its_slot_after_it_was_selected()
    {
        var item = (RectTransform)_menu.Transform.Find(Page + "Rifle/Item")!;
        var position = item.Position;
        Assert.True(_stage.Tap(_menu, Page + "Rifle/Item/Cell"));
        _stage.Run(0.1f);
        Assert.True(_stage.Tap(_menu, Page + "Chosen/Item/Cell"));
        _stage.Run(0.1f);
        Assert.Equal(("Rifle", position), (item.Parent!.Name, item.Position));
    }

    [Fact]
    public void The_arsenal_shows_every_worn_piece_of_clothing()
    {
        foreach (string piece in (string[])["helmet", "vest", "belt", "gloves", "trousers", "charm"])
        {
            Give($"@outfits/{piece}/tier_1");
            Use(First, "Items/List/Grid/", "Equip");
        }
        Assert.All(_menu.GetComponentInChildren<EquipmentView>()!.GetSlots(), static slot => Assert.True(slot.View.Object.ActiveInScene, slot.Root.Name));
    }

    [Fact]
    public void Clothes_are_put_on_and_taken_off()
    {
        int health = G.Character.GetTotalHealth();
        Give("@outfits/vest/tier_1");
        Use(First, "Items/List/Grid/", "Equip");
        Assert.Equal(IdOf("@outfits/vest/tier_1"), Worn.GetSlotItem(EnumUnitEquipmentSlot.BODY).ProtoId);
        Assert.True(G.Character.GetTotalHealth() > health);
        Assert.False(_menu.Transform.Find(Page + "Items/List/Grid/" + First)!.Object.ActiveInScene);

        Use("Item", "Chest/", "Equip");
        Assert.True(Worn.IsSlotEmpty(EnumUnitEquipmentSlot.BODY));
        Assert.Equal(health, G.Character.GetTotalHealth());
        Assert.True(_menu.Transform.Find(Page + "Items/List/Grid/" + First)!.Object.ActiveInScene);
    }

    [Fact]
    public void The_arsenal_shows_market_upgrades_at_the_next_visit()
    {
        string Damage() => _menu.Transform.Find(Page + "Stats/Damage")!.GetComponent<Label>()!.Text;
        Assert.Equal("<color=quiet>AVG DAMAGE/S</color>  45", Damage());
        _stage.Tap(_menu, "Menu/Campaign");
        _stage.Run(1);
        Save.Upgrades.SetLevel(IdOf("@upgrades/pistol"), 5);
        _stage.Tap(_menu, "Menu/Arsenal");
        _stage.Run(1);
        Assert.Equal("<color=quiet>AVG DAMAGE/S</color>  62", Damage());
    }

    [Fact]
    public void The_only_weapon_for_a_slot_cannot_be_taken_off()
    {
        Assert.True(_stage.Tap(_menu, Page + "Pistol/Item/Cell"));
        _stage.Run(0.1f);
        _stage.Tap(_menu, Page + "Chosen/Item/Selection/Equip");
        _stage.Run(0.1f);
        Assert.False(Worn.IsSlotEmpty(EnumUnitEquipmentSlot.WEAPON_1));
    }

    [Fact]
    public void A_weapon_without_a_free_slot_waits_until_the_player_taps_a_slot()
    {
        Give("@weapons/pistol/tier_1");
        var better = Owned.GetSlot(Owned.FindItemIdx(item => item.Weapon != null).Idx);
        better.SetCraftLevel(2);
        Owned.SetItem(Owned.FindItemIdx(item => item.Weapon != null), better);
        Owned.UpdateIndicators();
        _stage.Run(0.1f);
        int power = G.Character.GetTotalPower();

        Use(First, "Items/List/Grid/", "Equip");
        Assert.True(_menu.Transform.Find(Page + "Items/Waiting")!.Object.ActiveInScene);
        Assert.Equal((true, false), (IsSeen(_menu, Page + "Pistol/Glow"), IsSeen(_menu, Page + "Rifle/Glow")));
        foreach (string elsewhere in (string[])["Rifle/Item/Cell", "Title"])         // a tap on the wrong slot, or outside the slots, must not change the weapons
        {
            _stage.Tap(_menu, Page + elsewhere);
            _stage.Run(0.1f);
            Assert.False(_menu.Transform.Find(Page + "Items/Waiting")!.Object.ActiveInScene);
            Assert.Equal(power, G.Character.GetTotalPower());
            Use(First, "Items/List/Grid/", "Equip");
        }
        Assert.True(_stage.Tap(_menu, Page + "Pistol/Item/Cell"));
        _stage.Run(0.1f);
        Assert.Equal(2u, Worn.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).CraftLevel);
        Assert.True(G.Character.GetTotalPower() > power);
    }

    [Fact]
    public void An_upgrade_costs_the_shown_price_and_makes_the_worn_weapon_stronger()
    {
        Use("Item", "Pistol/", "Info");
        var window = UI.GetWindow<ItemInfoWindow>()!;
        _stage.Tap(window, "Card/Upgrade");
        Assert.Equal(0u, Worn.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).CraftLevel);
        _stage.Tap(window, "Card/Close");
        _stage.Run(0.1f);

        Give("@stocks/upgrade_token", 2);
        Give("@stocks/money", 100);
        var (money, tokens) = Worn.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).GetCurrentCraftPrice();
        int power = G.Character.GetTotalPower();
        Use("Item", "Pistol/", "Info");
        window = UI.GetWindow<ItemInfoWindow>()!;
        Assert.True(_stage.Tap(window, "Card/Upgrade"));
        _stage.Run(0.5f);
        Assert.Equal((100 - money, 2 - tokens), (Owned.GetTotalAmount(Money), Owned.GetTotalAmount(IdOf("@stocks/upgrade_token"))));
        Assert.Equal(1u, Worn.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).CraftLevel);
        Assert.True(G.Character.GetTotalPower() > power);
        Assert.False(window.Transform.Find("Card/Sell")!.Object.ActiveInScene);
    }

    [Fact]
    public void Several_quick_upgrades_do_not_change_the_size_of_the_icon()
    {
        Give("@stocks/upgrade_token", 100);
        Give("@stocks/money", 10000);
        Use("Item", "Pistol/", "Info");
        var window = UI.GetWindow<ItemInfoWindow>()!;
        var picture = window.GetComponentInChildren<RewardItemView>()!.Transform;
        var size = picture.LocalScale;
        for (int i = 0; i < 3; i++)
        {
            Assert.True(_stage.Tap(window, "Card/Upgrade"));
            _stage.Run(0.3f);
        }
        Assert.Equal(3u, Worn.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).CraftLevel);
        _stage.Run(0.5f);
        Assert.Equal(size, picture.LocalScale);
        var most = window.Transform.Find("Card/Most")!.Object;
        Assert.False(most.ActiveInScene);
        while (_stage.Tap(window, "Card/Upgrade") && window.CanUpgrade())
            _stage.Run(0.3f);
        Assert.True(most.ActiveInScene);                // a text says why the upgrade button does nothing now
    }

    [Theory]
    [InlineData("@weapons/pistol/tier_1")]
    [InlineData("@outfits/vest/tier_1")]
    [InlineData("@outfits/charm/tier_1")]
    public void No_upgrade_is_free(string name)
    {
        for (var item = LootSpawn.Create(IdOf(name), 1); !item.IsMaxCraftLevel(); item.SetCraftLevel(item.CraftLevel + 1))
        {
            var (money, tokens) = item.GetCurrentCraftPrice();
            Assert.True(money > 0 && tokens > 0, $"{name} costs {money} coins and {tokens} parts at upgrade level {item.CraftLevel}");
        }
    }

    [Fact]
    public void The_item_window_describes_the_ability_of_clothes()
    {
        Give("@outfits/charm/tier_1");
        Give("@outfits/vest/tier_1");
        var window = ShowFirst();
        Assert.Equal("<color=common>COMMON</color> QUAY VEST", TextOf("Card/Title"));
        Assert.Equal("Grenade", TextOf("Card/Abilities/AbilityRow(Clone)/Name"));
        _stage.Tap(window, "Card/Right");
        _stage.Run(0.1f);
        Assert.Equal("<color=common>COMMON</color> QUAY CHARM", TextOf("Card/Title"));
        Assert.Equal("Ice grenade", TextOf("Card/Abilities/AbilityRow(Clone)/Name"));
        Assert.Equal("Freezes everyone near it. The next shot does 50% more damage.", TextOf("Card/Abilities/AbilityRow(Clone)/Description"));

        string TextOf(string path) => window.Transform.Find(path)!.GetComponent<Label>()!.Text;
    }

    [Fact]
    public void The_title_of_a_legendary_item_has_the_color_of_its_cell()
    {
        var vest = LootSpawn.Create(IdOf("@outfits/vest/tier_1"), 1);
        vest.Grade = EnumItemQuality.LEGENDARY;
        Owned.AddItem(vest);
        _stage.Run(0.1f);
        Assert.Equal("<color=legendary>LEGENDARY</color> QUAY VEST", ShowFirst().Transform.Find("Card/Title")!.GetComponent<Label>()!.Text);
        Assert.Equal(Assets.Load<ItemSettings>("ItemSettings").GetGradeSettings(vest.Grade).BottomGlowColor, Shades.One("legendary"));
    }

    /// <summary>Gives the player a pistol like the one he wears. Only its color is different.</summary>
    Item GivePistol(EnumColorMarkType color)
    {
        var pistol = LootSpawn.Create(IdOf("@weapons/pistol/tier_1"), 1);
        pistol.Color = color;
        Owned.AddItem(pistol);
        _stage.Run(0.1f);
        return pistol;
    }

    ItemInfoWindow ShowFirst()
    {
        Use(First, "Items/List/Grid/", "Info");
        return UI.GetWindow<ItemInfoWindow>()!;
    }

    [Fact]
    public void Buttons_of_the_item_window_act_on_the_item_that_is_shown()
    {
        GivePistol(EnumColorMarkType.RED);
        GivePistol(EnumColorMarkType.BLUE);
        Give("@outfits/vest/tier_1");
        Use("Item", "Pistol/", "Info");
        var window = UI.GetWindow<ItemInfoWindow>()!;
        Assert.False(window.Transform.Find("Card/Sell")!.Object.ActiveInScene);      // the player cannot sell an item that he has equipped
        _stage.Tap(window, "Card/Close");
        _stage.Run(0.1f);

        window = ShowFirst();
        var seen = new HashSet<string>();
        for (int i = 0; i < 3; i++)
        {
            Assert.True(window.Transform.Find("Card/Sell")!.Object.ActiveInScene);
            seen.Add($"{window.CurrentItem.Conf!.strid} {window.CurrentItem.Color}");
            Assert.True(_stage.Tap(window, "Card/Right"));
        }
        Assert.Equal(["@outfits/vest/tier_1 NONE", "@weapons/pistol/tier_1 BLUE", "@weapons/pistol/tier_1 RED"], seen.Order());

        while (window.CurrentItem.Color != EnumColorMarkType.BLUE)
            _stage.Tap(window, "Card/Right");
        Assert.True(_stage.Tap(window, "Card/Equip"));
        _stage.Run(0.1f);
        Assert.True(_stage.Tap(_menu, Page + "Pistol/Item/Cell"));                   // equips the blue pistol in place of the current one
        _stage.Run(0.1f);
        Assert.Equal(EnumColorMarkType.BLUE, Worn.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).Color);
        Assert.Equal([EnumColorMarkType.NONE, EnumColorMarkType.RED],
            Owned.GetAllItems().Where(item => item.Weapon != null).Select(item => item.Color).Order());
    }

    [Fact]
    public void A_free_upgrade_works_once_and_changes_only_the_item_that_is_shown()
    {
        GivePistol(EnumColorMarkType.RED);
        GivePistol(EnumColorMarkType.BLUE);
        var window = ShowFirst();
        var color = window.CurrentItem.Color;
        window.ActivateFreeUpgrade();
        _stage.Run(0.1f);
        for (int i = 0; i < 3; i++)
            _stage.Tap(window, "Card/Upgrade");
        Assert.Equal([(color, 1u), (color == EnumColorMarkType.RED ? EnumColorMarkType.BLUE : EnumColorMarkType.RED, 0u)],
            Owned.GetAllItems().Where(item => item.Weapon != null).OrderByDescending(item => item.CraftLevel).Select(item => (item.Color, item.CraftLevel)));
    }

    [Fact]
    public void After_a_sale_the_item_window_shows_the_next_item_until_none_is_left()
    {
        string[] names = ["@outfits/helmet/tier_1", "@outfits/vest/tier_1", "@weapons/pistol/tier_1", "@outfits/vest/tier_1",
            "@weapons/revolver/tier_1", "@weapons/submachine_gun/tier_1"];
        foreach (string name in names)
            Give(name);
        var window = ShowFirst();
        _stage.Tap(window, "Card/Right");
        _stage.Tap(window, "Card/Right");
        for (int left = names.Length; left > 0; left--)
        {
            Assert.True(UI.IsShowed<ItemInfoWindow>());
            long money = Owned.GetTotalAmount(Money);
            uint price = window.CurrentItem.GetSellCost();
            uint kind = window.CurrentItem.ProtoId;
            long before = Owned.GetTotalAmount(kind);
            bool isLast = kind == IdOf("@weapons/revolver/tier_1") || kind == IdOf("@weapons/pistol/tier_1");     // the player cannot get these two again, so the game asks before it sells them
            Assert.True(_stage.Tap(window, "Card/Sell"));
            bool isAsked = UI.IsShowed<SimpleConfirmationWindow>();
            Assert.Equal(isLast, isAsked);
            if (isAsked)
            {
                Assert.Equal(before, Owned.GetTotalAmount(kind));
                _stage.Run(0.6f);
                Assert.True(_stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, "Card/Answers/Yes"));
            }
            for (int tap = 0; tap < 4 && left > 1; tap++)     // quick taps after a sale must not sell the next item
            {
                _stage.Run(0.3f);
                _stage.Tap(window, "Card/Sell");
            }
            _stage.Run(0.7f);
            Assert.Equal((money + price, before - 1), (Owned.GetTotalAmount(Money), Owned.GetTotalAmount(kind)));
        }
        Assert.False(UI.IsShowed<ItemInfoWindow>());
    }

    /// <summary>When a random tap sells or upgrades an item, the player must get or pay exactly the right price.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    public void Random_taps_in_the_arsenal_neither_lose_items_nor_create_coins(int seed)
    {
        var random = new Random(seed);
        foreach (string quality in (string[])["common", "uncommon", "rare", "epic", "legend"])
            for (int i = 0; i < 4; i++)
                Owned.AddItem(new LootGenerator(Sheet(quality)).GenerateEquipment(Sheet(quality), 0));
        for (int i = 0; i < 6; i++)
            GivePistol((EnumColorMarkType)(i % 3));
        Give("@weapons/rifle/tier_1");
        Give("@stocks/money", 2000);
        Give("@stocks/upgrade_token", 40);
        var (items, money, tokens) = Everything();
        for (int touch = 0; touch < 700; touch++)
        {
            var seen = Scenes.FindAll<Button>().Where(button => button.Object.ActiveInScene && IsOfArsenal(button.Transform)).ToList();
            var pixel = WindowStage.PixelOf((RectTransform)seen[random.Next(seen.Count)].Transform);
            Pointer.Current.Press(pixel);
            _stage.Run(0.02f);
            Pointer.Current.Release(pixel);
            _stage.Run(random.Next(3) * 0.02f + 0.02f);

            var now = Everything();
            var (gone, come) = (Without(items, now.Items), Without(now.Items, items));
            var price = (gone, come) switch
            {
                ([], []) => (0, 0),
                ([var sold], []) => (-(int)sold.GetSellCost(), 0),
                ([var before], [var after]) when after.CraftLevel == before.CraftLevel + 1 => before.GetCurrentCraftPrice(),
                _ => throw new InvalidOperationException($"Touch {touch}: {string.Join(", ", gone)} became {string.Join(", ", come)}"),
            };
            Assert.Equal((touch, money - price.Item1, tokens - price.Item2), (touch, now.Money, now.Tokens));
            (items, money, tokens) = now;
        }

        static ConfLootSheet Sheet(string quality) => G.Configs.Get<ConfLootSheet>("@loot/generate_sheet/generate_item_any_" + quality);

        static (List<Item> Items, long Money, long Tokens) Everything() =>
            ([.. Owned.GetAllItems().Concat(Worn.Slots.Select(slot => slot.Item)).Where(item => item.Equipment != null)],
                Owned.GetTotalAmount(Money), Owned.GetTotalAmount(EnumStock.UPGRADE_TOKEN));

        static List<Item> Without(List<Item> all, List<Item> others)
        {
            var left = all.ToList();
            foreach (var other in others)
            {
                int index = left.FindIndex(item => item.IsSame(other));
                if (index >= 0)
                    left.RemoveAt(index);
            }
            return left;
        }

        static bool IsOfArsenal(Transform? at)
        {
            while (at is not null && at.Name is not ("Arsenal" or nameof(ItemInfoWindow) or nameof(SimpleConfirmationWindow)))
                at = at.Parent;
            return at is not null;
        }
    }
}
