namespace Korvel.Vosk;

/// <summary>Offers a video that multiplies a reward. The factor falls while the player hesitates.</summary>
public sealed class RewardTimerButton : RewardButton
{
    [Authored] Image _timer = null!;
    [Authored] Label _power = null!;
    [Authored] int _maximumPower = 5, _minimumPower = 2;
    [Authored] Color _timerLoadColour;

    Color _textColour;
    Routine? _countDown;

    public int Power { get; set; } = 5;

    public override void Begin()
    {
        if (_countDown != null)
            StopRoutine(_countDown);
        Power = _maximumPower;
        _minimumPower = Math.Clamp(_minimumPower, 1, _maximumPower);
        _timer.FillAmount = 0;
        _timer.Object.SetActive(false);
        _power.Object.SetActive(false);
        base.Begin();                   // last, because this call can make the timer visible again
    }

    protected override void OnCreated()
    {
        base.OnCreated();
        _textColour = _power.Color;
    }

    protected override void OnRewardLoaded() => _countDown = StartRoutine(CountDown());

    IEnumerator CountDown()
    {
        ShowPower(_timerLoadColour);
        _timer.Object.SetActive(true);
        _power.Object.SetActive(true);
        yield return new WaitSeconds(0.33f);
        for (; Power > _minimumPower; Power--)
        {
            ShowPower(_timerLoadColour);
            yield return Tweens.Float(0, 1, 1, part => _timer.FillAmount = part).Eased(Ease.Linear).OwnedBy(this);
        }
        ShowPower(_textColour);
    }

    void ShowPower(Color color)
    {
        _power.Text = $"x{Power}";
        _power.Color = _timer.Color = color;
        _timer.FillAmount = 0;
    }
}
