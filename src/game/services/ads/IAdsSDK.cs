/*
 * Separates Ads from the advertising service behind it. Ads calls Init once per start, then asks
 * whether a video is ready and shows it, while results come back through the events. These carry
 * the key of the advertisement unit, and for failures also an error as text.
 */
namespace Korvel.Vosk.Advertising;

public readonly record struct AdsShowEventArgs(string AdUnitId);

public readonly record struct AdsFailEventArgs(
    string AdUnitId, string Code, string Message, string Platform, IReadOnlyDictionary<string, string>? AdditionalInfo = null);

/// <summary>Empty, because there are no options for showing advertisements yet.</summary>
public class ShowAdsParams;

public class ShowBannerParams : ShowAdsParams;

public class ShowInterParams : ShowAdsParams;

public class ShowRewardParams : ShowAdsParams;

public delegate void AdsShowDelegate(AdsShowEventArgs shown);

public delegate void AdsFailDelegate(AdsFailEventArgs failure);

/// <summary>What <see cref="Ads"/> needs from an advertising service. OnRewardFailed and OnInterstitialFailed mean that loading has failed.</summary>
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

    /// <summary>
    /// Ads sets IsInitialized in the callback, and refuses to show anything before that.
    /// </summary>
    void Init(AdvertisingData data, Action? callback);

    void ShowBanner();

    void HideBanner();

    /// <summary>
    /// Ads.HasReward keeps this answer for 200 ms, but ShowReward asks again directly before it
    /// starts a video.
    /// </summary>
    bool HasReward();

    void ShowReward();

    bool HasInterstitial();

    void ShowInterstitial();

    void SetApplicationPaused(bool paused);
}
