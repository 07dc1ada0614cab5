using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Tests the windows of a fight without starting a level.</summary>
public sealed class LevelWindowTests : WindowTests
{
    static WeaponData Weapon(string name, EnumUnitEquipmentSlot slot, int ammo = -1) =>
        new() { Item = new Item(G.Configs.Get<ProtoWeapon>(name).id, 1), EquipmentSlot = slot, Ammo = ammo };

    [Fact]
    public void Weapons_are_changed_and_reloaded_by_their_buttons()
    {
        var hud = UI.Show<PlayerWindow>();
        hud.InitWeapons([], EnumUnitEquipmentSlot.WEAPON_1);
        hud.InitWeapons([Weapon("@weapons/pistol/tier_1", EnumUnitEquipmentSlot.WEAPON_1), Weapon("@weapons/rifle/tier_1", EnumUnitEquipmentSlot.WEAPON_2, 5)],
            EnumUnitEquipmentSlot.WEAPON_1);
        _stage.Run(0.1f);
        const string pistol = "Weapons/Strip/WeaponItemView1", rifle = "Weapons/Strip/WeaponItemView2";
        Assert.Equal(("8", "5"), (TextOf(hud, pistol + "/Numbers/Count"), TextOf(hud, rifle + "/Numbers/Count")));
        Assert.True(IsSeen(hud, pistol + "/Chosen"));

        Assert.True(_stage.Tap(hud, rifle));
        Assert.Equal(["Player_ChangeWeapon 8"], _stage.TakeEvents());
        Assert.True(IsSeen(hud, rifle + "/Chosen"));
        Assert.False(IsSeen(hud, pistol + "/Chosen"));
        hud.SetWeaponsButtonsActive(false);
        _stage.Tap(hud, pistol);
        Assert.Empty(_stage.TakeEvents());

        hud.Ammo.SetActiveCount(EnumUnitEquipmentSlot.WEAPON_2, 4);
        Assert.True(_stage.Tap(hud, "Reload/Button"));
        Assert.Equal(["Weapon_Reloading"], _stage.TakeEvents());
        hud.Ammo.ShowReload();
        Assert.False(IsSeen(hud, "Reload/Button"));
        hud.Ammo.HideReload();
        Assert.True(IsSeen(hud, "Reload/Button"));
        hud.Ammo.SetActiveCount(EnumUnitEquipmentSlot.MELEE_WEAPON, 3);
        Assert.Equal("4", TextOf(hud, rifle + "/Numbers/Count"));
    }

    [Fact]
    public void The_edges_of_the_screen_turn_red_after_a_hit_and_while_health_is_low()
    {
        var hud = UI.Show<PlayerWindow>();
        var edge = hud.Transform.Find("Damage")!.GetComponent<Vignette>()!;
        hud.Health.SetValue(57);
        Assert.Equal("57", TextOf(hud, "Health/Number"));
        hud.Health.HitBack();
        _stage.Run(0.1f);
        Assert.True(edge.Color.A > 0.3f);
        _stage.Run(1);
        Assert.InRange(edge.Color.A, 0, 0.02f);

        hud.Health.SetBack(0);
        _stage.Run(1);
        Assert.InRange(edge.Color.A, 0.9f, 1);
        hud.Health.SetBack(1);
        _stage.Run(1);
        Assert.InRange(edge.Color.A, 0, 0.02f);
    }

    [Fact]
    public void The_crosshair_follows_the_finger_once_it_has_left_the_dead_zone()
    {
        var window = UI.Show<PointAimWindow>();
        var aim = (RectTransform)window.Transform.Find("Aim")!;
        window.SetSensitivity(2);
        _stage.Run(0.1f);

        var start = new Vector2(540, 960);
        Pointer.Current.Press(start);
        _stage.Run(0.02f);
        Assert.Equal(["Weapon_EnterCombat"], _stage.TakeEvents());
        Pointer.Current.Move(start + new Vector2(10, 0));
        _stage.Run(0.5f);
        Assert.Equal(Vector2.Zero, aim.AnchoredPosition);
        Pointer.Current.Move(start + new Vector2(100, 50));
        _stage.Run(1);
        Assert.Equal(200, aim.AnchoredPosition.X, 0.5f);
        Assert.Equal(100, aim.AnchoredPosition.Y, 0.5f);
        Assert.Equal(740, window.GetScreenAimPos().X, 0.5f);

        Pointer.Current.Move(start + new Vector2(900, 50));
        _stage.Run(1);
        Assert.Equal(540 - 60, aim.AnchoredPosition.X, 0.5f);
        Pointer.Current.Release(start);
        _stage.Run(0.02f);
        Assert.Equal(["Weapon_CloseCombat"], _stage.TakeEvents());

        window.SetTarget(new SceneObject("far right").Transform);
        window.SetAutoAim(true);
        Pointer.Current.Press(start);
        _stage.Run(0.02f);
        window.Hide();
        Assert.Equal(["Weapon_EnterCombat"], _stage.TakeEvents());
    }

