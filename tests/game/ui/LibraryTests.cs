using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Parts of the interface that no window uses yet.</summary>
public class LibraryTests
{
    [Fact]
    public void Goals_about_enemies_count_down_and_are_marked_as_done()
    {
        using var stage = new WindowStage();
        WindowStage.BeginCampaign();
        var window = UI.Show<OldGoalsWindow>();
        var enemies = new[] { "a", "b" }.Select(name => new SceneObject(name).AddComponent<UnitObject>()).ToList();
        var goal = new EnemyLevelGoal(EnumEnemyType.DEFAULT, [.. enemies]);
        goal.OnStatusChanged += window.UpdateGoal;
        window.AddEnemyGoal(goal);
        window.ShowSmall();
        var line = window.Transform.Find("Lines")!.GetChild(0);
        Assert.Contains("2/2", Texts(line));
        enemies[0].Die();
        Assert.Contains("1/2", Texts(line));
        enemies[1].Die();
        Assert.DoesNotContain("0/2", Texts(line));
        window.Clear();
        stage.Run(0.1f);
        Assert.Equal(0, window.Transform.Find("Lines")!.ChildCount);
        Assert.Empty(stage.Host.Errors);

        static string Texts(Transform at) => string.Join(' ', at.GetComponentsInChildren<Label>().Select(label => label.Text));
    }

    [Fact]
    public void The_bar_of_a_new_item_shows_what_was_won_and_then_what_a_video_would_add()
    {
        using var stage = new WindowStage();
        var ground = UI.Show<StartLevelWindow>();
        var filler = Assets.Create<LevelRewardFiller>("UI/Elements/LevelReward", ground.Transform);
        var (bar, possible) = (filler.Object.GetChild<Image>("Bar"), filler.Object.GetChild<Image>("Possible"));
        int completed = 0;
        filler.OnCompletedFilling += () => completed++;
        filler.SetItem(G.Configs.All<ConfLevelReward>().First(), 0.25f);
        Assert.Equal("New item 25%", filler.Object.GetChild<Label>("Text").Text);

        filler.FillTo(0.5f, 0.75f, hidePossibleProgress: false, fillingTime: 0);
        stage.Run(2.1f);
        Assert.Equal("New item 50%", filler.Object.GetChild<Label>("Text").Text);
        Assert.Equal((0.5f, 0), (bar.FillAmount, completed));
        stage.Run(1);
        Assert.Equal((0.75f, 1), (possible.FillAmount, completed));

        filler.FillTo(1, 0, hidePossibleProgress: true, fillingTime: 0.5f);
        stage.Run(0.6f);
        Assert.Equal((1f, 0f, 2), (bar.FillAmount, possible.FillAmount, completed));
        Assert.Empty(stage.Host.Errors);
    }

    [Fact]
    public void The_background_of_a_button_depends_on_its_priority()
    {
        using var stage = new WindowStage();
        var button = new SceneObject("Button");
        var image = button.AddComponent<Image>();
        var changer = button.AddComponent<ButtonPrioritySpriteChanger>();
        Assert.Equal("defaultPriorityButton", image.Sprite!.Name);
        changer.SetType(EnumPriorityType.ACCENT);
        Assert.Equal("accentPriorityButton", image.Sprite.Name);
    }

    [Fact]
    public void The_window_before_a_level_lets_taps_through_to_other_windows()
    {
        using var stage = new WindowStage();
        WindowStage.BeginCampaign();
        var pause = UI.Show<LevelPauseWindow>();
        var layer = UI.Show<StartLevelWindow>();
        stage.Run(0.5f);
        Assert.True(UI.IsShowed<StartLevelWindow>() && stage.Tap(pause, "Pause"));
        layer.Close();
        stage.Run(0.5f);
        Assert.Null(UI.GetWindow<StartLevelWindow>());
        Assert.Empty(stage.Host.Errors);
    }

    [Fact]
    public void The_joystick_points_where_the_finger_pushes_its_knob()
    {
        G.AddComponentTypes();
        using var host = new Host(new() { Content = new MemoryContent { ["templates/Stick.yaml"] = """
            rect: {anchor: [0, 0, 1, 1], size: [0, 0]}
            components: [Canvas]
            children:
            - name: Stick
              rect: {position: [100, 0], size: [200, 200]}
              components: [{Panel: {IsTarget: true}}, {Joystick: {_knob: $Stick/Knob}}]
              children: [{name: Knob, rect: {size: [50, 50]}}]
            """ } });
        var canvas = EngineObject.Instantiate(Resources.Load<Canvas>("Stick")!);
        var knob = (RectTransform)canvas.Transform.Find("Stick/Knob")!;
        Pointer.Current.Press(canvas.ToScreen(new(150, 0, 0)));
        Assert.Equal((true, new Vector2(0.5f, 0), new Vector2(50, 0)), Pushed());
        Pointer.Current.Move(canvas.ToScreen(new(100, 900, 0)));        // far above the joystick
        Assert.Equal((true, new Vector2(0, 1), new Vector2(0, 100)), Pushed());
        Pointer.Current.Release(canvas.ToScreen(new(100, 900, 0)));
        Assert.Equal((false, Vector2.Zero, Vector2.Zero), Pushed());
        Assert.Empty(host.Errors);

        (bool, Vector2, Vector2) Pushed()
        {
            host.Step(0.02f);
            return (JoystickInput.Instance.IsPressed, JoystickInput.Instance.Axis, knob.AnchoredPosition);
        }
    }
}
