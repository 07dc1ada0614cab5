namespace Korvel.Vosk.Core;

/// <summary>Plays the particle effects that belong to its object.</summary>
public sealed class FeedbackPlayer : Component
{
    [Authored] ParticleSystem[] _particles = [];

    public void PlayFeedbacks()
    {
        foreach (var particles in _particles)
            particles.OrNull()?.Play();
    }
}
