// What units hide behind, and where they step out to shoot.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

[AuthoredRecord]
public struct Cover
{
    [Authored] public EnumCoverSizeType Size;
    [Authored] public EnumCoverSideType Side;
    [Authored] public Transform? FirePoint;
    [Authored] public Transform? DestroyedView;
}

public struct CurrentCover
{
    public Entity Entity;
    public bool InCover;
}

[AuthoredRecord]
public struct CoverLink
{
    [Authored] public Transform? Cover;
    [Authored] public Transform? CameraPoint;
    [Authored] public Transform? OutCoverCameraPoint;
}

public struct CoverCameraData
{
    public Transform? InCoverCameraPoint;
    public Transform? OutCoverCameraPoint;
}

public struct CombatPoint
{
    public Entity Point;
}
