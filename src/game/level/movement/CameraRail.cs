namespace Korvel.Vosk;

/// <summary>Moves its object's camera along a path. The camera keeps looking at its target.</summary>
public sealed class CameraRail : Component
{
    public SplineComputer? Path { get; set; }

    /// <summary>Moves the camera along the path. The distance is measured from the beginning, in metres.</summary>
    public void MoveTo(float distance) =>
        GetComponent<VirtualCamera>()!.Seat = Path.IsAlive() ? Path.PointAt(distance / Path.Length) : null;
}
