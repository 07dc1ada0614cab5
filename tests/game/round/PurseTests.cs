using Korvel.Autogen;
using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>Coins come from fights. Whoever turns them into things, and those into coins again, has fewer at the end.</summary>
public class PurseTests
{
    static long Coins => G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);

    [Fact]
    public void Nothing_that_coins_buy_gives_back_as_many()
    {
        using var driver = new GameDriver();
        driver.Press("GDPRWindow", "Card/Accept");
        driver.Until("the menu", 10, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
        var trades = new List<(string What, double Price, double Back)>();

        foreach (var offer in G.Configs.All<ConfMarketOffer>().Where(static offer => offer.price.amount > 0))
            trades.Add(($"the offer {offer.strid}", offer.price.amount, LootSpawn.Create(offer.offer).GetSellCost()));

        // Energy becomes what levels give that play themselves. The best of many rounds is the best there is.
        var energy = G.Configs.Get<ConfAddEnergy>("@add_energy_parameters");
        foreach (var location in WorldNavigator.Locations)
        {
            double cost = WorldNavigator.Levels.Skip((int)location.start_level_index).Take((int)(location.finish_level_index - location.start_level_index + 1)).Min(static level => level.energy_cost);
            var sheet = G.Configs.Get<ConfLootSheet>(location.auto_loot_table);
            double best = Enumerable.Range(0, 2000).Max(_ => LootHelper.GenerateLoot(sheet).Sum(BackFrom));
            trades.Add(($"energy for {location.strid}", energy.hard_price.amount * cost / energy.energy_for_hard_amount, best));
        }

        // An improved thing sells for more: by less than the improvement cost, whatever it is.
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
                        trades.Add(($"improvement {item.CraftLevel} of {proto.strid}, {grade.quality}", price, item.GetSellCost() - (double)before));
                    }
                }
        Assert.DoesNotContain(trades, static trade => trade.Back >= trade.Price);

        // And what the menu's LOOT gives is that sheet, ten times in a row.
        var (place, played) = (WorldNavigator.Locations[^1], WorldNavigator.Levels[^1]);
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.ENERGY, 50));
        long had = Coins;
        uint ready = EnergyHelper.GetCurrentEnergy();
        GameEventsService.MakeEvent("Level_AutoPlay", quill.Val.NewInt(G.VM, 10), quill.Val.NewInt(G.VM, place.id), quill.Val.NewInt(G.VM, played.id));
        driver.Until("what it gave", 10, static () => GameDriver.Sees("RewardOpenWindow"));
        Assert.Equal(ready - 10 * played.energy_cost, EnergyHelper.GetCurrentEnergy());
        Assert.InRange(Coins - had, 1, 10 * played.energy_cost * energy.hard_price.amount / energy.energy_for_hard_amount - 1);

        double BackFrom(Item item) => item.ProtoId switch
        {
            (uint)EnumStock.MONEY => item.Amount,
            (uint)EnumStock.ENERGY => item.Amount * (double)energy.hard_price.amount / energy.energy_for_hard_amount,
            Character.EXP_CONFIG => double.PositiveInfinity,        // the next level of the profile pays, and fills up the energy
            _ => item.GetSellCost(),
        };
    }
}
