namespace Korvel.Vosk.Advertising;

/// <summary>Where a publisher would count which placements ask for advertising. Nothing is counted: the game's own events say as much.</summary>
public sealed class OrvanoAdsAnalytics : Component
{
    protected override void OnCreated()
    {
        Ads.OnInterstitialShowRequested += OnInterstitialShowRequested;
        Ads.OnBannerShowRequested += OnBannerShowRequested;
        Ads.OnRewardOpenedRequested += OnRewardShowRequested;
    }

    protected override void OnDestroyed()
    {
        Ads.OnInterstitialShowRequested -= OnInterstitialShowRequested;
        Ads.OnBannerShowRequested -= OnBannerShowRequested;
        Ads.OnRewardOpenedRequested -= OnRewardShowRequested;
    }

    void OnInterstitialShowRequested(string placement) { }

    void OnBannerShowRequested(string placement) { }

    void OnRewardShowRequested(string placement) { }
}
