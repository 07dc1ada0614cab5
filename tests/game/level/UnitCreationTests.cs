using Korvel.Autogen;
using Korvel.Config;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using Korvel.Vosk.EntityConversion;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Tests how units are created, with the game's real content but without the scene of a level.</summary>
public sealed class UnitCreationTests : IDisposable
{
    sealed class Worker : Component
    {
        protected override void OnUpdate() => G.ECS!.Update();
    }

    readonly WindowStage _stage;
    readonly EntityWorld _level;
    readonly Transform _spot;

    public UnitCreationTests()
    {
        var content = new MemoryContent();
        var game = FolderContent.OfGame();
        foreach (string file in game.Files)
            content.Add(file, game.Read(file));
        foreach (string party in new[] { "PLAYER", "EVIL", "FRIEND", "NEUTRAL" })
            content[$"templates/Placed/{party}.yaml"] = $$"""
                use: Characters/{{(party == "PLAYER" ? "Player" : "GunnerBody")}}
                components:
                - UnitObject:
                    _alias: "@units/gunner"
                    _party: {{party}}
                    _targetStage: 2
                    _needSpawnWeapon: {{(party == "EVIL" ? "true" : "false")}}
                    _weaponAlias: "@weapons/gunner"
                    _combatPoint: $Point
                    _pathPointsContainer: $Way
                children:
                - name: Point
                - {name: Way, children: [{name: A, position: [1, 0, 0]}, {name: B}]}
                """;
        content["templates/Placed/Wearer.yaml"] = """{components: [DressesAC: {_dresses: ["@test/helmet"]}]}""";
        content["templates/Placed/Helmet.yaml"] = "{name: Helmet}";
        _stage = new WindowStage(content: content);
        WindowStage.BeginCampaign();
        LevelNatives.CreateLevelWorld();
        _level = G.ECS!.Get(EnumWorld.LEVEL).World;
        new SceneObject("Worker").AddComponent<Worker>();
        _spot = new SceneObject("Spot") { Transform = { Position = new(3, 0, 4) } }.Transform;
    }

    public void Dispose()
    {
        try
        {
            Assert.Empty(_stage.Host.Errors);
        }
        finally
        {
            _stage.Dispose();
        }
    }

    Entity Enemy(int level = 1, EnumColorMarkType mark = EnumColorMarkType.NONE) =>
        UnitNatives.SpawnUnitByStats(G.Configs.Get<ProtoCharacter>("@characters/gunner"), level, _spot, EnumParty.EVIL, mark, true);

    /// <summary>Hits the target in the same way as the script of a weapon.</summary>
    static void Hit(Entity target, Entity from, string part, float amount, Vector3 force)
    {
        var data = Val.New(G.VM);
        data.SetObj(new DamageData { Amount = amount, Collider = target.Get<ecs.UnitView>().Model!.GetColliderFromEffector(part), Force = force }, null);
        target.Get<ecs.DamageResolver>().Resolver!.Execute(target.ToVal(G.VM), from.ToVal(G.VM), data).Release();
    }

    [Fact]
    public void A_hit_reduces_health_within_a_frame_and_a_body_can_fall_and_get_up()
    {
        var player = UnitNatives.SpawnPlayer(_spot, false);
        player.Add<ecs.IsPlayerControlTag>();
        var enemy = Enemy();
        enemy.Set(new ecs.Health { Current = 100, Max = 100 });
        _stage.Run(0.1f);
        Hit(enemy, player, "Chest", 30, -Vector3.UnitZ);
        _stage.Run(0.02f);
        Assert.Equal(70, enemy.Get<ecs.Health>().Current);
        Assert.Equal(30, enemy.Get<ecs.LastDamageData>().Data.Amount);

        enemy.Add<ecs.IgnoreDamageTag>();
        Hit(enemy, player, "Chest", 30, -Vector3.UnitZ);
        _stage.Run(0.02f);
        Assert.Equal(70, enemy.Get<ecs.Health>().Current);
        Assert.Equal(0, new FilterQuery().With<ecs.DamageRequest>().In(_level).Count);

        var model = enemy.Get<ecs.UnitView>().Model!;
        model.Death(new() { Collider = model.GetColliderFromEffector("Head"), Force = -Vector3.UnitZ });
        _stage.Run(0.8f);
        Assert.StartsWith("death", model.GetComponent<FigureBody>()!.PoseName);
        model.Revive();
        _stage.Run(0.5f);
        Assert.False(model.GetComponent<FigureBody>()!.PoseName.StartsWith("death", StringComparison.Ordinal));
    }

