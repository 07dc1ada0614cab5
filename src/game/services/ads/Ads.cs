// Shows advertising: rewarded videos, full-screen advertisements between levels, and banners.
using System.Globalization;
using InterstitialRemotes;
using Korvel.Settings;
using Korvel.Vosk.Outside;
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Advertising;

public static partial class Ads
{
    const int REWARD_CACHE_DELAY_MS = 200;
    const string TODAY_INTERS_COUNT_KEY = "TodayIntersCount", LAST_INTER_DATE_KEY = "LastIntersDate",
        INTERSTITIAL_PREFS_KEY = "INTERSTITIAL_showed_count";

    /// <summary>The rewarded video that the player is watching.</summary>
    sealed record RewardRequest(string Placement, Action? OnReceived, AdsFailDelegate? OnFail, Action? OnHidden)
    {
        public bool IsEarned { get; set; }
    }

    sealed partial class State
    {
        public IAdsSDK? Sdk;
        public bool IsInitialized, ShowInters = true, HasReward;

        /// <summary>Time of the last advertisement in this session.</summary>
        public DateTime LastAdsTime;

        /// <summary>Game time at which HasReward asks the advertising service again.</summary>
        public double NextCheck;

        public int InterstitialShowedCount;
        public RewardRequest? Request;
        public Routine? LevelExit;
    }

    public static bool IsInitialized => Own.IsInitialized;

    public static bool ShowInters
    {
        get => Own.ShowInters;
        set => Own.ShowInters = value;
    }

    public static int TodayIntersCount
    {
        get => Preferences.GetInt(TODAY_INTERS_COUNT_KEY);
        set => Preferences.SetInt(TODAY_INTERS_COUNT_KEY, value);
    }

    static State Own => Host.Current.Store<State>();

    static Preferences Preferences => Storage.Current.Preferences;

    /// <summary>Starts the advertising service as soon as the player has answered the consent question. Calls back when the service is ready.</summary>
    public static void Init(Action? callback = null)
    {
        var own = Own;
        own.InterstitialShowedCount = Preferences.GetInt(INTERSTITIAL_PREFS_KEY);
        if (ConsentService.NeedShowConsent)
            new ConsentService().Ask(isGiven => Start(own, isGiven, callback));
        else
            Start(own, ConsentService.IsGiven, callback);
    }

    public static bool CanShow() => IsInitialized;

    /// <summary>Whether a rewarded video is ready. Fast enough to be called in every frame.</summary>
    public static bool HasReward()
    {
        var own = Own;
        if (Clock.Time >= own.NextCheck)
        {
            own.HasReward = own.Sdk?.HasReward() ?? false;
            own.NextCheck = Clock.Time + REWARD_CACHE_DELAY_MS / 1000f;
        }
        return own.HasReward;
    }

    public static bool HasInterstitialVideo() => Own.Sdk?.HasInterstitial() ?? false;

    /// <summary>Shows a rewarded video. The reward itself has to be given in <paramref name="onReceived"/>.</summary>
    /// <param name="onFail">Called if the video cannot be shown.</param>
    /// <param name="onHidden">Called when the video closes, whether the reward was earned or not.</param>
    public static void ShowReward(string placement, Action? onReceived, AdsFailDelegate? onFail = null, Action? onHidden = null)
    {
        var own = Own;
        bool isReady = own is { IsInitialized: true, Request: null } && own.Sdk!.HasReward();
        if (isReady)
        {
            own.Request = new(placement, onReceived, onFail, onHidden);
            own.NextCheck = 0;
            own.Sdk!.ShowReward();
        }
        if (own.IsInitialized)
            own.RewardClickRequested?.Invoke(placement);
        if (!isReady)
            onFail?.Invoke(new(BuildSettings.MEDIATION_REQUIRE_DATA.RewardUnit, "0", "No video is ready", "Mediation"));
    }

