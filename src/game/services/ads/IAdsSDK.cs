namespace Korvel.Vosk.Advertising;

public readonly record struct AdsShowEventArgs(string AdUnitId);

public readonly record struct AdsFailEventArgs(
    string AdUnitId, string Code, string Message, string Platform, IReadOnlyDictionary<string, string>? AdditionalInfo = null);

/// <summary>What a service may want to know about a single showing.</summary>
public class ShowAdsParams;

public class ShowBannerParams : ShowAdsParams;

public class ShowInterParams : ShowAdsParams;

public class ShowRewardParams : ShowAdsParams;

public delegate void AdsShowDelegate(AdsShowEventArgs shown);

public delegate void AdsFailDelegate(AdsFailEventArgs failure);

/// <summary>
/// Advertising as <see cref="Ads"/> sees it: always with one video of each kind at hand. "Failed" speaks of loading, "DisplayFailed"
/// of showing.
/// </summary>
public interface IAdsSDK
{
    event Action? OnRewardReceived;

    event AdsShowDelegate? OnRewardShow;

    event AdsFailDelegate? OnRewardFailed;

    event AdsFailDelegate? OnRewardDisplayFailed;

    event Action? OnRewardHidden;

    event Action? OnRewardClick;

    event AdsShowDelegate? OnInterstitialShow;

    event AdsFailDelegate? OnInterstitialFailed;

    event AdsFailDelegate? OnInterstitialDisplayFailed;

    event Action? OnInterstitialClosed;

    event AdsShowDelegate? OnBannerLoaded;

    event AdsFailDelegate? OnBannerLoadFailed;

    /// <summary>Calls back once it can show something.</summary>
    void Init(AdvertisingData data, Action? callback);

    void ShowBanner();

    void HideBanner();

    bool HasReward();

    void ShowReward();

    bool HasInterstitial();

    void ShowInterstitial();

    /// <summary>Says that the game was left or came back, also when the player only looks at another window.</summary>
    void SetApplicationPaused(bool paused);
}
