// The campaign: its locations in their order, all levels by number, and which location is the player's turn.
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

    /// <summary>Every level of the design data by its number; locations name positions in this list.</summary>
    public static List<ConfLevel> Levels => State.Levels;

    public static List<ConfLocation> Locations => State.Locations;

    public static ConfGameLevels? Config => State.Config;

    public static void Init(List<ConfLevel> levels) => State.Levels = [.. levels.OrderBy(level => level.level_id)];

    /// <summary>Changes nothing when one of the locations is missing.</summary>
    public static void SetConfig(ConfGameLevels config)
    {
        var locations = config.locations.ConvertAll(GetConf<ConfLocation>);
        (State.Config, State.Locations) = (config, locations);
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

    /// <summary>Whether this is an index in the campaign, not an id.</summary>
    public static bool IsDefaultLocation(uint location) => location < Locations.Count;

    /// <summary>Another than the current one, if there is another.</summary>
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

    /// <summary>The number that players know a level by: counted from 1 through all locations, as in what a later level opens.</summary>
    public static int GetLevelNumber(ConfLevel level) => Levels.IndexOf(level) + 1;

    /// <summary>None for a level that is on no map.</summary>
    public static ConfLocation? GetLocationOf(ConfLevel level)
    {
        int index = Levels.IndexOf(level);
        return Locations.Find(conf => index >= conf.start_level_index && index <= conf.finish_level_index);
    }

    public static ConfLocation? GetPreviousLocation(uint location) => At(GetLocationSequenceNumber(location) - 2);

    public static ConfLocation? GetNextLocation(uint location) =>
        GetLocationSequenceNumber(location) is > 0 and var next ? At(next) : null;

    public static uint GetFirstLocation() => Locations[0].id;

    /// <summary>The first that is not finished, or the last of all.</summary>
    public static ConfLocation GetCurrentLocation() => Locations.Find(location => !Save.Progress.IsLocationCompleted(location.id)) ?? Locations[^1];

    /// <summary>Returns the number of a location in the campaign from 1 on; 0 for one outside it.</summary>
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

/// <summary>The bosses; saved games name them by their index in the list.</summary>
public static class BossHelper
{
    static List<ConfBoss> Bosses => WorldNavigator.GetConf<ConfBosses>("@game_bosses").bosses;

    /// <summary>Returns the boss at an index of the list, or null for one that it does not have.</summary>
    public static ConfBoss? GetBossConf(int idx) => idx >= 0 && idx < Bosses.Count ? Bosses[idx] : null;

    public static int GetBossIndex(ConfBoss? config) => config == null ? -1 : Bosses.IndexOf(config);

    /// <summary>Draws a boss that is not excluded; when all are, any.</summary>
    public static ConfBoss? GetRandomBossConf(List<int> exclude)
    {
        var candidates = Bosses.Where((_, index) => !exclude.Contains(index)).ToList();
        if (candidates.Count == 0)
            candidates = Bosses;
        return candidates.Count == 0 ? null : candidates[Dice.Int(0, candidates.Count)];
    }
}
