namespace Korvel.Vosk.Levels;

public interface ILevelLoader
{
    Task LoadLevelAsync(string path);

    Task UnloadLevelAsync();
}

/// <summary>Loads and unloads the scenes of levels. The scene with the menu always stays loaded.</summary>
public sealed class SceneLevelLoader : ILevelLoader
{
    readonly List<Scene> _loaded = [];
    Scene? _before;

    public async Task LoadLevelAsync(string path)
    {
        if (!Scenes.Exists(path))
            throw new ArgumentException($"There is no scene \"{path}\"");
        var load = Scenes.Load(Scenes.Folder + path + Scenes.Extension);
        await FrameTask.Until(() => load.IsDone);
        if (load.Failure != null)
            throw new InvalidOperationException($"The scene \"{path}\" cannot be loaded", load.Failure);
        _loaded.Add(load.Scene!);
        _before = Scenes.Active;
        Scenes.Active = load.Scene!;
        await Host.Current.Store<PlaceList>().Completion();
    }

    public async Task UnloadLevelAsync()
    {
        if (_loaded.Count == 0)
        {
            Log.Error("Level is not loaded");
            return;
        }
        Scenes.Active = _before!;
        foreach (var scene in _loaded)
            await Scenes.Unload(scene);
    }
}
