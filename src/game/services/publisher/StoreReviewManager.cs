using Korvel.Vosk.Outside;

namespace Orvano.Internal;

/// <summary>Asks the store for its own form in which a player rates the game. Whether there is one, and what the player does, nobody hears.</summary>
public sealed class StoreReviewManager : Singleton<StoreReviewManager>
{
    /// <summary>Asks the player for a review; a button of a template may call it.</summary>
    public void AskReview()
    {
        Log.Info("AskReview requested");
        StartRoutine(RequestAndroidReview());
    }

    public IEnumerator RequestAndroidReview()
    {
        if (OutsideServices.Current.StoreReview is not { } store || !OutsideServices.MayStart(store))
            yield break;
        yield return null;
        var request = store.Request();
        yield return new WaitUntil(() => request.IsCompleted);
        if (!request.IsCompletedSuccessfully || request.Result.ErrorCode != 0)
            yield break;
        var launch = store.Launch(request.Result);
        yield return new WaitUntil(() => launch.IsCompleted);
    }
}
