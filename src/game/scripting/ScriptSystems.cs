// Scripts run as fibers that entities own. The systems tick each once a run, and take the entity away when its script ends.
using quill;

namespace ecs;

[Referable]
public struct RunScript : IRemovable
{
    public VM.Fiber? script;

    /// <summary>Asks the system to end the script in its next run.</summary>
    public bool force_stop;
    public string? name;

    /// <summary>How the script ended, when the entity outlives it.</summary>
    public BHS status;

    /// <summary>What that one returned; null as long as none has ended here.</summary>
    public List<Val>? results;

    /// <summary>Starts a script in place of the one that runs here, which is stopped. A script that replaces itself may end its tick.</summary>
    public void Start(VM.Fiber next)
    {
        var former = script;
        ForgetResults();
        (script, status, force_stop) = (next, BHS.NONE, false);
        if (former is { IsInTick: false })
            Script.StopSafely(former);
    }

    /// <summary>A script that takes this from itself still finishes its tick; then the system stops it.</summary>
    public void OnRemoved()
    {
        if (script is { IsInTick: false })
            Script.StopSafely(script);
        ForgetResults();
        this = default;
    }

    void ForgetResults()
    {
        results?.ForEach(value => value.Release());
        results = null;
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
        if (!entity.Has<RunScript>())
            return;                         // another script has taken it away in this run
        ref var run = ref entity.Get<RunScript>();
        if (run.script is not { } fiber)
        {
            if (run.results != null && !entity.Has<ManualDestroyTag>())
                entity.Destroy();
            return;
        }
        fiber.Retain();
        bool runs = false;
        try
        {
            if (run.force_stop)
                Script.StopSafely(fiber);
            else
                runs = G.VM.Tick(fiber);
            if (runs && !IsOf(entity, fiber))
                Script.StopSafely(fiber);
        }
        catch (Exception failure)
        {
            Host.Current.LogOnTheWay(failure, $"ERROR:{failure}");
            throw;
        }
        finally
        {
            if (!runs && IsOf(entity, fiber))
                End(entity, fiber);
            fiber.Release();
        }
    }

    /// <summary>Scripts may take the component away, or put another script there.</summary>
    static bool IsOf(Entity entity, VM.Fiber fiber) => entity.Has<RunScript>() && ReferenceEquals(entity.Get<RunScript>().script, fiber);

    static void End(Entity entity, VM.Fiber fiber)
    {
        ref var run = ref entity.Get<RunScript>();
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
