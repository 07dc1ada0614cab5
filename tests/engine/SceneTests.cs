/*
 * Runs scenes, components, routines and cameras through a real Host and checks what they leave
 * behind. A test builds its host with NewHost before it makes objects, then advances time with
 * host.Step, where one call is one frame of 0.02 s. Components report back in two ways: Diary adds
 * lines to the static list Diary.Of, and Actor runs an action that the test has put into the
 * static table Actor.Deeds. Both outlive a single host, so the order of filling, reading and
 * clearing them matters.
 */
using System.Collections;
using System.Text;

namespace Korvel.Engine.Tests;

/// <summary>A component that runs an action of the test in OnCreated, and counts its updates.</summary>
public sealed class Actor : Component
{
    /// <summary>
    /// Maps the value of Deed to an action. OnCreated reads it while objects are being created, so
    /// a test fills it before it instantiates its template.
    /// </summary>
    public static readonly Dictionary<string, Action<Actor>> Deeds = [];

    [Authored] public string Deed = "";

    public int Updates;

    /// <summary>
    /// A Deed without an entry gives null, and the actor then does nothing when created. Exceptions
    /// of the action pass through to the engine, which the "fail" deed relies on.
    /// </summary>
    protected override void OnCreated() => Deeds.GetValueOrDefault(Deed)?.Invoke(this);

    protected override void OnUpdate() => Updates++;
}

public class SceneTests
{
    static Host NewHost(MemoryContent? content = null)
    {
        // The YAML texts name components such as Diary, so their assembly is registered before
        // anything is loaded.
        ComponentTypes.Add(typeof(Diary).Assembly);
        return new Host(new() { Content = content ?? new MemoryContent(), Storage = new Storage(Directory.CreateTempSubdirectory("vosk").FullName) });
    }

    /// <summary>Returns a scene with 20 groups of five objects. One object of each group is inactive.</summary>
    static string Hundred()
    {
        var text = new StringBuilder("children:\n");
        for (int group = 0; group < 20; group++)
        {
            text.Append($"- name: g{group}\n  components: [Diary]\n  children:\n");
            // For i = 3, the object is inactive. $g7 in a child of g7 refers to the group object
            // above it, which lets a test check where the reference points after copying.
            for (int i = 0; i < 4; i++)
                text.Append($"  - {{name: g{group}.{i}, active: {(i < 3 ? "true" : "false")}, components: [{{Diary: {{Target: $g{group}}}}}]}}\n");
        }
        return text.ToString();
    }

    [Fact]
    public void Objects_are_created_and_destroyed_with_their_scene()
    {
        using var host = NewHost(new MemoryContent { ["scenes/Yard.yaml"] = Hundred(), ["scenes/Sky.yaml"] = "children:\n- {name: sun, components: [Diary]}\n" });
        var yard = Scenes.Load("Yard");
        host.Step(0.02f);
        // The inactive fourth child writes nothing, which leaves 20 * 4 = 80 names, each parent
        // before its children. "created" and "enabled" alternate per object (160 lines), while
        // "first", "update" and "late" each pass through all 80 names (240 lines).
        string[] awake = [.. Enumerable.Range(0, 20).SelectMany(group => new[] { $"g{group}", $"g{group}.0", $"g{group}.1", $"g{group}.2" })];
        // All objects are created before the first update.
        Assert.Equal(
            [.. awake.SelectMany(name => new[] { $"{name} created", $"{name} enabled" }), .. awake.Select(name => $"{name} first"),
                .. awake.Select(name => $"{name} update"), .. awake.Select(name => $"{name} late")], Take());
        Assert.Equal("Yard", Scenes.Active.Name);
        // ChildCount includes inactive children: 20 roots * (1 + 4) = 100.
        Assert.Equal(100, yard.Scene!.Roots.Sum(root => 1 + root.Transform.ChildCount));

        var group = SceneObject.Find("g7")!;
        var copy = EngineObject.Instantiate(group);
        // Child 3 is the inactive one. Its Target has to be the copy and not g7, so references
        // inside the copied tree are redirected.
        Assert.Equal(copy.Transform, copy.Transform.GetChild(3).GetComponent<Diary>()!.Target);
        // Instantiate creates the objects without waiting for a frame: 4 active objects * 2 lines,
        // "created" and "enabled".
        Assert.Equal(8, Take().Length);
        EngineObject.DestroyNow(copy.Transform.GetChild(0));
        Assert.Equal(3, copy.Transform.ChildCount);
        Assert.Equal(["g7.0 disabled", "g7.0 destroyed"], Take());

        var sky = Scenes.Load("Assets/Scenes/Sky.yaml");
        host.Step(0.02f);
        // Loading a second scene adds it beside the first and does not make it the active one.
        Assert.Equal((2, "Yard"), (Scenes.Count, Scenes.Active.Name));
        var kept = new SceneObject("kept");
        EngineObject.Persist(kept);
        // Drops the lines written so far, so that the count below starts with the unloading.
        Take();

        // Unload destroys all objects of the scene in the next frame, even one that has lost its parent.
        var unloading = Scenes.Unload(yard.Scene);
        var orphan = group.Transform.GetChild(1);
        orphan.SetParent(null);
        Assert.True(orphan.IsAlive() && !unloading.IsCompleted);
        host.Step(0.02f);
        // The variables still hold references, so the comparison with null is true because the
        // engine treats destroyed objects as equal to null.
        Assert.True(orphan == null && copy == null && group == null && kept.IsAlive());
        string[] end = Take();
        // 80 active objects of Yard plus 3 of the copy, which lost g7.0 earlier. Inactive objects
        // write no line, and the persistent object has no Diary.
        Assert.Equal(83, end.Count(line => line.EndsWith(" destroyed")));
        Assert.Equal(83, end.Count(line => line.EndsWith(" disabled")));
        Assert.Equal("Sky", Scenes.Active.Name);
        host.Step(0.02f);
        Assert.Equal(["sun update", "sun late"], Take());
        Assert.True(unloading.IsCompletedSuccessfully);
        Assert.Equal(sky.Scene, Scenes.Loaded.Single());
        Assert.Empty(host.Errors);

        static string[] Take()
        {
            // Copies the lines before clearing the list, so each call returns what was written
            // since the previous one.
            string[] lines = [.. Diary.Of];
            Diary.Of.Clear();
            return lines;
        }
    }

