using Korvel.Autogen;
using Korvel.Content.Quill;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Tests damage, status effects and other rules of a fight, without loading a level.</summary>
public sealed class RulesTests : IDisposable
{
    const string Scripts = """
        func Watch(self: Entity) {
            var hit = WaitDamage(self)
            while Health_IsAlive(self) {
                IntCounter_Inc(self)
                hit = WaitDamage(self)
            }
            IsReachedTag_Ensure(self)
        }

        func Shoot(self: Entity, target: Entity, amount: float) {
            var d = new DamageData
            d.Amount = amount
            var r = Make(LEVEL)
            DamageRequest_receiver(r, target)
            DamageRequest_inflictor(r, self)
            DamageRequest_data(r, d)
            MakeDamageEvent(r)
            Destroy(r)
        }
        """;

    readonly WindowStage _stage = new();
    readonly EntityWorld _level = G.ECS!.StartupWorld(EnumWorld.LEVEL, new() { UpdateData = new(ecs.Integration.MakeLevelSystems) });

    public void Dispose()
    {
        G.ECS!.Destroy(EnumWorld.LEVEL);
        Assert.Empty(_stage.Host.Errors);
        _stage.Dispose();
    }

    Entity Unit(EnumParty party, float health, Vector3 position = default)
    {
        var unit = _level.NewEntity();
        unit.Add<ecs.Unit>();
        unit.Get<ecs.Party>().type = party;
        unit.Set(new ecs.Health { Current = health, Max = health });
        unit.Get<ecs.TRS>().Empty("unit", position);
        return unit;
    }

    Entity Hit(Entity receiver, float amount, Entity inflictor = default, bool isCritical = false)
    {
        var hit = _level.NewEntity();
        hit.Set(new ecs.DamageEvent { receiver = receiver, inflictor = inflictor, data = new() { Amount = amount, IsCritical = isCritical } });
        return hit;
    }

    static IEnumerable<Label> Shown() => UI.GetWindow<FloatTextWindow>()!.GetComponentsInChildren<Label>().Where(label => label.Object.ActiveInScene);

    void Run(string function, params Val[] args) =>
        _level.NewEntity().Get<ecs.RunScript>().script = new ConfQuill { module = "m", fn = "m." + function }.Start(args);

    [Fact]
    public void Damage_counts_at_once_and_scripts_that_wait_for_damage_continue_in_the_next_frame()
    {
        var types = Registration.Register();
        var (modules, problems) = Compiler.Compile(types, [("m.quill", Scripts)]);
        Assert.Empty(problems);
        G.VM = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        Entity enemy = Unit(EnumParty.EVIL, 100), player = Unit(EnumParty.PLAYER, 100);

        Run("Watch", enemy.ToVal(G.VM));
        G.ECS!.Update();
        Frame(30, health: 70, heard: 0);
        Frame(30, health: 40, heard: 1);     // this hit comes one frame after the first, and the script must not miss it
        Frame(0, health: 40, heard: 2);
        Frame(41, health: 0, heard: 2);
        Assert.False(enemy.Has<ecs.IsReachedTag>());
        G.ECS!.Update();
        Assert.True(enemy.Has<ecs.IsReachedTag>(), "the script notices the enemy's death");
        Assert.Equal(41, enemy.Get<ecs.LastDamageData>().Data.Amount);
        Assert.Equal(0, new FilterQuery().With<ecs.DamageRequest>().In(_level).Count + new FilterQuery().With<ecs.DamageWaitRequest>().In(_level).Count
            + new FilterQuery().With<ecs.DamageEvent>().In(_level).Count);

        void Frame(float amount, float health, int heard)
        {
            if (amount > 0)
                Run("Shoot", player.ToVal(G.VM), enemy.ToVal(G.VM), Val.NewFlt(G.VM, amount));
            G.ECS!.Update();
            Assert.Equal((health, heard), (enemy.Get<ecs.Health>().Current, enemy.Get<ecs.IntCounter>().Value));
        }
    }

    [Theory]
    [InlineData(10, 2.5f, 8)]       // halves are rounded to the even number: 2.5 to 2, and 3.5 to 4
    [InlineData(10, 3.5f, 6)]
    [InlineData(5, 5.4f, 0)]
    [InlineData(5, 4.6f, 0)]
    [InlineData(5, -3, 8)]
    public void Health_falls_by_whole_points(float health, float amount, float left)
    {
        var unit = Unit(EnumParty.EVIL, health);
        Hit(unit, amount);
        G.ECS!.Update();
        Assert.Equal(left, unit.Get<ecs.Health>().Current);
    }

