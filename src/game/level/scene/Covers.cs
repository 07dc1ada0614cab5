// Covers, with the points from which units shoot and where cameras stand.
// Scripts use the public members by name, so do not rename them.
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
