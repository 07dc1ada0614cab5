namespace Korvel.Vosk.Outside;

/// <summary>Plays short videos in which the camera flies through a level.</summary>
public interface IClipPlayer
{
    /// <summary>Loads the next video, so that it can start at once. Returns false if there is none.</summary>
    Task<bool> Prepare();

    /// <summary>Plays the loaded video, and returns true if the player has watched all of it. Throws if it cannot be shown.</summary>
    /// <param name="isForReward">True if the player gets a reward for watching.</param>
    Task<bool> Play(bool isForReward);
}
