// Marks without content: that an entity has one is all it says.
namespace ecs;

public struct IsNightTag;

public struct LevelTag;

public struct OperationTag;

public struct IsStartedTag;

public struct InputJoystickTargetTag;

public struct JoystickInputComponent;

public struct NavAgentMovementComponent;

public struct PrioritetHealthViewTag;

public struct FinishPortalComponent;

public struct HasOpticTag;

public struct IsAimTag;

public struct OldEnemyCombatActionTag;

public struct IsReachedTag;

public struct DisableAimTag;

public struct IgnorePilotTag;

public struct DeadlyTag;

public struct IsCameraVisibleTag;

public struct IsActiveTag;

public struct IsEndedTag;

public struct IsVictoryTag;

public struct IsDefeatTag;

public struct IsReviveWasShownTag;

public struct IsSkipTag;

public struct DoneTag;

public struct LockBrainTag;

/// <summary>A drop on its way to the player.</summary>
public struct LootTag;

public struct CanActivateTag;

public struct CollisionAreaSyncPosWithTRSTag;

public struct HelicopterTag;

public struct PilotTag;

public struct ForceUnscopeOnKillTag;

public struct IsPlayerControlTag;

public struct IsDTPathForStageTag;

public struct HasTargetInAimTag;

public struct ManualDestroyTag;

public struct BlockHitReactionTag;

public struct IgnoreTargetVisibilityTag;

public struct ForbidedCoverTag;

public struct IgnoreDamageTag;

public struct BlockShotTag;

public struct WeaponChangeTag;

public struct JustSpawnedTag;

public struct RemoveFromCoverTag;

public struct IsBusyTag;

public struct FirstAutoAimTag;
