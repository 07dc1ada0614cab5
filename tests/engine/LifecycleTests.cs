using System.Collections;

namespace Korvel.Engine.Tests;

[AuthoredRecord]
public struct Link
{
    [Authored] public int Length;
    [Authored] public Transform? To;
}

public sealed class Diary : Component
{
    [Authored] public Link Link;
    [Authored] public string Label = "";
    [Authored] public Transform? Target;
    [Authored] public List<SceneObject> Friends = [];

    public static List<string> Of => Host.Current.Store<List<string>>();

    void Note(string what) => Of.Add($"{(Label == "" ? Name : Label)} {what}");

    protected override void OnCreated() => Note("created");
    protected override void OnEnabled() => Note("enabled");
    protected override void OnFirstRun() => Note("first");
    protected override void OnUpdate() => Note("update");
    protected override void OnLateUpdate() => Note("late");
    protected override void OnDisabled() => Note("disabled");
    protected override void OnDestroyed() => Note("destroyed");
}

/// <summary>Destroys itself, or its object, as soon as it is disabled.</summary>
public sealed class Farewell : Component
{
    public bool TakesObject, AtOnce;
    public int Destroyed;

    protected override void OnDisabled()
    {
        EngineObject subject = TakesObject ? Object : this;
        if (AtOnce)
            DestroyNow(subject);
        else
            Destroy(subject);
    }

    protected override void OnDestroyed() => Destroyed++;
}

/// <summary>Adds up the time of all physics steps.</summary>
public sealed class StepCounter : Component
{
    public float Scaled, Unscaled;

    protected override void OnPhysicsStep() => (Scaled, Unscaled) = (Scaled + Clock.DeltaTime, Unscaled + Clock.UnscaledDeltaTime);
}

public class LifecycleTests
{
    static Host NewHost(MemoryContent? content = null)
    {
        ComponentTypes.Add(typeof(Diary).Assembly);
        return new Host(new() { Content = content ?? new MemoryContent(), Storage = new Storage(Directory.CreateTempSubdirectory("vosk").FullName) });
    }

    static string Take()
    {
        string text = string.Join(", ", Diary.Of);
        Diary.Of.Clear();
        return text;
    }

    [Fact]
    public void Components_get_their_callbacks_in_the_right_order()
    {
        using var host = NewHost();
        var subject = new SceneObject("a");
        subject.AddComponent<Diary>();
        Assert.Equal("a created, a enabled", Take());
        host.Step(0.1f);
        Assert.Equal("a first, a update, a late", Take());
        subject.SetActive(false);
        host.Step(0.1f);
        subject.SetActive(true);
        Assert.Equal("a disabled, a enabled", Take());

        var reference = subject.GetComponent<Diary>()!;
        EngineObject.Destroy(subject);
        Assert.True(reference != null && reference.IsAlive());
        host.Step(0.1f);
        Assert.Equal("a update, a late, a disabled, a destroyed", Take());
        Assert.True(subject == null && reference == null && !reference.IsAlive());
        Assert.Empty(host.Errors);
    }

    [Theory]
    [InlineData(true, true)]
    [InlineData(true, false)]
    [InlineData(false, true)]
    [InlineData(false, false)]
    public void A_component_that_destroys_itself_when_it_is_disabled_is_destroyed_only_once(bool takesObject, bool atOnce)
    {
        for (int how = 0; how < 5; how++)
            End(takesObject, atOnce, how);
    }

    static void End(bool takesObject, bool atOnce, int how)
    {
        using var host = NewHost();
        SceneObject above = new("above"), subject = new("a");
        subject.Transform.SetParent(above.Transform);
        var farewell = subject.AddComponent<Farewell>();
        var other = subject.AddComponent<Diary>();
        (farewell.TakesObject, farewell.AtOnce) = (takesObject, atOnce);
        host.Step(0.1f);
        if (how == 0)
            subject.SetActive(false);
        else if (how == 1)
            EngineObject.DestroyNow(subject);
        else if (how == 2)
            EngineObject.Destroy(subject);
        else if (how == 3)
            EngineObject.DestroyNow(above);
        else
            EngineObject.DestroyNow(farewell);
        host.Step(0.1f);
        host.Step(0.1f);
        Assert.Equal((1, false), (farewell.Destroyed, farewell.IsAlive()));
        bool keepsObject = how is 0 or 4 && !takesObject;
        Assert.Equal(keepsObject, other.IsAlive());
        Assert.Empty(host.Errors);
    }

