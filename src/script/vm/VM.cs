// The interpreter of Quill. A running script is a fiber, which continues whenever C# code calls Tick, usually once per frame.
// The objects for values, calls and fibers are reused, so running scripts allocate hardly any memory.
namespace quill;

/// <summary>The state of a running script or a coroutine.</summary>
public enum BHS
{
    NONE, SUCCESS, FAILURE, RUNNING,
}

public sealed partial class VM : INamedResolver
{
    /// <summary>Means "no upper limit" in a range of script addresses.</summary>
    internal const int STOP_IP = 2147483645;

    /// <summary>Bytes from the end of the code to the place where a script continues if a coroutine has failed.</summary>
    const int EXIT_OFFSET = 2;

    /// <summary>Limit for loop iterations and calls in one tick, to stop endless loops.</summary>
    const int MOST_TURNS = 100_000_000;

    /// <summary>Limit for blocks and scripts that run inside each other. Without it, the stack of C# could overflow.</summary>
    const int MOST_STRANDS = 64;

    /// <summary>Limit for nested calls. Deferred code may exceed it by MOST_CALLS_OF_DEFERRED.</summary>
    const int MOST_CALLS = 32, MOST_CALLS_OF_DEFERRED = 16;

    /// <summary>Code that only returns. A fiber needs it to run a native function, which has no script code.</summary>
    readonly Code return_code = new([(byte)Opcodes.ExitFrame], []);

    internal readonly Pool<Val> vals_pool = new();
    internal readonly Pool<ValList> vlsts_pool = new();
    internal readonly Pool<ValMap> vmaps_pool = new();
    readonly Pool<Frame> frames_pool = new();
    readonly Pool<Fiber> fibers_pool = new();
    readonly Pool<FuncPtr> fptrs_pool = new();

    /// <summary>Lists, maps and functions that are no longer used, but not yet back in their pools.</summary>
    readonly Stack<ValRefcounted> unheld = [];
    bool freeing;
    readonly List<FuncSymbolNative> natives;
    readonly Frame init_frame;
    readonly Dictionary<int, Fiber> fibers = [];
    int fibers_ids;

    /// <summary>Number of nested calls of Tick. It is above 1 while a native function runs another script.</summary>
    int ticking;

    /// <summary>How many loop iterations and calls are still allowed in the current tick: see MOST_TURNS.</summary>
    int turns_left;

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

    /// <summary>The null that all scripts share. Never change its content.</summary>
    public Val null_val { get; }

    /// <summary>Returns null_val and adds a reference to it, which the caller has to release.</summary>
    public Val Null
    {
        get
        {
            null_val.Retain();
            return null_val;
        }
    }

    /// <summary>Returns how many objects of each kind are in use. If the numbers keep growing, something does not release its values.</summary>
    public string PoolReport() =>
        $"values {vals_pool.miss - vals_pool.Free}, lists {vlsts_pool.miss - vlsts_pool.Free}, maps {vmaps_pool.miss - vmaps_pool.Free}, "
        + $"frames {frames_pool.miss - frames_pool.Free}, fibers {fibers_pool.miss - fibers_pool.Free}, functions {fptrs_pool.miss - fptrs_pool.Free}, "
        + $"waits {coro_pool.news - coro_pool.dels}";

    /// <summary>Returns a list, map or function to its pool. Nested lists are released in a loop, because recursion could overflow the stack.</summary>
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

    /// <summary>Creates a fiber that runs a function when Tick is called. Takes over the references to the arguments.</summary>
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

    /// <summary>Creates a fiber that runs a function value, such as a lambda. The results go to "origin_stack".</summary>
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

    /// <summary>Returns a function as a value. The caller has to release it.</summary>
    public FuncPtr MakeFuncPtr(in FuncAddr addr) => FuncPtr.New(this).Init(addr.module, addr.ip);

    public Fiber Start(FuncPtr? ptr, Frame origin, params ReadOnlySpan<Val> args) => Start(ptr, origin, origin._stack, args);

    /// <summary>Runs a fiber until it waits. Returns false if the fiber has ended. The caller must not use the fiber after that.</summary>
    public bool Tick(Fiber fiber)
    {
        if (fiber.IsStopped)
            return false;
        fiber.Retain();
        fiber.tick++;
        if (ticking == 0)
            turns_left = MOST_TURNS;
        ticking++;
        var outer = running;
        Exception? failure = null;
        fiber.IsInTick = true;
        try
        {
            fiber.status = Execute(fiber.exec);
        }
        catch (Exception caught) when (Locate(caught))
        {
            failure = caught;
            fiber.status = BHS.FAILURE;
            running = outer;
        }
        fiber.IsInTick = false;
        ticking--;
        bool runs = failure == null && fiber.status == BHS.RUNNING && !fiber.IsStopped;
        if (!runs)
            End(fiber, ref failure);
        fiber.Release();
        return failure == null ? runs : throw new Error(failure);
    }

    /// <summary>Stops a fiber and runs its deferred code. A fiber that stops itself ends when the current native function returns.</summary>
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

    /// <summary>Removes a fiber from the list that FindFiber searches. The fiber continues to run.</summary>
    public void Detach(Fiber fiber) => fibers.Remove(fiber.id);

    /// <summary>Cleans up a fiber, and releases the reference that Start has created.</summary>
    void End(Fiber fiber, ref Exception? failure)
    {
        bool owned = !fiber.IsStopped;
        fiber.IsStopped = true;
        // The deferred code gets its own limit for loops and calls, because an endless loop may have used up the old one.
        int left = turns_left;
        turns_left = MOST_TURNS;
        fiber.CleanUp(ref failure);
        turns_left = left;
        if (owned)
            fiber.Release();
    }

    static InvalidCastException NoFunction() => new("A function was expected, not null");

    static Exception TooDeep() => new($"Blocks and scripts are nested more than {MOST_STRANDS} deep");

    static Exception Endless() => new($"The script neither waits nor ends: more than {MOST_TURNS / 1_000_000} million loops and calls in one tick");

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
