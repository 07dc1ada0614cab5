using Korvel.Engine;
using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

public class PathTests
{
    internal static SplineComputer Path(bool closed, params Vector3[] points)
    {
        var path = new SceneObject("Path").AddComponent<SplineComputer>();
        path.IsClosed = closed;
        foreach (var point in points)
        {
            var knot = new SceneObject("Point").Transform;
            knot.SetParent(path.Transform);
            knot.Position = point;
        }
        return path;
    }

    [Fact]
    public void An_object_follows_its_path_and_can_change_to_another_one_at_a_junction()
    {
        using var host = new Host(new() { Content = new MemoryContent() });
        var road = Path(false, new(0, 0, 0), new(0, 0, 10), new(0, 0, 20));
        var side = Path(false, new(0, 0, 10), new(10, 0, 10), new(20, 0, 10));
        var crossing = new SceneObject("Crossing").AddComponent<SplineNode>();
        crossing.Connections = [new() { Spline = road, Point = 1 }, new() { Spline = side, Point = 0 }];

        Assert.Equal(20, road.Length, 0.01f);
        Assert.Equal(0.25f, road.Project(new(3, 0, 5)), 0.01f);

        var rider = new SceneObject("Drone").AddComponent<SplineFollower>();
        rider.spline = road;
        rider.NodesPassed += passed =>
        {
            Assert.Equal((crossing, 1), passed.Single());
            rider.spline = side;
        };
        rider.Move(9);
        Assert.Equal(9, rider.Transform.Position.Z, 0.05f);
        Assert.Same(road, rider.spline);
        rider.Move(2);
        Assert.Same(side, rider.spline);
    }

    [Fact]
    public void An_object_on_a_ring_passes_its_start_to_reach_a_point_behind_it()
    {
        using var host = new Host(new() { Content = new MemoryContent() });
        host.Step(0.1f);
        var ring = Path(true, new(10, 0, 0), new(0, 0, 10), new(-10, 0, 0), new(0, 0, -10));
        var follower = new SceneObject("Drone").AddComponent<SplineFollower>();
        follower.Wrap = SplineFollower.WrapMode.Loop;
        var entity = new EntityWorld().NewEntity();
        ref var rider = ref entity.Get<ecs.DTPathFollower>();
        rider.Follower = follower;
        rider.SetSpline(ring);
        follower.SetPercent(0.9f);
        for (int i = 0; i < 200; i++)
            rider.MoveTo(new(0, 0, 10), offset: 0, speed: 5);
        Assert.Equal(0.25f, follower.Percent, 0.01f);
        Assert.True(Vector3.Distance(new(0, 0, 10), follower.Transform.Position) < 0.2f);
        for (float goal = 0.05f; goal < 0.9f; goal += 0.07f)
        {
            follower.SetPercent(0.95f);
            for (int i = 0; i < 300; i++)
                rider.MoveTo(ring.PointAt(goal), offset: 0, speed: 5);
            Assert.Equal(goal, follower.Percent, 0.001f);           // the object must not begin another lap
        }
    }

    [Theory]
    [InlineData(false, SplineFollower.WrapMode.Default, 50, 0)]         // stops at the end of the path
    [InlineData(true, SplineFollower.WrapMode.Default, 0, 5)]           // stops 5 m after the start of the ring; the last number is this distance
    [InlineData(true, SplineFollower.WrapMode.Loop, 0, 0)]
    [InlineData(true, SplineFollower.WrapMode.Loop, 0, -5)]
    public void An_object_stops_at_the_end_of_a_path_or_near_the_start_of_a_ring(bool closed, SplineFollower.WrapMode wrap, float beside, float offset)
    {
        using var host = new Host(new() { Content = new MemoryContent() });
        host.Step(0.1f);
        var path = closed ? Path(true, new(0, 0, 0), new(0, 0, 10), new(10, 0, 10), new(10, 0, 0)) : Path(false, new(0, 0, 0), new(0, 0, 20));
        var follower = new SceneObject("Drone").AddComponent<SplineFollower>();
        follower.Wrap = wrap;
        ref var rider = ref new EntityWorld().NewEntity().Get<ecs.DTPathFollower>();
        rider.Follower = follower;
        rider.SetSpline(path);
        follower.SetPercent(0.7f);
        var goal = path.PointAt(closed ? Maths.Repeat(offset / path.Length, 1) : 1);
        for (int i = 0; i < 400; i++)
        {
            rider.MoveTo(new(0, 0, beside), offset, speed: 5);
            if (i >= 300)
                Assert.Equal(0, Vector3.Distance(goal, follower.Transform.Position), 0.05f);
        }
    }

    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    [InlineData(90)]
    public void Objects_on_a_path_accelerate_and_brake_independently_of_the_frame_rate(int framesASecond)
    {
        using var host = new Host(new() { Content = new MemoryContent() });
        var follower = new SceneObject("Truck").AddComponent<SplineFollower>();
        var truck = new EntityWorld().NewEntity();
        truck.Get<ecs.DTPathFollower>().Follower = follower;
        truck.Get<ecs.DTPathFollower>().SetSpline(Path(false, new(0, 0, 0), new(0, 0, 100)));
        Ride(speed: 3, seconds: 1, z: 3);
        Ride(speed: 12, seconds: 2, z: 20.25f);         // reaches 12 m/s after a second and a half
        Ride(speed: 0, seconds: 3, z: 32.25f);          // stops after two seconds

        void Ride(float speed, float seconds, float z)
        {
            for (int i = 0; i < seconds * framesASecond; i++)
            {
                host.Step(1f / framesASecond);
                truck.Get<ecs.DTPathFollower>().Move(speed);
            }
            Assert.Equal(z, follower.Transform.Position.Z, 0.3f);
        }
    }

