using System.Text.RegularExpressions;
using Korvel.Autogen;
using Korvel.Content.Quill;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Tests the C# functions that scripts can call, also with destroyed entities or null. In the scripts, 166039439 is the id of coins.</summary>
public sealed class NativeTests : IDisposable
{
    readonly WindowStage _stage = new();
    readonly EntityWorld _level = G.ECS!.StartupWorld(EnumWorld.LEVEL, new() { UpdateData = new(ecs.Integration.MakeLevelSystems) });

    public void Dispose()
    {
        if (G.ECS!.Has(EnumWorld.LEVEL))
            G.ECS.Destroy(EnumWorld.LEVEL);
        Assert.Empty(_stage.Host.Errors);
        _stage.Dispose();
    }

    /// <summary>Compiles a script. The returned delegate finds the script's functions by name.</summary>
    static Func<string, ConfQuill> Script(string text)
    {
        var types = Registration.Register();
        var (modules, problems) = Compiler.Compile(types, [("m.quill", text)]);
        Assert.Empty(problems);
        G.VM = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        return name => new ConfQuill { module = "m", fn = "m." + name };
    }

    static double Call(ConfQuill function, params Entity[] arguments)
    {
        var fiber = function.Execute([.. arguments.Select(entity => entity.ToVal(G.VM))]);
        double result = fiber.result.Count > 0 ? fiber.result.PopRelease()._num : 0;
        fiber.Release();
        return result;
    }

    static string ErrorOf(Action call) => Assert.ThrowsAny<Exception>(call).ToString();

    [Theory]
    [InlineData("Health_Current(e)")]
    [InlineData("Health_Ensure(e)")]
    [InlineData("HealthView_Hide(e)")]
    [InlineData("Disable(e)")]
    [InlineData("SetVisible(e, true)")]
    [InlineData("Move_StepTo(e, Vector3_zero(), 1.0)")]
    [InlineData("State_Set(e, \"run\")")]
    [InlineData("CreateHealthBarFor(e, \"UI/Bars/Enemy\")")]
    [InlineData("RemoveHealthBarFor(e)")]
    [InlineData("PlayParticleSystem(e)")]
    [InlineData("GetRunScriptResult(e)")]
    [InlineData("MakeDamageEvent(e)")]
    [InlineData("WaitDamage(e)")]
    [InlineData("Combat_FindTarget(e)")]
    [InlineData("Combat_FindTargetAttackPos(e, e)")]
    [InlineData("CreateWeaponEntity(new ProtoWeapon, e, 0, null, false)")]
    public void A_destroyed_entity_causes_an_error_that_names_the_native_function(string call)
    {
        var function = Script($$"""
            func Use(e: Entity) { {{call}} }
            func Ask(e: Entity): bool {
              Health_Del(e)
              Destroy(e)
              return Health_Exists(e) || IsAlive(e)
            }
            """);
        var gone = _level.NewEntity();
        gone.Add<ecs.Health>();
        gone.Destroy();
        var next = _level.NewEntity();
        next.Get<ecs.Health>().Current = 5;
        Assert.Equal(gone.Id, next.Id);

        foreach (var entity in new[] { gone, default })
        {
            Assert.Contains(call.Split('(')[0] + ":", ErrorOf(() => Call(function("Use"), entity)));
            Assert.Equal(0, Call(function("Ask"), entity));
        }
        Assert.Equal(5, next.Get<ecs.Health>().Current);
        Assert.Equal([typeof(ecs.Health)], next.Components);
    }

    [Fact]
    public void Null_is_an_error_where_a_value_is_needed_and_changes_nothing()
    {
        var function = Script("""
            func Memory(e: Entity) { LMemory().SetBool(null, true) }
            func Requests(e: Entity) { DamageResult_requests(e, null) }
            func NoList(e: Entity) { EntitiesInTrigger_Entities(e, [e]) }
            func Nothing(e: Entity) { var f: coro func(); Start(f, LEVEL) }
            """);
        Entity full = _level.NewEntity(), empty = _level.NewEntity();
        full.Get<ecs.DamageResult>().requests = [empty];
        foreach (string name in (string[])["Memory", "Requests", "Nothing"])
            Assert.Contains("was expected, not null", ErrorOf(() => Call(function(name), full)));
        Assert.Equal(2, _level.EntityCount);
        Assert.Contains("no list", ErrorOf(() => Call(function("NoList"), empty)));
        Assert.Equal([empty], full.Get<ecs.DamageResult>().requests);
    }

    [Theory]
    [InlineData("var t: Transform; t.position = Vector3_zero()", "Transform.position was used on null")]
    [InlineData("var w: WinWindow; w.ShowAppearById(0, 0, [])", "WinWindow.ShowAppearById was used on null")]
    [InlineData("var l: ConfLevel; l.energy_cost = 1", "A member of ConfLevel was used on null")]
    [InlineData("var p: Pair; p.b = 1", "b of null was wanted")]
    public void An_error_about_null_names_the_member_that_was_used(string body, string message) =>
        Assert.Contains(message, ErrorOf(() => Call(Script($"class Pair {{ a: int; b: int }}\nfunc F() {{ {body} }}")("F"))));

