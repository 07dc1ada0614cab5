using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

public class FightScreenTests
{
    [Fact]
    public void Abilities_share_one_charge_and_the_medkit_needs_a_hurt_player()
    {
        using var driver = GameDriver.InFight("yard_1", static () => Array.ForEach(["vest", "belt"], Wear));
        const string medkit = "BoosterView_Abilities/Medkit", grenade = "BoosterView_Abilities/Grenade";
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
        driver.Touch(ViewOf(grenade));              // not enough charge yet, so the player stays in cover
        Assert.Equal("cover", GameDriver.State(GameDriver.Unit));
        driver.Wait(2);
        Assert.True(GameDriver.Unit.Get<ecs.Health>().Current > health);

        static Transform ViewOf(string name)
        {
            var buttons = GameDriver.Find("BoostersWindow", "Boosters");
            return Enumerable.Range(0, buttons.ChildCount).Select(buttons.GetChild).First(view => view.Name == name);
        }

        static bool CanUse(string name) => ViewOf(name).GetComponent<Button>()!.CanBePressed;
    }

    [Fact]
    public void Arrows_do_not_point_to_enemies_who_are_still_coming()
    {
        using var driver = GameDriver.InFight("yard_5");
        var arrows = UI.GetWindow<AimPanel>()!.Indicators.IndicatorsContainer;
        for (float left = 25; left > 0; left -= GameDriver.Frame)
        {
            GameDriver.Enemies.FindAll(static enemy => GameDriver.State(enemy) is "cover" or "fire").ForEach(static enemy => GameDriver.Strike(enemy));
            driver.Step();
            Assert.Equal(0, arrows.ChildCount);
        }
    }

    [Fact]
    public void A_grenade_that_meets_no_enemy_costs_no_charge()
    {
        using var driver = GameDriver.InFight("yard_1", static () => Wear("vest"));
        var grenade = G.Configs.Get<ProtoAbility>("@abilities/grenade");
        GameDriver.Use(grenade);
        driver.Until("the grenade is thrown", 0.5f, static () => Charge() < 10);
        uint before = 100;
        driver.Until("the charge comes back", 3, () => Charge() >= before + 40, () => { BeatAllEnemies(); before = Charge(); });
        driver.Wait(5);                             // until the ability can be used again
        BeatAllEnemies();
        driver.Wait(0.1f);
        BeatAllEnemies();
        GameDriver.Use(grenade);
        driver.Wait(0.1f);
        Assert.InRange(Charge(), 40u, 100u);

        static void BeatAllEnemies() => GameDriver.Enemies.ForEach(static enemy => enemy.Get<ecs.Health>().Current = 0);
    }

    static uint Charge() => GameDriver.Unit.Get<ecs.Stamina>().current;

    [Theory]
    [InlineData(0.9f, 40, 2)]
    [InlineData(0.5f, 40, 10)]
    [InlineData(0.5f, 10, 2)]
    [InlineData(0.2f, 10, 10)]
    public void The_charge_returns_faster_when_the_player_needs_a_medkit(float health, uint charge, int gained)
    {
        using var driver = GameDriver.InFight("yard_1", static () => Wear("belt"));
        GameDriver.Unit.Get<ecs.Stamina>().current = charge;
        for (float seconds = 0; seconds < 7.5f; seconds += driver.Pace)
        {
            ref var own = ref GameDriver.Unit.Get<ecs.Health>();
            own.Current = own.Max * health;
            driver.Step();
        }
        Assert.InRange((int)(Charge() - charge), gained - 1, gained + 2);
    }

    [Fact]
    public void Boosters_count_for_stars_that_ask_for_abilities()
    {
        using var driver = GameDriver.InFight("yard_4", static () => G.Character.Inventory.AddItem(new Item(G.Configs.Get<ConfBooster>("@boosters/plate").id, 2)));
        int used = 0;
        GameEventsService.OnEventSent += (type, amount, _) => used += type == EnumGoalsType.USED_ABILITY ? (int)amount : 0;
        for (int plate = 0; plate < 2; plate++)
        {
            driver.Touch(GameDriver.Find("BoostersWindow", "Supplies").GetChild(0));
            driver.Wait(0.5f);
        }
        Assert.Equal(2, used);
    }

