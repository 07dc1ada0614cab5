namespace Korvel.Vosk;

/// <summary>
/// The season that runs, and what the player has collected of it. Tiers count from 1. Between two seasons it is a pause: there is no start
/// then, and the progress is that of the last one. <see cref="Season"/> decides what happens when.
/// </summary>
public sealed partial class BattlePassSave : IPersistent
{
    static readonly DateTime NotSet = DateTime.FromFileTimeUtc(0);

    DataBattlePassProgress _progress = new() { collected = [] };

    public DateTime RollTimestamp { get; set; } = NotSet;

    public DateTime StartTimestamp { get; set; } = NotSet;

    public DateTime EndTimestamp { get; set; } = NotSet;

    public void Load(DataGame data)
    {
        (Present, _remembered) = (data.battle_pass_progress, [.. data.battle_pass_earlier]);
        if (data.battle_pass_other.roll_timestamp != 0 || _remembered.Count == 0)
            _remembered.Add(data.battle_pass_other);            // older versions saved it beside the list
        if (_progress.id != 0 && G.Configs.Find<ConfBattlePass>(_progress.id) == null)
            GameData.LeaveOut($"There is no season {_progress.id}");
    }

    public void Save(DataGame data) =>
        (data.battle_pass_progress, data.battle_pass_other, data.battle_pass_earlier) = (Present, new(), [.. _remembered]);

    /// <summary>The season that runs, with its times, as it is saved and remembered.</summary>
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

    public bool IsPause => StartTimestamp == NotSet;

    public bool IsActiveState() => !IsPause && DateTime.UtcNow > StartTimestamp && DateTime.UtcNow < EndTimestamp;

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
