// Lets async methods run on the game's thread, also after an await.
using System.Collections;

namespace Korvel.Engine;

public static class FrameTask
{
    public static Task NextFrame() => Host.Current.Tasks.When(static () => true);

    /// <summary>Returns a task that ends after some milliseconds of scaled time.</summary>
    public static Task Delay(int milliseconds)
    {
        var clock = Host.Current.Clock;
        double end = clock.Time + milliseconds / 1000.0 - ClockState.Tolerance;
        return Host.Current.Tasks.When(() => clock.Time >= end);
    }

    /// <summary>Returns a task that ends when the condition is true. The condition is checked once per frame, from the next frame on.</summary>
    public static Task Until(Func<bool> condition) => Host.Current.Tasks.When(condition);

    public static Task Run(Component owner, IEnumerator routine)
    {
        var running = owner.StartRoutine(routine);
        return running.IsRunning ? Until(() => !running.IsRunning) : Task.CompletedTask;
    }

    /// <summary>Starts a task without waiting for it. If it fails, the exception is logged.</summary>
    public static async void Forget(this Task task)
    {
        try
        {
            await task;
        }
        catch (OperationCanceledException) { }
        catch (Exception failure)
        {
            Host.Current.Report(failure, "A task that nobody awaits");
        }
    }
}

sealed class FrameTasks : SynchronizationContext, IDisposable
{
    readonly Host _host;
    readonly SynchronizationContext? _former;
    readonly Queue<(SendOrPostCallback Work, object? State)> _posted = new();
    readonly List<(Func<bool> Condition, TaskCompletionSource Source, int Begun)> _waiting = [];

    public FrameTasks(Host host)
    {
        _host = host;
        _former = Current;
        SetSynchronizationContext(this);
    }

    /// <summary>Returns a task that ends when the condition is true, in the next frame or later.</summary>
    public Task When(Func<bool> condition)
    {
        var source = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        _waiting.Add((condition, source, _host.Clock.FrameCount));
        return source.Task;
    }

    public override void Post(SendOrPostCallback work, object? state)
    {
        lock (_posted)
            _posted.Enqueue((work, state));
    }

    public override SynchronizationContext CreateCopy() => this;

    public void Run()
    {
        int count = _waiting.Count;
        for (int i = 0; i < count; i++)
        {
            var (condition, source, begun) = _waiting[i];
            if (begun == _host.Clock.FrameCount)
                continue;
            try
            {
                if (!condition())
                    continue;
                source.SetResult();
            }
            catch (Exception failure)
            {
                source.SetException(failure);
            }
            _waiting[i] = default;
        }
        _waiting.RemoveAll(static waiting => waiting.Source is null);
        while (true)
        {
            (SendOrPostCallback Work, object? State) next;
            lock (_posted)
                if (!_posted.TryDequeue(out next))
                    return;
            try
            {
                next.Work(next.State);
            }
            catch (Exception failure)
            {
                _host.Report(failure, "A task");
            }
        }
    }

    public void Dispose() => SetSynchronizationContext(_former);
}
