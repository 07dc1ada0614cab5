using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>What is ready and stands in no window yet.</summary>
public class LibraryTests
{
    [Fact]
    public void Goals_that_watch_units_count_and_are_marked_done()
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

    /// <summary>Empty as it is, it must not stand between the player and what lies below.</summary>
    [Fact]
    public void The_layer_before_a_level_leaves_other_windows_their_touches()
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
}
