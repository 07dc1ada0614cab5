// Points that units walk along, and points that the player's eyes go to.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

public struct Path
{
    public Korvel.HList<Entity> Points;
}

public struct PathPoint
{
    /// <summary>Where the scene has put it; the points of a unit's own way have only their transforms.</summary>
    [NotForScripts] public Vector3 Position;
}

public struct TargetPath
{
    public Entity Path;
}

public struct AimPoint
{
    public Transform? Transform;

    [NotForScripts] public int ID;

    public readonly Vector3 GetPosition() => Transform!.Position;

    public readonly Vector3 GetForward() => Transform!.Forward;
}

public struct TargetAimPoint
{
    public Entity Entity;
}
