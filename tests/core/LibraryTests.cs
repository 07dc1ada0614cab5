using Korvel.Engine;
using Korvel.Logs;
using Korvel.Util;
using Ease = Korvel.Vosk.Core.EasingFunction.Ease;

namespace Korvel.Vosk.Core.Tests;

public sealed class LibraryTests : IDisposable
{
    readonly Host _host = new();

    public void Dispose() => _host.Dispose();

    static Transform Tree(string name, params Transform[] children)
    {
        var made = new SceneObject(name).Transform;
        foreach (var child in children)
            child.SetParent(made);
        return made;
    }

    [Fact]
    public void A_shuffle_with_a_seed_moves_every_element_and_does_not_affect_other_random_numbers()
    {
        ulong before = Dice.State;
        int next = Dice.Int(0, 1 << 30);
        Dice.State = before;
        int[] list = [.. Enumerable.Range(0, 20)], again = [.. list], other = [.. list];
        list.Shuffle(7);
        again.Shuffle(7);
        other.Shuffle(8);
        Assert.Equal(list, again);
        Assert.NotEqual(list, other);
        Assert.Equal(Enumerable.Range(0, 20), list.Order());
        Assert.All(list, (item, index) => Assert.NotEqual(index, item));
        Assert.Equal(next, Dice.Int(0, 1 << 30));
        string[] two = ["a", "b"];
        two.Shuffle();
        Assert.Equal(["b", "a"], two);
    }

    [Fact]
    public void Random_numbers_are_evenly_distributed_between_their_bounds()
    {
        int[] counts = new int[6];
        float least = 1, most = 0;
        for (int i = 0; i < 60_000; i++)
        {
            counts[Dice.Int(-3, 3) + 3]++;
            float part = Dice.Float();
            (least, most) = (MathF.Min(least, part), MathF.Max(most, part));
        }
        Assert.All(counts, count => Assert.InRange(count, 9_500, 10_500));
        Assert.True(least is >= 0 and < 0.001f && most is > 0.999f and <= 1);
        Assert.Equal(5, Dice.Int(5, 5));
    }

    [Theory]
    [InlineData(-1, 3, 2)]
    [InlineData(7, 3, 1)]
    [InlineData(3, 3, 0)]
    [InlineData(-5, 4, 3)]
    public void An_index_beyond_an_end_continues_at_the_other_end(int index, int count, int wanted) => Assert.Equal(wanted, new int[count].GetLoopedIndex(index));

    [Fact]
    public void Helpers_find_objects_by_name_and_change_objects_with_their_children()
    {
        Transform leaf = Tree("Leaf"), first = Tree("Door", leaf), second = Tree("Door", Tree("Lock"));
        var root = Tree("Root", Tree("Wall", Tree("Deep")), first, second);
        Assert.Same(first, root.FindRecursive("Door"));
        Assert.Null(second.FindRecursive("Door"));
        Assert.Same(root, root.GetChildRecursive("Root"));
        Assert.Null(leaf.GetChildRecursive("Leaf"));
        Assert.Equal("Root/Door/Leaf", leaf.GetFullPath());
        Assert.Equal("", leaf.GetPathWhile(_ => false));
        Assert.True(leaf.Object.BelongsTo(root.Object) && !root.Object.BelongsTo(leaf.Object));
        Assert.Contains("Child not found Gate", Assert.ThrowsAny<Exception>(() => root.GetChild("Gate")).Message);
        Assert.Contains("Root/Door must have component Camera", Assert.ThrowsAny<Exception>(() => first.Object.AsComponent<Camera>()).Message);

        root.Object.SelectChild("Door");
        Assert.Equal([false, true, true], root.Select(child => child.Object.ActiveSelf));
        second.Object.Layer = 3;
        root.Object.SetLayerRecursive(5, 3);
        Assert.Equal((5, 5, 3, 0), (root.Object.Layer, leaf.Object.Layer, second.Object.Layer, second.GetChild(0).Object.Layer));
        var list = Extensions.RequestComponentsList<Transform>();
        Assert.NotSame(list, Extensions.RequestComponentsList<Transform>());
        root.GetComponentsRecursive(list);
        Assert.Equal(7, list.Count);
        Extensions.ReleaseComponentsList(list);
        Assert.Same(list, Extensions.RequestComponentsList<Transform>());
        Assert.Empty(list);
    }

