using Korvel.Autogen;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>The player must not earn coins by trading: whatever he buys, he can sell only for less.</summary>
public class TradeTests
{
    static long Coins => G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);

    [Fact]
    public void Nothing_can_be_sold_for_as_many_coins_as_it_costs()
    {
        using var driver = new GameDriver();
        driver.Press("GDPRWindow", "Card/Accept");
        driver.Until("the menu", 10, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
        var trades = new List<(string What, double Price, double Back)>();

        foreach (var offer in G.Configs.All<ConfMarketOffer>().Where(static offer => offer.price.amount > 0))
            trades.Add(($"the offer {offer.strid}", offer.price.amount, LootSpawn.Create(offer.offer).GetSellCost()));

        // The player can pay energy to get the loot of a level that he has won before. Then he can sell this loot.
        const int Rounds = 2000;
        var energy = G.Configs.Get<ConfAddEnergy>("@add_energy_parameters");
        double EnergyPrice(double amount) => energy.hard_price.amount * amount / energy.energy_for_hard_amount;
        foreach (var level in WorldNavigator.Levels)
        {
            var sheet = G.Configs.Get<ConfLootSheet>(level.reward_loot_table);
            trades.Add(($"energy for {level.strid}", EnergyPrice(level.energy_cost), Enumerable.Range(0, Rounds).Sum(_ => LootHelper.GenerateLoot(sheet).Sum(SellingPrice)) / Rounds));
        }

        // An upgrade raises the price at which an item can be sold, but by less than the upgrade cost.
        var grades = ItemHelper.GetGradesInfo().grades_info;
        foreach (var proto in G.Configs.All<ProtoEquipment>().Where(static proto => proto is ProtoWeapon or ProtoOutfitEquipment && proto.upgrade_resource != 0))
            foreach (var grade in grades)
                for (uint level = 0; level <= 10; level += 5)
                {
                    var item = LootSpawn.Create(proto.id, 1);
                    (item.Level, item.Grade) = (level, grade.quality);
                    item.SetAffixes([.. Enumerable.Repeat(new AffixInfo(G.Configs.Get<ConfAffix>("@affixes/tough").id, grade.quality, level), 3)]);
                    while (!item.IsMaxCraftLevel())
                    {
                        var (price, before) = (item.GetCurrentCraftPrice().Money, item.GetSellCost());
                        item.SetCraftLevel(item.CraftLevel + 1);
                        trades.Add(($"upgrade {item.CraftLevel} of {proto.strid}, {grade.quality}", price, item.GetSellCost() - (double)before));
                    }
                }
        Assert.DoesNotContain(trades, static trade => trade.Back >= trade.Price);

        // The player can get the loot of ten victories at once, without a fight. It has to contain as many coins as ten real victories.
        var (place, played) = (WorldNavigator.Locations[^1], WorldNavigator.Levels[^1]);
        G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, 1_000_000));
        G.Character.UpdateProfileLevel();               // to the highest profile level, so that the player gets no coins for reaching new levels
        EnergyHelper.DecreaseCurrentEnergy(EnergyHelper.GetCurrentEnergy() - 10 * played.energy_cost);
        long had = Coins;
        GameEventsService.MakeEvent("Level_AutoPlay", quill.Val.NewInt(G.VM, 10), quill.Val.NewInt(G.VM, place.id), quill.Val.NewInt(G.VM, played.id));
        driver.Until("the loot", 10, static () => GameDriver.Sees("RewardOpenWindow"));
        var (least, most) = LootHelper.GetPossibleLoot(G.Configs.Get<ConfLootSheet>(played.reward_loot_table)).Find(static possible => possible.Most.ProtoId == (uint)EnumStock.MONEY);
        Assert.InRange(Coins - had, 10 * least.Amount, 10 * most.Amount);

        double SellingPrice(Item item) => item.ProtoId switch
        {
            (uint)EnumStock.MONEY => item.Amount,
            (uint)EnumStock.ENERGY => EnergyPrice(item.Amount),
            Character.EXP_CONFIG => 0,          // experience has no value for a player at the highest profile level
            _ => item.GetSellCost(),
        };
    }
}
