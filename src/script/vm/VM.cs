// The interpreter of Quill. A fiber is one running script; the machine never runs one by itself: whoever started it ticks
// it. All objects that a running script needs come from pools, so in the steady state nothing is allocated.
namespace quill;

/// <summary>How an instruction, a coroutine or a tick ended.</summary>
public enum BHS
{
    NONE, SUCCESS, FAILURE, RUNNING,
}

public sealed partial class VM : INamedResolver
{
    /// <summary>The highest address that still counts as running.</summary>
    internal const int STOP_IP = 2147483645;

    /// <summary>Every module ends with ExitFrame; Return goes to that byte.</summary>
    const int EXIT_OFFSET = 2;

    /// <summary>
    /// How often scripts may jump back or call in one tick. No work of a frame comes near it; a loop without end does. Turns are
    /// counted and not timed, so that it happens at the same place on every machine.
    /// </summary>
    const int MOST_TURNS = 100_000_000;

    /// <summary>How many strands may run in each other: each takes some of the program's own stack.</summary>
    const int MOST_STRANDS = 64;

    /// <summary>How many calls may run in each other, and how many more when deferred code cleans up behind them.</summary>
    const int MOST_CALLS = 32, MOST_CALLS_OF_DEFERRED = 16;

    /// <summary>Code of the frame under a native function that was started as a fiber.</summary>
    readonly Code return_code = new([(byte)Opcodes.ExitFrame], []);

    internal readonly Pool<Val> vals_pool = new();
    internal readonly Pool<ValList> vlsts_pool = new();
    internal readonly Pool<ValMap> vmaps_pool = new();
    readonly Pool<Frame> frames_pool = new();
    readonly Pool<Fiber> fibers_pool = new();
    readonly Pool<FuncPtr> fptrs_pool = new();

    /// <summary>Lists, maps and functions that nobody holds any more, on their way back to the pools.</summary>
    readonly Stack<ValRefcounted> unheld = [];
    bool freeing;
    readonly List<FuncSymbolNative> natives;
    readonly Frame init_frame;
    readonly Dictionary<int, Fiber> fibers = [];
    int fibers_ids;

    /// <summary>How many ticks run in each other: a script may run others to their end.</summary>
    int ticking;

    /// <summary>How often the outermost of them may still jump back or call.</summary>
    int turns_left;

    /// <summary>The strand that runs now, the innermost.</summary>
    internal ExecState? running;

    public VM(Types? types, IModuleLoader loader)
    {
        this.types = types ?? new Types();
        this.loader = loader;
        natives = this.types.nfunc_index.index;
        init_frame = new Frame(this);
        null_val = Val.New(this);
        null_val.SetObj(null, Types.Any);
    }

    public Types types { get; }

    public IModuleLoader loader { get; }

    public CoroutinePool coro_pool { get; } = new();

    /// <summary>The shared null; the machine's own reference to it is never dropped. Nobody may write into it.</summary>
    public Val null_val { get; }

    /// <summary>The shared null with one more reference, which the receiver releases.</summary>
    public Val Null
    {
        get
        {
            null_val.Retain();
            return null_val;
        }
    }

    /// <summary>What the pools have made and not got back, by name; a game at rest holds only what its variables hold.</summary>
    public string PoolReport() =>
        $"values {vals_pool.miss - vals_pool.Free}, lists {vlsts_pool.miss - vlsts_pool.Free}, maps {vmaps_pool.miss - vmaps_pool.Free}, "
        + $"frames {frames_pool.miss - frames_pool.Free}, fibers {fibers_pool.miss - fibers_pool.Free}, functions {fptrs_pool.miss - fptrs_pool.Free}, "
        + $"waits {coro_pool.news - coro_pool.dels}";

    /// <summary>One after the other, however long the chain of lists that hold each other.</summary>
    internal void Free(ValRefcounted released)
    {
        unheld.Push(released);
        if (freeing)
            return;
        freeing = true;
        try
        {
            while (unheld.TryPop(out var next))
                next.Del();
        }
        finally
        {
            freeing = false;
        }
    }

    public void InitDefaultVal(IType? type, Val value)
    {
        if (type == Types.Int)
            value.SetNum(0);
        else if (type == Types.Float)
            value.SetFlt(0);
        else if (type == Types.String)
            value.SetStr("");
        else if (type == Types.Bool)
            value.SetBool(false);
        else
            value.type = type;
    }

    public Val MakeDefaultVal(IType? type)
    {
        var value = Val.New(this);
        InitDefaultVal(type, value);
        return value;
    }

    public readonly record struct FuncAddr(CompiledModule module, FuncSymbolScript fs, int ip);

