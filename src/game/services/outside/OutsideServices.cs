// Everything that is not the game itself stands behind an interface of this folder: whoever shows videos, counts, attributes
// installations, asks for reviews, or speaks to the player while the game is off. What the game has of its own behind them works
// without a connection and tells nobody anything.
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Outside;

public interface IOutsideService
{
    /// <summary>Whether something about the player leaves the machine. Such a service starts only once the player has agreed.</summary>
    bool HandsDataOn { get; }

    /// <summary>What the player reads before he agrees: which data goes to whom, as a term or in words. Only a service that hands data on needs it.</summary>
    string Notice => "";
}

/// <summary>The services of the running game. Tests, and whoever brings another one, put theirs in before start-up.</summary>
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

    /// <summary>The analytics that belong to the remote values.</summary>
    public IAnalyticsService CloudAnalytics { get; set; } = new AnalyticsLog("cloud");

    /// <summary>Counts how the program is used, with a profile for each player.</summary>
    public IAnalyticsService AppMetrics { get; set; } = new AnalyticsLog("metrics");

    public IAnalyticsService SocialAnalytics { get; set; } = new AnalyticsLog("social");

    public IAnalyticsService StudioAnalytics { get; set; } = new AnalyticsLog("studio");

    /// <summary>Those that would hand data on.</summary>
    public IEnumerable<IOutsideService> HandingOn => new IOutsideService?[]
    {
        Mediation, Attribution, Social, StoreReview, CrossPromotion, Notifications, Messages, Links, CloudAnalytics, AppMetrics, SocialAnalytics, StudioAnalytics,
    }.OfType<IOutsideService>().Where(static service => service.HandsDataOn);

    /// <summary>Whether it may be started now, as the player's answer stands.</summary>
    public static bool MayStart(IOutsideService service) => !service.HandsDataOn || ConsentService.IsGiven;

    /// <summary>At once, or when the player agrees.</summary>
    public static void WhenMayStart(IOutsideService service, Action start)
    {
        if (service.HandsDataOn)
            ConsentService.WhenGiven(start);
        else
            start();
    }
}
