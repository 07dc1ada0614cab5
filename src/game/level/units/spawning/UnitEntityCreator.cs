using Korvel.Vosk.EntityConversion;

namespace Korvel.Vosk;

/// <summary>Creates the units that are placed in a level's scene, and the weapons of all units.</summary>
public sealed class UnitEntityCreator : Component
{
    const string PlayerSkin = "Skins/Main_girl";
    const float NoDamage = -1;

    protected override void OnFirstRun()
    {
        foreach (var placed in Scenes.FindAll<UnitObject>())
            if (placed.GetComponent<EntityProvider>() == null)          // a script may have created the player already
                CreateUnitEntity(placed);
    }

    public static void CreateUnitEntity(UnitObject unitObject)
    {
        var unit = Worlds.Level.NewEntity();
        var proto = unitObject.Proto;
        var party = unitObject.Party;
        bool isPlayer = party == EnumParty.PLAYER;
        unit.Set(new ecs.Unit { proto = proto, O = unitObject });
        if (isPlayer)
            unitObject.SetModel(Assets.Create<UnitModelController>(PlayerSkin, unitObject.View));
        var model = unitObject.Model!;
        UnitParts.SetView(unit, model, proto, unitObject.HighlightType);
        model.SetDanger(party == EnumParty.EVIL);
        if (!model.Sensor.IsAlive())
            Log.Info("SoldierModelController.Sensor is null");
        UnitParts.SetBody(unit, unitObject.Transform, model);
        SetHealth(unit, proto, party);
        unit.Get<ecs.DamageResolver>().Resolver = proto.damageResolver;
        if (isPlayer)
            UnitParts.ShowPlayerHealth(unit);
        else
        {
            UnitParts.SetSeen(unit, unitObject.Renderer);
            unit.Get<ecs.TargetLevelStage>().Index = unitObject.TargetStage;
        }
        if (unitObject.CombatPoint.IsAlive())
            unit.Get<ecs.CombatPoint>().Point = CreatePoint(unitObject.CombatPoint);
        if (unitObject.WalkPathContainer.IsAlive())
            unit.Get<ecs.TargetPath>().Path = CreatePathEntity(unitObject.WalkPathContainer);
        if (!isPlayer && unitObject.NeedSpawnWeapon)
            unit.Get<ecs.Weapon>().Proto = unitObject.WeaponProto;
        UnitParts.SetCombat(unit, party);
        UnitParts.SetStates(unit, proto.states);
        UnitParts.StartScript(proto.script, unit);
        UnitParts.Tie(unit, unitObject.Object);
    }

    /// <summary>Creates a weapon. The script of a player's weapon later sets the exact times for firing and reloading.</summary>
    public static Entity CreateWeaponEntity(
        ProtoWeapon proto, Entity owner, int level, Transform? transform, bool isPlayerWeapon, float overridenDamage = NoDamage)
    {
        var weapon = Worlds.Level.NewEntity();
        var stats = proto.tech_stats;
        weapon.Set(new ecs.Weapon { Proto = proto, Level = level });
        weapon.Get<ecs.Owner>().Entity = owner;
        if (overridenDamage != NoDamage)
            weapon.Get<ecs.OverridenDamage>().Value = overridenDamage;
        weapon.Add<ecs.ShootCounter>();
        weapon.Get<ecs.Modifiers>().Init();
        if (owner.TryGet(out ecs.EquipmentData owned) && owned.Equipment is { } equipment)
        {
            var worn = equipment.Slots.Find(slot => slot.Occupied && ReferenceEquals(slot.GetProtoEquipment(), proto));
            if (worn != null)
                StatsHelper.SetStatsFromSlot(ref weapon.Get<ecs.Modifiers>(), worn, EnumAffixInfluence.ITEM);
        }

        int magazine = isPlayerWeapon ? StatsHelper.GetMagazineTotal(owner, weapon) : Numbers.ToInt32(proto.capacity);
        weapon.Set(new ecs.WeaponClip { Current = magazine, Max = magazine });
        if (isPlayerWeapon)
            weapon.Set(new ecs.WeaponUIIndicators { View = UI.GetOrCreate<PlayerWindow>().Ammo, Weapon = weapon });
        weapon.Add<ecs.WeaponView>();
        float rate = isPlayerWeapon ? Numbers.ToInt32(stats.shot_duration) : proto.fireRate;
        weapon.Set(new ecs.FireRateProgress { Current = rate, Max = rate });
        weapon.Set(new ecs.ReloadingProgress { Max = isPlayerWeapon ? Numbers.ToInt32(stats.duration_reload) : proto.reloadTime });
        weapon.Set(new ecs.TRS(transform));
        UnitParts.SetStates(weapon, proto.states);
        float scatter = owner.Get<ecs.Party>().type == EnumParty.PLAYER ? stats.aim_scatter : owner.Get<ecs.Unit>().GetClassStats().aim_scatter;
        weapon.Set(new ecs.Scatter { Min = scatter, Max = scatter });
        UnitParts.StartScript(proto.script, weapon);
        return weapon;
    }

    /// <summary>Creates a path. Its points are the child objects of pathContainer.</summary>
    public static Entity CreatePathEntity(Transform pathContainer)
    {
        var path = Worlds.Level.NewEntity();
        path.Get<ecs.Path>().Points = [.. pathContainer.Select(CreatePoint)];
        return path;
    }

    public static Entity CreatePoint(Transform tfm)
    {
        var point = Worlds.Level.NewEntity();
        point.Add<ecs.PathPoint>();
        point.Set(new ecs.TRS(tfm));
        return point;
    }

    static void SetHealth(Entity unit, ProtoUnit proto, EnumParty party)
    {
        if (party == EnumParty.PLAYER)
        {
            UnitParts.SetHealth(unit, proto.maxHp, proto.maxHp);
            return;
        }
        if (party == EnumParty.NEUTRAL)
        {
            float hostage = (float)G.RemoteConfigs.GetValue(RemoteConfigs.HOSTAGE_HP)!.DoubleValue;
            UnitParts.SetHealth(unit, hostage, hostage);
            return;
        }
        var difficulty = G.DifficultyProgression.GetMapLevelStats(-1);
        if (party == EnumParty.FRIEND)
            UnitParts.SetHealth(unit, proto.maxHp * difficulty.damage_mult, proto.maxHp);
        else
            UnitParts.SetHealth(unit, proto.maxHp * difficulty.hp_mult, proto.maxHp * difficulty.hp_mult);
    }
}
