// A host is the state of one running game: its scenes, clocks and resources. It replaces
// static fields, so tests do not disturb each other. Each thread has one host at a time.
using System.Runtime.CompilerServices;
using Korvel.Engine.Animation;
using Korvel.Logs;

namespace Korvel.Engine;

public sealed record HostOptions
{
    public ContentSource Content { get; init; } = ContentSource.Empty;

    public int Seed { get; init; } = 1;

    /// <summary>Width and height in pixels.</summary>
    public Vector2 ScreenSize { get; init; } = new(1080, 1920);

    /// <summary>Where preferences and saved games are kept. Null to use the usual folder.</summary>
    public Storage? Storage { get; init; }

    /// <summary>A function that gets the time from a server. Null to use the computer's clock.</summary>
    public Func<Task<DateTime>>? AskTime { get; init; }

    /// <summary>Seconds between two steps of the physics.</summary>
    public float PhysicsStep { get; init; } = 0.02f;
}

public sealed partial class Host : IDisposable
{
    /// <summary>Limits the work after a long freeze. The physics skips the remaining time.</summary>
    const int MostPhysicsStepsAFrame = 5;

    [ThreadStatic] static Host? _current;

    readonly Dictionary<Type, object> _stores = [];
    readonly List<string> _errors = [];
    readonly Storage? _formerStorage;
    Exception? _logged;

    public Host(HostOptions? options = null)
    {
        _current?.Dispose();
        _current = this;
        Options = options ?? new HostOptions();
        Random = new SeededRandom(Options.Seed);
        ScreenSize = Options.ScreenSize;
        if (Options.Storage != null)
        {
            _formerStorage = Storage.Current;
            Storage.Current = Options.Storage;
        }
        Tasks = new FrameTasks(this);
        Clock = new ClockState { PhysicsStep = Options.PhysicsStep };
        Lifecycle = new Lifecycle(this);
        Routines = new RoutineList(this);
        Scenes = new SceneList(this);
        Resources = new ResourceIndex(this, Options.Content);
    }

    /// <summary>The host of this thread. Throws if there is none.</summary>
    public static Host Current
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get => _current ?? throw new InvalidOperationException("No host runs on this thread");
    }

    public static bool Exists => _current != null;

    public HostOptions Options { get; }

    public SeededRandom Random { get; }

    /// <summary>Width and height in pixels.</summary>
    public Vector2 ScreenSize { get; set; }

    /// <summary>Null if nothing is drawn, as in most tests.</summary>
    public Action? Draw { get; set; }

    /// <summary>All exceptions that <see cref="Report"/> has logged.</summary>
    public IReadOnlyList<string> Errors => _errors;

    internal ClockState Clock { get; }

    internal Lifecycle Lifecycle { get; }

    internal RoutineList Routines { get; }

    internal FrameTasks Tasks { get; }

    internal SceneList Scenes { get; }

    internal ResourceIndex Resources { get; }

    /// <summary>Returns the host's object of type T. Creates it at the first call. Use Store instead of static fields, which all hosts share.</summary>
    public T Store<T>() where T : class, new()
    {
        if (_stores.TryGetValue(typeof(T), out object? store))
            return Unsafe.As<T>(store);
        var made = new T();
        _stores.Add(typeof(T), made);
        return made;
    }

    /// <summary>Runs one frame. Do not change the order of the calls: scripts and windows depend on it.</summary>
    public void Step(float frameTime)
    {
        Log.frameCount = Clock.FrameCount + 1;
        DeliverApplicationEvents();
        Clock.Advance(frameTime);
        Store<Pointer>().Deliver();
        Store<Keyboard>().Deliver();

        Scenes.PutLoadedInPlace();
        Lifecycle.RunFirsts();

        StepPhysics();
        Lifecycle.Update();

        Tasks.Run();
        Routines.Run();
        Store<Tweens>().Step(Clock.DeltaTime, Clock.UnscaledDeltaTime);
        FigureBody.StepAll(Clock.DeltaTime);

        Lifecycle.LateUpdate();
        Store<CameraDirector>().Step(Clock.DeltaTime);
        Store<Effects>().Step(Clock.DeltaTime);
        Trail.StepAll(Clock.DeltaTime);

        Draw?.Invoke();

        Routines.RunFrameEnd();
        Scenes.DestroyUnloaded();
        Lifecycle.RemoveDestroyed();
    }

    /// <summary>Logs an exception that nobody else handles, but only the first of several equal ones. The game goes on.</summary>
    public void Report(Exception failure, string where)
    {
        string text = $"{where}: {failure}";
        if (_errors.Contains(text))         // an object that fails in each frame would fill the log
            return;
        _errors.Add(text);
        if (!ReferenceEquals(failure, _logged))
            Log.Error(text);
    }

    /// <summary>Logs an exception before somebody calls <see cref="Report"/>, which then does not log it a second time. Logs equal ones, too.</summary>
    public void LogOnTheWay(Exception failure, string text)
    {
        _logged = failure;
        Log.Error(text);
    }

    public void Dispose()
    {
        if (_current != this)
            return;
        Scenes.Clear();
        Storage.Current.Preferences.Flush();
        Storage.Current.Release();
        Tasks.Dispose();
        if (_formerStorage != null)
            Storage.Current = _formerStorage;
        foreach (object store in _stores.Values)
            (store as IDisposable)?.Dispose();
        _current = null;
    }

    void StepPhysics()
    {
        int steps = Clock.TakePhysicsSteps(MostPhysicsStepsAFrame);
        if (steps == 0)
            return;
        var physics = Store<Physics>();
        // Scripts that run in physics steps add up DeltaTime, too. With the time of the frame, their waits would depend on the frame rate.
        var (scaled, unscaled) = (Clock.DeltaTime, Clock.UnscaledDeltaTime);
        Clock.DeltaTime = Clock.PhysicsStep;
        Clock.UnscaledDeltaTime = Clock.PhysicsStep * unscaled / scaled;
        for (int i = 0; i < steps; i++)
        {
            Clock.PhysicsTime += Clock.PhysicsStep;
            Lifecycle.PhysicsStep();
            Store<Tweens>().Step(Clock.PhysicsStep, Clock.PhysicsStep, inPhysics: true);
            physics.Step(Clock.PhysicsStep);
        }
        (Clock.DeltaTime, Clock.UnscaledDeltaTime) = (scaled, unscaled);
    }
}
