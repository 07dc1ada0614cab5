// The scene of a level, and what stands in it.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class LevelNatives
{
    public static Coroutine LoadScene(VM vm, string path) => CoroutinePool.New<SceneWait>(vm).For(path, G.LevelLoader!.LoadLevelAsync(path), isUnload: false);

    public static Coroutine UnloadScene(VM vm)
    {
        string path = Scenes.Active.Path;
        return CoroutinePool.New<SceneWait>(vm).For(path, G.LevelLoader!.UnloadLevelAsync(), isUnload: true);
    }

    /// <summary>One exactly at the radius counts.</summary>
    public static List<Entity> GetCoversInRadius(Vector3 position, float radius)
    {
        var found = new List<Entity>();
        foreach (var cover in new FilterQuery().With<ecs.TRS>().With<ecs.Cover>().In(Worlds.Level))
            if (Vector3.Distance(position, cover.Get<ecs.TRS>().pos) <= radius)
                found.Add(cover);
        return found;
    }

    public static List<Entity> Get_Spawners()
    {
        var found = new List<Entity>();
        foreach (var spawner in new FilterQuery().With<ecs.Spawner>().With<ecs.TargetLevelStage>().In(Worlds.Level))
            found.Add(spawner);
        return found;
    }

    /// <summary>A scene that cannot be loaded is an error of the script; after an unload the next level gets a fresh loader.</summary>
    sealed class SceneWait : Coroutine
    {
        string _path = "";
        Task _task = Task.CompletedTask;
        bool _isUnload;

        public SceneWait For(string path, Task task, bool isUnload)
        {
            (_path, _task, _isUnload) = (path, task, isUnload);
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (!_task.IsCompleted)
                status = BHS.RUNNING;
            else if (!_task.IsCompletedSuccessfully)
                throw new InvalidOperationException($"The level \"{_path}\" cannot be {(_isUnload ? "unloaded" : "loaded")}", _task.Exception);
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            if (_isUnload)
                G.ChangeLevelLoader();
            _task = Task.CompletedTask;
        }
    }
}
