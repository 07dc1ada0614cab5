// Points of the paths that units walk along, and points to aim at.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

public struct Path
{
    public Korvel.HList<Entity> Points;
}

public struct PathPoint
{
    /// <summary>Zero for some points. Use the position in the TRS component instead.</summary>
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
