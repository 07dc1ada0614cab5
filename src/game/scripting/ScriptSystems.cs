// Runs all scripts in every frame or physics step. Each running script (a fiber) belongs to an entity.
using quill;

namespace ecs;

[Referable]
public struct RunScript : IRemovable
{
    public VM.Fiber? script;

    /// <summary>True to stop the script before it runs again.</summary>
    public bool force_stop;
    public string? name;

    /// <summary>How the last script ended.</summary>
    public BHS status;

    /// <summary>The results of the last script, or null if none has ended yet.</summary>
    public List<Val>? results;

    /// <summary>Stops the current script and starts another. If the current script itself calls this method, it stops the next time it waits.</summary>
    public void Start(VM.Fiber next)
    {
        var former = script;
        ForgetResults();
        script = next;
        status = BHS.NONE;
        force_stop = false;
        if (former is { IsInTick: false })
            Script.StopSafely(former);
    }

    /// <summary>Stops the script. If the script has removed this component itself, it stops the next time it waits.</summary>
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

/// <summary>Marks an entity whose script must not run before the next frame.</summary>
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

    /// <summary>Runs one script until it waits again.</summary>
    static void RunScript(Entity entity)
    {
        if (!entity.Has<RunScript>())
            return;                         // removed by another script in this frame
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

    /// <summary>Whether the entity still runs this script.</summary>
    static bool IsOf(Entity entity, VM.Fiber fiber) => entity.TryGet(out RunScript run) && ReferenceEquals(run.script, fiber);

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
