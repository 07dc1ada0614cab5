using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Special attacks of enemies, and objects that react to shots, such as barrels and gates.</summary>
public class LevelObjectTests
{
    [Fact]
    public void An_exploding_barrel_beats_the_enemies_beside_it()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("yard_2"));
        var barrel = SceneObject.Find("Barrel0A")!;
        var point = barrel.Transform.Position + new Vector3(0, 0.6f, 0);
        driver.Until("an enemy is in cover near the barrel", 30, () => GameDriver.Enemies.Count(Near) > 0 && GameDriver.State(GameDriver.Unit) == "cover");
        driver.ComeOut();
        List<Entity> near = [];
        driver.Until("the barrel explodes", 20, () => !barrel.IsAlive(), () =>
        {
            near = GameDriver.Enemies.FindAll(Near);
            driver.AimAt(point);
        });
        driver.Hide();
        driver.Wait(0.5f);
        Assert.NotEmpty(near);
        Assert.DoesNotContain(near, static enemy => enemy.IsAlive && enemy.Get<ecs.Health>().IsAlive);

        bool Near(Entity enemy) => enemy.Get<ecs.Health>().IsAlive && Vector3.Distance(enemy.Get<ecs.TRS>().pos, point) < 2.5f;
    }

    [Fact]
    public void A_crane_is_silent_after_the_player_has_left_the_fight()
    {
        using var driver = new GameDriver();
        driver.Begin("yard_5");
        driver.Until("the crane lowers its load", 120, static () => Sound.IsPlaying("crane"), static () => GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy)));
        driver.LeaveForMenu();
        Assert.False(Sound.IsPlaying("crane"));
    }

    [Fact]
    public void Every_lorry_can_be_heard_until_it_stops()
    {
        using var driver = new GameDriver();
        driver.Begin("town_5");
        for (int i = 0; i < 3; i++)
        {
            Transform lorry = SceneObject.Find($"Lorry{i}")!.Transform, stop = SceneObject.Find($"Lorry{i}Stop")!.Transform;
            driver.Until($"lorry {i} has nearly arrived", 60, () => Vector3.Distance(lorry.Position, stop.Position) < 5, GameDriver.Heal);
            Assert.True(Sound.IsPlaying("engine"), $"Lorry {i} is silent");
        }
        driver.Until("silence after the last lorry has stopped", 10, static () => !Sound.IsPlaying("engine"), GameDriver.Heal);
    }

    [Fact]
    public void Shooting_a_hook_drops_its_load_on_the_enemies_below()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("yard_5"));
        var person = new HumanBot(driver, 1);
        driver.Until("the crane has brought the load", 120, static () => SceneObject.Find("Load1") is { } load && load.Transform.Position.Y < 5.75f, () => FightUnhurt(person));
        var hanging = SceneObject.Find("Load1")!;
        var load = hanging.Transform.Find("Load")!;
        var below = load.Position with { Y = 0 };
        float height = load.Position.Y;
        driver.Until("one enemy is below the load, and another one elsewhere", 120,
            () => GameDriver.Enemies.Exists(Below) && GameDriver.Enemies.Exists(enemy => !Below(enemy)) && GameDriver.State(GameDriver.Unit) == "cover",
            () => FightUnhurt(person));
        // This enemy stands 5 m in front of the load. On the screen it seems to be under the load, so the load must hit it, too.
        var nearer = GameDriver.Enemies.Find(enemy => !Below(enemy));
        driver.ComeOut();
        driver.Until("the load has fallen", 20, () => load.Position.Y < height - 2, () =>
        {
            driver.AimAt(hanging.Transform.Position);
            nearer.Get<ecs.TRS>().tfm!.Position = below - 5 * Vector3.UnitZ;
        });
        driver.Hide();
        driver.Wait(0.3f);
        Assert.Equal(0, GameDriver.Enemies.Count(Below));
        Assert.False(nearer.IsAlive && nearer.Get<ecs.Health>().IsAlive);

        bool Below(Entity enemy) => enemy.Get<ecs.Health>().IsAlive && Vector3.Distance(enemy.Get<ecs.TRS>().pos, below) < 2.5f;
    }

    [Fact]
    public void Enemies_placed_in_the_scene_fight_like_all_others_and_a_falling_crate_beats_them()
    {
        using var driver = Play("thing-crate");
        var guard = EntityOf("Guard");
        Assert.Equal([guard], GameDriver.Enemies);
        driver.Until("both enemies are in cover", 20, static () => GameDriver.Enemies.Count == 2 && GameDriver.Enemies.TrueForAll(static enemy => GameDriver.State(enemy) is "cover" or "fire"));
        var (his, other) = (guard.Get<ecs.Health>(), GameDriver.Enemies.Find(enemy => enemy != guard).Get<ecs.Health>());
        Assert.Equal((other.Max, other.Max), (his.Max, his.Current));
        Assert.Equal("@weapons/gunner", guard.Get<ecs.ActiveWeapon>().Entity.Get<ecs.Weapon>().Proto!.strid);
        Shoot(driver, "Crate/Hook", () => !guard.IsAlive || !guard.Get<ecs.Health>().IsAlive);
        driver.Wait(1);
        Assert.InRange(SceneObject.Find("Load")!.Transform.Position.Y, -0.1f, 1.2f);
    }

    [Fact]
    public void Only_enemies_behind_a_walled_up_door_can_break_through_it()
    {
        using var driver = Play("thing-door");
        var door = SceneObject.Find("Door")!;
        var stones = door.GetComponentsInChildren<RigidBody>();
        driver.Until("an enemy stands behind the door", 20, () => GameDriver.Enemies.Exists(enemy => Ahead(enemy.Get<ecs.TRS>().pos) < -1));
        var fallen = new SceneObject("Fallen") { Layer = Layers.IndexOf("Ragdoll") };
        fallen.Transform.Position = door.Transform.ToWorldPoint(new(0, 1.2f, 1.5f));
        fallen.AddComponent<BoxCollider>().Size = new(0.4f);
        fallen.AddComponent<RigidBody>().Velocity = door.Transform.Forward * -15;
        driver.Wait(1);
        Assert.True(stones.TrueForAll(static stone => stone.IsKinematic) && Ahead(fallen.Transform.Position) > 0);
        EngineObject.Destroy(fallen);
        driver.Until("the door bursts", 2, () => !stones[0].IsKinematic);
        driver.Wait(0.3f);
        Assert.All(stones, stone => Assert.True(Ahead(stone.Position) > 0.3f, stone.Name));
        driver.Until("an enemy has come through the door", 10, static () => GameDriver.Enemies.Exists(static enemy =>
            GameDriver.State(enemy) == "cover" && enemy.Get<ecs.CurrentCover>().Entity == EntityOf("EnemyCover0B")));

        float Ahead(Vector3 point) => Vector3.Dot(point - door.Transform.Position, door.Transform.Forward);
    }

    [Fact]
    public void A_closing_gate_removes_the_enemies_behind_it()
    {
        using var driver = Play("thing-gate");
        var gate = SceneObject.Find("Gate")!.Transform;
        driver.Until("two enemies stand behind the gate", 20, static () => GameDriver.Enemies.Count(IsBehind) > 1 && GameDriver.State(GameDriver.Unit) == "cover");
        Shoot(driver, "Gate/Panel", () => gate.Find("Leaf")!.LocalPosition.Y < 0.1f);
        driver.Wait(0.2f);
        Assert.Equal(0, GameDriver.Enemies.Count(IsBehind));
        GameDriver.Hit(EntityOf("Gate"), 90);       // more damage must not open the gate again
        driver.Wait(2);
        Assert.InRange(gate.Find("Leaf")!.LocalPosition.Y, 0, 0.01f);

        static bool IsBehind(Entity enemy) => enemy.Get<ecs.TRS>().pos.Z > 20;
    }

    [Fact]
    public void The_player_leaves_a_broken_cover_for_the_next_and_the_last_cover_never_breaks()
    {
        using var driver = Play("thing-cover");
        driver.Until("the first cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        EntityOf("PlayerCover0").Get<ecs.Health>().Current = 0;
        driver.Wait(0.1f);
        driver.Until("the next cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        Assert.Equal(EntityOf("PlayerCover0B"), GameDriver.Unit.Get<ecs.CurrentCover>().Entity);

        float strength = EntityOf("PlayerCover0B").Get<ecs.Health>().Current;
        driver.Wait(20);
        Assert.Equal(strength, EntityOf("PlayerCover0B").Get<ecs.Health>().Current);
    }

    [Fact]
    public void A_balcony_falls_together_with_the_enemies_on_it()
    {
        using var driver = Play("thing-balcony");
        driver.Until("an enemy stands on the balcony", 20, static () => GameDriver.Enemies.Exists(IsUp) && GameDriver.State(GameDriver.Unit) == "cover");
        var balcony = EntityOf("Balcony");
        float strength = balcony.Get<ecs.Health>().Current;
        GameDriver.Level.NewEntity().Get<ecs.RunScript>().script = balcony.Get<ecs.DamageResolver>().Resolver!.Start(balcony.ToVal(G.VM), GameDriver.Enemies[0].ToVal(G.VM),
            Val.NewObj(G.VM, new DamageData { Amount = 1000 }, (IType)G.VM.types.ResolveNamedByPath(nameof(DamageData))!));
        driver.Wait(0.2f);
        Assert.Equal(strength, balcony.Get<ecs.Health>().Current);                       // enemies do not damage the balcony
        driver.Until("a sign at the balcony", 5, static () => Scenes.FindAll<UIFollowItem>().Count > 0);
        var sign = Scenes.FindAll<UIFollowItem>()[0].GetComponent<UpdatedAnchorToTarget>()!.Target!;
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 10, static () => GameDriver.Sees("ReviveWindow"));
        Assert.DoesNotContain(Scenes.FindAll<UIFollowItem>(), static shown => shown.Object.ActiveInScene);    // the sign that says where to shoot is hidden while the player cannot shoot
        driver.Press("ReviveWindow", "Revive");
        driver.Until("the sign is shown again", 5, static () => Scenes.FindAll<UIFollowItem>().Exists(static shown => shown.Object.ActiveInScene));
        driver.Wait(1);
        Shoot(driver, $"Balcony/{sign.Name}", () => !GameDriver.Enemies.Exists(IsUp));
        var half = SceneObject.Find("LeftFloor")!.Transform;
        driver.Until("the balcony has fallen to the ground, or onto something there", 6, () => half.Position.Y < 1.3f);
        driver.Wait(1);
        var floor = half.Position;
        Assert.NotEqual("LeftFloor", CombatNatives.RaycastGetCollider(floor + 3 * Vector3.UnitY, -Vector3.UnitY).Collider?.Name);       // bullets fly through the fallen balcony
        driver.Until("the fallen balcony has disappeared", 6, () => !half.Object.ActiveInScene);
    }

    [Fact]
    public void A_balcony_falls_apart_even_if_a_body_on_it_disappears_at_that_moment()
    {
        using var driver = Play("thing-balcony");
        driver.Until("an enemy stands on the balcony", 20, static () => GameDriver.Enemies.Exists(IsUp));
        var enemy = GameDriver.Enemies.Find(IsUp);
        GameDriver.Strike(enemy);
        driver.Until("the body fades", 20, () => !enemy.Has<ecs.IsActiveTag>(), GameDriver.Heal);
        driver.Wait(0.55f);
        Assert.True(enemy.IsAlive);
        var half = SceneObject.Find("LeftFloor")!;
        EntityOf("Balcony").Get<ecs.Health>().Current = 0;
        driver.Until("the body has disappeared", 0.1f, () => !enemy.IsAlive);
        driver.Until("the fallen balcony has disappeared", 6, () => !half.ActiveInScene);
    }

    static bool IsUp(Entity enemy) => enemy.Get<ecs.TRS>().pos.Y > 2;

    [Fact]
    public void The_player_holds_a_fixed_gun_as_long_as_he_is_in_the_cover_behind_it()
    {
        using var driver = Play("thing-gun");
        driver.Until("the player holds the gun", 10, static () => Held == "@weapons/chain_gun");
        driver.ComeOut();
        driver.Wait(5);
        Assert.Equal(0, GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>().Current);     // the gun is too hot to fire
        driver.Hide();
        driver.Wait(3);
        Assert.Equal(80, GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>().Current);
        driver.ComeOut();
        driver.Wait(5);
        driver.Hide();
        driver.Wait(0.5f);
        GameDriver.Unit.Get<ecs.CurrentCover>().InCover = false;                                            // the player leaves the gun before it has cooled
        driver.Until("the player has his own weapon again", 1, static () => Held != "@weapons/chain_gun");
        driver.Wait(0.5f);
    }

    [Fact]
    public void Enemies_who_leave_a_burning_lorry_have_lost_half_of_their_health()
    {
        using var driver = Play("thing-gun", harder: 10);       // gives the enemies so much health that it hardly changes while they burn
        var lorry = EntityOf("Lorry0");
        driver.Until("the first enemy has left the lorry", 15, static () => GameDriver.Enemies.Count > 0);
        var first = GameDriver.Enemies.ToHashSet();
        lorry.Get<ecs.Health>().Current = 0;
        driver.Until("another enemy", 15, () => GameDriver.Enemies.Exists(enemy => !first.Contains(enemy)));
        driver.Wait(0.2f);
        var singed = GameDriver.Enemies.Find(enemy => !first.Contains(enemy)).Get<ecs.Health>();
        Assert.InRange(singed.Current / singed.Max, 0.2f, 0.5f);
    }

    [Fact]
    public void Each_vehicle_of_a_convoy_waits_until_the_enemies_from_the_last_one_have_fallen()
    {
        using var driver = Play("thing-convoy", "convoy_level.Level");
        var second = SceneObject.Find("Crawler1")!.Transform;
        driver.Wait(4);
        Assert.Equal(-17, second.Position.X, 0.01f);
        EntityOf("Crawler0").Get<ecs.Health>().Current = 0;
        driver.Wait(4);
        Assert.True(GameDriver.Enemies.Count > 1);
        Assert.Equal(-17, second.Position.X, 0.01f);
        driver.Until("the second vehicle", 4, () => second.Position.X > -9, static () => GameDriver.Enemies.ForEach(static enemy => enemy.Get<ecs.Health>().Current = 0));
        Assert.InRange(SceneObject.Find("Crawler0")!.Transform.Position.Z - second.Position.Z, 2.9f, 3.1f);        // the second vehicle passes in front of the wreck
    }

    /// <summary>As long as the player sees the vehicle, he can destroy it.</summary>
    [Fact]
    public void In_a_wide_window_a_convoy_is_not_lost_before_a_vehicle_has_left_the_screen()
    {
        using var driver = GameDriver.InFight("snow_5");
        Host.Current.ScreenSize = new(3440, 1440);
        var vehicle = SceneObject.Find("Crawler0")!.Transform;
        float seen = 0;                             // where the vehicle is: 0 is the left edge of the screen, 1 the right edge
        driver.Until("the level is lost", 60, static () => !GameDriver.Sees("PointAimWindow"), () =>
        {
            GameDriver.Heal();
            seen = Camera.Main!.WorldToViewport(vehicle.Position).X;
        });
        Assert.InRange(seen, 1, 1.3f);
    }

    [Fact]
    public void An_explosive_charge_has_a_warning_sign_and_does_not_explode_if_its_sapper_has_fallen()
    {
        using var driver = Play("kind-sapper");
        driver.Until("a charge is placed", 40, static () => SceneObject.Find("Charge(Clone)") != null);
        float health = Health();
        driver.Until("the charge explodes", 2, () => Health() < health, static () => Assert.True(SceneObject.Find("Charge(Clone)") == null || IsMarked()));
        driver.Until("another charge", 40, static () => SceneObject.Find("Charge(Clone)") != null, GameDriver.Heal);
        health = Health();
        GameDriver.Enemies.ForEach(static enemy => enemy.Get<ecs.Health>().Current = 0);
        driver.Wait(0.2f);
        Assert.False(IsMarked());
        Assert.DoesNotContain(Host.Current.Store<Effects>().Running, static effect => effect.Name == "warning-out");     // the glow of the sign
        driver.Wait(2);
        Assert.Equal(health, Health());

        static float Health() => GameDriver.Unit.Get<ecs.Health>().Current;

        static bool IsMarked() => Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.Object.ActiveInScene && sign.IsWarning);
    }

    [Fact]
    public void Flat_tyres_bring_the_Tollman_out_and_a_shot_at_his_tank_hurts_him()
    {
        using var driver = Play("boss-tollman-fight");
        var truck = SceneObject.Find("TollTruck")!.Transform;
        driver.Until("the truck has reached the gate", 20, () => truck.Position.Z < 20 && GameDriver.Enemies.Exists(static enemy => enemy.Has<ecs.PilotTag>()));
        var boss = GameDriver.Enemies.Find(static enemy => enemy.Has<ecs.PilotTag>());
        float health = boss.Get<ecs.Health>().Current;
        EntityOf("Tank").Get<ecs.Health>().Current = 0;
        driver.Wait(0.1f);
        Assert.Equal(health - 250, boss.Get<ecs.Health>().Current);

        Assert.InRange(boss.Get<ecs.TRS>().pos.Y, 0, 0.3f);
        EntityOf("LeftFront").Get<ecs.Health>().Current = 0;
        EntityOf("RightRear").Get<ecs.Health>().Current = 0;
        driver.Wait(1);
        Assert.InRange(boss.Get<ecs.TRS>().pos.Y, 1.2f, 1.4f);
        driver.Wait(5);
        Assert.InRange(boss.Get<ecs.TRS>().pos.Y, 0, 0.3f);
    }

    [Fact]
    public void Enemies_still_come_when_the_first_ones_around_the_Tollman_have_fallen()
    {
        using var driver = new GameDriver();
        driver.Begin("town_6");
        driver.Until("the truck", 20, static () => GameDriver.Enemies.Count > 1);
        for (float seconds = 0; seconds < 15; seconds += GameDriver.Frame)
        {
            Guards().ForEach(static enemy => GameDriver.Strike(enemy));
            GameDriver.Heal();
            driver.Step();
        }
        driver.Until("one more enemy", 15, static () => Guards().Count > 0, GameDriver.Heal);

        static List<Entity> Guards() => GameDriver.Enemies.FindAll(static enemy => !enemy.Has<ecs.PilotTag>());
    }

    [Fact]
    public void Kestrel_can_be_hurt_while_the_hub_of_her_helicopter_glows_and_crashes_at_the_end()
    {
        using var driver = Play("boss-kestrel-fight", "kestrel_level.Level");
        var falcon = SceneObject.Find("Falcon")!;
        var hub = falcon.Transform.Find("Weak")!.GetComponent<Collider>()!;
        driver.Until("Kestrel attacks", 20, static () => GameDriver.Enemies.Exists(static enemy => enemy.Has<ecs.PilotTag>() && GameDriver.State(enemy) == "fire"));
        var boss = GameDriver.Enemies.Find(static enemy => enemy.Has<ecs.PilotTag>());
        Assert.False(hub.Enabled);
        driver.Until("the hub glows", 10, () => hub.Enabled);
        float health = boss.Get<ecs.Health>().Current;
        driver.ComeOut();
        driver.Until("the hub has been hit", 2, () => boss.Get<ecs.Health>().Current <= health - 12, () => driver.AimAt(hub.Bounds.Center));
        driver.Hide();
        boss.Get<ecs.Health>().Current = 0;
        driver.Until("the helicopter crashes", 5, () => !falcon.ActiveSelf);
    }

    [Fact]
    public void Fire_drives_the_player_from_cover_to_cover_but_spares_the_last_one()
    {
        using var driver = Play("thing-fire");
        driver.Until("the first cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        driver.Wait(17);
        Assert.Equal(EntityOf("PlayerCover0"), GameDriver.Unit.Get<ecs.CurrentCover>().Entity);
        driver.Wait(22);
        Assert.Equal(EntityOf("PlayerCover0B"), GameDriver.Unit.Get<ecs.CurrentCover>().Entity);
    }

    [Theory]
    [InlineData("thing-fire", false)]
    [InlineData("thing-cover", true)]
    public void The_player_stays_in_his_cover_after_his_victory(string scene, bool breaks)
    {
        using var driver = Play(scene);
        driver.Until("the first cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        var unit = GameDriver.Unit;
        var cover = unit.Get<ecs.CurrentCover>().Entity;
        driver.Until("the victory", 30, () => GameDriver.State(unit) == "done", static () => GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy)));
        if (breaks)
            cover.Get<ecs.Health>().Current = 0;
        driver.Wait(20);                            // longer than a cover burns
        Assert.Equal((cover, "done"), (unit.Get<ecs.CurrentCover>().Entity, GameDriver.State(unit)));
    }

    [Fact]
    public void A_cover_does_not_burn_down_over_a_fallen_player_and_fire_does_not_grow_stronger()
    {
        using var driver = Play("thing-fire");
        driver.Until("the first cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        driver.Wait(16);
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 3, static () => GameDriver.Sees("ReviveWindow"));
        var cover = EntityOf("PlayerCover0");
        driver.Wait(4.5f);
        Assert.False(cover.TryGet(out ecs.Health health) && !health.IsAlive);
        GameEventsService.MakeEvent("Revive_Accept");
        driver.Until("the player is in the next cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover"
            && GameDriver.Unit.Get<ecs.CurrentCover>().Entity == EntityOf("PlayerCover0B"));

        driver.Wait(4);
        var unit = GameDriver.Unit;
        (unit.Get<ecs.Health>().Max, unit.Get<ecs.Health>().Current) = (1000, 1000);
        unit.Get<ecs.TRS>().tfm!.Position = cover.Get<ecs.TRS>().pos;
        driver.Wait(10);
        Assert.InRange(1000 - unit.Get<ecs.Health>().Current, 40, 66);

        driver.Until("the level is won", 30, static () => GameDriver.State(GameDriver.Unit) == "done", static () => GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy)));
        float left = unit.Get<ecs.Health>().Current;
        driver.Wait(0.7f);
        Assert.Equal((left, false), (unit.Get<ecs.Health>().Current, unit.Get<ecs.StatusEffects>().IsActive(EnumStatusEffect.BURN)));
    }

    [Fact]
    public void A_burning_barrel_does_not_hurt_the_player_while_he_runs_to_the_next_cover()
    {
        using var driver = GameDriver.InFight("yard_2");
        driver.Until("the player runs on", 60, static () => GameDriver.State(GameDriver.Unit) == "run", static () => GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy)));
        var (unit, barrel) = (GameDriver.Unit, EntityOf("Barrel0A"));
        GameDriver.Heal();
        driver.Until("the player is in the next cover", 10, () => unit.Get<ecs.CurrentCover>().InCover, () =>
        {
            if (!barrel.IsAlive)
                return;
            barrel.Get<ecs.TRS>().tfm!.Position = unit.Get<ecs.TRS>().pos;
            barrel.Get<ecs.Health>().Current = 0;
        });
        Assert.False(barrel.IsAlive);
        Assert.Equal(1, unit.Get<ecs.Health>().Normalize);
    }

    [Fact]
    public void The_ground_burns_on_when_a_body_in_the_fire_disappears()
    {
        using var driver = GameDriver.InFight("yard_2");
        var (enemy, barrel) = (GameDriver.Enemies[0], EntityOf("Barrel0A"));
        barrel.Get<ecs.TRS>().tfm!.Position = enemy.Get<ecs.TRS>().pos;
        barrel.Get<ecs.Health>().Current = 0;
        driver.Until("the body has disappeared", 6, () => !enemy.IsAlive, GameDriver.Heal);
        Assert.Contains(Scenes.FindAll<ParticleSystem>(), static effect => effect.Name.StartsWith("GroundFire", StringComparison.Ordinal));
    }

    [Fact]
    public void A_sentry_who_is_killed_silently_raises_no_alarm()
    {
        using var driver = GameDriver.InFight("river_3");
        driver.Wait(2);
        GameDriver.Hit(GameDriver.Enemies[^1]);
        driver.Wait(0.2f);                          // too short for another sentry to notice the body
        Assert.False(Sound.IsPlaying("alarm"));
    }

    /// <summary>A medic in the first row would fall before he could revive anybody.</summary>
    [Fact]
    public void The_first_medic_hides_behind_all_other_enemies()
    {
        using var driver = GameDriver.InFight("river_4");
        driver.Until("four enemies are in position", 15, static () => GameDriver.Enemies.Count(static enemy => GameDriver.State(enemy) is "cover" or "fire") == 4, GameDriver.Heal);
        var farthest = GameDriver.Enemies.MaxBy(static enemy => Vector3.Distance(enemy.Get<ecs.TRS>().pos, GameDriver.Unit.Get<ecs.TRS>().pos));
        Assert.Equal("@units/medic", farthest.Get<ecs.Unit>().proto!.strid);
    }

    [Fact]
    public void A_medic_revives_nobody_of_an_earlier_stage()
    {
        using var driver = Play("thing-medic");
        driver.Until("the first enemy has fallen, and the two others have come", 60, static () => GameDriver.Enemies.Count == 2, () => AimLow(driver));
        driver.Hide();
        var medic = GameDriver.Enemies.Find(IsMedic);
        driver.Wait(9);
        Assert.Equal(2, GameDriver.Enemies.Count);
        driver.Until("the medic's companion falls", 60, static () => GameDriver.Enemies.Count == 1, () => AimLow(driver));
        driver.Hide();
        driver.Until("the companion is up again", 15, static () => GameDriver.Enemies.Count == 2);
        Assert.True(medic.Get<ecs.Health>().IsAlive);
    }

    /// <summary>The level would never end if an enemy got up again after all enemies had fallen.</summary>
    [Theory]
    [InlineData(120)]
    [InlineData(121)]                               // the last frame before the medic revives the enemy
    [InlineData(122)]
    public void A_medic_who_falls_at_the_last_moment_revives_nobody(int frames)
    {
        using var driver = Play("thing-medic");
        driver.Until("the medic and its companion have come", 60, static () => GameDriver.Enemies.Count == 2, () => AimLow(driver));
        driver.Hide();
        driver.Wait(5);                             // until the medic is in cover
        driver.Until("the medic's companion falls", 60, static () => GameDriver.Enemies.Count == 1, () => AimLow(driver));
        driver.Hide();
        driver.Until("the medic kneels beside its companion", 15, static () => SceneObject.Find("Healing(Clone)") != null);
        for (int i = 0; i < frames; i++)
            driver.Step();
        foreach (var enemy in GameDriver.Enemies)
            enemy.Get<ecs.Health>().Current = 0;
        driver.Until("the level is won", 10, static () => GameDriver.Sees("WinWindow"));
    }

    [Fact]
    public void A_medic_revives_his_companion_even_if_newcomers_take_all_free_covers_meanwhile()
    {
        using var driver = Play("thing-medic");
        driver.Until("the medic and its companion have come", 60, static () => GameDriver.Enemies.Count == 2, () => AimLow(driver));
        driver.Until("the medic's companion falls", 60, static () => GameDriver.Enemies.Count == 1, () => AimLow(driver));
        driver.Hide();
        driver.Until("the medic runs to its companion", 15, static () => GameDriver.State(GameDriver.Enemies[0]) == "fire");
        driver.Wait(0.1f);
        foreach (var cover in new FilterQuery().With<ecs.Cover>().Without<ecs.IsBusyTag>().In(GameDriver.Level))
            cover.Set(new ecs.IsBusyTag());
        driver.Until("the companion is up again", 15, static () => GameDriver.Enemies.Count == 2);
    }

    static bool IsMedic(Entity enemy) => enemy.Get<ecs.Unit>().proto!.strid == "@units/medic";

    /// <summary>Shoots at all enemies but the medic. Avoids head shots, because a medic cannot revive an enemy that fell by one.</summary>
    static void AimLow(GameDriver driver)
    {
        GameDriver.Heal();
        if (GameDriver.Enemies.Exists(static enemy => !IsMedic(enemy) && GameDriver.IsSeen(enemy, "Chest")))
            driver.Fight("Chest");
        else
            driver.Hide();
    }

    /// <summary>If the player falls just after his friend, the defeat window still has to name her.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_friend_on_her_knees_gets_up_if_enemies_are_kept_away_and_is_lost_otherwise(bool playerFallsToo)
    {
        using var driver = new GameDriver(seed: 3);
        Assert.True(driver.Begin("river_2"));
        driver.Until("the friend is in cover beside the player", 20, static () => Friends().Count == 1 && GameDriver.State(Friends()[0]) == "cover");
        var friend = Friends()[0];
        var person = new HumanBot(driver, 3);
        driver.Until("the friend falls to her knees", 60, IsDown, Weaken);
        driver.Until("the friend is up again", 60, () => !IsDown(), () => { Heal(); person.Fight(); });
        Assert.Equal(0.5f, friend.Get<ecs.Health>().Normalize, 0.02f);
        driver.Hide();
        friend.Get<ecs.Stamina>().current = 5;
        driver.Until("the friend is lost", 120, () => GameDriver.State(friend) == "done", Weaken);
        driver.Wait(0.5f);
        if (playerFallsToo)
            GameDriver.Strike(GameDriver.Unit);
        driver.Until("the defeat", 5, static () => GameDriver.Sees("LoseWindow"));
        Assert.Equal(Localization.Translate("Characters/Juno"), GameDriver.Text("LoseWindow", "Card/Who"));

        bool IsDown() => GameDriver.State(friend) == "down";

        static List<Entity> Friends() => Bindings.UnitNatives.GetUnits(EnumParty.FRIEND);

        void Weaken()
        {
            Heal();
            if (friend.IsAlive && friend.Get<ecs.Health>().Current > 2)
                friend.Get<ecs.Health>().Current = 2;
        }

        static void Heal()
        {
            if (!GameDriver.Sees("LoseWindow"))
                GameDriver.Unit.Get<ecs.Health>().Current = 200;
        }
    }

    [Fact]
    public void Enemies_below_a_broken_lamp_are_in_the_dark()
    {
        using var driver = Play("thing-lamp");
        driver.Until("the player is in cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        Shoot(driver, "Lamp/Post/Head", static () => !EntityOf("Lamp").Get<ecs.Health>().IsAlive);
        driver.Until("both enemies are in cover", 15, static () => GameDriver.Enemies.Count(static enemy => GameDriver.State(enemy) == "cover") == 2);
        driver.Wait(0.3f);
        Assert.Equal([true, false], GameDriver.Enemies.OrderByDescending(static enemy => enemy.Get<ecs.TRS>().pos.X).Select(static enemy => enemy.Has<ecs.IsNightTag>()));
    }

    [Fact]
    public void Enemies_in_steam_fire_half_as_often()
    {
        using var driver = Play("thing-steam");
        driver.Until("an enemy is in cover", 20, static () => GameDriver.Enemies.Exists(static enemy => GameDriver.State(enemy) == "cover"));
        var gunner = GameDriver.Enemies[0];
        float before = BetweenShots();
        Shoot(driver, "Valve/Wheel", () => gunner.Get<ecs.StatusEffects>().IsActive(EnumStatusEffect.SLOW));
        Assert.InRange(BetweenShots() / before, 1.8f, 2.2f);

        // Returns the seconds between the first two shots of a full magazine.
        float BetweenShots()
        {
            driver.Until("the enemy is in cover", 10, () => GameDriver.State(gunner) == "cover");
            int full = Clip().Current = Clip().Max;
            driver.Until("a shot", 10, () => Clip().Current < full, GameDriver.Heal);
            double first = Clock.Time;
            driver.Until("another shot", 3, () => Clip().Current < full - 1, GameDriver.Heal);
            return (float)(Clock.Time - first);
        }

        ref ecs.WeaponClip Clip() => ref gunner.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>();
    }

    [Fact]
    public void The_player_wears_goggles_while_the_power_is_off()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("deep_1"));
        var power = SceneObject.Find("Power")!;
        var person = new HumanBot(driver, 1);
        driver.Until("the goggles are on", 120, static () => Light() == "goggles", () => FightUnhurt(person));
        Assert.False(power.ActiveSelf);
        driver.Until("the goggles are off again", 14, static () => Light() != "goggles", () => FightUnhurt(person));
        Assert.Equal("deep", Light());
        Assert.True(power.ActiveSelf);

        static string? Light() => Host.Current.Store<PlaceList>().Light?.Light;
    }

    [Fact]
    public void After_a_defeat_in_the_duel_the_next_try_gives_the_sniper_rifle_again()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("river_5"));
        var person = new HumanBot(driver, 1);
        driver.Until("the Heron has one hit left", 200, static () => IsAlmostBeaten() && GameDriver.Enemies.Count == 1 && HasRifle(), () => FightUnhurt(person));
        driver.Hide();
        driver.Until("the fight is lost", 20, static () => GameDriver.Sees("LoseWindow"), static () =>
        {
            if (GameDriver.Sees("ReviveWindow"))
                GameEventsService.MakeEvent("Revive_Cancel");
            else if (GameDriver.Unit is { IsAlive: true } unit && unit.Get<ecs.Health>().IsAlive)
                GameDriver.Strike(unit, by: Boss());
        });
        driver.Press("LoseWindow", "Restart");
        driver.Until("the level", 15, GameDriver.IsInLevel);
        driver.Until("the player has the rifle", 25, HasRifle);

        static Entity Boss() => GameDriver.Enemies.Find(static enemy => enemy.Get<ecs.Unit>().proto!.strid == "@units/heron");

        static bool IsAlmostBeaten() => Boss() is { IsAlive: true } boss && boss.Get<ecs.Health>().Current < boss.Get<ecs.Health>().Max * 0.3f;

        static bool HasRifle() => GameDriver.Unit is { IsAlive: true } unit && unit.Get<ecs.ActiveWeapon>().Entity is { IsAlive: true } weapon
            && weapon.Get<ecs.Weapon>().Proto!.weapon_type == EnumWeaponType.SNIPER_RIFLE;
    }

    [Fact]
    public void A_rocket_explodes_at_an_enemy_that_steps_into_its_path()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("deep_3"));
        driver.Until("the player has the launcher, and an enemy is there", 20, static () =>
            Held == "@weapons/rocket_launcher" && GameDriver.Enemies.Count > 0 && GameDriver.State(GameDriver.Unit) == "cover");
        var wall = SceneObject.Find("Wall0")!.Transform.Position + new Vector3(0, 3, 0);        // above the enemies' heads
        driver.ComeOut();
        driver.Until("the player aims", 3, static () => GameDriver.State(GameDriver.Unit) == "fire", () => driver.AimAt(wall));
        FireRocketAt(driver, wall);
        driver.Until("a rocket flies", 2, static () => SceneObject.Find("PlayerRocket(Clone)") != null);
        var rocket = SceneObject.Find("PlayerRocket(Clone)")!.Transform;
        var met = GameDriver.Enemies[0];
        var (start, goal) = (rocket.Position, rocket.Position + rocket.Forward * 7);
        var last = start;
        driver.Until("the rocket explodes", 2, () => !rocket.IsAlive(), () =>
        {
            last = rocket.Position;
            met.Get<ecs.TRS>().tfm!.Position += goal - GameDriver.PartOf(met, "Chest");
        });
        Assert.InRange(Vector3.Distance(start, last), 5, 7.2f);
        driver.Wait(0.1f);
        Assert.False(met.IsAlive && met.Get<ecs.Health>().IsAlive);
        var shots = GameDriver.Unit.Get<ecs.UnitStats>();
        Assert.Equal((1, 1), (shots.Shots, shots.HitShots));            // the star for accuracy counts the rocket as one shot, and as a hit
    }

    [Fact]
    public void A_rocket_opens_the_valve_that_it_hits()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("deep_3"));
        driver.Until("the player has the launcher", 20, static () => Held == "@weapons/rocket_launcher" && GameDriver.State(GameDriver.Unit) == "cover");
        var wheel = SceneObject.Find("Steam0")!.Transform.Find("Wheel")!.Object;
        driver.ComeOut();
        driver.Until("the player aims", 3, static () => GameDriver.State(GameDriver.Unit) == "fire");
        FireRocketAt(driver, wheel.Transform.Position);
        driver.Until("steam comes out", 3, () => !wheel.ActiveInScene, GameDriver.Heal);
    }

    [Fact]
    public void Rockets_do_not_hurt_a_player_who_reloads_in_cover_with_the_finger_down()
    {
        using var driver = Play("kind-rocketeer");
        driver.Until("a rocket flies", 40, static () => SceneObject.Find("EnemyRocket(Clone)") != null, GameDriver.Heal);
        var rocket = SceneObject.Find("EnemyRocket(Clone)")!;
        GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>().Current = 0;
        driver.ComeOut();
        float health = 0;
        driver.Until("the rocket explodes", 3, () => !rocket.IsAlive(), () => health = GameDriver.Unit.Get<ecs.Health>().Current);
        driver.Wait(0.1f);
        Assert.True(driver.IsDown);
        Assert.Equal(("cover", health), (GameDriver.State(GameDriver.Unit), GameDriver.Unit.Get<ecs.Health>().Current));
    }

    [Fact]
    public void A_lift_halts_at_the_next_floor_and_opens_its_gate()
    {
        using var driver = Play("thing-lift", "lift_level.Level");
        var person = new HumanBot(driver, 1);
        driver.Until("the second floor", 60, static () => GameDriver.Enemies.Count > 0 && SceneObject.Find("Dress")!.Transform.Find("Floor1")!.Object.ActiveSelf, () => FightUnhurt(person));
        driver.Wait(1.2f);
        var lift = SceneObject.Find("Lift")!.Transform;
        var storeys = Enumerable.Range(0, 4).Select(i => lift.Find($"Storey{i}")!).OrderBy(static storey => storey.Position.Y).ToList();
        Assert.Equal([-5, 0, 5, 10], storeys.Select(static storey => MathF.Round(storey.Position.Y, 3)));
        Assert.True(storeys[1].Find("Floor2")!.Object.ActiveInScene);
        Assert.InRange(storeys[1].Find("Gate")!.Position.Y, 3.5f, 3.7f);
    }

    /// <summary>A sniper rifle shoots through helmets, and a revolver through the plates on the chest.</summary>
    [Theory]
    [InlineData("@weapons/rifle/tier_1", "Head", true)]
    [InlineData("@weapons/sniper_rifle/tier_1", "Head", false)]
    [InlineData("@weapons/sniper_rifle/tier_1", "Chest", true)]
    [InlineData("@weapons/revolver/tier_1", "Chest", false)]
    public void Armour_stops_the_first_hits_and_then_comes_off(string weapon, string part, bool stops)
    {
        using var driver = new GameDriver(scene: new("kind-breaker"))
        {
            Prepare = () =>
            {
                var proto = G.Configs.Get<ProtoWeapon>(weapon);
                G.Character.Equipment.EquipInSlot(LootSpawn.Create(proto.id, 1), proto.equipment_slot[0]);
                if (proto.equipment_slot[0] == EnumUnitEquipmentSlot.WEAPON_1)
                    G.Character.Equipment.FindSlot(EnumUnitEquipmentSlot.WEAPON_2)!.Reset();
            },
        };
        Assert.True(driver.Begin(1));
        driver.Until("the enemy can be seen", 20, () => Breaker() is { IsAlive: true } seen && GameDriver.State(GameDriver.Unit) == "cover" && GameDriver.IsSeen(seen, part));
        var breaker = Breaker();
        var armour = breaker.Get<ecs.Dresses>().GetClothesWithType(part == "Head" ? EnumUnitEquipmentSlot.HEAD : EnumUnitEquipmentSlot.BODY);
        float armourHealth = armour.Get<ecs.Health>().Current, health = breaker.Get<ecs.Health>().Current;
        driver.Until("the enemy is hit", 20, () => armour.Get<ecs.Health>().Current < armourHealth || breaker.Get<ecs.Health>().Current < health, () => driver.Fight(part));
        Assert.Equal(stops, armour.Get<ecs.Health>().Current < armourHealth);
        Assert.Equal(stops, breaker.Get<ecs.TRS>().FindChild("Plates")!.GetComponent<ParticleSystem>()!.IsPlaying);
        if (stops)
            driver.Until("the armour comes off", 30, () => !breaker.Get<ecs.Dresses>().Has(armour), () => driver.Fight(part));

        static Entity Breaker() => GameDriver.Enemies.Find(static enemy => enemy.Has<ecs.Dresses>());
    }

    static void FightUnhurt(HumanBot person)
    {
        GameDriver.Heal();
        person.Fight();
    }

    /// <summary>Moves the crosshair to a point and lifts the finger, which fires the rocket launcher.</summary>
    static void FireRocketAt(GameDriver driver, Vector3 point)
    {
        for (int i = 0; i < 40; i++)
        {
            driver.AimAt(point);
            driver.Step();
        }
        driver.Hide();
    }

    static string Held => GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity is { IsAlive: true } weapon ? weapon.Get<ecs.Weapon>().Proto!.strid : "";

    static Entity EntityOf(string name) => SceneObject.Find(name)!.GetComponent<EntityConversion.EntityProvider>()!.Entity;

    static GameDriver Play(string scene, string script = "level.Level", float harder = 0)
    {
        var driver = new GameDriver(scene: new(scene, script));
        Assert.True(driver.Begin(1, harder));
        return driver;
    }

    /// <summary>Shoots at an object until the condition holds. The path "Gate/Panel" means the child Panel of the object Gate.</summary>
    static void Shoot(GameDriver driver, string path, Func<bool> isDone)
    {
        string[] names = path.Split('/', 2);
        var thing = SceneObject.Find(names[0])!.Transform;
        thing = names.Length > 1 ? thing.Find(names[1])! : thing;
        driver.ComeOut();
        driver.Until($"{path} has been shot", 20, isDone, () => driver.AimAt(thing.GetComponent<Collider>()!.Bounds.Center));
        driver.Hide();
    }

    [Fact]
    public void The_Stacker_is_hurt_by_his_own_load_and_comes_down_in_the_end()
    {
        using var driver = new GameDriver();
        var (boss, load) = MeetStacker(driver);
        float health = boss.Get<ecs.Health>().Current, most = boss.Get<ecs.Health>().Max;
        driver.ComeOut();
        driver.Until("the load has fallen", 10, () => !load.IsAlive(), () => driver.AimAt(load.Transform.Position));
        driver.Hide();
        Assert.InRange((health - boss.Get<ecs.Health>().Current) / most, 0.3f, 0.4f);         // the load that fell from the crane took a third of the boss's health
        driver.Until("the boss's men fight, too", 30, static () => GameDriver.Enemies.Count > 1, GameDriver.Heal);
        var man = GameDriver.Enemies.First(enemy => enemy != boss);
        GameDriver.Strike(man);
        driver.Wait(0.1f);
        GameDriver.Level.NewEntity().Get<ecs.RunScript>().script = new ConfQuill { module = "stacker_level", fn = "stacker_level.Withdraw" }
            .Start(man.ToVal(G.VM), man.Get<ecs.CurrentCover>().Entity.ToVal(G.VM));
        driver.Wait(0.1f);
        Assert.Equal("done", GameDriver.State(man));        // a man who has fallen must not get up and run away
        boss.Get<ecs.Health>().Current = most * 0.3f;
        driver.Until("the boss has come down", 30, () => boss.Get<ecs.TRS>().pos.Y < 0.1f, GameDriver.Heal);
    }

    [Fact]
    public void The_defeat_window_does_not_wait_for_the_load_that_hangs_beside_the_Stacker()
    {
        using var driver = new GameDriver();
        MeetStacker(driver);
        GameDriver.Strike(GameDriver.Unit);
        driver.Press("ReviveWindow", "No");
        driver.Until("the defeat", 4, static () => GameDriver.Sees("LoseWindow"));
    }

    [Fact]
    public void A_player_who_falls_while_the_Stacker_jumps_down_runs_on_only_after_getting_up()
    {
        using var driver = new GameDriver();
        var boss = MeetStacker(driver).Boss;
        boss.Get<ecs.Health>().Current = boss.Get<ecs.Health>().Max * 0.3f;
        driver.Until("the Stacker jumps down", 5, () => GameDriver.State(boss) == "jump", GameDriver.Heal);
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 5, static () => GameDriver.Sees("ReviveWindow"));
        var fell = GameDriver.Unit.Get<ecs.TRS>().pos;
        driver.Wait(5);
        Assert.Equal(("done", fell), (GameDriver.State(GameDriver.Unit), GameDriver.Unit.Get<ecs.TRS>().pos));
        driver.Press("ReviveWindow", "Revive");
        driver.Until("the player runs to the next cover", 3, static () => GameDriver.State(GameDriver.Unit) == "run");
    }

    [Fact]
    public void A_player_who_runs_after_the_Stacker_pays_for_a_grenade_in_flight_but_cannot_throw_another()
    {
        using var driver = new GameDriver { Prepare = static () => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1")) };
        var boss = MeetStacker(driver).Boss;
        boss.Get<ecs.Health>().Current = boss.Get<ecs.Health>().Max * 0.3f;
        driver.Until("the Stacker jumps down", 5, () => GameDriver.State(boss) == "jump", GameDriver.Heal);
        driver.Wait(1.5f);
        Throw();
        driver.Until("the player runs, while the grenade still flies", 0.8f, static () => GameDriver.State(GameDriver.Unit) == "run");
        driver.Wait(1);
        Assert.InRange(Charge(), 10u, 20u);
        Throw();
        driver.Wait(0.1f);
        Assert.InRange(Charge(), 50u, 60u);

        static uint Charge() => GameDriver.Unit.Get<ecs.Stamina>().current;

        static void Throw()
        {
            GameDriver.Unit.Get<ecs.Stamina>().current = 50;
            GameDriver.Use(G.Configs.Get<ProtoAbility>("@abilities/grenade"));
        }
    }

    /// <summary>Begins the level of the Stacker, and waits until the first load hangs beside him.</summary>
    static (Entity Boss, SceneObject Load) MeetStacker(GameDriver driver)
    {
        Assert.True(driver.Begin("yard_6"));
        var load = SceneObject.Find("Load0")!;
        driver.Until("the load hangs beside the Stacker", 30, () => Boss() is { } boss && Vector3.Distance(load.Transform.Position, boss.Get<ecs.TRS>().pos) < 4.6f,
            GameDriver.Heal);
        return (Boss()!.Value, load);

        static Entity? Boss() => GameDriver.Enemies.Where(static enemy => enemy.Get<ecs.TRS>().pos.Y > 3).Select(static enemy => (Entity?)enemy).FirstOrDefault();
    }
}