    [Fact]
    public void A_finger_held_while_the_crosshair_is_hidden_goes_on_aiming()
    {
        var middle = new Vector2(540, 960);
        var window = UI.Show<PointAimWindow>();
        Pointer.Current.Press(middle);
        _stage.Run(0.1f);
        window.Hide();                                  // levels do this while a boss is introduced
        _stage.Run(0.1f);
        _stage.TakeEvents();
        window.Show();
        Assert.Equal(["Weapon_EnterCombat"], _stage.TakeEvents());
        Lift();

        window.Hide();
        Pointer.Current.Press(middle);                  // no element is under the finger, so none will notice when the finger is lifted
        _stage.Run(0.1f);
        window.Show();
        _stage.Run(0.1f);
        Assert.Equal(["Weapon_EnterCombat"], _stage.TakeEvents());
        Lift();

        window.Hide();
        window.Show();
        _stage.Run(0.1f);
        Assert.Empty(_stage.TakeEvents());

        window.Hide();
        WindowStage.BeginCampaign();
        var loading = UI.Show<LoadLevelWindow>();
        _stage.Run(0.1f);
        Pointer.Current.Press(middle);                  // the player touches the loading screen, and keeps his finger there
        _stage.Run(0.1f);
        window.Show();
        _stage.Run(0.5f);
        Assert.Empty(_stage.TakeEvents());
        loading.Close();
        _stage.Run(0.5f);
        Assert.Equal(["Weapon_EnterCombat"], _stage.TakeEvents());
        Lift();

        void Lift()
        {
            Pointer.Current.Release(middle);
            _stage.Run(0.1f);
            Assert.Equal(["Weapon_CloseCombat"], _stage.TakeEvents());
        }
    }

    /// <summary>Moves the camera to a viewpoint and shows a crosshair that only the player moves.</summary>
    PointAimWindow ShowCrosshair(Transform viewpoint)
    {
        CameraManager.SetTarget(viewpoint, true);
        _stage.Run(0.1f);
        var window = UI.Show<PointAimWindow>();
        window.SetAutoAim(false);
        window.InitSensor();
        return window;
    }

    [Fact]
    public void The_aimed_point_is_the_first_object_under_the_crosshair_except_the_players_own_body()
    {
        var window = ShowCrosshair(new SceneObject("viewpoint").Transform);
        Assert.Equal(10, window.GetWorldAimPos().Z, 0.3f);

        var body = new SceneObject("body").AddComponent<UnitModelController>();
        Stand(body.Transform, 3);
        Stand(null, 20);
        Assert.Equal(2.5f, window.GetWorldAimPos().Z, 0.01f);
        window.AddPlayerToIgnore(body);
        Assert.Equal(19.5f, window.GetWorldAimPos().Z, 0.01f);

        window.Close();
        _stage.Run(0.1f);
        Assert.Null(SceneObject.Find("AimSensor"));

        static void Stand(Transform? parent, float distance)
        {
            var block = new SceneObject("block");
            block.SetParent(parent);
            block.Transform.Position = new(0, 0, distance);
            block.AddComponent<BoxCollider>().Size = Vector3.One;
        }
    }