    [Fact]
    public void Scripts_write_into_the_existing_list_of_a_component()
    {
        var function = Script("func Fill(e: Entity) { EntitiesInTrigger_Entities(e, [e, e]) }")("Fill");
        var entity = _level.NewEntity();
        List<Entity> seen = [default];
        entity.Get<ecs.EntitiesInTrigger>().Entities = seen;
        Call(function, entity);
        Assert.Equal([entity, entity], seen);
    }

    [Fact]
    public void A_script_cannot_wait_for_a_shot_of_a_destroyed_entity()
    {
        var function = Script("func Wait(e: Entity) { WaitShootEvent(e) }")("Wait");
        var gone = _level.NewEntity();
        gone.Add<ecs.Health>();
        gone.Destroy();
        Assert.Contains("WaitShootEvent:", ErrorOf(() => Call(function, gone)));
        var anybody = function.Start(default(Entity).ToVal(G.VM));
        Assert.True(G.VM.Tick(anybody));
        G.VM.Stop(anybody);
    }

    [Fact]
    public void Scripts_can_still_use_a_window_that_was_closed()
    {
        var function = Script("""
            func Wait(): int {
              var w = GetLevelPauseWindow()
              w.Show()
              var frames = 0
              while w.IsVisible() { frames += 1; yield }
              w.Hide()
              w.Close()
              return frames
            }
            """)("Wait").Start();
        function.Retain();
        for (int i = 0; i < 3; i++)
        {
            Assert.True(G.VM.Tick(function));
            _stage.Run(0.02f);
        }
        UI.Close<LevelPauseWindow>();
        _stage.Run(0.1f);
        Assert.False(G.VM.Tick(function));
        Assert.Equal(3, function.result[0].num);
        function.Release();
    }

    static string NativesScript => File.ReadAllText(Path.Combine(AppContext.BaseDirectory, "scripting", "natives.quill"));

    /// <summary>The names of all functions in natives.quill that have neither parameters nor a result. Each of them is a test.</summary>
    public static TheoryData<string> ScriptTests => [.. Regex.Matches(NativesScript, @"^func (\w+)\(\) \{", RegexOptions.Multiline).Select(match => match.Groups[1].Value)];

    [Theory, MemberData(nameof(ScriptTests))]
    public void Native_functions_return_what_natives_quill_expects(string group)
    {
        var failure = Record.Exception(() => Call(Script(NativesScript)(group)));
        Assert.True(failure == null, $"{failure?.InnerException?.Message}{failure?.Message}");
    }

    [Fact]
    public void A_script_can_send_an_object_over_junctions_to_another_path()
    {
        var road = PathTests.Path(false, new(0, 0, 0), new(0, 0, 10), new(0, 0, 20));
        var link = PathTests.Path(false, new(0, 0, 10), new(10, 0, 10));
        var goal = PathTests.Path(false, new(10, 0, 10), new(10, 0, 30));
        new SceneObject("Fork").AddComponent<SplineNode>().Connections = [new() { Spline = road, Point = 1 }, new() { Spline = link, Point = 0 }];
        new SceneObject("Mouth").AddComponent<SplineNode>().Connections = [new() { Spline = link, Point = 1 }, new() { Spline = goal, Point = 0 }];
        Entity drone = _level.NewEntity(), path = _level.NewEntity();
        var follower = new SceneObject("Drone").AddComponent<SplineFollower>();
        drone.Get<ecs.DTPathFollower>().Follower = follower;
        drone.Get<ecs.DTPathFollower>().SetSpline(road);
        path.Get<ecs.DTPath>().Spline = goal;
        var fiber = Script("func Ride(e: Entity) { for each in Follower_BuildPath(e, FindPaths()[0]) { Follower_MoveToPath(e, each) } }")("Ride")
            .Start(drone.ToVal(G.VM));
        fiber.Retain();
        int steps = 0;
        while (G.VM.Tick(fiber) && ++steps < 100)
            follower.Move(3);
        fiber.Release();
        Assert.Equal(7, steps);                     // 20 m in steps of 3 m, without an extra step at a junction
        Assert.Same(goal, follower.spline);
        Assert.Equal(0, Vector3.Distance(new(10, 0, 10), follower.Transform.Position), 0.01f);
    }

