// The usual kinds of waits, for natives that take several ticks. All clean up when they are abandoned as when they end.
using quill;

namespace Korvel.Vosk.Bindings;

/// <summary>
/// Puts a request into a world and waits until a system marks it as done. When the world goes, the wait lasts until its fiber
/// is stopped.
/// </summary>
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

    /// <summary>Pushes the results, the last first.</summary>
    protected virtual void Answer(in T request, VM.Frame frame, VM.ExecState exec) { }
}

/// <summary>The tick of the call already counts its frame. Zero or less ends at once.</summary>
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

/// <summary>Waits until something holds; asked at the call and then once a tick.</summary>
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

/// <summary>Waits for tweens, and kills them where they are when it is abandoned.</summary>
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

/// <summary>A function that a script handed over to be called when something happens.</summary>
public static class ScriptCallback
{
    /// <summary>Takes over the arguments. The function gets one tick: what still runs then is stopped.</summary>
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

    /// <summary>Runs a function for callers that must go on: a failure is only logged.</summary>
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