    [Fact]
    public void Scripts_create_units_and_weapons_with_the_values_of_their_records()
    {
        var player = UnitNatives.SpawnPlayer(_spot, true);
        Assert.Equal(StatsHelper.GetBasePlayerInfo().hp, player.Get<ecs.Health>().Max);
        Assert.Equal(new(3, 0, 4), player.Get<ecs.TRS>().pos);
        Assert.Null(player.Get<ecs.TRS>().tfm!.Parent);
        Assert.False(player.Has<ecs.IsPlayerControlTag>());
        Assert.Equal(player, player.Get<ecs.TRS>().tfm!.GetComponent<EntityProvider>()!.Entity);

        var shown = Script_SpawnPlayer.SpawnPlayer(G.ECS!.Get(EnumWorld.GAME).World, _spot, true, previewer: true);
        Assert.False(shown.Has<ecs.HealthView>() || shown.Has<ecs.State>());
        Assert.Equal(0, new FilterQuery().With<ecs.RunScript>().In(shown.World!).Count);

        var rows = G.Configs.Get<ProtoUnit>("@units/gunner").level_stats;
        rows.AddRange([new() { hp = 50 }, new() { hp = 70 }]);
        Assert.Equal(rows[0].hp, Enemy(0).Get<ecs.Health>().Max);
        Assert.Equal(rows[^1].hp, Enemy(99).Get<ecs.Health>().Max);
        rows.Clear();
        var marked = Enemy(1, EnumColorMarkType.RED);
        Assert.True(marked.Get<ecs.ColorMarksTag>().Contains(EnumColorMarkType.RED));
        Assert.Empty(marked.Get<ecs.GeneratedLoot>().Get());

        // Times of the player's weapons are cut to whole seconds, those of enemies are not.
        var rifle = G.Configs.Get<ProtoWeapon>("@weapons/rifle/tier_1");
        var mine = UnitEntityCreator.CreateWeaponEntity(rifle, player, 0, null, true, 0);
        Assert.Equal((0, 1, 24), (mine.Get<ecs.FireRateProgress>().Max, mine.Get<ecs.ReloadingProgress>().Max, mine.Get<ecs.WeaponClip>().Max));
        Assert.True(mine.Has<ecs.OverridenDamage>());
        Assert.Same(_level, UnitEntityCreator.CreateWeaponEntity(rifle, shown, 0, null, true).World);
        var gun = G.Configs.Get<ProtoWeapon>("@weapons/gunner");
        var theirs = UnitEntityCreator.CreateWeaponEntity(gun, marked, 0, null, false);
        Assert.Equal((gun.fireRate, gun.reloadTime), (theirs.Get<ecs.FireRateProgress>().Current, theirs.Get<ecs.ReloadingProgress>().Max));
        Assert.False(theirs.Has<ecs.OverridenDamage>() || theirs.Has<ecs.WeaponUIIndicators>());
    }

    [Fact]
    public void A_weapon_that_is_not_in_use_does_not_change_the_bullets_shown_for_a_borrowed_one()
    {
        var player = UnitNatives.SpawnPlayer(_spot, true);
        ProtoWeapon own = G.Configs.Get<ProtoWeapon>("@weapons/rifle/tier_1"), lent = G.Configs.Get<ProtoWeapon>("@weapons/sniper_rifle/tier_1");
        var weapon = UnitEntityCreator.CreateWeaponEntity(own, player, 0, null, true, 0);
        var hud = UI.Show<PlayerWindow>();
        Assert.Equal("5", CountAfterWriting(lent));
        Assert.Equal("7", CountAfterWriting(own));

        string CountAfterWriting(ProtoWeapon shown)
        {
            hud.InitWeapons([new() { Item = new Item(shown.id, 1), EquipmentSlot = EnumUnitEquipmentSlot.WEAPON_2, Ammo = -1 }], EnumUnitEquipmentSlot.WEAPON_2);
            weapon.Get<ecs.WeaponUIIndicators>().SetActiveCount(EnumUnitEquipmentSlot.WEAPON_2, 7);
            return hud.Transform.Find("Weapons/Strip/WeaponItemView1/Numbers/Count")!.GetComponent<Label>()!.Text;
        }
    }

