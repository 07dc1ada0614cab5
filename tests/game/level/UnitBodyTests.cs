using System.Reflection;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Tests how the bodies of units move and react to hits, without loading a level.</summary>
public sealed class UnitBodyTests : IDisposable
{
    readonly Host _host;
    readonly UnitModelController _unit;

    public UnitBodyTests()
    {
        ComponentTypes.Add(typeof(Window).Assembly);
        ComponentTypes.Add(typeof(UnitModelController).Assembly);
        _host = new(new() { Content = FolderContent.OfGame() });
        _unit = EngineObject.Instantiate(Resources.Load<UnitModelController>("Characters/GunnerBody")!);
        _unit.Init([Pack("Head", "forward"), Pack("Hips", "down")], [Pack("Chest", "front", -90, 90), Pack("Chest", "back", 90, 180), Pack("Head", "any")]);
        _unit.SetCombatPose(true);
    }

    public void Dispose() => _host.Dispose();

    static ConfAnimationPack Pack(string part, string mark, float least = -180, float most = 180) => new()
    {
        useAnimation = true,
        hitConstraints = new() { effectorNames = [part], minAngleToHitPoint = most, maxAngleToHitPoint = least },
        animation = new() { parameters = [new() { name = mark, value = 1 }] },
    };

    void Run(float seconds)
    {
        for (float time = 0; time < seconds; time += 0.02f)
            _host.Step(0.02f);
        Assert.Empty(_host.Errors);
    }

    void Arm()
    {
        var weapon = EngineObject.Instantiate(Resources.Load<SceneObject>("Weapons/Rifle")!, _unit.Transform.Find("WeaponBone"));
        _unit.EquipWeapon(weapon.Transform, EnumItemType.ASSAULT_RIFLE);
    }

    /// <summary>Points of a boot that touch the ground, relative to its ankle.</summary>
    static readonly Vector3 Ball = new(0, -0.08f, 0.13f), Heel = new(0, -0.08f, -0.062f);

    float HeadHeight => _unit.GetColliderFromEffector("Head")!.Bounds.Center.Y;

    [Fact]
    public void A_reload_that_is_broken_off_leaves_the_weapon_whole_and_the_hand_empty()
    {
        Arm();
        var weapon = _unit.Transform.Find("WeaponBone")!.GetComponentInChildren<Renderer>()!;
        string whole = weapon.Shape;
        _unit.SetReloading(1);
        Run(1.03f);
        var held = _unit.Transform.Find("LeftHand")!.GetComponentInChildren<Renderer>()!;
        Assert.True(held.Enabled, "the hand holds the new magazine");
        Assert.NotEqual(whole, weapon.Shape);
        _unit.StopAnim();
        Assert.False(held.Enabled);
        Assert.Equal(whole, weapon.Shape);
    }

    [Fact]
    public void A_hand_that_throws_a_grenade_neither_holds_a_magazine_nor_puts_it_into_the_weapon()
    {
        Arm();
        var weapon = _unit.Transform.Find("WeaponBone")!.GetComponentInChildren<Renderer>()!;
        string whole = weapon.Shape;
        _unit.SetReloading(1);
        Run(0.9f);
        var held = _unit.Transform.Find("LeftHand")!.GetComponentInChildren<Renderer>()!;
        Assert.True(held.Enabled, "the hand holds the new magazine");
        _unit.Toss();
        Run(0.1f);
        Assert.False(held.Enabled);
        Run(0.3f);
        Assert.NotEqual(whole, weapon.Shape);
        Run(0.3f);
        Assert.Equal(whole, weapon.Shape);
    }