    [Fact]
    public void Waiting_scripts_get_the_last_of_several_hits_and_immortal_or_destroyed_units_are_not_hurt()
    {
        Entity unit = Unit(EnumParty.EVIL, 100), immortal = Unit(EnumParty.EVIL, 100), gone = Unit(EnumParty.EVIL, 100), shooter = Unit(EnumParty.PLAYER, 100);
        immortal.Get<ecs.Health>().IsImmortal = true;
        Entity wait = Wait(unit), immortalWait = Wait(immortal), idle = Wait(shooter);
        Hit(unit, 10);
        Hit(unit, 20, shooter);
        Hit(immortal, 50);
        Hit(gone, 50);
        gone.Destroy();
        G.ECS!.Update();

        Assert.Equal((70, 100), (unit.Get<ecs.Health>().Current, immortal.Get<ecs.Health>().Current));
        Assert.False(immortal.Has<ecs.LastDamageData>());
        Assert.True(wait.Has<ecs.DoneTag>() && immortalWait.Has<ecs.DoneTag>() && !idle.Has<ecs.DoneTag>());
        Assert.Equal((shooter, 20), (wait.Get<ecs.DamageWaitRequest>().result_inflictor, wait.Get<ecs.DamageWaitRequest>().Data.Amount));

        Entity Wait(Entity waiter)
        {
            var request = _level.NewEntity();
            request.Get<ecs.DamageWaitRequest>().waiter = waiter;
            return request;
        }
    }

    [Fact]
    public void Hits_on_the_player_show_no_number_and_critical_hits_on_enemies_add_a_word()
    {
        Entity enemy = Unit(EnumParty.EVIL, 100), player = Unit(EnumParty.PLAYER, 100);
        player.Add<ecs.IsPlayerControlTag>();
        static int Texts() => Shown().Count();
        Hit(player, 10);
        Hit(enemy, 0);
        G.ECS!.Update();
        Assert.Equal(0, Texts());
        Hit(enemy, 10);
        G.ECS!.Update();
        Assert.Equal(1, Texts());
        Hit(enemy, 10, isCritical: true);
        G.ECS!.Update();
        Assert.Equal(3, Texts());
    }

    [Theory]
    [InlineData("Head", 10, 2)]
    [InlineData("Head", 9, 1)]
    [InlineData("Chest", 10, 1)]
    public void A_deadly_head_shot_is_announced_above_the_number(string part, float amount, int texts)
    {
        var enemy = Unit(EnumParty.EVIL, 10);
        var body = EngineObject.Instantiate(Resources.Load<UnitModelController>("Characters/GunnerBody")!);
        body.Init([], []);
        enemy.Get<ecs.UnitView>().Model = body;
        CameraManager.Main.Transform.Position = new(3, 1.6f, 20);
        ref var hit = ref Hit(enemy, amount).Get<ecs.DamageEvent>().data;
        (hit.Collider, hit.Point) = (body.GetColliderFromEffector(part), new(3, 1.6f, 30));
        G.ECS!.Update();
        _stage.Run(0.5f);
        string[] shown = [.. Shown().OrderByDescending(static label => label.Transform.Position.Y).Select(static label => label.Text)];
        Assert.Equal(texts, shown.Length);
        Assert.Equal(texts == 2, shown[0] == "HEADSHOT <sprite=0 color=#FF2A36FF>");
    }

    [Fact]
    public void A_shot_continues_scripts_that_wait_for_its_shooter_or_for_any_shooter()
    {
        Entity first = Unit(EnumParty.EVIL, 1), second = Unit(EnumParty.EVIL, 1);
        Entity forFirst = Wait(first), forAnybody = Wait(default);
        _level.NewEntity().Get<ecs.ShootEvent>().Shooter = second;
        G.ECS!.Update();
        Assert.True(!forFirst.Has<ecs.DoneTag>() && forAnybody.Has<ecs.DoneTag>());
        Entity late = Wait(second);
        G.ECS!.Update();
        Assert.False(late.Has<ecs.DoneTag>(), "a shot is noticed only in its own frame");

        Entity Wait(Entity shooter)
        {
            var request = _level.NewEntity();
            request.Get<ecs.WaitShootEventRequest>().TargetShooter = shooter;
            return request;
        }
    }

