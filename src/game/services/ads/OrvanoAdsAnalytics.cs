/*
 * Ties three events of Ads to the lifetime of a component, with one empty handler for each event.
 */
namespace Korvel.Vosk.Advertising;

/// <summary>Does nothing yet. A publisher can add code here that counts advertisements.</summary>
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
        // Must mirror the subscriptions in OnCreated, because an event that still holds a handler
        // would go on calling this component after its destruction.
        Ads.OnInterstitialShowRequested -= OnInterstitialShowRequested;
        Ads.OnBannerShowRequested -= OnBannerShowRequested;
        Ads.OnRewardOpenedRequested -= OnRewardShowRequested;
    }

    void OnInterstitialShowRequested(string placement) { }

    void OnBannerShowRequested(string placement) { }

    void OnRewardShowRequested(string placement) { }
}
