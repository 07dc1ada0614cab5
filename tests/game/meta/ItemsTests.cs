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
    public void Items_equipment_and_the_profile_level_are_the_same_after_saving_and_loading()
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
            Assert.False(Equipment.EquipFromInventory(rifle, EnumUnitEquipmentSlot.WEAPON_2, Inventory));      // a second tap on the same item must do nothing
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
        Assert.Equal((276, 27u), (pistol.CalculatePower(), pistol.GetSellCost()));
        pistol.SetAffixes([new(Affix, EnumItemQuality.COMMON, 0)]);
        Assert.Equal(33, StatsHelper.GetPlayerWeaponDps(pistol));
        pistol.SetCraftLevel(40);       // the tables end at a lower upgrade level, so their last rows are used
        Assert.Equal((44, 40u), (StatsHelper.GetPlayerWeaponDps(pistol), pistol.Affixes[0].Level));
        var helmet = new Item(Helmet, 1);
        helmet.SetAffixes([new(Affix, 0, 0), new(Affix, 0, 0)]);
        Assert.Equal((111, 11u, (20, 0)), (helmet.CalculatePower(), helmet.GetSellCost(), helmet.GetCurrentCraftPrice()));
        Assert.Equal((0, (0, 0)), (new Item(Money, 5).CalculatePower(), new Item(Money, 5).GetCurrentCraftPrice()));
        pistol.SetPower(25);
        Assert.Equal(2u, pistol.GetSellCost());
        var row = pistol.Weapon!.level_stats[0];
        row.damage_min = row.damage_max = 136;
        Assert.Equal((200, 285), (StatsHelper.GetPlayerWeaponDps(new(Pistol, 1)), new Item(Pistol, 1).CalculatePower()));
    }

    [Fact]
    public void Only_affixes_that_all_items_of_a_type_have_strengthen_the_cover()
    {
        using var host = new ModelHost();
        Load(new());
        G.Configs.Get<ConfAffix>(Affix).type = EnumModifier.HP_COVER_INCREASE;
        var helmet = new Item(Helmet, 1);
        helmet.SetAffixes([new(Affix, 0, 0)]);
        Equipment.Equip(helmet);
        Assert.Equal(50, StatsHelper.GetHpCoverTotal(Equipment));
        helmet.Equipment!.affixes.Add(Affix);
        Assert.Equal(75, StatsHelper.GetHpCoverTotal(Equipment));
    }

    [Fact]
    public void Similar_items_with_different_upgrades_are_not_mixed_up()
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
        Assert.True(Equipment.EquipFromInventory(better, Equipment.Slots[1], Inventory));
        Assert.True(Equipment.EquipFromInventory(better with { IsNew = true }, Equipment.Slots[1], Inventory));     // equips "crafted", because "better" is not in the inventory now
        Assert.True(Equipment.UnequipToInventory(Equipment.Slots[1], Inventory));
        Assert.Equal([0u, 0u, 1u], Inventory.GetAllItems().Select(item => item.CraftLevel).Order());
        Assert.True(Inventory.SellSlot(better));
        Assert.False(Inventory.SellSlot(better with { Amount = 2 }));
        Assert.Equal(1u, Inventory.GetAllItems().Find(item => item.Affixes.Length > 0).CraftLevel);
        Assert.Equal(better.GetSellCost(), Inventory.GetTotalAmount(EnumStock.MONEY));
    }

    [Fact]
    public void Stacks_fill_up_and_a_full_inventory_sells_its_weakest_item()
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
        Assert.True(Inventory.AddItemEx(new Item(Pistol, 1)).IsEmpty());       // rifles are not sold to make room, because the player could not buy them again
        Assert.Equal((20L, 1L, 21), (Inventory.GetTotalAmount(Rifle), Inventory.GetTotalAmount(Pistol), Inventory.TotalSlots));

        Inventory.Reset();
        var improved = new Item(Pistol, 1);
        improved.SetCraftLevel(1);
        Inventory.AddItem(improved);
        for (int i = 0; i < 20; i++)
            Inventory.AddItem(new Item(Rifle, 1));
        Assert.Equal(1, Inventory.GetTotalAmount(Pistol));                     // the player has paid for its improvement

        Inventory.Reset();
        for (int i = 0; i < 20; i++)
            Inventory.AddItem(Item.MakeReserved());
        Assert.Equal(1, Inventory.AddItemEx(new Item(Rifle, 1)).Amount);
    }

    [Fact]
    public void Moving_an_item_onto_another_stacks_or_swaps_them()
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
    [InlineData(0, 1, Money, 0)]        // the reward of the first day is available at once
    [InlineData(1, 23, 0, 1)]
    [InlineData(1, 30, Stone, 1)]
    [InlineData(1, 49, 0, 0)]           // too late: the rewards start again with the first day
    public void A_daily_reward_is_available_after_one_day_and_lost_after_two(uint day, int hoursAway, uint expected, int dayAfter)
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
    public void Items_that_the_design_data_do_not_contain_any_more_are_dropped_and_logged()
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
            Assert.Equal(4, lines.Count(line => line.Contains("any more") || line.Contains("kept as it was")));
            Assert.Equal(1, Inventory.GetTotalAmount(Item.RESERVED_SLOT_ID));       // one inventory slot stays reserved for the equipped pistol, and none for the removed helmet
        }
    }

    [Fact]
    public void A_loaded_player_always_has_a_body_and_a_weapon()
    {
        DataGame saved;
        using (new ModelHost())
        {
            Load(new());
            Inventory.AddItem(new Item(Rifle, 1));
            Assert.True(Equipment.EquipFromInventory(new Item(Rifle, 1), Equipment.Slots[1], Inventory));
            Assert.True(Inventory.SellSlot(new Item(Pistol, 1)));
            saved = Saved();
            saved.items.RemoveAll(item => item.protoId == Body);
            saved.items.Add(new() { protoId = Money, amount = 5, list = (uint)EnumItemList.EQUIP });
        }
        using (new ModelHost(Rifle))
        {
            Load(saved);
            Assert.Equal([Body, Pistol], Equipment.Slots.Where(slot => slot.Occupied).Select(slot => slot.Item.ProtoId));
            Assert.Equal((1, 27), (Inventory.GetTotalAmount(Item.RESERVED_SLOT_ID), Inventory.GetTotalAmount(EnumStock.MONEY)));
        }
    }

    [Fact]
    public void Invalid_values_of_a_saved_item_are_corrected()
    {
        using var host = new ModelHost();
        const uint much = uint.MaxValue - 5;
        var item = Item.Load(new() { protoId = Stone, amount = much, level = much, craft_level = much, grade = (EnumItemQuality)77, color_mark = (EnumColorMarkType)(-3) }, false);
        Assert.Equal((10L, 0u, 5u, EnumItemQuality.COMMON, EnumColorMarkType.NONE), (item.Amount, item.Level, item.CraftLevel, item.Grade, item.Color));
        const uint slots = 20, soldSlots = 1, stonesInSlot = 10;        // a full inventory sells the content of one slot to make room
        Assert.Equal(much - (slots + soldSlots) * stonesInSlot, Inventory.AddItemEx(new Item(Stone, much)).Amount);
    }

    [Fact]
    public void A_helmet_cannot_be_put_into_a_weapon_slot()
    {
        using var host = new ModelHost();
        Load(new());
        var unit = new ecs.EquipmentData { Equipment = Equipment };
        unit.InitWeaponDates();
        Assert.Throws<Exception>(() => unit.EquipOnSlot(new Item(Helmet, 1), EnumUnitEquipmentSlot.WEAPON_1));
        Assert.Equal(Pistol, Equipment.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).ProtoId);
        unit.EquipOnSlot(new Item(Helmet, 1), EnumUnitEquipmentSlot.HEAD);
        Assert.Equal([Pistol], unit.GetEquippedWeaponsData().Select(data => data.Item.ProtoId));
    }

    [Fact]
    public void Energy_still_returns_after_the_clock_was_set_back()
    {
        using var host = new ModelHost();
        Load(new());
        var energy = G.Character.EnergyRegeneration;
        energy.TimerStartTime = DateTime.UtcNow.AddDays(3);
        var routine = energy.UpdateRoutine();
        routine.MoveNext();
        routine.MoveNext();
        Assert.InRange(energy.PassedTime, TimeSpan.Zero, TimeSpan.FromSeconds(1));
        Assert.InRange(energy.TimerStartTime, DateTime.UtcNow.AddSeconds(-1), DateTime.UtcNow);
    }

    [Fact]
    public void Energy_returns_while_the_computer_sleeps()
    {
        using var host = new ModelHost();
        Load(new());
        EnergyHelper.DecreaseCurrentEnergy(EnergyHelper.GetCurrentEnergy());
        var energy = G.Character.EnergyRegeneration;
        energy.TimerStartTime = DateTime.UtcNow.AddSeconds(-4.5 * EnergyHelper.GetEnergyRegenInterval());
        var routine = energy.UpdateRoutine();
        routine.MoveNext();
        routine.MoveNext();
        Assert.Equal(4u, EnergyHelper.GetCurrentEnergy());
    }

    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    public void Random_actions_of_the_player_neither_lose_nor_double_an_item(int seed)
    {
        using var host = new ModelHost();
        Load(new());
        var random = new Random(seed);
        uint[] kinds = [Pistol, Rifle, Helmet, Relic, Stone];
        long money = 2000, tokens = 100;
        Inventory.AddItem(new Item(Money, money));
        Inventory.AddItem(new Item(Token, tokens));
        var owned = Owned();
        for (int step = 0; step < 4000; step++)
        {
            uint kind = kinds[random.Next(kinds.Length)];
            var held = Inventory.GetAllItems().Where(item => !item.IsReserved() && item.RequiresSlot()).ToList();
            var some = held.Count > 0 ? held[random.Next(held.Count)] : default;
            var slot = Equipment.Slots[random.Next(1, Equipment.Slots.Count)];
            switch (random.Next(8))
            {
                case 0 when Inventory.CountBusySlots() < 17:
                    var found = kind == Stone ? new Item(Stone, 1) : RandomItem(kind, random);
                    if (kind != Relic || Inventory.GetTotalAmount(found) == 0)
                        owned.Add(Describe(found));
                    Inventory.AddItem(found);
                    break;
                case 1 when some.IsValid():
                    money += some.GetSellCost();
                    for (int i = 0; i < some.Amount; i++)
                        Assert.True(owned.Remove(Describe(some)));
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
                // Saves and loads the game if the player has equipped a weapon. Otherwise, loading would give him a new one.
                case 5 when step % 50 == 0 && Equipment.Slots.Exists(worn => worn.Item.Weapon != null):
                    Load(Saved());
                    break;
                case 6 or 7 when some.Equipment != null || slot.Occupied:
                    bool isWorn = slot.Occupied, isFree = random.Next(3) == 0;
                    var item = isWorn ? slot.Item : some;
                    var (cost, resource) = isFree ? (0, 0) : item.GetCurrentCraftPrice();
                    bool can = !item.IsMaxCraftLevel() && cost <= money && resource <= tokens;
                    string before = Describe(item);
                    Assert.Equal(can, G.Character.Improve(ref item, isWorn, isFree));
                    if (can)
                    {
                        (money, tokens) = (money - cost, tokens - resource);
                        Assert.True(owned.Remove(before));
                        owned.Add(Describe(item));
                    }
                    break;
            }
            Assert.Equal((step, string.Join('\n', owned.Order())), (step, string.Join('\n', Owned().Order())));
            Assert.Equal((money, tokens), (Inventory.GetTotalAmount(EnumStock.MONEY), Inventory.GetTotalAmount(Token)));
            Assert.Equal(Equipment.Slots.Count(worn => worn.Occupied && worn.Item.RequiresSlot()), Inventory.GetTotalAmount(Item.RESERVED_SLOT_ID));
        }

        static Item RandomItem(uint kind, Random random)
        {
            var item = new Item(kind, 1) { Color = (EnumColorMarkType)random.Next(3), Grade = random.Next(2) == 0 ? EnumItemQuality.RARE : EnumItemQuality.COMMON };
            if (random.Next(2) == 0)
                item.SetAffixes([new(Affix, item.Grade, (uint)random.Next(2))]);
            return item;
        }

        static string Describe(Item item) =>
            $"{item.ProtoId} {item.Grade} {item.Color} {item.CraftLevel} {string.Join(',', item.Affixes.ToArray().Select(affix => $"{affix.ID}/{affix.Level}"))}";

        static List<string> Owned() => [.. Inventory.GetAllItems().Where(item => item.RequiresSlot() && !item.IsReserved())
            .Concat(Equipment.Slots.Select(slot => slot.Item).Where(item => item.RequiresSlot()))
            .SelectMany(item => Enumerable.Repeat(Describe(item), (int)item.Amount))];
    }
}
