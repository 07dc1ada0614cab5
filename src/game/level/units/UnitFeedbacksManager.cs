namespace Korvel.Vosk.Core;

public sealed class UnitFeedbacksManager : Component
{
    [Authored] FeedbackPlayer? _getHitFeedbacks;

    public void PlayGetHit() => _getHitFeedbacks.OrNull()?.PlayFeedbacks();
}
