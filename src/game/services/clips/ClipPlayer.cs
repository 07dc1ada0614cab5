// Plays videos of the game itself in place of advertising.
namespace Korvel.Vosk.Outside;

public sealed class ClipPlayer : IClipPlayer
{
    /// <summary>Number of videos that the player can watch one after another without waiting.</summary>
    const int MostInARow = 3;

    /// <summary>Seconds that the player has to wait for one more video.</summary>
    const int SecondsForOne = 60;

    readonly Queue<Clip> _ready = new();
    int _chosen;
    double _allAvailableAt;

    /// <summary>Whether the player may watch another video. During a fight, there is no limit.</summary>
    bool IsAvailable => IsInLevel || _allAvailableAt - Clock.UnscaledTime <= (MostInARow - 1) * SecondsForOne;

    static bool IsInLevel => G.ECS?.Has(EnumWorld.LEVEL) == true;

    public async Task<bool> Prepare()
    {
        await FrameTask.Until(() => !G.MainLoaderIsVisible && IsAvailable);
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
            throw new InvalidOperationException("No video is ready");
        bool isWatched = await clip.Play(isForReward);
        if (isWatched)
            _allAvailableAt = Math.Max(_allAvailableAt, Clock.UnscaledTime) + SecondsForOne;
        return isWatched;
    }

    /// <summary>Returns another level with each call, if possible from a locked location.</summary>
    ConfLevel? ChooseLevel()
    {
        var location = WorldNavigator.Locations.Find(conf => !WorldNavigator.IsLocationUnlocked(conf.id)) ?? WorldNavigator.Locations.LastOrDefault();
        if (location == null)
            return null;
        int count = (int)(location.finish_level_index - location.start_level_index) + 1;
        for (int i = 0; i < count; i++)
        {
            var level = WorldNavigator.Levels[(int)location.start_level_index + _chosen % count];
            _chosen++;
            // Some levels consist of several places. A video can show only one place, so these levels are skipped.
            if (Scenes.Check(level.prefab).GetComponentsInChildren<Place>(inactive: true).Count == 1)
                return level;
        }
        return null;
    }
}
