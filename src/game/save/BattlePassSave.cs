namespace Korvel.Vosk;

/// <summary>The season that runs or ran last, and what the player has collected of it. Tiers count from 1. <see cref="Season"/> decides what happens when.</summary>
public sealed class BattlePassSave : IPersistent
{
    static readonly DateTime NotSet = DateTime.FromFileTimeUtc(0);

    DataBattlePassProgress _progress = new() { collected = [] };

    /// <summary>What another season took the place of, or the own times of one that was moved: the clock may have been wrong.</summary>
    DataBattlePassProgress _last = new() { collected = [] };

    public DateTime RollTimestamp { get; set; } = NotSet;

    public DateTime StartTimestamp { get; set; } = NotSet;

    public DateTime EndTimestamp { get; set; } = NotSet;

    public void Load(DataGame data)
    {
        (Present, _last) = (data.battle_pass_progress, data.battle_pass_last with { collected = [.. data.battle_pass_last.collected] });
        if (_progress.id != 0 && G.Configs.Find<ConfBattlePass>(_progress.id) == null)
            GameData.LeaveOut($"There is no season {_progress.id}");
    }

    public void Save(DataGame data) => (data.battle_pass_progress, data.battle_pass_last) = (Present, _last with { collected = [.. _last.collected] });

    DataBattlePassProgress Present
    {
        get => _progress with
        {
            collected = [.. _progress.collected], roll_timestamp = RollTimestamp.ToFileTimeUtc(),
            start_timestamp = StartTimestamp.ToFileTimeUtc(), end_timestamp = EndTimestamp.ToFileTimeUtc(),
        };
        set
        {
            _progress = value with { collected = [.. value.collected] };
            (RollTimestamp, StartTimestamp, EndTimestamp) = (Time(value.roll_timestamp), Time(value.start_timestamp), Time(value.end_timestamp));
        }
    }

    /// <summary>The present season with its own times, also while it runs at others.</summary>
    DataBattlePassProgress Own => _last.id != _progress.id ? Present
        : Present with { roll_timestamp = _last.roll_timestamp, start_timestamp = _last.start_timestamp, end_timestamp = _last.end_timestamp };

    /// <summary>The time of the last one is there again.</summary>
    public bool IsLastRunning(DateTime now) => Time(_last.start_timestamp) < now && now < Time(_last.end_timestamp);

    public void Remember() => _last = Own;

    public void TakeLast() => (Present, _last) = _last.id == _progress.id ? (Own, new() { collected = [] }) : (_last, Present);

    /// <summary>Begins a season, or goes on with one whose tiers may have changed.</summary>
    public void SetBattlePass(ConfBattlePass config, DateTime roll, DateTime start, DateTime end, bool resetProgress)
    {
        _progress.id = config.id;
        if (resetProgress)
            (_progress.current_exp, _progress.collected) = (0, []);
        int known = Math.Min(_progress.collected.Count, config.tiers.Count);
        _progress.collected = [.. _progress.collected.Take(known), .. new DataBattlePassTier[config.tiers.Count - known]];
        (RollTimestamp, StartTimestamp, EndTimestamp) = (roll, start, end);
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

    static DateTime Time(long stamp) => DateTime.FromFileTimeUtc(Math.Clamp(stamp, 0, DateTime.MaxValue.ToFileTimeUtc()));
}
