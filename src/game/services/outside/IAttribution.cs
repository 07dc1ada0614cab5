namespace Korvel.Vosk.Outside;

/// <summary>Knows from which advertisement an installation came, and hears how far its player gets.</summary>
public interface IAttribution : IOutsideService
{
    /// <summary>Raised with what is known about how the player came, or null. It never gets into the log.</summary>
    event Action<AttributionData?>? Changed;

    /// <summary>Called at start-up, and again whenever the game comes back to the front.</summary>
    void Start(string appToken);

    void Track(string eventToken);
}

public sealed record AttributionData(string? Network, string? Campaign, string? Creative);
