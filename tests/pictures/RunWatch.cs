using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

/// <summary>Tells when the player runs to another hiding place, and when the view has had the time to come to rest there.</summary>
/// <param name="arriving">Seconds after a run that still belong to it.</param>
sealed class RunWatch(float arriving)
{
    public bool IsRunning { get; private set; }

    /// <summary>True in the first frame of a run.</summary>
    public bool Begins { get; private set; }

    /// <summary>True in the first frame after a run.</summary>
    public bool Ends { get; private set; }

    /// <summary>He has arrived, and the view may still move.</summary>
    public bool IsArriving => !IsRunning && Rested < arriving;

    /// <summary>Seconds of this run until now, or of the last one.</summary>
    public float Lasted { get; private set; }

    /// <summary>Seconds since the last run.</summary>
    public float Rested { get; private set; } = float.PositiveInfinity;

    /// <summary>Has to be called in each frame.</summary>
    public void Look(string state)
    {
        bool runs = state == "run";
        (Begins, Ends, IsRunning) = (runs && !IsRunning, !runs && IsRunning, runs);
        if (runs)
            Lasted = (Begins ? 0 : Lasted) + GameDriver.Frame;
        Rested = runs || Ends ? 0 : Rested + GameDriver.Frame;
    }
}
