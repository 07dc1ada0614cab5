// Interfaces to everything outside the game: advertising, analytics, attribution, notifications, ratings and so on. The implementations
// that come with the game need no connection and send nothing.
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Outside;

public interface IOutsideService
{
    /// <summary>Whether the service sends data about the player to anybody. Such a service starts only after he has agreed.</summary>
    bool HandsDataOn { get; }

    /// <summary>Text for the consent window: which data the service sends, and to whom. Either plain text or the name of a translated text.</summary>
    string Notice => "";
}

/// <summary>The outside services that the game uses. To add one, set its property before start-up.</summary>
public sealed class OutsideServices
{
    public static OutsideServices Current => Host.Current.Store<OutsideServices>();

    public IMediation? Mediation { get; set; }

    public IAttribution? Attribution { get; set; } = new AttributionLog();

    public ISocialService? Social { get; set; }

    public IStoreReview? StoreReview { get; set; }

    public ICrossPromotion? CrossPromotion { get; set; }

    public INotificationPlatform? Notifications { get; set; }

    public IMessageService? Messages { get; set; }

    public ILinkService? Links { get; set; }

    public IAnalyticsService CloudAnalytics { get; set; } = new AnalyticsLog("cloud");

    /// <summary>Analytics for events, and for facts about the player such as his playing time.</summary>
    public IAnalyticsService AppMetrics { get; set; } = new AnalyticsLog("metrics");

    public IAnalyticsService SocialAnalytics { get; set; } = new AnalyticsLog("social");

    public IAnalyticsService StudioAnalytics { get; set; } = new AnalyticsLog("studio");

    /// <summary>The services that send data about the player.</summary>
    public IEnumerable<IOutsideService> HandingOn => new IOutsideService?[]
    {
        Mediation, Attribution, Social, StoreReview, CrossPromotion, Notifications, Messages, Links, CloudAnalytics, AppMetrics, SocialAnalytics, StudioAnalytics,
    }.OfType<IOutsideService>().Where(static service => service.HandsDataOn);

    /// <summary>Whether the service may start now: either it sends no data, or the player has agreed.</summary>
    public static bool MayStart(IOutsideService service) => !service.HandsDataOn || ConsentService.IsGiven;

    /// <summary>Starts a service as soon as that is allowed: at once if it sends no data, otherwise when the player agrees.</summary>
    public static void WhenMayStart(IOutsideService service, Action start)
    {
        if (service.HandsDataOn)
            ConsentService.WhenGiven(start);
        else
            start();
    }
}
