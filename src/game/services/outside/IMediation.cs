namespace Korvel.Vosk.Outside;

/// <summary>Shows advertising of whatever network pays. Its events come on the main thread.</summary>
public interface IMediation : IOutsideService
{
    /// <summary>Raised once, when the service can be asked for something.</summary>
    event Action? Started;

    /// <summary>Raised for each advertisement that was shown.</summary>
    event Action<Impression>? ImpressionTracked;

    IBanner Banner { get; }

    IVideo RewardedVideo { get; }

    IVideo Interstitial { get; }

    /// <summary>Returns the network of audiences that the service carries, if it does.</summary>
    IAudienceNetwork? AudienceNetwork => null;

    /// <summary>Says whether the player has agreed; called before the start.</summary>
    void SetConsent(bool given);

    void Start(string key);

    void SetApplicationPaused(bool paused);
}

/// <summary>Belongs to a social platform and has to be told what it may do with data of players.</summary>
public interface IAudienceNetwork
{
    /// <summary>Limits the use of data; none of them is no limit.</summary>
    void SetDataProcessingOptions(IReadOnlyList<string> options);

    void EnableAdTracking();
}

/// <summary>A strip at the lower edge of the screen.</summary>
public interface IBanner
{
    event Action? Loaded;

    event Action<MediationError>? LoadFailed;

    void Load();

    void Show();

    void Hide();
}

/// <summary>
/// Covers the whole screen: one that the player asks for and is rewarded for, or one that comes between. It says how it went in
/// this order: opened, earned if it was watched to the end, closed; or that it could not be shown.
/// </summary>
public interface IVideo
{
    event Action? Loaded;

    event Action<MediationError>? LoadFailed;

    event Action? Opened;

    event Action? Clicked;

    /// <summary>Raised when the player has earned the reward; only by an advertisement that has one.</summary>
    event Action? Earned;

    event Action? Closed;

    event Action<MediationError>? ShowFailed;

    bool IsReady { get; }

    void Load();

    /// <summary>Shows the advertisement, which must be ready.</summary>
    void Show(string placement);
}

public readonly record struct MediationError(int Code, string Description);

/// <summary>The instance is "rewarded video", "fullscreen", or another for a banner; the revenue is in dollars.</summary>
public sealed record Impression(string AdUnit, string AdNetwork, string InstanceName, double? Revenue);
