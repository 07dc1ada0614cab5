namespace quill;

public sealed partial class VM
{
    /// <summary>A function or block that is running. It ends when the script reaches an address outside the range from min_ip to max_ip.</summary>
    /// <param name="defer_support">The object that keeps the "defer" blocks, or null if the frame keeps them.</param>
    internal readonly record struct Region(Frame frame, IDeferSupport? defer_support, int min_ip, int max_ip)
    {
        public bool Contains(int ip) => ip >= min_ip && ip <= max_ip;
    }

    /// <summary>The state of running code: its address, its stack and its open calls. Each fiber and each parallel branch has one.</summary>
    public sealed class ExecState
    {
        internal int ip;
        internal Coroutine? coroutine;
        internal readonly FixedStack<Region> regions = new(MOST_CALLS + MOST_CALLS_OF_DEFERRED);
        internal readonly FixedStack<Frame> frames = new(256);

        /// <summary>The stack that the running code uses for arguments and results.</summary>
        public ValStack stack = null!;

        /// <summary>The state of the code around this block. Null if this is not the state of a block, but of a whole script.</summary>
        internal ExecState? outer;

        /// <summary>The nesting depth: 1 for a script, 2 for a block in it, and so on.</summary>
        internal int depth;

        /// <summary>Cancels what the code is waiting for, then ends its newest calls.</summary>
        /// <param name="calls">Number of older calls that stay open.</param>
        internal void Leave(Frame frame, int calls, ref Exception? failure)
        {
            if (coroutine is { } waiting)
            {
                coroutine = null;
                CoroutinePool.Del(frame, this, waiting, ref failure);
            }
            while (frames.Count > calls)
            {
                var called = frames.Peek();
                DeferBlock.ExitScope(called.Defers, this, ref failure);
                frames.Dec();
                called.Release();
                if (regions.Count > 0)
                    regions.Dec();          // makes room for the deferred code of the other calls
            }
        }
    }

    /// <summary>A running script.</summary>
    public sealed class Fiber
    {
        internal readonly VM vm;
        internal readonly ExecState exec = new();
        internal BHS status;

        /// <summary>Number of "defer" blocks that are running. They have to finish even if the script was stopped.</summary>
        internal int deferring;
        int refs;

        Fiber(VM vm) => this.vm = vm;

        public int id { get; internal set; }

        /// <summary>Number of ticks since the fiber began.</summary>
        public int tick { get; internal set; }

        /// <summary>The result of the last tick.</summary>
        public BHS Status => status;

        /// <summary>The results of the function that the fiber has run. Read them before you start another fiber: it may overwrite them.</summary>
        public FixedStack<Val> result { get; } = new(32);

        /// <summary>True if the fiber was stopped or has ended by itself.</summary>
        public bool IsStopped { get; internal set; }

        public bool IsInTick { get; internal set; }

        internal Frame frame0 => exec.frames[0];

        /// <summary>Returns the calls that led to the place where the fiber runs or waits, as text. Helps to find out why a script does not continue.</summary>
        public string GetStackTrace()
        {
            var calls = new List<TraceItem>();
            GetStackTrace(calls);
            return Error.ToString(calls);
        }

        /// <summary>Adds the calls that led to the place where the fiber runs or waits, the innermost first.</summary>
        public void GetStackTrace(List<TraceItem> info) => info.AddRange(GetCalls(Innermost()));

        internal static Fiber New(VM vm)
        {
            var pool = vm.fibers_pool;
            if (pool.TryPop(out var fiber))
            {
                pool.hits++;
                if (fiber.refs != -1)
                    throw new Exception("Expected to be released, refs " + fiber.refs);
            }
            else
            {
                pool.miss++;
                fiber = new Fiber(vm);
            }
            while (fiber.result.Count > 0)
                fiber.result.Pop().Release();
            fiber.refs = 1;
            fiber.IsStopped = false;
            fiber.status = BHS.NONE;
            var first = Frame.New(vm);
            first.fb = fiber;
            fiber.exec.frames.Push(first);
            return fiber;
        }

        public void Retain()
        {
            if (refs < 0)
                throw new Exception("Invalid state(-1)");
            refs++;
        }

        public void Release()
        {
            if (refs <= 0)
                throw new Exception(refs == 0 ? "Double free(0)" : "Invalid state(-1)");
            if (--refs > 0)
                return;
            Exception? failure = null;
            if (!IsStopped)
            {
                IsStopped = true;
                CleanUp(ref failure);
            }
            refs = -1;
            vm.fibers.Remove(id);
            vm.fibers_pool.Push(this);
            if (failure != null)
                throw new Error(failure);
        }

        /// <summary>Ends all calls of the fiber, the innermost first, and runs their deferred code.</summary>
        internal void CleanUp(ref Exception? failure)
        {
            var outer = vm.running;
            vm.running = exec;
            exec.Leave(exec.regions.Count > 0 ? exec.regions.Peek().frame : frame0, 1, ref failure);
            var returned = frame0._stack;
            for (int i = 0; i < returned.Count; i++)
                result.Push(returned[i]);
            returned.Resize(0);
            exec.Leave(frame0, 0, ref failure);
            exec.regions.Resize(0);
            tick = 0;
            vm.running = outer;
        }

