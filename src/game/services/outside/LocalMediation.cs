// Shows videos of the game itself in place of advertising. Sends no data.
namespace Korvel.Vosk.Outside;

/// <param name="isForDevelopers">True to simulate full-screen advertisements and a banner, not only rewarded videos.</param>
public sealed class LocalMediation(IClipPlayer clips, bool isForDevelopers = false) : IMediation
{
    readonly Video _reward = new(clips, "rewarded video", isThere: true, isForReward: true), _interstitial = new(clips, "fullscreen", isForDevelopers, isForReward: false);
    readonly Strip _banner = new(isForDevelopers);

    public event Action? Started;

    public event Action<Impression>? ImpressionTracked
    {
        add
        {
            _reward.ImpressionTracked += value;
            _interstitial.ImpressionTracked += value;
        }
        remove
        {
            _reward.ImpressionTracked -= value;
            _interstitial.ImpressionTracked -= value;
        }
    }

    public bool HandsDataOn => false;

    public IBanner Banner => _banner;

    public IVideo RewardedVideo => _reward;

    public IVideo Interstitial => _interstitial;

    public void SetConsent(bool given) { }

    /// <summary>Raises <see cref="Started"/> in the next frame, so that callers can still subscribe after this call.</summary>
    public void Start(string key) => Answer(() => Started?.Invoke()).Forget();

    public void SetApplicationPaused(bool paused) { }

    static async Task Answer(Action answer)
    {
        await FrameTask.NextFrame();
        answer();
    }

    sealed class Video(IClipPlayer clips, string kind, bool isThere, bool isForReward) : IVideo
    {
        bool _isLoading;

        public event Action? Loaded, Opened, Earned, Closed;
        public event Action<MediationError>? LoadFailed, ShowFailed;
        public event Action<Impression>? ImpressionTracked;

        /// <summary>Never raised, because the videos contain no links.</summary>
        public event Action? Clicked { add { } remove { } }

        public bool IsReady { get; private set; }

        public void Load()
        {
            if (isThere && !_isLoading && !IsReady)
                Prepare().Forget();
        }

        public void Show(string placement) => Play().Forget();

        async Task Prepare()
        {
            _isLoading = true;
            string? reason = "there is no video";
            try
            {
                IsReady = await clips.Prepare();
                if (IsReady)
                    reason = null;
            }
            catch (Exception failure)
            {
                Log.Error(failure);
                reason = failure.Message;
            }
            _isLoading = false;
            if (reason == null)
                Loaded?.Invoke();
            else
                LoadFailed?.Invoke(new(1, reason));
        }

        async Task Play()
        {
            IsReady = false;
            bool isWatched;
            try
            {
                var playing = clips.Play(isForReward);
                if (!playing.IsFaulted)
                    Opened?.Invoke();
                isWatched = await playing;
            }
            catch (Exception failure)
            {
                Log.Error(failure);
                ShowFailed?.Invoke(new(2, failure.Message));
                return;
            }
            ImpressionTracked?.Invoke(new("clip", "", kind, 0));
            if (isWatched && isForReward)
                Earned?.Invoke();
            Closed?.Invoke();
        }
    }

    /// <summary>A banner that is never drawn.</summary>
    sealed class Strip(bool isThere) : IBanner
    {
        public event Action? Loaded;

        public event Action<MediationError>? LoadFailed { add { } remove { } }

        public void Load()
        {
            if (isThere)
                Answer(() => Loaded?.Invoke()).Forget();
        }

        public void Show() => Log.Info("[Korvel] A banner would be shown");

        public void Hide() => Log.Info("[Korvel] The banner would be hidden");
    }
}
