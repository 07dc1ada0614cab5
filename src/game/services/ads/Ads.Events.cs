namespace Korvel.Vosk.Advertising;

public static partial class Ads
{
    sealed partial class State
    {
        public Action? RewardReceived, RewardOpened, RewardHidden, RewardClick, InterstitialShow, InterstitialClosed;
        // The string is the place in the game where the advertisement appears, such as "market".
        public Action<string>? RewardClickRequested, RewardReceivedRequested, RewardOpenedRequested, InterstitialShowRequested, BannerShowRequested;
        public AdsFailDelegate? RewardFailed, RewardDisplayFailed, InterstitialFailed, InterstitialDisplayFailed, BannerLoadFailed;
        public AdsShowDelegate? BannerLoaded;
        public Action<int>? InterShowedCountChange;
    }

    /// <summary>Raised for each full-screen advertisement. Passes how many there were since the game was installed.</summary>
    public static event Action<int> OnInterShowedCountChange { add => Own.InterShowedCountChange += value; remove => Own.InterShowedCountChange -= value; }

    public static event Action<string> OnRewardClickRequested { add => Own.RewardClickRequested += value; remove => Own.RewardClickRequested -= value; }

    public static event Action OnRewardReceived { add => Own.RewardReceived += value; remove => Own.RewardReceived -= value; }

    public static event Action<string> OnRewardReceivedRequested { add => Own.RewardReceivedRequested += value; remove => Own.RewardReceivedRequested -= value; }

    public static event Action OnRewardOpened { add => Own.RewardOpened += value; remove => Own.RewardOpened -= value; }

    public static event Action<string> OnRewardOpenedRequested { add => Own.RewardOpenedRequested += value; remove => Own.RewardOpenedRequested -= value; }

    /// <summary>Raised when a rewarded video could not be loaded.</summary>
    public static event AdsFailDelegate OnRewardFailed { add => Own.RewardFailed += value; remove => Own.RewardFailed -= value; }

    public static event AdsFailDelegate OnRewardDisplayFailed { add => Own.RewardDisplayFailed += value; remove => Own.RewardDisplayFailed -= value; }

    public static event Action OnRewardHidden { add => Own.RewardHidden += value; remove => Own.RewardHidden -= value; }

    public static event Action OnRewardClick { add => Own.RewardClick += value; remove => Own.RewardClick -= value; }

    public static event Action OnInterstitialShow { add => Own.InterstitialShow += value; remove => Own.InterstitialShow -= value; }

    public static event Action<string> OnInterstitialShowRequested { add => Own.InterstitialShowRequested += value; remove => Own.InterstitialShowRequested -= value; }

    public static event AdsFailDelegate OnInterstitialFailed { add => Own.InterstitialFailed += value; remove => Own.InterstitialFailed -= value; }

    public static event AdsFailDelegate OnInterstitialDisplayFailed { add => Own.InterstitialDisplayFailed += value; remove => Own.InterstitialDisplayFailed -= value; }

    public static event Action OnInterstitialClosed { add => Own.InterstitialClosed += value; remove => Own.InterstitialClosed -= value; }

    public static event Action<string> OnBannerShowRequested { add => Own.BannerShowRequested += value; remove => Own.BannerShowRequested -= value; }

    public static event AdsShowDelegate OnBannerLoaded { add => Own.BannerLoaded += value; remove => Own.BannerLoaded -= value; }

    public static event AdsFailDelegate OnBannerLoadFailed { add => Own.BannerLoadFailed += value; remove => Own.BannerLoadFailed -= value; }

    static void Relay(IAdsSDK sdk, State own)
    {
        sdk.OnRewardShow += _ =>
        {
            own.RewardOpened?.Invoke();
            if (own.Request is { } request)
                own.RewardOpenedRequested?.Invoke(request.Placement);
        };
        sdk.OnRewardReceived += () =>
        {
            own.RewardReceived?.Invoke();
            Reward(own);
        };
        sdk.OnRewardFailed += failure =>
        {
            Defer();
            own.RewardFailed?.Invoke(failure);
        };
        sdk.OnRewardDisplayFailed += failure =>
        {
            own.RewardDisplayFailed?.Invoke(failure);
            EndRequest(own)?.OnFail?.Invoke(failure);
        };
        sdk.OnRewardClick += () => own.RewardClick?.Invoke();
        sdk.OnRewardHidden += () =>
        {
            Defer();
            own.RewardHidden?.Invoke();
            EndRequest(own)?.OnHidden?.Invoke();
        };

        sdk.OnInterstitialShow += _ => own.InterstitialShow?.Invoke();
        sdk.OnInterstitialFailed += failure =>
        {
            Defer();
            own.InterstitialFailed?.Invoke(failure);
        };
        sdk.OnInterstitialDisplayFailed += failure => own.InterstitialDisplayFailed?.Invoke(failure);
        sdk.OnInterstitialClosed += () =>
        {
            Defer();
            ResetAdsTimer();
            own.InterstitialClosed?.Invoke();
        };

        sdk.OnBannerLoaded += shown => own.BannerLoaded?.Invoke(shown);
        sdk.OnBannerLoadFailed += failure => own.BannerLoadFailed?.Invoke(failure);
    }
}
