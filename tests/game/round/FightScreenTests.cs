using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>What lies over a fight: abilities, lessons, warnings.</summary>
public class FightScreenTests
{
    [Fact]
    public void Abilities_share_a_charge_and_a_medkit_waits_until_it_is_needed()
    {
        using var driver = GameDriver.InFight("yard_1", static () =>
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
        driver.Touch(ViewOf(grenade));              // too early: he does not come out for that
        Assert.Equal("cover", GameDriver.State(GameDriver.Unit));
        driver.Wait(2);
        Assert.True(GameDriver.Unit.Get<ecs.Health>().Current > health);

        static Transform ViewOf(string path)
        {
            var buttons = GameDriver.Find("BoostersWindow", "Boosters");
            return Enumerable.Range(0, buttons.ChildCount).Select(buttons.GetChild).First(view => path.EndsWith(view.Name, StringComparison.Ordinal));
        }

        static bool CanUse(string path) => ViewOf(path).GetComponent<Button>()!.CanBePressed;
    }

    [Fact]
    public void A_grenade_that_was_in_the_air_when_the_last_one_fell_costs_nothing_and_nobody_throws_one_at_nobody()
    {
        using var driver = GameDriver.InFight("yard_1", static () => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1")));
        var grenade = G.Configs.Get<ProtoAbility>("@abilities/grenade");
        GameDriver.Use(grenade);
        driver.Until("it is thrown", 0.5f, static () => Charge() < 10);
        uint before = 100;
        driver.Until("it comes back", 3, () => Charge() >= before + 40, () => { FellAll(); before = Charge(); });
        driver.Wait(5);                             // it has rested
        FellAll();
        driver.Wait(0.1f);
        FellAll();
        GameDriver.Use(grenade);                    // the finger was on its way
        driver.Wait(0.1f);
        Assert.InRange(Charge(), 40u, 100u);

        static void FellAll() => GameDriver.Enemies.ForEach(static enemy => enemy.Get<ecs.Health>().Current = 0);
    }

    static uint Charge() => GameDriver.Unit.Get<ecs.Stamina>().current;

    [Theory]
    [InlineData(0.9f, 40, 2)]
    [InlineData(0.5f, 40, 10)]
    [InlineData(0.5f, 10, 2)]
    [InlineData(0.2f, 10, 10)]
    public void The_charge_comes_faster_for_whoever_needs_a_medkit(float health, uint charge, int gained)
    {
        using var driver = GameDriver.InFight("yard_1", static () => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/belt/tier_1")));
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
    public void A_shotgun_says_that_it_is_for_close_enemies_once_most_of_a_shot_is_wasted()
    {
        using var driver = GameDriver.InFight("yard_5", static () => Belongings.GiveOnly("shotgun"));
        driver.Until("the lesson", 60, static () => IsTold("Teach/Scatter"), () =>
        {
            GameDriver.Heal();
            driver.Fight("Chest");
        });
    }

    [Fact]
    public void Boosters_count_where_a_star_asks_for_abilities()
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
    public void Buttons_make_way_for_who_stands_behind_them_while_a_finger_aims()
    {
        using var driver = GameDriver.InFight("yard_1", static () => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/belt/tier_1")));
        var buttons = GameDriver.Find("BoostersWindow", "Boosters").GetComponent<CanvasGroup>()!;
        driver.ComeOut();
        driver.Wait(0.1f);
        Assert.Equal(1, buttons.Alpha);             // a short touch
        driver.Wait(0.4f);
        Assert.InRange(buttons.Alpha, 0, 0.2f);
        driver.Hide();
        driver.Wait(0.1f);
        Assert.Equal(1, buttons.Alpha);
    }

    /// <summary>The sight may rest on him, or on what he stands on.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(-1.5f)]
    public void A_grenade_lands_at_the_boss_at_whom_it_is_thrown(float above)
    {
        using var driver = GameDriver.InFight("yard_6", static () => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1")));
        Entity boss = default;
        driver.Until("he stands on his stack", 20, () => boss.IsAlive, () => boss = GameDriver.Enemies.Find(static enemy => enemy.Get<ecs.TRS>().pos.Y > 3));
        driver.Until("the view rides to him", 5, static () => !GameDriver.Sees("PointAimWindow"));
        driver.Until("it is back", 10, () => GameDriver.Sees("PointAimWindow") && GameDriver.IsSeen(boss, "Chest"));
        float aimed = 0;
        driver.Until("he is aimed at", 10, () => aimed > 1, () =>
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
        driver.Until("it has hurt him", 2, () => boss.Get<ecs.Health>().Current < health);
    }

    [Theory]
    [InlineData("gloves", "breath", 3)]
    [InlineData("charm", "cold", 2.5f)]
    public void An_ability_lasts_as_long_with_a_pause_in_it(string piece, string ability, float seconds)
    {
        using var driver = GameDriver.InFight("yard_1", () => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>($"@outfits/{piece}/tier_1")));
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
        using var driver = new GameDriver();
        driver.Prepare = static () =>
        {
            Save.Tutorial.AddCompleted("Arsenal");              // a lesson of the menu
            G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1"));
        };
        Assert.True(driver.Begin("yard_3"));
        for (int level = 0; level < 4; level++)
        {
            bool isTold = false;
            for (float seconds = 0; seconds < 45 && !isTold; seconds += GameDriver.Frame)
            {
                GameDriver.Heal();
                isTold = IsTold("Teach/Ability");
                driver.Step();
            }
            Assert.Equal(level < 3, isTold);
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
    public void Whoever_only_hides_reads_before_each_grenade_what_to_do_until_he_has_done_it()
    {
        using var driver = GameDriver.InFight("yard_3");
        for (int grenade = 0; grenade < 2; grenade++)
        {
            float read = 0;
            driver.Until("yellow arrows", 30, IsCalled, () =>
            {
                GameDriver.Heal();
                read = IsTold("Teach/Hiding") ? read + driver.Pace : 0;
            });
            Assert.InRange(read, 1.9f, 5);
            if (grenade == 0)
                driver.Until("he is hit", 4, static () => GameDriver.Unit.Get<ecs.Health>().Normalize < 1 && !IsCalled());
        }
        driver.ComeOut();
        driver.Until("it is known", 5, static () => Save.Tutorial.IsCompleted("Hiding"), GameDriver.Heal);

        static bool IsCalled() => Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.IsWarning);
    }

    [Fact]
    public void An_ability_says_once_what_it_is_when_it_can_be_used()
    {
        using var driver = GameDriver.InFight("yard_4", static () => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/gloves/tier_1")));
        uint charge = 40;
        for (float seconds = 0; seconds < 4; seconds += GameDriver.Frame)
        {
            Assert.False(IsTold("Teach/Breath"));
            Stay();
            driver.Step();
        }
        charge = 100;
        driver.Until("the lesson", 30, static () => IsTold("Teach/Breath"), Stay);
        driver.Until("a hand points at the button", 0.1f, Points, Stay);
        driver.ComeOut();                           // the buttons make way
        driver.Until("it has gone with them", 0.1f, static () => !Points(), Stay);
        driver.Hide();
        driver.Until("it is back", 0.5f, Points, Stay);
        driver.Until("it is known", 10, static () => Save.Tutorial.IsCompleted("Breath"), Stay);
        driver.Until("its end", 1, static () => !IsTold("Teach/Breath"), Stay);

        void Stay()
        {
            GameDriver.Heal();
            GameDriver.Unit.Get<ecs.Stamina>().current = charge;
        }

        static bool Points() => UI.GetWindow<TutorialWindow>()!.GetComponentsInChildren<TutorialFinger>().Exists(static finger => finger.Object.ActiveInScene);
    }

    [Theory]
    [InlineData(0, 0)]
    [InlineData(-0.25f, 0.3f)]
    public void The_aim_stays_on_its_point_when_the_window_is_maximised(float aside, float up)
    {
        using var driver = GameDriver.InFight("yard_1");
        driver.ComeOut();
        driver.Wait(0.8f);
        var aim = UI.GetWindow<PointAimWindow>()!;
        aim.SetOverrideTargetPos(new(UI.Canvas.Size * new Vector2(aside, up), 0));
        driver.Wait(0.5f);
        var before = Way();
        Host.Current.ScreenSize = new(1920, 1080);
        driver.Wait(0.1f);
        Assert.InRange(Vector3.Distance(before, Way()), 0, 0.02f);

        Vector3 Way()
        {
            var pixel = aim.GetScreenAimPos();
            return CameraManager.Main.ScreenRay(new(pixel.X, pixel.Y)).Direction;
        }
    }

    [Theory]
    [InlineData(3, true)]       // a wall far behind him
    [InlineData(9, false)]      // the sky at the upper edge of the picture
    public void A_grenade_aimed_a_little_beside_somebody_finds_him_and_otherwise_lands_where_the_sight_is(float higher, bool isFound)
    {
        using var driver = GameDriver.InFight("yard_1", static () => G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1")));
        driver.Until("somebody hides", 30, static () => GameDriver.Enemies.Exists(Hides), GameDriver.Heal);
        var enemy = GameDriver.Enemies.Find(Hides);
        var aim = UI.GetWindow<PointAimWindow>()!;
        var above = UI.Canvas.WorldToCanvasPosition(enemy.Get<ecs.TRS>().pos + new Vector3(0, higher, 0));
        aim.SetOverrideTargetPos(above);            // the sky, or a wall far behind him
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
        Assert.InRange(GameDriver.Unit.Get<ecs.Stamina>().current, 0u, 3u);           // his fall does not pay for the next one

        static bool Hides(Entity enemy) => GameDriver.State(enemy) == "cover";
    }

    [Fact]
    public void Nobody_is_taught_anything_while_he_is_asked_and_his_buttons_are_back_at_once()
    {
        using var driver = GameDriver.InFight("yard_3", static () =>
        {
            foreach (string known in (string[])["FirstFight", "Ability", "Grenade"])
                Save.Tutorial.AddCompleted(known);
            G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1"));
        });
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer", 5, static () => GameDriver.Sees("ReviveWindow"));
        Tell("Plate");
        driver.Wait(0.2f);
        Assert.False(GameDriver.Sees("TutorialWindow"));
        driver.Press("ReviveWindow", "Revive");
        driver.Until("his buttons", 0.2f, static () => GameDriver.Sees("BoostersWindow"));
        Assert.All(UI.GetWindow<BoostersWindow>()!.GetComponentsInChildren<Appearance>(), static part => Assert.InRange(part.Delay, 0, 0.5f));
        driver.Until("the lesson", 5, static () => IsTold("Teach/Plate"), static () => Tell("Plate"));
    }

    [Fact]
    public void The_fallen_player_is_lit_up_until_he_gets_up()
    {
        using var driver = GameDriver.InFight("yard_3", static () => Save.Tutorial.AddCompleted("FirstFight"));
        var body = GameDriver.Unit.Get<ecs.UnitView>().Model!.Renderer!;
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the offer", 5, static () => GameDriver.Sees("ReviveWindow"));
        Assert.Equal(1, body.Materials[0].GetFloat("_Fallen"));
        driver.Press("ReviveWindow", "Revive");
        Assert.Equal(0, body.Materials[0].GetFloat("_Fallen"));
    }

    [Fact]
    public void Whoever_gets_up_stays_behind_his_cover_and_fires_only_from_there()
    {
        using var driver = GameDriver.InFight("yard_3", static () => Save.Tutorial.AddCompleted("FirstFight"));
        GameDriver.Strike(GameDriver.Unit);
        driver.Press("ReviveWindow", "Revive");
        float bullets = Bullets();
        driver.ComeOut();
        driver.Wait(0.8f);                          // he is on the ground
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
    public void The_first_marked_enemy_tells_what_his_color_means_once()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin("snow_1"));
        driver.Until("the lesson", 90, static () => IsTold("Teach/Color"), GameDriver.Heal);        // nobody has fired yet
        driver.Until("it is known", 60, static () => Save.Tutorial.IsCompleted("Color"), GameDriver.Heal);      // an attack may come first
        driver.Until("its end", 10, static () => !IsTold("Teach/Color"), GameDriver.Heal);
    }

    [Fact]
    public void Whoever_has_blown_up_a_barrel_is_not_told_that_he_can()
    {
        using var driver = GameDriver.InFight("yard_2");
        foreach (var thing in GameDriver.Things)
            thing.Get<ecs.Health>().Current = 0;
        driver.Wait(0.2f);
        Assert.True(Save.Tutorial.IsCompleted("Barrel"));
    }

    [Fact]
    public void A_lesson_about_an_attack_takes_the_place_of_another_which_comes_again()
    {
        using var driver = GameDriver.InFight("yard_3", static () =>
        {
            Save.Tutorial.AddCompleted("FirstFight");
            Save.Tutorial.AddCompleted("Ability");
        });
        driver.Until("another lesson", 20, static () => IsTold("Teach/Plate"), static () => Tell("Plate"));
        driver.Wait(0.5f);
        Assert.True(IsTold("Teach/Plate"));
        Lesson("Warn", "RedRing");
        driver.Until("what he needs now", 0.1f, static () => IsTold("Teach/RedRing"));
        driver.Until("its end", 10, static () => !IsTold("Teach/RedRing"), GameDriver.Heal);
        Assert.True(Save.Tutorial.IsCompleted("RedRing"));
        Assert.False(Save.Tutorial.IsCompleted("Plate"));
        driver.Until("the other once more", 20, static () => IsTold("Teach/Plate"), static () => Tell("Plate"));
    }

    static void Tell(string name) => Lesson("Tell", name);

    static void Lesson(string how, string name)
    {
        if (GameDriver.Unit.Get<ecs.Health>().IsAlive)
            GameDriver.Heal();
        var isDone = ScriptNatives.GetLevelScript(G.VM, new() { module = "lessons", fn = "lessons.IsDown" });
        new ConfQuill { module = "lessons", fn = "lessons." + how }.Execute(Val.NewStr(G.VM, name), isDone).Release();
    }

    static bool IsTold(string lesson) => GameDriver.Sees("TutorialWindow")
        && UI.GetWindow<TutorialWindow>()!.GetComponentsInChildren<Label>().Exists(label => label.Text == Localization.Translate(lesson));

    [Theory]
    [InlineData(658, 1426)]
    [InlineData(360, 640)]
    [InlineData(768, 1024)]
    [InlineData(1280, 720)]
    public void Arrows_of_a_warning_lie_under_no_button_wherever_the_player_looks(int width, int height)
    {
        using var driver = GameDriver.InFight("town_4");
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
                    GameDriver.Heal();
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
    public void A_booster_that_is_used_up_goes_and_the_other_keeps_its_place()
    {
        using var driver = new GameDriver { Prepare = static () => Array.ForEach(["@boosters/double", "@boosters/plate"], Give) };
        Assert.True(driver.Begin(1));
        driver.Until("the first hiding place", 30, static () => GameDriver.State(GameDriver.Unit) == "cover");
        driver.Wait(3);
        var (other, plate) = (GameDriver.Find("BoostersWindow", "Supplies").GetChild(0), GameDriver.Find("BoostersWindow", "Supplies").GetChild(1));
        var place = other.Position;
        driver.Touch(plate);
        driver.Wait(0.5f);
        Assert.Equal((0, 1, place), (plate.LocalScale.X, other.LocalScale.X, other.Position));
    }

    [Fact]
    public void Nobody_hides_under_abilities_and_boosters_while_the_view_rests_in_the_middle()
    {
        var faults = new List<string>();
        for (int level = 1; level <= 8; level++)
        {
            using var driver = new GameDriver { Prepare = static () => Array.ForEach(["@boosters/double", "@boosters/plate"], Give) };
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

    static void Give(string booster) => G.Character.Inventory.AddItem(new Item(G.Configs.Get<ConfBooster>(booster).id, 1));
}