    [Fact]
    public void In_every_pose_the_head_can_be_hit_where_it_is_seen()
    {
        Arm();
        Run(0.5f);
        float standing = HeadHeight;
        Check(1.5f, 1.95f, "stand");
        _unit.SetCoverIn();
        _unit.SetSit(true);
        Run(0.5f);
        Check(0.6f, 0.9f, "hide-low");
        Assert.False(Physics.Raycast(new(0, standing, 9), -Vector3.UnitZ, out _), "a shot above the head hits nothing");

        _unit.SetSit(false);
        _unit.SetCoverOut();
        _unit.SetWeaponAim();
        _unit.SetAimTargetPosition(new(3, 1.4f, 8));
        Run(0.5f);
        Check(1.2f, 1.8f, "aim-over-cover");
        var barrel = _unit.Transform.Find("WeaponBone")!;
        Assert.True(Vector3.Dot(barrel.Forward, (new Vector3(3, 1.4f, 8) - barrel.Position).Normalized()) > 0.995f, "the barrel points at the target");

        _unit.StartMove(false);
        for (int i = 0; i < 30; i++)
        {
            _unit.Transform.Position += new Vector3(0, 0, 4 * 0.02f);
            Run(0.01f);
        }
        Check(1.3f, 1.8f, "run");

        void Check(float least, float most, string pose)
        {
            Assert.Equal(pose, _unit.GetComponent<FigureBody>()!.PoseName);
            Assert.InRange(HeadHeight, least, most);
            var head = _unit.GetComponent<FigureBody>()![Bone.Head].ToWorldPoint(new(0, 0.1f, 0));
            Assert.True(Physics.Raycast(head + new Vector3(0, 0, 9), -Vector3.UnitZ, out var hit));
            Assert.True(_unit.IsColliderHead(hit.Collider), $"{pose}: {hit.Collider?.Name}");
        }
    }

    [Theory]
    [InlineData("Chest", 0, 0, -1, "front")]
    [InlineData("Chest", 0, 0, 1, "back")]
    [InlineData("Chest", 0, 0, 0, "front")]
    [InlineData("Head", 1, 0, 0, "any")]
    [InlineData("Hips", 0, 0, -1, "")]
    public void The_reaction_to_a_hit_depends_on_the_part_and_on_the_side(string part, float x, float y, float z, string expected)
    {
        Assert.Equal(0, _unit.MakeHit(new() { Collider = _unit.GetColliderFromEffector(part), Force = new(x, y, z) }));
        var animator = _unit.GetComponent<Animator>()!;
        Assert.Equal(expected.Length > 0, animator.TakeTrigger("Hit"));
        Assert.Equal(expected, string.Concat(new[] { "front", "back", "any" }.Where(mark => animator.GetFloat(mark) > 0)));
        Assert.True(_unit.InHitProgress());
    }

    [Fact]
    public void Dead_units_lie_down_and_revived_ones_get_up()
    {
        var color = _unit.Renderer!.Materials[0].GetColor("_BaseColor");
        var shot = new DamageData { Collider = _unit.GetColliderFromEffector("Head"), Force = -Vector3.UnitZ };
        _unit.Death(shot);
        _unit.Death(shot);
        Run(0.8f);
        Assert.InRange(HeadHeight, 0, 0.4f);
        Assert.Equal(color.R / 2, _unit.Renderer.Materials[0].GetColor("_BaseColor").R);
        _unit.Revive();
        Run(1.8f);                          // until the unit has got up
        Assert.InRange(HeadHeight, 1.5f, 1.9f);
        Assert.Equal(color, _unit.Renderer.Materials[0].GetColor("_BaseColor"));

        _unit.Death(new() { Force = Vector3.UnitZ });           // a unit has to fall even if the damage names no body part
        Run(0.8f);
        Assert.InRange(HeadHeight, 0, 0.4f);
        _unit.Revive();
        _unit.SetSpeed(0);
        Run(0.5f);
        Assert.InRange(HeadHeight, 0, 0.4f);                    // a unit with speed 0 does not get up
        _unit.SetSpeed(1);
    }