    [Fact]
    public void Buttons_fade_while_the_player_aims()
    {
        using var driver = GameDriver.InFight("yard_1", static () => Wear("belt"));
        var buttons = GameDriver.Find("BoostersWindow", "Boosters").GetComponent<CanvasGroup>()!;
        driver.ComeOut();
        driver.Wait(0.1f);
        Assert.Equal(1, buttons.Alpha);             // a short touch does not fade the buttons
        driver.Wait(0.4f);
        Assert.InRange(buttons.Alpha, 0, 0.2f);
        driver.Hide();
        driver.Wait(0.1f);
        Assert.Equal(1, buttons.Alpha);
    }

    [Fact]
    public void A_grenade_cannot_be_wasted_on_a_boss_who_still_waits_for_his_fight()
    {
        using var driver = new GameDriver { Prepare = static () => Wear("vest") };
        driver.Begin("deep_4");
        Assert.NotEmpty(GameDriver.Enemies);
        driver.Until("the player is in cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover");
        driver.Until("the camera shows the boss", 20, static () => CameraManager.GetActiveCamera()?.type == EnumCameraType.START,
            static () => GameDriver.Use(G.Configs.Get<ProtoAbility>("@abilities/grenade")));
        Assert.InRange(Charge(), 40u, 100u);
    }

    [Theory]
    [InlineData("yard_6")]
    [InlineData("town_6")]
    [InlineData("snow_6")]
    [InlineData("river_5")]
    [InlineData("deep_4")]
    public void No_lesson_flashes_up_before_the_camera_introduces_a_boss(string level)
    {
        using var driver = new GameDriver { Prepare = static () => Save.Tutorial.AddCompleted("Ability") };
        driver.Begin(level);
        driver.Until("the camera shows the boss", 30, static () => GameDriver.Sees("ScreenTouchWindow"), static () => Assert.False(GameDriver.Sees("TutorialWindow")));
    }

    [Theory]
    [InlineData("charm", "cold")]
    [InlineData("gloves", "breath")]
    public void No_ability_can_be_wasted_while_the_player_gets_up(string piece, string ability)
    {
        using var driver = GameDriver.InFight("snow_2", () => Wear(piece));
        GameDriver.Unit.Get<ecs.Stamina>().current = 100;
        GameDriver.Strike(GameDriver.Unit);
        driver.Press("ReviveWindow", "Revive");
        for (float seconds = 0; seconds < 0.5f; seconds += driver.Pace)
        {
            GameDriver.Use(G.Configs.Get<ProtoAbility>($"@abilities/{ability}"));
            driver.Step();
        }
        Assert.InRange(Charge(), 90u, 100u);
    }

    [Fact]
    public void The_player_can_hold_his_breath_when_only_a_vehicle_is_left()
    {
        using var driver = GameDriver.InFight("snow_5", static () => Wear("gloves"));
        var vehicle = SceneObject.Find("Crawler0")!.Transform;
        driver.Until("only the vehicle is left", 30, () => GameDriver.Enemies.Count == 0 && vehicle.Position.X > -3,
            static () => GameDriver.Enemies.FindAll(static enemy => GameDriver.State(enemy) is "cover" or "fire").ForEach(static enemy => GameDriver.Strike(enemy)));
        GameDriver.Unit.Get<ecs.Stamina>().current = 100;
        GameDriver.Use(G.Configs.Get<ProtoAbility>("@abilities/breath"));
        driver.Wait(0.1f);
        Assert.InRange(Charge(), 40u, 45u);
    }

    /// <summary>The grenade must hit the boss whether the player aims at him or at the containers on which he stands.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(-1.5f)]
    public void A_grenade_reaches_a_boss_high_above_the_ground(float above)
    {
        using var driver = GameDriver.InFight("yard_6", static () => Wear("vest"));
        Entity boss = default;
        driver.Until("the boss stands on his stack", 20, () => boss.IsAlive, () => boss = GameDriver.Enemies.Find(static enemy => enemy.Get<ecs.TRS>().pos.Y > 3));
        driver.Until("the camera moves to the boss", 5, static () => !GameDriver.Sees("PointAimWindow"));
        driver.Until("the camera is back", 10, () => GameDriver.Sees("PointAimWindow") && GameDriver.IsSeen(boss, "Chest"));
        float aimed = 0;
        driver.Until("the player has aimed at the boss for a second", 10, () => aimed > 1, () =>
        {
            GameDriver.Heal();
            driver.ComeOut();
            driver.AimAt(GameDriver.PartOf(boss, "Chest") + new Vector3(0, above, 0));
            aimed += driver.Pace;
        });
        driver.Hide();
        driver.Wait(0.5f);
        GameDriver.Unit.Get<ecs.Stamina>().current = 100;
        float health = boss.Get<ecs.Health>().Current;
        GameDriver.Use(G.Configs.Get<ProtoAbility>("@abilities/grenade"));
        driver.Until("the grenade hurts the boss", 2, () => boss.Get<ecs.Health>().Current < health);
    }

