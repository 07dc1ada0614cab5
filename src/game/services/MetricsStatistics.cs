using Korvel.Vosk.Core.SDK;
using Korvel.Vosk.Outside;
using OrvanoSdk.Consent;

namespace Korvel.Vosk;

/// <summary>Reports game events to an analytics service if the player agrees to share data. Until he has decided, the events wait.</summary>
public sealed class MetricsStatistics : NullProductSDK
{
    public override void AddEvent(string eventName) => Send(eventName, "Progression", eventName, null);

    public void AddEvent(string group, string eventName, object? value = null) =>
        Send($"{group}/{eventName}_{value}", group, eventName, value);

    static void Send(string line, string name, string parameter, object? value) => ConsentService.WhenGiven(() =>
    {
        Log.Info($"[Korvel] Send Metrics event: {line}");
        if (OutsideServices.Current.AppMetrics is not AnalyticsLog and var service)         // AnalyticsLog would write the same line again
            service.Report(name, new Dictionary<string, object?> { [parameter] = value });
    });
}
