// Functions with which scripts start other scripts, change states and exchange events.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class ScriptNatives
{
    /// <summary>Starts a function that runs in parallel to its caller. Returns the entity that runs it.</summary>
    public static Entity Start(VM.Frame frame, VM.FuncPtr fn, EnumWorld world = EnumWorld.LEVEL) =>
        Start(frame, fn, world, static _ => { });

    /// <summary>Starts a function that runs in every physics step instead of every frame.</summary>
    public static Entity StartFixedUpdate(VM.Frame frame, VM.FuncPtr fn, EnumWorld world = EnumWorld.LEVEL) =>
        Start(frame, fn, world, static entity => entity.Add<ecs.FixedUpdateTag>());

    /// <summary>Runs a script function from the design data and returns its result. The function must not wait.</summary>
    public static Val ExecuteConfQuill(VM vm, ConfQuill? fn, ValList args, bool has_return)
    {
        if (fn == null)
            return Val.New(vm);
        var fiber = fn.Execute(Copy(args));
        try
        {
            return has_return ? fiber.result.Pop() : Val.New(vm);
        }
        finally
        {
            fiber.Release();
        }
    }

    /// <summary>Resets the variables of all scripts that are not in the list.</summary>
    public static void ForgetAllBut(VM vm, ValList scripts)
    {
        var kept = Enumerable.Range(0, scripts.Count).Select(i => scripts[i].str).ToHashSet();
        foreach (var module in vm.Modules)
            if (!kept.Remove(module.name))
                vm.Renew(module);
        if (kept.Count > 0)
            throw new ArgumentException($"there is no script {string.Join(", ", kept)}");
    }

    public static bool ScriptIsEmpty(ConfQuill fn) => QuillExtensions.IsEmpty(fn);

    public static Coroutine StartRunScriptCoroutine(VM vm, ConfQuill script, ValList args) =>
        CoroutinePool.New<ScriptWait>(vm).For(script.Start(Copy(args)));

    public static void StartScriptOnEntity(Entity entity, ConfQuill? script, ValList args)
    {
        if (script != null)
            entity.Get<ecs.RunScript>().Start(script.Start(Copy(args)));
    }

    public static Val GetLevelScript(VM vm, ConfQuill script) => Val.NewObj(vm, Script.GetFuncPtr(script), Types.Any);

    public static ConfBase GetConfByID(uint id) => G.Configs.Get<ConfBase>(id);

    public static ConfBase GetConfByStr(string str) => G.Configs.Get<ConfBase>(str);

    /// <summary>Whether the entity's last script has succeeded. Only for entities with ManualDestroyTag.</summary>
    public static bool IsRunScriptSuccess(Entity entity) => RunOf(entity).status == BHS.SUCCESS;

    /// <summary>Removes and returns the first result of the entity's last script.</summary>
    public static Val GetRunScriptResult(Entity entity)
    {
        if (RunOf(entity).results is not { Count: > 0 } results)
            throw new InvalidOperationException("GetRunScriptResult: the script has left no result, or it has been taken");
        var result = results[0];
        results.RemoveAt(0);
        return result;
    }

    /// <summary>Changes the state of a unit, if it has a state with this name.</summary>
    public static void State_Set(VM.Frame frame, Entity entity, string name) => StateOf(entity).Set(frame, name);

    public static void State_SetScript(VM.Frame frame, Entity entity, string name, ConfQuill script) =>
        StateOf(entity).SetScript(frame, name, script);

    public static void State_AddOrReplaceStateFuncPtr(Entity entity, string name, VM.FuncPtr script)
    {
        script.Retain();
        StateOf(entity).AddOrReplaceStateFuncPtr(name, script);
    }

    public static Coroutine WaitGameEvent(VM vm, string name, VM.FuncPtr callback) =>
        CoroutinePool.New<GameEventWait>(vm).For(name, callback);

    public static void MakeGameEvent(VM vm, string name, ValList args)
    {
        var copy = ValList.New(vm);
        copy.CopyFrom(args);
        GameEventsService.MakeEvent(name, copy);
    }

    /// <summary>Returns the values that a script has stored on an entity for other scripts.</summary>
    /// <param name="v">Values that replace the stored ones, or null to change nothing.</param>
    public static Val GameEventData_args(VM vm, Entity e, ValList? v = null)
    {
        ref var data = ref e.Get<ecs.GameEventData>();
        if (v != null)
        {
            data.OnRemoved();
            data.Values = ValList.New(vm);
            data.Values.CopyFrom(v);
        }
        var copy = ValList.New(vm);
        if (data.Values is { } values)
            copy.CopyFrom(values);
        return Val.NewObj(vm, copy, Types.Array);
    }

    public static void MakeTaskEvent(EnumGoalsType name, uint amount = 1) => GameEventsService.MakeTaskEvent(name, amount, 0);

    static Entity Start(VM.Frame frame, VM.FuncPtr? fn, EnumWorld type, Action<Entity> mark)
    {
        if (fn == null)
            throw new InvalidCastException("A function was expected, not null");
        var worlds = G.ECS!;
        if (!worlds.Has(type) || worlds.IsInDestroying(type))
        {
            if (worlds.Has(type))
                Log.Info($"World dying: {type}");
            else
                Log.Error($"Hasn't world  + {type}");
            return default;
        }
        var entity = worlds.Get(type).World.NewEntity();
        mark(entity);
        fn.Retain();
        entity.Get<ecs.RunScript>().script = Script.Request(frame, fn);
        return entity;
    }

    static ecs.RunScript RunOf(Entity entity)
    {
        ScriptValue.Require(entity);
        if (!entity.TryGet(out ecs.RunScript run) || run is { script: null, results: null })
            throw new InvalidOperationException($"{entity} has run no script");
        return run;
    }

    /// <summary>Copies arguments for a script function, because the function releases them.</summary>
    static Val[] Copy(ValList? args)
    {
        if (args == null || args.Count == 0)
            return [];
        var copies = new Val[args.Count];
        for (int i = 0; i < copies.Length; i++)
            copies[i] = args[i].CloneValue();
        return copies;
    }

    /// <summary>Returns the unit's State component, and adds one if there is none.</summary>
    static ref ecs.State StateOf(Entity entity)
    {
        ref var state = ref entity.Get<ecs.State>();
        state.owner = entity;
        return ref state;
    }

    /// <summary>Runs another script and waits for its result.</summary>
    sealed class ScriptWait : Coroutine
    {
        VM.Fiber? _fiber;

        public ScriptWait For(VM.Fiber fiber)
        {
            _fiber = fiber;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            var fiber = _fiber!;
            _fiber = null;                      // stays null if the script throws an error
            fiber.Retain();
            try
            {
                if (frame.vm.Tick(fiber))
                {
                    _fiber = fiber;
                    status = BHS.RUNNING;
                    return;
                }
                exec.stack.Push(fiber.result.Count > 0 ? fiber.result.Pop() : Val.New(frame.vm));
            }
            finally
            {
                fiber.Release();
            }
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            if (_fiber is { } abandoned)
                frame.vm.Stop(abandoned);
            _fiber = null;
        }
    }

    /// <summary>Waits for a game event with a certain name, and passes its values to a script function.</summary>
    sealed class GameEventWait : Coroutine
    {
        Entity _request;
        VM.FuncPtr? _callback;

        public GameEventWait For(string name, VM.FuncPtr callback)
        {
            callback.Retain();
            _callback = callback;
            _request = Worlds.Get(EnumWorld.GAME).NewEntity();
            _request.Set(new ecs.GameEventRequest { name = name });
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (!_request.Has<ecs.DoneTag>())
            {
                status = BHS.RUNNING;
                return;
            }
            var lists = _request.Get<ecs.GameEventRequest>().args!;
            while (lists.Count > 0)
            {
                var list = lists[0];
                lists.RemoveAt(0);
                ScriptCallback.Run(frame, _callback!, Val.NewObj(frame.vm, list, Types.Array));
            }
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            _callback?.Release();
            _request.Destroy();
            (_callback, _request) = (null, default);
        }
    }
}
