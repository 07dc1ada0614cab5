using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Systems that move entities, and areas that notice the units inside them.</summary>
public sealed class MotionTests : IDisposable
{
    readonly WindowStage _stage = new();
    readonly EntityWorld _level = G.ECS!.StartupWorld(EnumWorld.LEVEL, new() { UpdateData = new(MakeSystems) });

    static SystemList MakeSystems(EntityWorld world) => new SystemList(world)
        .Add(new ecs.CreateAimSystem())
        .Add(new ecs.JoystickInputSystem())
        .Add(new ecs.InputJoystickSystem())
        .Add(new ecs.TTLSystem())
        .Add(new ecs.MovementLinearDestinationSystem())
        .Add(new ecs.MovementLinearDestinationBySpeedSystem())
        .Add(new ecs.LookBezierSystem())
        .Add(new ecs.RotationLinearSystem())
        .Add(new ecs.PushSystem())
        .Add(ecs.Integration.MakeLevelSystems(world))
        .OneFrame<ecs.PushEvent>()
        .OneFrame<ecs.InputJoystickEvent>();

    public void Dispose()
    {
        G.ECS!.Destroy(EnumWorld.LEVEL);
        Assert.Empty(_stage.Host.Errors);
        _stage.Dispose();
    }

    Entity Thing(Vector3 position = default)
    {
        var thing = _level.NewEntity();
        thing.Get<ecs.TRS>().Empty("thing", position);
        return thing;
    }

    /// <summary>Returns the z coordinates after 0.5, 1 and 1.5 seconds. A dot means that the movement has ended.</summary>
    string Track<T>(Entity thing) where T : struct
    {
        string track = "";
        for (int i = 0; i < 3; i++)
        {
            Step(25);
            track += $"{thing.Get<ecs.TRS>().pos.Z:0.#}{(thing.Has<T>() ? "" : ".")} ";
        }
        return track;
    }

    void Step(int frames)
    {
        for (; frames > 0; frames--)
        {
            _stage.Run(0.02f);
            G.ECS!.Update();
        }
    }

    [Fact]
    public void Timed_components_destroy_their_object_when_the_time_is_up()
    {
        var brief = Thing();
        brief.Set(new ecs.TTL { ttl = 0.2f });
        var thing = brief.Get<ecs.TRS>().tfm!;
        Clock.Scale = 0;
        Step(50);
        Assert.True(brief.IsAlive);
        Clock.Scale = 1;
        Step(15);
        Assert.False(brief.IsAlive || thing.IsAlive());
    }

    [Fact]
    public void Each_kind_of_movement_ends_at_its_destination()
    {
        Entity timed = Thing(), quick = Thing(), curved = Thing(), endless = Thing();
        timed.Get<ecs.MovementLinearDestination>().Init(default, new(0, 0, 8), 1);
        Assert.Equal("4 8. 8. ", Track<ecs.MovementLinearDestination>(timed));
        quick.Set(new ecs.MovementLinearDestinationBySpeed { pos = new(0, 0, 7), speed = 8 });
        Assert.Equal("4 7. 7. ", Track<ecs.MovementLinearDestinationBySpeed>(quick));
        curved.Set(new ecs.MovementBezier { max_ttl = 0.999f, bz_p2 = new(0, 0, 2), bz_p3 = new(0, 0, 6), bz_p4 = new(0, 0, 8) });
        Assert.Equal("4 8. 8. ", Track<ecs.MovementBezier>(curved));
        endless.Set(new ecs.MovementLinear { dir = new(0, 0, 2), speed = 2 });
        Assert.Equal("2 4 6 ", Track<ecs.MovementLinear>(endless));
    }

    [Fact]
    public void Entities_face_their_direction_of_flight_keep_spinning_and_move_when_pushed()
    {
        Entity flying = Thing(), spinning = Thing(), pushed = Thing();
        flying.Set(new ecs.LookBezier { max_ttl = 1, bz_p2 = new(0, 0, 1), bz_p3 = new(1, 0, 2), bz_p4 = new(2, 0, 2) });
        spinning.Set(new ecs.RotationLinear { Axis = Vector3.UnitY, Speed = 90 });
        pushed.Set(new ecs.PushEvent { direction = new(0, 0, 2), power = 1, ttl = 0.5f });
        Track<ecs.LookBezier>(flying);
        Assert.Equal(1, flying.Get<ecs.TRS>().forward.X, 0.01f);
        Assert.False(flying.Has<ecs.LookBezier>());
        Assert.False(pushed.Has<ecs.PushEvent>());
        Assert.Equal(new(0, 0, 2), pushed.Get<ecs.TRS>().pos);
        Assert.InRange(Maths.Angle(spinning.Get<ecs.TRS>().forward, Vector3.UnitZ), 132, 138);
    }

