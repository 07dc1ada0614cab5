// The player pays energy to play a level. Energy comes back slowly up to a limit, even while the game is closed.
namespace Korvel.Vosk;

public static class EnergyHelper
{
    const uint FirstGift = 50;

    public static ConfPlayerInfo GetStats() => G.Configs.Get<ConfPlayerInfo>("@player/player_info");

    public static ProtoStock GetEnergyConf() => G.Configs.Get<ProtoStock>("@stocks/energy");

    public static int GetProfileLevel() => G.Character.ProfileLevel;

    public static uint GetCurrentEnergy() => (uint)G.Character.Inventory.GetTotalAmount(GetEnergyConf().id);

    public static uint GetMaxEnergy() => Row.energy_limit;

    public static uint GetEnergyDeficit() => GetMaxEnergy() - Math.Min(GetCurrentEnergy(), GetMaxEnergy());

    /// <summary>Returns how many seconds it takes to regain one point of energy.</summary>
    public static float GetEnergyRegenInterval() => 1 / Row.energy_recover * 60;

    public static uint GetEnergyRegenAmount() => 1;

    /// <summary>Adds energy, even above the limit.</summary>
    public static void AddCurrentEnergy(uint amount) => G.Character.Inventory.AddItem(LootSpawn.Create(GetEnergyConf().id, amount));

    /// <summary>Takes energy. If there is not enough, it takes nothing.</summary>
    public static void DecreaseCurrentEnergy(uint amount) => G.Character.Inventory.ConsumeItem(GetEnergyConf().id, amount);

    /// <summary>Sets the energy of a new player, which is more than the usual limit.</summary>
    public static void SetInitEnergy()
    {
        uint wanted = GetMaxEnergy() + FirstGift, current = GetCurrentEnergy();
        if (current < wanted)
            AddCurrentEnergy(wanted - current);
        else
            DecreaseCurrentEnergy(current - wanted);
    }

    static ConfPlayerScale Row => GetStats().scale_info[GetProfileLevel()];
}

public sealed class EnergyRegeneration
{
    Routine? _regenTimer;

    /// <summary>The time, in UTC, at which the wait for the next point of energy began.</summary>
    public DateTime TimerStartTime { get; set; }

    public TimeSpan PassedTime { get; set; }

    public void Load(DataEnergy data)
    {
        bool isKnown = data.last_time_of_give > 0 && data.last_time_of_give <= DateTime.UtcNow.AddYears(100).ToFileTimeUtc();
        CatchUp(isKnown ? DateTime.FromFileTimeUtc(data.last_time_of_give) : DateTime.UtcNow);
        G.Character.OnProfileLevelUp += SetEnergyToMax;
    }

    public void Save(ref DataEnergy data) => data.last_time_of_give = TimerStartTime.ToFileTimeUtc();

    public void OnApplicationFocus() => CatchUp(TimerStartTime);

    void CatchUp(DateTime last)
    {
        AddOfflineEnergy(last, out float remainder);
        TimerStartTime = DateTime.UtcNow - TimeSpan.FromMilliseconds(Math.Round(remainder * 1000.0, MidpointRounding.AwayFromZero));
        if (G.Runner is not { } runner)
            return;
        if (_regenTimer != null)
            runner.StopRoutine(_regenTimer);
        _regenTimer = runner.StartRoutine(UpdateRoutine());
    }

    /// <summary>Adds the energy that the player has regained since <paramref name="last"/>.</summary>
    /// <param name="remainder">Seconds that already count toward the next point of energy.</param>
    public void AddOfflineEnergy(DateTime last, out float remainder)
    {
        float seconds = MathF.Max(0, (float)(DateTime.UtcNow - last).TotalSeconds), interval = EnergyHelper.GetEnergyRegenInterval();
        AddEnergy(Numbers.ToUInt32(MathF.Floor(seconds / interval)));
        remainder = seconds % interval;
    }

    public void AddEnergy(uint amount)
    {
        uint added = Math.Min(amount, EnergyHelper.GetEnergyDeficit());
        if (added > 0)
            EnergyHelper.AddCurrentEnergy(added);
    }

    /// <summary>Adds the energy of one interval.</summary>
    public void AddEnergyByTimer() => AddEnergy(EnergyHelper.GetEnergyRegenAmount());

    public void SetEnergyToMax(int profileLevel) => AddEnergy(EnergyHelper.GetEnergyDeficit());

    /// <summary>Adds energy at regular intervals while the player has less than the limit.</summary>
    public IEnumerator UpdateRoutine()
    {
        while (true)
        {
            yield return null;
            PassedTime = DateTime.UtcNow - TimerStartTime;
            if (PassedTime < TimeSpan.Zero)                 // the clock was set back
                (TimerStartTime, PassedTime) = (DateTime.UtcNow, TimeSpan.Zero);
            if (PassedTime.TotalSeconds < EnergyHelper.GetEnergyRegenInterval() && EnergyHelper.GetEnergyDeficit() > 0)
                continue;
            // Several intervals can end in the same frame, for example after the computer was in sleep mode.
            AddEnergy(EnergyHelper.GetEnergyRegenAmount() * Numbers.ToUInt32(Math.Floor(PassedTime.TotalSeconds / EnergyHelper.GetEnergyRegenInterval())));
            TimerStartTime = DateTime.UtcNow;
        }
    }
}
