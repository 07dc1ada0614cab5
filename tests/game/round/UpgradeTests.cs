using Korvel.Autogen;
using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

/// <summary>Market upgrades (for all weapons of a type), upgrades of single items, and their effect in a fight.</summary>
public class UpgradeTests
{
    [Fact]
    public void Market_upgrades_improve_damage_and_reloading_as_much_as_the_market_shows()
    {
        const string Improve = "Pages/Content/Market/Upgrade/";
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        var pistol = G.Configs.Get<ProtoWeapon>("@weapons/pistol/tier_1");
        pistol.level_stats.ForEach(static row => (row.damage_min, row.damage_max) = (21, 21));
        pistol.tech_stats.shot_crit_chance = 0;
        foreach (var level in G.Configs.Get<ConfItemStats>("@upgrades/pistol").levels.Take(1..4))
            G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, level.price[0].amount));

        driver.Press("MainWindow", "Menu/Market");
        driver.Wait(1.5f);
        Assert.Equal("21", GameDriver.Text("MainWindow", Improve + "Stats/UpgradeStat(Clone)/Value"));
        for (int i = 0; i < 3; i++)
            driver.Press("MainWindow", Improve + "Buy/Button");
        Assert.Equal("30", GameDriver.Text("MainWindow", Improve + "Stats/UpgradeStat(Clone)/Value"));
        Assert.Equal(0, G.Character.Inventory.GetTotalAmount(EnumStock.MONEY));

        driver.Press("MainWindow", "Menu/Campaign");
        driver.Wait(1);
        driver.Play();
        driver.Press("PlayerWindow", "Weapons/Strip/WeaponItemView2");
        var hurt = new FilterQuery().With<ecs.LastDamageData>().Without<ecs.IsPlayerControlTag>().In(GameDriver.Level);
        var hits = new HashSet<float>();
        driver.Until("one hit at a body and one at a head", 90, () => hits.Count == 2, () =>
        {
            foreach (var enemy in hurt)
                hits.Add(MathF.Round(enemy.Get<ecs.LastDamageData>().Data.Amount, 1));
            driver.Fight(hits.Count == 0 ? "Head" : "Hips");
        });
        Assert.Equal([30f, 45f], hits.Order());
        Assert.Equal(1, GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.ReloadingProgress>().Max, 0.01f);
    }

    [Fact]
    public void The_first_upgrade_is_free_and_the_second_is_not()
    {
        using var driver = new GameDriver();
        CompleteGameTests.Begin(driver);
        Save.Progress.SetCompleted(WorldNavigator.GetFirstLocation(), WorldNavigator.Levels[0].id, true);
        Save.Tutorial.AddCompleted("Arsenal");
        G.Character.Inventory.AddItem(LootSpawn.Create(G.Configs.Get<ConfBase>("@outfits/vest/tier_1").id, 1));
        driver.Press("MainWindow", "Menu/Arsenal");
        driver.Wait(1.5f);
        driver.Press("MainWindow", "Pages/Content/Arsenal/Items/List/Grid/InventoryItem_0/Cell");
        driver.Press("MainWindow", "Pages/Content/Arsenal/Chosen/InventoryItem_0/Selection/Info");
        driver.Wait(0.5f);
        driver.Press("ItemInfoWindow", "Card/Equip");                     // putting on the vest must not use up the free upgrade
        driver.Wait(1);
        Assert.False(G.Character.Equipment.IsSlotEmpty(EnumUnitEquipmentSlot.BODY));
        for (uint time = 1; time <= 2; time++)
        {
            driver.Press("MainWindow", "Pages/Content/Arsenal/Pistol/Item/Cell");
            driver.Press("MainWindow", "Pages/Content/Arsenal/Chosen/Item/Selection/Info");
            driver.Wait(0.5f);
            driver.Touch(GameDriver.Find("ItemInfoWindow", "Card/Upgrade"));
            driver.Wait(1);
            Assert.Equal(1u, G.Character.Equipment.GetSlotItem(EnumUnitEquipmentSlot.WEAPON_1).CraftLevel);        // the player cannot pay for the second upgrade
            driver.Press("ItemInfoWindow", "Card/Close");
            driver.Wait(0.5f);
        }
    }

    [Fact]
    public void The_market_upgrade_table_starts_with_the_real_values_of_each_weapon()
    {
        using var stage = new WindowStage();
        var tables = G.Configs.Get<ConfGameUpgrades>("@game_upgrades").all.Select(G.Configs.Get<ConfItemStats>).ToDictionary(static table => table.type);
        foreach (var offer in G.Configs.All<ConfMarketOffer>())
        {
            if (G.Configs.Get<ConfBase>(offer.offer.proto_id) is not ProtoWeapon weapon || !tables.TryGetValue(weapon.type, out var table))
                continue;
            var does = StatsHelper.GetWeaponFigures(LootSpawn.Create(weapon.id, 1));
            foreach (var shown in table.levels[0].stats)
            {
                float inFight = shown.type switch
                {
                    EnumStatType.DAMAGE => (does.DamageMin + does.DamageMax) / 2,
                    EnumStatType.RELOAD => does.ReloadDuration,
                    _ => 1 / (does.Magazine == 1 ? does.ShotDuration + does.ReloadDuration : does.ShotDuration),     // a weapon with a single bullet reloads after each shot
                };
                float value = shown.value + (weapon.upgrades_delta.Find(delta => delta.type == shown.type)?.value ?? 0);
                Assert.True(MathF.Abs(value / inFight - 1) < 0.05f, $"{weapon.strid}, {shown.type}: the table says {value}, a fight {inFight}; upgrades_delta has to contain the difference");
            }
        }
    }
}
