namespace Korvel.Vosk.Core.SDK;

public enum EnumProductProgressStatus
{
    START,
    COMPLETE,
    FAIL,
    UNDEFINED,
}

public enum EnumProductResourcesFlow
{
    SINK,
    SOURCES,
    UNDEFINED,
}

public enum EnumProductAdAction
{
    CLICKED,
    LOADED,
    REQUEST,
    SHOW,
    FAILED_SHOW,
    REWARD_RECEIVED,
    UNDEFINED,
}

public enum EnumProductAdType
{
    BANNER,
    INTERSTITIAL,
    PLAYABLE,
    VIDEO,
    OFFER_WALL,
    REWARDED_VIDEO,
    UNDEFINED,
}

/// <summary>An analytics service that counts events in the game.</summary>
public interface IProductSDK
{
    void Init();

    void AddProgressionEvent(EnumProductProgressStatus status, string progression);

    void AddResourcesEvent(EnumProductResourcesFlow flow, string currency, float amount, string itemType, string itemId);

    void AddAdEvent(EnumProductAdAction adAction, EnumProductAdType adType, string adSdkName, string adPlacement);

    void AddEvent(string eventName);
}

/// <summary>An analytics service that ignores all events. Subclasses override the methods that they need.</summary>
public class NullProductSDK : IProductSDK
{
    public virtual void Init() { }

    public virtual void AddProgressionEvent(EnumProductProgressStatus status, string progression) { }

    public virtual void AddResourcesEvent(EnumProductResourcesFlow flow, string currency, float amount, string itemType, string itemId) { }

    public virtual void AddAdEvent(EnumProductAdAction adAction, EnumProductAdType adType, string adSdkName, string adPlacement) { }

    public virtual void AddEvent(string eventName) { }
}

/// <summary>Sends every event to all analytics services.</summary>
public static class ProductStatistics
{
    sealed class State
    {
        public readonly List<IProductSDK> Sinks = [];
    }

    static List<IProductSDK> Sinks => Host.Current.Store<State>().Sinks;

    public static void Init(IReadOnlyList<IProductSDK>? sdks)
    {
        Sinks.AddRange(sdks ?? []);
        Sinks.ForEach(sdk => sdk.Init());
    }

    public static void ProgressionEvent(EnumProductProgressStatus status, int id) =>
        Sinks.ForEach(sdk => sdk.AddProgressionEvent(status, CombineLocationName(id, 1)));

    public static string CombineLocationName(int locationId, int worldId) => $"world_{worldId:D2} - location_{locationId:D3}";

    public static void ResourcesEvent(EnumProductResourcesFlow flow, string currency, float amount, string itemType, string itemId) =>
        Sinks.ForEach(sdk => sdk.AddResourcesEvent(flow, currency, amount, itemType, itemId));

    public static void AdEvent(EnumProductAdAction adAction, EnumProductAdType adType, string adSdkName, string adPlacement) =>
        Sinks.ForEach(sdk => sdk.AddAdEvent(adAction, adType, adSdkName, adPlacement));

    public static void AddEvent(string eventName) => Sinks.ForEach(sdk => sdk.AddEvent(eventName));
}

/// <summary>An attribution service: it finds out which advertisement brought the player, and receives events about his progress.</summary>
public interface IUserAcquisitionSDK
{
    void Init();

    void SendEvent(string eventName);
}

public sealed class NullUserAcquisitionSDK : IUserAcquisitionSDK
{
    public void Init() { }

    public void SendEvent(string eventName) { }
}

/// <summary>Reports the player's progress to the service that knows which advertisement brought him.</summary>
public static class UserAcquisition
{
    sealed class State
    {
        public IUserAcquisitionSDK Sink = new NullUserAcquisitionSDK();
    }

    public static IUserAcquisitionSDK sdk
    {
        get => Host.Current.Store<State>().Sink;
        set => Host.Current.Store<State>().Sink = value;
    }

    public static void Init() => sdk.Init();

    /// <summary>Does nothing yet, because the service does not have to connect again.</summary>
    public static void Reconnect() { }

    public static void SendEvent(string eventName) => sdk.SendEvent(eventName);
}
