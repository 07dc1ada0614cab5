namespace Korvel.Vosk;

public enum DifficultyType : long
{
    EASY = 0,
    NORMAL = 1,
    HARD = 2,
}

/// <summary>The strength of enemies in each level or wave, for three degrees of difficulty.</summary>
public sealed class DifficultyData(uint id)
{
    readonly ConfGameProgression _conf = G.Configs.Get<ConfGameProgression>(id);

    public List<ConfLevelDifficulty> GetDifficultyByType(DifficultyType type) => type switch
    {
        DifficultyType.EASY => _conf.easy,
        DifficultyType.HARD => _conf.hard,
        _ => _conf.normal,
    };

    /// <summary>Returns the strength of enemies in a level or wave. If the table is too short, returns its last row.</summary>
    public ConfLevelDifficulty GetLevelStats(DifficultyType type, int index)
    {
        var rows = GetDifficultyByType(type);
        return rows[Math.Min(Math.Max(index, 0), rows.Count - 1)];
    }
}

public sealed class DifficultyProgression
{
    readonly DifficultyData _map = new(6798880), _pistol = new(130719257), _sniper = new(189866960), _rifle = new(104435842);

    /// <param name="overriden_idx">Index of the level, or a negative number for the level that the player has reached.</param>
    public ConfLevelDifficulty GetMapLevelStats(int overriden_idx) => _map.GetLevelStats(
        (DifficultyType)G.RemoteConfigs.GetValue(RemoteConfigs.GAME_DIFFICULTY)!.LongValue,
        overriden_idx < 0 ? Save.Progress.GetCompletedLevels() : overriden_idx);

    public ConfLevelDifficulty GetMissionWaveStats(int wave_idx, EnumWeaponType type)
    {
        var curve = type switch
        {
            EnumWeaponType.SNIPER_RIFLE => _sniper,
            EnumWeaponType.ASSAULT_RIFLE => _rifle,
            _ => _pistol,
        };
        return curve.GetLevelStats((DifficultyType)G.RemoteConfigs.GetValue(RemoteConfigs.MISSIONS_DIFFICULTY)!.LongValue, wave_idx);
    }
}
