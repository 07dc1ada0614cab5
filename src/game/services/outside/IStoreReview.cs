namespace Korvel.Vosk.Outside;

/// <summary>The app store's form for rating the game.</summary>
public interface IStoreReview : IOutsideService
{
    /// <summary>Gets the form from the app store. It can be shown only if its ErrorCode is 0.</summary>
    Task<StoreReviewForm> Request();

    /// <summary>Shows the form until the player closes it. Returns an error code, or 0 if there was no error.</summary>
    Task<int> Launch(StoreReviewForm form);
}

public readonly record struct StoreReviewForm(int ErrorCode, object? Information = null);
