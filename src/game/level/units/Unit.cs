// Components that describe a unit: its kind, level, party and body, and the hostage that it holds.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

public struct Unit
{
    public ProtoUnit? proto;
    public int level;

    [NotForScripts] public UnitObject? O;

    public readonly void Die() => O!.Die();

    public readonly bool HasStats() => true;

    /// <summary>Returns the health and damage for the unit's level, which counts from 1.</summary>
    public readonly ConfUnitClassStats GetLevelStats() => GetLevelStatsList().AtLevel(level - 1L) ?? new();

    [NotForScripts]
    public readonly List<ConfUnitClassStats> GetLevelStatsList() => proto!.level_stats;

    public readonly ConfUnitClass GetClassStats() => proto!.class_stats;

    public readonly ConfPlayerBase GetPlayerStats() => StatsHelper.GetBasePlayerInfo();
}

public struct UnitView
{
    public UnitModelController? Model;
}

public struct UnitStats
{
    public int Shots;
    public int HitShots;

    public readonly float Accuracy => (float)HitShots / Shots;
}

[AuthoredRecord]
public struct Party
{
    [Authored] public EnumParty type;

    public static EnumParty GetAlliesPartyGroup(EnumParty party) =>
        IsMatch(EnumParty.GROUP_BAD, party) ? EnumParty.GROUP_BAD : IsMatch(EnumParty.GROUP_GOOD, party) ? EnumParty.GROUP_GOOD : EnumParty.NONE;

    public static EnumParty GetEnemiesPartyGroup(EnumParty party) =>
        IsMatch(EnumParty.GROUP_BAD, party) ? EnumParty.GROUP_GOOD : IsMatch(EnumParty.GROUP_GOOD, party) ? EnumParty.GROUP_BAD : EnumParty.NONE;

    public static EnumParty Resolve(EnumParty unit_party, EnumQueryParty party) => party switch
    {
        EnumQueryParty.QUERY_ALLIES => GetAlliesPartyGroup(unit_party),
        EnumQueryParty.QUERY_ENEMIES => GetEnemiesPartyGroup(unit_party),
        EnumQueryParty.QUERY_SELF => unit_party,
        _ => EnumParty.NONE,
    };

    public static bool IsEnemy(EnumParty src, EnumParty dst) => IsMatch(GetEnemiesPartyGroup(src), dst);

    public static bool IsPartyGroupMember(EnumParty group_party, EnumParty party) => IsMatch(group_party, party);

    /// <summary>Whether two values have at least one party in common.</summary>
    public static bool IsMatch(EnumParty mask, EnumParty p) => (mask & p) != 0;

    public readonly EnumParty Resolve(EnumQueryParty party) => Resolve(type, party);

    public readonly bool IsEnemy(EnumParty dst) => IsEnemy(type, dst);

    [NotForScripts]
    public readonly bool IsEnemy(Party other) => IsEnemy(type, other.type);

    public readonly bool IsFriendly(EnumParty dst) => IsMatch(GetAlliesPartyGroup(type), dst);
}

public struct SpawnedState
{
    public string? Name;
}

/// <summary>Positions of the camera while the player aims, in first person and in third person.</summary>
[AuthoredRecord]
public struct PersonViewPoints
{
    [Authored] public Transform? AimPoint;

    [NotForScripts] public Dictionary<EnumPlayerViewType, Transform>? ViewPoints;

    EnumPlayerViewType _currentView;
    Tween? _mover;

    /// <summary>The current view point, relative to the parent of AimPoint.</summary>
    [NotForScripts]
    public readonly Vector3 CurrentPos => AimPoint!.Parent!.ToLocalPoint(ViewPoints![_currentView].Position);

    public void SetViewPoint(EnumPlayerViewType type, Transform point) => (ViewPoints ??= []).Add(type, point);

    public void SetView(EnumPlayerViewType type, float time = 0)
    {
        _currentView = type;
        _mover?.Kill();
        if (time > 0)
            _mover = Tweens.MoveLocal(AimPoint!, CurrentPos, time).Eased(Ease.InOutCubic).OwnedBy(AimPoint!);
        else
            AimPoint!.LocalPosition = CurrentPos;
    }

    public readonly EnumPlayerViewType GetView() => _currentView;

    public readonly void UpdatePosition()
    {
        if (_mover is not { IsActive: true })
            AimPoint!.LocalPosition = CurrentPos;
    }
}

public struct ViewLimits
{
    public Vector2 MaxHorizontalAngle;
    public Vector2 MaxVerticalAngle;
}

[AuthoredRecord]
public struct ConvoyUnit
{
    [Authored] public int Order;
}

public struct Hostage
{
    public Entity Kidnapper;
}

public struct Kidnapper
{
    public Entity Hostage;
}

/// <summary>Links a unit to the level's goal of keeping this unit alive.</summary>
public struct TeammateLevelGoalLink
{
    [NotForScripts] public TeammateLevelGoal? Goal;

    public readonly void Complete() => Goal!.Complete();
}
