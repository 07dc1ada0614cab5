using Korvel.Logs;
using Korvel.Vosk.Core.SDK;

namespace Korvel.Vosk;

/// <summary>What happens in the game, as lines of the log. Nothing leaves the machine.</summary>
public sealed class MetricsStatistics : IProductSDK
{
    public void Init() { }

    public void AddProgressionEvent(EnumProductProgressStatus status, string progression) { }

    public void AddResourcesEvent(EnumProductResourcesFlow flow, string currency, float amount, string itemType, string itemId) { }

    public void AddAdEvent(EnumProductAdAction adAction, EnumProductAdType adType, string adSdkName, string adPlacement) { }

    public void AddEvent(string eventName) => Log.Info($"[Korvel] Send metrics event: {eventName}");

    public void AddEvent(string group, string eventName, object? value = null) =>
        Log.Info($"[Korvel] Send metrics event: {group}/{eventName}_{value}");
}
