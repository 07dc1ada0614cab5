// One host is one running program: its scenes, clocks, resources and everything that the game keeps in statics.
// The window and the tests drive the same host, frame by frame. A thread has one host at a time, and a new one starts
// empty, so that tests never meet each other's state.
using System.Runtime.CompilerServices;
using Korvel.Engine.Animation;
using Korvel.Logs;

namespace Korvel.Engine;

public sealed record HostOptions
{
    public ContentSource Content { get; init; } = ContentSource.Empty;

    public int Seed { get; init; } = 1;

    /// <summary>Size of the screen in pixels.</summary>
    public Vector2 ScreenSize { get; init; } = new(1080, 1920);

    /// <summary>Where preferences and saved games lie; by default where the player keeps them.</summary>
    public Storage? Storage { get; init; }

    /// <summary>Asks somebody else what time it is. Without it the machine's own clock counts, and nobody is asked.</summary>
    public Func<Task<DateTime>>? AskTime { get; init; }

    /// <summary>Seconds of one physics step.</summary>
    public float PhysicsStep { get; init; } = 0.02f;
}

public sealed partial class Host : IDisposable
{
    /// <summary>After a stall the physics catches up by this many steps; the rest of the time is dropped.</summary>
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

    /// <summary>The host of this thread.</summary>
    public static Host Current
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get => _current ?? throw new InvalidOperationException("No host runs on this thread");
    }

    public static bool Exists => _current != null;

    public HostOptions Options { get; }

    public SeededRandom Random { get; }

    /// <summary>Size of the screen in pixels; the window changes it.</summary>
    public Vector2 ScreenSize { get; set; }

    /// <summary>Draws the frame, between the late updates and the end of the frame.</summary>
    public Action? Draw { get; set; }

    /// <summary>Every failure that left a callback, a routine or a task nobody awaits, as it was logged.</summary>
    public IReadOnlyList<string> Errors => _errors;

    internal ClockState Clock { get; }

    internal Lifecycle Lifecycle { get; }

    internal RoutineList Routines { get; }

    internal FrameTasks Tasks { get; }

    internal SceneList Scenes { get; }

    internal ResourceIndex Resources { get; }

    /// <summary>
    /// The one T of this host, made on first use. What other programs keep in static fields lives in such a store.
    /// </summary>
    public T Store<T>() where T : class, new()
    {
        if (_stores.TryGetValue(typeof(T), out object? store))
            return Unsafe.As<T>(store);
        var made = new T();
        _stores.Add(typeof(T), made);
        return made;
    }

    /// <summary>One whole frame. The order is part of how the game behaves: scripts and windows rely on it.</summary>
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
        Scenes.RemoveLeaving();
        Lifecycle.RemoveDestroyed();
    }

    /// <summary>Logs a failure that nobody else handles, and goes on.</summary>
    public void Report(Exception failure, string where)
    {
        string text = $"{where}: {failure}";
        _errors.Add(text);
        if (!ReferenceEquals(failure, _logged))
            Log.Error(text);
    }

    /// <summary>Logs a failure on its way to whoever handles it, who does not log it again.</summary>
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
        var physics = Store<Physics>();
        for (int i = 0; i < steps; i++)
        {
            Clock.PhysicsTime += Clock.PhysicsStep;
            Lifecycle.PhysicsStep();
            Store<Tweens>().Step(Clock.PhysicsStep, Clock.PhysicsStep, inPhysics: true);
            physics.Step(Clock.PhysicsStep);
        }
    }
}