    [Theory]
    [InlineData("gloves", "breath", 3)]
    [InlineData("charm", "cold", 2.5f)]
    public void A_pause_does_not_shorten_an_ability(string piece, string ability, float seconds)
    {
        using var driver = GameDriver.InFight("yard_1", () => Wear(piece));
        GameDriver.Unit.Get<ecs.Stamina>().current = 100;
        GameDriver.Use(G.Configs.Get<ProtoAbility>($"@abilities/{ability}"));
        driver.Until("the ability works", 2, Works);
        driver.Wait(seconds / 2);
        var pause = GameDriver.Find("LevelPauseWindow", "Panel").GetComponent<LevelPausePanel>()!;
        pause.Open();
        driver.Wait(2 * seconds);
        pause.Close();
        driver.Step();
        float left = 0;
        driver.Until("the ability ends", seconds, static () => !Works(), () => left += driver.Pace);
        Assert.InRange(left, seconds / 2 - 0.15f, seconds / 2 + 0.15f);

        static bool Works() => Clock.Scale is > 0.3f and < 0.5f ||
            GameDriver.Enemies.Exists(static enemy => enemy.TryGet(out ecs.StatusEffects effects) && effects.IsActive(EnumStatusEffect.FREEZE));
    }

    [Fact]
    public void An_ignored_lesson_is_repeated_in_the_next_two_levels_and_never_outlasts_a_level()
    {
        using var driver = new GameDriver();
        driver.Prepare = static () =>
        {
            Save.Tutorial.AddCompleted("Arsenal");              // otherwise the lesson about the arsenal would appear in the menu
            Wear("vest");
        };
        Assert.True(driver.Begin("yard_3"));
        for (int level = 0; level < 4; level++)
        {
            bool isShown = false;
            for (float seconds = 0; seconds < 45 && !isShown; seconds += GameDriver.Frame)
            {
                GameDriver.Heal();
                isShown = IsLessonShown("Teach/Ability");
                driver.Step();
            }
            Assert.Equal(level < 3, isShown);
            if (level < 2)
                driver.Wait(8);
            driver.LeaveForMenu();
            Assert.False(GameDriver.Sees("TutorialWindow"));
            if (level == 3)
                return;
            driver.Play();
        }
    }

