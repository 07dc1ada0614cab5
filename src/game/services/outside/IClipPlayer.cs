namespace Korvel.Vosk.Outside;

/// <summary>
/// Shows a clip of the game itself over everything, while the game stands still. The videos that the game has of its own
/// (<see cref="LocalMediation"/>) are such clips.
/// </summary>
public interface IClipPlayer
{
    /// <summary>Makes the next clip ready, so that it can begin at once. False when there is none to show.</summary>
    Task<bool> Prepare();

    /// <summary>Ends when the clip has gone: with true if it was watched to its end. It raises what keeps it from being seen.</summary>
    /// <param name="isForReward">Whether the player gets something for it, so that the clip promises nothing else.</param>
    Task<bool> Play(bool isForReward);
}