    public static void ShowInterstitialWindow(string placement) => ShowInterstitial(placement);

    /// <summary>Shows a full-screen advertisement, if InterstitialSettings permits it now.</summary>
    public static void ShowInterstitial(string placement)
    {
        var own = Own;
        if (!CanShow())
            return;
        string today = NetTime.Instance.Time.Date.ToString(CultureInfo.InvariantCulture);
        if (Preferences.GetString(LAST_INTER_DATE_KEY) != today)
            TodayIntersCount = 0;
        double passed = (NetTime.Instance.Time - own.LastAdsTime).TotalSeconds;
        if (!InterstitialSettings.Get().CanShow(Save.Progress.GetCompletedLevels(), passed, TodayIntersCount))
            return;
        G.Metrics.AddEvent("Ads", "Interstitial", placement);
        if (own.Sdk!.HasInterstitial())
            own.Sdk.ShowInterstitial();
        TodayIntersCount++;
        Preferences.SetString(LAST_INTER_DATE_KEY, today);
        own.InterstitialShowRequested?.Invoke(placement);
        own.InterstitialShowedCount++;
        Preferences.SetInt(INTERSTITIAL_PREFS_KEY, own.InterstitialShowedCount);
        own.InterShowedCountChange?.Invoke(own.InterstitialShowedCount);
    }

    /// <summary>Waits until the player is back in the main menu, then shows a full-screen advertisement.</summary>
    public static void ShowLevelExitInter()
    {
        var own = Own;
        if (G.Runner is not { } runner)
            return;
        if (own.LevelExit is { } waiting)
            runner.StopRoutine(waiting);
        own.LevelExit = runner.StartRoutine(Wait());

        static IEnumerator Wait()
        {
            if (!InterstitialPlacements.Get().LevelExit)
                yield break;
            while (!UI.IsShowed<MainWindow>())
                yield return null;
            ShowInterstitialWindow("LevelExit");
        }
    }

    public static void ShowBanner(string placement)
    {
        if (!CanShow())
            return;
        Own.Sdk!.ShowBanner();
        Own.BannerShowRequested?.Invoke(placement);
    }

    /// <summary>Does nothing, and never calls back: there are no videos about other games yet.</summary>
    public static void ShowCrossPromo(Action<bool>? callback) { }

    public static void HideBanner() => Own.Sdk?.HideBanner();

    public static void ResetAdsTimer()
    {
        Own.LastAdsTime = NetTime.Instance.Time;
        ConsentService.WhenGiven(static () => Log.Info("[Vosk] ads timer reset"));
    }

    /// <summary>Restores the sound after an advertisement.</summary>
    public static void Defer()
    {
        if (GameSettings.SoundIsActive)
            Sound.Unmute();
    }

    public static void SetApplicationPaused(bool paused) => Own.Sdk?.SetApplicationPaused(paused);

    /// <summary>Starts the advertising service, unless it would send data against the player's will.</summary>
    static void Start(State own, bool isConsentGiven, Action? callback)
    {
        if (OutsideServices.Current.Mediation is not { } mediation || !OutsideServices.MayStart(mediation))
            return;
        own.Sdk = new MediationSDK(mediation);
        Relay(own.Sdk, own);
        own.Sdk.Init(new(BuildSettings.MEDIATION_REQUIRE_DATA, new Dictionary<string, object> { ["Consent"] = isConsentGiven }), () =>
        {
            own.IsInitialized = true;
            Log.Info("[Korvel] Ads.Initialized");
            callback?.Invoke();
        });
    }

    static void Reward(State own)
    {
        if (own.Request is not { IsEarned: false } request)
            return;
        request.IsEarned = true;
        own.RewardReceivedRequested?.Invoke(request.Placement);
        request.OnReceived?.Invoke();
        ResetAdsTimer();
    }

    static RewardRequest? EndRequest(State own)
    {
        var ended = own.Request;
        own.Request = null;
        return ended;
    }
}
