using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

/// <summary>Recognizes when the player runs to another cover, and when the camera has come to rest there.</summary>
/// <param name="arriving">Seconds for which the camera may still move after the player has stopped running.</param>
sealed class RunWatch(float arriving)
{
    public bool IsRunning { get; private set; }

    /// <summary>Whether the player has started to run in this frame.</summary>
    public bool Begins { get; private set; }

    /// <summary>Whether the player has stopped running in this frame.</summary>
    public bool Ends { get; private set; }

    /// <summary>Whether the player has just reached a cover, and the camera may still move.</summary>
    public bool IsArriving => !IsRunning && Rested < arriving;

    /// <summary>Seconds for which the player has been running. Keeps its value when he stops.</summary>
    public float Lasted { get; private set; }

    /// <summary>Seconds since the player stopped running.</summary>
    public float Rested { get; private set; } = float.PositiveInfinity;

    /// <summary>Updates all properties from the player's state, such as "run". Must be called in each frame.</summary>
    public void Look(string state)
    {
        bool runs = state == "run";
        Begins = runs && !IsRunning;
        Ends = !runs && IsRunning;
        IsRunning = runs;
        if (runs)
            Lasted = (Begins ? 0 : Lasted) + GameDriver.Frame;
        Rested = runs || Ends ? 0 : Rested + GameDriver.Frame;
    }
}
