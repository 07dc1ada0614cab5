namespace Korvel.Vosk.Outside;

/// <summary>Videos about other games.</summary>
public interface ICrossPromotion : IOutsideService
{
    bool IsStarted { get; }

    void Start(string appId, string clientSecret, bool isDebug);

    ICrossPromotionVideo MakeVideo();

    /// <summary>Looks whether it is built in as it should be.</summary>
    void CheckIntegration();
}

public interface ICrossPromotionVideo
{
    event Action? Loaded;

    event Action? LoadFailed;

    /// <summary>Raised when a video has ended, with true when it was skipped.</summary>
    event Action<bool>? Finished;

    bool CanShow { get; }

    void Load();

    void Show(string payload);
}
