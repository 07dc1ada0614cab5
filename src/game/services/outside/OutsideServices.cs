// Interfaces to services outside the game, such as advertising. The implementations that come with the game send no data.
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Outside;

public interface IOutsideService
{
    /// <summary>Whether the service sends data about the player, which needs his consent.</summary>
    bool HandsDataOn { get; }

    /// <summary>Tells the player which data the service sends, and to whom. The window that asks for his consent shows this text.</summary>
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

    /// <summary>Analytics for events and for the playing time.</summary>
    public IAnalyticsService AppMetrics { get; set; } = new AnalyticsLog("metrics");

    public IAnalyticsService SocialAnalytics { get; set; } = new AnalyticsLog("social");

    public IAnalyticsService StudioAnalytics { get; set; } = new AnalyticsLog("studio");

    /// <summary>The services that pass data on to others, for which they need the player's consent.</summary>
    public IEnumerable<IOutsideService> HandingOn => new IOutsideService?[]
    {
        Mediation, Attribution, Social, StoreReview, CrossPromotion, Notifications, Messages, Links, CloudAnalytics, AppMetrics, SocialAnalytics, StudioAnalytics,
    }.OfType<IOutsideService>().Where(static service => service.HandsDataOn);

    public static bool MayStart(IOutsideService service) => !service.HandsDataOn || ConsentService.IsGiven;

    /// <summary>Starts a service as soon as the player's consent allows it.</summary>
    public static void WhenMayStart(IOutsideService service, Action start)
    {
        if (service.HandsDataOn)
            ConsentService.WhenGiven(start);
        else
            start();
    }
}
