namespace Korvel.Vosk.Core;

/// <summary>What is seen when something happens at its object.</summary>
public sealed class FeedbackPlayer : Component
{
    [Authored] ParticleSystem[] _particles = [];

    public void PlayFeedbacks()
    {
        foreach (var particles in _particles)
            particles.OrNull()?.Play();
    }
}