    [Fact]
    public void A_node_with_only_one_path_is_no_junction()
    {
        var road = PathTests.Path(false, new(0, 0, 0), new(0, 0, 10), new(0, 0, 20));
        new SceneObject("Mark").AddComponent<SplineNode>().Connections = [new() { Spline = road, Point = 1 }];
        Entity drone = _level.NewEntity(), path = _level.NewEntity();
        var follower = new SceneObject("Drone").AddComponent<SplineFollower>();
        follower.spline = path.Get<ecs.DTPath>().Spline = road;
        drone.Get<ecs.DTPathFollower>().Follower = follower;
        var fiber = Script("func Ride(e: Entity) { Follower_MoveToPath(e, DTPath_Spline(FindPaths()[0])) }")("Ride").Start(drone.ToVal(G.VM));
        Assert.True(G.VM.Tick(fiber));
        follower.Move(15);
        Assert.True(G.VM.Tick(fiber));
        G.VM.Stop(fiber);
    }

    [Fact]
    public void Locations_open_one_after_another()
    {
        WindowStage.BeginCampaign();
        Assert.Equal(1, Call(Script("""
            func F(): int {
              var all = GetAllLocationsId()
              if all[0] != GetFirstLocation() || all.Count != GetAllLocations().Count || GetAllLevels().Count != GetAllLevelsId().Count { return 2 }
              if !IsLocationUnlocked(all[0]) || IsLocationUnlocked(all[1]) || IsLocationUnlocked(5) { return 3 }
              if GetBossConfByLocation(all[1]) != GetBossConfByLocation(all[1]) { return 4 }
              var loc, lev = GetCurrentLevelStartInfo()
              if loc != all[0] || GetStars(loc, lev) != 0 { return 5 }
              return 1
            }
            """)("F")));
    }

    [Fact]
    public void A_script_that_waits_for_a_button_ignores_earlier_taps()
    {
        var touched = new SceneObject("Touch").AddComponent<Button>().Clicked;
        touched.Raise();
        var function = Script("""
            func Ask() { WaitButtonClick(FindTrs("Touch")) }
            func Wrong() { WaitButtonClick(CreateTransform()) }
            """);
        var fiber = function("Ask").Start();
        fiber.Retain();
        Assert.True(G.VM.Tick(fiber));
        touched.Raise();
        touched.Raise();
        Assert.False(G.VM.Tick(fiber));
        fiber.Release();
        Assert.Contains("Given transform have not Button component", ErrorOf(() => Call(function("Wrong"))));
    }

    [Fact]
    public void Each_easing_function_has_the_curve_of_its_name()
    {
        var names = Enum.GetNames<EasingFunction.Ease>();
        var function = Script($"func All(): []float {{ return [{string.Join(", ", names.Select(name => $"EvaluateFunction(1, 3, 0.3, Easing.{name})"))}] }}")("All");
        var fiber = function.Execute();
        var values = (ValList)fiber.result[0].obj!;
        Assert.Equal(names.Select(name => EasingFunction.EvaluateFunction(1, 3, 0.3f, Enum.Parse<EasingFunction.Ease>(name))),
            Enumerable.Range(0, values.Count).Select(i => (float)values[i].num));
        fiber.Release();
    }

    [Fact]
    public void A_script_that_calls_itself_without_end_causes_an_error()
    {
        var function = Script("func Deep(self: ConfQuill) { ExecuteConfQuill(self, [self], false) }")("Deep");
        string error = ErrorOf(() => function.Execute(Val.NewObj(G.VM, function, Types.Any)));
        Assert.Contains("in m.quill:1", error);
        Assert.True(error.Length < 100_000, $"the error has {error.Length} letters");
    }

    [Theory]
    [InlineData("WaitDamage(e)")]
    [InlineData("WaitShootEvent(e)")]
    [InlineData("WaitLevelResult()")]
    [InlineData("Combat_FindTarget(e)")]
    [InlineData("ecs.filters.GetAll(EVIL, Vector3_zero(), 10.0)")]
    public void A_script_that_waits_for_a_destroyed_level_can_still_be_stopped(string wait)
    {
        var fiber = Script($"func Wait(e: Entity) {{ {wait} }}")("Wait").Start(_level.NewEntity().ToVal(G.VM));
        fiber.Retain();
        Assert.True(G.VM.Tick(fiber));
        G.ECS!.Destroy(EnumWorld.LEVEL);
        Assert.True(G.VM.Tick(fiber));
        G.VM.Stop(fiber);
        fiber.Release();
    }

    [Fact]
    public void A_script_that_plays_an_animation_continues_when_the_body_has_reached_its_new_pose()
    {
        var actor = _level.NewEntity();
        var (animator, body) = (new Animator(), new SceneObject().AddComponent<FigureBody>());
        (actor.Get<ecs.Animated>().animator, animator.Body) = (animator, body);
        var fiber = Script("func Act(e: Entity) { Animated_Play(e, \"Rise\") }")("Act").Start(actor.ToVal(G.VM));
        fiber.Retain();
        Assert.True(G.VM.Tick(fiber));
        Assert.True(animator.TakeTrigger("Rise"));
        body.SetPose("aim", 0.3f);
        Assert.True(G.VM.Tick(fiber));
        _stage.Run(0.15f);
        Assert.True(G.VM.Tick(fiber));
        _stage.Run(0.3f);
        Assert.False(G.VM.Tick(fiber));
        fiber.Release();
    }

