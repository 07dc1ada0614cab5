using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Every level of the campaign, played by a person who goes by the picture.</summary>
public class FightTests
{
    const float LongestLevel = 300;

    [Fact]
    public void Nobody_walks_or_falls_into_walls_or_gets_lost_and_every_hit_that_is_seen_counts()
    {
        var faults = new List<string>();
        int played = 0;
        Parallel.For(1, 100, new() { MaxDegreeOfParallelism = 2 }, (level, rest) =>
        {
            string folder = Directory.CreateTempSubdirectory("fight").FullName;
            var (referee, watch) = (new Referee(), new BodyWatch());
            using (var driver = new GameDriver(folder, seed: level))
            {
                if (!driver.Begin(level))
                {
                    rest.Break();
                    return;
                }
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
            Directory.Delete(folder, recursive: true);
            lock (faults)
            {
                played++;
                faults.AddRange(referee.Faults.Concat(watch.Faults).Select(fault => $"Level {level}: {fault}"));
            }
        });
        Assert.True(faults.Count == 0, string.Join('\n', faults));
        Assert.True(played >= 11);
    }

    [Fact]
    public void Whoever_falls_on_his_way_lies_there_and_goes_on_when_he_has_got_up()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        driver.Begin(1);
        driver.Until("he runs", 5, static () => GameDriver.State(GameDriver.Unit) == "run");
        driver.Wait(0.1f);
        Fall();
        driver.Wait(0.1f);
        var fell = GameDriver.Unit.Get<ecs.TRS>().pos;
        driver.Until("the offer", 3, static () => GameDriver.Sees("ReviveWindow"));
        Assert.Equal(fell, GameDriver.Unit.Get<ecs.TRS>().pos);
        GameEventsService.MakeEvent("Revive_Accept");
        driver.Until("he hides", 8, static () => GameDriver.Unit.Get<ecs.CurrentCover>().InCover);
        driver.Wait(1.5f);                          // his body comes after him while it gets up
        var unit = GameDriver.Unit;
        Assert.InRange(Vector3.Distance(unit.Get<ecs.TRS>().pos, unit.Get<ecs.CurrentCover>().Entity.Get<ecs.TRS>().pos), 0, 0.1f);
        Assert.InRange(Vector3.Distance(unit.Get<ecs.TRS>().pos, unit.Get<ecs.UnitView>().Model!.Transform.Position), 0, 0.1f);
    }

