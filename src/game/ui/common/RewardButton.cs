using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

public enum EnumPlayButtonAction
{
    ON_CLICK,
    ON_DOWN,
}

/// <summary>A button that offers a reward for watching a video. Disabled while no video is ready.</summary>
public class RewardButton : Component
{
    [Authored] EnumPlayButtonAction _buttonAction;
    [Authored] protected Button _button = null!;
    [Authored] PointerListener? _eventTrigger;
    [Authored] protected Label? _takeMessage, _loadingMessage;

    /// <summary>Shows whether a video is ready.</summary>
    [Authored] Image? _statusIcon;
    [Authored] Sprite? _loadingSprite, _readySprite;

    Action<bool>? _rewardCallback;
    string _placement = "";
    bool _isRunning;

    public bool ButtonIsVisible => _button.Object.ActiveInScene;

    public Sprite? LoadingSprite => _loadingSprite ??= Assets.Load<Sprite>("UI/Icons/ads");

    public Sprite? ReadySprite => _readySprite ??= Assets.Load<Sprite>("UI/Icons/ads");

    /// <summary>Sets the name of the place in the game that offers the video, such as "daily_reward".</summary>
    public void SetPlacement(string placement) => _placement = placement;

    /// <summary>Sets what is called after the video. The argument is true if the player has earned the reward.</summary>
    public void SetHandler(Action<bool> handler) => _rewardCallback = handler;

    public void SetText(string text)
    {
        if (_takeMessage.IsAlive())
            _takeMessage.Text = text;
    }

    public virtual void Begin()
    {
        _button.Object.SetActive(Ads.CanShow());
        if (_isRunning || !Ads.CanShow())
            return;
        _isRunning = true;
        StartRoutine(WaitForVideo());
    }

    protected virtual void Init() { }

    protected virtual void OnRewardLoaded() { }

    protected override void OnCreated()
    {
        if (_buttonAction == EnumPlayButtonAction.ON_DOWN && _eventTrigger.IsAlive())
            _eventTrigger.Pressed += _ => ShowVideo();
        else
            _button.Clicked.Add(ShowVideo);
        Init();
    }

    protected override void OnUpdate() => ShowState();

    protected override void OnDisabled() => _isRunning = false;

    /// <summary>Shows the video. If the player closes it early, he can start the next one as soon as it is ready.</summary>
    void ShowVideo() => Ads.ShowReward(_placement, () => Finish(true), _ => Finish(false));

    void Finish(bool isEarned)
    {
        if (!this.IsAlive())
            return;
        if (isEarned)
            _button.Object.SetActive(false);
        _rewardCallback?.Invoke(isEarned);
    }

    IEnumerator WaitForVideo()
    {
        ShowState();
        while (!Ads.HasReward())
            yield return null;
        OnRewardLoaded();
        _isRunning = false;
    }

    /// <summary>Shows whether a video is ready. After a video, that can take some seconds.</summary>
    void ShowState()
    {
        bool isReady = Ads.HasReward();
        _button.Interactable = isReady;
        _takeMessage.OrNull()?.Object.SetActive(isReady);
        _loadingMessage.OrNull()?.Object.SetActive(!isReady);
        if (_statusIcon.IsAlive())
            _statusIcon.Sprite = isReady ? ReadySprite : LoadingSprite;
    }
}