    [Fact]
    public void The_scene_of_a_level_can_place_units_of_all_parties()
    {
        foreach (string party in new[] { "PLAYER", "EVIL", "FRIEND", "NEUTRAL" })
            EngineObject.Instantiate(Resources.Load<SceneObject>("Placed/" + party)!);
        new SceneObject("Creator").AddComponent<UnitEntityCreator>();
        _stage.Run(0.1f);

        float health = G.Configs.Get<ProtoUnit>("@units/gunner").maxHp;
        var difficulty = G.DifficultyProgression.GetMapLevelStats(-1);
        var units = new Dictionary<EnumParty, Entity>();
        foreach (var unit in new FilterQuery().With<ecs.Unit>().In(_level))
            units.Add(unit.Get<ecs.Party>().type, unit);
        Assert.Equal((health, health), Health(EnumParty.PLAYER));
        Assert.Equal((1, 1), Health(EnumParty.NEUTRAL));
        Assert.Equal((health * difficulty.damage_mult, health), Health(EnumParty.FRIEND));
        Assert.Equal((health * difficulty.hp_mult, health * difficulty.hp_mult), Health(EnumParty.EVIL));

        var enemy = units[EnumParty.EVIL];
        Assert.Equal("@weapons/gunner", enemy.Get<ecs.Weapon>().Proto!.strid);
        Assert.False(units[EnumParty.FRIEND].Has<ecs.Weapon>());
        Assert.Equal(2, enemy.Get<ecs.TargetLevelStage>().Index);
        Assert.Equal(2, enemy.Get<ecs.TargetPath>().Path.Get<ecs.Path>().Points.Count);
        Assert.Equal("Point", enemy.Get<ecs.CombatPoint>().Point.Get<ecs.TRS>().tfm!.Name);
        Assert.True(units[EnumParty.PLAYER].Has<ecs.HealthView>() && !units[EnumParty.PLAYER].Has<ecs.CanActivateTag>());

        (float, float) Health(EnumParty party) => (units[party].Get<ecs.Health>().Current, units[party].Get<ecs.Health>().Max);
    }

    [Fact]
    public void A_template_can_give_clothes_to_its_unit()
    {
        var enemy = Enemy();
        var wearer = EngineObject.Instantiate(Resources.Load<SceneObject>("Placed/Wearer")!).GetComponent<DressesAC>()!;
        var (game, writer) = (G.Configs, new PackedBundleWriter());
        writer.Add(7, "@test/helmet", new ProtoUnitEquipment { id = 7, strid = "@test/helmet", prefab = "Placed/Helmet", maxHp = 5, equipment_slot = [EnumUnitEquipmentSlot.HEAD] });
        G.Configs = new(AutogenBundle.createById, AutogenBundle.id2type);
        G.Configs.Load(writer.Write());
        wearer.Process(enemy);
        G.Configs = game;
        var helmet = enemy.Get<ecs.Dresses>().GetClothesWithType(EnumUnitEquipmentSlot.HEAD);
        Assert.Equal(5, helmet.Get<ecs.Health>().Current);
        Assert.True(helmet.Get<ecs.TRS>().tfm!.Object.BelongsTo(enemy.Get<ecs.TRS>().tfm!.Object));
    }

    [Fact]
    public void Clothes_take_a_part_of_the_damage_until_they_are_destroyed()
    {
        var enemy = Enemy();
        UnitNatives.AddUnitDresses(enemy, [G.Configs.Get<ProtoUnitEquipment>("@armour/helmet")]);
        var hit = new DamageData { Amount = 5, Collider = enemy.Get<ecs.UnitView>().Model!.GetColliderFromEffector("Head") };
        Assert.Single(UnitNatives.ResolveDressesDamage(enemy, default, hit));
        enemy.Get<ecs.Dresses>().GetClothesWithType(EnumUnitEquipmentSlot.HEAD).Destroy();
        Assert.Empty(UnitNatives.ResolveDressesDamage(enemy, default, hit));
    }

