namespace Korvel.Vosk.Advertising;

/// <summary>Receives which placements ask for advertising, but does nothing with it: a publisher can count them here.</summary>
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
