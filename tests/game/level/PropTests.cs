using System.Reflection;
using Korvel.Autogen;
using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>Components of weapons, and of objects in a level, such as walls that break.</summary>
public sealed class PropTests : IDisposable
{
    readonly Host _host = new(new() { Content = new MemoryContent() });

    public void Dispose()
    {
        try
        {
            Assert.Empty(_host.Errors);
        }
        finally
        {
            _host.Dispose();
        }
    }

    void Run(float seconds)
    {
        for (float time = 0; time < seconds - 0.01f; time += 0.02f)
            _host.Step(0.02f);
    }

    static SceneObject Box(string name, Vector3 position, bool isTrigger = false, Transform? parent = null)
    {
        var box = new SceneObject(name);
        box.Transform.SetParent(parent);
        box.Transform.Position = position;
        box.AddComponent<BoxCollider>().IsTrigger = isTrigger;
        return box;
    }

    static T With<T>(SceneObject subject, params (string Field, object Value)[] fields) where T : Component, new()
    {
        subject.SetActive(false);
        var component = subject.AddComponent<T>();
        foreach (var (field, value) in fields)
            typeof(T).GetField(field, BindingFlags.NonPublic | BindingFlags.Public | BindingFlags.Instance)!.SetValue(component, value);
        subject.SetActive(true);
        return component;
    }

    [Theory]
    [InlineData("Default")]
    [InlineData("Ragdoll")]                     // the layer of fallen units
    public void A_destructible_wall_breaks_when_something_hits_it(string layer)
    {
        var wall = Box("wall", new(0, 0, 0));
        var piece = Box("piece", new(3, 0, 0), parent: wall.Transform).AddComponent<RigidBody>();
        piece.IsKinematic = true;
        With<DestructibleWall>(wall);
        Run(0.2f);
        Assert.Equal(3, piece.Transform.Position.X);
        var thrown = Box("thrown", new(0, 2, 0));
        thrown.Layer = Layers.IndexOf(layer);
        thrown.AddComponent<RigidBody>();
        Run(1);
        Assert.False(piece.IsKinematic || wall.GetComponent<Collider>()!.Enabled);
        Assert.True(piece.Transform.Position.X > 3.5f, "the piece flies away from the hit");
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]                          // such as a snowstorm, which must not stop bullets
    public void Areas_report_objects_that_enter_and_can_keep_rain_out(bool isTrigger)
    {
        var zone = With<TriggerZone>(Box("zone", default, isTrigger: true));
        With<WeatherFXBlocker>(zone.Object);
        var seen = new List<string>();
        zone.OnTrigger += other => seen.Add(other.Name);
        var rain = Box("rain", new(5, 0, 0), isTrigger);
        rain.Tag = "WeatherFX";
        var drops = With<ParticleSystem>(rain, ("Loops", true));
        Run(0.1f);
        Assert.True(drops.IsPlaying);
        rain.Transform.Position = default;
        Run(0.4f);                              // until the last drops have fallen
        Assert.Equal(["rain"], seen);
        Assert.False(drops.IsPlaying);
        rain.Transform.Position = new(5, 0, 0);
        Run(0.1f);
        Assert.True(drops.IsPlaying);
    }

    [Fact]
    public void An_emitter_uses_the_same_objects_again_and_destroys_them_when_it_is_destroyed()
    {
        var leaf = new SceneObject("leaf");
        var emitter = With<ClusterEmitter>(new SceneObject("emitter"), ("Clusters", new List<SceneObject> { leaf }), ("MaxClusters", 3),
            ("ClusterAcceleration", 2f), ("SpawnRate", 0.1f), ("LifeTime", 0.5f), ("Shape", new Vector2(1, 1)));
        int most = 0;
        for (int i = 0; i < 100; i++)
        {
            Run(0.02f);
            var flying = Leaves().Where(static one => one.ActiveSelf).ToList();
            most = Math.Max(most, flying.Count);
            Assert.All(flying, one => Assert.InRange(one.Transform.Position.Z, -0.01f, 1.2f));
        }
        Assert.Equal(3, most);
        EngineObject.DestroyNow(emitter);
        Run(0.02f);
        Assert.Empty(Leaves());

        static IEnumerable<SceneObject> Leaves() => Scenes.Active.Roots.Where(static one => one.Name == "leaf(Clone)");
    }