    [Fact]
    public void A_lesson_before_each_grenade_tells_hiding_players_to_come_out_until_they_do()
    {
        using var driver = GameDriver.InFight("yard_3");
        for (int grenade = 0; grenade < 2; grenade++)
        {
            float read = 0;
            driver.Until("a yellow warning sign", 30, HasYellowSign, () =>
            {
                GameDriver.Heal();
                read = IsLessonShown("Teach/Hiding") ? read + driver.Pace : 0;
            });
            Assert.InRange(read, 1.9f, 5);
            if (grenade == 0)
                driver.Until("the player is hit", 4, static () => GameDriver.Unit.Get<ecs.Health>().Normalize < 1 && !HasYellowSign());
        }
        driver.ComeOut();
        driver.Until("the lesson is learned", 5, static () => Save.Tutorial.IsCompleted("Hiding"), GameDriver.Heal);

        static bool HasYellowSign() => Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.IsWarning);
    }

    [Fact]
    public void The_lesson_about_an_ability_comes_once_when_the_ability_can_be_used()
    {
        using var driver = GameDriver.InFight("yard_4", static () => Wear("gloves"));
        uint charge = 40;
        for (float seconds = 0; seconds < 4; seconds += GameDriver.Frame)
        {
            Assert.False(IsLessonShown("Teach/Breath"));
            KeepUnhurtWithCharge();
            driver.Step();
        }
        charge = 100;
        driver.Until("the lesson", 30, static () => IsLessonShown("Teach/Breath"), KeepUnhurtWithCharge);
        driver.Until("a hand points at the button", 0.1f, Points, KeepUnhurtWithCharge);
        driver.ComeOut();                           // the buttons fade while the player is out of cover
        driver.Until("the hand disappears with the buttons", 0.1f, static () => !Points(), KeepUnhurtWithCharge);
        driver.Hide();
        driver.Until("the hand is back", 0.5f, Points, KeepUnhurtWithCharge);
        driver.Until("the lesson is learned", 10, static () => Save.Tutorial.IsCompleted("Breath"), KeepUnhurtWithCharge);
        driver.Until("the lesson ends", 1, static () => !IsLessonShown("Teach/Breath"), KeepUnhurtWithCharge);

        void KeepUnhurtWithCharge()
        {
            GameDriver.Heal();
            GameDriver.Unit.Get<ecs.Stamina>().current = charge;
        }

        static bool Points() => UI.GetWindow<TutorialWindow>()!.GetComponentsInChildren<TutorialFinger>().Exists(static finger => finger.Object.ActiveInScene);
    }

    [Fact]
    public void The_lesson_about_the_medkit_waits_until_the_medkit_would_not_be_wasted()
    {
        using var driver = GameDriver.InFight("yard_4", static () => Wear("belt"));
        float health = 0.9f;
        for (float seconds = 0; seconds < 20; seconds += GameDriver.Frame)
        {
            Assert.False(IsLessonShown("Teach/Medkit"));
            KeepHurtWithCharge();
            driver.Step();
        }
        health = 0.5f;
        driver.Until("the lesson", 30, static () => IsLessonShown("Teach/Medkit"), KeepHurtWithCharge);

        void KeepHurtWithCharge()
        {
            ref var own = ref GameDriver.Unit.Get<ecs.Health>();
            own.Current = own.Max * health;
            GameDriver.Unit.Get<ecs.Stamina>().current = 100;
        }
    }

    [Theory]
    [InlineData(0, 0)]
    [InlineData(-0.25f, 0.3f)]
    public void The_crosshair_stays_on_its_point_when_the_window_is_maximised(float aside, float up)
    {
        using var driver = GameDriver.InFight("yard_1");
        driver.ComeOut();
        driver.Wait(0.8f);
        var aim = UI.GetWindow<PointAimWindow>()!;
        aim.SetOverrideTargetPos(new(UI.Canvas.Size * new Vector2(aside, up), 0));
        driver.Wait(0.5f);
        var before = AimDirection();
        Host.Current.ScreenSize = new(1920, 1080);
        driver.Wait(0.1f);
        Assert.InRange(Vector3.Distance(before, AimDirection()), 0, 0.02f);

        Vector3 AimDirection()
        {
            var pixel = aim.GetScreenAimPos();
            return CameraManager.Main.ScreenRay(new(pixel.X, pixel.Y)).Direction;
        }
    }

    [Theory]
    [InlineData(3, true)]       // the crosshair is on a wall far behind the enemy
    [InlineData(9, false)]      // the crosshair is on the sky
    public void A_grenade_aimed_close_to_an_enemy_hits_it_and_otherwise_lands_at_the_crosshair(float higher, bool isFound)
    {
        using var driver = GameDriver.InFight("yard_1", static () => Wear("vest"));
        driver.Until("an enemy is in cover", 30, static () => GameDriver.Enemies.Exists(IsInCover), GameDriver.Heal);
        var enemy = GameDriver.Enemies.Find(IsInCover);
        var aim = UI.GetWindow<PointAimWindow>()!;
        var above = UI.Canvas.WorldToCanvasPosition(enemy.Get<ecs.TRS>().pos + new Vector3(0, higher, 0));
        aim.SetOverrideTargetPos(above);
        driver.Wait(0.5f);
        Assert.DoesNotContain(GameDriver.Enemies, enemy => Vector3.Distance(enemy.Get<ecs.TRS>().pos, aim.GetWorldAimPos()) < 3);
        enemy.Get<ecs.Health>().Current = 1;
        driver.Touch(GameDriver.Find("BoostersWindow", "Boosters").GetChild(0));
        for (float time = 0; time < 1.5f; time += driver.Pace)
        {
            GameDriver.Heal();
            driver.Step();
        }
        Assert.Equal(isFound, !enemy.Get<ecs.Health>().IsAlive);
        Assert.InRange(GameDriver.Unit.Get<ecs.Stamina>().current, 0u, 3u);           // the player regains a little charge (Stamina) with time, but gets none for beating the enemy

        static bool IsInCover(Entity enemy) => GameDriver.State(enemy) == "cover";
    }

    [Fact]
    public void No_lesson_covers_the_offer_of_a_second_life_and_the_buttons_return_right_after_it()
    {
        using var driver = GameDriver.InFight("yard_3", static () =>
        {
            foreach (string known in (string[])["FirstFight", "Ability", "Grenade"])
                Save.Tutorial.AddCompleted(known);
            Wear("vest");
        });
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 5, static () => GameDriver.Sees("ReviveWindow"));
        Tell("Plate");
        driver.Wait(0.2f);
        Assert.False(GameDriver.Sees("TutorialWindow"));
        driver.Press("ReviveWindow", "Revive");
        driver.Until("the buttons", 0.2f, static () => GameDriver.Sees("BoostersWindow"));
        Assert.All(UI.GetWindow<BoostersWindow>()!.GetComponentsInChildren<Appearance>(), static part => Assert.InRange(part.Delay, 0, 0.5f));
        driver.Until("the lesson", 5, static () => IsLessonShown("Teach/Plate"), static () => Tell("Plate"));
    }

    [Fact]
    public void The_attack_music_returns_even_if_no_enemy_is_alive_when_the_player_gets_up()
    {
        using var driver = GameDriver.InFight("town_5", static () => Save.Tutorial.AddCompleted("FirstFight"));
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer of a second life", 5, static () => GameDriver.Sees("ReviveWindow"));
        Assert.False(Sound.IsPlaying("bgm_attack"));
        float alone = 0;
        driver.Until("the first lorry's enemies have fallen", 10, () => alone > 0.6f, () =>
        {
            alone = GameDriver.Enemies.Count == 0 ? alone + GameDriver.Frame : 0;
            GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy));
        });
        GameEventsService.MakeEvent("Revive_Accept");
        driver.AwaitEnemies();
        Assert.True(Sound.IsPlaying("bgm_attack"));
    }

    [Fact]
    public void The_fallen_player_is_lit_up_until_he_gets_up()
    {
        using var driver = GameDriver.InFight("yard_3", static () => Save.Tutorial.AddCompleted("FirstFight"));
        var body = GameDriver.Unit.Get<ecs.UnitView>().Model!.Renderer!;
        GameDriver.Strike(GameDriver.Unit);
        Assert.Equal(0, body.Materials[0].GetFloat("_Fallen"));     // not before he lies on the ground
        driver.Until("the light", 3, () => body.Materials[0].GetFloat("_Fallen") == 1);
        driver.Until("the offer of a second life", 2, static () => GameDriver.Sees("ReviveWindow"));
        driver.Press("ReviveWindow", "Revive");
        Assert.Equal(0, body.Materials[0].GetFloat("_Fallen"));
    }

    [Fact]
    public void After_getting_up_the_player_stays_in_cover_and_fires_only_from_there()
    {
        using var driver = GameDriver.InFight("yard_3", static () => Save.Tutorial.AddCompleted("FirstFight"));
        GameDriver.Strike(GameDriver.Unit);
        driver.Press("ReviveWindow", "Revive");
        float bullets = Bullets();
        driver.ComeOut();
        driver.Wait(0.8f);                          // the player still lies on the ground
        Assert.Equal(bullets, Bullets());
        driver.Hide();
        for (float time = 0; time < 2; time += driver.Pace)
        {
            driver.Step();
            Assert.InRange(GameDriver.PartOf(GameDriver.Unit, "Head").Y - GameDriver.Unit.Get<ecs.TRS>().pos.Y, 0, 1.3f);
        }

        static float Bullets() => GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>().Current;
    }

    [Fact]
    public void The_first_colored_enemy_brings_the_lesson_about_colors_once()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("snow_1"));
        driver.Until("the lesson", 90, static () => IsLessonShown("Teach/Color"), GameDriver.Heal);
        driver.Until("the lesson is learned", 60, static () => Save.Tutorial.IsCompleted("Color"), GameDriver.Heal);      // takes longer if a lesson about an attack interrupts this one
        driver.Until("the lesson ends", 10, static () => !IsLessonShown("Teach/Color"), GameDriver.Heal);
    }

    [Fact]
    public void Blowing_up_a_barrel_completes_the_lesson_about_barrels()
    {
        using var driver = GameDriver.InFight("yard_2");
        foreach (var thing in GameDriver.Things)
            thing.Get<ecs.Health>().Current = 0;
        driver.Wait(0.2f);
        Assert.True(Save.Tutorial.IsCompleted("Barrel"));
    }

    [Theory]
    [InlineData("town_5")]
    [InlineData("snow_5")]
    public void The_lesson_about_tanks_appears_in_levels_with_vehicles(string level)
    {
        using var driver = GameDriver.InFight(level, static () =>
        {
            foreach (string known in new[] { "FirstFight", "Ability", "Gun" })
                Save.Tutorial.AddCompleted(known);
        });
        driver.Until("the lesson", 40, static () => IsLessonShown("Teach/Tank"), GameDriver.Heal);
    }

    [Fact]
    public void A_lesson_about_an_attack_interrupts_another_one_which_comes_again_later()
    {
        using var driver = GameDriver.InFight("yard_3", static () =>
        {
            Save.Tutorial.AddCompleted("FirstFight");
            Save.Tutorial.AddCompleted("Ability");
        });
        driver.Until("the lesson about the plate", 20, static () => IsLessonShown("Teach/Plate"), static () => Tell("Plate"));
        driver.Wait(0.5f);
        Assert.True(IsLessonShown("Teach/Plate"));
        Lesson("Warn", "RedRing");
        driver.Until("the lesson about the attack", 0.1f, static () => IsLessonShown("Teach/RedRing"));
        driver.Until("the lesson about the attack ends", 10, static () => !IsLessonShown("Teach/RedRing"), GameDriver.Heal);
        Assert.True(Save.Tutorial.IsCompleted("RedRing"));
        Assert.False(Save.Tutorial.IsCompleted("Plate"));
        driver.Until("the lesson about the plate again", 20, static () => IsLessonShown("Teach/Plate"), static () => Tell("Plate"));
    }

    /// <param name="window">The window in which the player continues after his fall, or null if he does not fall.</param>
    [Theory]
    [InlineData(null, "")]
    [InlineData("ReviveWindow", "Revive")]
    [InlineData("LoseWindow", "Restart")]
    public void A_lesson_that_ends_with_its_stage_or_a_fall_before_it_can_be_read_comes_again_and_is_not_learned(string? window, string button)
    {
        using var driver = GameDriver.InFight("yard_3", static () =>
        {
            Save.Tutorial.AddCompleted("FirstFight");
            Save.Tutorial.AddCompleted("Ability");
        });
        if (window == "LoseWindow")
            new ConfQuill { module = "second_life", fn = "second_life.Refuse" }.Execute().Release();
        driver.Until("the lesson", 20, static () => IsLessonShown("Teach/Plate"), static () => Tell("Plate"));
        driver.Wait(0.5f);
        if (window != null)
            GameDriver.Strike(GameDriver.Unit);
        else
            new ConfQuill { module = "lessons", fn = "lessons.Interrupt" }.Execute().Release();
        driver.Wait(0.5f);
        Assert.False(IsLessonShown("Teach/Plate"));
        Assert.False(Save.Tutorial.IsCompleted("Plate"));
        if (window != null)
            driver.Press(window, button);
        driver.Until("the level", 15, GameDriver.IsInLevel);
        driver.Until("the lesson again", 20, static () => IsLessonShown("Teach/Plate"), static () => Tell("Plate"));
    }

    static void Tell(string name) => Lesson("Tell", name);

    static void Lesson(string how, string name)
    {
        if (GameDriver.Unit.Get<ecs.Health>().IsAlive)
            GameDriver.Heal();
        var isDone = ScriptNatives.GetLevelScript(G.VM, new() { module = "lessons", fn = "lessons.IsDown" });
        new ConfQuill { module = "lessons", fn = "lessons." + how }.Execute(Val.NewStr(G.VM, name), isDone).Release();
    }

    static bool IsLessonShown(string lesson) => GameDriver.Sees("TutorialWindow")
        && UI.GetWindow<TutorialWindow>()!.GetComponentsInChildren<Label>().Exists(label => label.Text == Localization.Translate(lesson));

    [Theory]
    [InlineData(658, 1426)]
    [InlineData(360, 640)]
    [InlineData(768, 1024)]
    [InlineData(1280, 720)]
    public void No_button_covers_the_arrows_of_a_warning_sign_wherever_the_player_looks(int width, int height)
    {
        using var driver = GameDriver.InFight("town_4");
        Host.Current.ScreenSize = new(width, height);
        driver.Wait(2.5f);                                          // until the buttons have slid in
        foreach (string warning in (string[])["Ground", "Strike", "Cover", "Roller"])
            foreach (float aside in (float[])[-6, 0, 6])
            {
                driver.Hide();
                var cover = GameDriver.Unit.Get<ecs.CurrentCover>().Entity.Get<ecs.TRS>().tfm!;
                driver.ComeOut();
                for (int frame = 0; frame < 60; frame++)
                {
                    GameDriver.Heal();
                    driver.AimAt(cover.ToWorldPoint(new(aside, 1, 9)));
                    driver.Step();
                }
                var sign = Assets.Reuse(Assets.Load<WarningIndicator>($"Objects/Warnings/{warning}"));
                sign.Transform.Position = cover.Position;
                sign.Transform.SetParent(cover);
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
                    bool isInSameColumn = left < corner.X + element.Rect.Width && corner.X < right;
                    bool isInSameRow = low < corner.Y + element.Rect.Height && corner.Y < high;
                    Assert.False(isInSameColumn && isInSameRow, $"{where}, covered by {button.Name}");
                }
                driver.Wait(0.6f);
            }
    }

    [Fact]
    public void A_used_up_booster_disappears_and_the_other_one_keeps_its_place()
    {
        using var driver = new GameDriver { Prepare = static () => Array.ForEach(["@boosters/double", "@boosters/plate"], Give) };
        Assert.True(driver.Begin(1));
        driver.Until("the first cover", 30, static () => GameDriver.State(GameDriver.Unit) == "cover");
        driver.Wait(3);
        var (other, plate) = (GameDriver.Find("BoostersWindow", "Supplies").GetChild(0), GameDriver.Find("BoostersWindow", "Supplies").GetChild(1));
        var place = other.Position;
        driver.Touch(plate);
        driver.Wait(0.5f);
        Assert.Equal((0, 1, place), (plate.LocalScale.X, other.LocalScale.X, other.Position));
    }

    [Fact]
    public void Buttons_of_abilities_and_boosters_cover_no_enemy_while_the_camera_looks_straight_ahead()
    {
        var faults = new List<string>();
        for (int level = 1; level <= 8; level++)
        {
            using var driver = new GameDriver { Prepare = static () => Array.ForEach(["@boosters/double", "@boosters/plate"], Give) };
            Assert.True(driver.Begin(level));
            Host.Current.ScreenSize = new(658, 1170);
            driver.Until("the first cover", 30, static () => GameDriver.State(GameDriver.Unit) == "cover");
            driver.Wait(3);                                         // until the buttons have slid in
            var camera = CameraManager.Main.Transform;
            var buttons = Scenes.FindAll<BoosterView>().Where(static view => view.Object.ActiveInScene).Select(static view => (RectTransform)view.Transform).ToList();
            var covers = new FilterQuery().With<ecs.Cover>().With<ecs.TargetLevelStage>().ToList(GameDriver.Level);
            foreach (var own in covers.Where(static cover => cover.Has<ecs.CoverLink>()))
                foreach (var view in new[] { own.Get<ecs.CoverLink>().CameraPoint!, own.Get<ecs.CoverLink>().OutCoverCameraPoint! })
                {
                    (camera.Position, camera.Rotation) = (view.Position, view.Rotation);
                    foreach (var cover in covers.Where(cover => !cover.Has<ecs.CoverLink>() && cover.Get<ecs.TargetLevelStage>().Index == own.Get<ecs.TargetLevelStage>().Index))
                        foreach (float height in (float[])[1.1f, 1.6f])         // metres from the ground to the chest and the head of an enemy that fires
                        {
                            var seen = UI.Canvas.WorldToCanvasPosition(cover.Get<ecs.TRS>().pos + Vector3.UnitY * height);
                            if (buttons.Exists(button => Vector2.Distance(new(seen.X, seen.Y), new Vector2(button.Position.X, button.Position.Y) + button.Rect.Center) < button.Rect.Width / 2 + 30))
                                faults.Add($"Level {level}, {view.Name} of {own.Get<ecs.TRS>().tfm!.Name}: {cover.Get<ecs.TRS>().tfm!.Name}, {height} m, {seen.X:0} {seen.Y:0}");
                        }
                }
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    static void Wear(string piece) => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>($"@outfits/{piece}/tier_1"));

    static void Give(string booster) => G.Character.Inventory.AddItem(new Item(G.Configs.Get<ConfBooster>(booster).id, 1));
}
