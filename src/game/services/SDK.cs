// Starts the services that collect data about the player.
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

    public static void Reconnect() => UserAcquisition.Reconnect();

    /// <summary>Reports to <see cref="ISocialService"/> that the player has opened the game.</summary>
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

    /// <summary>Stops the game while <see cref="ISocialService"/> covers it with a screen of its own.</summary>
    static void OnHidden(bool isGameShown)
    {
        Clock.Scale = isGameShown ? 1 : 0;
        Log.Info($"[Korvel] SDK.InitSocialSdk: the game is shown: {isGameShown}");
    }
}

public sealed class AttributionServiceSDK : IUserAcquisitionSDK
{
    /// <summary>Does nothing, because <see cref="AttributionWrapper"/> starts the service.</summary>
    public void Init() { }

    public void SendEvent(string eventName) => AttributionWrapper.Track(AttributionConstants.TokenOf(eventName));
}

/// <summary>Sends all game events to an analytics service. Not in use yet.</summary>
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
