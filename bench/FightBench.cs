// Measures a frame of a large fight, without drawing. A frame must take less than 2 ms, and must not allocate.
using System.Numerics;
using BenchmarkDotNet.Attributes;
using BenchmarkDotNet.Configs;
using BenchmarkDotNet.Jobs;
using BenchmarkDotNet.Toolchains.InProcess.Emit;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk;

namespace Korvel.Bench;

[MemoryDiagnoser, Config(typeof(Falls))]
public class FightBench : WorldsBench
{
    const int Limp = 12, Projectiles = 20, Frames = 100;

    /// <summary>Makes the benchmark run its setup method, Fall, before each measured call.</summary>
    sealed class Falls : ManualConfig
    {
        public Falls() => AddJob(Job.ShortRun.WithInvocationCount(1).WithUnrollFactor(1).WithToolchain(InProcessEmitToolchain.Instance));
    }

    readonly UnitModelController[] _fallen;

    public FightBench() : base(30)
    {
        var ground = new SceneObject("Ground") { Layer = Layers.IndexOf("Ground") };
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.AddComponent<BoxCollider>().Size = new(200, 1, 200);
        _fallen = [.. new FilterQuery().With<ecs.UnitView>().ToList(G.ECS!.Get(EnumWorld.LEVEL).World).Take(Limp).Select(unit => unit.Get<ecs.UnitView>().Model!)];
        for (int i = 0; i < Projectiles; i++)
        {
            var shot = new SceneObject("Projectile");
            shot.Transform.Position = new(i, 30, 0);
            shot.AddComponent<RaySensor>();
            shot.AddComponent<ProjectileMover>().SetForce(new(0, 0, 18));
        }
    }

    [IterationSetup]
    public void Fall()
    {
        foreach (var body in _fallen)
        {
            body.Revive();
            body.Death(new() { Force = new Vector3(0, 0, -4), NoAnim = true });
        }
        for (int i = 0; i < 10; i++)
            _host.Step(1 / 60f);
    }

    [Benchmark(OperationsPerInvoke = Frames)]
    public void FightFrame()
    {
        for (int i = 0; i < Frames; i++)
            _host.Step(1 / 60f);
    }
}
