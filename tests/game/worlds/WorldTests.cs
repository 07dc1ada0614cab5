using Korvel.Autogen;
using Korvel.Content.Quill;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using quill;

namespace Korvel.Vosk.Tests;

public sealed class WorldTests : IDisposable
{
    const string Source = """
        func Good() { while true { Note("good"); yield } }
        func Bad() {
          yield
          var list: []int = []
          Note("bad")
          list.RemoveAt(3)
          Note("never")
        }
        func Short() { Note("short") }
        func Waits() { defer { Note("left") }; suspend() }
        func LeavesBadly() {
          defer { Note("also left") }
          defer { var list: []int = []; list.RemoveAt(3) }
          suspend()
        }
        func Ends() { DestroyWorld(MENU); Note("ended") }
        func Looks() { while true { if HasWorld(MENU) { Note("there") }; Make(MENU); yield } }
        func HandsOver(e: ecs.Entity) {
          var next = new ConfQuill
          next.module = "m"
          next.fn = "m.Good"
          StartScriptOnEntity(e, next, [])
          Note("over")
        }
        """;

    sealed class LoggingSystem(List<string> log, string name, Action? action = null) : EntitySystem
    {
        public override void Run()
        {
            log.Add(name);
            action?.Invoke();
        }

        public override void Destroy() => log.Add(name + " ends");
    }

    readonly Host _host = new();
    readonly List<string> _log = [];
    readonly EcsUniverse _worlds = new();

    public WorldTests()
    {
        var types = Registration.Register();
        types.ns.Define(new FuncSymbolNative(null, "Note", types.T("void"), (VM.Frame frame, ValStack stack, FuncArgsInfo _, ref BHS _) =>
        {
            var what = stack.Pop();
            _log.Add(what.str!);
            what.Release();
            return null;
        }, new FuncArgSymbol("what", types.T("string"))));
        var (modules, problems) = Compiler.Compile(types, [("m.quill", Source)]);
        Assert.Empty(problems);
        G.VM = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        G.ECS = _worlds;
    }

    public void Dispose() => _host.Dispose();

    EntityWorld Start(EnumWorld type, params EntitySystem[] systems) => _worlds.StartupWorld(type, new()
    {
        UpdateData = new(world =>
        {
            var list = new SystemList(world);
            foreach (var system in systems)
                list.Add(system);
            return list;
        }),
    });

    static Entity Run(EntityWorld world, string function)
    {
        var entity = world.NewEntity();
        entity.Get<ecs.RunScript>().script = new ConfQuill { module = "m", fn = "m." + function }.Start();
        return entity;
    }

    string Take()
    {
        string text = string.Join(", ", _log);
        _log.Clear();
        return text;
    }

    [Fact]
    public void An_error_ends_only_its_own_script_and_the_next_frame_is_complete()
    {
        var world = Start(EnumWorld.GAME, new ecs.UpdateScriptSystem(), new LoggingSystem(_log, "after"));
        Start(EnumWorld.LEVEL, new LoggingSystem(_log, "level"));
        Entity first = Run(world, "Good"), bad = Run(world, "Bad"), last = Run(world, "Good"), brief = Run(world, "Short");
        _worlds.Update();
        Assert.Equal("good, good, short, after, level", Take());
        Assert.False(brief.IsAlive);
        Assert.ThrowsAny<Exception>(_worlds.Update);
        Assert.Equal("good, bad", Take());
        Assert.True(first.IsAlive && !bad.IsAlive && last.IsAlive);
        _worlds.Update();
        Assert.Equal("good, good, after, level", Take());
    }

    [Fact]
    public void A_stopped_script_does_not_run_again_and_its_entity_can_be_kept()
    {
        var world = Start(EnumWorld.GAME, new ecs.UpdateScriptSystem());
        Entity stopped = Run(world, "Good"), kept = Run(world, "Short");
        kept.Add<ecs.ManualDestroyTag>();
        stopped.Get<ecs.RunScript>().force_stop = true;
        _worlds.Update();
        _worlds.Update();
        Assert.Equal("short", Take());
        Assert.True(!stopped.IsAlive && kept.IsAlive);
        Assert.True(ScriptNatives.IsRunScriptSuccess(kept));

        // An entity with a ManualDestroyTag survives the end of its script, so it can run another one.
        ScriptNatives.StartScriptOnEntity(kept, new ConfQuill { module = "m", fn = "m.Good" }, null!);
        Assert.False(ScriptNatives.IsRunScriptSuccess(kept));
        kept.Get<ecs.RunScript>().force_stop = true;
        _worlds.Update();
        Assert.True(kept.IsAlive);
        kept.Remove<ecs.ManualDestroyTag>();
        _worlds.Update();
        Assert.False(kept.IsAlive);
    }

