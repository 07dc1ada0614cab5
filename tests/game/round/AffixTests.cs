using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Affixes (extra effects of items), boosters and colored weapons in a fight.</summary>
public class AffixTests
{
    [Fact]
    public void Affixes_of_clothes_work_in_fights()
    {
        using var driver = new GameDriver { Prepare = static () => WearVestWith("deft", "sharp", "roomy", "vivid", "brisk", "lively") };
        Assert.True(driver.Begin(1));
        driver.Until("the player is in cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        var weapon = GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity;
        var stats = G.Configs.Get<ProtoWeapon>("@weapons/rifle/tier_1").tech_stats;
        Assert.Equal(28, weapon.Get<ecs.WeaponClip>().Max);                             // 24 bullets and 20 % more, rounded down
        Assert.Equal(stats.shot_duration * 0.98f, weapon.Get<ecs.FireRateProgress>().Max, 0.0001f);
        Assert.Equal(stats.duration_reload * 0.97f, weapon.Get<ecs.ReloadingProgress>().Max, 0.0001f);
        Assert.Equal(0.54f, StatsHelper.GetMultiplierDamageHeadTotal(weapon), 0.0001f);
        Assert.Equal(0.55f, StatsHelper.GetMultiplierDamageElementTotal(weapon), 0.0001f);
        Assert.Equal(0.25f / 0.95f, GameDriver.Unit.Get<ecs.StaminaRestore>().per_sec, 0.0001f);
    }

    /// <summary>The vest's affix "roomy" also enlarges the magazines of borrowed weapons.</summary>
    [Theory]
    [InlineData(false, "@weapons/chain_gun", "96 / 96")]
    [InlineData(true, "@weapons/rifle/tier_1", "28 / 28")]
    public void Borrowed_weapons_start_with_a_full_magazine(bool isLent, string weapon, string shown)
    {
        using var driver = new GameDriver(scene: isLent ? null : new("thing-gun", "level.Level")) { Prepare = static () => WearVestWith("roomy") };
        if (isLent)
            driver.BeginOperation("HoldTheMast");
        else
            driver.Begin(1);
        driver.Until("the player holds the weapon", 15, () => GameDriver.State(GameDriver.Unit) == "cover" && Held().Get<ecs.Weapon>().Proto!.strid == weapon);
        driver.Wait(0.1f);
        Assert.Equal(shown, ShownBullets());
        driver.ComeOut();
        driver.Until("a shot", 2, static () => !Held().Get<ecs.WeaponClip>().IsFull);
        driver.Hide();
        driver.Until("the magazine is full again", 8, static () => Held().Get<ecs.WeaponClip>().IsFull, GameDriver.Heal);
        Assert.Equal(shown, ShownBullets());

        static Entity Held() => GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity;
    }

    [Fact]
    public void Double_load_doubles_the_magazine_and_speeds_up_fire_for_ten_seconds()
    {
        using var driver = new GameDriver
        {
            Prepare = static () => G.Character.Inventory.AddItem(new Item(G.Configs.Get<ConfBooster>("@boosters/double").id, 3)),
        };
        Assert.True(driver.Begin(1));
        driver.Until("the player is in cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        var weapon = GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity;
        float usual = weapon.Get<ecs.FireRateProgress>().Max;
        Touch();
        driver.Wait(0.2f);
        Assert.Equal((48, 48), (weapon.Get<ecs.WeaponClip>().Current, weapon.Get<ecs.WeaponClip>().Max));
        Assert.Equal("48 / 48", ShownBullets());
        Assert.Equal(usual / 1.3f, weapon.Get<ecs.FireRateProgress>().Max, 0.0001f);
        Assert.Equal(usual / 1.3f, StatsHelper.GetTotalFirerate(weapon), 0.0001f);
        driver.Until("the booster ends", 10.2f, () => weapon.Get<ecs.WeaponClip>().Max == 24, GameDriver.Heal);
        Assert.Equal(usual, weapon.Get<ecs.FireRateProgress>().Max, 0.0001f);
        Assert.Equal("24 / 24", ShownBullets());

        int booster = (int)G.Configs.Get<ConfBooster>("@boosters/double").id;
        GameEventsService.MakeEvent("BoosterActivated", booster);
        GameEventsService.MakeEvent("BoosterActivated", booster);           // two taps in one frame use only one booster
        driver.Wait(0.2f);
        Touch();                                                            // a tap while the booster still works must not use another one
        Assert.Equal((48, 1), (weapon.Get<ecs.WeaponClip>().Max, G.Character.Inventory.GetTotalAmount((uint)booster)));

        void Touch() => driver.Touch(UI.GetWindow<BoostersWindow>()!.GetComponentsInChildren<BoosterView>()[0].GetComponentInChildren<Button>()!.Transform);
    }

    [Fact]
    public void Colored_weapons_come_from_the_season_and_with_the_first_colored_enemies()
    {
        using var driver = new GameDriver();
        driver.Press("GDPRWindow", "Card/Accept");
        driver.Until("the menu", 10, static () => GameDriver.Sees("MainWindow"));
        var rewards = G.Configs.Get<ConfBattlePass>("@battle_passes/cold_harbour").tiers.ConvertAll(static tier => Season.Make(tier.pass_reward));
        Assert.Equal((EnumColorMarkType.BLUE, EnumItemQuality.LEGENDARY), (rewards[9].Color, rewards[9].Grade));
        Assert.Equal((3, EnumItemQuality.LEGENDARY), (rewards[19].Affixes.Length, rewards[19].Grade));

        // The last reward of a season has to be stronger than anything that levels give.
        foreach (string season in new[] { "low_sun", "high_water" })
        {
            var prize = Season.Make(G.Configs.Get<ConfBattlePass>("@battle_passes/" + season).tiers[^1], isFree: false);
            var found = new Item(G.Configs.Get<ProtoEquipment>(prize.Equipment!.strid.Replace("season", "tier_3", StringComparison.Ordinal)).id, 1) { Level = 6 };
            found.SetCraftLevel(5);
            Assert.True(StatsHelper.CalculateEquipmentPower(prize) > StatsHelper.CalculateEquipmentPower(found));
        }

        var first = Assert.Single(new LootGenerator(G.Configs.Get<ConfLootSheet>("@loot/first_color")).GetLoots());
        Assert.Equal(("@weapons/pistol/tier_2", EnumColorMarkType.BLUE, 3u), (first.Weapon!.strid, first.Color, first.Level));
    }

    static string ShownBullets() => GameDriver.Text("PlayerWindow", "Weapons/Strip/WeaponItemView1/Numbers/Count") + " "
        + GameDriver.Text("PlayerWindow", "Weapons/Strip/WeaponItemView1/Chosen/Magazine");

    static void WearVestWith(params string[] affixes)
    {
        var vest = LootSpawn.Create(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1").id, 1);
        vest.SetAffixes([.. affixes.Select(static name => new AffixInfo(G.Configs.Get<ConfAffix>($"@affixes/{name}").id, EnumItemQuality.COMMON, 0))]);
        G.Character.Equipment.EquipInSlot(vest, EnumUnitEquipmentSlot.BODY);
    }
}
