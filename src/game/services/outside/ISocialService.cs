namespace Korvel.Vosk.Outside;

/// <summary>A social network that gets a report when the player opens the game.</summary>
public interface ISocialService : IOutsideService
{
    bool IsInitialized { get; }

    /// <param name="onComplete">Called when the service has started, or has failed to start.</param>
    /// <param name="onHidden">Called with false when the service covers the game, and with true when the game is visible again.</param>
    void Init(Action onComplete, Action<bool> onHidden);

    void ActivateApp();
}
