// What a script waits for. A native function that cannot finish at once returns a coroutine; the language's blocks are
// coroutines too. They come from pools, one for each class, and Cleanup runs exactly once each time one goes back, whether
// it finished or was abandoned.
namespace quill;

public abstract class Coroutine
{
    internal Pool<Coroutine> pool = null!;

    /// <summary>Leaves the status at SUCCESS when done; results go to exec.stack, the last first.</summary>
    public abstract void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status);

    /// <summary>Gives back what it holds, and resets it for its next use.</summary>
    public virtual void Cleanup(VM.Frame frame, VM.ExecState exec) { }
}

public interface IDeferSupport
{
    void RegisterDefer(DeferBlock block);
}

/// <summary>
/// Each machine has its own. What waits knows its fiber, also after it has gone back, so pools that outlived a machine would keep it, and
/// with it the whole game that it belonged to.
/// </summary>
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

    /// <summary>Ends a coroutine in a clean-up that goes on also when this fails.</summary>
    internal static void Del(VM.Frame frame, VM.ExecState exec, Coroutine coroutine, ref Exception? failure)
    {
        var (vm, running) = (frame.vm, frame.vm.running);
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

/// <summary>Waits until its fiber is stopped.</summary>
public sealed class CoroutineSuspend : Coroutine
{
    public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status) => status = BHS.RUNNING;
}

/// <summary>Gives up the rest of one tick.</summary>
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