        /// <summary>Returns the state of the innermost block in which the fiber runs or waits. Branches of "paral" that wait do not count.</summary>
        ExecState Innermost()
        {
            for (var strand = vm.running; strand != null; strand = strand.outer)
                if (strand == exec)
                    return vm.running!;
            var innermost = exec;
            while (innermost.coroutine is StrandBlock block)
                innermost = block.exec;
            return innermost;
        }
    }

    /// <summary>A call of a function, with its variables and its stack.</summary>
    public sealed class Frame : IDeferSupport
    {
        const int MAX_LOCALS = 64, MAX_STACK = 32;

        public readonly VM vm;
        internal readonly FixedStack<Val> locals = new(MAX_LOCALS);
        internal readonly ValStack _stack = new(MAX_STACK);
        internal Fiber fb = null!;
        internal CompiledModule? module;
        internal Code code = null!;
        internal int start_ip, return_ip, refs;

        /// <summary>The index of the step with which the caller continues, or -1 if the step has to be found by its address.</summary>
        internal int return_step;
        internal ValStack origin_stack = null!;
        List<DeferBlock>? defers;

        internal List<DeferBlock>? Defers => defers;

        internal Frame(VM vm) => this.vm = vm;

        internal bool IsReleased => refs < 0;

        internal static Frame New(VM vm)
        {
            var pool = vm.frames_pool;
            if (pool.TryPop(out var frame))
                pool.hits++;
            else
            {
                pool.miss++;
                frame = new Frame(vm);
            }
            frame.refs = 1;
            return frame;
        }

        /// <summary>Prepares the frame for a function in the same module as its caller.</summary>
        internal void Init(Frame origin, ValStack origin_stack, int start_ip) =>
            Init(origin.fb, origin_stack, origin.module, origin.code, start_ip);

        internal void Init(Fiber fb, ValStack origin_stack, CompiledModule module, int start_ip) =>
            Init(fb, origin_stack, module, module.Code, start_ip);

        internal void Init(Fiber fb, ValStack origin_stack, CompiledModule? module, Code code, int start_ip)
        {
            // Usually these fields already have the right values, and comparing references is faster than writing them.
            if (this.fb != fb)
                this.fb = fb;
            if (this.origin_stack != origin_stack)
                this.origin_stack = origin_stack;
            if (this.code != code)
            {
                this.module = module;
                this.code = code;
            }
            this.start_ip = start_ip;
            return_ip = return_step = -1;
        }

        public void RegisterDefer(DeferBlock block) => (defers ??= []).Add(block);

        internal void ExitScope(ExecState exec)
        {
            if (defers is { Count: > 0 })
                DeferBlock.ExitScope(defers, exec);
        }

        internal void Release()
        {
            if (refs <= 0)
                throw new Exception(refs == 0 ? "Double free(0)" : "Invalid state(-1)");
            if (--refs > 0)
                return;
            refs = -1;
            var variables = locals.storage.AsSpan(0, locals.head);
            for (int i = variables.Length - 1; i >= 0; i--)
                if (variables[i] is { } value)
                {
                    variables[i] = null!;
                    value.Release();
                }
            locals.head = 0;
            while (_stack.head > 0)
                _stack.Pop().Release();
            defers?.Clear();
            vm.frames_pool.Push(this);
        }
    }

    /// <summary>A function as a value: a script function with the variables that it has captured, or a native function.</summary>
    public sealed class FuncPtr : ValRefcounted
    {
        internal readonly FixedStack<Val> upvals = new(64);

        FuncPtr(VM vm) : base(vm) { }

        public CompiledModule? module { get; private set; }

        public int func_ip { get; private set; } = -1;

        public FuncSymbolNative? native { get; private set; }

        internal static FuncPtr New(VM vm)
        {
            var pool = vm.fptrs_pool;
            if (pool.TryPop(out var ptr))
                pool.hits++;
            else
            {
                pool.miss++;
                ptr = new FuncPtr(vm);
            }
            ptr._refs = 1;
            return ptr;
        }

        internal FuncPtr Init(CompiledModule? module, int ip)
        {
            this.module = module;
            func_ip = ip;
            native = null;
            return this;
        }

        internal FuncPtr Init(FuncSymbolNative native)
        {
            module = null;
            func_ip = -1;
            this.native = native;
            return this;
        }

        /// <summary>Creates the frame for a call of this function. The variables that the function has captured come first.</summary>
        internal Frame MakeFrame(VM vm, Frame origin, ValStack origin_stack)
        {
            var frame = Frame.New(vm);
            if (module != null)
                frame.Init(origin.fb, origin_stack, module, func_ip);
            else
                frame.Init(origin, origin_stack, func_ip);
            for (int i = 0; i < upvals.Count; i++)
                if (upvals[i] is { } captured)
                {
                    frame.locals.Resize(i + 1);
                    captured.Retain();
                    frame.locals[i] = captured;
                }
            return frame;
        }

        protected internal override void Del()
        {
            module = null;
            func_ip = -1;
            native = null;
            for (int i = upvals.Count - 1; i >= 0; i--)
                upvals[i]?.Release();
            upvals.Clear();
            vm.fptrs_pool.Push(this);
        }

        public override string ToString() => $"(FPTR refs:{_refs},upvals:{upvals.Count} {GetHashCode()})";
    }
}
