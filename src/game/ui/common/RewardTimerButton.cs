namespace Korvel.Vosk;

/// <summary>The earlier the video is begun, the more often the reward counts.</summary>
public sealed class RewardTimerButton : RewardButton
{
    [Authored] Image _timer = null!;
    [Authored] Label _power = null!;
    [Authored] int _maximumPower = 5, _minimumPower = 2;

    public int Power { get; set; } = 5;

    public override void Begin()
    {
        (Power, _minimumPower) = (_maximumPower, Math.Clamp(_minimumPower, 1, _maximumPower));
        _timer.Object.SetActive(false);
        _power.Object.SetActive(false);
        base.Begin();
    }

    protected override void OnRewardLoaded() => StartRoutine(CountDown());

    IEnumerator CountDown()
    {
        _timer.Object.SetActive(true);
        _power.Object.SetActive(true);
        ShowPower();
        yield return new WaitSeconds(0.33f);
        for (; Power > _minimumPower; Power--)
        {
            ShowPower();
            yield return Tweens.Float(0, 1, 1, part => _timer.FillAmount = part).Eased(Ease.Linear).OwnedBy(this);
        }
        ShowPower();
    }

    void ShowPower() => (_power.Text, _timer.FillAmount) = ($"x{Power}", 0);
}