    [Fact]
    public void Falling_objects_hurt_units_and_projectiles_report_when_they_hit_one()
    {
        var enemy = Enemy();
        enemy.Set(new ecs.Health { Current = 100, Max = 100 });
        Assets.Create<UnitModelController>("Characters/GunnerBody");        // a body in the scene whose unit does not exist yet
        var crate = new SceneObject("Crate") { Transform = { Position = new(3, 6, 4) } };
        crate.AddComponent<BoxCollider>().IsTrigger = true;
        crate.AddComponent<RigidBody>();
        crate.AddComponent<DamagingProp>();
        _stage.Run(1.2f);
        Assert.Equal((0, 100), (enemy.Get<ecs.Health>().Current, enemy.Get<ecs.LastDamageData>().Data.Amount));

        var flying = new SceneObject("Rocket") { Transform = { Position = new(3, 1.2f, -4) } };
        flying.AddComponent<RaySensor>();
        flying.AddComponent<ProjectileMover>().SetForce(new(0, 0, 20));
        _stage.TakeEvents();
        _stage.Run(0.2f);
        Assert.Empty(_stage.TakeEvents());
        Assert.Equal(0, flying.Transform.Position.Z, 0.5f);
        _stage.Run(0.4f);
        Assert.Contains(_stage.TakeEvents(), name => name.StartsWith("CollisionC_Enter", StringComparison.Ordinal));
    }

