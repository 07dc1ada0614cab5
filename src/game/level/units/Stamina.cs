// What abilities cost, and how it comes back.
namespace ecs;

public struct Stamina
{
    public uint max;
    public uint current;

    public readonly float normalized => current / (float)max;

    /// <summary>Who asks for more than there is loses the rest as well.</summary>
    public bool TrySpend(uint amount)
    {
        bool isEnough = current >= amount;
        current = isEnough ? current - amount : 0;
        return isEnough;
    }

    public void Add(int delta) => current = (uint)Math.Clamp(current + (long)delta, 0, max);
}

/// <summary>Something has been spent; for one frame.</summary>
public struct StaminaChangeEvent;

public struct StaminaRestore
{
    /// <summary>Change a second; below zero it drains.</summary>
    public float per_sec;

    /// <summary>The part of a point that has been restored so far.</summary>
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
