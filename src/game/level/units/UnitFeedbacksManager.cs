namespace Korvel.Vosk.Core;

/// <summary>What is seen of a unit when it is hit.</summary>
public sealed class UnitFeedbacksManager : Component
{
    [Authored] FeedbackPlayer? _getHitFeedbacks;

    public void PlayGetHit() => _getHitFeedbacks.OrNull()?.PlayFeedbacks();
}
