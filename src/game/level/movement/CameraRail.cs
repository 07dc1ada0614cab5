namespace Korvel.Vosk;

/// <summary>Lets the view on the same object go along a way while it looks at its target.</summary>
public sealed class CameraRail : Component
{
    public SplineComputer? Path { get; set; }

    /// <summary>Moves the camera to a distance from the beginning of the way, in meters.</summary>
    public void MoveTo(float distance) =>
        GetComponent<VirtualCamera>()!.Seat = Path.IsAlive() ? Path.PointAt(distance / Path.Length) : null;
}
