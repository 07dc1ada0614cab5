namespace Korvel.Vosk;

/// <summary>Shows the goal of an operation, which is a fight outside of the campaign.</summary>
[ScriptType]
public sealed class OperationWindow : ParameterlessWindow
{
    [Authored] GoalBigView _goalView = null!;

    public void InitGoalView(string header, string desc, string iconPath)
    {
        _goalView.SetHeader(header);
        _goalView.SetDesc(desc);
        _goalView.SetIcon(Assets.Load<Sprite>(iconPath));
    }

    public void SetProgressText(string text) => _goalView.SetText(text);
}