    [Fact]
    public void A_script_can_freeze_a_body()
    {
        var actor = _level.NewEntity();
        var body = new SceneObject().AddComponent<FigureBody>();
        actor.Get<ecs.Animated>().animator = new Animator { Body = body };
        var function = Script("""
            func Freeze(e: Entity) { Animated_Active(e, false) }
            func Resume(e: Entity) { Animated_Active(e, true) }
            """);
        Call(function("Freeze"), actor);
        body.SetPose("kneel", 0);
        var standing = body[Bone.Hips].Position;
        _stage.Run(0.1f);
        Assert.Equal(standing, body[Bone.Hips].Position);
        Call(function("Resume"), actor);
        _stage.Run(0.1f);
        Assert.True(body[Bone.Hips].Position.Y < standing.Y - 0.1f);
    }

    [Theory]
    [InlineData("Save_AddSaveItemAmount(166039439, -5)")]
    [InlineData("Save_RemoveSaveItemAmount(166039439, -5)")]
    [InlineData("Energy_Add(-5)")]
    [InlineData("Energy_Decrease(-5)")]
    public void A_negative_amount_is_an_error_and_changes_nothing(string call)
    {
        WindowStage.BeginCampaign();
        var function = Script($$"""
            func Give() { Save_AddSaveItemAmount(166039439, 7) }
            func Take() { {{call}} }
            func Money(): int { return Save_GetSaveItemAmount(166039439) }
            func Energy(): int { return Energy_GetCurrent() }
            """);
        Call(function("Give"));
        var before = (Call(function("Money")), Call(function("Energy")));
        Assert.Contains("negative", ErrorOf(() => Call(function("Take"))));
        Assert.Equal(before, (Call(function("Money")), Call(function("Energy"))));
    }

    [Fact]
    public void Entities_that_lack_components_can_be_disabled_and_get_only_a_tag()
    {
        var disable = Script("func Out(e: Entity) { Disable(e) }")("Out");
        Entity crate = _level.NewEntity(), half = _level.NewEntity();
        crate.Add<ecs.Health>();
        var obstacle = new SceneObject("half").AddComponent<NavObstacle>();
        half.Set(new ecs.NavAgent { obstacle = obstacle });
        Call(disable, crate);
        Call(disable, half);
        Assert.Equal([typeof(ecs.Health), typeof(ecs.DisabledTag)], crate.Components);
        Assert.True(half.Has<ecs.DisabledTag>() && !obstacle.Enabled);
    }

    [Fact]
    public void Damage_for_a_destroyed_receiver_hurts_nobody()
    {
        var function = Script("func Hurt(request: Entity) { MakeDamageEvent(request) }")("Hurt");
        Entity request = _level.NewEntity(), receiver = _level.NewEntity();
        request.Get<ecs.DamageRequest>().receiver = receiver;
        receiver.Destroy();
        ErrorOf(() => Call(function, request));
        Assert.Equal(0, new FilterQuery().With<ecs.DamageEvent>().In(_level).Count);
    }

    [Fact]
    public void A_scene_that_cannot_be_loaded_causes_an_error_instead_of_endless_waiting()
    {
        G.ChangeLevelLoader();
        var fiber = Script("func Load() { LoadScene(\"Nowhere\") }")("Load").Start();
        string error = ErrorOf(() =>
        {
            for (int i = 0; i < 20 && G.VM.Tick(fiber); i++)
                _stage.Run(0.02f);
        });
        Assert.Contains("\"Nowhere\" cannot be loaded", error);
    }

    [Fact]
    public void A_script_can_destroy_the_world_it_runs_in()
    {
        var function = Script("""
            func Leave(other: Entity) {
              IntCounter_Inc(other)
              DestroyWorld(LEVEL)
              IntCounter_Inc(other)
              yield
              IntCounter_Inc(other)
            }
            """);
        var other = G.ECS!.Get(EnumWorld.GAME).World.NewEntity();
        _level.NewEntity().Get<ecs.RunScript>().script = function("Leave").Start(other.ToVal(G.VM));
        for (int i = 0; i < 3; i++)
            G.ECS.Update();
        Assert.Equal((2, true), (other.Get<ecs.IntCounter>().Value, _level.IsDestroyed));
    }

