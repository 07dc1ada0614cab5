using Korvel.Vosk.Progress;
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class LevelNatives
{
    static readonly FilterQuery Covers = new FilterQuery().With<ecs.TRS>().With<ecs.Cover>();

    public static void CreateMenuWorld() => G.ECS!.StartupWorld(EnumWorld.MENU, new()
    {
        UpdateData = new(ecs.Integration.MakeMenuSystems, new ecs.MenuSharedData { Configs = G.Configs }),
    });

    public static void CreateLevelWorld()
    {
        var shared = new ecs.LevelSharedData { Configs = G.Configs };
        G.ECS!.StartupWorld(EnumWorld.LEVEL, new()
        {
            UpdateData = new(ecs.Integration.MakeLevelSystems, shared),
            FixedUpdateData = new(ecs.Integration.MakeFixedUpdateLevelSystems, shared),
            LateUpdateData = new(ecs.Integration.MakeLateUpdateLevelSystems, shared),
        });
    }

    public static void DestroyWorld(EnumWorld type)
    {
        G.ECS!.Destroy(type);
        if (type == EnumWorld.LEVEL)
            G.SaveGameState();
    }

    public static bool HasWorld(EnumWorld type) => G.ECS!.Has(type) && !G.ECS.IsInDestroying(type);

    public static Coroutine LoadScene(VM vm, string path) => CoroutinePool.New<SceneWait>(vm).For(path, G.LevelLoader!.LoadLevelAsync(path), isUnload: false);

    public static Coroutine UnloadScene(VM vm)
    {
        string path = Scenes.Active.Path;
        return CoroutinePool.New<SceneWait>(vm).For(path, G.LevelLoader!.UnloadLevelAsync(), isUnload: true);
    }

    /// <summary>Returns the entity that represents the level, or no entity if no level is running.</summary>
    public static Entity GetLevel() => G.ECS!.Has(EnumWorld.LEVEL) ? new FilterQuery().With<ecs.LevelTag>().In(Worlds.Level).First : default;

    public static Coroutine WaitLevelStart(VM vm) => CoroutinePool.New<LevelStartWait>(vm).In(Worlds.Get(EnumWorld.MENU));

    /// <summary>Starts the three tasks of a level. For each completed task, the player gets a star.</summary>
    public static void StartLevel(uint location_id, uint level_id) => G.TaskTracker.Track(FindLevel(location_id, level_id));

    public static Coroutine WaitLevelResult(VM vm) => CoroutinePool.New<LevelResultWait>(vm).In(Worlds.Level);

    /// <summary>Marks a level as won, and gives the player its coins and stars.</summary>
    public static void CompleteLevel(uint location_id, uint level_id)
    {
        var level = FindLevel(location_id, level_id);
        if (G.TaskTracker is not { StarOneTask: { } one, StarTwoTask: { } two, StarThirdTask: { } three })
            throw new InvalidOperationException("No level has been started");
        foreach (var task in new[] { one, two, three })
        {
            task.CalculateReward();
            if (task.Reward.Amount > 0)
                G.Character.Inventory.AddItem(task.Reward);
        }
        level.StarOne |= one.IsFull;
        level.StarTwo |= two.IsFull;
        level.StarThree |= three.IsFull;
        level.IsCompleted = true;
        G.Season.AddExp(Season.WinExp);
    }

    /// <summary>Saves the game. Does not wait for the disk, so that a fight does not stutter.</summary>
    public static void SaveGame() => G.SaveGameState(isQuick: true);

    public static ConfLevelDifficulty GetLevelDifficultyConf() => G.DifficultyProgression.GetMapLevelStats(-1);

    public static ConfLevelDifficulty GetMissionWaveConf(int index, EnumWeaponType type) => G.DifficultyProgression.GetMissionWaveStats(index, type);

    public static List<Entity> GetCoversInRadius(Vector3 position, float radius)
    {
        var found = new List<Entity>();
        foreach (var cover in Covers.In(Worlds.Level))
            if (Vector3.Distance(position, cover.Get<ecs.TRS>().pos) <= radius)
                found.Add(cover);
        return found;
    }

    public static List<Entity> Get_Spawners() =>
        new FilterQuery().With<ecs.Spawner>().With<ecs.TargetLevelStage>().ToList(Worlds.Level);

    public static List<Entity> GetPathPoints() => new FilterQuery().With<ecs.PathPoint>().ToList(Worlds.Level);

    public static List<Entity> GetCanActivateEntities() => new FilterQuery().With<ecs.CanActivateTag>().ToList(Worlds.Level);

    static Level FindLevel(uint location, uint level) => Save.Progress.GetLevel(location, level)
        ?? throw new ArgumentException($"Location {location} has no level {level}");

    sealed class LevelStartWait : RequestWait<ecs.WaitLevelStartRequest>;

    sealed class LevelResultWait : RequestWait<ecs.WaitLevelResultRequest>
    {
        protected override void Answer(in ecs.WaitLevelResultRequest request, VM.Frame frame, VM.ExecState exec) =>
            exec.stack.Push(Val.NewInt(frame.vm, (int)request.Result));
    }

    /// <summary>Waits until a scene is loaded or unloaded. Throws if that fails.</summary>
    sealed class SceneWait : Coroutine
    {
        string _path = "";
        Task _task = Task.CompletedTask;
        bool _isUnload;

        public SceneWait For(string path, Task task, bool isUnload)
        {
            _path = path;
            _task = task;
            _isUnload = isUnload;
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
