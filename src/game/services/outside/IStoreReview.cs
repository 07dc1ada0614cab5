namespace Korvel.Vosk.Outside;

/// <summary>The form of the app store in which players rate the game.</summary>
public interface IStoreReview : IOutsideService
{
    /// <summary>Gets a form that can be shown. Any error code other than 0 means that there is none.</summary>
    Task<StoreReviewForm> Request();

    /// <summary>Shows the form and completes when it is closed. The error code does not tell whether the player has rated the game.</summary>
    Task<int> Launch(StoreReviewForm form);
}

public readonly record struct StoreReviewForm(int ErrorCode, object? Information = null);
