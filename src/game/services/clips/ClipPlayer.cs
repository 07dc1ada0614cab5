// The game's own videos. Each is a look at what the player has not reached yet: a place of the next location, which is made ready
// while the player does something else.
namespace Korvel.Vosk.Outside;

public sealed class ClipPlayer : IClipPlayer
{
    /// <summary>
    /// So many can be watched one after another, then one in so many seconds: to play a level must always bring more than to
    /// watch videos instead. Whoever plays one waits for none: he may need a second life.
    /// </summary>
    const int MostInARow = 3, SecondsForOne = 60;

    readonly Queue<Clip> _ready = new();
    int _chosen;

    /// <summary>When there will be as many as can be again.</summary>
    double _restedAt;

    bool IsRested => _restedAt - Clock.UnscaledTime <= (MostInARow - 1) * SecondsForOne || G.ECS is { } worlds && worlds.Has(EnumWorld.LEVEL);

    public async Task<bool> Prepare()
    {
        await FrameTask.Until(() => !G.MainLoaderIsVisible && IsRested);
        if (ChooseLevel() is not { } level)
            return false;
        var clip = Assets.CreateImmortal<Clip>("Main/Clip");
        try
        {
            clip.Show(level);
            await FrameTask.Until(() => clip.IsReady);
        }
        catch
        {
            EngineObject.Destroy(clip.Object);
            throw;
        }
        _ready.Enqueue(clip);
        return true;
    }

    public async Task<bool> Play(bool isForReward)
    {
        if (!_ready.TryDequeue(out var clip) || !clip.IsAlive())
            throw new InvalidOperationException("No clip is ready");
        bool isWatched = await clip.Play(isForReward);
        if (isWatched)
            _restedAt = Math.Max(_restedAt, Clock.UnscaledTime) + SecondsForOne;
        return isWatched;
    }

    /// <summary>
    /// Returns the level of the next clip: one after the other of the first locked location, or of the last when none is locked. A lift
    /// is left out: it has a place for each of its floors, and without them the view would glide into the dark.
    /// </summary>
    ConfLevel? ChooseLevel()
    {
        var location = WorldNavigator.Locations.Find(conf => !WorldNavigator.IsLocationUnlocked(conf.id)) ?? WorldNavigator.Locations.LastOrDefault();
        if (location == null)
            return null;
        int count = (int)(location.finish_level_index - location.start_level_index) + 1;
        for (int i = 0; i < count; i++)
        {
            var level = WorldNavigator.Levels[(int)location.start_level_index + _chosen++ % count];
            if (Scenes.Check(level.prefab).GetComponentsInChildren<Place>(inactive: true).Count == 1)
                return level;
        }
        return null;
    }
}
