// Parts of reward windows: a button to watch a video for a larger reward, and a button to skip the video.
namespace Korvel.Vosk.Core;

public enum EnumRewardResult
{
    SKIP,
    FAIL,
    NEED_REWARD,
}

public delegate void RewardResult(EnumRewardResult result);

public static class RewardResultExtensions
{
    /// <summary>Calls the action that belongs to the result.</summary>
    public static void Call(this EnumRewardResult result, Action skip, Action fail, Action needReward)
    {
        var action = result switch
        {
            EnumRewardResult.SKIP => skip,
            EnumRewardResult.FAIL => fail,
            EnumRewardResult.NEED_REWARD => needReward,
            _ => throw new ArgumentOutOfRangeException(nameof(result), result, null),
        };
        action();
    }
}

public abstract class BaseRewardSection : Component
{
    [Authored] float _delayForShowingSkipButton = 3;
    [Authored] SkipButton _skipButton = null!;

    Routine? _skipButtonShowDelay;
    RewardResult? _resultCallback;

    public abstract RewardButton RewardButton { get; }

    public void SetCallback(RewardResult callback) => _resultCallback = callback;

    public void SetPlacement(string placement) => RewardButton.SetPlacement(placement);

    public void Begin()
    {
        RewardButton.Begin();
        if (RewardButton.ButtonIsVisible)
            ShowSkipButtonAfterTime();
        else
            ShowSkipButtonImmediately();        // the only button if no video can be shown
    }

    public void ShowSkipButtonAfterTime()
    {
        if (_skipButtonShowDelay != null)
            StopRoutine(_skipButtonShowDelay);
        _skipButton.HideView();
        _skipButtonShowDelay = StartRoutine(ShowLater());
    }

    public void ShowSkipButtonImmediately() => _skipButton.ShowView();

    public void HideRewardButton() => RewardButton.Object.SetActive(false);

    public void Show() => Object.SetActive(true);

    public void Hide() => Object.SetActive(false);

    protected override void OnCreated()
    {
        _skipButton.SetHandler(() => _resultCallback?.Invoke(EnumRewardResult.SKIP));
        RewardButton.SetHandler(earned => _resultCallback?.Invoke(earned ? EnumRewardResult.NEED_REWARD : EnumRewardResult.FAIL));
    }

    IEnumerator ShowLater()
    {
        yield return new WaitSeconds(_delayForShowingSkipButton);
        _skipButton.ShowView();
    }
}

public sealed class RewardButtonsSection : BaseRewardSection
{
    [Authored] RewardButton _rewardButton = null!;

    public override RewardButton RewardButton => _rewardButton;
}

public sealed class TimerRewardButtonsSection : BaseRewardSection
{
    [Authored] RewardTimerButton _rewardButton = null!;

    public override RewardButton RewardButton => _rewardButton;

    public int Power => _rewardButton.Power;
}

public sealed class MiniGameRewardButtonsSection : BaseRewardSection
{
    [Authored] RewardMiniGameButton _rewardButton = null!;
    [Authored] SceneObject[] _buttonsView = [];

    public override RewardButton RewardButton => _rewardButton;

    public long Power => _rewardButton.Power;

    public void HideButtons()
    {
        _rewardButton.Stop();
        Array.ForEach(_buttonsView, static view => view.SetActive(false));
    }
}
