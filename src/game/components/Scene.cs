// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
using quill;

namespace ecs;

public partial struct MaterialsComponent
{
}

public partial struct ScriptableActions
{
    public List<ScriptableAction>? Actions;
}

public partial struct TeammateLevelGoalLink
{
}

public partial struct PlayerWeapon
{
    public EnumItemType Type;
}

public partial struct BarrelRadius
{
    public float Radius;
}

public partial struct CameraHead
{
    public Transform? Head;
}

public partial struct EntitiesInTrigger
{
    public List<Entity>? Entities;
}

public partial struct Highlight
{
}

public partial struct OverridenDamage
{
    public float Value;
}

public partial struct GameEventData
{
    public List<Val>? args;
}

public partial struct DTPath
{
    public SplineComputer? Spline;
}

public partial struct DTPathFollower
{
    public SplineFollower? Follower;
    public float AdditionalSpeed;
    public Vector2 MotionOffsetPosition;
    public Vector3 MotionOffsetRotation;
}

public partial struct AssignedDTPaths
{
    public List<Entity>? Paths;
}

public partial struct PersonViewPoints
{
    public Transform? AimPoint;
}

public partial struct Cover
{
    public EnumCoverSizeType Size;
    public EnumCoverSideType Side;
    public Transform? FirePoint;
    public Transform? DestroyedView;
}

public partial struct CurrentCover
{
    public Entity Entity;
    public bool InCover;
}

public partial struct CoverCameraData
{
    public Transform? InCoverCameraPoint;
    public Transform? OutCoverCameraPoint;
}

public partial struct CoverLink
{
    public Transform? Cover;
    public Transform? CameraPoint;
    public Transform? OutCoverCameraPoint;
}

public partial struct ColorMarksTag
{
    public List<EnumColorMarkType>? Colors;
}

public partial struct Scatter
{
}

public partial struct GunLaserComponent
{
    public GunLaser? GunLaser;
}

public partial struct Spawner
{
}

public partial struct EquipmentData
{
    public Equipment? Equipment;
}

public partial struct StatusEffects
{
}

public partial struct Modifiers
{
}

public partial struct GeneratedLoot
{
}

public partial struct InventoryData
{
    public Inventory? Inventory;
}