    [Theory]
    [InlineData(0, 0, EnumParty.EVIL, "ahead beside")]          // 0 degrees mean a full circle
    [InlineData(90, 0, EnumParty.EVIL, "ahead")]                // the quarter of the circle that is straight ahead
    [InlineData(0, 1, EnumParty.EVIL, "beside")]                // a rectangle that is 1 m wide and reaches to the right
    [InlineData(0, 0, EnumParty.PLAYER, "")]
    public void An_area_finds_units_of_its_own_party_moves_with_its_object_and_can_forget_a_unit(float sector, float width, EnumParty party, string expected)
    {
        var names = new Dictionary<Entity, string> { [Unit(new(0, 0, 3))] = "ahead", [Unit(new(3, 0, 0))] = "beside", [Unit(new(0, 0, 9))] = "far" };
        var area = Thing(new(0, 0, 5));
        area.Add<ecs.CollisionAreaSyncPosWithTRSTag>();
        area.Get<ecs.CollisionFilter>().party = party;
        if (width > 0)
            area.Set(new ecs.CollisionRect { fwd = Vector3.UnitX, width = width, length = 4 });
        else
            area.Set(new ecs.CollisionCircle { fwd = Vector3.UnitZ, radius = 2.8f, sector = sector });
        area.Get<ecs.TRS>().pos = default;
        G.ECS!.Update();
        Assert.Equal(expected, Contacts());
        foreach (var (unit, name) in names)
            if (name == "ahead")
                area.Get<ecs.CollisionFilter>().ForgetContact(unit);
        Assert.Equal(expected.Replace("ahead", "").Trim(), Contacts());

        string Contacts() => string.Join(" ", area.Get<ecs.CollisionFilter>().GetContacts().Select(unit => names[unit]).Order());

        Entity Unit(Vector3 position)
        {
            var unit = Thing(position);
            unit.Get<ecs.Party>().type = EnumParty.EVIL;
            unit.Set(new ecs.CollisionCircle { radius = 0.3f, pos = position });
            return unit;
        }
    }

    [Fact]
    public void Shapes_collide_as_soon_as_their_edges_touch()
    {
        Assert.True(ecs.Collision.TestSpheres(default, 1, new(2, 0, 0), 1));
        Assert.Equal([true, false], new[] { 44f, 46f }.Select(angle => ecs.Collision.TestSector(default, 5, new(MathF.Sin(angle / 57.29578f), 0, MathF.Cos(angle / 57.29578f)), 1, Vector3.UnitZ, 90)));
        Assert.False(ecs.Collision.AABBContainsAABB(default, Vector3.One, default, Vector3.One));
        Assert.True(ecs.Collision.IntersectSegmentPlane(default, new(0, 2, 0), new(Vector3.UnitY, -2), out float t, out var q));
        Assert.Equal((1, new(0, 2, 0)), (t, q));
        Assert.True(ecs.Collision.RaycastCircle(new(-5, 0), Vector2.UnitX, default, 2, out var point));
        Assert.Equal(new(-2, 0), point);
        Assert.True(ecs.Collision.IntersectLineAABB(new(0, 0, -3), new(0, 0, -2), -Vector3.One, Vector3.One, out var entry));
        Assert.Equal(new(0, 0, -1), entry);
    }

    [Fact]
    public void Angles_are_measured_around_an_axis_and_a_skeleton_can_copy_the_pose_of_another()
    {
        Assert.Equal(-90, ecs.MathUtils.AngleAroundAxis(Vector3.UnitX, Vector3.UnitZ, Vector3.UnitY), 0.01f);
        Assert.Equal(90, ecs.MathUtils.AngleAroundAxis(Vector3.UnitX, new(0, 5, 1), -Vector3.UnitY), 0.01f);
        Assert.True(ecs.MathUtils.IsInsideEllipse(default, 2, 1, new(2, 0)) && !ecs.MathUtils.IsInsideEllipse(default, 2, 1, new(2, 0.1f))
            && !ecs.MathUtils.IsInsideEllipse(default, 0, 1, default));
        var (one, other) = (Arm(new(1, 2, 3)), Arm(default));
        ecs.MathUtils.CopyBoneTransforms(one, other);
        Assert.Equal(one.GetChild(0).Position, other.GetChild(0).Position);

        static Transform Arm(Vector3 hand)
        {
            var arm = new SceneObject("Arm").Transform;
            var below = new SceneObject("Hand").Transform;
            below.SetParent(arm);
            (arm.Position, below.LocalPosition) = (hand / 2, hand);
            return arm;
        }
    }

