using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public class FightTests
{
    const float LongestLevel = 300;

    [Fact]
    public void Units_stay_out_of_walls_in_every_level_and_each_visible_hit_does_damage()
    {
        var faults = new List<string>();
        Parallel.ForEach(LevelList.Numbers, new() { MaxDegreeOfParallelism = 2 }, level =>
        {
            var (referee, watch) = (new Referee(), new BodyWatch());
            using (var driver = new GameDriver(seed: level))
            {
                driver.Begin(level);
                Host.Current.Draw = watch.Look;
                var person = new HumanBot(driver, level);
                for (float seconds = 0; GameDriver.Sees("PlayerWindow") && seconds < LongestLevel; seconds += GameDriver.Frame)
                {
                    person.Fight();
                    referee.Before();
                    driver.Step();
                    referee.After();
                }
                Host.Current.Draw = null;
            }
            lock (faults)
                faults.AddRange(referee.Faults.Concat(watch.Faults).Select(fault => $"Level {level}: {fault}"));
        });
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    [Fact]
    public void A_player_who_falls_while_running_gets_up_there_and_runs_on()
    {
        using var driver = new GameDriver();
        driver.Begin(1);
        driver.Until("the player runs", 5, static () => GameDriver.State(GameDriver.Unit) == "run");
        driver.Wait(0.1f);
        GameDriver.Strike(GameDriver.Unit);
        driver.Wait(0.1f);
        var fell = GameDriver.Unit.Get<ecs.TRS>().pos;
        driver.Until("the offer of a second life", 3, static () => GameDriver.Sees("ReviveWindow"));
        Assert.Equal(fell, GameDriver.Unit.Get<ecs.TRS>().pos);
        GameEventsService.MakeEvent("Revive_Accept");
        driver.Until("the player is in cover", 8, static () => GameDriver.Unit.Get<ecs.CurrentCover>().InCover);
        driver.Wait(1.5f);                          // until the player's model has reached his position
        var unit = GameDriver.Unit;
        Assert.InRange(Vector3.Distance(unit.Get<ecs.TRS>().pos, unit.Get<ecs.CurrentCover>().Entity.Get<ecs.TRS>().pos), 0, 0.1f);
        Assert.InRange(Vector3.Distance(unit.Get<ecs.TRS>().pos, unit.Get<ecs.UnitView>().Model!.Transform.Position), 0, 0.1f);
    }

    [Fact]
    public void A_player_who_falls_in_the_boat_gets_up_and_goes_ashore()
    {
        using var driver = new GameDriver();
        driver.Begin("river_1");
        Assert.True(Sound.IsPlaying("boat"));
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 3, static () => GameDriver.Sees("ReviveWindow"));
        driver.Wait(3);                             // until the boat with the player has reached the shore
        GameEventsService.MakeEvent("Revive_Accept");
        driver.Until("the player is in cover", 15, static () => GameDriver.Unit.Get<ecs.CurrentCover>().InCover);
        driver.Until("enemies", 15, static () => GameDriver.Enemies.Count > 0);
    }

    [Fact]
    public void An_enemy_out_of_reach_for_ten_seconds_runs_to_another_cover()
    {
        using var driver = new GameDriver();
        driver.Begin(1);
        driver.Until("an enemy in cover", 20, static () => GameDriver.Enemies.Exists(static enemy => GameDriver.State(enemy) == "cover"));
        var lost = GameDriver.Enemies.Find(static enemy => GameDriver.State(enemy) == "cover");
        var cover = lost.Get<ecs.CurrentCover>().Entity;
        lost.Get<ecs.TRS>().pos = cover.Get<ecs.TRS>().pos = new(40, 0, 10);
        driver.Until("another cover", 30, () => lost.Get<ecs.CurrentCover>().Entity != cover, () =>
        {
            GameDriver.Heal();
            lost.Get<ecs.IsAimTag>();               // marks the enemy as firing
            foreach (var other in GameDriver.Enemies.Where(enemy => enemy != lost))
                GameDriver.Strike(other);
        });
        driver.Wait(0.1f);
        Assert.False(lost.Has<ecs.IsAimTag>());     // otherwise this enemy would still count as firing
        driver.Until("the enemy is visible", 25, () => GameDriver.Look(lost) != null, driver.Hide);
    }

    [Fact]
    public void A_friend_who_fires_past_the_player_does_not_hurt_him()
    {
        using var driver = new GameDriver(seed: 5);
        driver.Begin("river_2");
        driver.AwaitEnemies();
        var friend = UnitNatives.GetUnits(EnumParty.FRIEND)[0];
        GameDriver.Heal();
        int shots = 0;
        float since = 0;
        driver.Until("ten shots", 25, () => shots > 10, () =>
        {
            driver.ComeOut();
            var at = GameDriver.Unit.Get<ecs.TRS>().pos;
            foreach (var enemy in GameDriver.Enemies)
            {
                enemy.Get<ecs.BlockShotTag>();      // keeps the enemy from firing
                enemy.Get<ecs.Health>().Current = enemy.Get<ecs.Health>().Max;
                enemy.Get<ecs.TRS>().pos = at + Vector3.Normalize(at - friend.Get<ecs.TRS>().pos) * 1.2f;
            }
            float last = friend.Get<ecs.UnitView>().Model!.State.SinceShot;
            shots += last < since ? 1 : 0;
            since = last;
        });
        Assert.Equal(1, GameDriver.Unit.Get<ecs.Health>().Normalize);
    }

    [Fact]
    public void A_friend_stops_firing_when_the_level_is_won()
    {
        using var driver = new GameDriver();
        driver.Begin("river_2");
        driver.AwaitEnemies();
        var friend = UnitNatives.GetUnits(EnumParty.FRIEND)[0];
        driver.Until("the victory", 200, static () => GameDriver.Sees("WinWindow"), () =>
        {
            GameDriver.Heal();
            if (friend.Has<ecs.IsAimTag>())         // so that she is firing when the last enemy falls
                GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy));
        });
        Assert.False(friend.Has<ecs.IsAimTag>());
    }

    [Theory]
    [InlineData("yard_5", 1 / 6f)]
    [InlineData("snow_1", 1 / 4f)]
    public void Even_strong_enemies_leave_the_player_time_to_hide(string level, float most)
    {
        using var driver = new GameDriver();
        driver.Begin(LevelList.NumberOf(level), harder: 30);
        driver.AwaitEnemies();
        var losses = new List<float>();             // share of the player's health lost in each frame
        for (float seconds = 0; seconds < 40; seconds += GameDriver.Frame)
        {
            driver.ComeOut();
            driver.Step();
            losses.Add(1 - GameDriver.Unit.Get<ecs.Health>().Normalize);
            GameDriver.Heal();
        }
        int moment = (int)(0.48f / GameDriver.Frame);
        Assert.InRange(Enumerable.Range(0, losses.Count - moment).Max(first => losses.Skip(first).Take(moment).Sum()), most - 0.03f, most + 0.02f);
    }

    [Theory]
    [InlineData("town_3", "@units/grenadier", "Ground", 0.94f, 0.99f)]
    [InlineData("yard_5", "@units/cutter", "Strike", 1, 1)]
    public void A_player_whose_weapon_fires_on_release_can_answer_a_yellow_warning_sign_and_is_hardly_hurt(string level, string kind, string sign, float least, float most)
    {
        using var driver = GameDriver.InFight(level, GiveSniperRifle);
        driver.Until("a yellow warning sign", 120, HasYellowSign, () =>
        {
            GameDriver.Heal();
            GameDriver.Enemies.FindAll(enemy => enemy.Get<ecs.Unit>().proto!.strid != kind).ForEach(static enemy => GameDriver.Strike(enemy));
        });
        driver.ComeOut();
        driver.Wait(0.4f);
        driver.Hide();                              // lifts the finger, which fires the sniper rifle
        driver.Wait(0.15f);
        Assert.Equal((true, "fire"), (HasYellowSign(), GameDriver.State(GameDriver.Unit)));
        GameDriver.Heal();
        driver.Until("the player is back in cover", 3, static () => GameDriver.State(GameDriver.Unit) == "cover");
        Assert.InRange(GameDriver.Unit.Get<ecs.Health>().Normalize, least, most);

        bool HasYellowSign() => SceneObject.Find(sign + "(Clone)") != null;
    }

    [Fact]
    public void A_player_who_lifts_the_finger_before_his_rifle_is_ready_sees_how_long_it_takes()
    {
        using var driver = GameDriver.InFight("yard_1", GiveSniperRifle);
        foreach (bool isEarly in new[] { false, true })
        {
            driver.ComeOut();
            driver.Wait(0.5f);
            driver.Hide();
            driver.Wait(0.05f);
            Assert.Equal((4, isEarly), (GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>().Current, IsShown()));
        }
        driver.Until("the bar disappears", 4, static () => !IsShown());

        static bool IsShown() => GameDriver.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveSelf;
    }

    [Theory]
    [InlineData(0.08f, true)]
    [InlineData(0.4f, false)]
    public void A_target_that_leaves_the_crosshair_just_before_the_release_is_still_hit(float late, bool isHit)
    {
        using var driver = GameDriver.InFight("yard_1", GiveSniperRifle);
        driver.Until("an enemy stands up", 20, static () => GameDriver.Enemies.Exists(IsUp), GameDriver.Heal);
        var enemy = GameDriver.Enemies.Find(IsUp);
        driver.ComeOut();
        for (float left = 1; left > 0; left -= driver.Pace)
        {
            GameDriver.Heal();
            driver.AimAt(GameDriver.PartOf(enemy, "Head"));
            driver.Step();
        }
        for (float left = late; left > 0; left -= driver.Pace)
        {
            enemy.Get<ecs.TRS>().tfm!.Position -= new Vector3(0, 1, 0);     // out of the crosshair
            driver.Step();
        }
        driver.Hide();
        driver.Wait(0.1f);
        Assert.Equal(isHit, !enemy.IsAlive || enemy.Get<ecs.Health>().Normalize < 1);

        static bool IsUp(Entity enemy) => GameDriver.State(enemy) == "fire" && GameDriver.IsSeen(enemy, "Head");
    }

    static void GiveSniperRifle()
    {
        var slot = G.Character.Equipment.FindSlot(EnumUnitEquipmentSlot.WEAPON_2)!;
        G.Character.Equipment.EquipInSlot(LootSpawn.Create(G.Configs.Get<ProtoWeapon>("@weapons/sniper_rifle/tier_1").id, 1), slot.Conf.name);
    }

    [Fact]
    public void Remote_settings_can_make_enemies_tougher()
    {
        Assert.Equal(1.5f * HealthOfFirstEnemy(""), HealthOfFirstEnemy("GameDifficulty = 2"), 0.01f);

        static float HealthOfFirstEnemy(string remote)
        {
            string folder = Directory.CreateTempSubdirectory("fight").FullName;
            File.WriteAllText(Path.Combine(folder, "remote.settings"), remote);
            using var driver = new GameDriver(folder);
            driver.Begin(1);
            driver.Until("an enemy with a health bar", 20, static () => GameDriver.Enemies.Exists(static enemy => enemy.Has<ecs.HealthView>()));
            return GameDriver.Enemies.Find(static enemy => enemy.Has<ecs.HealthView>()).Get<ecs.Health>().Max;
        }
    }

    [Fact]
    public void A_finger_still_down_from_the_last_shot_triggers_no_button_of_the_victory_window()
    {
        using var driver = new GameDriver();
        driver.Begin(4);
        CompleteGameTests.Promote();
        float alone = 0;                            // seconds without enemies
        driver.Until("the level is won", 200, static () => GameDriver.Sees("WinWindow"), () =>
        {
            if (!GameDriver.Sees("PlayerWindow"))
            {
                alone = 0;
                return;
            }
            alone = GameDriver.Enemies.Count == 0 ? alone + GameDriver.Frame : 0;
            if (GameDriver.Enemies.Count > 0 || alone > 2)
                driver.Fight();
        });
        Assert.True(driver.IsDown);
        driver.Until("the exit buttons appear", 8, static () => GameDriver.Find("WinWindow", "Next") is { Object.ActiveInScene: true } next && GameDriver.IsHit(next));
        driver.Wait(0.5f);
        Pointer.Current.Release(UI.Canvas.ToScreen(GameDriver.Find("WinWindow", "Next").Position));
        driver.Wait(2);
        Assert.True(GameDriver.Sees("WinWindow"));
        driver.Press("WinWindow", "Next");
        driver.Until("the next level", 10, static () => !GameDriver.Sees("WinWindow"));
    }

    [Fact]
    public void A_won_helmet_flies_to_the_player_and_is_given_once()
    {
        using var driver = new GameDriver();
        driver.Prepare = () =>
        {
            foreach (string thing in (string[])["@outfits/helmet/tier_1", "@outfits/vest/tier_1"])
                G.Configs.Get<ConfLootSheet>(WorldNavigator.Levels[1].reward_loot_table).items.Add(new()
                {
                    type = EnumLootType.EQUIPMENT, item = G.Configs.Get<ProtoEquipment>(thing).id, drop_chance = 100, amount_min = 1, amount_max = 1,
                });
        };
        driver.Begin("yard_2");
        int helmets = Helmets(), flying = 0;
        driver.Until("the level is won", 200, () => GameDriver.Sees("WinWindow"), () =>
        {
            if (GameDriver.Sees("PlayerWindow"))
                driver.Fight();
            else if (driver.IsDown)
                driver.Hide();
            flying = Math.Max(flying, Scenes.FindAll<DropLoot>().Count);
        });
        Assert.Equal(2, flying);                                 // the helmet and a vest
        Assert.Empty(Scenes.FindAll<DropLoot>());
        Assert.Equal(helmets + 1, Helmets());

        static int Helmets() => G.Character.Inventory.GetAllItems().Concat(G.Character.Equipment.Slots.Select(static slot => slot.Item)).Count(static item => item.Conf?.strid == "@outfits/helmet/tier_1");
    }

    /// <summary>Leaving the level has to set the script's variable "rifle" to null again.</summary>
    [Fact]
    public void The_duel_gives_the_sniper_rifle_again_after_the_level_was_left()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("river_5"));
        driver.Until("the sniper rifle", 60, HasRifle, GameDriver.Heal);
        driver.LeaveForMenu();
        driver.Play();
        driver.Until("the sniper rifle", 60, HasRifle, GameDriver.Heal);

        static bool HasRifle() => GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity is { IsAlive: true } weapon
            && weapon.Get<ecs.Weapon>().Proto!.strid == "@weapons/sniper_rifle/tier_1";
    }

    [Fact]
    public void The_helicopter_falls_silent_when_the_player_leaves_its_level()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("snow_6"));
        driver.Until("Kestrel's helicopter", 20, static () => Sound.IsPlaying("rotor"));
        driver.LeaveForMenu();
        Assert.False(Sound.IsPlaying("rotor"));
    }

    [Theory]
    [InlineData("yard_4")]          // one of its enemies comes only after the first ones have fallen
    [InlineData("town_3")]          // has a gate, which opens before the last stage
    [InlineData("deep_4")]          // has machines, and enemies who come in the middle of the fight
    public void After_a_defeat_no_enemy_comes_no_gate_opens_and_nothing_explodes(string level)
    {
        using var driver = GameDriver.InFight(level);
        driver.Until("an enemy fires", 60, static () => GameDriver.Sees("PointAimWindow") && GameDriver.Enemies.Exists(static enemy => GameDriver.State(enemy) == "fire"), GameDriver.Heal);
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 10, static () => GameDriver.Sees("ReviveWindow"));
        driver.Wait(5);
        int enemies = GameDriver.Enemies.Count;
        GameEventsService.MakeEvent("Revive_Cancel");
        driver.Until("the defeat", 1.7f, static () => GameDriver.Sees("LoseWindow"));
        Assert.Equal(enemies, GameDriver.Enemies.Count);
        Assert.DoesNotContain(["gate", "whistle", "explosion"], Sound.IsPlaying);
    }

    [Fact]
    public void A_level_is_won_when_the_last_enemy_falls_and_lost_when_the_hostage_falls()
    {
        Assert.Equal("WinWindow", End(static (captor, hostage) => [captor, hostage], static (captor, hostage) => []));       // one shot hits both
        Assert.Equal("WinWindow", End(static (captor, hostage) => [captor], static (captor, hostage) => [hostage]));
        Assert.Equal("LoseWindow", End(static (captor, hostage) => [hostage], static (captor, hostage) => [captor]));

        static string End(Func<Entity, Entity, Entity[]> first, Func<Entity, Entity, Entity[]> then)
        {
            using var driver = MeetHostage(out var captor, out var hostage);
            Array.ForEach(first(captor, hostage), static unit => GameDriver.Strike(unit));
            driver.Step();
            driver.Step();
            Array.ForEach(then(captor, hostage), static unit => GameDriver.Strike(unit));
            return AwaitEnd(driver);
        }
    }

    /// <summary>If the hostage falls, the player gets no offer of a second life.</summary>
    [Theory]
    [InlineData(false, "LoseWindow")]
    [InlineData(true, "WinWindow")]              // the third shot also kills the captor
    public void Hitting_the_hostage_three_times_loses_the_level_unless_the_same_shot_frees_him(bool frees, string end)
    {
        using var driver = MeetHostage(out var captor, out var hostage);
        for (int hit = 1; hit <= 3; hit++)
        {
            driver.Wait(1.5f);
            Assert.True(hostage.Get<ecs.Health>().IsAlive);
            GameDriver.Hit(hostage);
        }
        if (frees)
            GameDriver.Strike(captor);
        driver.Until("the end of the fight, or the offer of a second life", 15, static () => GameDriver.Sees("WinWindow") || GameDriver.Sees("LoseWindow") || GameDriver.Sees("ReviveWindow"));
        Assert.True(GameDriver.Sees(end));
    }

    /// <summary>Plays until only the captor and the hostage are left.</summary>
    static GameDriver MeetHostage(out Entity captor, out Entity hostage)
    {
        var driver = GameDriver.InFight("town_4");
        Entity held = default;
        driver.Until("the hostage", 120, () => held.TryGet(out ecs.Hostage link) && link.Kidnapper.IsAlive, () =>
        {
            GameDriver.Heal();
            foreach (var enemy in GameDriver.Enemies)
                if (enemy.Has<ecs.Kidnapper>())
                    held = enemy.Get<ecs.Kidnapper>().Hostage;
                else if (GameDriver.State(enemy) is "cover" or "fire")
                    GameDriver.Strike(enemy);
        });
        (captor, hostage) = (held.Get<ecs.Hostage>().Kidnapper, held);
        return driver;
    }

    static string AwaitEnd(GameDriver driver)
    {
        driver.Until("the victory or the defeat", 15, static () => GameDriver.Sees("WinWindow") || GameDriver.Sees("LoseWindow"));
        return GameDriver.Sees("WinWindow") ? "WinWindow" : "LoseWindow";
    }
}
