// Marks without content: that an entity has one is all it says. Of each: who sets it, and who asks.
namespace ecs;

/// <summary>lamp.quill sets it on who stands below a broken lamp, havrik.quill on Havrik; weapon.quill asks, and scatters his shots.</summary>
public struct IsNightTag;

/// <summary>game_main.quill sets it on a level; GetLevel asks.</summary>
public struct LevelTag;

/// <summary>game_main.quill sets it on an operation, which is no level to GetLevel; nobody asks.</summary>
public struct OperationTag;

/// <summary>Scripts may set it on who follows a pushed stick; InputJoystickSystem asks, where it runs.</summary>
public struct InputJoystickTargetTag;

/// <summary>Scripts may set it on who follows the player's stick; JoystickInputSystem asks, where it runs.</summary>
public struct JoystickInputComponent;

/// <summary>Scripts may set it on who walks by his agent; nobody asks.</summary>
public struct NavAgentMovementComponent;

/// <summary>Scripts set it on whoever wants to fire, for the player when his finger says so; weapon.quill fires.</summary>
public struct IsAimTag;

/// <summary>havrik.quill sets it on the last shot of the game; HasDeadlyProjectile asks.</summary>
public struct DeadlyTag;

/// <summary>CheckRendererVisibleStateOnCamerasSystem sets it on who is in the picture; scripts may ask.</summary>
public struct IsCameraVisibleTag;

/// <summary>
/// level.quill sets it on a unit that is ready to begin, and enemy.quill takes it from the fallen whom nobody can get up; both the unit's
/// script and GetUnits ask. convoy.quill sets it on each crawler that still comes.
/// </summary>
public struct IsActiveTag;

/// <summary>The script of a level sets it when it is won; game_main.quill and WaitLevelResultSystem ask.</summary>
public struct IsVictoryTag;

/// <summary>Likewise when it is lost.</summary>
public struct IsDefeatTag;

/// <summary>Scripts may set it on a level that is left out; WaitLevelResultSystem asks.</summary>
public struct IsSkipTag;

/// <summary>The system that answers a request sets it; the script that waits for the answer asks, and so does the system itself.</summary>
public struct DoneTag;

/// <summary>sentry.quill sets it on who knows of nobody yet, until an alarm (watch.quill); reach.quill leaves him alone.</summary>
public struct LockBrainTag;

/// <summary>SpawnDropItem sets it on a drop on its way to the player; HasActiveDropLoot asks.</summary>
public struct LootTag;

/// <summary>UnitParts sets it on all units but the player; GetCanActivateEntities asks.</summary>
public struct CanActivateTag;

/// <summary>UnitParts sets it on units other than the player, scenes on what moves; SyncCollisionAreaWithTRSSystem takes their areas along.</summary>
public struct CollisionAreaSyncPosWithTRSTag;

/// <summary>The template of Kestrel's machine sets it; scripts may ask.</summary>
public struct HelicopterTag;

/// <summary>vehicle.quill sets it on a boss who has taken his seat; his own script asks.</summary>
public struct PilotTag;

/// <summary>level.quill sets it on the player; whoever treats him differently asks, as damage.quill and unit.quill do.</summary>
public struct IsPlayerControlTag;

/// <summary>Scripts set it on what outlives its script, as a rocket does; ScriptSystems asks.</summary>
public struct ManualDestroyTag;

/// <summary>Scripts set it on whom nothing can hurt for now, as on the player behind his cover; damage.quill asks.</summary>
public struct IgnoreDamageTag;

/// <summary>Scripts set it on whoever cannot fire now, though he may want to: he runs, hides or has been hit; weapon.quill asks.</summary>
public struct BlockShotTag;

/// <summary>
/// Only three scripts set it and ask, others call their functions: cover.quill for a hiding place that somebody has taken, spawners.quill
/// for a spawner whose man has not arrived, enemy.quill for a fallen man whom somebody is getting up.
/// </summary>
public struct IsBusyTag;

// Nobody in the game sets or asks these yet. Scripts may, by their names.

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
