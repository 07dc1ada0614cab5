namespace Korvel.Vosk;

/// <summary>
/// The season that runs, and what the player has collected of it. Tiers count from 1. A clock that is wrong for a while ends seasons and
/// begins others; they are remembered, so that they can go on as they were once it is right again. <see cref="Season"/> decides when.
/// </summary>
public sealed class BattlePassSave : IPersistent
{
    static readonly DateTime NotSet = DateTime.FromFileTimeUtc(0);

    /// <summary>So many changes of seasons a clock may be wrong for.</summary>
    const int MostRemembered = 9;

    DataBattlePassProgress _progress = new() { collected = [] };

    /// <summary>
    /// The latest last, and never without one. It is a season as it was when another took its place; or a pause, which has no start and only
    /// knows when the next season begins; or empty; or, while the present season is moved, the times that this one had before.
    /// </summary>
    List<DataBattlePassProgress> _remembered = [new()];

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

    /// <summary>What was remembered last.</summary>
    DataBattlePassProgress Other
    {
        get => _remembered[^1];
        set => _remembered[^1] = value;
    }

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

    /// <summary>When the season after the last remembered one begins that has begun; the least time if none has.</summary>
    public DateTime NextAfterOther(DateTime now) => Time(_remembered
        .Where(season => Time(season.start_timestamp) <= now).OrderBy(static season => season.start_timestamp).LastOrDefault().roll_timestamp);

    public bool IsOtherActive(DateTime now) => IsActive(Other, now);

    /// <summary>A clock that was wrong in several ways leaves seasons that run at the same time: the one with the most points counts.</summary>
    public bool IsOtherBetter(DateTime now) => Points(Other, now) > Points(Present, now);

    /// <summary>As <see cref="IsOtherBetter"/>; and a season that was moved makes room for any whose own time it is.</summary>
    public bool IsEarlierBetter(DateTime now) =>
        _remembered.Exists(season => Points(season, now) > Math.Max(Points(Other, now), IsMoved ? -1 : Points(Present, now)));

    /// <summary>What is remembered is a pause, and the season after it begins by then.</summary>
    public bool IsOtherWaiting(DateTime now, DateTime most) =>
        Other.start_timestamp == 0 && Time(Other.roll_timestamp) is var next && now < next && next <= most;

    /// <summary>The season that runs has been given other times, and its own ones are remembered.</summary>
    public bool IsMoved => StartTimestamp != NotSet && _progress.id != 0 && IsOtherTheSame;

    /// <summary>Lets the season run from now on, with all that was reached in it. Moved again, it still knows its own times.</summary>
    public void Move(DateTime now, TimeSpan duration, TimeSpan pause)
    {
        if (!IsMoved)
            Remember(Present);
        (RollTimestamp, StartTimestamp, EndTimestamp) = (now + duration + pause, now, now + duration);
    }

    /// <summary>
    /// What is remembered counts again, and the present season is remembered; of a pause its season knows the end. Of the same season only
    /// the times come back.
    /// </summary>
    public void TakeOther()
    {
        if (IsOtherTheSame)
            (RollTimestamp, StartTimestamp, EndTimestamp, Other) = (Time(Other.roll_timestamp), Time(Other.start_timestamp), Time(Other.end_timestamp), new());
        else
            (Present, Other) = (Other, StartTimestamp == NotSet ? new() : Present);
    }

    /// <summary>What has been remembered for longer counts again.</summary>
    public void TakeEarlier(DateTime now)
    {
        long most = _remembered.Max(season => Points(season, now));
        int index = _remembered.FindIndex(season => Points(season, now) == most);
        var (season, present) = (_remembered[index], AtOwnTimes);
        _remembered.RemoveAt(index);
        Remember(present.start_timestamp == 0 ? [new()] : [present, new()]);
        Present = season;
    }

    /// <summary>Remembers the season as it is. From now on none runs. One that was moved goes on at its own times, unless they never came.</summary>
    public void PutAside()
    {
        Remember(Time(Other.start_timestamp) <= DateTime.UtcNow ? AtOwnTimes : Present);
        (StartTimestamp, EndTimestamp) = (NotSet, NotSet);
    }

    /// <summary>The other one goes if it is a pause, or only knows the own times of a season that was moved, and not what was reached since.</summary>
    void Remember(params ReadOnlySpan<DataBattlePassProgress> seasons)
    {
        if (IsMoved || Other.start_timestamp == 0)
            _remembered.RemoveAt(_remembered.Count - 1);
        _remembered.AddRange(seasons);
        _remembered.RemoveRange(0, Math.Max(0, _remembered.Count - MostRemembered));
    }

    /// <summary>Seasons come again after the last one: what has more points than the present one is another one of that name.</summary>
    bool IsOtherTheSame => Other.id == _progress.id && Other.current_exp <= _progress.current_exp;

    DataBattlePassProgress AtOwnTimes => !IsMoved ? Present : Present with
    {
        roll_timestamp = Other.roll_timestamp, start_timestamp = Other.start_timestamp, end_timestamp = Other.end_timestamp,
    };

    /// <summary>Less than none when the season does not run.</summary>
    static long Points(DataBattlePassProgress season, DateTime now) => IsActive(season, now) ? season.current_exp : -1;

    static bool IsActive(DataBattlePassProgress season, DateTime now) => Time(season.start_timestamp) <= now && now < Time(season.end_timestamp);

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
