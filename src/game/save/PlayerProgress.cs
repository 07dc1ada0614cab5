using Korvel.Vosk.Progress;

namespace Korvel.Vosk;

/// <summary>The levels that the player has won in each location, and their stars.</summary>
public sealed class PlayerProgress : IPersistent
{
    readonly List<Location> _locations = [];

    /// <summary>Saved locations that this version of the game does not know. They are saved again unchanged.</summary>
    readonly List<DataLocation> _unknown = [];

    /// <summary>Raised when a location is added to <see cref="Locations"/>, but not while loading.</summary>
    public event Action<Location>? OnCreateLocation;

    public IReadOnlyList<Location> Locations => _locations;

    public void Load(DataGame data)
    {
        _locations.Clear();
        _unknown.Clear();
        foreach (var saved in data.progress.locations)
        {
            if (WorldNavigator.FindConf<ConfLocation>(saved.id) == null)
            {
                Log.Info($"The location {saved.id} does not exist any more; its progress stays in the saved game");
                _unknown.Add(saved);
                continue;
            }
            if (WorldNavigator.GetLocationConf(saved.id) is { } conf)
                foreach (var level in LevelsOf(conf))
                    if (!saved.levels.Exists(known => known.id == level.id))
                        saved.levels.Add(new() { id = level.id });
            _locations.Add(New(saved));
        }
    }

    public void Save(DataGame data)
    {
        data.progress.locations.Clear();
        foreach (var location in _locations)
            data.progress.locations.Add(location.Save());
        data.progress.locations.AddRange(_unknown);
    }

    public Location? FindLocation(uint locationId) => _locations.Find(location => location.ProtoID == locationId);

    /// <summary>Returns the player's progress in a location. Throws if it has none and the location is not part of the campaign.</summary>
    public Location EnsureLocation(uint locationId)
    {
        if (FindLocation(locationId) is { } known)
            return known;
        var conf = WorldNavigator.GetLocationConf(locationId) ?? throw new ArgumentException($"The campaign has no location {locationId}");
        var hidden = conf.hidden_levels.Where(index => index < WorldNavigator.Levels.Count).Select(index => WorldNavigator.Levels[(int)index]);
        var levels = LevelsOf(conf).Concat(hidden).Select(static level => new DataLocationLevel { id = level.id });
        var location = New(new() { id = locationId, boss_index = 0, levels = [.. levels] });
        _locations.Add(location);
        OnCreateLocation?.Invoke(location);
        return location;
    }

    public void SetCompleted(uint locationId, uint levelId, bool isCompleted) => EnsureLocation(locationId).SetLevelCompleted(levelId, isCompleted);

    public bool IsLevelCompleted(uint locationId, uint levelId) => EnsureLocation(locationId).IsLevelCompleted(levelId);

    public Level? GetLevel(uint locationId, uint levelId) => EnsureLocation(locationId).GetLevel(levelId);

    public bool IsLocationCompleted(uint locationId) => EnsureLocation(locationId).IsAllLevelsCompleted();

    public int GetCompletedLevels() => _locations.Sum(location => location.GetCompletedLevels());

    static Location New(DataLocation data)
    {
        var location = new Location();
        location.Load(data);
        return location;
    }

    static IEnumerable<ConfLevel> LevelsOf(ConfLocation conf)
    {
        for (uint i = conf.start_level_index; i <= conf.finish_level_index && i < WorldNavigator.Levels.Count; i++)
            yield return WorldNavigator.Levels[(int)i];
    }
}