    [Theory]
    [InlineData("Enemy (Clone)", "Enemy")]
    [InlineData("Big Crate (2)", "BigCrate")]
    [InlineData("Tree(Clone)(Clone)", "Tree")]
    [InlineData("Plain", "Plain")]
    public void Cleared_names_have_no_spaces_and_no_endings_of_copies(string before, string after)
    {
        var subject = Tree(before);
        subject.ClearName();
        Assert.Equal(after, subject.Name);
    }

    [Theory]
    [InlineData("0.4.5", true, 0, 4, 5)]
    [InlineData("1.2", true, 1, 2, 0)]
    [InlineData("1.2.3.4", false, 0, 0, 0)]
    [InlineData("1.x", false, 1, 0, 0)]
    [InlineData(null, false, 0, 0, 0)]
    public void Version_numbers_are_read_from_text(string? text, bool can, int major, int minor, int patch) =>
        Assert.Equal((can, major, minor, patch), (text.ExtractVersion(out int maj, out int min, out int pat), maj, min, pat));

    [Fact]
    public void Helpers_format_lists_and_read_texts_amounts_and_addresses()
    {
        Assert.Equal("1, <null>, a", new object?[] { 1, null, "a" }.Trace());
        Assert.Equal("<empty list>", Array.Empty<int>().Trace());
        Assert.Equal("a: 1, b: 2", new Dictionary<string, int> { ["a"] = 1, ["b"] = 2 }.Trace());
        Assert.Equal("[1,2,3]", ((System.Collections.IList)new[] { 1, 2, 3 }).GetString());
        Assert.Equal("a\tä", @"a\t\u00e4".Unescape());
        var errors = new List<string>();
        Log.OnError = errors.Add;
        Assert.Equal("???", "end\\".Unescape());
        Log.OnError = null;
        Assert.Single(errors);
        Assert.Equal(-1234, "-1,234.9".ParseStockAmount());
        Assert.Equal("https://a.b/c?x=1%202&z=3", "https://a.b/c?x=1+2&y=5&z=3#part".RemoveQueryStringByKey("y"));
        Assert.Equal("https://a.b/c", "https://a.b/c?y=5".RemoveQueryStringByKey("y"));
        Assert.Equal("levels_game_levels_0", new Autogen.ConfLevel { strid = "@levels/game_levels_0" }.GetSceneName());
    }

    [Fact]
    public void Helpers_convert_bits_times_colors_and_vectors()
    {
        long mask = 0;
        mask.MaskSet(40, true);
        mask.MaskSet(63, true);
        mask.MaskSet(63, false);
        Assert.True(mask == 1L << 40 && mask.MaskIsSet(40) && !mask.MaskIsSet(8));
        Assert.Equal(0x80000000, 0u.BitSet(31, true));
        Assert.Equal(new DateTime(1970, 1, 2, 0, 0, 0, 500), 86400.5.ToDateTimeUTC());
        Assert.Equal(86400.5, 86400.5.ToDateTime().ToStamp());
        Assert.False(Extensions.UnixEpoch.IsValid());
        Assert.True(Extensions.UnixEpoch.AddTicks(1).IsValid());
        Assert.Equal(0.164326f, 0.AsColor().B, 1e-5f);
        Assert.Equal((0.75f, 0f, 0.070755f), (1.AsColor().R, 1.AsColor().G, MathF.Round(1.AsColor().B, 6)));
        Assert.Equal(new(0.6f, 0.8f, 0), new Vector3(3, 7, 4).NormalizeXZ());
        Assert.True(Vector3.Distance(-Vector3.UnitZ, Vector3.UnitX.RotateY(90)) < 1e-5f);
        Assert.True(Vector3.Distance(Vector3.UnitZ, Vector3.UnitY.RotateX(90)) < 1e-5f);
        Assert.True(Assert.Throws<IOException>(Extensions.SimulateStorageFullException).IsStorageFullException());
        Assert.True(new Vector3(float.NegativeInfinity).IsEmpty() && !new Vector3(float.NegativeInfinity, 0, 0).IsEmpty());
    }

