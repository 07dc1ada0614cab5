namespace quill;

/// <summary>Creates enemies, friends and hostages for scripts.</summary>
public static class Script_SpawnUnitByStats
{
    public static Entity Spawn(ProtoCharacter proto, int level, Transform? pos, EnumParty party, EnumColorMarkType mark, List<Item>? loot)
    {
        var unit = Worlds.Level.NewEntity();
        var equipment = new Equipment();
        equipment.SetEquipSlotsForUnit(proto);
        equipment.SetDefaultEquipForUnit(proto);
        ref var equipped = ref unit.Get<ecs.EquipmentData>();
        equipped.Equipment = equipment;
        equipped.InitWeaponDates();
        var skin = equipment.GetUnitFromSlot() ?? throw new InvalidOperationException($"The equipment of \"{proto.strid}\" contains no body");

        var placed = SpawnUnitOnPosition(pos, skin.prefab);
        var view = placed.GetComponent<UnitObject>();
        unit.Set(new ecs.Unit { proto = skin, level = level, O = view });
        unit.Get<ecs.Modifiers>().Init();
        unit.Add<ecs.StatusEffects>();
        var model = placed.GetComponentInChildren<UnitModelController>()!;
        UnitParts.SetView(unit, model, skin, EnumHighlightType.DEFAULT);
        if (mark != EnumColorMarkType.NONE)
            unit.Get<ecs.ColorMarksTag>().Add(mark);
        model.SetColorMark(mark, skin.rim_min, skin.rim_max);
        model.SetDanger(party == EnumParty.EVIL);
        UnitParts.SetBody(unit, placed, model);
        unit.Get<ecs.NavAgent>().agent!.Speed = skin.class_stats.movement_speed;
        unit.Get<ecs.NavAgent>().Disable();         // until the unit's script begins, the unit does not walk and is no obstacle

        float levelHealth = unit.Get<ecs.Unit>().GetLevelStats().hp;
        float health = levelHealth != 0 ? levelHealth : skin.maxHp;
        UnitParts.SetHealth(unit, health, health);
        if (party == EnumParty.FRIEND)
            UnitParts.ShowFriend(unit, skin);
        unit.Get<ecs.DamageResolver>().Resolver = skin.damageResolver;
        UnitParts.SetSeen(unit, view?.Renderer);
        UnitParts.SetCombat(unit, party);
        UnitParts.SetStates(unit, skin.states);
        UnitParts.StartScript(skin.script, unit);
        unit.Get<ecs.GeneratedLoot>().Set(loot ?? LootHelper.GenerateLoot(G.Configs.Get<ConfLootSheet>(skin.class_stats.loot_sheet)));
        UnitParts.Tie(unit, placed.Object);
        return unit;
    }

    public static Transform SpawnUnitOnPosition(Transform? positionTrs, string template) => UnitParts.CreateAt(template, positionTrs);
}
