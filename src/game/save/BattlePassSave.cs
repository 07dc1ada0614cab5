namespace Korvel.Vosk;

/// <summary>The current or last season, and the player's progress in it.</summary>
public sealed class BattlePassSave : IPersistent
{
    static readonly DateTime NotSet = DateTime.FromFileTimeUtc(0);

    DataBattlePassProgress _progress = new() { collected = [] };
    DataBattlePassProgress _backup = new() { collected = [] };

    public DateTime RollTimestamp
    {
        get => Time(_progress.roll_timestamp);
        set => _progress.roll_timestamp = value.ToFileTimeUtc();
    }

    public DateTime StartTimestamp
    {
        get => Time(_progress.start_timestamp);
        set => _progress.start_timestamp = value.ToFileTimeUtc();
    }

    public DateTime EndTimestamp
    {
        get => Time(_progress.end_timestamp);
        set => _progress.end_timestamp = value.ToFileTimeUtc();
    }

    public void Load(DataGame data)
    {
        _progress = Copy(data.battle_pass_progress);
        _backup = Copy(data.battle_pass_last);
        if (_progress.id != 0 && G.Configs.Find<ConfBattlePass>(_progress.id) == null)
            GameData.LeaveOut($"There is no season {_progress.id}");
    }

    public void Save(DataGame data)
    {
        data.battle_pass_progress = Copy(_progress);
        data.battle_pass_last = Copy(_backup);
    }

    /// <summary>Remembers the season for <see cref="Restore"/>. Must be called before the season changes.</summary>
    public void Backup() => _backup = IsRescheduled ? WithOriginalTimes() : Copy(_progress);

    /// <summary>Whether the season that <see cref="Backup"/> has stored should be running now.</summary>
    public bool IsBackupRunning(DateTime now) => Time(_backup.start_timestamp) < now && now < Time(_backup.end_timestamp);

    public void Restore()
    {
        if (IsRescheduled)
            (_progress, _backup) = (WithOriginalTimes(), new() { collected = [] });
        else
            (_progress, _backup) = (_backup, _progress);
    }

    /// <summary>Whether the current season has got new times because of a wrong clock. The backup then contains its original times.</summary>
    public bool IsRescheduled => _backup.id == _progress.id;

    /// <summary>Must be called when a season has ended. Otherwise, a rescheduled season would continue at its original time.</summary>
    public void ForgetOriginalTimes()
    {
        if (IsRescheduled)
            _backup = new() { collected = [] };
    }

    DataBattlePassProgress WithOriginalTimes() => Copy(_progress) with
    {
        roll_timestamp = _backup.roll_timestamp, start_timestamp = _backup.start_timestamp, end_timestamp = _backup.end_timestamp,
    };

    /// <param name="roll">The time at which the next season begins.</param>
    public void SetBattlePass(ConfBattlePass config, DateTime roll, DateTime start, DateTime end, bool resetProgress)
    {
        _progress.id = config.id;
        if (resetProgress)
            (_progress.current_exp, _progress.collected) = (0, []);
        int known = Math.Min(_progress.collected.Count, config.tiers.Count);
        _progress.collected = [.. _progress.collected.Take(known), .. new DataBattlePassTier[config.tiers.Count - known]];
        RollTimestamp = roll;
        StartTimestamp = start;
        EndTimestamp = end;
    }

    public void SetStartTimestamp(DateTime time) => StartTimestamp = time;

    public void SetEndTimestamp(DateTime time) => EndTimestamp = time;

    public bool IsActiveState() => StartTimestamp != NotSet && DateTime.UtcNow > StartTimestamp && DateTime.UtcNow < EndTimestamp;

    public bool IsEnded() => EndTimestamp != NotSet && DateTime.UtcNow > EndTimestamp;

    public uint GetBattlePassId() => _progress.id;

    public int CurrentExp() => (int)_progress.current_exp;

    public void AddExp(int value) => _progress.current_exp = (uint)(_progress.current_exp + value);

    public bool IsFreeRewardCollected(int tier) => _progress.collected.HasIndex(tier - 1) && _progress.collected[tier - 1].is_free_collected;

    public bool IsPassRewardCollected(int tier) => _progress.collected.HasIndex(tier - 1) && _progress.collected[tier - 1].is_pass_collected;

    public void SetFreeRewardCollected(int tier, bool isCollected)
    {
        if (_progress.collected.HasIndex(tier - 1))
            _progress.collected[tier - 1] = _progress.collected[tier - 1] with { is_free_collected = isCollected };
        else
            Log.Error($"Try set free reward collected({isCollected}) but reward index out of range.");
    }

    public void SetPassRewardCollected(int tier, bool isCollected)
    {
        if (_progress.collected.HasIndex(tier - 1))
            _progress.collected[tier - 1] = _progress.collected[tier - 1] with { is_pass_collected = isCollected };
        else
            Log.Error($"Try set pass reward collected({isCollected}) but reward index out of range.");
    }

    /// <summary>Returns a copy that does not share its list with the original.</summary>
    static DataBattlePassProgress Copy(DataBattlePassProgress progress) => progress with { collected = [.. progress.collected] };

    static DateTime Time(long stamp) => DateTime.FromFileTimeUtc(Math.Clamp(stamp, 0, DateTime.MaxValue.ToFileTimeUtc()));
}