    [Fact]
    public void A_sitting_unit_falls_limp_onto_the_ground_and_stays_there()
    {
        var ground = new SceneObject("Ground") { Layer = Layers.IndexOf("Ground") };
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.AddComponent<BoxCollider>().Size = new(40, 1, 40);
        var figure = _unit.GetComponent<FigureBody>()!;
        Arm();
        _unit.SetSit(true);
        Run(0.5f);
        _unit.Death(new() { Collider = _unit.GetColliderFromEffector("Chest"), Force = new(0, 0, -4) });
        Run(2.1f);
        Assert.Equal(Layers.IndexOf("Ragdoll"), _unit.GetColliderFromEffector("Head")!.Object.Layer);
        Assert.All(figure.Bones, bone => Assert.InRange(bone.Position.Y, -0.02f, 0.6f));
        Assert.True(figure[Bone.Hips].Position.Z < -0.1f, "the shot has pushed the body");
        Assert.All(new[] { (Bone.LeftThigh, Bone.LeftShin), (Bone.RightArm, Bone.RightForearm), (Bone.Chest, Bone.LeftArm) }, pair =>
            Assert.InRange(Vector3.Distance(figure[pair.Item1].Position, figure[pair.Item2].Position), 0.2f, 0.5f));
        Assert.Empty(_unit.GetComponentsInChildren<RigidBody>());       // a body at rest is not simulated any more

        var lay = Array.ConvertAll([.. figure.Bones], static bone => bone.Position);
        _unit.Revive();
        Run(0.02f);
        Assert.All(lay.Zip(figure.Bones), bone => Assert.True(Vector3.Distance(bone.First, bone.Second.Position) < 0.1f, $"{bone.Second.Name} has jumped"));
        _unit.SetSit(false);
        Run(1.8f);
        Assert.InRange(HeadHeight, 1.5f, 1.9f);
    }

    [Fact]
    public void A_blade_is_raised_before_the_blow_which_reports_when_it_hits()
    {
        var weapon = EngineObject.Instantiate(Resources.Load<SceneObject>("Weapons/Cleaver")!, _unit.Transform.Find("WeaponBone"));
        _unit.EquipWeapon(weapon.Transform, EnumItemType.MACHETE);
        _unit.SetWeaponAim();
        Run(0.5f);
        float tip = Tip();
        var animated = new ecs.Animated();
        animated.InitFrom(_unit.Transform);
        _unit.MeleeAttack();
        Assert.False(animated.TryCancel(), "the blow has begun");
        Run(0.5f);
        Assert.True(animated.TryCancel());
        Assert.True(Tip() > tip + 0.3f, "the blade is above the unit");
        Assert.False(_unit.HasAnimEvent("hits"));
        float time = 0.5f;
        for (; !_unit.HasAnimEvent("hits") && time < 2; time += 0.02f)
            Run(0.01f);
        Assert.InRange(time, 0.68f, 0.78f);
        Assert.True(Tip() < tip + 0.1f, "the blade has come down");
        Assert.Contains(Host.Current.Store<ActiveList<Ribbon>>().All, ribbon => ribbon.Rungs.Count > 2);
        Run(1);
        Assert.Equal("blade-ready", _unit.GetComponent<FigureBody>()!.PoseName);

        float Tip() => weapon.Transform.Find("Tip")!.Position.Y;
    }

    [Fact]
    public void Every_movement_can_be_played_and_keeps_the_feet_above_the_ground()
    {
        var figure = _unit.GetComponent<FigureBody>()!;
        _unit.Enabled = false;
        foreach (var line in Tables.Read("moves").Below)
        {
            if (line.Text("adds") == "yes")
                continue;
            figure.Play(line.Word);
            for (float time = 0; time < BodyMove.Read(line.Word).Length; time += 0.05f)
            {
                Run(0.05f);
                Assert.All(new[] { Bone.Head, Bone.Hips, Bone.LeftFoot, Bone.RightFoot }, bone =>
                    Assert.True(figure[bone].Position.Y > -0.02f, $"{line.Word} at {time:0.00}: {bone} at {figure[bone].Position.Y:0.00}"));
            }
        }
    }

    [Fact]
    public void Some_types_of_units_have_their_own_poses()
    {
        Arm();
        _unit.SetAnimatorOverrideController("Bodies/Shield");
        Run(0.1f);
        Assert.Equal("door", _unit.GetComponent<FigureBody>()!.PoseName);
    }