    [Fact]
    public void The_result_of_a_script_can_be_read_once_even_after_other_scripts_have_run()
    {
        var function = Script("""
            func Five(): int { return 5 }
            func Six(): int { return 6 }
            func Succeeded(e: Entity): bool { return IsRunScriptSuccess(e) }
            func Result(e: Entity): int { return GetRunScriptResult(e) as! int }
            """);
        var kept = _level.NewEntity();
        kept.Add<ecs.ManualDestroyTag>();
        kept.Get<ecs.RunScript>().script = function("Five").Start();
        Assert.Equal(0, Call(function("Succeeded"), kept));
        G.ECS!.Update();
        Call(function("Six"));
        Assert.Equal((1, 5), (Call(function("Succeeded"), kept), Call(function("Result"), kept)));
        Assert.Contains("no result", ErrorOf(() => Call(function("Result"), kept)));

        var other = _level.NewEntity();
        other.Add<ecs.ManualDestroyTag>();
        ErrorOf(() => Call(function("Succeeded"), other));
        Assert.False(other.Has<ecs.RunScript>(), "asking must not add the component");
        other.Add<ecs.RunScript>();
        Assert.Contains("has run no script", ErrorOf(() => Call(function("Succeeded"), other)));
    }

    [Fact]
    public void A_script_that_removes_its_own_component_ends_after_the_current_frame()
    {
        var function = Script("""
            func Leave(e: Entity) {
              while true {
                IntCounter_Inc(e)
                RunScript_Del(e)
                IntCounter_Inc(e)
                yield
              }
            }
            """);
        var entity = _level.NewEntity();
        entity.Add<ecs.IntCounter>();
        entity.Get<ecs.RunScript>().script = function("Leave").Start(entity.ToVal(G.VM));
        for (int i = 0; i < 3; i++)
            G.ECS!.Update();
        Assert.Equal((2, false), (entity.Get<ecs.IntCounter>().Value, entity.Has<ecs.RunScript>()));
    }

    [Fact]
    public void States_work_on_a_unit_that_got_them_only_from_a_script()
    {
        var function = Script("""
            func Begin(e: Entity) {
              State_Set(e, "none")
              State_AddOrReplaceStateFuncPtr(e, "count", Count)
              State_Set(e, "count")
            }
            func Count(e: Entity) { IntCounter_Inc(e) }
            """);
        var unit = _level.NewEntity();
        Call(function("Begin"), unit);
        G.ECS!.Update();
        Assert.Equal((1, "count"), (unit.Get<ecs.IntCounter>().Value, unit.Get<ecs.State>().name));
    }

    [Fact]
    public void Scripts_can_remove_health_bars_over_heads_but_not_the_one_in_the_players_window()
    {
        var function = Script("""
            func Add(e: Entity) { CreateHealthBarFor(e, "UI/Bars/Enemy") }
            func Remove(e: Entity) { RemoveHealthBarFor(e) }
            """);
        var shown = UI.GetOrCreate<PlayerWindow>().Health;
        Entity player = Thing(), crate = Thing();
        player.Get<ecs.HealthView>().AddView(shown);
        foreach (var entity in new[] { player, crate })
        {
            Call(function("Add"), entity);
            Call(function("Add"), entity);
            Call(function("Remove"), entity);
            Assert.Single(entity.Get<ecs.HealthView>().Views!.OfType<StatBar>());
            Call(function("Remove"), entity);
            Call(function("Remove"), entity);
        }
        _stage.Run(0.1f);
        Assert.Equal([shown], player.Get<ecs.HealthView>().Views!);
        Assert.True(shown.IsAlive());
        Assert.False(crate.Has<ecs.HealthView>());
        Assert.Empty(Scenes.FindAll<StatBar>());

        Entity Thing()
        {
            var thing = _level.NewEntity();
            thing.Get<ecs.TRS>().Empty("thing", default);
            return thing;
        }
    }

    [Theory]
    [InlineData("Loot_Create(0, 1)", "CreateTransform()")]
    [InlineData("Loot_Create(166039439, 1)", "null")]
    public void Loot_that_cannot_be_shown_does_not_count_as_flying_to_the_player(string item, string player)
    {
        var function = Script($$"""
            func Drop() { SpawnDropItem(Vector3_zero(), {{item}}, {{player}}, true) }
            func IsOnItsWay(): bool { return HasActiveDropLoot() }
            """);
        ErrorOf(() => Call(function("Drop")));
        Assert.Equal(0, Call(function("IsOnItsWay")));
        Assert.Empty(Scenes.FindAll<DropLoot>());
    }