    [Fact]
    public void The_crosshair_stays_on_its_target_when_the_camera_moves()
    {
        var viewpoint = new SceneObject("viewpoint").Transform;
        var window = ShowCrosshair(viewpoint);
        var wall = new SceneObject("wall") { Transform = { Position = new(0, 0, 16.5f) } };
        wall.AddComponent<BoxCollider>().Size = new(40, 40, 1);
        _stage.Run(0.5f);                               // until the camera has reached the viewpoint
        var target = window.GetWorldAimPos();

        viewpoint.LocalEuler = new(3, 2, 0);
        viewpoint.Position = new(0.2f, -0.4f, 0);
        _stage.Run(0.5f);
        Assert.NotEqual(540, window.GetScreenAimPos().X, 5f);
        Assert.Equal(0, Vector3.Distance(target, window.GetWorldAimPos()), 0.03f);

        window.HideAim();                               // the crosshair is hidden while the player runs, and must reappear at the same place on the screen
        var aim = window.GetScreenAimPos();
        viewpoint.LocalEuler = new(0, 40, 0);
        _stage.Run(0.5f);
        Assert.Equal(aim, window.GetScreenAimPos());
        window.ShowAim();                               // the player has reached his cover, but the camera is still moving
        viewpoint.LocalEuler = new(-20, 0, 0);
        _stage.Run(0.1f);
        Assert.Equal(aim, window.GetScreenAimPos());
    }

    [Fact]
    public void Buttons_click_unless_they_have_a_sound_of_their_own()
    {
        SoundPlayer.ListenToButtons();
        var heard = new List<string>();
        AudioOutput.Current.Heard = heard.Add;
        var pause = UI.Show<LevelPauseWindow>();
        _stage.Tap(pause, "Pause");
        _stage.Tap(pause, "Panel/Card/Sound/Switch");
        _stage.Tap(pause, "Panel/Card/Resume");
        Assert.Equal(["button_click", "button_click", "button_click"], heard);

        heard.Clear();
        var window = UI.Show<PlayerWindow>();
        _stage.Run(0.1f);
        Assert.True(_stage.Tap(window, "Reload/Button"));
        Assert.Empty(heard);
    }

    [Fact]
    public void A_tap_on_an_ability_that_cannot_be_used_does_nothing()
    {
        UI.Show<PointAimWindow>();
        var window = UI.Show<BoostersWindow>();
        var view = window.AddBoosterView(G.Configs.Get<ProtoAbility>("@abilities/grenade"));
        view.Object.Name = "Grenade";
        _stage.Run(0.1f);
        const string path = "Boosters/Grenade";
        view.SetCanActive(false);
        _stage.Tap(window, path);
        Assert.Empty(_stage.TakeEvents());
        view.SetCanActive(true);
        Assert.True(_stage.Tap(window, path));
        Assert.StartsWith("BoosterActivated", Assert.Single(_stage.TakeEvents()));
    }

