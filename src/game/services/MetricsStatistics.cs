using Korvel.Vosk.Core.SDK;

namespace Korvel.Vosk;

/// <summary>
/// What happens in the game, as lines of the log. Nothing leaves the machine. What happens before the player has answered
/// waits for the answer.
/// </summary>
public sealed class MetricsStatistics : IProductSDK
{
    public void Init() { }

    public void AddProgressionEvent(EnumProductProgressStatus status, string progression) { }

    public void AddResourcesEvent(EnumProductResourcesFlow flow, string currency, float amount, string itemType, string itemId) { }

    public void AddAdEvent(EnumProductAdAction adAction, EnumProductAdType adType, string adSdkName, string adPlacement) { }

    public void AddEvent(string eventName) => Send(eventName);

    public void AddEvent(string group, string eventName, object? value = null) =>
        Send($"{group}/{eventName}_{value}");

    static void Send(string text) =>
        OrvanoSdk.Consent.ConsentService.WhenGiven(() => Log.Info($"[Korvel] Send metrics event: {text}"));
}
