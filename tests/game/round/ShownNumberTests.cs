using System.Globalization;
using System.Text.RegularExpressions;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Tests whether the numbers that windows show for weapons and clothes are true in a fight.</summary>
public class ShownNumberTests
{
    static readonly string[] Helpful = ["tough", "deft", "keen", "roomy", "brisk"];

    static Equipment Worn => G.Character.Equipment;

    static IEnumerable<T> All<T>() where T : ProtoEquipment => G.Configs.GetList().Where(static entry => entry.Value == typeof(T))
        .Select(static entry => G.Configs.Get<T>(entry.Key)).Where(static proto => proto.upgrade_resource != 0 && proto.equipment_slot.Count > 0);

    /// <summary>Returns the item in all variants: each quality, with no upgrades or all of them, and with or without affixes.</summary>
    static IEnumerable<Item> Variants(ProtoEquipment proto) =>
        from grade in Enum.GetValues<EnumItemQuality>()
        from craft in new[] { 0, ItemHelper.GetMaxCraftLevelByQuality(grade) }
        from special in new[] { false, true }
        select Make(proto, grade, (uint)craft, special);

    static Item Make(ProtoEquipment proto, EnumItemQuality grade, uint craft, bool isSpecial)
    {
        var item = new Item(proto.id, 1) { Grade = grade };
        if (isSpecial)
            item.SetAffixes([.. Helpful.Select(name => new AffixInfo(G.Configs.Get<ConfAffix>("@affixes/" + name).id, grade, 0))]);
        item.SetCraftLevel(craft);
        return item;
    }

    static void SetMarketUpgrades(uint level)
    {
        foreach (uint table in G.Configs.Get<ConfGameUpgrades>("@game_upgrades").all)
            Save.Upgrades.SetLevel(table, level);
    }

    /// <summary>Returns the texts in the item window by their names, such as "Speed". "Main" is the damage of a weapon or the health from clothes.</summary>
    static Dictionary<string, string> Shown(Item item)
    {
        var view = UI.GetOrCreate<ItemInfoWindow>().GetComponentInChildren<ItemCharacteristicsInfoView>(inactive: true)!;
        view.Clear();
        view.Init(item);
        var rows = new Dictionary<string, string> { ["Main"] = ItemCharacteristicsInfoView.GetMainCharacteristic(item) };
        foreach (var row in view.GetComponentsInChildren<CharacteristicInfoBlock>(inactive: true))
            if (row.IsAlive() && row.GetComponentInChildren<Localize>(inactive: true)!.Term is var term && term.StartsWith("Characteristic/", StringComparison.Ordinal))
                rows[term["Characteristic/".Length..]] = row.Transform.Find("Value")!.GetComponent<Label>()!.Text;
        return rows;
    }

    static float Number(string text) => float.Parse(text, CultureInfo.InvariantCulture);

    /// <summary>Returns the numbers in a text, and then their values after the next upgrade. For "18 + 3", it returns 18 and 21.</summary>
    static float[] Numbers(string text)
    {
        var read = Regex.Matches(text, @"(\d+)(?: <[^>]+>\+ (\d+))?").ToList();
        return [.. read.Select(static number => Number(number.Groups[1].Value)), .. read.Select(static number => Number(number.Groups[1].Value) + Number("0" + number.Groups[2].Value))];
    }

