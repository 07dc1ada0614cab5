using Korvel.Autogen;
using Korvel.Content.Quill;
using Korvel.Engine;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Windows that get their content from scripts.</summary>
public sealed class AnnouncementTests : WindowTests
{
    static void Run(string text, params object[] arguments)
    {
        var types = Registration.Register();
        var (modules, problems) = Compiler.Compile(types, [("m.quill", text)]);
        Assert.Empty(problems);
        G.VM = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        var values = arguments.Select(argument =>
        {
            var value = Val.New(G.VM);
            value.SetObj(argument, types.ResolveNamedByPath(argument.GetType().Name) as IType);
            return value;
        });
        new ConfQuill { module = "m", fn = "m.Run" }.Execute([.. values]).Release();
    }

    [Fact]
    public void Scripts_can_announce_goals_and_tick_off_their_lines()
    {
        WindowStage.BeginCampaign();
        Run("""
            func Run(goal: ConfScriptLevelGoal) {
              var window = GetGoalsWindow()
              window.AddGoal(goal)
              window.Clear()
              var first = window.AddGoal(goal)
              var second = window.AddGoal(goal)
              first.Big.SetText("0/3")
              first.Small.SetDone()
              second.Small.SetText("2/3")
              window.Show()
              window.ShowSmall()
            }
            """, new ConfScriptLevelGoal { icon = "skull", desc = "Clear the docks" });
        _stage.Run(0.1f);
        var window = UI.GetOrCreate<GoalsWindow>().Transform;
        Transform cards = window.Find("Announced")!, lines = window.Find("Lines")!;
        Assert.Equal((2, 2), (cards.ChildCount, lines.ChildCount));
        Assert.Equal(("LEVEL 1", "Clear the docks", "0/3"),
            (TextOf(cards.GetChild(0), "Header"), TextOf(cards.GetChild(0), "Text"), TextOf(cards.GetChild(0), "Progress")));
        Assert.Equal((true, false), (lines.GetChild(0).Find("Done")!.Object.ActiveInScene, lines.GetChild(0).Find("Progress")!.Object.ActiveInScene));
        Assert.Equal((false, "2/3"), (lines.GetChild(1).Find("Done")!.Object.ActiveInScene, TextOf(lines.GetChild(1), "Progress/Text")));
        _stage.Run(0.4f);                               // until the lines have replaced the cards
        Assert.False(cards.Object.ActiveInScene);
    }

    [Fact]
    public void A_tapped_booster_sends_its_event_and_is_faded_until_it_is_ready_again()
    {
        Run("""
            func Run(one: ProtoAbility, other: ProtoAbility) {
              var window = GetBoostersWindow()
              window.AddBoosterView(one).SetCanActive(false)
              var view = window.AddBoosterView(other)
              view.SetCount(3)
              view.ShowCooldown()
              view.SetCooldown(0.25)
              window.Show()
            }
            """, new ProtoAbility { id = 7, name = "heal", icon_button = "medkit" }, new ProtoAbility { id = 8, name = "blast", icon_button = "grenade" });
        _stage.Run(0.1f);
        var window = UI.GetOrCreate<BoostersWindow>();
        _stage.Tap(window, "Boosters/BoosterView_heal");
        Assert.True(_stage.Tap(window, "Boosters/BoosterView_blast"));
        Assert.Equal(["BoosterActivated 8 0"], _stage.TakeEvents());

        var view = window.Transform.Find("Boosters/BoosterView_blast")!.GetComponent<BoosterView>()!;
        var back = view.Transform.Find("Back")!.GetComponent<Graphic>()!;
        Assert.Equal((0.2f, 0.25f), (back.Color.A, view.Transform.Find("Cooldown")!.GetComponent<Slider>()!.Value));
        view.HideCooldown();
        Assert.Equal(1, back.Color.A);
    }

    [Fact]
    public void A_scope_magnifies_the_point_under_the_crosshair()
    {
        Run("""
            func Run() {
              var window = GetPointAimWindow()
              window.Show()
              window.SetZoomSize(2)
              window.EnableZoom(4)
            }
            """);
        _stage.Run(0.1f);
        var window = UI.GetOrCreate<PointAimWindow>();
        var scope = (RectTransform)window.Transform.Find("Aim/Sight")!;
        var picture = scope.Find("Picture")!.GetComponent<RawImage>()!;
        Assert.Equal(new Vector2(600), scope.Size);
        var camera = ScopeCamera()!;
        Assert.Equal(CameraManager.Main.FieldOfView * picture.Rect.Height / UI.Canvas.Size.Y / 4, camera.FieldOfView, 0.001f);

        window.SetAutoAim(false);
        window.SetOverrideTargetPos(new(300, 200, 0));
        _stage.Run(1);
        window.InitSensor();
        var aimed = window.GetWorldAimPos();
        Assert.Equal(new Vector2(0.5f), new Vector2(camera.WorldToViewport(aimed).X, camera.WorldToViewport(aimed).Y), Near);

        window.Hide();
        Assert.Null(ScopeCamera());
        window.Show();
        Assert.NotNull(ScopeCamera());
        window.DisableZoom();
        Assert.Null(ScopeCamera());

        Camera? ScopeCamera() => _stage.Host.Store<CameraDirector>().Cameras.Find(camera => camera.Target != null && camera.Target == picture.Source);
        static bool Near(Vector2 one, Vector2 other) => Vector2.Distance(one, other) < 0.001f;
    }

