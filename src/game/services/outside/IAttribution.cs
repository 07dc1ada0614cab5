namespace Korvel.Vosk.Outside;

/// <summary>A service that finds out which advertisement has brought a player to the game.</summary>
public interface IAttribution : IOutsideService
{
    /// <summary>Raised when the service knows which advertisement has brought the player to the game. Do not log this personal data.</summary>
    event Action<AttributionData?>? Changed;

    /// <summary>Starts the service. Called again whenever the player returns to the game.</summary>
    void Start(AttributionConfig config);

    void Track(string eventToken);
}

public enum AttributionEnvironment { Sandbox, Production }

public enum AttributionLogLevel { Verbose, Debug, Info, Warn, Error, Suppress }

/// <summary>Must not be a record: its ToString would write the token into logs.</summary>
public sealed class AttributionConfig(string appToken, AttributionEnvironment environment, bool allowSuppressLogLevel)
{
    public string AppToken => appToken;

    public AttributionEnvironment Environment => environment;

    public bool AllowSuppressLogLevel => allowSuppressLogLevel;

    public AttributionLogLevel LogLevel { get; init; } = AttributionLogLevel.Info;

    /// <summary>Whether the service also recognises players who got the game preinstalled on their device.</summary>
    public bool IsPreinstallTrackingEnabled { get; init; }
}

public sealed record AttributionData(string? Network, string? Campaign, string? Creative);
