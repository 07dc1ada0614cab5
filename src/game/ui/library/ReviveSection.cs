namespace Korvel.Vosk;

/// <summary>Offers the player a second life for watching a video. Disappears after a few seconds.</summary>
public sealed class ReviveSection : Component
{
    const float MAX_TIMER_TIME = 5, Rest = 0.3f, Fade = 0.3f;

    [Authored] Image _fillImage = null!;
    [Authored] Label _timerText = null!;
    [Authored] RewardButton _rewardButton = null!;

    Sequence? _rewardSequence;

    public event Action? OnClose, OnClaimReviveReward;

    public void Init() => _rewardButton.SetHandler(received =>
    {
        _rewardSequence?.Tween.Kill(complete: received);
        if (received)
            OnClaimReviveReward?.Invoke();
        else
            Hide(skipAnimation: true);
    });

    public void SetPlacement(string placement) => _rewardButton.SetPlacement(placement);

    public void Begin()
    {
        Object.SetActive(true);
        Object.GetOrCreate<CanvasGroup>().Alpha = 1;
        _rewardButton.Begin();
        _rewardSequence?.Tween.Kill();
        ShowTime(MAX_TIMER_TIME);
        _rewardSequence = new Sequence().OwnedBy(this)
            .Pause(Rest)
            .Append(Tweens.Float(MAX_TIMER_TIME, 0, MAX_TIMER_TIME, ShowTime).Eased(Ease.Linear))
            .Call(() =>
            {
                _rewardButton.Object.SetActive(false);
                Hide(skipAnimation: false);
            });
    }

    /// <summary>Does nothing: the whole section disappears as soon as the player has the second life.</summary>
    public void SetClaimedReviveState() { }

    public void Hide(bool skipAnimation)
    {
        var group = Object.GetOrCreate<CanvasGroup>();
        if (skipAnimation)
        {
            group.Alpha = 0;
            Object.SetActive(false);
        }
        else
            Tweens.Fade(group, 0, Fade).OwnedBy(this).OnCompleted(() => Object.SetActive(false));
        OnClose?.Invoke();
    }

    void ShowTime(float left) => (_fillImage.FillAmount, _timerText.Text) = (left / MAX_TIMER_TIME, $"{MathF.Ceiling(left):0}");
}
