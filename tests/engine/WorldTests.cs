/*
 * Checks the simulation side of the engine: the entity world, physics queries and bodies,
 * navigation and figure poses. The entity test works on an EntityWorld alone, while the others
 * create a Host first, because Physics and NavMesh.Current are reached through static members.
 * Bodies and agents move when host.Step is called, whereas ray casts and path searches answer at
 * once from the current state. Expected numbers follow from sizes and positions set in each test.
 */
using Korvel.Engine.Animation;
using Korvel.Engine.Entities;

namespace Korvel.Engine.Tests;

public class WorldTests
{
    struct A { public int Value; }
    struct B;

    [Fact]
    public void Filters_list_entities_in_a_fixed_order_and_an_entity_without_components_is_destroyed()
    {
        var world = new EntityWorld();
        var filter = new FilterQuery().With<A>().Without<B>().In(world);
        Entity[] all = [.. Enumerable.Range(0, 5).Select(_ => world.NewEntity())];
        // Get adds the component if the entity lacks it and returns it by reference, so the value
        // is written into the world and not into a copy.
        foreach (var entity in all)
            entity.Get<A>().Value = entity.Id * 10;
        all[1].Add<B>();
        Assert.Equal([0, 4, 2, 3], Ids());          // entity 1 leaves the list, and the last entity takes its place
        all[1].Remove<B>();
        Assert.Equal([0, 4, 2, 3, 1], Ids());

        var seen = new List<int>();
        // Changes made during the loop do not reorder it: the destroyed entity 2 is skipped, the
        // new one is not visited, and 3 still comes before 1.
        foreach (var entity in filter)
        {
            seen.Add(entity.Id);
            if (entity.Id == 4)
                all[2].Destroy();
            if (entity.Id == 3)
                world.NewEntity().Add<A>();
        }
        Assert.Equal([0, 4, 3, 1], seen);
        // After the loop, 1 has taken the place of 2, and the new entity stands at the end.
        Assert.Equal([0, 4, 1, 3, 2], Ids());       // the new entity has the id of the destroyed one
        // The old handle stays dead although a living entity now has the same id. Has and Remove
        // tolerate a dead handle, but Get throws.
        Assert.False(all[2].IsAlive);
        Assert.False(all[2].Has<A>());
        all[2].Remove<A>();
        Assert.Throws<EntityGoneException>(() => all[2].Get<A>());

        all[0].Remove<A>();                         // the entity has lost its only component, so it is destroyed
        Assert.False(all[0].IsAlive);
        var empty = world.NewEntity();
        Assert.True(empty.IsAlive);
        // A new entity may be empty. Removing a component is what triggers the check for
        // emptiness, even if the entity never had that component.
        empty.Remove<B>();
        Assert.False(empty.IsAlive);

        int[] Ids()
        {
            var ids = new List<int>();
            foreach (var entity in filter)
                ids.Add(entity.Id);
            return [.. ids];
        }
    }

    [Fact]
    public void Rays_hit_the_nearest_collider_and_bodies_fall()
    {
        using var host = new Host();
        // The boxes are created from far to near, so a result that followed creation order would
        // not be box 1. They stand at z = 3, 6 and 9.
        for (int i = 3; i > 0; i--)
        {
            var box = new SceneObject($"box {i}") { Layer = i };
            box.Transform.Position = new(0, 0, i * 3);
            box.AddComponent<BoxCollider>();
        }
        Assert.True(Physics.Raycast(Vector3.Zero, new(0, 0, 2), out var hit));
        Assert.Equal("box 1", hit.Collider!.Name);
        // The near face of a box of size 1 at z = 3 is at 2.5. The direction has length 2, so the
        // distance must not be measured in multiples of it.
        Assert.Equal(2.5f, hit.Distance, 0.01f);
        // layers is a bit mask, and 1 << 3 admits layer 3 alone, so the nearer boxes are ignored.
        Assert.True(Physics.Raycast(Vector3.Zero, Vector3.UnitZ, out hit, layers: 1 << 3));
        Assert.Equal("box 3", hit.Collider!.Name);
        // No step follows, so the query has to take notice of the moved transform by itself.
        SceneObject.Find("box 1")!.Transform.Position = new(5, 0, 0);
        Assert.Equal(2, Physics.RaycastAll(Vector3.Zero, Vector3.UnitZ).Count);
        Assert.False(Physics.Raycast(Vector3.Zero, -Vector3.UnitZ, out _));
        SceneObject.Find("box 2")!.GetComponent<BoxCollider>()!.Size = new(1, 1, 5);
        Assert.True(Physics.Raycast(Vector3.Zero, Vector3.UnitZ, out hit));
        // Box 2 at z = 6 with depth 5 now begins at 6 - 2.5 = 3.5.
        Assert.Equal(3.5f, hit.Distance, 0.01f);
        Assert.True(Physics.Raycast(new(0, 0, 6), Vector3.UnitZ, out hit));     // the ray begins inside box 2
        Assert.Equal("box 3", hit.Collider!.Name);

        var body = new SceneObject().AddComponent<RigidBody>();
        body.Transform.Position = new(50, 10, 0);
        for (int i = 0; i < 50; i++)
            host.Step(0.02f);
        Assert.InRange(body.Transform.Position.Y, -1000, 9);
        Assert.Empty(host.Errors);
    }

