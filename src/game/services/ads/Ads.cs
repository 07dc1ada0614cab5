// Advertising, as the game asks for it. A video that rewards comes only because the player pressed a button for it; one between two
// levels keeps to the rules in InterstitialRemotes, whoever asks.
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

    /// <summary>One video that the player asked for. It ends when the video has gone, or cannot be seen.</summary>
    sealed record RewardRequest(string Placement, Action? OnReceived, AdsFailDelegate? OnFail, Action? OnHidden)
    {
        public bool IsEarned { get; set; }
    }

    sealed partial class State
    {
        public IAdsSDK? Sdk;
        public bool IsInitialized, ShowInters = true, HasReward;

        /// <summary>When an interstitial closed or a reward was earned. The first interstitial of a run has nothing to wait for.</summary>
        public DateTime LastAdsTime;

        /// <summary>When the service is asked again, on the game's clock.</summary>
        public double NextCheck;

        public int InterstitialShowedCount;
        public RewardRequest? Request;
        public Routine? LevelExit;
    }

    public static bool IsInitialized => Own.IsInitialized;

    /// <summary>A switch of the developers' menu.</summary>
    public static bool ShowInters
    {
        get => Own.ShowInters;
        set => Own.ShowInters = value;
    }

    /// <summary>How many interstitials were granted on the day of the last one.</summary>
    public static int TodayIntersCount
    {
        get => Preferences.GetInt(TODAY_INTERS_COUNT_KEY);
        set => Preferences.SetInt(TODAY_INTERS_COUNT_KEY, value);
    }

    static State Own => Host.Current.Store<State>();

    static Preferences Preferences => Storage.Current.Preferences;

    /// <summary>Begins once the player has said whether data may be passed on, and calls back when something can be shown.</summary>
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

    /// <summary>Buttons may ask in every frame.</summary>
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

    /// <summary>
    /// Whoever calls gives the reward himself when it is received. He hears of a failure if the video cannot be seen, and otherwise
    /// when it is hidden, whether it was earned or not.
    /// </summary>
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

    /// <summary>Shows an interstitial for a window, which has looked at the switch of its placement.</summary>
    public static void ShowInterstitialWindow(string placement) => ShowInterstitial(placement);

    /// <summary>A request that the rules grant counts, also when there is nothing to show.</summary>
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
        Preferences.SetInt(INTERSTITIAL_PREFS_KEY, ++own.InterstitialShowedCount);
        own.InterShowedCountChange?.Invoke(own.InterstitialShowedCount);
    }

    /// <summary>Asks when the menu is seen again, however much later; at most once for all who called until then.</summary>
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

    /// <summary>There is no video of another game here, so nobody is called.</summary>
    public static void ShowCrossPromo(Action<bool>? callback) { }

    public static void HideBanner() => Own.Sdk?.HideBanner();

    public static void ResetAdsTimer()
    {
        Own.LastAdsTime = NetTime.Instance.Time;
        ConsentService.WhenGiven(static () => Log.Info("[Vosk] ads timer reset"));
    }

    /// <summary>Whoever showed something may have silenced the game; the player's own switch stays as it is.</summary>
    public static void Defer()
    {
        if (GameSettings.SoundIsActive)
            Sound.Unmute();
    }

    public static void SetApplicationPaused(bool paused) => Own.Sdk?.SetApplicationPaused(paused);

    /// <summary>After a refusal there are only services that keep to themselves what they learn.</summary>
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