    [Theory]
    [InlineData(0.4f, 0.65f, "65%")]
    [InlineData(0.7f, 1, "100%")]
    public void A_weapon_that_is_still_locked_disappears_by_itself_and_an_unlocked_one_waits_for_a_tap(float before, float now, string percent)
    {
        var window = UI.GetOrCreate<UnlockWeaponWindow>();
        window.ShowAppear(before, now, new Item(G.Configs.Get<ProtoWeapon>("@weapons/rifle/tier_1").id, 1));
        _stage.Run(1.5f);
        Assert.Equal(percent, TextOf(window.Transform, "Percent"));
        Assert.Empty(_stage.TakeEvents());
        _stage.Run(1.5f);
        if (now == 1)
            Assert.True(_stage.Tap(window, "Buttons/Take"));
        Assert.Equal(["UnlockWeaponWindow_Close"], _stage.TakeEvents());
        _stage.Run(0.1f);
        Assert.False(UI.IsShowed<UnlockWeaponWindow>());
    }

    [Fact]
    public void A_new_feature_is_announced_until_the_player_closes_the_window()
    {
        Run("""
            func Run() {
              var window = GetUnlockFeaturesWindow()
              window.Init("chest", "Rewards/Take")
              window.Show()
            }
            """);
        _stage.Run(0.5f);
        Assert.True(_stage.Tap(UI.GetOrCreate<UnlockFeaturesWindow>(), "Close"));
        Assert.Equal(["UnlockFeaturesWindow_Close"], _stage.TakeEvents());
    }

    [Fact]
    public void Lines_of_the_kill_feed_disappear_after_a_while_or_when_newer_ones_come()
    {
        var template = Assets.Load<KillFeedView>("UI/Elements/KillFeedLine");
        var block = UI.Show<KillFeedWindow>().KillFeedBlock;
        var lines = Enumerable.Range(0, 5).Select(_ =>
        {
            var line = Assets.Reuse(template);
            block.Create(line);
            return line;
        }).ToArray();
        Assert.Equal([true, true, true, false, false], lines.Select(line => line.IsClosing));
        float[] heights = [.. lines.Select(line => WindowStage.PixelOf((RectTransform)line.Transform).Y)];
        Assert.Equal(heights.Distinct().OrderDescending(), heights);
        Assert.Single(lines.Select(line => WindowStage.PixelOf((RectTransform)line.Transform).X).Distinct());
        _stage.Run(1);
        Assert.False(lines[0].IsActiveAndEnabled);
        var late = Assets.Reuse(template);
        block.Create(late);
        _stage.Run(1.2f);
        Assert.False(late.IsClosing);
        Run("func Run() { ClearKillFeed() }");
        Assert.True(late.IsClosing);
    }

    [Fact]
    public void Lifting_the_finger_fires_except_over_the_button_that_ends_aiming()
    {
        WindowStage.BeginCampaign();
        Run("""
            func Run() {
              var window = GetAimWindow()
              window.Show()
              window.ShowTutors()
            }
            """);
        _stage.Run(0.1f);
        var window = UI.GetOrCreate<AimWindow>();
        Assert.True(window.Transform.Find("Hints/Hold")!.Object.ActiveInScene);
        Assert.True(_stage.Tap(window, "Touch/Default/Aim"));
        Assert.Equal(["Weapon_EnterCombat", "Weapon_CombatFire"], _stage.TakeEvents());

        window.HideDefault();
        window.ShowAimPanel();
        window.ShowAiming();
        Pointer.Current.Press(new(700, 1200));
        _stage.Run(0.1f);
        var leave = WindowStage.PixelOf((RectTransform)window.Transform.Find("Aiming/Leave")!);
        Pointer.Current.Move(leave);
        Pointer.Current.Release(leave);
        _stage.Run(0.1f);
        Assert.Equal(["Weapon_EnterCombat", "Weapon_CloseCombat"], _stage.TakeEvents());
        Assert.True(_stage.Tap(window, "Aiming/Leave"));
        Assert.Equal(["Weapon_CloseCombat"], _stage.TakeEvents());
    }
}