    /// <summary>
    /// Records contact callbacks in order. It is put on objects without a body of their own, so it
    /// also shows that the resting partner of a contact is told.
    /// </summary>
    sealed class Notes : Component
    {
        public List<string> All { get; } = [];

        protected override void OnTriggerEntered(Collider other) => All.Add("in " + other.Name);

        protected override void OnTriggerLeft(Collider other) => All.Add("out " + other.Name);

        protected override void OnCollisionEntered(Collider other, Vector3 point) => All.Add($"bump {other.Name} {point.Y:0}");
    }

    [Fact]
    public void Triggers_report_passing_bodies_and_the_ground_reports_landing_ones()
    {
        using var host = new Host();
        // The ground is 1 high and centred at -0.5, so its top is at y = 0.
        var ground = new SceneObject("ground").AddComponent<BoxCollider>();
        (ground.Size, ground.Transform.Position) = (new(20, 1, 20), new(0, -0.5f, 0));
        var landed = ground.Object.AddComponent<Notes>();
        var area = new SceneObject("area").AddComponent<SphereCollider>();
        (area.Transform.Position, area.IsTrigger) = (new(0, 4, 0), true);
        var seen = area.Object.AddComponent<Notes>();
        // A solid slab in the path of the box. Without IgnoreCollision below, the box would land
        // on it at about y = 2 and never reach the ground.
        var ghost = new SceneObject("ghost").AddComponent<BoxCollider>();
        (ghost.Size, ghost.Transform.Position) = (new(4, 0.2f, 4), new(0, 2, 0));

        var box = new SceneObject("box") { Transform = { Position = new(0.2f, 6, 0) } }.AddComponent<BoxCollider>();
        var body = box.Object.AddComponent<RigidBody>();
        Physics.IgnoreCollision(ghost, box);
        for (int i = 0; i < 150; i++)
            host.Step(0.02f);
        // The exact list shows that passing through the area reports one entry and one exit, not
        // one per frame.
        Assert.Equal(["in box", "out box"], seen.All);
        Assert.Equal("bump box 0", landed.All[0]);
        Assert.InRange(body.Position.Y, 0.4f, 0.6f);
        Assert.Empty(host.Errors);
    }

    [Fact]
    public void Falling_bodies_land_only_on_layers_with_which_they_collide()
    {
        using var host = new Host();
        Block("Ground", new(0, -0.5f, 0), new(100, 1, 100));
        // The top of the wall is at y = 2. The loot starts above it, but ends at 0.5 on the
        // ground, since its layer does not collide with that of the wall.
        Block("Wall", new(20, 1, 0), new(4, 2, 4));
        var crate = Falling("Default", new(0, 3, 0));
        var loot = Falling("DropLoot", new(20, 4, 0));
        var thrown = Falling("Default", new(-20, 0.5f, 0));
        // An impulse of 10 on a mass of 2 gives 5 m/s, and 5 * 5 / (2 * 9.81) is about 1.3 m.
        thrown.AddForce(new(0, 10, 0), ForceMode.Impulse);
        // An object has at most one RigidBody, so adding a second returns the first.
        Assert.Same(thrown, thrown.Object.AddComponent<RigidBody>());
        float highest = 0;
        for (int i = 0; i < 200; i++)
        {
            host.Step(0.02f);
            highest = MathF.Max(highest, thrown.Position.Y);
        }
        Assert.Equal(0.5f, crate.Position.Y, 0.05f);
        Assert.Equal(0.5f, loot.Position.Y, 0.05f);
        Assert.InRange(highest, 1.5f, 2);                       // the impulse throws the body up by 1.3 m, from a height of 0.5 m
        // The ray finds the crate where it has landed, so colliders follow their bodies.
        Assert.True(Physics.Raycast(new(0, 5, 0), -Vector3.UnitY, out var hit));
        Assert.Same(crate.Object, hit.Collider!.Object);

        // Setting Position moves the body at once. After one frame it may have fallen by no more
        // than 0.05.
        crate.Position = new(0, 4, 3);                          // the crate falls from its new position
        host.Step(0.02f);
        Assert.Equal(4, crate.Position.Y, 0.05f);
        Assert.Empty(host.Errors);

        static void Block(string layer, Vector3 at, Vector3 size)
        {
            var block = new SceneObject(layer) { Layer = Layers.IndexOf(layer) };
            block.Transform.Position = at;
            block.AddComponent<BoxCollider>().Size = size;
        }

        static RigidBody Falling(string layer, Vector3 at)
        {
            var subject = new SceneObject { Layer = Layers.IndexOf(layer) };
            subject.Transform.Position = at;
            subject.AddComponent<BoxCollider>();
            var body = subject.AddComponent<RigidBody>();
            body.Mass = 2;
            return body;
        }
    }

