using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

/// <summary>
/// Offers something for watching a video. Where there are no videos it is not to be seen; what the reward is, its owner says.
/// </summary>
public class RewardButton : Component
{
    [Authored] protected Button _button = null!;
    [Authored] protected Label? _takeMessage, _loadingMessage;

    Action<bool>? _rewardCallback;
    string _placement = "";

    public bool ButtonIsVisible => _button.Object.ActiveInScene;

    public void SetPlacement(string placement) => _placement = placement;

    /// <summary>Sets what is called when the video is over: with true when the reward was earned.</summary>
    public void SetHandler(Action<bool> handler) => _rewardCallback = handler;

    public void SetText(string text)
    {
        if (_takeMessage.IsAlive())
            _takeMessage.Text = text;
    }

    public virtual void Begin()
    {
        _button.Object.SetActive(Ads.CanShow());
        if (!Ads.CanShow())
            return;
        StopAllRoutines();
        StartRoutine(WaitForVideo());
    }

    protected virtual void OnRewardLoaded() { }

    protected override void OnCreated() => _button.Clicked.Add(() => Ads.ShowReward(_placement, OnReceived, _ => _rewardCallback?.Invoke(false)));

    void OnReceived()
    {
        _button.Object.SetActive(false);
        _rewardCallback?.Invoke(true);
    }

    IEnumerator WaitForVideo()
    {
        ShowMessage(isReady: false);
        while (!(_button.Interactable = Ads.HasReward()))
            yield return null;
        ShowMessage(isReady: true);
        OnRewardLoaded();
    }

    void ShowMessage(bool isReady)
    {
        _takeMessage.OrNull()?.Object.SetActive(isReady);
        _loadingMessage.OrNull()?.Object.SetActive(!isReady);
    }
}
