using System.Globalization;

namespace Korvel.Vosk.Outside;

/// <summary>
/// Counts what happens. Callers go through <see cref="AnalyticsExtensions.Send"/>, which waits for the player's answer.
/// </summary>
public interface IAnalyticsService : IOutsideService
{
    /// <summary>
    /// Called by the providers that a publisher adds (AnalyticsProviders.cs, StatsServiceSDK). Nobody else starts a service, so one that is only
    /// put in, such as <see cref="OutsideServices.AppMetrics"/>, has to be ready for its first report.
    /// </summary>
    void Start(string appVersion) { }

    void Report(string name, IReadOnlyDictionary<string, object?> parameters);
}

/// <summary>Lines of the log, and nothing else.</summary>
public sealed class AnalyticsLog(string service) : IAnalyticsService
{
    public bool HandsDataOn => false;

    public void Report(string name, IReadOnlyDictionary<string, object?> parameters) =>
        Log.Info($"[Korvel] Event for {service}: {name}" + string.Concat(parameters.Select(pair =>
            string.Create(CultureInfo.InvariantCulture, $" {pair.Key}={pair.Value ?? "none"}"))));
}

public static class AnalyticsExtensions
{
    /// <summary>Reports an event: at once if the player has agreed, after his answer if there is none yet, and never after a refusal.</summary>
    public static void Send(this IAnalyticsService service, string name, IReadOnlyDictionary<string, object?>? parameters = null)
    {
        // What waits must not change with a map that its caller uses again.
        var kept = new Dictionary<string, object?>(parameters ?? new Dictionary<string, object?>());
        OrvanoSdk.Consent.ConsentService.WhenGiven(() => service.Report(name, kept));
    }
}