    [Theory]
    [InlineData(EnumParty.PLAYER, EnumQueryParty.QUERY_ENEMIES, EnumGetUnitsAliveFilter.ANY, "near dead")]
    [InlineData(EnumParty.PLAYER, EnumQueryParty.QUERY_ENEMIES, EnumGetUnitsAliveFilter.ALIVE, "near")]
    [InlineData(EnumParty.PLAYER, EnumQueryParty.QUERY_ENEMIES, EnumGetUnitsAliveFilter.DIED, "dead")]
    [InlineData(EnumParty.EVIL, EnumQueryParty.QUERY_ENEMIES, EnumGetUnitsAliveFilter.ANY, "friend")]
    [InlineData(EnumParty.PLAYER | EnumParty.EVIL, EnumQueryParty.QUERY_ALLIES, EnumGetUnitsAliveFilter.ANY, "near dead")]
    [InlineData(EnumParty.NEUTRAL, EnumQueryParty.QUERY_ENEMIES, EnumGetUnitsAliveFilter.ANY, "")]
    [InlineData(EnumParty.NEUTRAL, EnumQueryParty.QUERY_SELF, EnumGetUnitsAliveFilter.ALIVE, "neutral")]
    [InlineData(EnumParty.PLAYER, default(EnumQueryParty), EnumGetUnitsAliveFilter.ANY, "")]
    public void Units_can_be_searched_by_party_health_and_distance(EnumParty asking, EnumQueryParty wanted, EnumGetUnitsAliveFilter alive, string expected)
    {
        Dictionary<Entity, string> names = new()
        {
            [Unit(EnumParty.EVIL, 10, new(9.9f, 0, 0))] = "near",
            [Unit(EnumParty.TRAP, 0)] = "dead",
            [Unit(EnumParty.FRIEND, 10)] = "friend",
            [Unit(EnumParty.NEUTRAL, 10)] = "neutral",
            [Unit(EnumParty.EVIL, 10, new(0, 0, 10))] = "at the edge",
            [Unit(EnumParty.EVIL, 10)] = "disabled",
        };
        ecs.Integration.DisableEntity(names.Single(unit => unit.Value == "disabled").Key);
        var request = _level.NewEntity();
        request.Set(new ecs.FilterUnitsRequest { party_type = asking, query_party = wanted, alive_filter = alive, radius = 10 });
        G.ECS!.Update();
        Assert.True(request.Has<ecs.DoneTag>());
        Assert.Equal(expected, string.Join(" ", request.Get<ecs.FilterUnitsRequest>().found_units.Select(unit => names[unit])));
    }

    [Fact]
    public void Units_count_as_visible_only_well_inside_the_screen_and_in_front_of_the_camera()
    {
        var camera = new SceneObject("camera").AddComponent<Camera>();
        camera.Target = new(100, 100);
        camera.IsOrthographic = true;
        camera.OrthographicSize = 5;
        var renderer = new SceneObject("body").AddComponent<Renderer>();
        var unit = _level.NewEntity();
        unit.Get<ecs.RendererComponent>().Renderer = renderer;
        unit.Get<ecs.CheckVisibleState>().CamerasForChecking = [camera];
        Assert.Equal([true, true, false, false], new Vector3[] { new(0, 0, 9), new(0, 3, 9), new(0, 3.5f, 9), new(0, 0, -9) }.Select(IsSeen));
        Assert.True(IsSeen(new(0, 0, 9)));
        EngineObject.DestroyNow(renderer.Object);
        G.ECS!.Update();
        Assert.False(unit.Has<ecs.IsCameraVisibleTag>(), "a destroyed unit is not visible");

        bool IsSeen(Vector3 position)
        {
            renderer.Transform.Position = position;
            G.ECS!.Update();
            return unit.Has<ecs.IsCameraVisibleTag>();
        }
    }

    [Fact]
    public void Status_effects_end_by_real_time_and_cannot_be_extended()
    {
        var unit = Unit(EnumParty.EVIL, 10);
        ref var effects = ref unit.Get<ecs.StatusEffects>();
        Clock.Scale = 0;
        Assert.True(effects.Add(EnumStatusEffect.STUN, 1));
        Assert.True(effects.Add(EnumStatusEffect.BURN, -1));
        Assert.False(effects.Add(EnumStatusEffect.STUN, 9));
        Pass(0.9f);
        Assert.True(effects.IsActive(EnumStatusEffect.STUN));
        Pass(0.2f);
        Assert.True(!effects.IsActive(EnumStatusEffect.STUN) && effects.IsActive(EnumStatusEffect.BURN));

        effects.Remove(EnumStatusEffect.BURN);
        Assert.False(effects.IsActive(EnumStatusEffect.BURN));
        Assert.False(effects.Add(EnumStatusEffect.BURN, 1), "a removed effect can be added again only in the next frame");
        Pass(0);
        Assert.True(effects.Add(EnumStatusEffect.BURN, 1));

        void Pass(float seconds)
        {
            _stage.Run(seconds);
            G.ECS!.Update();
        }
    }