    [Fact]
    public void Clothes_bend_with_the_body_until_they_fall_off()
    {
        var piece = new SceneObject("Trousers");
        piece.SetActive(false);
        var skin = piece.AddComponent<Skin>();
        skin.Look = "piece-trousers";
        piece.Transform.SetParent(_unit.Transform.Find("Hips"), keepWorldPose: false);
        var merge = piece.AddComponent<Core.BoneMergeComponent>();
        typeof(Core.BoneMergeComponent).GetField("_target", BindingFlags.NonPublic | BindingFlags.Instance)!.SetValue(merge, _unit.Skin);
        piece.SetActive(true);
        _unit.SetSit(true);
        Run(0.6f);
        Assert.Same(_unit.Transform.Find("LeftShin"), skin.Bones[(int)Bone.LeftShin]);

        var (shin, hips) = (skin.Bones[(int)Bone.LeftShin].Position, skin.Bones[(int)Bone.Hips].Position);
        Core.BoneMerge.UnmergeSkin(skin);
        piece.Transform.SetParent(null);
        _unit.SetSit(false);
        Run(0.6f);
        Assert.True(Vector3.Distance(shin, skin.Bones[(int)Bone.LeftShin].Position) < 0.01f, "the piece keeps its last pose");
        piece.Transform.Position += Vector3.UnitX;
        Assert.True(Vector3.Distance(hips + Vector3.UnitX, skin.Bones[(int)Bone.Hips].Position) < 0.01f, "the piece moves with its own object");
    }

    [Fact]
    public void Feet_on_the_ground_do_not_slide_while_the_body_runs_brakes_and_turns()
    {
        const float Frame = 1 / 60f;
        var figure = _unit.GetComponent<FigureBody>()!;
        Arm();
        Run(0.5f);
        var slides = new List<float>();
        Vector3[] before = [], now = [];
        _unit.StartMove(false);
        for (float time = 0, speed = 0; time < 4; time += Frame)
        {
            speed = Maths.MoveToward(speed, time < 2.5f ? 6 : 2, 20 * Frame);
            _unit.Transform.Rotation = Maths.AngleAxis(MathF.Min(time, 1.5f) * 60, Vector3.UnitY);
            _unit.Transform.Position += _unit.Transform.Forward * (speed * Frame);
            _host.Step(Frame);
            now = [.. new[] { Bone.LeftFoot, Bone.RightFoot }.SelectMany(foot => new[] { Ball, Heel }.Select(point => figure[foot].ToWorldPoint(point)))];
            if (time > 0.3f)
                slides.AddRange(now.Zip(before).Where(static point => MathF.Max(point.First.Y, point.Second.Y) < 0.01f)
                    .Select(static point => (point.First - point.Second).WithY(0).Length() / Frame));
            before = now;
        }
        slides.Sort();
        Assert.True(slides.Count > 100, $"the feet touch the ground in {slides.Count} frames");
        Assert.InRange(slides[slides.Count / 2], 0, 0.03f);
        Assert.InRange(slides[slides.Count * 9 / 10], 0, 0.25f);
    }

    [Fact]
    public void Each_state_of_a_unit_has_its_own_pose()
    {
        var figure = _unit.GetComponent<FigureBody>()!;
        Arm();
        Check(unit => unit.SetHasWeapon(false), "carry", unit => unit.SetHasWeapon(true));
        Check(unit => unit.SetWeaponPose(EnumItemType.KNIFE), "blade-ready", unit => unit.SetWeaponPose(EnumItemType.ASSAULT_RIFLE));
        Check(unit => unit.MoveWeaponToLeftHand(), "stand-left", unit => unit.MoveWeaponToRightHand());
        Check(unit => unit.SetAimingPose(), "aim", unit => unit.SetOverlayPose());
        _unit.SetShooting();
        Run(0.02f);
        Assert.True(figure.Recoil > 0.3f);
        Check(unit => unit.SetConfusion(true), "confused", unit => unit.SetConfusion(false));
        Check(unit => unit.SetHasDanger(true), "duck", unit => unit.SetHasDanger(false));
        Check(unit => unit.SetPlanting(true), "planting", unit => unit.SetPlanting(false));
        Check(unit => unit.HoldHostage(), "holding", unit => unit.ReleaseHostage());
        Check(unit => unit.SetHostage(), "captive-kneel", unit => unit.FreeFromCaptivity());
        _unit.SetPilot();
        _unit.SetConfusion(true);
        Run(0.1f);
        Assert.Equal("drive", figure.PoseName);      // the unit is also confused, but driving comes first in the table of poses

        void Check(Action<UnitModelController> begin, string shown, Action<UnitModelController> end)
        {
            begin(_unit);
            Run(1);
            Assert.Equal(shown, figure.PoseName);
            end(_unit);
            Run(0.1f);
            Assert.Equal("stand", figure.PoseName);
        }
    }

