namespace Korvel.Vosk.Outside;

/// <summary>A network of friends that wants to know when the game is used. It may cover the game with a screen of its own.</summary>
public interface ISocialService : IOutsideService
{
    bool IsInitialized { get; }

    /// <param name="onComplete">Called at the end, whether it has worked or not.</param>
    /// <param name="onHidden">Called with false when it covers the game, and with true when the game is seen again.</param>
    void Init(Action onComplete, Action<bool> onHidden);

    void ActivateApp();
}