    [Fact]
    public void A_player_with_a_vest_can_throw_a_grenade_at_an_enemy()
    {
        var vest = LootSpawn.Generate(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1").id, 1);
        G.Character.Inventory.AddItem(vest);
        G.Character.Equipment.EquipFromInventoryOnFreeSlot(vest, G.Character.Inventory);
        var player = UnitNatives.SpawnPlayer(_spot, false);
        player.Add<ecs.IsPlayerControlTag>();
        _spot.Position = new(3, 0, 14);
        var enemy = Enemy();
        var aim = UI.Show<PointAimWindow>();
        aim.InitSensor();
        CameraManager.SetTarget(new SceneObject("View") { Transform = { Position = new(3, 1, 5) } }.Transform, true);
        _stage.Run(0.1f);
        var grenade = player.Get<ecs.Abilities>().FindAbility("Abilities/Grenade")!;
        float full = enemy.Get<ecs.Health>().Current;
        player.Get<ecs.Abilities>().ApplyAbility(player, grenade);
        _stage.Run(0.1f);
        Assert.Equal((0u, EnumAbilityState.ACTION), (player.Get<ecs.Stamina>().current, player.Get<ecs.Abilities>().GetState(grenade)));
        _stage.Run(1.5f);
        Assert.Equal(full - 80, enemy.Get<ecs.Health>().Current);
        Assert.Equal(EnumAbilityState.NONE, player.Get<ecs.Abilities>().GetState(grenade));
    }

    [Fact]
    public void A_friend_has_a_portrait_with_a_health_bar_on_the_screen_until_it_is_removed()
    {
        var friend = UnitNatives.SpawnUnitByStats(G.Configs.Get<ProtoCharacter>("@characters/gunner"), 1, _spot, EnumParty.FRIEND, EnumColorMarkType.NONE, true);
        var view = friend.Get<ecs.HeroUIView>().view!;
        _stage.Run(0.1f);
        var before = ((RectTransform)view.Transform).AnchoredPosition;
        Hit(friend, default, "Chest", friend.Get<ecs.Health>().Current / 2, default);
        friend.Get<ecs.TRS>().pos += new Vector3(0, 1, 0);
        _stage.Run(0.1f);
        Assert.Equal(0.5f, view.HealthBar.Transform.Find("Now")!.GetComponent<Image>()!.FillAmount, 0.01f);
        Assert.NotEqual(before, ((RectTransform)view.Transform).AnchoredPosition);
        friend.Get<ecs.TRS>().pos += new Vector3(50, 0, 0);
        _stage.Run(0.1f);
        Assert.InRange(((RectTransform)view.Transform).AnchoredPosition.X, 0, UI.Canvas.Size.X / 2);        // the portrait stays on the screen

        WindowNatives.HideHPBars();
        Assert.False(view.Object.ActiveInScene);
        friend.Remove<ecs.HeroUIView>();
        _stage.Run(0.1f);
        Assert.False(view.IsAlive());
        WindowNatives.HideHPBars();
    }

    [Fact]
    public void The_health_bar_of_a_cover_appears_inside_the_players_health_bar()
    {
        const string bar = "UI/Bars/PlayerHPBar";
        var cover = _level.NewEntity();
        cover.Add<ecs.Cover>();
        Assert.Throws<NullReferenceException>(() => UnitNatives.CreateHealthBarFor(cover, bar));
        Assert.Empty(Scenes.FindAll<StatBar>());
        var player = UnitNatives.SpawnPlayer(_spot, false);
        UnitNatives.CreateHealthBarFor(player, bar);
        UnitNatives.CreateHealthBarFor(cover, bar);
        _stage.Run(0.1f);
        var (own, inside) = (player.Get<ecs.HealthView>().GetHPBar()!, cover.Get<ecs.HealthView>().GetHPBar()!);
        Assert.Same(UI.Canvas.Transform, own.Transform.Parent);
        Assert.Same(own.Transform, inside.Transform.Parent);
        Assert.Empty(_stage.Host.Errors);
    }

    [Fact]
    public void The_camera_keeps_its_direction_when_the_running_player_turns_at_corners()
    {
        var player = UnitNatives.SpawnPlayer(_spot, false).Get<ecs.TRS>().tfm!;
        var view = player.Find("RunCamera")!;
        NavMesh.Current.Add(this, new(new(3, 5.5f), new(1.5f, 0.5f), 0));
        player.GetComponent<NavObstacle>()!.Enabled = false;
        var seen = Camera.Main!.Transform;
        (seen.Position, seen.Rotation) = (view.Position, view.Rotation);
        player.GetComponent<NavAgent>()!.Destination = new(3, 0, 14);
        float widest = 0;
        for (int i = 0; i < 60; i++)
        {
            _stage.Run(0.02f);
            widest = Math.Max(widest, Maths.Angle(player.Forward, Vector3.UnitZ));
            Assert.True(Maths.Angle(view.Forward.WithY(0), Vector3.UnitZ) < 25);
            Assert.InRange(Vector3.Distance(view.Position, player.Position), 3.9f, 4.3f);
        }
        Assert.True(widest > 45);
    }

    [Fact]
    public void The_camera_of_a_run_does_not_turn_to_a_side_where_a_wall_would_push_it_back()
    {
        var unit = UnitNatives.SpawnPlayer(_spot, false);
        var player = unit.Get<ecs.TRS>().tfm!;
        var view = player.Find("RunCamera")!;
        player.GetComponent<NavObstacle>()!.Enabled = false;
        var (seen, end) = (Camera.Main!.Transform, player.Position + Vector3.UnitZ * 14);
        (seen.Position, seen.Rotation) = (view.Position, view.Rotation);
        var place = new SceneObject("Cover") { Transform = { Position = end, Rotation = Maths.LookRotation(Vector3.UnitX) } }.Transform;
        var cover = _level.NewEntity();
        cover.Set(new ecs.CoverLink { Cover = place, CameraPoint = place });
        unit.Set(new ecs.CurrentCover { Entity = cover });
        var wall = new SceneObject("Wall") { Layer = Layers.IndexOf("Wall"), Transform = { Position = player.Position + new Vector3(-2.5f, 0, 5) } };
        wall.AddComponent<BoxCollider>().Size = new(0.5f, 8, 60);

        var agent = player.GetComponent<NavAgent>()!;
        agent.Destination = end;
        for (int i = 0; i < 400 && agent.HasPath; i++)
        {
            _stage.Run(0.02f);
            Assert.InRange(Maths.Angle(view.Forward.WithY(0), Vector3.UnitZ), 0, 15);
        }
        Assert.False(agent.HasPath);
    }

    [Fact]
    public void The_camera_shows_a_fallen_player_from_a_side_where_no_wall_hides_him()
    {
        var player = UnitNatives.SpawnPlayer(_spot, false);
        var (body, view) = (player.Get<ecs.TRS>().tfm!, player.Get<ecs.TRS>().tfm!.Find("LoseCamera")!);
        Fall();
        var open = view.Position;
        player.Get<ecs.Health>().Current = player.Get<ecs.Health>().Max;
        _stage.Run(0.1f);

        var wall = new SceneObject("Wall") { Layer = Layers.IndexOf("Wall"), Transform = { Position = body.Position - Vector3.UnitZ * 2.5f } };
        wall.AddComponent<BoxCollider>().Size = new(6, 8, 0.5f);
        Assert.True(IsHidden(open));
        Fall();
        Assert.False(IsHidden(view.Position));

        void Fall()
        {
            player.Get<ecs.Health>().Current = 0;
            _stage.Run(1.5f);
        }

        bool IsHidden(Vector3 from) => Physics.Raycast(body.Position + Vector3.UnitY * 0.3f, from - body.Position, out _, Vector3.Distance(from, body.Position), Layers.MaskOf("Wall"));
    }
}
