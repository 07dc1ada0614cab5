namespace Korvel.Vosk.Outside;

/// <summary>A service that shows videos about other games of the publisher.</summary>
public interface ICrossPromotion : IOutsideService
{
    bool IsStarted { get; }

    void Start(string appId, string clientSecret, bool isDebug);

    ICrossPromotionVideo MakeVideo();

    /// <summary>Lets the service check whether the game uses it correctly.</summary>
    void CheckIntegration();
}

public interface ICrossPromotionVideo
{
    event Action? Loaded;

    event Action? LoadFailed;

    /// <summary>Raised when a video has ended, with true if the player has skipped it.</summary>
    event Action<bool>? Finished;

    bool CanShow { get; }

    void Load();

    void Show(string payload);
}
