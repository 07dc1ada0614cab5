/*
 * Translates between IAdsSDK and an IMediation service, and keeps a banner, a rewarded video and
 * an interstitial loading. Init stores the keys, passes on the consent and starts the service; the
 * rest happens when the service raises Started. Then the listeners are connected, the first loads
 * begin and the caller is told. From there the events of each video drive the cycle: closing or
 * failing leads to the next load, and the event is passed on to the subscribers of this class.
 */
using System.Globalization;
using Korvel.Vosk.Outside;
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Advertising;

/// <summary>Connects the game to an advertising service, and loads the next advertisement when one closes.</summary>
public class MediationSDK(IMediation mediation) : IAdsSDK
{
    /// <summary>Milliseconds of game time between a failure to load an advertisement and the next try.</summary>
    const int LOAD_ATTEMPT_DELAY = 60_000;

    /// <summary>
    /// Set at the start of Init, because Listen copies the unit keys out of it when the service has
    /// started.
    /// </summary>
    AdvertisingData _keysForMediation;
    /// <summary>
    /// Holds back SetApplicationPaused until Init has run. It becomes true just before the service
    /// is told to start, not when Started is raised.
    /// </summary>
    bool _isStarted;

    public event Action? OnRewardReceived;
    public event AdsShowDelegate? OnRewardShow;
    public event AdsFailDelegate? OnRewardFailed;
    public event AdsFailDelegate? OnRewardDisplayFailed;
    public event Action? OnRewardHidden;
    public event Action? OnRewardClick;
    public event AdsShowDelegate? OnInterstitialShow;
    public event AdsFailDelegate? OnInterstitialFailed;
    public event AdsFailDelegate? OnInterstitialDisplayFailed;
    public event Action? OnInterstitialClosed;
    public event AdsShowDelegate? OnBannerLoaded;
    public event AdsFailDelegate? OnBannerLoadFailed;

    public virtual string PlatformName => "Mediation";

    public void Init(AdvertisingData data, Action? callback)
    {
        _keysForMediation = data;
        // If the entry is missing or is not a bool, TryGet returns false and SetConsent is not
        // called.
        if (data.TryGet("Consent", out bool isGiven))
            mediation.SetConsent(isGiven);
        // Connected before Start is called, so that the event is not missed even if it is raised
        // during that call.
        mediation.Started += () =>
        {
            // Skipped if the service has no audience network. Consent is read again here, at the
            // time of starting, and not taken from the data given to Init.
            if (mediation.AudienceNetwork is { } audience && ConsentService.IsGiven)
            {
                audience.SetDataProcessingOptions([]);
                audience.EnableAdTracking();
            }
            // Listeners are connected before the matching load, so that a result that arrives at
            // once still reaches them.
            ListenToBanner();
            LoadBanner();
            ListenToVideos();
            LoadReward();
            LoadInterstitial();
            callback?.Invoke();
        };
        _isStarted = true;
        mediation.Start(data.MediationKey);
    }

    public void SetApplicationPaused(bool paused)
    {
        if (_isStarted)
            mediation.SetApplicationPaused(paused);
    }

    public void ShowBanner()
    {
        mediation.Banner.Show();
        Log.Info("[Vosk] Mediation Banner Showed");
    }

    public void HideBanner() => mediation.Banner.Hide();

    public bool HasReward() => mediation.RewardedVideo.IsReady;

    public void ShowReward()
    {
        ConsentService.WhenGiven(static () => Log.Info("[Korvel] ExchangeSDK.ShowReward"));
        if (HasReward())
            mediation.RewardedVideo.Show(_keysForMediation.RewardUnit);
    }

    public bool HasInterstitial() => mediation.Interstitial.IsReady;

    public void ShowInterstitial()
    {
        ConsentService.WhenGiven(static () => Log.Info("[Korvel] Mediation.ShowInterstitial"));
        if (HasInterstitial())
            mediation.Interstitial.Show(_keysForMediation.InterstitialUnit);
    }

    public virtual void ShowBanner(ShowBannerParams parameters) => ShowBanner();

    public virtual void ShowInterstitial(ShowInterParams parameters) => ShowInterstitial();

    public virtual void ShowReward(ShowRewardParams parameters) => ShowReward();

    public virtual void LoadReward() => mediation.RewardedVideo.Load();

    public virtual void LoadInterstitial() => mediation.Interstitial.Load();

    void ListenToBanner()
    {
        mediation.Banner.Loaded += () =>
        {
            Log.Info("[Vosk] Mediation Banner Loaded");
            OnBannerLoaded?.Invoke(new(_keysForMediation.BannerUnit));
        };
        mediation.Banner.LoadFailed += error =>
        {
            Log.Info("[Vosk] Mediation Banner Failed to load");
            OnBannerLoadFailed?.Invoke(Describe(_keysForMediation.BannerUnit, error));
            // A failed retry raises LoadFailed again, so the attempts go on, with a minute between
            // a failure and the next try, until a banner loads.
            RetryLoadAds(LoadBanner, LOAD_ATTEMPT_DELAY).Forget();
        };
    }

    void LoadBanner()
    {
        Log.Info("[Vosk] Mediation Banner Loading");
        mediation.Banner.Load();
    }

    void ListenToVideos()
    {
        var (reward, between) = (mediation.RewardedVideo, mediation.Interstitial);
        // The lambdas read the events only when they run, so subscribers that join later are
        // called too. Passing the event itself would fix its list of subscribers now.
        Listen(reward, _keysForMediation.RewardUnit, LoadReward, shown => OnRewardShow?.Invoke(shown), () => OnRewardHidden?.Invoke(),
            failure => OnRewardFailed?.Invoke(failure), failure => OnRewardDisplayFailed?.Invoke(failure));
        reward.Clicked += () => OnRewardClick?.Invoke();
        reward.Earned += () => OnRewardReceived?.Invoke();
        Listen(between, _keysForMediation.InterstitialUnit, LoadInterstitial, shown => OnInterstitialShow?.Invoke(shown), () => OnInterstitialClosed?.Invoke(),
            failure => OnInterstitialFailed?.Invoke(failure), failure => OnInterstitialDisplayFailed?.Invoke(failure));
    }

    /// <summary>Connects these functions to the events of a video. When the video ends or fails, also loads the next one.</summary>
    void Listen(IVideo video, string unit, Action load, AdsShowDelegate shown, Action closed, AdsFailDelegate loadFailed, AdsFailDelegate showFailed)
    {
        video.LoadFailed += error =>
        {
            // Only a failed load waits before the next try. After a failed show or a closed video,
            // the next load starts at once.
            RetryLoadAds(load, LOAD_ATTEMPT_DELAY).Forget();
            loadFailed(Describe(unit, error));
        };
        video.ShowFailed += error =>
        {
            load();
            showFailed(Describe(unit, error));
        };
        video.Closed += () =>
        {
            // Loading comes before the subscribers are told, so an exception in one of them cannot
            // prevent the next load.
            load();
            closed();
        };
        video.Opened += () => shown(new(unit));
    }

    /// <summary>
    /// The invariant culture keeps the code the same in every language of the player, for example
    /// -5 as "-5".
    /// </summary>
    AdsFailEventArgs Describe(string unit, MediationError error) =>
        new(unit, error.Code.ToString(CultureInfo.InvariantCulture), error.Description, PlatformName);

    static async Task RetryLoadAds(Action func, int delayMs)
    {
        await FrameTask.Delay(delayMs);
        func();
    }
}