    [Fact]
    public void References_in_a_copy_of_a_template_lead_to_objects_of_the_same_copy()
    {
        var content = new MemoryContent
        {
            ["templates/Inner.yaml"] = "name: Inner\ncomponents:\n- Diary: {Label: inner, Target: $Leaf, Link: {Length: 2, To: $Leaf}}\nchildren:\n- name: Leaf\n",
            ["templates/Outer.yaml"] = """
                position: [1, 2, 3]
                components:
                - Diary: {Label: outer, Friends: [$A/Leaf, $B]}
                children:
                - {name: A, use: Inner, components: [{Diary: {Label: changed}}]}
                - {name: B, active: false, components: [Diary]}
                """,
            ["scenes/Yard.yaml"] = "children:\n- {name: One, use: Outer}\n- name: Two\n",
        };
        using var host = NewHost(content);
        var template = Resources.Load<Diary>("Outer")!;
        Assert.Empty(Diary.Of);
        var copy = EngineObject.Instantiate(template);
        Assert.Equal("outer created, outer enabled, changed created, changed enabled", Take());
        Assert.Equal("Outer(Clone)", copy.Name);
        Assert.Equal(new Vector3(1, 2, 3), copy.Transform.Position);
        Assert.Same(copy.Transform.Find("A/Leaf")!.Object, copy.Friends[0]);
        Assert.Same(copy.Transform.Find("A/Leaf"), copy.Transform.Find("A")!.GetComponent<Diary>()!.Target);
        Assert.NotSame(template.Friends[0], copy.Friends[0]);
        var link = copy.Transform.Find("A")!.GetComponent<Diary>()!.Link;
        Assert.Equal((2, copy.Transform.Find("A/Leaf")), (link.Length, link.To));

        var load = Scenes.Load("Yard");
        Assert.False(load.IsDone);
        host.Step(0.1f);
        Assert.Equal("Assets/Scenes/Yard.yaml", load.Scene!.Path);
        Assert.NotNull(SceneObject.Find("Two"));
        Scenes.Active = load.Scene;
        var born = new SceneObject("born");
        var unloading = Scenes.Unload(load.Scene);
        host.Step(0.1f);
        host.Step(0.1f);
        Assert.True(unloading.IsCompleted && born == null && SceneObject.Find("Two") == null && copy.IsAlive());
    }

    [Theory]
    [InlineData("components: [Missing]", "T.yaml:1", "no component \"Missing\"")]
    [InlineData("components:\n- Diary: {Nope: 1}", "T.yaml:2", "no field \"Nope\"")]
    [InlineData("components:\n- Diary: {Target: $Far/Away}", "T.yaml:2", "no object \"Far/Away\"")]
    [InlineData("use: T", "circle", "T.yaml -> templates/T.yaml")]
    [InlineData("use: U", "T.yaml:1", "no template \"U\"")]
    [InlineData("position: [1, x, 2]", "T.yaml:1", "\"x\" is no number")]
    [InlineData("name: T\ntag: Nobody", "T.yaml:2", "no tag Nobody")]
    [InlineData("components:\n- Diary: {}\n  Label: lost", "T.yaml:2", "a component was expected")]
    [InlineData("components:\n- Diary: 5", "T.yaml:2", "names with values were expected")]
    [InlineData("components:\n- Diary: {Target: '@Nothing'}", "T.yaml:2", "no Transform \"Nothing\"")]
    [InlineData("name: [1", "T.yaml:", "this [ is never closed")]
    public void Errors_in_templates_name_the_file_the_line_and_the_reason(string yaml, string where, string what)
    {
        using var host = NewHost(new MemoryContent { ["templates/T.yaml"] = yaml });
        var error = Assert.Throws<ContentException>(() => Resources.Load<SceneObject>("T"));
        Assert.Contains(where, error.Message);
        Assert.Contains(what, error.Message);
    }

    [Theory]
    [InlineData(20)]
    [InlineData(144)]
    public void The_frame_time_in_physics_steps_does_not_depend_on_the_frame_rate(int frameRate)
    {
        using var host = NewHost();
        var counter = new SceneObject("a").AddComponent<StepCounter>();
        Clock.Scale = 0.5f;
        for (int i = 0; i < frameRate * 4; i++)
            host.Step(1f / frameRate);
        Assert.Equal(2, counter.Scaled, 0.05f);
        Assert.Equal(4, counter.Unscaled, 0.1f);
        Assert.Equal(0.5f / frameRate, Clock.DeltaTime, 0.0001f);
    }

    [Fact]
    public void Routines_and_tasks_can_wait_and_routines_end_when_their_object_is_deactivated()
    {
        using var host = NewHost();
        var owner = new SceneObject().AddComponent<Diary>();
        var steps = new List<int>();
        owner.StartRoutine(Count());
        Assert.Equal([0], steps);
        host.Step(0.1f);
        host.Step(0.1f);
        Assert.Equal([0, 1], steps);
        host.Step(0.45f);
        host.Step(0.1f);
        Assert.Equal([0, 1, 2, 3], steps);
        owner.Object.SetActive(false);
        host.Step(0.1f);
        owner.Object.SetActive(true);
        host.Step(0.1f);
        Assert.Equal([0, 1, 2, 3], steps);

        int frame = -1;
        var task = Work();
        host.Step(0.2f);
        Assert.False(task.IsCompleted);
        host.Step(0.2f);
        Assert.True(task.IsCompleted);
        Assert.Equal(Clock.FrameCount, frame);

        async Task Work()
        {
            await FrameTask.Delay(300);
            frame = Clock.FrameCount;
        }

        IEnumerator Count()
        {
            steps.Add(0);
            yield return new WaitFrames(1);
            steps.Add(1);
            yield return new WaitSeconds(0.5f);
            steps.Add(2);
            yield return Inner();
            while (true)
                yield return null;
        }

        IEnumerator Inner()
        {
            yield return null;
            steps.Add(3);
        }
    }
}