    [Fact]
    public void The_joystick_moves_the_units_that_follow_it()
    {
        Entity driven = Follower(), pushed = Follower();
        driven.Add<ecs.JoystickInputComponent>();
        pushed.Add<ecs.InputJoystickTargetTag>();
        (JoystickInput.Instance.IsPressed, JoystickInput.Instance.Axis) = (true, Vector2.UnitX);
        _level.NewEntity().Get<ecs.InputJoystickEvent>().axis = -Vector2.UnitY;
        G.ECS!.Update();
        Assert.Equal((Vector2.UnitX, -Vector2.UnitY), (driven.Get<ecs.MovementInputComponent>().axis, pushed.Get<ecs.MovementInputComponent>().axis));
        JoystickInput.Instance.IsPressed = false;
        _level.NewEntity().Get<ecs.CreateAimRequest>().Owner = driven;
        G.ECS!.Update();
        Assert.Equal(Vector2.Zero, driven.Get<ecs.MovementInputComponent>().axis);
        Assert.Equal((new(-25, 25), UI.GetWindow<AimWindow>()), (driven.Get<ecs.Aim>().MaxHorizontalAngle, driven.Get<ecs.AimView>().View));

        Entity Follower()
        {
            var unit = Thing();
            unit.Get<ecs.TRS>().tfm!.Object.AddComponent<Korvel.Engine.NavAgent>();
            unit.Get<ecs.NavAgent>().Init(unit.Get<ecs.TRS>().tfm!, null);
            unit.Add<ecs.Unit>();
            unit.Add<ecs.Combatant>();
            unit.Add<ecs.MovementInputComponent>();
            return unit;
        }
    }

    [Fact]
    public void A_ray_hits_the_nearest_plane_and_bones_are_matched_by_name()
    {
        System.Numerics.Plane[] planes = [new(-Vector3.UnitZ, 9), new(Vector3.UnitY, 1), new(-Vector3.UnitZ, 4), new(Vector3.UnitZ, -4)];
        Assert.Equal((2, 4), (ecs.MathUtils.HitPlanes(planes, new(default, Vector3.UnitZ), out float distance), distance));
        Assert.Equal((-1, float.PositiveInfinity), (ecs.MathUtils.HitPlanes(planes[..1], new(default, -Vector3.UnitZ), out distance), distance));
        Transform[] master = [.. new[] { "Hips", "Head", "Head" }.Select(name => new SceneObject(name).Transform)];
        Assert.Equal([master[1], master[0]], ecs.MathUtils.GetCompatibleBones(master, [new SceneObject("Head").Transform, new SceneObject("Hips").Transform]));
        Assert.Contains("Bone 'Tail' is missing", Assert.ThrowsAny<Exception>(() => ecs.MathUtils.GetCompatibleBones(master, [new SceneObject("Tail").Transform])).Message);
        Assert.Equal((3, 1, 2), (ecs.MathUtils.Clamp(5, 1, 3), ecs.MathUtils.Clamp(0, 1, 3), ecs.MathUtils.Clamp(2, 1, 3)));
    }

    [Fact]
    public void Applying_only_a_position_leaves_the_rotation_as_it_is()
    {
        var thing = new SceneObject("thing").Transform;
        thing.Rotation = Maths.AngleAxis(90, Vector3.UnitY);
        ((ecs.TR)new Vector3(1, 2, 3)).SetTo(thing);
        ecs.TR.empty.SetTo(thing);
        Assert.Equal((new(1, 2, 3), Maths.AngleAxis(90, Vector3.UnitY)), (thing.Position, thing.Rotation));
        var (position, turn) = (Vector3.One, Quaternion.Identity);
        ((ecs.TR)thing.Rotation).SetTo(ref position, ref turn);
        Assert.Equal((Vector3.One, thing.Rotation), (position, turn));
    }
}
