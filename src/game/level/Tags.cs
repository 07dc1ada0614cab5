// Tags: components without values, which only mark an entity.
namespace ecs;

/// <summary>Marks a unit in the dark. The unit's bullets scatter twice as far (weapon.quill).</summary>
public struct IsNightTag;

/// <summary>Marks the entity of the current level, so that GetLevel finds it.</summary>
public struct LevelTag;

/// <summary>Marks the entity of an operation (a fight outside the campaign). Nothing reads this tag.</summary>
public struct OperationTag;

/// <summary>Marks a unit that a simulated joystick moves, see InputJoystickEvent.</summary>
public struct InputJoystickTargetTag;

/// <summary>Marks a unit that the player moves with the joystick.</summary>
public struct JoystickInputComponent;

/// <summary>Marks a unit that wants to fire, such as the player while he touches the screen. BlockShotTag can still prevent the shot.</summary>
public struct IsAimTag;

/// <summary>Marks the bullet that kills the last boss of the game, so that HasDeadlyProjectile finds it.</summary>
public struct DeadlyTag;

/// <summary>Marks an entity that a camera sees. CheckRendererVisibleStateOnCamerasSystem updates the tag in each frame.</summary>
public struct IsCameraVisibleTag;

/// <summary>Marks a unit that takes part in the fight. A fallen enemy loses the tag when a medic can no longer revive it.</summary>
public struct IsActiveTag;

public struct IsVictoryTag;

public struct IsDefeatTag;

/// <summary>Marks a level that ends without a victory or a defeat.</summary>
public struct IsSkipTag;

/// <summary>Marks a request that a system has answered. The script that waits for the answer then continues.</summary>
public struct DoneTag;

/// <summary>Marks a sentry that has not noticed the player yet.</summary>
public struct LockBrainTag;

/// <summary>Marks a dropped item that is still flying to the player.</summary>
public struct LootTag;

/// <summary>Marks all units except the player. GetCanActivateEntities returns them.</summary>
public struct CanActivateTag;

/// <summary>Marks an entity whose collision area moves along with the entity.</summary>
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

/// <summary>Marks a cover that is taken, a spawner whose enemy cannot come yet, or a fallen enemy that a medic is reviving.</summary>
public struct IsBusyTag;

// Nothing in the game uses the tags below. Scripts could use them, because natives.txt lists them.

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