    [Fact]
    public void Landing_limbs_allocate_no_memory()
    {
        using var host = new Host();
        var ground = new SceneObject { Layer = Layers.IndexOf("Ground") };
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.AddComponent<BoxCollider>().Size = new(100, 1, 100);
        // Lists in the engine sometimes grow and allocate memory, so only the lowest of eight results counts.
        long least = long.MaxValue;
        for (int wave = 0; wave < 8; wave++)
        {
            var limbs = new List<RigidBody>();
            for (int i = 0; i < 20; i++)
            {
                var limb = new SceneObject { Layer = Layers.IndexOf("Ragdoll") };
                // A distance of 2 between the limbs keeps them from touching each other.
                limb.Transform.Position = new(i * 2, 1.2f, 0);
                limb.AddComponent<CapsuleCollider>();
                limbs.Add(limb.AddComponent<RigidBody>());
            }
            // The first frames after creation are left out of the measurement. The 40 measured
            // ones cover 0.8 s, in which the limbs fall and land.
            for (int i = 0; i < 3; i++)
                host.Step(0.02f);
            long before = GC.GetAllocatedBytesForCurrentThread();
            for (int i = 0; i < 40; i++)
                host.Step(0.02f);
            least = Math.Min(least, GC.GetAllocatedBytesForCurrentThread() - before);
            // Comes after the measurement, so its own allocations do not count. The range shows
            // that the limbs have fallen but not through the ground.
            Assert.All(limbs, static limb => Assert.InRange(limb.Position.Y, -1, 1.1f));
            // Each wave starts with nothing but the ground, so the waves are comparable.
            foreach (var limb in limbs)
                EngineObject.DestroyNow(limb.Object);
        }
        Assert.Equal(0, least);
    }

    [Fact]
    public void An_agent_walks_around_a_wall_and_around_a_person_who_appears_on_its_path()
    {
        using var host = new Host();
        var person = new Footprint(new(1.6f, 8), new(0.3f), 0);
        // The second vector is half the size: the wall reaches from x = -3 to 3 and from z = 4.5
        // to 5.5. The checks below add a margin of 0.2.
        NavMesh.Current.Add(this, new(new(0, 5), new(3, 0.5f), 0));
        var agent = new SceneObject().AddComponent<NavAgent>();
        agent.Destination = new(0, 0, 10);
        float widest = 0;
        // HasPath has to be true as soon as the destination is set, or the loop would not run at
        // all. 600 frames, or 10 s, is the limit for the walk.
        for (int i = 0; i < 600 && agent.HasPath; i++)
        {
            if (i == 100)
                NavMesh.Current.Add("a person", person, isPerson: true);
            host.Step(1 / 60f);
            var at = agent.Transform.Position;
            widest = MathF.Max(widest, MathF.Abs(at.X));
            // The person exists from frame 100 on, so earlier positions are not compared.
            Assert.True(i < 100 || Vector2.Distance(new(at.X, at.Z), person.Center) > 0.5f, $"The agent walked through a person at {at}");
            Assert.False(MathF.Abs(at.X) < 3.2f && MathF.Abs(at.Z - 5) < 0.7f, $"The agent walked through the wall at {at}");
        }
        Assert.True(Vector3.Distance(agent.Transform.Position, new(0, 0, 10)) < 0.05f);
        // To get past the end of the wall at x = 3 the agent must reach 3.2, and a value above 4
        // would be a needless detour.
        Assert.InRange(widest, 3.2f, 4);
    }