    [Fact]
    public void The_point_where_a_pursuer_meets_a_moving_target_is_calculated()
    {
        Assert.Equal(5, MathHelper.TimeForCatchUpToThePoint(new(10, 0, 0), Vector3.UnitX, 0, Vector3.Zero, 2), 4);
        Assert.False(MathHelper.CanCatchUpToThePoint(new(10, 0, 0), Vector3.UnitX, 3, Vector3.Zero, 2));
        Assert.True(MathHelper.CanCatchUpToThePoint(new(10, 0, 0), Vector3.UnitZ, 3, Vector3.Zero, 5, out Vector3 point));
        Assert.Equal(point.Length() / 5, (point - new Vector3(10, 0, 0)).Length() / 3, 3);
        // The pursuer can meet the target after 2 or after 3.3 seconds. The function returns the shorter time.
        Assert.Equal(2, MathHelper.TimeForCatchUpToThePoint(Vector3.Zero, Vector3.UnitX, 4, new(10, 0, 0), 1), 4);
        Assert.Equal(new(2, 0, 0), MathHelper.NearestPointInLineSegment(new(5, 3, 0), Vector3.Zero, new(2, 0, 0)));
        Assert.Equal(new(-5, 0, 0), MathHelper.NearestPointInRay(new(-5, 3, 0), Vector3.Zero, new(2, 0, 0)));
        Assert.False(MathHelper.HasPerpendicularToLine(new(1, 0, 0), Vector3.One, Vector3.One));
    }

    [Theory]
    [InlineData(Ease.EaseOutBack, 0.5f, 1.0876975f)]
    [InlineData(Ease.EaseInBack, 0.5f, -0.0876975f)]
    [InlineData(Ease.EaseOutBounce, 0.5f, 0.765625f)]
    [InlineData(Ease.EaseInBounce, 0.5f, 0.234375f)]
    [InlineData(Ease.EaseInElastic, 0.75f, 0.0883883f)]
    [InlineData(Ease.EaseInOutElastic, 0.3f, -0.015625f)]
    [InlineData(Ease.EaseInOutElastic, 0.5f, 0.5f)]
    [InlineData(Ease.EaseInExpo, 0, 1 / 1024f)]
    [InlineData(Ease.EaseInOutExpo, 1, 1 - 1 / 2048f)]
    [InlineData(Ease.EaseInQuad, 1.3f, 1.69f)]
    [InlineData(Ease.Spring, 1.3f, 1)]
    [InlineData((Ease)40, 0.3f, 0.3f)]
    public void Easing_curves_have_the_right_values(Ease ease, float time, float value) =>
        Assert.Equal(value, EasingFunction.EvaluateFunctionNormalized(time, ease), 1e-5f);

    [Fact]
    public void The_derivatives_of_easing_curves_match_their_slopes()
    {
        foreach (var ease in Enum.GetValues<Ease>())
            foreach (float time in new[] { 0.13f, 0.31f, 0.57f, 0.83f })
            {
                var curve = EasingFunction.GetEasingFunction(ease)!;
                float measured = (curve(2, 5, time + 0.002f) - curve(2, 5, time - 0.002f)) / 0.004f;
                float derivative = EasingFunction.GetEasingFunctionDerivative(ease)!(2, 5, time);
                Assert.True(MathF.Abs(measured - derivative) < 0.02f + MathF.Abs(derivative) * 0.02f, $"{ease} at {time}: the derivative is {derivative}, but the slope is {measured}");
            }
        Assert.Null(EasingFunction.GetEasingFunction((Ease)32));
        Assert.Equal(1, EasingFunction.EaseInOutQuadD(0, 1, 0.25f), 1e-5f);
        Assert.Equal(0.75f, EasingFunction.Linear(0, 3, 0.25f), 1e-5f);
    }