    [Fact]
    public void A_weapon_returns_to_its_place_after_the_recoil_and_its_barrels_stop_after_a_while()
    {
        var kick = new SceneObject("gun").AddComponent<WeaponFeedbacks>();
        kick.OnFire();
        Run(0.2f);
        Assert.Equal(2.5f, Angle(), 0.1f);
        kick.OnFire();                          // interrupts the first recoil
        Run(0.02f);
        Assert.True(Angle() < 2);
        Run(0.9f);
        Assert.Equal(0, Angle(), 0.1f);

        var barrels = With<Spinner>(new SceneObject("barrels"), ("Speed", new Vector3(0, 0, 600)));
        var fire = new SceneObject("fire");
        var flame = With<ParticleSystem>(fire, ("Loops", true), ("PlaysOnActivation", false));
        var gun = With<ChaingunFireFX>(fire, ("_animation", barrels), ("_particle", flame));
        Run(0.1f);
        Assert.False(flame.IsPlaying || barrels.Speed != default);
        gun.OnFire();
        Run(0.1f);
        Assert.True(flame.IsPlaying && barrels.Speed.Z > 20);
        Run(5);
        Assert.False(flame.IsPlaying || barrels.Speed != default);

        float Angle() => Maths.Angle(kick.Transform.LocalRotation, Quaternion.Identity);
    }

    [Fact]
    public void A_weapon_alternates_between_its_scopes_and_its_color_tints_the_whole_model()
    {
        var scopes = new List<Transform> { new SceneObject("iron").Transform, new SceneObject("optic").Transform };
        var weapon = With<Demo.Scripts.Runtime.Base.Weapon>(new SceneObject("rifle"), ("scopes", scopes));
        Assert.Equal(["optic", "iron", "optic"], Enumerable.Range(0, 3).Select(_ => weapon.GetAimPoint().Name));
        var renderer = weapon.Object.AddComponent<Renderer>();
        var model = With<WeaponModelController>(weapon.Object, ("_renderers", new[] { renderer }));
        model.Init();
        model.SetColorMark(EnumColorMarkType.RED, 0, 0);
        Assert.Equal(EquipmentExtension.GetColorByColorMark(EnumColorMarkType.RED).WithAlpha(1), renderer.Materials[0].GetColor("_Color"));
        model.SetColorMark(EnumColorMarkType.NONE, 0, 0);
        Assert.Equal(0, renderer.Materials[0].GetColor("_Color").A);
        model.MakeImpulse(0.1f, 1);             // must not fail, although this weapon cannot shake the camera
    }

    [Fact]
    public void Scripts_can_change_the_materials_of_a_hidden_object()
    {
        using var host = new Host(new() { Content = new MemoryContent { ["assets/Materials/Rust.yaml"] = "class: Material\n_colors: {_BaseColor: \"804020\"}\n_floats: {_RimMax: 0.5}\n" } });
        var wall = new SceneObject("Wall");
        var renderer = wall.AddComponent<Renderer>();
        renderer.Materials = [Material.Plain(), Material.Plain()];
        var materials = new ecs.ObjectMaterials();
        wall.SetActive(false);
        materials.TakeFrom(wall.Transform);
        materials.ChangeMaterial();
        Assert.Equal(Color.White, renderer.Materials[0].GetColor("_BaseColor"));
        materials.ChangeMaterial("Materials/Rust");
        Assert.Equal(2, renderer.Materials.Length);
        Assert.Same(renderer.Materials[0], renderer.Materials[1]);
        Assert.Equal((128 / 255f, 0.5f), (renderer.Materials[0].GetColor("_BaseColor").R, renderer.Materials[0].GetFloat("_RimMax")));
        Assert.Throws<Core.NullResourcesLoadException>(() => materials.ChangeMaterial("Materials/Gold"));
    }

