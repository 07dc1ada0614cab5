// How scripts lead from the menu into a level and back: worlds, and the level's start and end.
using Korvel.Vosk.Progress;
using quill;

namespace Korvel.Vosk.Bindings;

/// <summary>The entity worlds by name; asking for one that is not there fails.</summary>
static class Worlds
{
    public static EntityWorld Level => Get(EnumWorld.LEVEL);

    public static EntityWorld Get(EnumWorld type) => G.ECS!.Has(type) ? G.ECS.Get(type).World : throw new KeyNotFoundException($"There is no {type} world");
}

[Natives]
public static class WorldNatives
{
    public static void CreateLevelWorld() => G.ECS!.StartupWorld(EnumWorld.LEVEL, new()
    {
        UpdateData = new(ecs.Integration.MakeLevelSystems),
        FixedUpdateData = new(ecs.Integration.MakeFixedUpdateLevelSystems),
        LateUpdateData = new(ecs.Integration.MakeLateUpdateLevelSystems),
    });

    public static void CreateMenuWorld() => G.ECS!.StartupWorld(EnumWorld.MENU, new() { UpdateData = new(ecs.Integration.MakeMenuSystems) });

    /// <summary>What a level brought is on the disk as soon as the player leaves it, whatever happens to the program later.</summary>
    public static void DestroyWorld(EnumWorld type)
    {
        G.ECS!.Destroy(type);
        if (type == EnumWorld.LEVEL)
            G.SaveGameState();
    }

    public static bool HasWorld(EnumWorld type) => G.ECS!.Has(type);

    /// <summary>The entity that stands for the level, if there is one.</summary>
    public static Entity GetLevel() => HasWorld(EnumWorld.LEVEL) ? new FilterQuery().With<ecs.LevelTag>().In(Worlds.Level).First : default;

    public static Coroutine WaitLevelStart(VM vm) => CoroutinePool.New<LevelStartWait>(vm).In(Worlds.Get(EnumWorld.MENU));

    public static Coroutine WaitLevelResult(VM vm) => CoroutinePool.New<LevelResultWait>(vm).In(Worlds.Level);

    /// <summary>From now on things that happen count for the level's stars.</summary>
    public static void StartLevel(uint location_id, uint level_id) => G.TaskTracker.Track(FindLevel(location_id, level_id));

    /// <summary>Gives the level the stars whose tasks are done; one that it has stays.</summary>
    public static void CompleteLevel(uint location_id, uint level_id)
    {
        var level = FindLevel(location_id, level_id);
        if (G.TaskTracker is not { StarOneTask: { } one, StarTwoTask: { } two, StarThirdTask: { } three })
            throw new InvalidOperationException("No level has been started");
        one.CalculateReward();
        two.CalculateReward();
        three.CalculateReward();
        level.StarOne |= one.IsFull;
        level.StarTwo |= two.IsFull;
        level.StarThree |= three.IsFull;
        level.IsCompleted = true;
    }

    static Level FindLevel(uint location, uint level) => Save.Progress.GetLevel(location, level)
        ?? throw new ArgumentException($"Location {location} has no level {level}");

    sealed class LevelStartWait : RequestWait<ecs.WaitLevelStartRequest>;

    sealed class LevelResultWait : RequestWait<ecs.WaitLevelResultRequest>
    {
        protected override void Answer(in ecs.WaitLevelResultRequest request, VM.Frame frame, VM.ExecState exec) =>
            exec.stack.Push(Val.NewInt(frame.vm, (int)request.Result));
    }
}