    [Fact]
    public void A_scene_with_an_error_leaves_no_objects_behind()
    {
        using var host = NewHost(new MemoryContent { ["scenes/Half.yaml"] = "children:\n- {name: good, components: [Diary]}\n- {name: bad, components: [Missing]}\n" });
        var half = Scenes.Load("Half");
        var none = Scenes.Load("None");
        host.Step(0.02f);
        // A failed load does not throw here. It ends as done with a Failure, and the host also
        // records it, which gives two errors for two loads.
        Assert.True(half is { IsDone: true, Scene: null, Failure: ContentException } && none is { IsDone: true, Failure: ContentException });
        Assert.Equal(2, host.Errors.Count);
        Assert.Contains("Half.yaml:3: there is no component \"Missing\"", host.Errors[0]);
        Assert.Equal(0, Scenes.Count);
        // "good" is valid and stands before the faulty entry, yet neither the object nor a line of
        // its Diary may exist.
        Assert.Null(SceneObject.Find("good"));
        Assert.Empty(Diary.Of);
    }

    [Fact]
    public void Components_that_fail_or_destroy_themselves_while_they_are_created_do_not_disturb_others()
    {
        // Destroys just the Actor component, while the next deed destroys the object that carries
        // it.
        Actor.Deeds["leave"] = EngineObject.DestroyNow;
        Actor.Deeds["leave whole"] = actor => EngineObject.DestroyNow(actor.Object);
        Actor.Deeds["fail"] = _ => throw new InvalidOperationException("on purpose");
        // The index 99 is beyond the end and means the last place. The child thus moves while its
        // siblings are still being created.
        Actor.Deeds["go last"] = actor => actor.Transform.SiblingIndex = 99;
        using var host = NewHost(new MemoryContent
        {
            ["templates/Group.yaml"] = """
                components: [{Actor: {Deed: leave}}, Diary]
                children:
                - {name: a, components: [{Actor: {Deed: leave whole}}]}
                - {name: b, components: [{Actor: {Deed: go last}}, Diary]}
                - {name: c, components: [{Actor: {Deed: fail}}, Diary]}
                - {name: d, components: [Diary]}
                """,
        });
        var group = EngineObject.Instantiate(Resources.Load<SceneObject>("Group")!);
        // a has destroyed itself, and b has moved behind d.
        Assert.Equal(["c", "d", "b"], group.Transform.Select(child => child.Name));
        // Cutting 8 characters removes " enabled". The names are sorted because this check is
        // about who was enabled, not when. The Diary of c is among them although the Actor beside
        // it threw.
        Assert.Equal(["Group(Clone)", "b", "c", "d"], Diary.Of.Where(line => line.EndsWith(" enabled")).Select(line => line[..^8]).Order());
        Assert.Null(group.GetComponent<Actor>());
        host.Step(0.02f);
        Assert.Contains("on purpose", Assert.Single(host.Errors));
        Assert.Equal(1, group.Transform.GetChild(0).GetComponent<Actor>()!.Updates);     // a component is updated even if its OnCreated has failed
    }

