// A coroutine is something for which a script waits: a native function that does not finish at once, or a block such as "paral".
// Coroutines are reused, so Cleanup is called each time a coroutine has finished or is cancelled.
namespace quill;

public abstract class Coroutine
{
    internal Pool<Coroutine> pool = null!;

    /// <summary>Continues the work. If the work needs another tick, sets the status to RUNNING. Otherwise pushes the results to exec.stack.</summary>
    public abstract void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status);

    /// <summary>Releases everything that the coroutine uses, and resets it for its next use.</summary>
    public virtual void Cleanup(VM.Frame frame, VM.ExecState exec) { }
}

public interface IDeferSupport
{
    void RegisterDefer(DeferBlock block);
}

/// <summary>Keeps unused coroutines for reuse. Each VM has its own pool.</summary>
public sealed class CoroutinePool
{
    static int _classes;

    static class Class<T>
    {
        public static readonly int Index = Interlocked.Increment(ref _classes) - 1;
    }

    Pool<Coroutine>?[] _pools = [];

    public int hits { get; private set; }
    public int miss { get; private set; }
    public int news { get; private set; }
    public int dels { get; private set; }

    public static T New<T>(VM vm) where T : Coroutine, new()
    {
        var all = vm.coro_pool;
        var pool = all.PoolOf(Class<T>.Index);
        if (pool.TryPop(out var coroutine))
        {
            pool.hits++;
            all.hits++;
        }
        else
        {
            pool.miss++;
            all.miss++;
            coroutine = new T();
        }
        all.news++;
        coroutine.pool = pool;
        return (T)coroutine;
    }

    Pool<Coroutine> PoolOf(int index)
    {
        if (index >= _pools.Length)
            Array.Resize(ref _pools, index + 16);
        return _pools[index] ??= new();
    }

    public static void Del(VM.Frame frame, VM.ExecState exec, Coroutine? coroutine)
    {
        if (coroutine == null)
            return;
        try
        {
            coroutine.Cleanup(frame, exec);
        }
        finally
        {
            frame.vm.coro_pool.dels++;
            coroutine.pool.Push(coroutine);
        }
        if (coroutine.pool.Free > coroutine.pool.miss)
            throw new Exception($"Unbalanced New/Del {coroutine.pool.Free} {coroutine.pool.miss}");
    }

    /// <summary>Releases a coroutine. Puts an exception into "failure" instead of throwing it.</summary>
    internal static void Del(VM.Frame frame, VM.ExecState exec, Coroutine coroutine, ref Exception? failure)
    {
        var vm = frame.vm;
        var running = vm.running;
        try
        {
            Del(frame, exec, coroutine);
        }
        catch (Exception caught) when (vm.Locate(caught))
        {
            vm.running = running;
            VM.Keep(ref failure, caught);
        }
    }
}

/// <summary>Waits until the script is stopped.</summary>
public sealed class CoroutineSuspend : Coroutine
{
    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status) => status = BHS.RUNNING;
}

/// <summary>Waits until the next tick.</summary>
public sealed class CoroutineYield : Coroutine
{
    bool first_time = true;

    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
    {
        if (!first_time)
            return;
        first_time = false;
        status = BHS.RUNNING;
    }

    public override void Cleanup(VM.Frame frame, VM.ExecState exec) => first_time = true;
}
