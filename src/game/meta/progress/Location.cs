namespace Korvel.Vosk.Progress;

public sealed class Location
{
    readonly List<Level> _levels = [];

    public ConfLocation Conf { get; private set; } = null!;

    public ConfBoss? BossConf { get; set; }

    public uint ProtoID => Conf.id;

    public int LevelsCount => _levels.Count;

    public void Load(DataLocation data)
    {
        Conf = WorldNavigator.GetConf<ConfLocation>(data.id);
        int index = Math.Max(0, WorldNavigator.GetLocationSequenceNumber(data.id) - 1);
        bool hasSavedBoss = data.boss_index != 0;
        BossConf = BossHelper.GetBossConf(hasSavedBoss ? data.boss_index : index);
        _levels.Clear();
        foreach (var saved in data.levels)
        {
            if (WorldNavigator.FindConf<ConfLevel>(saved.id) == null)
            {
                GameData.LeaveOut($"There is no level {saved.id}");
                continue;
            }
            var level = new Level();
            level.Load(saved);
            level.OnChangeStarsAmount += OnLevelChangeStarsAmount;
            _levels.Add(level);
        }
        if (BossConf == null)
            SetBossConf();
    }

    public DataLocation Save() => new()
    {
        id = ProtoID, boss_index = BossHelper.GetBossIndex(BossConf), levels = [.. _levels.Select(level => level.Save())],
    };

    /// <summary>Chooses a random boss, but not the boss of the previous or the next location.</summary>
    public void SetBossConf()
    {
        var neighbours = new[] { WorldNavigator.GetPreviousLocation(ProtoID), WorldNavigator.GetNextLocation(ProtoID) };
        BossConf = BossHelper.GetRandomBossConf([.. from conf in neighbours
            where conf != null select BossHelper.GetBossIndex(Vosk.Save.Progress.FindLocation(conf.id)?.BossConf)]);
    }

    public void OnLevelChangeStarsAmount(Level level, int oldAmount)
    {
        if (!IsLevelHidden(level))
            GameEventsService.MakeTaskEvent(EnumGoalsType.LOCATION_COLLECT_STAR, (uint)(level.GetStars() - oldAmount), ProtoID);
    }

    public bool IsLevelHidden(Level level) => Conf.hidden_levels.Contains((uint)WorldNavigator.Levels.IndexOf(level.Conf));

    public int GetStars() => _levels.Sum(level => IsLevelHidden(level) ? 0 : level.GetStars());

    public int GetCompletedLevels() => _levels.Count(level => level.IsCompleted);

    /// <summary>Returns the id of the last level that is won, or 0 if the first level is not won.</summary>
    public uint GetLastCompletedLevel()
    {
        int next = _levels.FindIndex(level => !level.IsCompleted);
        return next == 0 ? 0 : _levels[next < 0 ? ^1 : next - 1].ProtoID;
    }

    /// <summary>Returns the first level that is not won, or the last level if all are won.</summary>
    public uint GetEnabledLevel() => _levels.Find(level => !level.IsCompleted)?.ProtoID ?? GetLastCompletedLevel();

    public Level? GetLevel(uint levelId) => _levels.Find(level => level.ProtoID == levelId);

    public bool IsLevelCompleted(uint levelId) => Known(levelId).IsCompleted;

    public void SetLevelCompleted(uint levelId, bool isCompleted) => Known(levelId).IsCompleted = isCompleted;

    public bool IsAllLevelsCompleted() => _levels.TrueForAll(level => level.IsCompleted || IsLevelHidden(level));

    Level Known(uint levelId) => GetLevel(levelId) ?? throw new ArgumentException($"Location {ProtoID} has no level {levelId}");
}
