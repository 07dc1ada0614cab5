// Prepares the next level before the player starts it, so that its loading screen is short.
using Korvel.Vosk;

namespace Korvel.Desktop;

/// <param name="workshop">Prepares the level in small steps.</param>
sealed class NextLevel(Workshop workshop)
{
    int _number = -1;
    Task<Queue<Func<object>>> _orders = Task.FromResult(new Queue<Func<object>>());

    /// <summary>Continues to prepare the next level if the workshop is idle. Must be called once per frame.</summary>
    public void Watch(bool isPlain)
    {
        if (!workshop.IsIdle || G.Phase is Phase.MenuLoads or Phase.FightLoads or Phase.Fight)
            return;             // preparing the next level would slow down loading and the fight
        int number = Save.Progress.GetCompletedLevels();
        if (number != _number && number < WorldNavigator.Levels.Count)
            _orders = Read(WorldNavigator.Levels[number].prefab, isPlain, NewMapAfter(number));
        else if (_orders.Result.TryDequeue(out var order))
            workshop.Make(order);
        _number = number;
    }

    Task<Queue<Func<object>>> Read(string scene, bool isPlain, string newMap) => workshop.Make(() => OrdersOf(scene, isPlain, newMap));

    /// <summary>Returns the template of the map that opens after this level, or an empty text if there is none.</summary>
    static string NewMapAfter(int level)
    {
        if (level + 1 >= WorldNavigator.Levels.Count)
            return "";
        var next = WorldNavigator.GetLocationOf(WorldNavigator.Levels[level + 1]);
        return next == null || next == WorldNavigator.GetLocationOf(WorldNavigator.Levels[level]) ? "" : next.map_path;
    }

    static Queue<Func<object>> OrdersOf(string scene, bool isPlain, string newMap)
    {
        var level = Scenes.Check(scene);
        var orders = new Queue<Func<object>>();
        var others = level.GetComponentsInChildren<BiomeLightingSwitcher>(inactive: true).Select(switcher => switcher.Settings?.Light ?? "");
        foreach (var place in level.GetComponentsInChildren<Place>(inactive: true))
            foreach (string light in others.Prepend(place.Light).Where(light => light.Length > 0).Distinct())
            {
                var order = LoadedPlaces.OrderOf(place, light, isPlain);
                orders.Enqueue(() => PlaceModel.Get(order));
                orders.Enqueue(() => Sky.Paint(light, isPlain));
            }
        foreach (var light in level.GetComponentsInChildren<Daylight>(inactive: true))
            orders.Enqueue(() => Sky.Paint(light.Light, isPlain));
        if (Resources.Load<MapView>(newMap) is { } map)
        {
            var before = Scenes.Check("game").GetComponentInChildren<MapModel>(inactive: true)!.GetComponent<Place>()!;
            var order = LoadedPlaces.OrderOf(before, map.Model, isPlain) with { File = map.Model };
            orders.Enqueue(() => PlaceModel.Get(order));
            orders.Enqueue(() => Sky.Paint(map.Model, isPlain));
        }
        return orders;
    }
}
