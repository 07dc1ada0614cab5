// What takes long is made beside the running game, so that the picture never stops for it. A host belongs to its thread, so a workshop
// has one of its own, with the same content and the same cache.
using System.Collections.Concurrent;
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

/// <param name="share">Of the processors, for baking light: the game needs the others.</param>
sealed class Workshop(float share) : IDisposable
{
    readonly BlockingCollection<Action> _orders = [];
    Thread? _worker;
    volatile LightBaking.Threads? _threads;
    int _open, _waitedFor;

    /// <summary>Whether all that was ordered is done.</summary>
    public bool IsIdle => Volatile.Read(ref _open) == 0;

    /// <summary>Makes one thing after the other, in the order in which they were wanted.</summary>
    /// <param name="make">Runs in another host, so it must not look at objects of this one.</param>
    /// <param name="isWaitedFor">Nothing else goes on until it is there, so it and what was ordered before get nearly all processors.</param>
    public Task<T> Make<T>(Func<T> make, bool isWaitedFor = false)
    {
        if (_worker == null)
        {
            var (content, root) = (Resources.Content, Storage.Current.Root);
            (_worker = new Thread(() => Work(content, root)) { IsBackground = true, Name = "Workshop" }).Start();
        }
        var made = new TaskCompletionSource<T>();
        Interlocked.Increment(ref _open);
        if (isWaitedFor)
            Share(Interlocked.Increment(ref _waitedFor));
        _orders.Add(() =>
        {
            try
            {
                made.SetResult(make());
            }
            catch (Exception failure)
            {
                made.SetException(failure);
            }
            Interlocked.Decrement(ref _open);
            if (isWaitedFor)
                Share(Interlocked.Decrement(ref _waitedFor));
        });
        return made.Task;
    }

    void Share(int waitedFor)
    {
        if (_threads is { } threads)
            threads.Most = Math.Max(1, waitedFor > 0 ? Environment.ProcessorCount - 1 : (int)(Environment.ProcessorCount * share));
    }

    void Work(ContentSource content, string root)
    {
        using var host = new Host(new HostOptions { Content = content, Storage = new Storage(root) });
        _threads = host.Store<LightBaking.Threads>();
        Share(_waitedFor);
        while (!_orders.IsAddingCompleted)
            if (_orders.TryTake(out var order, Timeout.Infinite))
                order();
    }

    /// <summary>Ends after the present order; nobody waits for the others.</summary>
    public void Dispose() => _orders.CompleteAdding();
}