    [Fact]
    public void A_scene_can_limit_how_far_cameras_see_until_it_is_removed()
    {
        var rig = new SceneObject("Rig").Transform;
        With<Camera>(Below("Main"), ("IsMain", true));
        var views = new[] { Below("Play").AddComponent<VirtualCamera>(), Below("Aim").AddComponent<VirtualCamera>() };
        views[1].Object.SetActive(false);
        (views[0].Far, views[1].Far) = (300, 300);
        var fog = With<InitClipDistance>(new SceneObject("Fog"), ("_farClipDistance", 80f));
        Run(0.1f);
        Assert.All(views, view => Assert.Equal(80, view.Far));
        EngineObject.Destroy(fog.Object);
        Run(0.1f);
        Assert.All(views, view => Assert.Equal(300, view.Far));

        SceneObject Below(string name)
        {
            var part = new SceneObject(name);
            part.Transform.SetParent(rig);
            return part;
        }
    }

    [Fact]
    public void Random_points_in_flat_areas_are_spread_evenly_and_lie_on_the_ground()
    {
        var area = new SceneObject("area");
        area.Transform.Position = new(10, 1, 7);
        var box = With<BoxCollider2D>(area, ("Size", new Vector2(4, 2)));
        var spawner = With<ecs.SpawnerBox2DCollider>(area, ("_collider", box));
        var circle = With<CircleCollider2D>(area, ("Radius", 2f));
        int inner = 0;
        for (int i = 0; i < 1000; i++)
        {
            var point = spawner.GetPointOnCollider();
            Assert.True(point is { X: >= 8 and <= 12, Y: 0, Z: >= 0 and <= 2 });
            float distance = Vector2.Distance(new(10, 1), circle.GetRandomPoint());
            Assert.True(distance <= 2.001f);
            inner += distance < 1 ? 1 : 0;
        }
        Assert.InRange(inner, 180, 320);            // a quarter of the area, so about 250 of the 1000 points
    }

    [Fact]
    public void Distant_objects_get_a_lower_sorting_order_and_masks_follow_their_object()
    {
        var house = new SceneObject("house");
        house.Transform.Position = new(10, 5, 3);
        var wall = house.AddComponent<Renderer>();
        var depth = With<ecs.IsoDepth>(house);
        Assert.Equal((15987, 15987), (depth.curr_order, wall.SortingOrder));
        depth.UpdateOrder(5);
        Assert.Equal(15992, wall.SortingOrder);
        var door = new SceneObject("door");
        door.Transform.SetParent(house.Transform);
        var mask = door.AddComponent<SpriteMask>();
        With<ecs.IsoMask>(door, ("front", 2), ("back", -1));
        var cart = new SceneObject("cart").AddComponent<Renderer>();
        With<ecs.IsoDepthDynamic>(cart.Object);
        Run(0.02f);
        Assert.Equal((15994, 15991, 16000), (mask.FrontSortingOrder, mask.BackSortingOrder, cart.SortingOrder));
        cart.Transform.Position = new(0.75f, 0, 0.75f);
        Run(0.02f);
        Assert.Equal(15998, cart.SortingOrder);     // x + z is 1.5 and is rounded to 2, so the order is 16000 - 2
    }

    [Fact]
    public void A_light_fades_in_and_a_unit_turns_to_its_target_without_leaning()
    {
        var light = new SceneObject("light").AddComponent<Daylight>();
        var late = With<FIX_IK_START>(light.Object, ("_ik", light));
        Assert.False(light.Enabled);
        With<RecordScript>(light.Object, ("_volume", light));
        Run(0.02f);
        Assert.InRange(light.Weight, 0, 0.9f);
        Run(0.1f);
        Assert.Equal((1, true, false), (light.Weight, light.Enabled, late.Enabled));

        Transform unit = new SceneObject("unit").Transform, ahead = new SceneObject("ahead").Transform, target = new SceneObject("target").Transform;
        (ahead.Position, target.Position) = (new(0, 2, 5), new(6, 0, 8));
        With<TestAngle>(new SceneObject("rig"), ("_enable", true), ("_unit1", unit), ("_lookPoint", ahead), ("_autoAimTarget", target));
        Run(0.02f);
        Assert.InRange(Maths.Angle(unit.Forward, target.Position), 0, 4);
        Assert.InRange(Maths.Angle(unit.Up, Vector3.UnitY), 0, 15);
    }
}
