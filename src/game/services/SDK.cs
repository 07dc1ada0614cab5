// Those who hear how the game is played: they are started together, and hear of it again when the game comes back to the front.
using Korvel.Settings;
using Korvel.Vosk.Outside;
using Orvano.Analytics.Attribution.Internal;

namespace Korvel.Vosk.Core.SDK;

public static class SDK
{
    public static void Init(IReadOnlyList<IProductSDK>? sdks)
    {
        ProductStatistics.Init(sdks);
        UserAcquisition.Init();
        InitSocialSdk();
    }

    /// <summary>After a pause. The services that there are connect again by themselves.</summary>
    public static void Reconnect() { }

    /// <summary>Starts the social service, or tells one that runs already that the game is used again.</summary>
    public static void InitSocialSdk()
    {
        if (OutsideServices.Current.Social is not { } social)
            return;
        OutsideServices.WhenMayStart(social, () =>
        {
            if (social.IsInitialized)
                social.ActivateApp();
            else
                social.Init(() => OnInitialized(social), OnHidden);
        });
    }

    static void OnInitialized(ISocialService social)
    {
        if (social.IsInitialized)
            social.ActivateApp();
        Log.Info($"[Korvel] SDK.InitSocialSdk: {(social.IsInitialized ? "it is initialized, and the game is activated" : "the initialization has failed")}");
    }

    /// <summary>The service covers the game with a screen of its own: the game stands still behind it.</summary>
    static void OnHidden(bool isGameShown)
    {
        Clock.Scale = isGameShown ? 1 : 0;
        Log.Info($"[Korvel] SDK.InitSocialSdk: the game is shown: {isGameShown}");
    }
}

/// <summary>Tells the attribution service of events by the tokens that stand for them among the local settings.</summary>
public sealed class AttributionServiceSDK : IUserAcquisitionSDK
{
    /// <summary>The publisher's part of the game starts the service.</summary>
    public void Init() { }

    public void SendEvent(string eventName) => AttributionWrapper.Track(AttributionConstants.TokenOf(eventName));
}

/// <summary>Hands every event on to a service that counts. The game gives its own events to the log; a publisher adds this for his.</summary>
public sealed class StatsServiceSDK(IAnalyticsService service) : IProductSDK
{
    public void Init() => service.Start(BuildSettings.APP_VERSION);

    public void AddProgressionEvent(EnumProductProgressStatus status, string progression) =>
        service.Send("progression", new OrderedDictionary<string, object?> { ["status"] = status, ["progression"] = progression });

    public void AddResourcesEvent(EnumProductResourcesFlow flow, string currency, float amount, string itemType, string itemId) =>
        service.Send("resources", new OrderedDictionary<string, object?>
        {
            ["flow"] = flow, ["currency"] = currency, ["amount"] = amount, ["item_type"] = itemType, ["item_id"] = itemId,
        });

    public void AddAdEvent(EnumProductAdAction adAction, EnumProductAdType adType, string adSdkName, string adPlacement) =>
        service.Send("ad", new OrderedDictionary<string, object?>
        {
            ["action"] = adAction, ["type"] = adType, ["network"] = adSdkName, ["placement"] = adPlacement,
        });

    public void AddEvent(string eventName) => service.Send(eventName);
}
