// Does long work on another thread, so that the game does not freeze.
using System.Collections.Concurrent;
using System.Runtime.InteropServices;
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

/// <param name="share">Fraction of the processor cores that may bake light, from 0 to 1.</param>
sealed partial class Workshop(float share) : IDisposable
{
    Worker? _worker;
    bool _isDisposed;
    int _open, _waitedFor;

    public bool IsIdle => Volatile.Read(ref _open) == 0;

    /// <summary>Whether a fight is running. The workshop then uses only one thread, with low priority.</summary>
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

    int MostThreads
    {
        get
        {
            bool isWaitedFor = Volatile.Read(ref _waitedFor) > 0;
            return Math.Max(1, isWaitedFor ? Environment.ProcessorCount - 1 : (int)(Environment.ProcessorCount * share));
        }
    }

    /// <summary>Calls a function on the workshop's thread, after all functions that were requested earlier.</summary>
    /// <param name="make">Must not use objects of the running game.</param>
    /// <param name="isWaitedFor">True if the game cannot go on without the result.</param>
    public Task<T> Make<T>(Func<T> make, bool isWaitedFor = false)
    {
        // After a fight, the thread still has a low priority. Linux cannot raise the priority again, so a new thread is started.
        bool isTooCalm = _worker is { IsCalm: true } && !IsFight;
        if (_worker == null || isTooCalm)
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

    /// <summary>Ends the thread when its current function has returned. Functions that are still waiting are never called.</summary>
    public void Dispose()
    {
        Volatile.Write(ref _isDisposed, true);
        _worker?.Orders.CompleteAdding();
    }

    /// <summary>The thread of a workshop. It gets a low priority during a fight.</summary>
    sealed partial class Worker
    {
        readonly Workshop _workshop;
        readonly Thread _thread;
        volatile LightBaking.Threads? _threads;
        volatile int _number;

        /// <param name="former">The worker to replace, or null. It finishes all its work before the new one begins.</param>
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

        /// <summary>Lowers the thread's priority on Linux, where <see cref="ThreadPriority"/> has no effect.</summary>
        void BeNice()
        {
            const int thread = 0, ratherNice = 5;       // the lowest priority is 19, but then garbage collection could wait 300 ms for this thread
            if (_number != 0)
                _ = setpriority(thread, _number, ratherNice);
        }

        [LibraryImport("libc")] private static partial int gettid();
        [LibraryImport("libc")] private static partial int setpriority(int which, int who, int priority);
    }
}