    [Fact]
    public void A_person_beside_the_corner_of_a_wall_can_walk_behind_the_wall()
    {
        using var host = new Host();
        NavMesh.Current.Add("a wall", new(default, new(0.9f, 0.35f), 0));
        // The start is just 0.15 beyond the end of the wall and 0.31 behind its face, and must
        // still count as a place to walk from.
        Assert.True(NavMesh.Current.FindPath(new(1.05f, 0, 0.66f), new(0, 0, 0.71f), []));
    }

    [Fact]
    public void A_path_leads_around_people_or_through_them_if_there_is_no_room()
    {
        using var host = new Host();
        // FindPath replaces the content of the list, so the same list serves all searches.
        var path = new List<Vector3>();
        Vector3 from = default, to = new(0, 0, 10);
        NavMesh.Current.Add("a person", new(new(0, 5), new(0.3f), 0), isPerson: true);
        Assert.True(NavMesh.Current.FindPath(from, to, path));
        Assert.True(path.Count > 2);

        // These two walls leave no room beside the person, so the path leads straight through the person.
        NavMesh.Current.Add("walls", new(new(-30.6f, 5), new(30, 0.5f), 0));
        NavMesh.Current.Add("walls", new(new(30.6f, 5), new(30, 0.5f), 0));
        Assert.True(NavMesh.Current.FindPath(from, to, path));
        Assert.Equal([from, to], path);

        // People and walls on the ground floor do not affect paths on the floor above.
        Vector3 up = new(0, 3, 0);
        // Reaches from x = -0.7 to 0.7 and so closes the gap of 1.2 between the two walls.
        NavMesh.Current.Add("a wall", new(new(0, 5), new(0.7f, 0.5f), 0));
        Assert.True(NavMesh.Current.FindPath(from + up, to + up, path));
        Assert.Equal(2, path.Count);

        // Three more walls close off the destination, so the path ends in front of the walls.
        NavMesh.Current.Add("walls", new(new(-60, 20), new(0.5f, 30), 0));
        NavMesh.Current.Add("walls", new(new(60, 20), new(0.5f, 30), 0));
        NavMesh.Current.Add("walls", new(new(0, 49), new(60, 0.5f), 0));
        Assert.False(NavMesh.Current.FindPath(from, to, path));
        // The near face of the walls is at z = 4.5. The search returns false, but the corners that
        // it does give stay in front of it.
        Assert.All(path, corner => Assert.True(corner.Z < 4.5f));
        // Opens the gap again. Only the person stands in it, and people do not make a destination
        // unreachable.
        NavMesh.Current.Remove("a wall");
        Assert.True(NavMesh.Current.FindPath(from, to, path));
    }

    [Fact]
    public void A_body_takes_the_pose_that_it_is_given()
    {
        var content = new MemoryContent();
        content["poses.txt"] = File.ReadAllText(Path.Combine(Repository, "content/poses.txt"));
        using var host = new Host(new() { Content = content });
        var body = new SceneObject().AddComponent<FigureBody>();
        float standing = body[Bone.Head].Position.Y;
        body.SetPose("hide", 0.2f);
        // 20 frames cover 0.4 s, more than the 0.2 given to SetPose. The pose set with 0 is
        // checked after a single frame.
        for (int i = 0; i < 20; i++)
            host.Step(0.02f);
        Assert.InRange(standing, 1.5f, 1.9f);
        // The head must come down by at least 0.4 from the height measured before the first pose.
        Assert.InRange(body[Bone.Head].Position.Y, 0.7f, standing - 0.4f);
        body.SetPose("aim", 0);
        host.Step(0.02f);
        Assert.True(body[Bone.Weapon].Position.Z > 0.2f, "The weapon is not in front of the body");
        Assert.True(Vector3.Distance(body[Bone.RightHand].Position, body[Bone.Weapon].Position) < 0.2f, "The hand does not hold the weapon");
        Assert.Empty(host.Errors);
    }

    static string Repository
    {
        get
        {
            string at = AppContext.BaseDirectory;
            // Climbs from the folder of the test program to the one that holds the solution file.
            // If there is none, GetDirectoryName returns null at the root and the next
            // Path.Combine throws.
            while (!File.Exists(Path.Combine(at, "Vosk.slnx")))
                at = Path.GetDirectoryName(at)!;
            return at;
        }
    }
}
