// Gives each level its number. The first level of the first location is number 1.
//
// Reads three fields that are not in records.schema:
//   "levels" of a location     its levels, in order
//   "enemies" of a level       the enemies that the menu shows before the fight
//   "difficulty" of a level    becomes a record of its own, such as "@difficulty/level_1"
using Korvel.Autogen;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

public sealed class Campaign
{
    const string Levels = "levels", Difficulty = "difficulty", Enemies = "enemies";

    static readonly string[] Counted = ["level_id", "units_on_level_list_id", "start_level_index", "finish_level_index"];

    readonly DesignData _data;
    readonly ConfUnitsList _cards = new();
    readonly List<DesignData.Entry> _levels = [];

    /// <summary>All locations, in the order of the campaign.</summary>
    internal List<DesignData.Entry> Locations { get; }

    public Campaign(DesignData data)
    {
        _data = data;
        Locations = [.. data.All<ConfGameLevels>().SelectMany(campaign => campaign.locations).Distinct().Select(data.Find).OfType<DesignData.Entry>()];
        foreach (var entry in data.Entries.Where(entry => entry.Record is ConfLevel or ConfLocation))
            foreach (string key in Counted.Where(key => entry.Node.Children.ContainsKey(key)))
                data.Fault(entry, key, $"{key} is calculated from the lists \"{Levels}\" of the locations; leave it out");
        foreach (var location in Locations)
            Count(location);
        if (_levels.Count > 0)
            data.Add("@levels/units_list", _cards, _levels[0].File, []);
        if (!data.IsWhole)
            return;
        foreach (var entry in data.Entries)
            if (entry.Record is ConfLocation && !Locations.Contains(entry))
                data.Fault(entry, "", $"{entry.Name} is in no campaign; add it to the list of configs/levels/game_levels_0.yaml");
            else if (entry.Record is ConfLevel && !_levels.Contains(entry))
                data.Fault(entry, "", $"{entry.Name} is in no location; add it to the list \"{Levels}\" of one in configs/locations");
    }

    /// <summary>Whether a field is not in records.schema because only this class reads it.</summary>
    public static bool Reads(object record, string key) =>
        record switch { ConfLocation => key == Levels, ConfLevel => key is Difficulty or Enemies, _ => false };

    /// <summary>Checks that the list "enemies" of a level matches the scene, and that all stars of the level can be won.</summary>
    /// <param name="comers">Names of the enemies that the scene's spawners create, one for each spawner.</param>
    /// <param name="placed">The number of enemies that are in the scene from the start.</param>
    /// <param name="scripted">Returns whether a script (the first name) creates an enemy (the second name).</param>
    public void CheckEnemies(string scene, IReadOnlyCollection<string> comers, int placed, Func<string, string, bool> scripted)
    {
        foreach (var level in _levels.Where(level => ((ConfLevel)level.Record).prefab == scene))
        {
            new Playable(_data).CheckStars(level, comers.Count + placed);
            var card = _cards.units_datas[_levels.IndexOf(level)].units.ConvertAll(id => _data.Find(id)!.Name);
            foreach (string twice in card.Where((name, i) => card.IndexOf(name) < i))
                _data.Fault(level, Enemies, $"{twice} is listed twice");
            foreach (string missing in comers.Where(name => _data.Has(name) && !_data.IsBroken(name)).Except(card))
                _data.Fault(level, Enemies, $"{missing} comes in scenes/{scene}.yaml but is not listed here");
            foreach (string name in card.Except(comers).Where(name => !scripted(((ConfLevel)level.Record).script.module, name)))
                _data.Fault(level, Enemies, $"{name} does not come in scenes/{scene}.yaml");
        }
    }

    void Count(DesignData.Entry entry)
    {
        var location = (ConfLocation)entry.Record;
        location.start_level_index = (uint)_levels.Count;
        foreach (var (id, node) in References(entry, Levels, nameof(ConfLevel)))
        {
            var level = _data.Find(id)!;
            if (_levels.Contains(level))
            {
                _data.Fault(entry.File, node, $"{level.Name} is in a location already");
                continue;
            }
            var conf = (ConfLevel)level.Record;
            conf.units_on_level_list_id = (uint)_levels.Count;
            _levels.Add(level);
            conf.level_id = (uint)_levels.Count;
            _cards.units_datas.Add(new() { units = [.. References(level, Enemies, nameof(ProtoCharacter)).Select(enemy => enemy.Id)] });
            if (level.Node.Children.TryGetValue(Difficulty, out var difficulty) && difficulty is YamlMappingNode fields)
                _data.Add($"@difficulty/level_{_levels.Count}", new ConfLevelDifficulty { hp_mult = 1, damage_mult = 1 }, level.File, fields);
            else
                _data.Fault(level, Difficulty, $"a level needs its difficulty: \"{Difficulty}: {{hp_mult: 1, damage_mult: 1}}\"");
        }
        location.finish_level_index = (uint)_levels.Count - 1;
    }

    IEnumerable<(uint Id, YamlNode Node)> References(DesignData.Entry entry, string key, string kind)
    {
        if (!entry.Node.Children.TryGetValue(key, out var found) || found is not YamlSequenceNode { Children.Count: > 0 } list)
        {
            _data.Fault(entry, key, $"{entry.Name} needs a list of {kind}: \"{key}: [...]\"");
            yield break;
        }
        foreach (var item in list)
            if (_data.ReadReference((item as YamlScalarNode)?.Value ?? "", $"-> {kind}", item, entry.File) is > 0u and uint id)
                yield return (id, item);
    }
}
