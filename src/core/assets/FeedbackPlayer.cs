namespace Korvel.Vosk.Core;

public sealed class FeedbackPlayer : Component
{
    [Authored] ParticleSystem[] _particles = [];

    public void PlayFeedbacks()
    {
        foreach (var particles in _particles)
            particles.OrNull()?.Play();
    }
}