    [Theory]
    [InlineData(true, "01 10 ")]
    [InlineData(false, "301 103 ")]             // jumps from the end of the path, where the junction 3 is, to its start
    public void Junctions_are_reported_in_the_order_in_which_an_object_passes_them_on_its_rounds(bool closed, string expected)
    {
        using var host = new Host(new() { Content = new MemoryContent() });
        var ring = Path(closed, new(10, 0, 0), new(0, 0, 10), new(-10, 0, 0), new(0, 0, -10));
        for (int i = 0; i < 4; i++)
            new SceneObject($"{i}").AddComponent<SplineNode>().Connections = [new() { Spline = ring, Point = i }];
        var rider = new SceneObject("Drone").AddComponent<SplineFollower>();
        (rider.spline, rider.Wrap) = (ring, SplineFollower.WrapMode.Loop);
        string met = "";
        rider.NodesPassed += passed => met += string.Concat(passed.Select(junction => junction.Node.Name)) + " ";
        rider.SetPercent(0.9f);
        rider.Move(ring.Length * 0.5f);
        rider.Move(-ring.Length * 0.5f);
        Assert.Equal(expected, met);
    }

    [Fact]
    public void A_camera_on_a_rail_moves_along_its_path_and_looks_at_its_target()
    {
        using var host = new Host(new() { Content = new MemoryContent() });
        var target = new SceneObject("Target").Transform;
        target.Position = new(0, 0, 10);
        var view = new SceneObject("View").AddComponent<VirtualCamera>();
        (view.Follow, view.LookAt) = (target, target);
        var rail = view.Object.AddComponent<CameraRail>();
        rail.Path = Path(false, new(-10, 0, 0), new(0, 0, 0), new(10, 0, 0));
        rail.MoveTo(10);
        host.Step(0.1f);
        Assert.Equal(0, view.Transform.Position.Length(), 0.05f);
        Assert.Equal(1, view.Transform.Forward.Z, 0.01f);

        rail.Path = null;
        rail.MoveTo(0);
        host.Step(0.1f);
        Assert.Equal(target.Position, view.Transform.Position);
    }

    [Fact]
    public void A_developer_can_choose_the_path_at_the_next_junction_with_a_key()
    {
        using var host = new Host(new() { Content = new MemoryContent() });
        var road = Path(false, new(0, 0, 0), new(0, 0, 10), new(0, 0, 20));
        var toward = Path(false, new(0, 0, 30), new(0, 0, 20), new(0, 0, 10));         // runs in the opposite direction of the road
        var crossing = new SceneObject("Crossing").AddComponent<SplineNode>();
        crossing.Connections = [new() { Spline = road, Point = 1 }, new() { Spline = toward, Point = 2 }];
        var rider = new SceneObject("Cube").AddComponent<SplineFollower>();
        rider.spline = road;
        rider.Object.AddComponent<CubeMover>();
        host.Step(0.02f);
        rider.Move(11);
        Assert.Same(road, rider.spline);
        foreach (bool isDeveloper in new[] { false, true })
        {
            Assert.Same(road, rider.spline);
            Settings.BuildSettings.CHEATS_ENABLE = isDeveloper;
            rider.SetPercent(0);
            Keyboard.Current.Press('A');
            host.Step(0.02f);
            rider.Move(12);
        }
        Assert.Same(toward, rider.spline);
        Assert.Equal((-1, 12), (rider.Direction, MathF.Round(rider.Transform.Position.Z, 1)));
        Assert.Empty(host.Errors);
    }
}
