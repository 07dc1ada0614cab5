// Measures what the engine does in every frame. None of it may allocate.
using System.Numerics;
using BenchmarkDotNet.Attributes;
using BenchmarkDotNet.Configs;
using BenchmarkDotNet.Jobs;
using BenchmarkDotNet.Toolchains.InProcess.Emit;
using Korvel.Engine;
using Korvel.Engine.Entities;

namespace Korvel.Bench;

[MemoryDiagnoser, Config(typeof(Short))]
public class EngineBench
{
    const int Components = 10_000, Entities = 100_000, Elements = 2000, ChangedElements = 50;

    sealed class Short : ManualConfig
    {
        public Short() => AddJob(Job.ShortRun.WithToolchain(InProcessEmitToolchain.Instance));
    }

    struct Spot { public float X; }

    struct Speed { public float X; }

    sealed class Turning : Component
    {
        public float Angle;

        protected override void OnUpdate() => Angle += Clock.DeltaTime;
    }

    readonly List<RectTransform> _elements = [];
    readonly Counter _painter = new();
    Canvas _canvas = null!;
    Host _host = null!;
    Filter _moving = null!;
    Entity[] _entities = [];
    int _frame;

    [GlobalSetup(Target = nameof(UpdateComponents))]
    public void MakeComponents()
    {
        _host = new Host();
        for (int i = 0; i < Components; i++)
            new SceneObject().AddComponent<Turning>();
        _host.Step(0.02f);
    }

    [GlobalSetup(Targets = [nameof(WalkFilter), nameof(GetComponents)])]
    public void MakeEntities()
    {
        _host = new Host();
        var world = new EntityWorld();
        _entities = new Entity[Entities];
        for (int i = 0; i < Entities; i++)
        {
            _entities[i] = world.NewEntity();
            _entities[i].Get<Spot>();
            _entities[i].Get<Speed>().X = i;
        }
        _moving = new FilterQuery().With<Spot>().With<Speed>().In(world);
    }

    [GlobalSetup(Target = nameof(FrameOfCanvas))]
    public void MakeCanvas()
    {
        _host = new Host(new()
        {
            Content = new MemoryContent
            {
                ["templates/Canvas.yaml"] = "rect: {}\ncomponents: [Canvas]",
                ["templates/Element.yaml"] = "rect: {anchor: [0, 0, 1, 1], size: [-4, -4]}\ncomponents: [Image]",
            },
        });
        _canvas = EngineObject.Instantiate(Resources.Load<Canvas>("Canvas")!);
        var template = Resources.Load<Image>("Element")!;
        for (int i = 0; i < Elements; i++)
            _elements.Add(EngineObject.Instantiate(template, i % 10 == 0 ? _canvas.Transform : _elements[i / 10 * 10]).Rect);
        _host.Draw = () => _canvas.Draw(_painter);
        _host.Step(0.02f);
    }

    [GlobalCleanup]
    public void End() => _host.Dispose();

    [Benchmark]
    public void UpdateComponents() => _host.Step(0.02f);

    [Benchmark]
    public float WalkFilter()
    {
        float sum = 0;
        foreach (var entity in _moving)
            sum += entity.Get<Spot>().X += entity.Get<Speed>().X;
        return sum;
    }

    [Benchmark(OperationsPerInvoke = Entities)]
    public float GetComponents()
    {
        float sum = 0;
        foreach (var entity in _entities)
            sum += entity.Get<Speed>().X;
        return sum;
    }

    [Benchmark]
    public int FrameOfCanvas()
    {
        _frame++;
        for (int i = 0; i < ChangedElements; i++)
            _elements[i * (Elements / ChangedElements)].AnchoredPosition = new Vector2(_frame % 100, i);
        _host.Step(0.02f);
        return _painter.Boxes;
    }

    /// <summary>Counts the boxes instead of drawing them, because drawing needs a window.</summary>
    sealed class Counter : ICanvasPainter
    {
        public int Boxes { get; private set; }
        public Matrix3x2 Matrix { get; set; }
        public float Strength { get; set; }
        public void Box(float x, float y, float width, float height, in Shade shade, float cut, float border, Color line, float soft) => Boxes++;
        public void Wash(float x, float y, float width, float height, in Shade shade) { }
        public void Ring(float x, float y, float radius, float thickness, Color color, float part) { }
        public void Icon(string name, float x, float y, float height, Color sign, float part) { }
        public float AspectOf(string name) => 1;
        public void Text(ReadOnlySpan<char> text, float x, float y, float size, in Shade shade, float outline, Color line, float spacing, float soft, float lean) { }
        public void Picture(RenderTexture source, float width, float height) { }
        public void BeginClip(RectTransform area) { }
        public void EndClip() { }
        public void BeginMove(Vector3 way, float scale, Vector3 center) { }
        public void EndMove() { }
    }
}
