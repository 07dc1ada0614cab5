namespace Korvel.Vosk;

/// <summary>What became of one of the level's tasks.</summary>
public sealed class TaskResultView : Component
{
    [Authored] Label _name = null!, _result = null!;
    [Authored] Label? _reward;
    [Authored] SceneObject? _done, _missing;

    public void SetName(string text) => _name.Text = text;

    public void SetProgress(string text) => _result.Text = text;

    public void SetReward(uint value)
    {
        if (_reward.IsAlive())
            _reward.Text = value == 0 ? "" : $"+{value}";
    }

    public void SetDone(bool isDone)
    {
        _done.OrNull()?.SetActive(isDone);
        _missing.OrNull()?.SetActive(!isDone);
        _result.Shade = isDone ? "good" : "quiet";
    }
}
