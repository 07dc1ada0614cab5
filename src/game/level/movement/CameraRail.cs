namespace Korvel.Vosk;

/// <summary>Moves its object's camera along a path. The camera keeps looking at its target.</summary>
public sealed class CameraRail : Component
{
    public SplineComputer? Path { get; set; }

    /// <summary>Moves the camera to the point that is this many metres from the beginning of the path.</summary>
    public void MoveTo(float distance) =>
        GetComponent<VirtualCamera>()!.Seat = Path.IsAlive() ? Path.PointAt(distance / Path.Length) : null;
}
