using Korvel.Vosk.Outside;

namespace Orvano.Internal;

public sealed class StoreReviewManager : Singleton<StoreReviewManager>
{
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