    /// <summary>
    /// A fiber that begins at a function. It takes over the references on the arguments; no instruction has run yet. The
    /// caller holds the one reference on the fiber, which is used up when a tick returns false.
    /// </summary>
    public Fiber Start(in FuncAddr addr, FuncArgsInfo info, params ReadOnlySpan<Val> args)
    {
        var fiber = Register(Fiber.New(this));
        var frame = Frame.New(this);
        frame.Init(fiber, fiber.frame0._stack, addr.module, addr.ip);
        for (int i = args.Length - 1; i >= 0; i--)
            frame._stack.Push(args[i]);
        frame._stack.Push(Val.NewInt(this, info.bits));
        Attach(fiber, frame);
        return fiber;
    }

    /// <summary>A fiber that begins at a function value; what it returns goes to the caller's stack.</summary>
    public Fiber Start(FuncPtr? ptr, Frame origin, ValStack origin_stack, params ReadOnlySpan<Val> args)
    {
        if (ptr == null)
            throw NoFunction();
        var fiber = Register(Fiber.New(this));
        if (ptr.native == null)
        {
            var frame = ptr.MakeFrame(this, origin, origin_stack);
            for (int i = args.Length - 1; i >= 0; i--)
                frame._stack.Push(args[i]);
            Attach(fiber, frame);
            frame._stack.Push(Val.NewInt(this, args.Length));
            return fiber;
        }
        var carrier = Frame.New(this);
        carrier.Init(fiber, origin_stack, null, return_code, 0);
        Attach(fiber, carrier);
        for (int i = 0; i < args.Length; i++)
            origin_stack.Push(args[i]);
        try
        {
            fiber.exec.coroutine = ptr.native.cb(origin, origin_stack, new((uint)args.Length), ref fiber.status);
        }
        catch
        {
            Stop(fiber);
            throw;
        }
        if (fiber.exec.coroutine != null)
            fiber.exec.ip = -1;
        return fiber;
    }

    /// <summary>A function value; the caller owns its one reference.</summary>
    public FuncPtr MakeFuncPtr(in FuncAddr addr) => FuncPtr.New(this).Init(addr.module, addr.ip);

    public Fiber Start(FuncPtr? ptr, Frame origin, params ReadOnlySpan<Val> args) => Start(ptr, origin, origin._stack, args);

    /// <summary>Runs the fiber until it waits. False when it has ended; the owner's reference is then gone.</summary>
    public bool Tick(Fiber fiber)
    {
        if (fiber.IsStopped)
            return false;
        fiber.Retain();
        fiber.tick++;
        if (ticking++ == 0)
            turns_left = MOST_TURNS;
        var outer = running;
        Exception? failure = null;
        fiber.IsInTick = true;
        try
        {
            fiber.status = Execute(fiber.exec);
        }
        catch (Exception caught) when (Locate(caught))
        {
            (failure, fiber.status, running) = (caught, BHS.FAILURE, outer);
        }
        fiber.IsInTick = false;
        ticking--;
        bool runs = failure == null && fiber.status == BHS.RUNNING && !fiber.IsStopped;
        if (!runs)
            End(fiber, ref failure);
        fiber.Release();
        return failure == null ? runs : throw new Error(failure);
    }

    /// <summary>Ends it, and what it has deferred runs at once. A fiber that stops itself goes on to its next call first.</summary>
    public void Stop(Fiber fiber)
    {
        if (fiber.IsStopped)
            return;
        if (fiber.IsInTick)
        {
            fiber.IsStopped = true;
            fiber.Release();
            return;
        }
        Exception? failure = null;
        End(fiber, ref failure);
        if (failure != null)
            throw new Error(failure);
    }

    public void Stop(int id)
    {
        if (FindFiber(id) is { } fiber)
            Stop(fiber);
    }

    public Fiber? FindFiber(int id) => fibers.GetValueOrDefault(id);

    /// <summary>The machine no longer finds it by its id.</summary>
    public void Detach(Fiber fiber) => fibers.Remove(fiber.id);

    /// <summary>Cleans up, also while others hold the fiber, and uses up its owner's reference.</summary>
    void End(Fiber fiber, ref Exception? failure)
    {
        bool owned = !fiber.IsStopped;
        fiber.IsStopped = true;
        // A script that has used up its turns may still clean up.
        int left = turns_left;
        turns_left = MOST_TURNS;
        fiber.CleanUp(ref failure);
        turns_left = left;
        if (owned)
            fiber.Release();
    }

    static InvalidCastException NoFunction() => new("A function was expected, not null");

    static Exception TooDeep() => new($"Blocks and scripts run more than {MOST_STRANDS} others in each other");

    static Exception Endless() => new($"Neither waits nor ends: more than {MOST_TURNS / 1_000_000} million loops and calls in one tick");

    Fiber Register(Fiber fiber)
    {
        fiber.id = ++fibers_ids;
        fibers.Add(fiber.id, fiber);
        return fiber;
    }

    static void Attach(Fiber fiber, Frame frame)
    {
        frame.fb = fiber;
        fiber.exec.ip = frame.start_ip;
        fiber.exec.frames.Push(frame);
        fiber.exec.regions.Push(new(frame, frame, -1, STOP_IP));
        fiber.exec.stack = frame._stack;
    }
}
