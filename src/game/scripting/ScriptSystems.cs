// Scripts run as fibers that entities own. The systems tick each once a run, and take the entity away when its script ends.
using quill;

namespace ecs;

[Referable]
public struct RunScript : IRemovable
{
    public VM.Fiber? script;

    /// <summary>Asks for its end in the next run.</summary>
    public bool force_stop;
    public string? name;

    /// <summary>Of the script that has ended, when the entity outlives it.</summary>
    public BHS status;
    public List<Val>? results;

    /// <summary>A script that takes this from itself still finishes its tick; then the system stops it.</summary>
    public void OnRemoved()
    {
        if (script is { IsInTick: false })
            Script.StopSafely(script);
        results?.ForEach(value => value.Release());
        this = default;
    }
}

public struct RunScriptLink
{
    public Entity RunScript;
}

public struct FixedUpdateTag;

public struct LateUpdateTag;

/// <summary>An event that is new in this frame; scripts on it begin in the next.</summary>
public struct NewEvent;

public abstract class BaseScriptSystem : EntitySystem
{
    Filter _scripts = null!;

    protected abstract FilterQuery Query { get; }

    protected virtual bool Skips(Entity entity) => false;

    public override void Init() => _scripts = Query.In(World);

    public override void Run()
    {
        foreach (var entity in _scripts)
            if (!Skips(entity))
                RunScript(entity);
    }

    public override void Destroy()
    {
        foreach (var entity in _scripts)
        {
            ref var run = ref entity.Get<RunScript>();
            if (run.script is { } fiber)
            {
                run.script = null;
                Script.StopSafely(fiber);
            }
        }
    }

    /// <summary>An error ends only the script that made it, but what remains of this run is left out.</summary>
    static void RunScript(Entity entity)
    {
        var fiber = entity.Get<RunScript>().script;
        if (fiber == null)
            return;
        fiber.Retain();
        bool runs = false;
        try
        {
            if (entity.Get<RunScript>().force_stop)
                G.VM.Stop(fiber);
            else
                runs = G.VM.Tick(fiber);
            if (runs && !(entity.Has<RunScript>() && ReferenceEquals(entity.Get<RunScript>().script, fiber)))
                G.VM.Stop(fiber);
        }
        catch (Exception failure)
        {
            Log.Error($"ERROR:{failure}");
            throw;
        }
        finally
        {
            if (!runs)
                End(entity, fiber);
            fiber.Release();
        }
    }

    static void End(Entity entity, VM.Fiber fiber)
    {
        if (!entity.IsAlive || !entity.Has<RunScript>())
            return;
        ref var run = ref entity.Get<RunScript>();
        if (!ReferenceEquals(run.script, fiber))
            return;
        run.script = null;
        if (!entity.Has<ManualDestroyTag>())
        {
            entity.Destroy();
            return;
        }
        run.status = fiber.Status;
        run.results = [];
        while (fiber.result.Count > 0)
            run.results.Add(fiber.result.Pop());
    }
}

public sealed class UpdateScriptSystem : BaseScriptSystem
{
    protected override FilterQuery Query => new FilterQuery().With<RunScript>().Without<FixedUpdateTag>().Without<LateUpdateTag>();

    protected override bool Skips(Entity entity) => entity.Has<NewEvent>();
}

public sealed class FixedUpdateScriptSystem : BaseScriptSystem
{
    protected override FilterQuery Query => new FilterQuery().With<RunScript>().With<FixedUpdateTag>();
}

public sealed class LateUpdateScriptSystem : BaseScriptSystem
{
    protected override FilterQuery Query => new FilterQuery().With<RunScript>().With<LateUpdateTag>();
}
