// Tags: components without values, which only mark an entity.
namespace ecs;

/// <summary>Marks a unit in the dark. Its bullets scatter more.</summary>
public struct IsNightTag;

public struct LevelTag;

/// <summary>Marks the entity of an operation (a fight outside the campaign). Nothing reads this tag.</summary>
public struct OperationTag;

/// <summary>Marks a unit that a simulated joystick moves, see InputJoystickEvent.</summary>
[NotInUse]
public struct InputJoystickTargetTag;

/// <summary>Marks a unit that the player moves with the joystick.</summary>
[NotInUse]
public struct JoystickInputComponent;

/// <summary>Marks a unit that wants to fire. BlockShotTag can still prevent the shot.</summary>
public struct IsAimTag;

/// <summary>Marks the bullet that kills the last boss of the game.</summary>
public struct DeadlyTag;

public struct IsCameraVisibleTag;

/// <summary>Marks a unit that takes part in the fight. A fallen enemy keeps the tag while a medic can revive it.</summary>
public struct IsActiveTag;

public struct IsVictoryTag;

public struct IsDefeatTag;

/// <summary>Marks a level that ends without a victory or a defeat.</summary>
public struct IsSkipTag;

/// <summary>Marks a request that a system has answered.</summary>
public struct DoneTag;

/// <summary>Marks a sentry that has not noticed the player yet.</summary>
public struct LockBrainTag;

/// <summary>Marks a dropped item that is still flying to the player.</summary>
public struct LootTag;

/// <summary>Marks the units that GetCanActivateEntities returns to scripts: all units except the player.</summary>
public struct CanActivateTag;

/// <summary>Marks an entity whose collision area moves with it.</summary>
public struct CollisionAreaSyncPosWithTRSTag;

/// <summary>Marks the helicopter of the boss Kestrel. Nothing reads this tag.</summary>
public struct HelicopterTag;

/// <summary>Marks a boss who has taken his seat in a vehicle.</summary>
public struct PilotTag;

public struct IsPlayerControlTag;

/// <summary>Marks an entity that is not destroyed when its script ends.</summary>
public struct ManualDestroyTag;

/// <summary>Marks a unit or an object that cannot be damaged at the moment, such as the player in cover.</summary>
public struct IgnoreDamageTag;

/// <summary>Marks a unit that cannot fire at the moment, for example because it runs.</summary>
public struct BlockShotTag;

/// <summary>Marks an entity that is in use, such as a cover that a unit has taken.</summary>
public struct IsBusyTag;

// The tags below are only for scripts. No C# code reads them.

public struct NavAgentMovementComponent;

public struct IsStartedTag;

public struct PrioritetHealthViewTag;

public struct FinishPortalComponent;

public struct HasOpticTag;

public struct OldEnemyCombatActionTag;

public struct IsReachedTag;

public struct DisableAimTag;

public struct IgnorePilotTag;

public struct IsEndedTag;

public struct IsReviveWasShownTag;

public struct ForceUnscopeOnKillTag;

public struct IsDTPathForStageTag;

public struct HasTargetInAimTag;

public struct BlockHitReactionTag;

public struct IgnoreTargetVisibilityTag;

public struct ForbidedCoverTag;

public struct WeaponChangeTag;

public struct JustSpawnedTag;

public struct RemoveFromCoverTag;

public struct FirstAutoAimTag;