    [Fact]
    public void A_new_script_on_an_entity_replaces_the_one_before()
    {
        var world = Start(EnumWorld.GAME, new ecs.UpdateScriptSystem());
        var entity = Run(world, "Waits");
        _worlds.Update();
        ScriptNatives.StartScriptOnEntity(entity, new ConfQuill { module = "m", fn = "m.Good" }, null!);
        Assert.Equal("left", Take());
        var own = world.NewEntity();
        own.Get<ecs.RunScript>().script = new ConfQuill { module = "m", fn = "m.HandsOver" }.Start(own.ToVal(G.VM));
        _worlds.Update();
        Assert.Equal("good, over", Take());
        _worlds.Update();
        Assert.Equal("good, good", Take());
    }

    [Fact]
    public void Destroying_a_world_ends_all_its_scripts_even_if_some_fail_while_they_end()
    {
        var world = Start(EnumWorld.LEVEL, new ecs.UpdateScriptSystem(), new LoggingSystem(_log, "rest"));
        string before = FramesAndFibers();
        foreach (string function in (string[])["Waits", "LeavesBadly", "LeavesBadly", "Waits"])
            Run(world, function);
        _worlds.Update();
        Take();
        _worlds.Destroy(EnumWorld.LEVEL);
        Assert.Equal("left, also left, also left, left, rest ends", Take());
        Assert.True(world.IsDestroyed);
        Assert.Single(_host.Errors);                // both scripts fail in the same way
        Assert.Equal(before, FramesAndFibers());

        static string FramesAndFibers() => string.Join(",", G.VM.PoolReport().Split(',')[3..5]);
    }

    [Fact]
    public void When_a_script_destroys_its_world_the_other_scripts_can_finish_their_frame()
    {
        var world = Start(EnumWorld.MENU, new ecs.UpdateScriptSystem());
        Run(world, "Looks");
        Run(world, "Ends");
        Run(world, "Looks");
        Run(world, "Looks");
        _worlds.Update();
        Assert.Equal("there, ended", Take());
        Assert.True(world.IsDestroyed && !_worlds.Has(EnumWorld.MENU));
    }

    [Fact]
    public void Worlds_can_be_created_and_destroyed_while_worlds_are_updated()
    {
        EntityWorld? level = null;
        Start(EnumWorld.GAME, new LoggingSystem(_log, "game", () =>
        {
            if (level == null)
                level = Start(EnumWorld.LEVEL, new LoggingSystem(_log, "level"), new LoggingSystem(_log, "level's end", () => _worlds.Destroy(EnumWorld.LEVEL)), new LoggingSystem(_log, "rest"));
        }));
        _worlds.Update();
        // A new world is updated in the same frame. A world that destroys itself still finishes its frame.
        Assert.Equal("game, level, level's end, rest, level ends, level's end ends, rest ends", Take());
        Assert.True(level!.IsDestroyed && !_worlds.Has(EnumWorld.LEVEL));
        _worlds.Update();
        Assert.Equal("game", Take());
        Assert.Equal(EnumWorld.GAME, _worlds.GetWorldTypeFrom(default));
        Assert.Throws<KeyNotFoundException>(() => _worlds.Destroy(EnumWorld.LEVEL));
        Assert.Throws<ArgumentException>(() => Start(EnumWorld.GAME));
        _worlds.Update();
        Assert.Equal("game", Take());
    }

    [Theory]
    [InlineData(EnumWorld.MENU)]
    [InlineData(EnumWorld.GAME)]
    public void When_a_world_is_destroyed_during_an_update_the_next_world_is_skipped(EnumWorld ending)
    {
        Start(EnumWorld.GAME, new LoggingSystem(_log, "game"));
        Start(EnumWorld.MENU, new LoggingSystem(_log, "menu", () => _worlds.Destroy(ending)));
        Start(EnumWorld.LEVEL, new LoggingSystem(_log, "level"));
        _worlds.Update();
        Assert.DoesNotContain("level", Take());
    }

    sealed class Loader : Levels.ILevelLoader
    {
        public int Unloads { get; private set; }

        public Task LoadLevelAsync(string path) => Task.CompletedTask;

        public Task UnloadLevelAsync()
        {
            Unloads++;
            return Task.CompletedTask;
        }
    }

    [Fact]
    public void Systems_get_the_shared_objects_of_their_world_and_can_unload_its_scene()
    {
        var loader = new Loader();
        _worlds.StartupWorld(EnumWorld.LEVEL, new()
        {
            UpdateData = new(world => new SystemList(world).Add(new SystemList(world).Add(new ecs.DestroyLevelSystem())), "something else", loader),
        });
        _worlds.Destroy(EnumWorld.LEVEL);
        Assert.Equal(1, loader.Unloads);
    }
}