    [Fact]
    public void Routines_and_tasks_that_wait_continue_in_a_later_frame()
    {
        using var host = NewHost();
        var log = new List<string>();
        var starter = new SceneObject().AddComponent<Starter>();
        starter.Start = () =>
        {
            // StartRoutine runs Outer up to its first yield before it returns, so "outer 1"
            // precedes "task 1".
            starter.StartRoutine(Outer(starter));
            Work().Forget();
        };
        // The last entry is due in frame 54: the wait of 1 s begins in frame 4 and takes 1 / 0.02
        // = 50 frames.
        for (int i = 0; i < 55; i++)
            host.Step(0.02f);
        // Each log entry ends with the number of the frame in which it was written.
        Assert.Equal(["outer 1", "task 1", "task 2", "null 2", "inner 4", "after inner 4", "second 54"], log);
        Assert.Empty(host.Errors);

        void Note(string what) => log.Add($"{what} {Clock.FrameCount}");

        async Task Work()
        {
            Note("task");
            await FrameTask.NextFrame();
            Note("task");
        }

        IEnumerator Outer(Component owner)
        {
            Note("outer");
            yield return null;
            Note("null");
            // The outer routine continues in the same frame in which the inner one ends, frame 4,
            // because WaitFrames(2) began in frame 2.
            yield return owner.StartRoutine(Inner());
            Note("after inner");
            yield return new WaitSeconds(1);
            Note("second");
        }

        IEnumerator Inner()
        {
            yield return new WaitFrames(2);
            Note("inner");
        }
    }

    [Fact]
    public void A_routine_that_deactivates_its_own_object_ends()
    {
        using var host = NewHost();
        var first = new SceneObject("first").AddComponent<Actor>();
        var second = new SceneObject("second").AddComponent<Actor>();
        int ends = 0, beyond = 0;
        var routine = first.StartRoutine(Off(first, 0));
        second.StartRoutine(Off(second, 1));
        host.Step(0.02f);
        // Activating the objects again must not revive their routines, which the next step would
        // show in beyond.
        first.Object.SetActive(true);
        second.Object.SetActive(true);
        host.Step(0.02f);
        Assert.Equal((2, 0, false), (ends, beyond, routine.IsRunning));
        Assert.Throws<InvalidOperationException>(() => { first.Object.SetActive(false); first.StartRoutine(Off(first, 0)); });

        IEnumerator Off(Component owner, int frames)
        {
            // An iterator suspended inside try reaches finally when it is resumed to its end or
            // disposed. With beyond at 0, the two ends prove that the engine disposed both
            // routines.
            try
            {
                if (frames > 0)
                    yield return new WaitFrames(frames);
                owner.Object.SetActive(false);
                yield return null;
                beyond++;
            }
            finally
            {
                ends++;
            }
        }
    }

    [Fact]
    public void A_destroyed_main_camera_is_not_used_again()
    {
        using var host = NewHost();
        var camera = new SceneObject("camera");
        camera.SetActive(false);
        camera.AddComponent<Camera>().IsMain = true;
        camera.SetActive(true);
        camera.SetActive(false);
        camera.SetActive(true);
        Assert.NotNull(Camera.Main);
        EngineObject.DestroyNow(camera);
        // Assert.Null compares the plain reference, so Camera.Main has to return a real null and
        // not a destroyed camera.
        Assert.Null(Camera.Main);
    }

    [Fact]
    public void Updating_ten_thousand_components_allocates_no_memory()
    {
        using var host = NewHost();
        var actors = new Actor[10_000];
        for (int i = 0; i < actors.Length; i++)
            actors[i] = new SceneObject().AddComponent<Actor>();
        // These frames let one-time allocations happen before the measurement. The counter covers
        // the current thread alone.
        for (int i = 0; i < 3; i++)
            host.Step(0.02f);
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 10; i++)
            host.Step(0.02f);
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - before);
        // 3 + 10 = 13 updates show that the components really ran while nothing was allocated.
        Assert.All(actors, actor => Assert.Equal(13, actor.Updates));
    }

    /// <summary>Runs an action once, in the next update.</summary>
    sealed class Starter : Component
    {
        public Action? Start;

        protected override void OnUpdate()
        {
            // Start is cleared after the call, so an action that sets Start again while it runs
            // would lose the new value.
            Start?.Invoke();
            Start = null;
        }
    }
}
