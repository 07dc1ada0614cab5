namespace Korvel.Vosk.Core;

/// <summary>What is seen of a unit when it is hit.</summary>
public sealed class UnitFeedbacksManager : Component
{
    [Authored] ParticleSystem? _getHitFeedbacks;

    public void PlayGetHit() => _getHitFeedbacks.OrNull()?.Play();
}
