namespace ecs;

public enum StatusEffectState
{
    /// <summary>The effect is over, and is removed in the next frame.</summary>
    NONE,
    BLOCKED, IMMUNE, BUSY, WAIT, ACTIVE,
}

/// <summary>A state such as stunned, frozen or burning. Scripts decide what it does to the unit.</summary>
/// <param name="duration">Seconds. If negative, the effect never ends.</param>
/// <param name="reduction">By how much the duration is reduced: 0 is not at all, 1 is completely.</param>
public sealed class StatusEffect(ConfStatusEffect conf, float duration, float reduction = 0)
{
    public ConfStatusEffect conf { get; } = conf;

    public StatusEffectState state { get; internal set; }

    public float duration_ttl { get; } = duration > 0 ? (1 - reduction) * duration : duration;

    public double duration_end_stamp { get; private set; }

    public void SetDurationEndStamp(double time) => duration_end_stamp = duration_ttl + time;

    public bool IsReachedDurationEndStamp(double time) => duration_ttl >= 0 && time > duration_end_stamp;
}

/// <summary>The effects on a unit, at most one of each kind. Their time passes even while the game is paused.</summary>
public struct StatusEffects
{
    [NotForScripts] public List<StatusEffect>? items;

    /// <summary>The unit. Nothing sets or reads this field.</summary>
    [NotForScripts] public Entity entity;

    [NotForScripts]
    public static ConfStatusEffect? GetConfStatusEffect(EnumStatusEffect type) =>
        G.Configs.Get<ConfStatusEffects>("@effects/status_effects").effects.Find(row => row.effect == type);

    [NotForScripts]
    public readonly StatusEffect? GetStatusEffect(EnumStatusEffect type) => items?.Find(effect => effect.conf.effect == type);

    public bool Add(EnumStatusEffect type, float duration)
    {
        if (GetStatusEffect(type) != null)
            return false;
        if (GetConfStatusEffect(type) is not { } conf)
        {
            Log.Error($"There is no status effect {type}");
            return false;
        }
        var effect = new StatusEffect(conf, duration) { state = StatusEffectState.ACTIVE };
        effect.SetDurationEndStamp(Clock.UnscaledTime);
        (items ??= []).Add(effect);
        return true;
    }

    public readonly bool IsActive(EnumStatusEffect type) => GetStatusEffect(type) is { state: StatusEffectState.ACTIVE };

    public readonly void Remove(EnumStatusEffect type)
    {
        if (GetStatusEffect(type) is { } effect)
            effect.state = StatusEffectState.NONE;
    }

    public readonly void RemoveAll() => items?.ForEach(effect => effect.state = StatusEffectState.NONE);
}

public sealed class StatusEffectsSystem : EntitySystem
{
    Filter _units = null!;

    public override void Init() => _units = new FilterQuery().With<StatusEffects>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        double time = Clock.UnscaledTime;
        foreach (var unit in _units)
            if (unit.Get<StatusEffects>().items is { Count: > 0 } items)
                for (int i = items.Count - 1; i >= 0; i--)
                {
                    if (items[i].IsReachedDurationEndStamp(time))
                        items[i].state = StatusEffectState.NONE;
                    if (items[i].state == StatusEffectState.NONE)
                        items.RemoveAt(i);
                }
    }
}
