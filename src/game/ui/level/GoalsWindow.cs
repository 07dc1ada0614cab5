namespace Korvel.Vosk;

/// <summary>What the player has to do in a level: a card for each goal while it is announced, and a short line.</summary>
[ScriptType]
public sealed class GoalsWindow : ParameterlessWindow
{
    [Authored] RectTransform _bigView = null!, _smallView = null!;
    [Authored] GoalBigView _goalBigView = null!;
    [Authored] GoalSmallView _goalSmallView = null!;

    /// <summary>Scripts write the progress themselves, into the views that they get.</summary>
    public GoalView AddGoal(ConfScriptLevelGoal config)
    {
        var icon = config.icon.Length > 0 ? Assets.Load<Sprite>(config.icon) : null;
        var view = new GoalView { Big = Assets.Create(_goalBigView, _bigView), Small = Assets.Create(_goalSmallView, _smallView) };
        if (icon != null)
        {
            view.Big.SetIcon(icon);
            view.Small.SetIcon(icon);
        }
        view.Big.SetHeader($"{LocalizationHelper.GetTranslationOrTerm("Mission")} {Save.Progress.GetCompletedLevels() + 1}");
        view.Big.SetDesc(config.desc);
        return view;
    }

    public void Clear()
    {
        foreach (var container in new[] { _bigView, _smallView })
            for (int i = container.ChildCount - 1; i >= 0; i--)
                Destroy(container.GetChild(i).Object);
    }

    public void ShowBig() => Choose(big: true);

    public void ShowSmall() => Choose(big: false);

    void Choose(bool big)
    {
        _bigView.Object.SetActive(big);
        _smallView.Object.SetActive(!big);
    }
}

/// <summary>The two views of one goal.</summary>
[ScriptType]
public sealed class GoalView
{
    public GoalBigView Big = null!;
    public GoalSmallView Small = null!;
}

[ScriptType]
public sealed class GoalBigView : Component
{
    [Authored] Image _icon = null!;
    [Authored] Label _text = null!, _header = null!, _desc = null!;

    public void SetText(string text) => _text.Text = text;

    public void SetHeader(string text) => _header.Text = text;

    public void SetDesc(string term) => _desc.Text = LocalizationHelper.GetTranslationOrTerm(term);

    public void SetIcon(Sprite sprite) => _icon.Sprite = sprite;
}

[ScriptType]
public sealed class GoalSmallView : Component
{
    [Authored] Image _icon = null!;
    [Authored] Label _text = null!;
    [Authored] SceneObject? _textContainer, _done;

    public void SetIcon(Sprite sprite) => _icon.Sprite = sprite;

    public void SetText(string text) => _text.Text = text;

    public void SetActiveText(bool is_activated) => _textContainer?.SetActive(is_activated);

    public void SetDone()
    {
        SetActiveText(false);
        _done?.SetActive(true);
    }
}
