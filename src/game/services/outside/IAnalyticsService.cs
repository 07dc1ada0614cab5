using System.Globalization;

namespace Korvel.Vosk.Outside;

/// <summary>A service that collects events. Report events with <see cref="AnalyticsExtensions.Send"/>, which waits for the player's consent.</summary>
public interface IAnalyticsService : IOutsideService
{
    /// <summary>The game does not call this method yet, so a service has to work without it.</summary>
    void Start(string appVersion) { }

    void Report(string name, IReadOnlyDictionary<string, object?> parameters);
}

/// <summary>Writes events into the log instead of sending them.</summary>
public sealed class AnalyticsLog(string service) : IAnalyticsService
{
    public bool HandsDataOn => false;

    public void Report(string name, IReadOnlyDictionary<string, object?> parameters) =>
        Log.Info($"[Korvel] Event for {service}: {name}" + string.Concat(parameters.Select(pair =>
            string.Create(CultureInfo.InvariantCulture, $" {pair.Key}={pair.Value ?? "none"}"))));
}

public static class AnalyticsExtensions
{
    /// <summary>Reports an event as soon as the player has agreed to share data.</summary>
    public static void Send(this IAnalyticsService service, string name, IReadOnlyDictionary<string, object?>? parameters = null)
    {
        // A copy, because the caller may change its dictionary before the event is sent.
        var kept = new Dictionary<string, object?>(parameters ?? new Dictionary<string, object?>());
        OrvanoSdk.Consent.ConsentService.WhenGiven(() => service.Report(name, kept));
    }
}