    [Fact]
    public void Whoever_falls_in_the_boat_gets_up_and_goes_ashore()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        driver.Begin("river_1");
        Assert.True(Sound.IsPlaying("boat"));
        Fall();
        driver.Until("the offer", 3, static () => GameDriver.Sees("ReviveWindow"));
        driver.Wait(3);                             // the boat is there
        GameEventsService.MakeEvent("Revive_Accept");
        driver.Until("he hides", 15, static () => GameDriver.Unit.Get<ecs.CurrentCover>().InCover);
        driver.Until("enemies", 15, static () => GameDriver.Enemies.Count > 0);
    }

    static void Fall() =>
        GameDriver.Level.NewEntity().Set(new ecs.DamageEvent { receiver = GameDriver.Unit, inflictor = GameDriver.Unit, data = new() { Amount = 100000 } });

    [Fact]
    public void Whoever_was_out_of_reach_for_ten_seconds_comes_to_another_hiding_place()
    {
        string folder = Directory.CreateTempSubdirectory("reach").FullName;
        using (var driver = new GameDriver(folder))
        {
            driver.Begin(1);
            driver.Until("somebody in his cover", 20, static () => GameDriver.Enemies.Exists(static enemy => GameDriver.State(enemy) == "cover"));
            var lost = GameDriver.Enemies.Find(static enemy => GameDriver.State(enemy) == "cover");
            var post = lost.Get<ecs.CurrentCover>().Entity;
            lost.Get<ecs.TRS>().pos = post.Get<ecs.TRS>().pos = new(40, 0, 10);
            driver.Until("another hiding place", 30, () => lost.Get<ecs.CurrentCover>().Entity != post, () =>
            {
                GameDriver.Unit.Get<ecs.Health>().Current = GameDriver.Unit.Get<ecs.Health>().Max;
                foreach (var other in GameDriver.Enemies.Where(enemy => enemy != lost))
                    GameDriver.Level.NewEntity().Set(new ecs.DamageEvent { receiver = other, inflictor = GameDriver.Unit, data = new() { Amount = 1000, Collider = other.Get<ecs.UnitView>().Model!.GetColliderFromEffector("Chest") } });
            });
            driver.Until("him in the picture", 25, () => GameDriver.Look(lost) != null, driver.Hide);
        }
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void Whoever_runs_the_game_can_make_enemies_tougher()
    {
        Assert.Equal(1.5f * HealthOfTheFirst(""), HealthOfTheFirst("GameDifficulty = 2"), 0.01f);

        static float HealthOfTheFirst(string remote)
        {
            string folder = Directory.CreateTempSubdirectory("fight").FullName;
            File.WriteAllText(Path.Combine(folder, "remote.settings"), remote);
            using var driver = new GameDriver(folder);
            driver.Begin(1);
            driver.Until("an enemy with a bar", 20, static () => GameDriver.Enemies.Exists(static enemy => enemy.Has<ecs.HealthView>()));
            return GameDriver.Enemies.Find(static enemy => enemy.Has<ecs.HealthView>()).Get<ecs.Health>().Max;
        }
    }

    [Fact]
    public void A_finger_that_is_still_down_from_the_last_shot_presses_nothing_in_the_window_of_the_victory()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        driver.Begin(4);
        float alone = 0;
        driver.Until("the level is won", 200, static () => GameDriver.Sees("WinWindow"), () =>
        {
            alone = GameDriver.Sees("PlayerWindow") && GameDriver.Enemies.Count == 0 ? alone + GameDriver.Frame : 0;
            if (GameDriver.Sees("PlayerWindow") && (GameDriver.Enemies.Count > 0 || alone > 2))
                driver.Fight();
        });
        Assert.True(driver.IsDown);
        driver.Until("the ways out are there", 6, static () => GameDriver.Find("WinWindow", "Next") is { Object.ActiveInScene: true } next && GameDriver.IsHit(next));
        driver.Wait(0.5f);
        Pointer.Current.Release(UI.Canvas.ToScreen(GameDriver.Find("WinWindow", "Next").Position));
        driver.Wait(2);
        Assert.True(GameDriver.Sees("WinWindow"));
        driver.Press("WinWindow", "Next");
        driver.Until("the next level", 10, static () => !GameDriver.Sees("WinWindow"));
    }

    [Fact]
    public void A_helmet_flies_to_the_player_who_wins_it_and_is_given_once()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        driver.Prepare = () =>
        {
            foreach (var item in G.Configs.Get<ConfLootSheet>(WorldNavigator.Levels[1].reward_loot_table).items)
                if (item.type == EnumLootType.EQUIPMENT)
                    item.drop_chance = 100;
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
        Assert.Equal(2, flying);                                 // and a vest
        Assert.Empty(Scenes.FindAll<DropLoot>());
        Assert.Equal(helmets + 1, Helmets());

        static int Helmets() => G.Character.Inventory.GetAllItems().Count(static item => item.Conf?.strid == "@outfits/helmet/tier_1");
    }

    /// <summary>What scripts remember outlives a level.</summary>
    [Fact]
    public void Whoever_has_left_the_duel_with_the_sight_in_his_hands_has_it_the_next_time_too()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        Assert.True(driver.Begin("river_5"));
        driver.Until("the sight", 60, HasSight, Stand);
        Leave(driver);
        driver.Press("MainWindow", "Pages/Content/Level/Card/Play");
        driver.Until("the level", 15, static () => GameDriver.Sees("PlayerWindow") && !GameDriver.Sees("LoadLevelWindow"));
        driver.Until("the sight", 60, HasSight, Stand);

        static bool HasSight() => GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity is { IsAlive: true } weapon
            && weapon.Get<ecs.Weapon>().Proto!.strid == "@weapons/sniper_rifle/tier_1";
        static void Stand() => GameDriver.Unit.Get<ecs.Health>().Current = 100;
    }

    [Fact]
    public void The_helicopter_of_a_level_that_was_left_is_not_heard_in_the_menu()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        Assert.True(driver.Begin("snow_6"));
        driver.Until("Kestrel", 20, static () => Sound.IsPlaying("rotor"));
        Leave(driver);
        Assert.False(Sound.IsPlaying("rotor"));
    }

    [Fact]
    public void He_is_never_out_of_his_cover_with_a_weapon_that_cannot_fire()
    {
        using var driver = BeginFight("yard_2");
        driver.ComeOut();
        driver.Until("half a magazine", 5, static () => Clip.Current < Clip.Max / 2);
        driver.Hide();
        driver.Until("he reloads", 3, Reloads);
        driver.ComeOut();                           // the finger stays where it is
        for (int magazine = 0; magazine < 2; magazine++)
        {
            driver.Until("the weapon is ready", 5, static () => !Reloads(), static () => Assert.Equal("cover", GameDriver.State(GameDriver.Unit)));
            driver.Until("he is out", 0.1f, static () => GameDriver.State(GameDriver.Unit) == "fire");
            driver.Until("all of it is fired", 6, static () => Clip.Current == 0, static () => GameDriver.Unit.Get<ecs.Health>().Current = 100);
            driver.Until("he is down and reloads", 0.5f, static () => GameDriver.State(GameDriver.Unit) == "cover" && Reloads());
        }

        static bool Reloads() => GameDriver.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveInScene;
    }

    [Fact]
    public void Whoever_has_reloaded_has_his_hands_free()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        Assert.True(driver.Begin(1));
        var weapons = G.Configs.All<ProtoWeapon>().Where(static weapon => weapon.upgrade_resource != 0).ToList();
        Assert.NotEmpty(weapons);
        Assert.All(weapons, static weapon =>
        {
            var held = Resources.Load<SceneObject>(weapon.prefab)!.GetComponent<Demo.Scripts.Runtime.Base.Weapon>()!;
            Assert.True(held.ReloadClip!.Seconds <= weapon.tech_stats.duration_reload, $"{weapon.prefab} moves for {held.ReloadClip.Seconds} s");
        });
    }

    [Fact]
    public void A_flash_stays_at_the_muzzle_while_the_aim_moves()
    {
        using var driver = BeginFight("yard_1");
        driver.ComeOut();
        driver.Until("a shot", 5, static () => Clip.Current < Clip.Max);
        var aim = GameDriver.Unit.Get<ecs.TRS>().pos + new Vector3(-3, 1.5f, 12);
        float farthest = 0;
        for (int i = 0; i < 60; i++)
        {
            driver.AimAt(aim + new Vector3(0.1f * i, 0, 0));
            driver.Step();
            var muzzle = GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponFirePoint>().Point!.Position;
            foreach (var flash in Host.Current.Store<Effects>().Running)
                if (flash is { Name: "player-shot", Age: > 0.02f and < 0.07f })       // the kick of the shot is over
                    farthest = MathF.Max(farthest, Vector3.Distance(flash.Position, muzzle));
        }
        Assert.InRange(farthest, 0.001f, 0.12f);
    }

    [Theory]
    [InlineData("rifle")]
    [InlineData("burst_rifle")]
    public void A_weapon_fires_as_often_where_fewer_pictures_are_drawn(string weapon)
    {
        float[] seconds = [.. new[] { 60f, 30, 20 }.Select(Fire)];
        Assert.All(seconds, taken => Assert.InRange(taken, seconds[0] - 0.06f, seconds[0] + 0.06f));      // a picture more or less

        // Returns how long 15 bullets take from the first one on.
        float Fire(float pictures)
        {
            using var driver = BeginFight("yard_1", () =>
            {
                foreach (var slot in G.Character.Equipment.FindSlots(EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2))
                    slot.Reset();
                G.Character.Equipment.Equip(LootSpawn.Create(G.Configs.Get<ProtoEquipment>($"@weapons/{weapon}/tier_1").id, 1));
            });
            driver.Pace = 1 / pictures;
            driver.ComeOut();
            driver.Until("a shot", 2, static () => Clip.Current < Clip.Max);
            int last = Clip.Current - 15;
            double first = Clock.Time;
            driver.Until("the last one", 5, () => Clip.Current <= last, static () => GameDriver.Unit.Get<ecs.Health>().Current = 100);
            return (float)(Clock.Time - first);
        }
    }

    static ecs.WeaponClip Clip => GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>();

    [Fact]
    public void Abilities_share_a_charge_and_a_medkit_waits_until_it_is_needed()
    {
        using var driver = BeginFight("yard_1", static () =>
        {
            foreach (string piece in (string[])["vest", "belt"])
                G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>($"@outfits/{piece}/tier_1"));
        });
        const string medkit = "Boosters/BoosterView_Abilities/Medkit", grenade = "Boosters/BoosterView_Abilities/Grenade";
        GameDriver.Unit.Get<ecs.Stamina>().current = 80;
        driver.Step();
        Assert.Equal((true, false), (CanUse(grenade), CanUse(medkit)));
        GameDriver.Unit.Get<ecs.Health>().Current -= 40;
        driver.Step();
        Assert.Equal((true, true), (CanUse(grenade), CanUse(medkit)));
        Assert.Equal("50", ViewOf(medkit).Find("Cost/Count")!.GetComponent<Label>()!.Text);
        float health = GameDriver.Unit.Get<ecs.Health>().Current;
        driver.Touch(ViewOf(medkit));
        driver.Wait(0.1f);
        Assert.InRange(GameDriver.Number("BoostersWindow", "Charge/Number"), 30, 31);
        Assert.Equal((false, false), (CanUse(grenade), CanUse(medkit)));
        driver.Wait(2);
        Assert.True(GameDriver.Unit.Get<ecs.Health>().Current > health);

        static Transform ViewOf(string path)
        {
            var buttons = GameDriver.Find("BoostersWindow", "Boosters");
            return Enumerable.Range(0, buttons.ChildCount).Select(buttons.GetChild).First(view => path.EndsWith(view.Name, StringComparison.Ordinal));
        }

        static bool CanUse(string path) => ViewOf(path).GetComponent<Button>()!.CanBePressed;
    }

    [Theory]
    [InlineData("gloves", "breath", 3)]
    [InlineData("charm", "cold", 2.5f)]
    public void An_ability_lasts_as_long_with_a_pause_in_it(string piece, string ability, float seconds)
    {
        using var driver = BeginFight("yard_1", () => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>($"@outfits/{piece}/tier_1")));
        GameDriver.Unit.Get<ecs.Stamina>().current = 100;
        GameEventsService.MakeEvent("BoosterActivated", (int)G.Configs.Get<ProtoAbility>($"@abilities/{ability}").id);
        driver.Until("it works", 2, Works);
        driver.Wait(seconds / 2);
        var pause = GameDriver.Find("LevelPauseWindow", "Panel").GetComponent<LevelPausePanel>()!;
        pause.Open();
        driver.Wait(2 * seconds);
        pause.Close();
        driver.Step();
        float left = 0;
        driver.Until("it is over", seconds, static () => !Works(), () => left += driver.Pace);
        Assert.InRange(left, seconds / 2 - 0.15f, seconds / 2 + 0.15f);

        static bool Works() => Clock.Scale is > 0.3f and < 0.5f ||
            GameDriver.Enemies.Exists(static enemy => enemy.Has<ecs.StatusEffects>() && enemy.Get<ecs.StatusEffects>().IsActive(EnumStatusEffect.FREEZE));
    }

    [Fact]
    public void A_lesson_that_nobody_follows_comes_three_times_and_never_outlives_its_level()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        driver.Prepare = static () =>
        {
            Save.Tutorial.AddCompleted("Arsenal");              // a lesson of the menu
            G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1"));
        };
        Assert.True(driver.Begin("yard_3"));
        string lesson = Localization.Translate("Teach/Ability");
        for (int level = 0; level < 4; level++)
        {
            bool isTold = false;
            for (float seconds = 0; seconds < 45 && !isTold; seconds += GameDriver.Frame)
            {
                GameDriver.Unit.Get<ecs.Health>().Current = 100;
                isTold = GameDriver.Sees("TutorialWindow") && UI.GetWindow<TutorialWindow>()!.GetComponentsInChildren<Label>().Exists(label => label.Text == lesson);
                driver.Step();
            }
            Assert.Equal(level < 3, isTold);
            if (level < 2)
                driver.Wait(8);
            Leave(driver);
            Assert.False(GameDriver.Sees("TutorialWindow"));
            if (level == 3)
                return;
            driver.Press("MainWindow", "Pages/Content/Level/Card/Play");
            driver.Until("the level", 15, static () => GameDriver.Sees("PlayerWindow") && !GameDriver.Sees("LoadLevelWindow"));
        }
    }

    [Fact]
    public void The_first_marked_enemy_tells_what_his_color_means_once()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        Assert.True(driver.Begin("snow_1"));
        string lesson = Localization.Translate("Teach/Color");
        driver.Until("the lesson", 90, IsTold);             // nobody has fired yet
        driver.Until("its end", 10, () => !IsTold());
        Assert.True(Save.Tutorial.IsCompleted("Color"));

        bool IsTold()
        {
            GameDriver.Unit.Get<ecs.Health>().Current = 100;
            return GameDriver.Sees("TutorialWindow") && UI.GetWindow<TutorialWindow>()!.GetComponentsInChildren<Label>().Exists(label => label.Text == lesson);
        }
    }

    [Theory]
    [InlineData(658, 1426)]
    [InlineData(360, 640)]
    [InlineData(768, 1024)]
    [InlineData(1280, 720)]
    public void Arrows_of_a_warning_lie_under_no_button_wherever_the_player_looks(int width, int height)
    {
        using var driver = BeginFight("town_4");
        Host.Current.ScreenSize = new(width, height);
        driver.Wait(2.5f);                                          // the buttons have come
        foreach (string warning in (string[])["Ground", "Strike", "Cover", "Roller"])
            foreach (float aside in (float[])[-6, 0, 6])
            {
                driver.Hide();
                var post = GameDriver.Unit.Get<ecs.CurrentCover>().Entity.Get<ecs.TRS>().tfm!;
                driver.ComeOut();
                for (int frame = 0; frame < 60; frame++)
                {
                    GameDriver.Unit.Get<ecs.Health>().Current = 100;
                    driver.AimAt(post.ToWorldPoint(new(aside, 1, 9)));
                    driver.Step();
                }
                var sign = Assets.Reuse(Assets.Load<WarningIndicator>($"Objects/Warnings/{warning}"));
                sign.Transform.Position = post.Position;
                sign.Transform.SetParent(post);
                sign.Transform.LocalRotation = Quaternion.Identity;
                sign.Play(0.5f);
                driver.Wait(0.1f);
                var arrows = sign.Transform.Find("Arrows")!;
                var box = arrows.GetComponent<Renderer>()!.ShapeBox!.Value;
                var corners = new[] { box.Min, box.Max, new(box.Min.X, box.Max.Y, 0), new(box.Max.X, box.Min.Y, 0) }
                    .Select(corner => UI.Canvas.WorldToCanvasPosition(arrows.ToWorldPoint(corner))).ToList();
                float left = corners.Min(static corner => corner.X), right = corners.Max(static corner => corner.X);
                float low = corners.Min(static corner => corner.Y), high = corners.Max(static corner => corner.Y);
                string where = $"{warning}, {aside} m aside: {left:0} to {right:0}, {low:0} to {high:0}";
                Assert.True(left > -UI.Canvas.Size.X / 2 && right < UI.Canvas.Size.X / 2, where);
                foreach (var button in Scenes.FindAll<Button>().Where(static button => button.Object.ActiveInScene && button.Name != "Area"))
                {
                    var element = (RectTransform)button.Transform;
                    var corner = element.ToWorldPoint(new(element.Rect.X, element.Rect.Y, 0));
                    Assert.False(left < corner.X + element.Rect.Width && corner.X < right && low < corner.Y + element.Rect.Height && corner.Y < high, $"{where}, on {button.Name}");
                }
                driver.Wait(0.6f);
            }
    }

    [Fact]
    public void Nobody_hides_under_the_abilities_while_the_view_rests_in_the_middle()
    {
        var faults = new List<string>();
        for (int level = 1; level <= 8; level++)
        {
            using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
            Assert.True(driver.Begin(level));
            Host.Current.ScreenSize = new(658, 1170);
            driver.Until("the first hiding place", 30, static () => GameDriver.State(GameDriver.Unit) == "cover");
            driver.Wait(3);                                         // the buttons have come
            var eye = CameraManager.Main.Transform;
            var buttons = Scenes.FindAll<BoosterView>().Where(static view => view.Object.ActiveInScene).Select(static view => (RectTransform)view.Transform).ToList();
            var posts = new FilterQuery().With<ecs.Cover>().With<ecs.TargetLevelStage>().ToList(GameDriver.Level);
            foreach (var own in posts.Where(static post => post.Has<ecs.CoverLink>()))
                foreach (var view in new[] { own.Get<ecs.CoverLink>().CameraPoint!, own.Get<ecs.CoverLink>().OutCoverCameraPoint! })
                {
                    (eye.Position, eye.Rotation) = (view.Position, view.Rotation);
                    foreach (var post in posts.Where(post => !post.Has<ecs.CoverLink>() && post.Get<ecs.TargetLevelStage>().Index == own.Get<ecs.TargetLevelStage>().Index))
                        foreach (float height in (float[])[1.1f, 1.6f])         // chest and head of whoever fires there
                        {
                            var seen = UI.Canvas.WorldToCanvasPosition(post.Get<ecs.TRS>().pos + Vector3.UnitY * height);
                            if (buttons.Exists(button => Vector2.Distance(new(seen.X, seen.Y), new Vector2(button.Position.X, button.Position.Y) + button.Rect.Center) < button.Rect.Width / 2 + 30))
                                faults.Add($"Level {level}, {view.Name} of {own.Get<ecs.TRS>().tfm!.Name}: {post.Get<ecs.TRS>().tfm!.Name}, {height} m, {seen.X:0} {seen.Y:0}");
                        }
                }
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    [Fact]
    public void A_level_is_won_once_the_last_enemy_has_fallen_and_lost_once_the_hostage_has()
    {
        Assert.Equal("WinWindow", End(static (captor, hostage) => [captor, hostage], static (captor, hostage) => []));       // one shot hits both
        Assert.Equal("WinWindow", End(static (captor, hostage) => [captor], static (captor, hostage) => [hostage]));
        Assert.Equal("LoseWindow", End(static (captor, hostage) => [hostage], static (captor, hostage) => [captor]));

        static string End(Func<Entity, Entity, Entity[]> first, Func<Entity, Entity, Entity[]> then)
        {
            using var driver = BeginFight("town_4");
            Entity hostage = default;
            driver.Until("the hostage", 120, () => hostage.IsAlive && hostage.Has<ecs.Hostage>() && hostage.Get<ecs.Hostage>().Kidnapper.IsAlive, () =>
            {
                GameDriver.Unit.Get<ecs.Health>().Current = 100;
                foreach (var enemy in GameDriver.Enemies)
                    if (enemy.Has<ecs.Kidnapper>())
                        hostage = enemy.Get<ecs.Kidnapper>().Hostage;
                    else if (GameDriver.State(enemy) is "cover" or "fire")
                        Beat(enemy);
            });
            var captor = hostage.Get<ecs.Hostage>().Kidnapper;
            Array.ForEach(first(captor, hostage), Beat);
            driver.Step();
            driver.Step();
            Array.ForEach(then(captor, hostage), Beat);
            driver.Until("the end", 15, static () => GameDriver.Sees("WinWindow") || GameDriver.Sees("LoseWindow"));
            return GameDriver.Sees("WinWindow") ? "WinWindow" : "LoseWindow";
        }

        static void Beat(Entity unit)
        {
            var hit = new DamageData { Amount = 10000, Collider = unit.Get<ecs.UnitView>().Model!.GetColliderFromEffector("Chest") };
            GameDriver.Level.NewEntity().Set(new ecs.DamageEvent { receiver = unit, inflictor = GameDriver.Unit, data = hit });
        }
    }

    /// <summary>He hides, and somebody is there to shoot at.</summary>
    static GameDriver BeginFight(string level, Action? prepare = null)
    {
        var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName) { Prepare = prepare };
        Assert.True(driver.Begin(level));
        driver.Until("enemies", 30, static () => GameDriver.Enemies.Count > 0 && GameDriver.State(GameDriver.Unit) == "cover");
        return driver;
    }

    static void Leave(GameDriver driver)
    {
        driver.Press("LevelPauseWindow", "Pause");
        driver.Press("LevelPauseWindow", "Panel/Card/Map");
        driver.Until("the menu", 10, static () => GameDriver.Sees("MainWindow"));
        driver.Wait(2);
    }
}
