// The light of a place is baked when it is first seen, and the loading screen stands for seconds until then. So the place of the level
// that comes next is made beforehand, beside the menu and the windows after a fight.
using Korvel.Vosk;

namespace Korvel.Desktop;

/// <param name="workshop">Gets one order at a time, so that whoever is quicker than this does not wait for all of them.</param>
sealed class NextLevel(Workshop workshop)
{
    int _number = -1;
    bool _hasLoader;
    Task<Queue<Func<object>>> _orders = Task.FromResult(new Queue<Func<object>>());

    /// <summary>Has to be called once a frame.</summary>
    public void Watch(bool isPlain)
    {
        if (G.ECS == null || !workshop.IsIdle)
            return;
        int number = Save.Progress.GetCompletedLevels();
        if (number != _number && number < WorldNavigator.Levels.Count)
            _orders = Read(WorldNavigator.Levels[number].prefab, isPlain);
        else if (_orders.Result.TryDequeue(out var order))
            workshop.Make(order);
        else if (!_hasLoader)
            (_hasLoader, _orders) = (true, Read("loader", isPlain));        // the first start has shown a sketch of it
        _number = number;
    }

    Task<Queue<Func<object>>> Read(string scene, bool isPlain) => workshop.Make(() => OrdersOf(scene, isPlain));

    static Queue<Func<object>> OrdersOf(string scene, bool isPlain)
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
        return orders;
    }
}
