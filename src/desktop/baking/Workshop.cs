// What takes long is made beside the running game, so that the picture never stops for it. A host belongs to its thread, so a workshop
// has one of its own, with the same content and the same cache.
using System.Collections.Concurrent;
using System.Runtime.InteropServices;
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

/// <param name="share">Of the processors, for baking light: the game needs the others.</param>
sealed partial class Workshop(float share) : IDisposable
{
    Worker? _worker;
    bool _isDisposed;
    int _open, _waitedFor;

    /// <summary>Whether all that was ordered is done.</summary>
    public bool IsIdle => Volatile.Read(ref _open) == 0;

    /// <summary>
    /// In a fight only what it leaves of the processors is taken. Where no graphics card draws all of them do, and a picture comes as late
    /// as the last one is ready.
    /// </summary>
    public bool IsFight
    {
        get;
        set
        {
            field = value;
            if (value)
                _worker?.Calm();
        }
    }

    int MostThreads => Math.Max(1, Volatile.Read(ref _waitedFor) > 0 ? Environment.ProcessorCount - 1 : (int)(Environment.ProcessorCount * share));

    /// <summary>Makes one thing after the other, in the order in which they were wanted.</summary>
    /// <param name="make">Runs in another host, so it must not look at objects of this one.</param>
    /// <param name="isWaitedFor">Nothing else goes on until it is there, so it and what was ordered before get nearly all processors.</param>
    public Task<T> Make<T>(Func<T> make, bool isWaitedFor = false)
    {
        if (_worker == null || _worker.IsCalm && !IsFight)
        {
            _worker?.Orders.CompleteAdding();
            _worker = new(this, _worker);
            if (IsFight)
                _worker.Calm();
        }
        var made = new TaskCompletionSource<T>();
        Interlocked.Increment(ref _open);
        if (isWaitedFor)
            Interlocked.Increment(ref _waitedFor);
        var worker = _worker;
        worker.Share();
        worker.Orders.Add(() =>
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
                Interlocked.Decrement(ref _waitedFor);
            worker.Share();
        });
        return made.Task;
    }

    /// <summary>Ends after the present order; nobody waits for the others.</summary>
    public void Dispose()
    {
        Volatile.Write(ref _isDisposed, true);
        _worker?.Orders.CompleteAdding();
    }

    /// <summary>A thread that has been calmed never gets quick again on Linux, so after a fight another one goes on.</summary>
    sealed partial class Worker
    {
        readonly Workshop _workshop;
        readonly Thread _thread;
        volatile LightBaking.Threads? _threads;
        volatile int _number;

        /// <param name="former">Still does what it was told.</param>
        public Worker(Workshop workshop, Worker? former)
        {
            _workshop = workshop;
            var (content, root) = (Resources.Content, Storage.Current.Root);
            _thread = new(() => Work(content, root, former?._thread)) { IsBackground = true, Name = "Workshop" };
            _thread.Start();
        }

        public BlockingCollection<Action> Orders { get; } = [];

        public bool IsCalm { get; private set; }

        public void Calm()
        {
            if (IsCalm)
                return;
            IsCalm = true;
            _thread.Priority = ThreadPriority.BelowNormal;
            BeNice();
            Share();
        }

        public void Share()
        {
            if (_threads is { } threads)
                threads.Most = IsCalm ? 1 : _workshop.MostThreads;
        }

        void Work(ContentSource content, string root, Thread? former)
        {
            former?.Join();
            using var host = new Host(new HostOptions { Content = content, Storage = new Storage(root) });
            _threads = host.Store<LightBaking.Threads>();
            Share();
            if (OperatingSystem.IsLinux())
                _number = gettid();
            if (IsCalm)
                BeNice();
            foreach (var order in Orders.GetConsumingEnumerable())
                if (!Volatile.Read(ref _workshop._isDisposed))
                    order();
        }

        /// <summary>
        /// Linux knows no priorities of such threads, but how nice they are to others. The nicest of all would wait for a processor for 300 ms
        /// on a busy computer, and the game with it whenever memory is tidied.
        /// </summary>
        void BeNice()
        {
            const int thread = 0, ratherNice = 5;
            if (_number != 0)
                _ = setpriority(thread, _number, ratherNice);
        }

        [LibraryImport("libc")] private static partial int gettid();
        [LibraryImport("libc")] private static partial int setpriority(int which, int who, int priority);
    }
}
