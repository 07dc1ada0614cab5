// The campaign: its locations and levels in their order, and which location the player has reached.
namespace Korvel.Vosk;

public static class WorldNavigator
{
    sealed class Campaign
    {
        public List<ConfLevel> Levels = [];
        public List<ConfLocation> Locations = [];
        public ConfGameLevels? Config;
    }

    static Campaign State => Host.Current.Store<Campaign>();

    /// <summary>All levels, sorted by their number. Locations refer to a level by its index in this list.</summary>
    public static List<ConfLevel> Levels
    {
        get => State.Levels;
        set => State.Levels = value;
    }

    public static List<ConfLocation> Locations
    {
        get => State.Locations;
        set => State.Locations = value;
    }

    public static ConfGameLevels? Config
    {
        get => State.Config;
        set => State.Config = value;
    }

    public static void Init(List<ConfLevel> levels) => Levels = [.. levels.OrderBy(level => level.level_id)];

    /// <summary>Sets the campaign. Throws if one of its locations does not exist.</summary>
    public static void SetConfig(ConfGameLevels config)
    {
        var locations = config.locations.ConvertAll(GetConf<ConfLocation>);
        (Config, Locations) = (config, locations);
    }

    public static T GetConf<T>(uint id) where T : ConfBase => G.Configs.Get<T>(id);

    public static T GetConf<T>(string strid) where T : ConfBase => G.Configs.Get<T>(strid);

    public static T? FindConf<T>(uint id) where T : ConfBase => G.Configs.Find<T>(id);

    public static List<uint> GetLevelsId() => Levels.ConvertAll(level => level.id);

    public static List<uint> GetLocationsId() => Locations.ConvertAll(location => location.id);

    public static List<ConfLevel> GetBy(Predicate<ConfLevel> conditional) => Levels.FindAll(conditional);

    public static List<uint> GetIDsBy(Predicate<ConfLevel> conditional) => Levels.FindAll(conditional).ConvertAll(level => level.id);

    public static string GetPrefabPathByID(uint id) => $"Levels/Level{id}";

    public static SceneObject GetPrefabByID(uint id) => Assets.Load<SceneObject>(GetPrefabPathByID(id));

    public static ConfLocation? GetLocationConf(uint location) => Locations.Find(conf => conf.id == location);

    /// <summary>Whether the number is the index of a location and not its id.</summary>
    public static bool IsDefaultLocation(uint location) => location < Locations.Count;

    /// <summary>Returns the index of a random location other than the current one.</summary>
    public static int RandomLocationIdx(int current, int count)
    {
        if (count < 2)
            return current;
        int drawn;
        do
            drawn = Dice.Int(0, count);
        while (drawn == current);
        return drawn;
    }

    /// <summary>Returns the level's number as players see it, beginning at 1.</summary>
    public static int GetLevelNumber(ConfLevel level) => Levels.IndexOf(level) + 1;

    public static ConfLocation? GetLocationOf(ConfLevel level)
    {
        int index = Levels.IndexOf(level);
        return Locations.Find(conf => index >= conf.start_level_index && index <= conf.finish_level_index);
    }

    public static ConfLocation? GetPreviousLocation(uint location) => At(GetLocationSequenceNumber(location) - 2);

    public static ConfLocation? GetNextLocation(uint location)
    {
        int number = GetLocationSequenceNumber(location);
        return number == 0 ? null : At(number);             // numbers begin at 1, so this is the index of the next location
    }

    public static uint GetFirstLocation() => Locations[0].id;

    public static ConfLocation GetCurrentLocation() => Locations.Find(location => !Save.Progress.IsLocationCompleted(location.id)) ?? Locations[^1];

    /// <summary>Returns a location's position in the campaign, beginning at 1, or 0 if it has none.</summary>
    public static int GetLocationSequenceNumber(uint locationId) => Locations.FindIndex(conf => conf.id == locationId) + 1;

    public static bool IsLocationUnlocked(uint locationId) => GetLocationSequenceNumber(locationId) switch
    {
        0 => false,
        1 => true,
        var number => Save.Progress.IsLocationCompleted(Locations[number - 2].id),
    };

    public static void EnsureSave()
    {
        foreach (var location in Locations)
            Save.Progress.EnsureLocation(location.id);
    }

    static ConfLocation? At(int index) => index >= 0 && index < Locations.Count ? Locations[index] : null;
}

/// <summary>Looks up bosses. Saved games store a boss as its index in the record "@game_bosses".</summary>
public static class BossHelper
{
    static List<ConfBoss> Bosses => WorldNavigator.GetConf<ConfBosses>("@game_bosses").bosses;

    public static ConfBoss? GetBossConf(int idx) => idx >= 0 && idx < Bosses.Count ? Bosses[idx] : null;

    public static int GetBossIndex(ConfBoss? config) => config == null ? -1 : Bosses.IndexOf(config);

    /// <summary>Returns a random boss that is not excluded, or any boss if all are excluded.</summary>
    public static ConfBoss? GetRandomBossConf(List<int> exclude)
    {
        var candidates = Bosses.Where((_, index) => !exclude.Contains(index)).ToList();
        if (candidates.Count == 0)
            candidates = Bosses;
        return candidates.Count == 0 ? null : candidates[Dice.Int(0, candidates.Count)];
    }
}
