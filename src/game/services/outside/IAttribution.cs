namespace Korvel.Vosk.Outside;

/// <summary>Knows from which advertisement an installation came, and hears how far its player gets.</summary>
public interface IAttribution : IOutsideService
{
    /// <summary>Raised with what is known about how the player came, or null. It never gets into the log.</summary>
    event Action<AttributionData?>? Changed;

    /// <summary>Called at start-up, and again whenever the game comes back to the front.</summary>
    void Start(AttributionConfig config);

    void Track(string eventToken);
}

public enum AttributionEnvironment { Sandbox, Production }

public enum AttributionLogLevel { Verbose, Debug, Info, Warn, Error, Suppress }

/// <summary>No record, since that would write its token into the log.</summary>
public sealed class AttributionConfig(string appToken, AttributionEnvironment environment, bool allowSuppressLogLevel)
{
    public string AppToken => appToken;

    public AttributionEnvironment Environment => environment;

    /// <summary>Whether the service may be silent in a finished game, whatever its level says.</summary>
    public bool AllowSuppressLogLevel => allowSuppressLogLevel;

    /// <summary>How much the service writes into a log of its own.</summary>
    public AttributionLogLevel LogLevel { get; init; } = AttributionLogLevel.Info;

    /// <summary>Whether it also looks who has put the game on a new device.</summary>
    public bool IsPreinstallTrackingEnabled { get; init; }
}

public sealed record AttributionData(string? Network, string? Campaign, string? Creative);
