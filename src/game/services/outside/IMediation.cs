namespace Korvel.Vosk.Outside;

/// <summary>An advertising service that gets its advertisements from several networks. Raises its events on the main thread.</summary>
public interface IMediation : IOutsideService
{
    /// <summary>Raised once, when the service is ready to load advertisements.</summary>
    event Action? Started;

    event Action<Impression>? ImpressionTracked;

    IBanner Banner { get; }

    IVideo RewardedVideo { get; }

    IVideo Interstitial { get; }

    IAudienceNetwork? AudienceNetwork => null;

    /// <summary>Tells the service whether the player has agreed to share data. Called before <see cref="Start"/>.</summary>
    void SetConsent(bool given);

    void Start(string key);

    void SetApplicationPaused(bool paused);
}

/// <summary>The advertising network of a social platform.</summary>
public interface IAudienceNetwork
{
    /// <summary>Limits what the advertising network may do with data about the player. An empty list sets no limit.</summary>
    void SetDataProcessingOptions(IReadOnlyList<string> options);

    void EnableAdTracking();
}

/// <summary>An advertisement in a strip at the lower edge of the screen.</summary>
public interface IBanner
{
    event Action? Loaded;

    event Action<MediationError>? LoadFailed;

    void Load();

    void Show();

    void Hide();
}

/// <summary>A rewarded video or a full-screen advertisement.</summary>
public interface IVideo
{
    event Action? Loaded;

    event Action<MediationError>? LoadFailed;

    event Action? Opened;

    event Action? Clicked;

    /// <summary>Raised if the player has earned the reward, always before <see cref="Closed"/>.</summary>
    event Action? Earned;

    event Action? Closed;

    /// <summary>Raised instead of <see cref="Closed"/> if the advertisement cannot be shown.</summary>
    event Action<MediationError>? ShowFailed;

    bool IsReady { get; }

    void Load();

    /// <summary>Shows the advertisement. Call this only if <see cref="IsReady"/> is true.</summary>
    void Show(string placement);
}

public readonly record struct MediationError(int Code, string Description);

/// <summary>An advertisement that was shown. Its revenue is in dollars.</summary>
/// <param name="InstanceName">The kind of advertisement: "rewarded video", "fullscreen", or any other text for a banner.</param>
public sealed record Impression(string AdUnit, string AdNetwork, string InstanceName, double? Revenue);