    [Fact]
    public void The_game_is_frozen_while_the_pause_window_is_open()
    {
        var window = UI.Show<LevelPauseWindow>();
        Assert.True(_stage.Tap(window, "Pause"));
        Assert.Equal(0, Clock.Scale);
        Assert.True(_stage.Tap(window, "Panel/Card/Sound/Switch"));
        Assert.False(GameSettings.SoundIsActive);
        Assert.True(_stage.Tap(window, "Panel/Card/Resume"));
        Assert.Equal(1, Clock.Scale);

        GameSettings.SoundToggle();
        _stage.Tap(window, "Pause");
        Assert.True(window.Transform.Find("Panel/Card/Sound/Switch")!.GetComponent<Toggle>()!.IsOn);
        Assert.True(GameSettings.SoundIsActive);
        Assert.True(_stage.Tap(window, "Panel/Card/Map"));
        _stage.Run(0.5f);
        Assert.True(_stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, "Card/Answers/No"));
        _stage.Run(0.5f);
        Assert.Equal(0, Clock.Scale);
        Assert.True(_stage.Tap(window, "Panel/Card/Map"));
        _stage.Run(0.5f);
        Assert.True(_stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, "Card/Answers/Yes"));
        Assert.Equal(["LevelPauseWnd_GoMenuClick 1"], _stage.TakeEvents());
        Assert.Equal(1, Clock.Scale);

        _stage.Tap(window, "Pause");
        window.Hide();
        Assert.Equal(1, Clock.Scale);
    }

    [Fact]
    public void A_health_bar_shows_damage_at_once_and_then_shrinks_the_lost_part()
    {
        var bar = Assets.Create<StatBar>("UI/Bars/Enemy");
        float Shown(string part) => bar.Transform.Find("View/" + part)!.GetComponent<Image>()!.FillAmount;
        bar.SetValues(100, 100);
        bar.SetValue(100);
        Assert.Equal(1, Shown("Main"));
        bar.SetValue(60);
        _stage.Run(0.2f);
        Assert.Equal((0.6f, 1), (Shown("Main"), Shown("Loss")));
        _stage.Run(0.2f);
        Assert.InRange(Shown("Loss"), 0.6f, 0.99f);

        bar.SetValue(80);
        Assert.Equal((0.6f, 0.8f), (Shown("Main"), Shown("Gain")));
        _stage.Run(1);
        Assert.Equal(0.8f, Shown("Main"));
        Assert.False(IsSeen(bar, "View/Gain"));
        Assert.False(IsSeen(bar, "View/Loss"));

        bar.SetValue(1);
        Assert.Equal(0.01f, Shown("Main"));
    }

    [Fact]
    public void The_bar_of_a_boss_shows_red_until_he_falls()
    {
        var bar = Assets.Create<StatBar>("UI/Bars/Boss", UI.Canvas.Transform);
        var health = (RectTransform)bar.Transform.Find("View/Main")!;
        var skull = (RectTransform)bar.Transform.Find("View/Skull")!;
        bar.SetValues(5000, 5000);
        bar.SetValue(1);
        Assert.InRange(health.GetComponent<Image>()!.FillAmount * health.Width, 6, 20);
        Assert.True(skull.Position.X + skull.Rect.Right < health.Position.X + health.Rect.X, "the skull covers a part of the bar");
        bar.SetValue(0);
        Assert.Equal(0, health.GetComponent<Image>()!.FillAmount);
    }

    [Fact]
    public void Floating_texts_are_reused_and_also_work_in_the_next_level()
    {
        for (int level = 0; level < 2; level++)
        {
            var window = UI.Show<FloatTextWindow>();
            for (int i = 0; i < 20; i++)
            {
                window.ShowUIText(new() { text = "12", fontSize = 55, color = Color.White, duration = 0.2f, isCritical = i % 2 == 0 });
                window.ShowWorldText(new() { text = "12", fontSize = 55, color = Color.White, target = Vector3.UnitY });
                _stage.Run(1.4f);
            }
            Assert.Equal(1, window.Transform.ChildCount);
            window.Close();
            _stage.Run(0.1f);
        }
    }

    [Fact]
    public void The_sign_for_a_head_shot_ends_before_the_next_stage_is_announced()
    {
        var goals = UI.Show<GoalsWindow>();
        goals.SetStage(2, 3);
        _stage.Run(0.04f);
        var shot = UI.Show<HeadShotWindow>();
        var stage = goals.Transform.Find("Banner")!.GetComponent<CanvasGroup>()!;
        bool hasBeenTold = false;
        for (float time = 0; time < 2.2f; time += 0.02f)
        {
            _stage.Run(0.02f);
            Assert.False(shot.IsAlive() && stage.Alpha > 0);
            hasBeenTold |= stage.Alpha == 1;
        }
        Assert.True(hasBeenTold);
        Assert.False(shot.IsAlive());
        Assert.False(IsSeen(goals, "Banner"));
    }

    [Fact]
    public void Damage_numbers_of_automatic_fire_do_not_cover_each_other()
    {
        var window = UI.Show<FloatTextWindow>();
        float next = 0;
        int hidden = 0, seen = 0;
        for (float time = 0; time < 4; time += 0.02f)
        {
            if (time >= next)
            {
                window.ShowUIText(new() { text = "17", fontSize = 55, color = Color.White, duration = 0.7f });
                next += 0.125f;
            }
            _stage.Run(0.02f);
            var texts = window.GetComponentsInChildren<Label>().FindAll(static text => text.Color.A > 0.4f);
            for (int i = 0; i < texts.Count; i++)
                for (int k = 0; k < i; k++)
                {
                    var apart = Vector3.Abs(texts[i].Rect.Position - texts[k].Rect.Position);
                    hidden += apart.X < 50 && apart.Y < 30 ? 1 : 0;
                    seen++;
                }
        }
        Assert.True(hidden < seen * 0.05f, $"{hidden} of {seen} pairs of numbers overlap");
    }

    [Fact]
    public void The_word_for_a_critical_hit_stays_above_its_number_while_both_move()
    {
        var window = UI.Show<FloatTextWindow>();
        foreach (string text in new[] { "14", "17", "crit!" })      // the first number pushes the second one aside
            window.ShowUIText(new() { text = text, fontSize = 55, color = Color.White, duration = 0.9f, isCritical = text != "14" });
        for (int i = 0; i < 20; i++)
        {
            _stage.Run(0.02f);
            var texts = window.GetComponentsInChildren<Label>();
            var apart = texts.Find(static text => text.Text == "CRIT!")!.Rect.Position - texts.Find(static text => text.Text == "17")!.Rect.Position;
            Assert.InRange(apart.X, -5, 5);
            Assert.InRange(apart.Y, 30, 90);
        }
    }

    [Fact]
    public void The_words_for_two_critical_hits_do_not_cover_each_other()
    {
        var window = UI.Show<FloatTextWindow>();
        foreach (string text in new[] { "20", "kritisch!", "21", "kritisch!" })
            window.ShowUIText(new() { text = text, fontSize = 55, color = Color.White, duration = 0.9f, isCritical = true });
        for (int i = 0; i < 20; i++)
        {
            _stage.Run(0.02f);
            var words = window.GetComponentsInChildren<Label>().FindAll(static text => text.Text == "KRITISCH!");
            var apart = Vector3.Abs(words[0].Rect.Position - words[1].Rect.Position);
            Assert.True(apart.X > words[0].Written.X || apart.Y > words[0].Written.Y, $"{apart} is too near for words of {words[0].Written}");
        }
    }

    /// <summary>Shows the texts that appear after a head shot, while a lesson is on the screen.</summary>
    [Fact]
    public void Texts_about_a_head_shot_cover_neither_each_other_nor_other_texts()
    {
        var lesson = UI.Show<TutorialWindow>();
        lesson.ShowTextTutorial("Teach/Hide");
        var feed = UI.Show<KillFeedWindow>();
        var line = Assets.Reuse(Assets.Load<KillFeedBonusView>("UI/Elements/KillFeedBonus"));
        feed.KillFeedBlock.Create(line);
        line.Init("Raider", 1);
        var texts = UI.Show<FloatTextWindow>();
        foreach (string text in new[] { "145", "crit!", "Headshot <sprite=0>" })
            texts.ShowUIText(new() { text = text, fontSize = 55, color = Color.White, duration = 0.9f });
        foreach (var item in texts.GetComponentsInChildren<FloatTextUIItem>())
            ((RectTransform)item.Transform).AnchoredPosition = new(200, 700);
        HeadShotWindow? shot = null;
        _stage.Run(0.05f);
        AssertApart();
        shot = UI.Show<HeadShotWindow>();                   // HEADSHOT appears a little later than the other texts
        _stage.Run(0.3f);
        AssertApart();
        var written = lesson.Transform.Find("Place/Lesson")!.GetComponent<CanvasGroup>()!;
        Assert.Equal(0, written.Alpha);
        _stage.Run(1.7f);
        Assert.Equal(1, written.Alpha);

        void AssertApart()
        {
            var places = texts.GetComponentsInChildren<Label>().ConvertAll(static text => PlaceOf(text.Rect, text.Written));
            Assert.Equal(3, places.Count);
            foreach (var element in new[] { shot?.Transform.Find("Banner"), feed.KillFeedBlock.Transform.GetChild(0), lesson.Transform.Find("Place/Lesson") })
                if (element is RectTransform sign)
                    places.Add(PlaceOf(sign, sign.Size));
            for (int i = 0; i < 3; i++)
                for (int k = i + 1; k < places.Count; k++)
                {
                    var apart = Vector2.Abs(places[i].Middle - places[k].Middle) - (places[i].Size + places[k].Size) / 2;
                    Assert.True(apart.X > -1 || apart.Y > -1, $"{places[i]} covers {places[k]}");
                }
        }

        static (Vector2 Middle, Vector2 Size) PlaceOf(RectTransform element, Vector2 size)
        {
            var middle = element.ToWorldPoint(new(element.Rect.Center, 0));
            return (new(middle.X, middle.Y), size);
        }
    }

    [Fact]
    public void The_loading_screen_fills_its_bar_before_it_closes()
    {
        WindowStage.BeginCampaign();
        var window = UI.Show<LoadLevelWindow>();
        Assert.Equal("NORDKAI YARD", TextOf(window, "Title"));
        var bar = window.GetComponentInChildren<LoaderView>()!;
        _stage.Run(5.1f);
        Assert.Equal(0.8f, bar.Amount);
        window.CloseAnim();
        _stage.Run(0.9f);
        Assert.Equal(1, bar.Amount);
        Assert.True(window.IsVisible());
        _stage.Run(0.9f);
        Assert.False(window.IsAlive());
    }

    [Fact]
    public void The_loading_screen_shows_the_image_of_its_place_as_soon_as_the_image_is_ready()
    {
        var places = Host.Current.Store<PlaceList>();
        places.IsDrawn = true;
        WindowStage.BeginCampaign();
        var operation = G.Configs.Get<ConfSpecialOperation>("@operations/long_watch");
        UI.GetOrCreate<LoadLevelWindow>().Announce(operation);
        var picture = UI.Show<LoadLevelWindow>().Transform.Find("Picture")!.GetComponent<RawImage>()!;
        _stage.Run(0.2f);
        Assert.Null(picture.Source);

        Assert.Single(places.UpcomingPlaces).IsReady = true;
        _stage.Run(0.2f);
        Assert.NotNull(picture.Source);
        Assert.Same(LocationPicture.Of(operation.scene), picture.Source);
        Host.Current.ScreenSize = new(1920, 1080);
        _stage.Run(0.1f);
        Assert.True(((RectTransform)picture.Transform).Width >= UI.Canvas.Size.X);
        Assert.Same(picture.Source, UI.Show<FadeWindow>().Transform.Find("Cover/Loading/Picture")!.GetComponent<RawImage>()!.Source);
    }

    [Fact]
    public void Arrows_point_to_objects_outside_the_screen()
    {
        var panel = UI.Show<AimPanel>();
        var camera = CameraManager.Main.Transform;
        var right = new SceneObject("right").Transform;
        panel.Indicators.AddIndicatorFor(null);
        panel.Indicators.AddIndicatorFor(right);
        panel.Indicators.AddIndicatorFor(right);
        var arrows = panel.Indicators.Transform.GetChild(0);
        Assert.Equal(1, arrows.ChildCount);
        foreach (int ahead in new[] { 10, -10 })
        {
            right.Position = camera.Position + camera.Forward * ahead + camera.Right * 20 - Vector3.UnitY;
            _stage.Run(0.1f);
            Assert.Equal(-90, Maths.DeltaAngle(0, arrows.GetChild(0).LocalEuler.Z), 1f);
        }
        panel.Indicators.RemoveIndicatorFor(right);
        _stage.Run(0.1f);
        Assert.False(panel.Indicators.HasIndicatorFor(right));
        Assert.Equal(0, arrows.ChildCount);

        panel.Indicators.AddIndicatorFor(right);
        EngineObject.Destroy(right.Object);
        _stage.Run(0.1f);
        Assert.Equal(0, arrows.ChildCount);
    }

    [Fact]
    public void A_projectile_reports_what_its_next_step_would_hit()
    {
        var wall = new SceneObject("wall") { Layer = Layers.IndexOf("Wall") };
        wall.AddComponent<BoxCollider>();
        wall.Transform.Position = new(0, 50, 3);
        var projectile = new SceneObject("rocket");
        projectile.Transform.Position = new(0, 50, 0);
        projectile.AddComponent<RaySensor>();
        projectile.AddComponent<ProjectileMover>();
        _stage.Run(0.1f);
        projectile.GetComponent<ProjectileMover>()!.SetForce(new(0, 0, 10));
        _stage.Run(0.2f);
        Assert.Equal(2, projectile.Transform.Position.Z, 0.25f);
        Assert.Empty(_stage.TakeEvents());
        _stage.Run(0.06f);
        Assert.Contains("CollisionC_Enter 0 0", _stage.TakeEvents());
    }
}
