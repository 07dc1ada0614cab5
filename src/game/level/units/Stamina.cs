// Stamina is the charge that a unit spends on abilities and gets back over time.
namespace ecs;

public struct Stamina
{
    public uint max;
    public uint current;

    public readonly float normalized => current / (float)max;

    /// <summary>Spends charge and returns whether there was enough. If not, all charge that was left is spent.</summary>
    public bool TrySpend(uint amount)
    {
        bool isEnough = current >= amount;
        current = isEnough ? current - amount : 0;
        return isEnough;
    }

    public void Add(int delta) => current = (uint)Math.Clamp(current + (long)delta, 0, max);
}

/// <summary>Marks a unit that has spent stamina on an ability in this frame.</summary>
public struct StaminaChangeEvent;

public struct StaminaRestore
{
    /// <summary>Charge that the unit gets back per second. If negative, the unit loses charge.</summary>
    public float per_sec;

    /// <summary>Charge for abilities is collected here until it reaches 1. Then it is added to <see cref="Stamina.current"/>.</summary>
    public float tmp_accum;
}

public sealed class StaminaRestoreSystem : EntitySystem
{
    Filter _units = null!;

    public override void Init() => _units = new FilterQuery().With<StaminaRestore>().With<Stamina>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        float time = Clock.DeltaTime;
        foreach (var unit in _units)
        {
            ref var restore = ref unit.Get<StaminaRestore>();
            restore.tmp_accum += time * restore.per_sec;
            int whole = (int)restore.tmp_accum;
            if (whole == 0)
                continue;
            unit.Get<Stamina>().Add(whole);
            restore.tmp_accum -= whole;
        }
    }
}
