// A routine is an iterator that runs over several frames. Each "yield return" says what it waits for: a Wait, a task, another
// iterator, or the next frame (null). Every routine belongs to a component. It stops when the object of this component is
// deactivated or destroyed.
using System.Collections;

namespace Korvel.Engine;

/// <summary>Something that a routine waits for. <see cref="IsOver"/> is checked once per frame, from the next frame on.</summary>
public abstract class Wait
{
    protected internal virtual void Begin() { }

    protected internal abstract bool IsOver { get; }
}

public sealed class WaitFrames(int frames) : Wait
{
    int _last;

    protected internal override void Begin() => _last = Clock.FrameCount + frames;

    protected internal override bool IsOver => Clock.FrameCount >= _last;
}

/// <summary>Waits for a number of seconds. Pauses and slow motion make the wait longer.</summary>
public sealed class WaitSeconds(float seconds) : Wait
{
    double _end;

    protected internal override void Begin() => _end = Host.Current.Clock.Time + seconds - ClockState.Tolerance;

    protected internal override bool IsOver => Host.Current.Clock.Time >= _end;
}

public sealed class WaitRealSeconds(float seconds) : Wait
{
    double _end;

    protected internal override void Begin() => _end = Host.Current.Clock.UnscaledTime + seconds - ClockState.Tolerance;

    protected internal override bool IsOver => Host.Current.Clock.UnscaledTime >= _end;
}

public sealed class WaitUntil(Func<bool> condition) : Wait
{
    protected internal override bool IsOver => condition();
}

/// <summary>Waits until the current frame has been drawn.</summary>
public sealed class WaitFrameEnd : Wait
{
    protected internal override bool IsOver => true;
}

/// <summary>An iterator that runs over several frames. Another routine can yield it to wait until it ends.</summary>
public sealed class Routine : Wait
{
    readonly Stack<IEnumerator> _steps = new();
    bool _isStepping;

    internal Routine(Component owner, IEnumerator steps)
    {
        Owner = owner;
        _steps.Push(steps);
    }

    internal Component Owner { get; }

    internal Wait? Waiting { get; private set; }

    /// <summary>The frame in which the routine began to wait. Only <see cref="WaitFrameEnd"/> can end in the same frame.</summary>
    internal int Since { get; private set; }

    public bool IsRunning { get; private set; } = true;

    protected internal override bool IsOver => !IsRunning;

    internal void Stop()
    {
        IsRunning = false;
        if (_isStepping)                        // the routine stops itself: its "finally" blocks run after this step
            return;
        while (_steps.TryPop(out var step))
            (step as IDisposable)?.Dispose();
    }

    internal void Advance()
    {
        Waiting = null;
        Since = Clock.FrameCount;
        while (IsRunning && _steps.TryPeek(out var step))
        {
            bool goesOn;
            _isStepping = true;
            try
            {
                goesOn = step.MoveNext();
            }
            finally
            {
                _isStepping = false;
            }
            if (!IsRunning)
            {
                Stop();
                return;
            }
            if (!goesOn)
            {
                _steps.Pop();
                continue;
            }
            switch (step.Current)
            {
                case Wait wait:
                    wait.Begin();
                    Waiting = wait;
                    return;
                case IEnumerator inner:
                    _steps.Push(inner);
                    continue;
                case Task task:
                    Waiting = new WaitUntil(() => task.IsCompleted);
                    return;
                default:
                    return;
            }
        }
        IsRunning = false;
    }
}

sealed class RoutineList(Host host)
{
    readonly List<Routine> _running = [];

    public Routine Start(Component owner, IEnumerator steps)
    {
        if (!owner.Object.ActiveInScene)
            throw new InvalidOperationException($"\"{owner.Name}\" is inactive and cannot run a routine");
        var routine = new Routine(owner, steps);
        _running.Add(routine);
        Advance(routine);                       // after Add, so that the routine is stopped if its first step deactivates the owner
        return routine;
    }

    public void StopAll(Component owner)
    {
        for (int i = 0; i < _running.Count; i++)
            if (ReferenceEquals(_running[i].Owner, owner))
                _running[i].Stop();
    }

    public void StopAll(SceneObject owner)
    {
        for (int i = 0; i < _running.Count; i++)
            if (ReferenceEquals(_running[i].Owner.Object, owner))
                _running[i].Stop();
    }

    public void Run()
    {
        int count = _running.Count;
        bool ended = false;
        for (int i = 0; i < count; i++)
        {
            var routine = _running[i];
            if (routine.IsRunning && routine.Waiting is not WaitFrameEnd && IsDue(routine))
                Advance(routine);
            ended |= !routine.IsRunning;
        }
        while (ended)                           // if a routine has ended, those that waited for it continue in the same frame
        {
            ended = false;
            for (int i = 0; i < count; i++)
                if (_running[i] is { IsRunning: true, Waiting: Routine { IsRunning: false } } waiting && IsDue(waiting))
                {
                    Advance(waiting);
                    ended |= !waiting.IsRunning;
                }
        }
        _running.RemoveAll(static routine => !routine.IsRunning);
    }

    public void RunFrameEnd()
    {
        int count = _running.Count;
        for (int i = 0; i < count; i++)
            if (_running[i] is { IsRunning: true, Waiting: WaitFrameEnd })
                Advance(_running[i]);
    }

    bool IsDue(Routine routine)
    {
        try
        {
            return routine.Since != host.Clock.FrameCount && routine.Waiting is not { IsOver: false };
        }
        catch (Exception failure)
        {
            routine.Stop();
            host.Report(failure, $"A routine of \"{routine.Owner.Name}\"");
            return false;
        }
    }

    void Advance(Routine routine)
    {
        try
        {
            routine.Advance();
        }
        catch (Exception failure)
        {
            routine.Stop();
            host.Report(failure, $"A routine of \"{routine.Owner.Name}\"");
        }
    }
}
