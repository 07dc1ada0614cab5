using Korvel.Autogen;
using Korvel.Logs;
using Korvel.Vosk.Core;
using static Korvel.Vosk.Tests.ModelHost;

namespace Korvel.Vosk.Tests;

public class ItemsTests
{
    static Inventory Inventory => G.Character.Inventory;
    static Equipment Equipment => G.Character.Equipment;

    [Fact]
    public void A_new_game_is_played_saved_and_goes_on_where_it_was()
    {
        DataGame saved;
        using (new ModelHost())
        {
            Load(new());
            Assert.Equal([Body, Pistol], Equipment.Slots.Where(slot => slot.Occupied).Select(slot => slot.Item.ProtoId));
            Assert.Equal(1, Inventory.GetTotalAmount(Item.RESERVED_SLOT_ID));
            EnergyHelper.SetInitEnergy();
            Assert.Equal(80u, EnergyHelper.GetCurrentEnergy());

            Inventory.AddItems([new() { proto_id = Rifle, amount = 1 }, new() { proto_id = Helmet, amount = 1 }, new() { proto_id = Experience, amount = 300 }]);
            var rifle = Inventory.GetAllItems().Find(item => item.ProtoId == Rifle);
            Assert.True(Inventory.IsBestItemForEquip(rifle, Equipment));
            Assert.True(Equipment.EquipFromInventory(rifle, EnumUnitEquipmentSlot.WEAPON_1, Inventory));
            Assert.Equal((Rifle, 1L, 1L), (Equipment.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).ProtoId, Inventory.GetTotalAmount(Pistol), Inventory.GetTotalAmount(Item.RESERVED_SLOT_ID)));
            Assert.False(Equipment.EquipFromInventory(rifle, EnumUnitEquipmentSlot.WEAPON_2, Inventory));      // a second tap
            Assert.Equal(2, G.Character.UpdateProfileLevel());
            Assert.Equal((0, 3u), (G.Character.UpdateProfileLevel(), G.Character.GetUIProfileLevel()));
            saved = Saved();
        }
        using (new ModelHost())
        {
            string before = Text(saved);
            Load(saved);
            Assert.Equal(before, Text(Saved()));
            Assert.Equal((3u, 80u), (G.Character.GetUIProfileLevel(), EnergyHelper.GetCurrentEnergy()));
        }
    }

    [Fact]
    public void Power_and_damage_follow_from_the_design_data()
    {
        using var host = new ModelHost();
        var pistol = new Item(Pistol, 1);
        Assert.Equal(22, StatsHelper.GetPlayerWeaponDps(pistol));
        Assert.Equal(276, pistol.CalculatePower());
        pistol.SetAffixes([new(Affix, EnumItemQuality.COMMON, 0)]);
        Assert.Equal(33, StatsHelper.GetPlayerWeaponDps(pistol));
        pistol.SetCraftLevel(40);       // far beyond the last row
        Assert.Equal((44, 40u), (StatsHelper.GetPlayerWeaponDps(pistol), pistol.Affixes[0].Level));
        var helmet = new Item(Helmet, 1);
        helmet.SetAffixes([new(Affix, 0, 0), new(Affix, 0, 0)]);
        Assert.Equal((111, 11u, (20, 0)), (helmet.CalculatePower(), helmet.GetSellCost(), helmet.GetCurrentCraftPrice()));
        Assert.Equal((0, (0, 0)), (new Item(Money, 5).CalculatePower(), new Item(Money, 5).GetCurrentCraftPrice()));
    }

    [Fact]
    public void Alike_items_stay_apart()
    {
        using var host = new ModelHost();
        var plain = new Item(Rifle, 1);
        var better = plain;
        better.SetAffixes([new(Affix, 0, 0)]);
        var crafted = better;
        crafted.SetCraftLevel(1);
        Assert.Equal((0u, 1u), (better.Affixes[0].Level, crafted.Affixes[0].Level));
        foreach (var item in new[] { better, crafted, plain })
            Inventory.AddItem(item);
        Assert.True(Equipment.EquipFromInventory(crafted, Equipment.Slots[1], Inventory));
        Assert.Equal(0u, Inventory.GetAllItems().Find(item => item.Affixes.Length > 0).CraftLevel);
        Assert.True(Equipment.UnequipToInventory(Equipment.Slots[1], Inventory));
        // Pressed twice, the same picture puts on the twin that is left, as it is.
        Assert.True(Equipment.EquipFromInventory(better, Equipment.Slots[1], Inventory) && Equipment.EquipFromInventory(better with { IsNew = true }, Equipment.Slots[1], Inventory));
        Assert.True(Equipment.UnequipToInventory(Equipment.Slots[1], Inventory));
        Assert.Equal([0u, 0u, 1u], Inventory.GetAllItems().Select(item => item.CraftLevel).Order());
        Assert.True(Inventory.SellSlot(better));
        Assert.False(Inventory.SellSlot(better with { Amount = 2 }));
        Assert.Equal(1u, Inventory.GetAllItems().Find(item => item.Affixes.Length > 0).CraftLevel);
        Assert.Equal(better.GetSellCost(), Inventory.GetTotalAmount(EnumStock.MONEY));
    }

    [Fact]
    public void Stacks_fill_up_and_a_full_inventory_sells_the_weakest()
    {
        using var host = new ModelHost();
        Inventory.AddItem(new Item(Stone, 7));
        Assert.True(Inventory.AddItemEx(new Item(Stone, 25)).IsEmpty());
        Assert.Equal([10L, 10, 10, 2], Enumerable.Range(0, 4).Select(i => Inventory.GetSlot(i).Amount));
        Assert.False(Inventory.ConsumeItem(Stone, 33));
        Assert.True(Inventory.ConsumeItem(Stone, 15));
        Assert.Equal(17, Inventory.GetTotalAmount(Stone));
        Assert.True(Inventory.ConsumeItem(Stone, 17));
        Assert.Equal(0, Inventory.CountBusySlots());

        for (int i = 0; i < 19; i++)
            Inventory.AddItem(new Item(Rifle, 1));
        Inventory.AddItem(new Item(Pistol, 1));
        Assert.True(Inventory.AddItemEx(new Item(Rifle, 1)).IsEmpty());
        Assert.Equal((20L, 0L, 27L), (Inventory.GetTotalAmount(Rifle), Inventory.GetTotalAmount(Pistol), Inventory.GetTotalAmount(EnumStock.MONEY)));

        Inventory.Reset();
        for (int i = 0; i < 20; i++)
            Inventory.AddItem(Item.MakeReserved());
        Assert.Equal(1, Inventory.AddItemEx(new Item(Rifle, 1)).Amount);
    }

    [Fact]
    public void A_slot_dropped_on_another_stacks_or_changes_places()
    {
        using var host = new ModelHost();
        var chest = new Inventory { TotalSlots = 3 };
        chest.SetItem(new(0, true), new Item(Stone, 6));
        chest.SetItem(new(1, true), new Item(Stone, 7));
        chest.SwapOrStack(0, 1);
        Assert.Equal((3L, 10L), (chest.GetSlot(0).Amount, chest.GetSlot(1).Amount));
        Inventory.AddItem(new Item(Rifle, 1));
        Inventory.SwapOrStack(Inventory, 0, chest, 1);
        Assert.Equal((Stone, Rifle), (Inventory.GetSlot(0).ProtoId, chest.GetSlot(1).ProtoId));
        chest.SwapOrStack(1, 3);
        chest.SwapOrStack(1, 2);
        Assert.Equal((0u, Rifle), (chest.GetSlot(1).ProtoId, chest.GetSlot(2).ProtoId));
    }

    [Theory]
    [InlineData(0, 1, Money, 0)]        // the first day does not wait
    [InlineData(1, 23, 0, 1)]
    [InlineData(1, 30, Stone, 1)]
    [InlineData(1, 49, 0, 0)]           // too late: from the beginning
    public void A_daily_reward_waits_a_day_and_is_lost_after_another(uint day, int hoursAway, uint expected, int dayAfter)
    {
        using var host = new ModelHost();
        ConfDailyRewardDay Gives(uint unique, uint reserve) => new()
        {
            items = new() { uniqueItems = [new() { item = new() { proto_id = unique, amount = 1 } }], reserveItem = new() { item = new() { proto_id = reserve, amount = 1 } } },
        };
        Inventory.AddItem(new Item(Relic, 1));
        var saved = new DataGame();
        var began = DateTime.Now.AddHours(-hoursAway);
        saved.timeRewards.daily = new() { dayIndex = day, lastEntryTime = Text(began), nextRewardTime = Text(began.AddDays(1)) };
        var reward = new DailyReward(new() { days = [Gives(Money, Stone), Gives(Relic, Stone)] });
        reward.Load(saved);
        Assert.False(reward.IsAvailable);
        NetTime.Instance.IsAvailable.Value = true;
        Assert.Equal(expected != 0, reward.TryGetReward(out var given));
        Assert.Equal((expected, dayAfter), (given?.item.proto_id ?? 0, reward.DayIndex));

        static string Text(DateTime time) => time.ToString(System.Globalization.CultureInfo.InvariantCulture);
    }

    [Fact]
    public void Items_of_older_design_data_are_left_out_with_a_line()
    {
        DataGame saved;
        using (new ModelHost())
        {
            Load(new());
            var rifle = new Item(Rifle, 1);
            rifle.SetAffixes([new(Affix, 0, 0)]);
            foreach (var item in new[] { rifle, new(Helmet, 1), new(Stone, 3), new(Money, 4) })
                Inventory.AddItem(item);
            Equipment.EquipFromInventory(Inventory.GetAllItems().Find(item => item.ProtoId == Helmet), Inventory);
            Save.Progress.EnsureLocation(Location + 2);
            saved = Saved();
        }
        using (new ModelHost(Affix, Helmet, Stone, Location + 2, Level))
        {
            var lines = new List<string>();
            Log.OnInfo = lines.Add;
            Load(saved);
            Log.OnInfo = null;
            Assert.Equal(0, Inventory.GetAllItems().Find(item => item.ProtoId == Rifle).Affixes.Length);
            Assert.Equal(4, Inventory.GetTotalAmount(EnumStock.MONEY));
            Assert.Equal(4, lines.Count(line => line.Contains("any more") || line.Contains("no longer")));
        }
    }

    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    public void No_item_is_lost_or_doubled_whatever_the_player_does(int seed)
    {
        using var host = new ModelHost();
        Load(new());
        var random = new Random(seed);
        uint[] kinds = [Pistol, Rifle, Helmet, Relic, Stone];
        var owned = kinds.ToDictionary(kind => kind, Owned);
        long money = 0;
        for (int step = 0; step < 4000; step++)
        {
            uint kind = kinds[random.Next(kinds.Length)];
            var held = Inventory.GetAllItems().Where(item => !item.IsReserved() && item.RequiresSlot()).ToList();
            var some = held.Count > 0 ? held[random.Next(held.Count)] : default;
            var slot = Equipment.Slots[random.Next(1, Equipment.Slots.Count)];
            switch (random.Next(6))
            {
                case 0 when Inventory.CountBusySlots() < 17:
                    bool fits = kind != Relic || Inventory.GetTotalAmount(Relic) == 0;
                    Inventory.AddItem(new Item(kind, 1) { Color = (EnumColorMarkType)random.Next(3) });
                    owned[kind] += fits ? 1 : 0;
                    break;
                case 1 when some.IsValid():
                    money += some.GetSellCost();
                    owned[some.ProtoId] -= some.Amount;
                    Assert.True(Inventory.SellSlot(some));
                    break;
                case 2 when some.Equipment != null && Equipment.CanEquipOnSlot(some, slot):
                    Assert.True(Equipment.EquipFromInventory(some, slot, Inventory));
                    break;
                case 3:
                    Assert.Equal(slot.Occupied, Equipment.UnequipToInventory(slot, Inventory));
                    break;
                case 4:
                    Inventory.Swap(random.Next(-1, 21), random.Next(-1, 21));
                    break;
                case 5 when step % 50 == 0:
                    G.Character.Load(Saved());
                    break;
            }
            Assert.All(kinds, each => Assert.Equal((step, each, owned[each]), (step, each, Owned(each))));
            Assert.Equal(money, Inventory.GetTotalAmount(EnumStock.MONEY));
            Assert.Equal(Equipment.Slots.Count(worn => worn.Occupied && worn.Item.RequiresSlot()), Inventory.GetTotalAmount(Item.RESERVED_SLOT_ID));
        }

        static long Owned(uint kind) => Inventory.GetTotalAmount(kind) + Equipment.Slots.Sum(slot => slot.Item.ProtoId == kind ? slot.Item.Amount : 0);
    }
}
