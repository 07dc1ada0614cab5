// The light of a place is baked when it is first seen: seconds in which the loading screen stands still. So the place of the level
// that comes next is made beforehand, beside the menu and the windows after a fight, on half of the processors.
using Korvel.Engine.Shapes;
using Korvel.Vosk;

namespace Korvel.Desktop;

sealed class NextLevel
{
    int _number = -1;
    Task _making = Task.CompletedTask;

    /// <summary>Has to be called once a frame.</summary>
    public void Watch(bool isPlain)
    {
        if (G.ECS == null || Save.Progress.GetCompletedLevels() is var number && number == _number || !_making.IsCompleted)
            return;
        _number = number;
        if (number >= WorldNavigator.Levels.Count)
            return;
        _making = Make(WorldNavigator.Levels[number].prefab, isPlain);
    }

    static Task Make(string scene, bool isPlain)
    {
        var (content, root) = (Resources.Content, Storage.Current.Root);
        return Task.Factory.StartNew(() =>
        {
            using var host = new Host(new HostOptions { Content = content, Storage = new Storage(root) });
            host.Store<LightBaking.Threads>().Most = Math.Max(1, Environment.ProcessorCount / 2);
            var level = Scenes.Check(scene);
            var others = level.GetComponentsInChildren<BiomeLightingSwitcher>(inactive: true).Select(switcher => switcher.Settings?.Light ?? "");
            foreach (var light in level.GetComponentsInChildren<Daylight>(inactive: true))
                Sky.Paint(light.Light);
            foreach (var place in level.GetComponentsInChildren<Place>(inactive: true))
                foreach (string light in others.Append(place.Light).Where(light => light.Length > 0).Distinct())
                {
                    Sky.Paint(light);
                    PlaceModel.Get(DrawListBuilder.OrderOf(place, light, isPlain));
                }
        }, TaskCreationOptions.LongRunning);
    }

    /// <summary>Whoever was quicker than this waits for it: beginning anew would take longer.</summary>
    public void Finish() => Task.WaitAny(_making);
}