    [Fact]
    public void A_unit_does_not_fall_backwards_into_a_wall()
    {
        var wall = new SceneObject("wall") { Layer = Layers.IndexOf("Wall") };
        wall.Transform.Position = new(0, 1, -1.2f);
        wall.AddComponent<BoxCollider>();
        _unit.Death(new() { Collider = _unit.GetColliderFromEffector("Head"), Force = -Vector3.UnitZ });
        Assert.Equal(1, _unit.GetComponent<Animator>()!.GetFloat("down"));
    }

    [Fact]
    public void Animation_events_last_one_frame_and_changing_weapons_can_be_played_faster()
    {
        Arm();
        var animator = _unit.GetComponent<Animator>()!;
        _unit.SetCoverIn(false);
        _unit.SetCoverOut();
        Assert.True(animator.GetBool("InCoverBool"), "a unit that took cover without an animation leaves it without one, too");

        _unit.AnimationEventsListener("Step");
        Run(0.01f);
        Assert.True(_unit.HasAnimEvent("Step"));
        Run(0.01f);
        Assert.False(_unit.HasAnimEvent("Step"));

        _unit.PlayChangeWeaponAnimation(0.2f);
        Assert.Equal(2, _unit.State.ClipSpeed, 0.001f);
        _unit.PlayChangeWeaponAnimation(-1);
        Assert.Equal(1, _unit.State.ClipSpeed);
        Assert.Equal(5, _unit.GetAimDistanceToTarget());
    }

    [Fact]
    public void A_swung_blade_leaves_a_smooth_ribbon_that_fades()
    {
        var blade = new SceneObject("Blade").Transform;
        blade.Object.SetActive(false);
        var trail = blade.Object.AddComponent<MeleeWeaponTrail>();
        Set("_base", Point(0.2f));
        Set("_tip", Point(1));
        Set("_lifeTime", 0.5f);
        blade.Object.SetActive(true);
        var ribbon = Host.Current.Store<ActiveList<Ribbon>>().All.Single();
        Run(0.1f);
        Assert.Empty(ribbon.Rungs);                 // a blade that does not move leaves no ribbon
        for (int i = 1; i <= 4; i++)
        {
            (blade.Position, blade.LocalEuler) = (new(i * 0.2f, 0, 0), new(0, 0, i * -20));
            Run(0.02f);
        }
        Assert.Equal(1 + 3 * 5, ribbon.Rungs.Count);
        Assert.All(ribbon.Rungs.Zip(ribbon.Rungs.Skip(1)), pair => Assert.InRange(Vector3.Distance(pair.First.Right, pair.Second.Right), 0.01f, 0.2f));
        Run(0.7f);
        Assert.Empty(ribbon.Rungs);

        var (one, two) = (MeleeWeaponTrail.RequestShared(), MeleeWeaponTrail.RequestShared());
        MeleeWeaponTrail.ReleaseShared(one);
        Assert.NotSame(one, two);
        Assert.Same(one, MeleeWeaponTrail.RequestShared());

        void Set(string field, object value) => typeof(MeleeWeaponTrail).GetField(field, BindingFlags.NonPublic | BindingFlags.Instance)!.SetValue(trail, value);

        Transform Point(float height)
        {
            var point = new SceneObject().Transform;
            point.SetParent(blade);
            point.LocalPosition = new(0, height, 0);
            return point;
        }
    }
}
