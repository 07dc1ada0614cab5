namespace ecs;

/// <summary>Stunned, frozen, burning, slowed: for how long. What follows from it is up to scripts.</summary>
public sealed class StatusEffect(ConfStatusEffect conf, float duration, float now)
{
    public ConfStatusEffect conf { get; } = conf;

    public bool IsActive { get; internal set; } = true;

    /// <summary>Whether the effect is over; a negative duration never ends.</summary>
    internal bool HasEnded(float time) => !IsActive || duration >= 0 && time > now + duration;
}

/// <summary>At most one of each kind. They run on real time, also while the game stands still.</summary>
public struct StatusEffects
{
    internal List<StatusEffect>? items;

    readonly StatusEffect? Find(EnumStatusEffect type) => items?.Find(effect => effect.conf.effect == type);

    public bool Add(EnumStatusEffect type, float duration)
    {
        if (Find(type) != null)
            return false;
        var conf = G.Configs.Get<ConfStatusEffects>("@effects/status_effects").effects.Find(row => row.effect == type);
        if (conf == null)
        {
            Log.Error($"There is no status effect {type}");
            return false;
        }
        (items ??= []).Add(new(conf, duration, Clock.UnscaledTime));
        return true;
    }

    public readonly bool IsActive(EnumStatusEffect type) => Find(type) is { IsActive: true };

    public readonly void Remove(EnumStatusEffect type)
    {
        if (Find(type) is { } effect)
            effect.IsActive = false;
    }

    public readonly void RemoveAll() => items?.ForEach(effect => effect.IsActive = false);
}

public sealed class StatusEffectsSystem : EntitySystem
{
    Filter _units = null!;

    public override void Init() => _units = new FilterQuery().With<StatusEffects>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        float time = Clock.UnscaledTime;
        foreach (var unit in _units)
            if (unit.Get<StatusEffects>().items is { Count: > 0 } items)
                for (int i = items.Count - 1; i >= 0; i--)
                    if (items[i].HasEnded(time))
                        items.RemoveAt(i);
    }
}
