// Marks without content: that an entity has one is all it says.
namespace ecs;

public partial struct IsNightTag;

public partial struct LevelTag;

public partial struct OperationTag;

public partial struct IsStartedTag;

public partial struct InputJoystickTargetTag;

public partial struct JoystickInputComponent;

public partial struct NavAgentMovementComponent;

public partial struct PrioritetHealthViewTag;

public partial struct FinishPortalComponent;

public partial struct HasOpticTag;

public partial struct IsAimTag;

public partial struct OldEnemyCombatActionTag;

public partial struct IsReachedTag;

public partial struct DisableAimTag;

public partial struct PathPoint;

public partial struct IgnorePilotTag;

public partial struct DeadlyTag;

public partial struct IsCameraVisibleTag;

public partial struct IsActiveTag;

public partial struct IsEndedTag;

public partial struct IsVictoryTag;

public partial struct IsDefeatTag;

public partial struct IsReviveWasShownTag;

public partial struct IsSkipTag;

public partial struct DoneTag;

public partial struct TargetLevelStage
{
    /// <summary>
    /// Unlike the marks around it this one carries a value. A default component holds 0, so that an
    /// entity has it does not show that the index was ever written.
    /// </summary>
    public int Index;
}

public partial struct OperationWaveIndex
{
    /// <summary>
    /// The same content as TargetLevelStage but a type of its own: components are fetched by type,
    /// so the two numbers cannot be taken for each other.
    /// </summary>
    public int Index;
}

public partial struct LockBrainTag;

public partial struct AimAngles
{
    public float X;
    public float Y;
    /// <summary>
    /// False in a default component, so it has to be switched on explicitly.
    /// </summary>
    public bool CanAutoAim;
}

public partial struct RunScriptLink
{
    /// <summary>
    /// Holds the default entity until it is assigned, so having the component does not prove that
    /// there is a script entity behind it.
    /// </summary>
    public Entity RunScript;
}

/// <summary>A drop on its way to the player.</summary>
public struct LootTag;

public partial struct Destructible;

public partial struct ObjectMaterials;

public partial struct RigidbodyParts
{
    /// <summary>
    /// SetKinematic goes through this list, takes null for empty and skips bodies that are no
    /// longer alive, so destroyed ones need not be taken out.
    /// </summary>
    public List<RigidBody>? Rigidbodies;
}

public partial struct DamageableColliders
{
    /// <summary>
    /// Null, not empty, until it is assigned; go through it only after a check.
    /// </summary>
    public List<Collider>? Colliders;
}

public partial struct Wheels
{
    public List<Transform>? Transforms;
}

public partial struct CanActivateTag;

public partial struct CollisionAreaSyncPosWithTRSTag;

public partial struct HelicopterTag;

public partial struct PilotTag;

public partial struct ForceUnscopeOnKillTag;

public partial struct IsPlayerControlTag;

public partial struct IsDTPathForStageTag;

public partial struct HasTargetInAimTag;

public partial struct ManualDestroyTag;

public partial struct BlockHitReactionTag;

public partial struct IgnoreTargetVisibilityTag;

public partial struct ForbidedCoverTag;

public partial struct IgnoreDamageTag;

public partial struct BlockShotTag;

public partial struct WeaponChangeTag;

public partial struct JustSpawnedTag;

public partial struct RemoveFromCoverTag;

public partial struct IsBusyTag;

public partial struct FirstAutoAimTag;
