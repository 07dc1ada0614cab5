// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
using Korvel.Vosk.Bindings;

namespace ecs;

public partial struct Unit
{
    public ProtoUnit? proto;
    public int level;

    [NotForScripts] public UnitObject? O;

    public readonly void Die() => O!.Die();

    public readonly bool HasStats() => true;

    /// <summary>Levels count from 1; beyond the last one the last one holds.</summary>
    public readonly ConfUnitClassStats GetLevelStats()
    {
        var stats = proto!.level_stats;
        return stats[Math.Max(0, Math.Min(level - 1, stats.Count - 1))];
    }

    public readonly ConfUnitClass GetClassStats() => proto!.class_stats;

    public readonly ConfPlayerBase GetPlayerStats() => G.Configs.Get<ConfPlayerInfo>("@player/player_info").player_info;
}

[AuthoredRecord]
public partial struct ConvoyUnit
{
    [Authored] public int Order;
}

public partial struct Health
{
    public float Current;
    public float Max;
    public bool IsImmortal;

    public readonly bool IsAlive => Current > 0;

    public readonly bool IsFull => Current == Max;

    public readonly float Normalize => Current / Max;
}

public partial struct ImmortalHealthActivator
{
    public float HealthForActivate;
}

public partial struct HealthView
{
    [NotForScripts] public List<BaseStatBar>? Views;

    /// <summary>A bar may go before the unit, with its window; it is dropped here.</summary>
    readonly List<BaseStatBar> Bars
    {
        get
        {
            Views?.RemoveAll(bar => !bar.IsAlive());
            return Views ?? [];
        }
    }

    [NotForScripts]
    public void AddView(BaseStatBar? view)
    {
        if (view.IsAlive())
            (Views ??= []).Add(view);
    }

    /// <summary>The bar over the unit, where it has one.</summary>
    [NotForScripts]
    public readonly StatBar? GetHPBar() => Bars.OfType<StatBar>().FirstOrDefault();

    public readonly void Set(int value)
    {
        foreach (var bar in Bars)
            bar.SetValue(value);
    }

    public readonly void SetBack(float value)
    {
        foreach (var bar in Bars)
            bar.SetBack(value);
    }

    public readonly void HitBack()
    {
        foreach (var bar in Bars)
            bar.HitBack();
    }

    public readonly void Show()
    {
        foreach (var bar in Bars)
            bar.Show();
    }

    public readonly void Hide()
    {
        foreach (var bar in Bars)
            bar.Hide();
    }
}

public partial struct UnitView
{
    public UnitModelController? Model;
}

public partial struct UnitStats
{
    public int Shots;
    public int HitShots;

    public readonly float Accuracy => (float)HitShots / Shots;
}

public partial struct Hostage
{
    public Entity Kidnapper;
}

public partial struct Kidnapper
{
    public Entity Hostage;
}

public partial struct NavAgent
{
    public Korvel.Engine.NavAgent? agent;

    [NotForScripts] public NavObstacle? obstacle;

    public readonly bool isActive => agent!.Enabled;

    public readonly float CurrentSpeed => agent!.Velocity.Length();

    /// <summary>The agent moves the unit; scripts turn it.</summary>
    public void Init(Transform tfm, ProtoUnit? proto)
    {
        agent = tfm.GetComponent<Korvel.Engine.NavAgent>();
        agent!.BrakesAtEnd = true;
        agent.TurnsObject = false;
        obstacle = tfm.GetComponent<NavObstacle>();
    }

    public readonly float RemainingPathDistance() => agent!.RemainingDistance;

    public readonly void SetSpeed(float speed) => agent!.Speed = speed;

    public readonly void SetAcceleration(float value) => agent!.Acceleration = value;

    public readonly List<Vector3> GetPath() => [.. agent!.Path];

    public readonly void SetDestination(Vector3 pos) => agent!.Destination = pos;

    /// <summary>Who stands is an obstacle to the others.</summary>
    public readonly void SetActive(bool isActive)
    {
        agent!.Enabled = isActive;
        obstacle!.Enabled = !isActive;
    }

    public readonly void Disable()
    {
        agent!.Enabled = false;
        obstacle!.Enabled = false;
    }

    public readonly bool IsOnNavMesh() => agent!.StandsOnGround;
}

public partial struct AttackConeIndicatorComponent
{
    public float radius;
    public float angle;
    public Colour color;
    public Colour dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Colour outlineColor;
    public float outlineThickness;
}

public partial struct AttackDiscIndicatorComponent
{
    public float radius;
    public Colour color;
    public Colour dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Colour outlineColor;
    public float outlineThickness;
}

public partial struct AttackRayIndicatorComponent
{
    public float distance;
    public float thickness;
    public Colour color;
    public Colour dangerColor;
    public float dangerProgress;
}

public partial struct AttackArcIndicatorComponent
{
    public float startRadius;
    public float endRadius;
    public float angle;
    public Colour color;
    public Colour dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Colour outlineColor;
    public float outlineThickness;
}

/// <summary>Moves and scales the bar of an object that is not of the usual size.</summary>
[AuthoredRecord]
public struct HealthBarOffsets
{
    [Authored] public Vector3 Position, Scale;
}

/// <summary>How far a unit's body and its attacks reach, and whom it attacks.</summary>
public struct Combatant
{
    public float radius, attack_radius;
    public Entity Target;
}

/// <summary>Which enemy of the party is nearest to the one who asks?</summary>
public struct FindTargetRequest
{
    public Entity inflictor, found_target;
    public EnumParty party;
}

/// <summary>Where should the one who asks stand to attack the target? On the ground plane; none until it is found.</summary>
public struct FindAttackPosRequest
{
    public Entity inflictor, target;
    public Vector2? attack_pos2d;

    public readonly bool attack_pos_valid => attack_pos2d != null;

    public readonly Vector3 attack_pos => attack_pos2d is { } found ? new(found.X, 0, found.Y) : default;
}