    [Fact]
    public void Modifiers_add_up_within_limits_and_are_removed_one_by_one()
    {
        var modifiers = new ecs.Modifiers();      // a new component works without Init
        Assert.Equal((1, 1, 0, 0), (modifiers.GetValue(EnumModifier.APS_MULT), modifiers.GetValue(EnumModifier.MOVE_SPEED_MULT),
            modifiers.GetValue(EnumModifier.BONUS_DAMAGE), modifiers.GetValue(default)));
        var slower = new ConfModifier { type = EnumModifier.APS_MULT, value = -0.5f };
        modifiers.Add(slower);
        modifiers.Add(slower);
        Assert.Equal(0.2f, modifiers.GetValue(EnumModifier.APS_MULT));
        Assert.False(modifiers.Remove(new() { type = EnumModifier.APS_MULT, value = -0.5f, ttl_sec = 1 }));
        Assert.True(modifiers.Remove(new() { type = EnumModifier.APS_MULT, value = -0.5004f }));
        Assert.Equal(0.5f, modifiers.GetValue(EnumModifier.APS_MULT), 0.001f);
        Assert.True(modifiers.Remove(slower));
        Assert.False(modifiers.Remove(slower));
        Assert.Equal(1, modifiers.GetValue(EnumModifier.APS_MULT), 0.001f);
    }

    [Fact]
    public void A_destroyed_health_bar_is_forgotten()
    {
        var bar = EngineObject.Instantiate(Resources.Load<SceneObject>("UI/Bars/Enemy")!).GetComponentInChildren<StatBar>(true)!;
        var view = new ecs.HealthView();
        view.AddView(bar);
        Assert.Same(bar, view.GetHPBar());
        EngineObject.DestroyNow(bar.Object);
        view.Set(5);
        view.Hide();
        Assert.Null(view.GetHPBar());
        Assert.Equal(0, new ecs.SpawnerInfo().Count);
    }

    [Fact]
    public void Charge_returns_in_whole_points_and_an_effect_remembers_who_caused_it()
    {
        var stamina = new ecs.Stamina { max = 10, current = 7 };
        Assert.Equal((true, 0u), (stamina.TrySpend(7), stamina.current));
        stamina.Add(25);
        Assert.Equal(10u, stamina.current);
        stamina.Add(-30);
        Assert.Equal((false, 0u), (stamina.TrySpend(1), stamina.current));

        var unit = Unit(EnumParty.FRIEND, 10);
        unit.Set(stamina);
        unit.Get<ecs.StaminaRestore>().per_sec = 30;       // 30 points of charge per second are 0.6 points in each frame of 0.02 seconds
        var systems = new SystemList(_level).Add(new ecs.StaminaRestoreSystem());
        systems.Init();
        uint[] seen = new uint[4];
        for (int i = 0; i < seen.Length; i++)
        {
            _stage.Run(0.02f);
            systems.Run();
            seen[i] = unit.Get<ecs.Stamina>().current;
        }
        Assert.Equal([0u, 1u, 1u, 2u], seen);

        var trap = _level.NewEntity();
        ecs.Inflictor.AddTo(unit, trap);
        unit.Get<ecs.Party>().type = EnumParty.EVIL;
        Assert.Equal((unit, EnumParty.FRIEND), (trap.Get<ecs.Inflictor>().entity, trap.Get<ecs.Inflictor>().party));
    }

    [Fact]
    public void A_follower_walks_after_its_leader_and_becomes_an_obstacle_when_it_stops()
    {
        Entity follower = Unit(EnumParty.FRIEND, 10), leader = Unit(EnumParty.PLAYER, 10, new(3, 0, 0));
        var body = follower.Get<ecs.TRS>().tfm!;
        var agent = body.Object.AddComponent<NavAgent>();
        var obstacle = body.Object.AddComponent<NavObstacle>();
        follower.Get<ecs.NavAgent>().Init(body, null);
        var order = _level.NewEntity();
        order.Set(new ecs.NavTransformRequest { entity = follower, target = leader });
        order.Get<ecs.NavTransformRequest>().Init();
        Assert.True(agent.Enabled && !obstacle.Enabled);
        var systems = new SystemList(_level).Add(new ecs.NavSystem());
        systems.Init();
        leader.Get<ecs.TRS>().pos = new(0, 0, 3);
        for (int i = 0; i < 100; i++)
        {
            systems.Run();
            _stage.Run(0.02f);
        }
        Assert.True(Vector3.Distance(new(0, 0, 3), body.Position) < 0.1f, $"{body.Position}");
        order.Get<ecs.NavTransformRequest>().Deinit();
        Assert.True(!agent.Enabled && obstacle.Enabled && !agent.TurnsObject);
    }
}
