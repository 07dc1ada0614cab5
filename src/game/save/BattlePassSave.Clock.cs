// What counted before the present season, for a clock that was wrong: see Season.Clock.cs.
namespace Korvel.Vosk;

public sealed partial class BattlePassSave
{
    /// <summary>So many changes of seasons a clock may be wrong for.</summary>
    const int MostRemembered = 9;

    /// <summary>
    /// The latest comes last, and there is always one. Each is a season as it was when another took its place. Only the last may also be
    /// a pause, which has no start and knows when the next season begins; or empty; or, while the present season is moved to another time, the
    /// own times of this one.
    /// </summary>
    List<DataBattlePassProgress> _remembered = [new()];

    DataBattlePassProgress Last
    {
        get => _remembered[^1];
        set => _remembered[^1] = value;
    }

    /// <summary>The present season runs at another time than its own, which is remembered.</summary>
    public bool IsMoved => !IsPause && _progress.id != 0 && IsLastTheSame;

    /// <summary>Seasons come again after the last one: what has more points than the present one is another one of that name.</summary>
    bool IsLastTheSame => Last.id == _progress.id && Last.current_exp <= _progress.current_exp;

    public bool IsLastActive(DateTime now) => IsActive(Last, now);

    /// <summary>A clock that was wrong in several ways leaves seasons that run at the same time: the one with the most points counts.</summary>
    public bool IsLastBetter(DateTime now) => Points(Last, now) > Points(Present, now);

    /// <summary>Something has more points than the last one, and than the present season; but one that was moved makes room for any whose own time it is.</summary>
    public bool IsEarlierBetter(DateTime now) =>
        _remembered.Exists(season => Points(season, now) > Math.Max(Points(Last, now), IsMoved ? -1 : Points(Present, now)));

    /// <summary>The last one is a pause that ends at some time from now to the latest one.</summary>
    public bool IsLastPause(DateTime now, DateTime latest) =>
        Last.start_timestamp == 0 && Time(Last.roll_timestamp) is var next && now < next && next <= latest;

    /// <summary>When the season after the last remembered one begins that has begun; the least time if none has.</summary>
    public DateTime NextAfterRemembered(DateTime now) => Time(_remembered
        .Where(season => Time(season.start_timestamp) <= now).OrderBy(static season => season.start_timestamp).LastOrDefault().roll_timestamp);

    /// <summary>Lets the season run from now on, with all that was reached in it. Moved again, it still knows its own times.</summary>
    public void Move(DateTime now, TimeSpan duration, TimeSpan pause)
    {
        if (!IsMoved)
            Remember(Present);
        (RollTimestamp, StartTimestamp, EndTimestamp) = (now + duration + pause, now, now + duration);
    }

    /// <summary>The last one counts again. If it is the present season, only its times come back; otherwise the two change places.</summary>
    public void TakeLast()
    {
        if (IsLastTheSame)
            (RollTimestamp, StartTimestamp, EndTimestamp, Last) = (Time(Last.roll_timestamp), Time(Last.start_timestamp), Time(Last.end_timestamp), new());
        else
            (Present, Last) = (Last, IsPause ? new() : Present);            // the season knows when the pause behind it ends
    }

    /// <summary>What has more points than all others that run now counts again.</summary>
    public void TakeEarlier(DateTime now)
    {
        long most = _remembered.Max(season => Points(season, now));
        int index = _remembered.FindIndex(season => Points(season, now) == most);
        var (season, present) = (_remembered[index], AtOwnTimes);
        _remembered.RemoveAt(index);
        Remember(present.start_timestamp == 0 ? [new()] : [present, new()]);
        Present = season;
    }

    /// <summary>
    /// Remembers the season as it is. From now on none runs. One that was moved goes on at its own times, unless it has really run at the
    /// others, and its own ones are far ahead.
    /// </summary>
    public void PutAside()
    {
        var now = DateTime.UtcNow;
        bool isOverrun = now - EndTimestamp > RollTimestamp - StartTimestamp;       // nobody plays that late: the clock was wrong, and has jumped
        Remember(isOverrun || Time(Last.start_timestamp) - now <= Season.SmallJump ? AtOwnTimes : Present);
        (StartTimestamp, EndTimestamp) = (NotSet, NotSet);
    }

    DataBattlePassProgress AtOwnTimes => !IsMoved ? Present : Present with
    {
        roll_timestamp = Last.roll_timestamp, start_timestamp = Last.start_timestamp, end_timestamp = Last.end_timestamp,
    };

    /// <summary>In the place of the last one, if that is no season with something reached in it.</summary>
    void Remember(params ReadOnlySpan<DataBattlePassProgress> seasons)
    {
        if (IsMoved || Last.start_timestamp == 0)
            _remembered.RemoveAt(_remembered.Count - 1);
        _remembered.AddRange(seasons);
        _remembered.RemoveRange(0, Math.Max(0, _remembered.Count - MostRemembered));
    }

    /// <summary>Less than none when the season does not run.</summary>
    static long Points(DataBattlePassProgress season, DateTime now) => IsActive(season, now) ? season.current_exp : -1;

    static bool IsActive(DataBattlePassProgress season, DateTime now) => Time(season.start_timestamp) <= now && now < Time(season.end_timestamp);
}
