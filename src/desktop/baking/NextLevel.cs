// The light of a place is baked when it is first seen, and the loading screen stands for seconds until then. So the place of the level
// that comes next is made beforehand, beside the menu and the windows after a fight; and the map that whoever wins it sees for the first time.
using Korvel.Vosk;
using Korvel.Vosk.Core;

namespace Korvel.Desktop;

/// <param name="workshop">Gets one order at a time, so that whoever is quicker than this does not wait for all of them.</param>
sealed class NextLevel(Workshop workshop)
{
    int _number = -1;
    Task<Queue<Func<object>>> _orders = Task.FromResult(new Queue<Func<object>>());

    /// <summary>Has to be called once a frame.</summary>
    public void Watch(bool isPlain)
    {
        if (G.ECS == null || GameRenderer.IsMenuAwaited || UI.IsShowed<LoadLevelWindow>() || UI.IsShowed<PlayerWindow>() || !workshop.IsIdle)
            return;             // a fight needs all processors, and each time that memory is tidied it would stand still, too
        int number = Save.Progress.GetCompletedLevels();
        if (number != _number && number < WorldNavigator.Levels.Count)
            _orders = Read(WorldNavigator.Levels[number].prefab, isPlain, NewMapAfter(number));
        else if (_orders.Result.TryDequeue(out var order))
            workshop.Make(order);
        _number = number;
    }

    Task<Queue<Func<object>>> Read(string scene, bool isPlain, string newMap) => workshop.Make(() => OrdersOf(scene, isPlain, newMap));

    /// <summary>The template of the map that opens with the level after this one; empty if it is seen already.</summary>
    static string NewMapAfter(int level) => level + 1 < WorldNavigator.Levels.Count
        && WorldNavigator.GetLocationOf(WorldNavigator.Levels[level + 1]) is { } next && next != WorldNavigator.GetLocationOf(WorldNavigator.Levels[level]) ? next.map_path : "";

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
