using Korvel.Settings;
using Korvel.Vosk.Outside;
using Orvano.Analytics.Attribution.Internal;
using OrvanoSdk.Consent;

namespace Orvano.Internal.Analytics;

public interface IAnalyticsProvider
{
    void Initialize();
}

/// <summary>Starts the publisher's analytics services when the game starts.</summary>
public static class AnalyticsManager
{
    static readonly List<IAnalyticsProvider> _analyticsProviders = [new AttributionAnalyticsProvider()];

    sealed class State
    {
        public GameGenre Genre;
    }

    public static GameGenre GameGenre => Host.Current.Store<State>().Genre;

    public static void Initialize(OrvanoSettings orvanoSettings)
    {
        _analyticsProviders.ForEach(provider => provider.Initialize());
        Host.Current.Store<State>().Genre = orvanoSettings.gameGenre;
    }
}

public sealed class AttributionAnalyticsProvider : IAnalyticsProvider
{
    public void Initialize() => AttributionWrapper.StartAttribution();
}

/// <summary>Starts an analytics service that belongs to a social network. Not in use yet.</summary>
public sealed class SocialAnalyticsProvider : IAnalyticsProvider
{
    public void Initialize() => ConsentService.WhenGiven(static () =>
    {
        OutsideServices.Current.SocialAnalytics.Start(BuildSettings.APP_VERSION);
        global::Orvano.Orvano.WriteLogMessage("Social initialized");
    });
}

/// <summary>Reports the revenue of advertisements to the studio's analytics. Not in use yet.</summary>
public sealed class StudioAnalyticsProvider : IAnalyticsProvider
{
    public void Initialize() => ConsentService.WhenGiven(static () =>
    {
        var service = OutsideServices.Current.StudioAnalytics;
        service.Start(BuildSettings.APP_VERSION);
        if (OutsideServices.Current.Mediation is { } mediation)
            mediation.ImpressionTracked += impression => service.Send("impression", new Dictionary<string, object?>
            {
                ["ad_source"] = impression.AdNetwork, ["ad_unit_name"] = impression.AdUnit, ["ad_format"] = impression.InstanceName,
                ["currency"] = "USD", ["value"] = impression.Revenue ?? 0,
            });
        global::Orvano.Orvano.WriteLogMessage("StudioAnalytics initialized");
    });
}