    [Fact]
    public void Dropped_loot_shows_its_quality_and_its_trail_ends_at_the_player()
    {
        var player = new SceneObject("player").Transform;
        player.Position = new(0, 1, 0);
        var item = new Item(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1").id, 1) { Grade = EnumItemQuality.EPIC };
        PlayerNatives.SpawnDropItem(new(0, 1, 9), item, player, isFast: true);
        var drop = Assert.Single(Scenes.FindAll<DropLoot>());
        var trail = Assert.Single(drop.GetComponentsInChildren<Trail>());
        Assert.Equal("Epic", trail.Transform.Parent!.Name);
        Assert.True(trail.IsEmitting);
        Assert.True(PlayerNatives.HasActiveDropLoot());

        _stage.Run(0.8f);
        Assert.False(PlayerNatives.HasActiveDropLoot());
        Assert.False(drop.IsAlive());
        Assert.Equal(player.Position, trail.Transform.Position);
        _stage.Run(2.1f);
        Assert.False(trail.IsAlive());
    }

    [Fact]
    public void A_coin_lies_on_the_ground_and_not_in_it()
    {
        var view = new SceneObject("view");
        view.Transform.LocalScale = new(0.14f);
        view.AddComponent<Renderer>().Shape = "coin";           // this shape is 2 m high, and the scale makes it 0.28 m
        var coin = new SceneObject("coin").AddComponent<LootBase>();
        (coin._view, coin.JumpType) = (view.Transform, LootJumpType.JumpOnGround);
        view.Transform.SetParent(coin.Transform);
        _stage.Run(0.1f);
        Assert.Equal(0.14f, view.Transform.LocalPosition.Y, 0.02f);
    }

    [Fact]
    public void A_failing_listener_does_not_interrupt_a_purchase()
    {
        WindowStage.BeginCampaign();
        var function = Script("""
            func Listen() { Save_SubscribeAmountChange(166039439, Fail) }
            var told: int = 0
            func Told(): int { return told }
            func Fail(amount: int) {
              told = told + amount
              Throw("no")
            }
            func Buy(): int {
              Save_AddSaveItemAmount(166039439, 7)
              return Save_GetSaveItemAmount(166039439)
            }
            """);
        double before = Call(function("Buy"));
        var listener = function("Listen").Start();
        listener.Retain();
        G.VM.Tick(listener);
        Assert.Equal(before + 7, Call(function("Buy")));
        G.VM.Stop(listener);
        listener.Release();
        Assert.Equal(before + 14, Call(function("Buy")));
        Assert.Equal(before + 7, Call(function("Told")));
    }

    [Theory]
    [InlineData("yield", 2, false)]
    [InlineData("Throw(\"no\")", 1, true)]
    public void A_script_function_that_answers_an_event_has_only_one_frame(string then, int calls, bool fails)
    {
        var function = Script($$"""
            var heard: int = 0
            func Wait() { WaitGameEvent("bell", Hear as! func([]any)) }
            func Hear(args: []any) {
              heard = heard + 1
              if args.Count > 0 { {{then}} }
              heard = heard + 100
            }
            func Ring() { MakeGameEvent("bell", [1]) }
            func Heard(): int { return heard }
            """);
        var game = G.ECS!.Get(EnumWorld.GAME).World;
        var systems = new SystemList(game).Add(new ecs.GameEventsSystem()).OneFrame<ecs.GameEvent>();
        systems.Init();
        var waiting = function("Wait").Start();
        waiting.Retain();
        Assert.True(G.VM.Tick(waiting));
        Call(function("Ring"));
        Call(function("Ring"));
        systems.Run();
        if (fails)
            ErrorOf(() => G.VM.Tick(waiting));
        else
            Assert.False(G.VM.Tick(waiting));
        waiting.Release();
        Assert.Equal(calls, Call(function("Heard")));
        Assert.Equal(0, new FilterQuery().With<ecs.GameEventRequest>().In(game).Count);
        Assert.Contains("lists 0,", G.VM.PoolReport());
    }

    [Fact]
    public void A_sign_stays_above_its_target_until_a_script_removes_it()
    {
        var function = Script("""
            var mark: UIFollowItem
            func Put(e: Entity) {
              GetTransformContainerWindow().Show()
              mark = CreateUIFollowItem("UI/Elements/FollowItem")
              mark.SetWorldOffset(Vector3_up() * 2.0)
              mark.SetTarget(TRS_tfm(e))
              mark.SetClueTerm("Nothing/Of/This/Name")
            }
            func Take() { RemoveUIFollowItem(mark); RemoveUIFollowItem(mark) }
            """);
        var target = _level.NewEntity();
        target.Get<ecs.TRS>().Empty("target", CameraManager.Main.Transform.Position + CameraManager.Main.Transform.Forward * 10);
        Call(function("Put"), target);
        _stage.Run(0.1f);
        var mark = Assert.Single(Scenes.FindAll<UIFollowItem>());
        var expected = UI.Canvas.WorldToCanvasPosition(target.Get<ecs.TRS>().pos + Vector3.UnitY * 2);
        Assert.Equal(expected.X, ((RectTransform)mark.Transform).AnchoredPosition.X, 1f);

        var (camera, body) = (CameraManager.Main.Transform, target.Get<ecs.TRS>().tfm!);
        body.Position = camera.Position - camera.Forward * 10;
        _stage.Run(0.1f);
        Assert.True(((RectTransform)mark.Transform).AnchoredPosition.Y < -UI.Canvas.Size.Y / 2 - 100);      // off the screen, because the target is behind the camera
        body.Position = camera.Position + camera.Forward * 10;
        _stage.Run(0.1f);
        EngineObject.Destroy(target.Get<ecs.TRS>().tfm!.Object);
        _stage.Run(0.1f);
        Assert.Equal(expected.X, ((RectTransform)mark.Transform).AnchoredPosition.X, 1f);
        Call(function("Take"));
        _stage.Run(0.1f);
        Assert.Empty(Scenes.FindAll<UIFollowItem>());
    }

    /// <summary>Each script moves the object "a", whose parent is at x = 10. The object "b", 4 m in front of "a", rises by 1 m while the script runs.</summary>
    [Theory]
    [InlineData("DoMove(a, NewVector3(0, 0, 4), 0.5)", "a.position.x + a.position.z", 4)]
    [InlineData("DoMoveLocal(a, NewVector3(0, 0, 4), 0.5)", "a.position.x + a.position.z", 14)]
    [InlineData("DoMoveTFM(a, b, 0.5, Vector3_right(), Ease.OutBack)", "a.position.x + a.position.y * 10 + a.position.z * 100", 421)]
    [InlineData("DoLookAt(a, NewVector3(10, 0, -9), 0.5)", "a.forward.z", -1)]
    [InlineData("Move_LookAtTween(a, NewVector3(90, 0, 0), 0.5)", "a.forward.x", 1)]
    [InlineData("DoScale(a, NewVector3(2, 3, 2), 0.5)", "a.localScale.y", 3)]
    [InlineData("Move_DashTo(e, NewVector3(10, 0, 4), 0.5, Linear, true)", "a.position.x + a.position.z", 14)]
    [InlineData("paral_all { { DoBlendableMoveBy(a, Vector3_right(), 0.5) } { DoBlendableMoveBy(a, Vector3_up(), 0.5) } }", "a.position.x * 10 + a.position.y", 111)]
    public void Scripts_wait_until_an_object_has_finished_its_movement_or_is_destroyed(string call, string seen, double expected)
    {
        var function = Script($$"""
            func Act(e: Entity, other: Entity) { var a = TRS_tfm(e); var b = TRS_tfm(other); {{call}} }
            func See(e: Entity): float { var a = TRS_tfm(e); return {{seen}} }
            """);
        foreach (bool stays in (bool[])[true, false])
        {
            Entity thing = Thing(new(10, 0, 0)), target = Thing(new(10, 0, 4));
            var parent = new SceneObject("parent").Transform;
            parent.Position = new(10, 0, 0);
            thing.Get<ecs.TRS>().SetParent(parent, true);
            var fiber = function("Act").Start(thing.ToVal(G.VM), target.ToVal(G.VM));
            fiber.Retain();
            int frames = 0;
            while (G.VM.Tick(fiber) && ++frames < 100)
            {
                target.Get<ecs.TRS>().pos = new(10, MathF.Min(1, frames / 10f), 4);
                if (!stays && frames == 10)
                    EngineObject.Destroy(thing.Get<ecs.TRS>().tfm!.Object);
                _stage.Run(0.02f);
            }
            fiber.Release();
            Assert.InRange(frames, stays ? 25 : 10, stays ? 27 : 12);
            if (stays)
                Assert.Equal(expected, Call(function("See"), thing), 0.001);
        }

        Entity Thing(Vector3 position)
        {
            var thing = _level.NewEntity();
            thing.Get<ecs.TRS>().Empty("thing", position);
            var body = thing.Get<ecs.TRS>().tfm!.Object.AddComponent<RigidBody>();
            body.IsKinematic = true;
            thing.Get<ecs.RB>().rb = body;
            return thing;
        }
    }

    [Fact]
    public void Only_an_entity_with_a_rigid_body_can_dash_with_physics()
    {
        var function = Script("func Dash(e: Entity) { Move_DashTo(e, NewVector3(0, 0, 4), 0.01, Linear, true) }");
        var thing = _level.NewEntity();
        thing.Get<ecs.TRS>().Empty("thing", default);
        Assert.Contains("Move_DashTo:", ErrorOf(() => Call(function("Dash"), thing)));
        _stage.Run(0.1f);
        Assert.Equal(default, thing.Get<ecs.TRS>().pos);
    }

    [Fact]
    public void A_script_can_find_the_nearest_enemy_and_turn_to_it_step_by_step()
    {
        var function = Script("""
            func Hunt(e: Entity) {
              var enemy = Combat_FindTarget(e)
              var found, point = Combat_FindTargetAttackPos(e, enemy)
              if found && Combat_GetTarget(e) == enemy { IntCounter_Inc(e) }
              while true { Move_LookAt(e, point, 90); yield }
            }
            func Ease(e: Entity) { while true { Move_LookAtLerp(e, NewVector3(9, 0, 0), 100); yield } }
            """);
        Entity hunter = Fighter(default, EnumParty.PLAYER), near = Fighter(new(6, 2, 0), EnumParty.EVIL), easy = Fighter(default, EnumParty.PLAYER);
        Fighter(new(0, 0, 9), EnumParty.EVIL);
        Fighter(new(0, 0, 1), EnumParty.PLAYER);
        hunter.Get<ecs.Combatant>().attack_radius = 2;
        _level.NewEntity().Get<ecs.RunScript>().script = function("Hunt").Start(hunter.ToVal(G.VM));
        _level.NewEntity().Get<ecs.RunScript>().script = function("Ease").Start(easy.ToVal(G.VM));
        for (int i = 0; i < 27; i++)
        {
            _stage.Run(0.02f);
            G.ECS!.Update();
        }
        Assert.Equal((1, near), (hunter.Get<ecs.IntCounter>().Value, hunter.Get<ecs.Combatant>().Target));
        Assert.InRange(Maths.Angle(hunter.Get<ecs.TRS>().forward, Vector3.UnitZ), 42, 48);
        Assert.Equal(1, easy.Get<ecs.TRS>().forward.X, 0.001f);
        Assert.Equal(0, new FilterQuery().With<ecs.FindTargetRequest>().In(_level).Count + new FilterQuery().With<ecs.FindAttackPosRequest>().In(_level).Count);

        Entity Fighter(Vector3 position, EnumParty party)
        {
            var fighter = _level.NewEntity();
            fighter.Get<ecs.TRS>().Empty("fighter", position);
            fighter.Get<ecs.Party>().type = party;
            fighter.Get<ecs.Combatant>().radius = 1;
            return fighter;
        }
    }

    [Fact]
    public void A_script_can_lead_from_the_menu_into_a_level_and_wait_for_its_end()
    {
        var function = Script("""
            func Lead(e: Entity) {
              CreateMenuWorld()
              WaitLevelStart()
              DestroyWorld(MENU)
              IntCounter_Value(e, 1)
              IntCounter_Value(e, 10 + WaitLevelResult())
              OpenLoseWindow()
              WaitWhileLoseWindowIsOpen()
              IntCounter_Value(e, 100)
            }
            """);
        var seen = _level.NewEntity();
        var fiber = function("Lead").Start(seen.ToVal(G.VM));
        fiber.Retain();
        Assert.Equal(0, Step());
        var started = G.ECS!.Get(EnumWorld.MENU).World;
        started.NewEntity().Add<ecs.LevelStartEvent>();
        Assert.Equal((1, true), (Step(), started.IsDestroyed));
        var level = _level.NewEntity();
        level.Add<ecs.LevelConfig>();
        Assert.Equal(1, Step());
        level.Add<ecs.IsDefeatTag>();
        Assert.Equal(10 + (int)EnumLevelResult.DEFEAT, Step());
        Assert.True(UI.IsShowed<LoseWindow>());
        UI.Close<LoseWindow>();
        _stage.Run(1);
        Assert.Equal(100, Step());
        fiber.Release();

        int Step()
        {
            for (int i = 0; i < 3; i++)
            {
                G.VM.Tick(fiber);
                G.ECS!.Update();
                _stage.Run(0.02f);
            }
            return seen.Get<ecs.IntCounter>().Value;
        }
    }

    [Fact]
    public void A_dissolved_body_stays_invisible()
    {
        var body = _level.NewEntity();
        body.Get<ecs.TRS>().Empty("body", default);
        var skin = body.Get<ecs.TRS>().tfm!.Object.AddComponent<Renderer>();
        var fiber = Script("func Go(e: Entity) { Dissolve(e, 0.2) }")("Go").Start(body.ToVal(G.VM));
        fiber.Retain();
        for (int i = 0; i < 13 && G.VM.Tick(fiber); i++)
            _stage.Run(0.02f);
        Assert.False(G.VM.Tick(fiber));
        fiber.Release();
        Assert.Equal(0, skin.Materials[0].GetColor("_BaseColor").A);
    }

    [Fact]
    public void A_script_can_push_a_body_and_then_hold_it_in_place()
    {
        var function = Script("""
            func Push(e: Entity) {
              RB_TakeFrom(e, TRS_tfm(e))
              RB_AddForce(e, NewVector3(0, 0, 500))
              RB_rb(e).AddForce(NewVector3(2, 0, 0), ForceMode.VelocityChange)
            }
            func Hold(e: Entity) { RB_isKinematic(e, true) }
            """);
        var crate = _level.NewEntity();
        crate.Get<ecs.TRS>().Empty("crate", default);
        crate.Get<ecs.TRS>().tfm!.Object.AddComponent<BoxCollider>();
        crate.Get<ecs.TRS>().tfm!.Object.AddComponent<RigidBody>();
        _stage.Run(0.02f);
        Call(function("Push"), crate);
        _stage.Run(0.5f);
        var there = crate.Get<ecs.TRS>().pos;
        Assert.True(there is { X: > 0.7f, Z: > 0.1f }, $"{there}");
        Call(function("Hold"), crate);
        _stage.Run(0.5f);
        Assert.True(Vector3.Distance(there, crate.Get<ecs.TRS>().pos) < 0.1f);
    }
}
