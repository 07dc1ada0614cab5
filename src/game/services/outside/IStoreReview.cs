namespace Korvel.Vosk.Outside;

/// <summary>The store's own form in which a player rates the game.</summary>
public interface IStoreReview : IOutsideService
{
    /// <summary>Code 0 is no error; otherwise there is no form.</summary>
    Task<StoreReviewForm> Request();

    /// <summary>Ends when the form has gone, with an error code that says nothing of what the player did.</summary>
    Task<int> Launch(StoreReviewForm form);
}

public readonly record struct StoreReviewForm(int ErrorCode, object? Information = null);
