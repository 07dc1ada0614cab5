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

    public readonly EnumParty Allies => IsBad ? EnumParty.GROUP_BAD : IsGood ? EnumParty.GROUP_GOOD : EnumParty.NONE;

    public readonly EnumParty Enemies => IsBad ? EnumParty.GROUP_GOOD : IsGood ? EnumParty.GROUP_BAD : EnumParty.NONE;

    readonly bool IsBad => (type & EnumParty.GROUP_BAD) != 0;

    readonly bool IsGood => (type & EnumParty.GROUP_GOOD) != 0;

    public readonly EnumParty Resolve(EnumQueryParty party) => party switch
    {
        EnumQueryParty.QUERY_ALLIES => Allies,
        EnumQueryParty.QUERY_ENEMIES => Enemies,
        EnumQueryParty.QUERY_SELF => type,
        _ => EnumParty.NONE,
    };

    public readonly bool IsEnemy(EnumParty dst) => (dst & Enemies) != 0;

    public readonly bool IsFriendly(EnumParty dst) => (dst & Allies) != 0;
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

    Dictionary<EnumPlayerViewType, Transform>? _viewPoints;
    EnumPlayerViewType _currentView;
    Tween? _mover;

    readonly Vector3 CurrentPos => AimPoint!.Parent!.ToLocalPoint(_viewPoints![_currentView].Position);

    public void SetViewPoint(EnumPlayerViewType type, Transform point) => (_viewPoints ??= []).Add(type, point);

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
