// Coroutines that make a script wait, for example for some seconds.
using quill;

namespace Korvel.Vosk.Bindings;

/// <summary>Creates an entity with a request, and waits until a system has marked the entity with DoneTag.</summary>
public abstract class RequestWait<T> : Coroutine where T : struct
{
    Entity _request;

    public Coroutine In(EntityWorld world, in T request = default)
    {
        _request = world.NewEntity();
        _request.Set(request);
        return this;
    }

    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        if (_request.Has<ecs.DoneTag>())
            Answer(_request.Get<T>(), frame, exec);
        else
            status = BHS.RUNNING;
    }

    public override void Cleanup(VM.Frame frame, VM.ExecState exec)
    {
        _request.Destroy();
        _request = default;
    }

    /// <summary>Override this to push results onto the script's stack, the last result first.</summary>
    protected virtual void Answer(in T request, VM.Frame frame, VM.ExecState exec) { }
}

public sealed class SecondsWait : Coroutine
{
    float _left;
    bool _unscaled;

    public SecondsWait For(float seconds, bool unscaled = false)
    {
        (_left, _unscaled) = (seconds, unscaled);
        return this;
    }

    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        if (_left <= 0)
            return;
        var time = TimeService.Instance!;
        _left -= _unscaled ? time.UnscaledDeltaTime : time.DeltaTime;
        status = BHS.RUNNING;
    }
}

public sealed class ConditionWait : Coroutine
{
    Func<bool>? _condition;

    public Coroutine Until(Func<bool> condition)
    {
        _condition = condition;
        return this;
    }

    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        if (!_condition!())
            status = BHS.RUNNING;
    }

    public override void Cleanup(VM.Frame frame, VM.ExecState exec) => _condition = null;
}

/// <summary>Waits until all tweens have ended. Stops the tweens if the script is stopped.</summary>
public sealed class TweenWait : Coroutine
{
    readonly List<Tween> _tweens = [];

    public TweenWait For(Tween? tween)
    {
        if (tween != null)
            _tweens.Add(tween);
        return this;
    }

    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        foreach (var tween in _tweens)
            if (tween.IsActive)
                status = BHS.RUNNING;
    }

    public override void Cleanup(VM.Frame frame, VM.ExecState exec)
    {
        foreach (var tween in _tweens)
            if (tween.IsActive)
                tween.Kill();
        _tweens.Clear();
    }
}

/// <summary>Calls functions that scripts have passed to C#.</summary>
public static class ScriptCallback
{
    /// <summary>Runs a function in the current frame. If the function has to wait, it is cancelled. The caller must not release the arguments.</summary>
    public static void Run(VM.Frame origin, VM.FuncPtr function, params ReadOnlySpan<Val> args)
    {
        function.Retain();
        var fiber = Script.Request(origin, function, args);
        fiber.Retain();
        try
        {
            if (origin.vm.Tick(fiber))
                origin.vm.Stop(fiber);
        }
        finally
        {
            fiber.Release();
        }
    }

    /// <summary>Does the same as <see cref="Run"/>, but logs errors instead of throwing them.</summary>
    public static void RunSafely(VM.Frame origin, VM.FuncPtr function, params ReadOnlySpan<Val> args)
    {
        try
        {
            Run(origin, function, args);
        }
        catch (Exception failure)
        {
            Log.Error($"ERROR:{failure}");
        }
    }
}
