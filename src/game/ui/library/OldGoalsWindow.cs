namespace Korvel.Vosk;

/// <summary>Not in use: levels show their goals in <see cref="GoalsWindow"/>.</summary>
public sealed class OldGoalsWindow : ParameterlessWindow
{
    [Authored, SheafConfig(typeof(ConfLevelGoals))] string _goalsConfigAlias = "";
    [Authored] RectTransform _bigView = null!, _smallView = null!;
    [Authored] GoalBigView _goalBigView = null!;
    [Authored] GoalSmallView _goalSmallView = null!;

    readonly Dictionary<LevelGoal, GoalView> _goalViewsMap = [];
    ConfLevelGoals _goalsConfig = null!;

    public void AddEnemyGoal(EnemyLevelGoal goal)
    {
        var conf = _goalsConfig.goals.OfType<ConfEnemyLevelGoal>().First(entry => entry.type == goal.Type);
        AddGoal(goal, conf, $"X{goal.MaxCount}", goal.GetStatusText(), goal.MaxCount > 1);
    }

    public void AddTeammateGoal(TeammateLevelGoal goal) =>
        AddGoal(goal, _goalsConfig.goals.OfType<ConfTeammateLevelGoal>().First(), "", "", smallViewIsActive: false);

    public void AddGoal(LevelGoal goal, ConfLevelGoal goalConf, string bigViewText, string smallViewText, bool smallViewIsActive)
    {
        var view = new GoalView { Big = Assets.Create(_goalBigView, _bigView), Small = Assets.Create(_goalSmallView, _smallView) };
        _goalViewsMap.Add(goal, view);
        if (goalConf.icon.Length > 0)
        {
            var icon = Assets.Load<Sprite>(goalConf.icon);
            view.Big.SetIcon(icon);
            view.Small.SetIcon(icon);
        }
        view.Big.SetText(bigViewText);
        view.Big.SetHeader($"{LocalizationHelper.GetTranslationOrTerm("Mission")} {Save.Progress.GetCompletedLevels() + 1}");
        view.Big.SetDesc(goalConf.desc);
        view.Small.SetText(smallViewText);
        view.Small.SetActiveText(smallViewIsActive);
    }

    public void UpdateGoal(LevelGoal goal)
    {
        var view = _goalViewsMap[goal];
        view.Small.SetText(goal.GetStatusText());
        if (goal.IsCompleted)
            view.Small.SetDone();
    }

    public void Clear()
    {
        foreach (var view in _goalViewsMap.Values)
        {
            Destroy(view.Big.Object);
            Destroy(view.Small.Object);
        }
        _goalViewsMap.Clear();
    }

    public void ShowBig() => Choose(big: true);

    public void ShowSmall() => Choose(big: false);

    protected override void OnInit() => _goalsConfig = G.Configs.Get<ConfLevelGoals>(_goalsConfigAlias);

    void Choose(bool big)
    {
        _bigView.Object.SetActive(big);
        _smallView.Object.SetActive(!big);
    }
}
