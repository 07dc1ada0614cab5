namespace Korvel.Vosk.Core;

/// <summary>What is seen, heard and felt together when something happens at its object.</summary>
public sealed class FeedbackPlayer : Component
{
    [Authored] ParticleSystem[] _particles = [];
    [Authored] string _sound = "";
    [Authored] bool _shakesCamera;

    public void PlayFeedbacks()
    {
        foreach (var particles in _particles)
            particles.OrNull()?.Play();
        if (_sound.Length > 0)
            Sound.Play(_sound);
        if (_shakesCamera)
            CameraManager.Feedbacks.Shake();
    }
}