    [Fact]
    public void Clothes_of_the_same_slot_and_level_give_nearly_the_same_health()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin(1));
        foreach (var alike in All<ProtoOutfitEquipment>().GroupBy(static piece => piece.equipment_slot[0]))
            for (int level = 3; level < 12; level++)
            {
                var given = alike.Select(piece => piece.level_stats.AtLevel((uint)level)!.hp).ToList();
                Assert.True(given.Max() <= given.Min() * 1.1f + 1, $"health of clothes for {alike.Key}, level {level}: {string.Join(' ', given)}");
            }
    }

    [Fact]
    public void Equipment_does_in_a_fight_what_windows_say()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin(1));
        driver.Until("the player is in cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        var faults = new List<string>();
        int cases = 0;
        var spot = new SceneObject("Spot").Transform;
        var clothes = Make(G.Configs.Get<ProtoEquipment>("@outfits/gloves/tier_1"), EnumItemQuality.RARE, 0, isSpecial: true);
        foreach (uint improved in (uint[])[0, 3, 7])
        {
            SetMarketUpgrades(improved);
            foreach (var weapon in All<ProtoWeapon>())
                foreach (var item in Variants(weapon))
                {
                    if (cases % 2 == 0)
                        Worn.EquipInSlot(clothes, EnumUnitEquipmentSlot.GLOVES);
                    else
                        Worn.FindSlot(EnumUnitEquipmentSlot.GLOVES)!.Reset();
                    Worn.EquipInSlot(item, weapon.equipment_slot[0]);
                    Check(item);
                }
        }
        foreach (var piece in All<ProtoOutfitEquipment>())
            foreach (var item in Variants(piece))
            {
                Worn.FindSlot(piece.equipment_slot[0])!.Reset();
                int without = G.Character.GetTotalHealth();
                Worn.EquipInSlot(item, piece.equipment_slot[0]);
                int given = G.Character.GetTotalHealth() - without;
                Expect(item, "health", given, Numbers(Shown(item)["Main"])[0] + item.TryGetAffixValue(EnumModifier.HP_BOOST));
                Check(item);
            }
        Assert.True(faults.Count == 0, $"{faults.Count} of {cases} items\n" + string.Join('\n', faults.Take(30)));
        Assert.True(cases > 600);

        void Check(Item item)
        {
            cases++;
            var unit = Script_SpawnPlayer.SpawnPlayer(GameDriver.Level, spot, useStats: true, previewer: true);
            Expect(item, "the player's health", unit.Get<ecs.Health>().Max, G.Character.GetTotalHealth());
            if (item.Weapon is { } proto)
            {
                var weapon = UnitEntityCreator.CreateWeaponEntity(proto, unit, (int)item.GetEffectiveLevel(), null, isPlayerWeapon: true);
                driver.Step();                          // the weapon's script sets the values that are compared
                var shown = Shown(item);
                float[] damage = Numbers(shown["Main"]);
                Expect(item, "least damage", StatsHelper.GetShotDamageMin(weapon), damage[0], 1);
                Expect(item, "greatest damage", StatsHelper.GetShotDamageMax(weapon), damage[1], 1);
                Expect(item, "time between shots", weapon.Get<ecs.FireRateProgress>().Max, Number(shown["Speed"]), 0.006f);
                Expect(item, "time to reload", weapon.Get<ecs.ReloadingProgress>().Max, Number(shown["DurationReload"]), 0.006f);
                Expect(item, "critical chance", StatsHelper.GetShotCritChanceTotal(weapon) * 100, Number(shown["CritChance"]), 0.51f);
                Expect(item, "magazine", weapon.Get<ecs.WeaponClip>().Max, Number(shown["Magazine"]));
                Expect(item, "magazine in the list of weapons", weapon.Get<ecs.WeaponClip>().Max, unit.Get<ecs.EquipmentData>().GetWeaponDataForSlot(proto.equipment_slot[0]).Ammo);
                if (!item.IsMaxCraftLevel())
                {
                    var next = item;
                    next.SetCraftLevel(item.CraftLevel + 1);
                    float[] then = Numbers(Shown(next)["Main"]);
                    Expect(item, "least damage after the next upgrade", then[0], damage[2]);
                    Expect(item, "greatest damage after the next upgrade", then[1], damage[3]);
                }
                weapon.Destroy();
            }
            ecs.Integration.DestroyEntity(unit);
        }

        void Expect(Item item, string what, float real, float shown, float tolerance = 0.01f)
        {
            if (MathF.Abs(real - shown) > tolerance)
                faults.Add($"{item.Equipment!.strid} {item.Grade} +{item.CraftLevel}, {item.Affixes.Length} affixes: {what} is {real}, shown {shown}");
        }
    }

    /// <summary>Each upgrade needs its own row in level_stats. An upgrade without a row would change nothing.</summary>
    [Fact]
    public void Each_upgrade_of_a_season_reward_improves_it()
    {
        using var stage = new WindowStage();
        WindowStage.BeginCampaign();
        int steps = 0;
        foreach (var tier in G.Configs.All<ConfBattlePass>().SelectMany(static season => season.tiers))
            for (var item = Season.Make(tier, isFree: false); item.Equipment != null && !item.IsMaxCraftLevel(); steps++)
            {
                int before = Benefit(item);
                var special = AffixValues(item);
                item.SetCraftLevel(item.CraftLevel + 1);
                Assert.All(special.Zip(AffixValues(item)), static affix => Assert.True(affix.Second > affix.First));
                Assert.True(Benefit(item) > before, $"Upgrade {item.CraftLevel} of {item.Equipment!.strid} does nothing: its level_stats have no row {item.GetEffectiveLevel()}");
            }
        Assert.True(steps > 100);

        static int Benefit(Item item) => item.Weapon != null ? StatsHelper.GetPlayerWeaponDps(item, G.Character)
            : (int)(StatsHelper.GetOutfitHealth(item) + item.TryGetAffixValue(EnumModifier.HP_BOOST));

        static List<float> AffixValues(Item item) => [.. item.Affixes.ToArray().Select(static affix => affix.GetAffixModifier().value)];
    }

    /// <summary>Texts such as "50% more damage" have to agree with the scripts and tables that fights use.</summary>
    [Fact]
    public void Texts_about_the_medkit_freezing_and_colors_state_the_real_numbers()
    {
        using var driver = new GameDriver
        {
            Prepare = static () =>
            {
                Worn.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/belt/tier_1"));
                var rifle = G.Configs.Get<ProtoWeapon>("@weapons/rifle/tier_1");
                rifle.level_stats[0].damage_min = rifle.level_stats[0].damage_max = 10;
                rifle.tech_stats.shot_crit_chance = 0;
                rifle.tech_stats.shot_bullet = 5;        // a shot has several bullets, as with a shotgun
            },
        };
        Assert.True(driver.Begin(1));
        driver.Until("the player and an enemy are in cover", 30, static () => GameDriver.State(GameDriver.Unit) == "cover" && GameDriver.Enemies.Exists(static enemy => GameDriver.State(enemy) == "cover"));
        var player = GameDriver.Unit;
        float most = player.Get<ecs.Health>().Max, weak = most * 0.3f;
        player.Get<ecs.Health>().Current = weak;
        player.Get<ecs.Stamina>().current = 100;
        GameDriver.Use(G.Configs.Get<ProtoAbility>("@abilities/medkit"));
        driver.Wait(4);
        Assert.Equal(NumberInText("AbilitiesDescription/Medkit"), (player.Get<ecs.Health>().Current - weak) / most * 100, 0.5f);
        Assert.Equal(StatsHelper.MultiplierDamageElement * 100, NumberInText("Teach/Color"));

        Entity target = default;
        driver.Until("an enemy stands up", 30, () => target.IsAlive, () =>
            target = GameDriver.Enemies.Find(static enemy => GameDriver.IsSeen(enemy, "Chest") && GameDriver.State(enemy) == "fire"));
        Status("Stun");
        const float Whole = 10000;
        float aimed = 0;
        driver.Until("a whole shot hits the enemy", 20, () => aimed > 1 && target.Get<ecs.Health>().Current < Whole, () =>
        {
            player.Get<ecs.Health>().Current = most;
            driver.ComeOut();
            driver.AimAt(GameDriver.PartOf(target, "Chest"));
            if (aimed > 1)
                return;
            aimed += driver.Pace;
            if (aimed > 1)
                Status("Freeze");
            else
                (target.Get<ecs.Health>().Max, target.Get<ecs.Health>().Current) = (Whole, Whole);
        });
        float each = 10 * (1 + NumberInText("AbilitiesDescription/Cold") / 100);
        Assert.Equal(5, (Whole - target.Get<ecs.Health>().Current) / each, 0.01f);

        void Status(string what) =>
            new ConfQuill { module = "status", fn = "status." + what }.Execute(target.ToVal(G.VM), Val.NewFlt(G.VM, 20)).Release();

        static float NumberInText(string term) => Numbers(Localization.Translate(term))[0];
    }

    /// <summary>Compares random items for the same slot. In 95 of 100 pairs, the item with more health or damage per second must have more power.</summary>
    [Fact]
    public void Better_equipment_has_more_power()
    {
        using var stage = new WindowStage();
        WindowStage.BeginCampaign();
        var weapons = All<ProtoWeapon>().Where(static weapon => weapon.script.fn == "weapon.Player").ToList();
        string[] grades = ["common", "uncommon", "rare", "epic", "legend"];
        var things = new List<Item>();
        foreach (string sheet in (string[])["generate_item_any_", "tier_2_", "tier_3_"])
            for (int i = 0; i < 150; i++)
            {
                var made = G.Configs.Get<ConfLootSheet>($"@loot/generate_sheet/{sheet}{grades[i % grades.Length]}");
                var item = i % 3 == 0 ? new(weapons[Dice.Int(0, weapons.Count)].id, 1) { Level = (uint)Dice.Int(0, 15) } : new LootGenerator(made).GenerateEquipment(made, 0);
                item.SetCraftLevel((uint)Dice.Int(0, ItemHelper.GetMaxCraftLevelByQuality(item.Grade) + 1));
                things.Add(item);
            }
        var pairs = (from one in things from other in things
            where one.Equipment!.equipment_slot[0] == other.Equipment!.equipment_slot[0] && Worth(one) > Worth(other) * 1.05
            select one.CalculatePower() > other.CalculatePower()).ToList();
        Assert.True(pairs.Count > 5000);
        Assert.InRange(pairs.Average(static isRight => isRight ? 1 : 0), 0.95, 1);

        static double Worth(Item item) =>
            item.Weapon != null ? StatsHelper.GetWeaponFigures(item).Dps : StatsHelper.GetOutfitHealth(item) + item.TryGetAffixValue(EnumModifier.HP_BOOST);
    }

    /// <summary>Does not test weapons whose magazine holds a single bullet.</summary>
    [Fact]
    public void The_affix_for_larger_magazines_adds_at_least_one_bullet()
    {
        using var stage = new WindowStage();
        float least = G.Configs.Get<ConfAffix>("@affixes/roomy").affixes_info.Min(static row => row.value);
        foreach (int magazine in All<ProtoWeapon>().Select(static weapon => (int)weapon.tech_stats.magazine).Where(static magazine => magazine > 1))
            Assert.True(StatsHelper.GetMagazineTotal(magazine, least) > magazine);
    }

    [Fact]
    public void Continuous_fire_does_the_damage_per_second_that_windows_show()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin(1));
        driver.Until("the player is in cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        SetMarketUpgrades(7);
        var player = GameDriver.Unit;
        var faults = new List<string>();
        foreach (var proto in All<ProtoWeapon>().Where(static proto => proto.shoot_type == EnumWeaponShootType.ALWAYS && proto.strid.EndsWith("tier_1", StringComparison.Ordinal)))
        {
            var item = new Item(proto.id, 1);
            Worn.EquipInSlot(item, proto.equipment_slot[0]);
            var shown = Shown(item);
            var weapon = Call("Arm", player.ToVal(G.VM), Val.NewObj(G.VM, proto, (IType)G.VM.types.ResolveNamedByPath(nameof(ProtoWeapon))!), Val.NewInt(G.VM, (int)proto.equipment_slot[0]), Val.NewInt(G.VM, 0), Val.NewBool(G.VM, true));
            Call("Take", player.ToVal(G.VM), weapon.ToVal(G.VM));
            int fired = 0, left = weapon.Get<ecs.WeaponClip>().Current;
            Reload();
            double began = Clock.Time;
            fired = 0;
            Reload();
            float damage = (StatsHelper.GetShotDamageMin(weapon) + StatsHelper.GetShotDamageMax(weapon)) / 2 * (1 + StatsHelper.GetShotCritChanceTotal(weapon) * StatsHelper.GetMultiplierDamageCritTotal(weapon));
            float bullets = proto.shootType == EnumShootType.IN_A_ROW ? 1 : proto.tech_stats.shot_bullet;
            float real = fired * bullets * damage / (float)(Clock.Time - began);
            if (MathF.Abs(real / Number(shown["dps"]) - 1) > 0.04f)
                faults.Add($"{proto.strid}: {real} damage a second, shown {shown["dps"]}");

            void Reload() => driver.Until($"{proto.strid} is empty and full again", 30, IsFilled, StandAndFire);

            bool IsFilled()
            {
                int before = left;
                left = weapon.Get<ecs.WeaponClip>().Current;
                fired += Math.Max(0, before - left);
                return left > before;
            }

            void StandAndFire()
            {
                driver.ComeOut();
                player.Get<ecs.Health>().Current = player.Get<ecs.Health>().Max;
                foreach (var enemy in GameDriver.Enemies)
                    (enemy.Get<ecs.Health>().Max, enemy.Get<ecs.Health>().Current) = (1e9f, 1e9f);
            }
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));

        static Entity Call(string function, params ReadOnlySpan<Val> args)
        {
            var fiber = new ConfQuill { module = "unit", fn = "unit." + function }.Execute(args);
            var result = function == "Arm" ? ScriptValue.ToEntity(fiber.result.PopRelease()) : default;
            fiber.Release();
            return result;
        }
    }
}