    [Fact]
    public void A_tween_routine_reports_its_progress_once_per_frame_and_ends_at_1()
    {
        var progress = new List<float>();
        Tree("runner").StartRoutine(TweenRoutine.Run(1, progress.Add));
        for (int i = 0; i < 6; i++)
            _host.Step(0.25f);
        Assert.Equal([0, 0, 0.25f, 0.5f, 0.75f, 1], progress.Count == 5 ? [0, .. progress] : progress);
    }

    class Base
    {
        protected int _shared = 1;

        public virtual int Size => _shared;
    }

    sealed class Derived : Base
    {
        new readonly int _shared = 2;

        public int Other => _shared;
    }

    [Fact]
    public void Members_are_found_by_name_and_those_of_base_classes_first()
    {
        var subject = new Derived();
        Assert.Equal([typeof(Base), typeof(Derived)], subject.GetAllFields(_ => true).Select(field => field.DeclaringType));
        Assert.Equal(1, ReflectionUtility.GetField(subject, "_shared")!.GetValue(subject));
        Assert.Null(ReflectionUtility.GetField(subject, "_Shared"));
        Assert.Equal(2, ReflectionUtility.GetProperty(subject, "Other")!.GetValue(subject));
        Assert.NotNull(ReflectionUtility.GetMethod(subject, "MemberwiseClone"));
    }

    [Fact]
    public void An_animation_event_stays_in_the_list_for_a_full_tick()
    {
        var events = new SceneObject("Body").AddComponent<AnimEvents>();
        events.AnimationEventListener("step");
        events.Tick();
        events.AnimationEventListener("shot");
        Assert.Equal(["step", "shot"], events.list!);
        events.Tick();
        Assert.Equal(["shot"], events.list!);
        events.Tick();
        Assert.Empty(events.list!);
        events.Destroy();
        events.AnimationEventListener("step");
        events.Tick();
        Assert.Null(events.list);
    }

    [Fact]
    public void The_log_on_the_screen_shows_messages_and_tracked_values()
    {
        var log = new SceneObject("Log").AddComponent<LogGUI>();
        int shots = 1;
        log.Log("wave ");
        log.Log(2);
        log.Log(null);
        log.Track("time", new ValueWrapper<float>(() => 0.5f, _ => { }));
        log.Track("shots", new ValueWrapper<int>(() => shots, value => shots = value));
        shots = 3;
        Assert.Equal(["wave 2", "shots 3", "time 0.5"], log.Lines);
    }

    [Fact]
    public void A_shuffle_bag_returns_all_its_elements_before_it_starts_again()
    {
        var bag = new ecs.ShuffleBag<string>();
        bag.Add("a");
        bag.Add("b", 2);
        bag.Add("c");
        var firsts = new HashSet<string>();
        for (int round = 0; round < 60; round++)
        {
            string[] given = [bag.Next(), bag.Next(), bag.Next(), bag.Next()];
            Assert.Equal("abbc", string.Concat(given.Order()));
            firsts.Add(given[0]);
        }
        Assert.Equal(3, firsts.Count);
        bag.Reset();
        Assert.Equal(0, bag.Size);
        Assert.Equal([50, 50, 50, 150, 150, 150, 300, 300, 300], new ChestsGenerator().Rewards.Order());
        ecs.AnimName idle = "Idle", number = 123;
        Assert.Equal(($"{Engine.Animation.Animator.HashOf("Idle")}(Idle)", "123()"), (idle.ToString(), number.ToString()));
    }

    [Fact]
    public void The_sorting_order_and_layer_can_be_set_for_an_object_with_its_children()
    {
        var leaf = Tree("Leaf");
        var root = Tree("Root", leaf);
        Renderer trunk = root.Object.AddComponent<Renderer>(), crown = leaf.Object.AddComponent<Renderer>();
        crown.SortingOrder = 3;
        root.AddRendererSortingOrderRecursive(10, "Trees");
        Assert.Equal((10, 13, "Trees"), (trunk.SortingOrder, crown.SortingOrder, crown.SortingLayer));
        root.SetRendererSortingOrderRecursive(2);
        Assert.Equal((2, 2, "Trees"), (trunk.SortingOrder, crown.SortingOrder, crown.SortingLayer));
    }
}
