// Lets scripts wait for the beginning and the end of a level.
namespace ecs;

public struct LevelConfig
{
    public ConfLevel? Conf;
}

public struct WaitLevelStartRequest;

public struct LevelStartEvent;

public struct LevelRestartEvent;

public struct LevelToMenuEvent;

public struct WaitLevelResultRequest
{
    public EnumLevelResult Result;
}

public sealed class WaitLevelStartButtonClickSystem : EntitySystem
{
    Filter _requests = null!, _starts = null!;

    public override void Init()
    {
        _requests = new FilterQuery().With<WaitLevelStartRequest>().Without<DoneTag>().In(World);
        _starts = new FilterQuery().With<LevelStartEvent>().In(World);
    }

    public override void Run()
    {
        if (_starts.Count > 0)
            foreach (var request in _requests)
                request.Add<DoneTag>();
    }
}

public sealed class CloseMenuUIAfterDestroyWorldSystem : EntitySystem
{
    public override void Destroy() => UI.Close<MainWindow>();
}

/// <summary>Not in use. The script game_main.quill closes the windows.</summary>
public sealed class CloseLevelUIAfterDestroyWorldSystem : EntitySystem
{
    public override void Destroy()
    {
        UI.Close<PlayerWindow>();
        UI.Close<OldGoalsWindow>();
    }
}

/// <summary>Not in use. The script game_main.quill unloads the level.</summary>
public sealed class DestroyLevelSystem : EntitySystem
{
    [Injected] readonly Korvel.Vosk.Levels.ILevelLoader _loader = null!;

    public override void Destroy() => _loader.UnloadLevelAsync().Forget();
}

public sealed class WaitLevelResultSystem : EntitySystem
{
    Filter _requests = null!, _levels = null!;

    public override void Init()
    {
        _requests = new FilterQuery().With<WaitLevelResultRequest>().Without<DoneTag>().In(World);
        _levels = new FilterQuery().With<LevelConfig>().In(World);
    }

    public override void Run()
    {
        if (_requests.Count == 0 || _levels.Count == 0)
            return;
        var level = _levels.First;
        var result = level.Has<IsVictoryTag>() ? EnumLevelResult.VICTORY
            : level.Has<IsDefeatTag>() ? EnumLevelResult.DEFEAT
            : level.Has<IsSkipTag>() ? EnumLevelResult.SKIP : EnumLevelResult.NONE;
        if (result == EnumLevelResult.NONE)
            return;
        foreach (var request in _requests)
        {
            request.Get<WaitLevelResultRequest>().Result = result;
            request.Add<DoneTag>();
        }
    }
}
