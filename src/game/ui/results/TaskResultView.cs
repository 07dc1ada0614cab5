namespace Korvel.Vosk;

/// <summary>A row of the victory window: a task with its progress, its reward and its star.</summary>
public sealed class TaskResultView : Component
{
    [Authored] Label _name = null!, _result = null!;
    [Authored] Label? _reward;
    [Authored] SceneObject? _coin, _done, _held, _missing;

    public void SetName(string text) => _name.Text = text;

    public void SetProgress(string text) => _result.Text = text;

    /// <param name="share">The reward for the complete task, written behind the earned reward, as in "+5/20". 0 to leave it out.</param>
    public void SetReward(uint value, uint share = 0)
    {
        if (_reward.IsAlive())
        {
            string whole = share == 0 ? "" : UiText.Colored("quiet", $"/{share}");
            _reward.Text = value == 0 ? "" : $"+{value}{whole}";
        }
        _coin.OrNull()?.SetActive(value != 0);
    }

    /// <param name="isHeld">True if the player has the star of this task already, from an earlier victory.</param>
    public void SetDone(bool isDone, bool isHeld)
    {
        _done.OrNull()?.SetActive(isDone);
        _held.OrNull()?.SetActive(isHeld && !isDone);
        _missing.OrNull()?.SetActive(!isHeld && !isDone);
        _result.Shade = isDone ? "good" : "quiet";
    }
}
