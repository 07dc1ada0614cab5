// Measures a frame of a crowded level, without drawing. A frame must not allocate.
using System.Numerics;
using BenchmarkDotNet.Attributes;
using BenchmarkDotNet.Configs;
using BenchmarkDotNet.Jobs;
using BenchmarkDotNet.Toolchains.InProcess.Emit;
using Korvel.Autogen;
using Korvel.Config;
using Korvel.Content.Quill;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Logs;
using Korvel.Vosk;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Bench;

[MemoryDiagnoser, Config(typeof(Short))]
public class WorldsBench
{
    const int Waiting = 450, Busy = 50;

    const string Scripts = """
        func Waiting(self: Entity) { while true { Wait(0.5) } }
        func Busy(self: Entity) {
          var far = 0
          while true {
            if Health_IsAlive(self) && Vector3_Distance(TRS_pos(self), Vector3_zero()) > 10 { far += 1 }
            yield
          }
        }
        """;

    sealed class Short : ManualConfig
    {
        public Short() => AddJob(Job.ShortRun.WithToolchain(InProcessEmitToolchain.Instance));
    }

    protected readonly Host _host;

    public WorldsBench() : this(100) { }

    protected WorldsBench(int units)
    {
        Log.Sink = (_, _) => { };
        G.AddComponentTypes();
        var content = FolderContent.OfGame();
        _host = new Host(new() { Content = content, Storage = new Storage(Directory.CreateTempSubdirectory("bench").FullName) });
        new SceneObject("Time").AddComponent<TimeService>();
        G.Configs = new Configs(AutogenBundle.createById, AutogenBundle.id2type);
        G.Configs.Load(Platform.ReadResourceBytes("ext_config/configs/packed_bundle", strict: true)!);
        var types = Registration.Register();
        var (modules, problems) = Compiler.Compile(types, [("bench.quill", Scripts)]);
        if (problems.Count > 0)
            throw new InvalidOperationException(string.Join("\n", problems));
        G.VM = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        G.Character = new Character();
        UI.Init();
        CameraManager.Init();
        G.ECS = new EcsUniverse();
        G.ECS.StartupWorld(EnumWorld.GAME, new WorldData());
        LevelNatives.CreateLevelWorld();
        new SceneObject("Game").AddComponent<Worlds>();

        var skin = G.Configs.Get<ProtoUnit>("@units/gunner");
        (skin.script, skin.states) = (Script("Waiting"), []);
        var proto = G.Configs.Get<ProtoCharacter>("@characters/gunner");
        var world = G.ECS.Get(EnumWorld.LEVEL).World;
        Entity unit = default;
        for (int i = 0; i < units; i++)
        {
            var post = new SceneObject().Transform;
            post.Position = new Vector3(i % 10 * 3, 0, i / 10 * 3);
            unit = UnitNatives.SpawnUnitByStats(proto, 1, post, EnumParty.EVIL);
        }
        for (int i = 0; i < Waiting - units + Busy; i++)
            world.NewEntity().Get<ecs.RunScript>().script = Script(i < Busy ? "Busy" : "Waiting").Start(unit.ToVal(G.VM));
        for (int i = 0; i < 300; i++)
            _host.Step(1 / 60f);
        int scripts = new FilterQuery().With<ecs.RunScript>().In(world).Count;
        if (_host.Errors.Count > 0 || scripts != Waiting + Busy)
            throw new InvalidOperationException($"{scripts} scripts run; {string.Join("\n", _host.Errors.Take(3))}");
    }

    static ConfQuill Script(string name) => new() { module = "bench", fn = "bench." + name };

    [Benchmark]
    public void Frame() => _host.Step(1 / 60f);

    sealed class Worlds : Component
    {
        protected override void OnUpdate() => G.ECS!.Update();

        protected override void OnPhysicsStep() => G.ECS!.FixedUpdate();

        protected override void OnLateUpdate() => G.ECS!.LateUpdate();
    }
}
