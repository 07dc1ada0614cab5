namespace quill;

/// <summary>Creates the player's unit with his equipment, for levels and for the menu.</summary>
public static class Script_SpawnPlayer
{
    const string Template = "Characters/Player";
    const uint FullCharge = 100, FirstCharge = 40;
    const float ChargePerSecond = 0.25f;
    const int InventorySlots = 100, SlotsPerUpgrade = 3;

    /// <param name="previewer">True for a unit that is only shown in the menu: it gets no health bar, no abilities and no script.</param>
    public static Entity SpawnPlayer(EntityWorld world, Transform? position, bool useStats, bool previewer)
    {
        var unit = world.NewEntity();
        var player = SpawnPlayerObjectOnPosition(position);
        var worn = G.Character.Equipment;
        var skin = worn.GetUnitFromSlot() ?? throw new InvalidOperationException("The player's equipment contains no body");
        Assets.Create<UnitModelController>(skin.prefab, player.GetChild(0));
        unit.Set(new ecs.Unit { proto = skin, O = player.GetComponent<UnitObject>() });

        unit.Get<ecs.Modifiers>().Init();
        var equipment = new Equipment();
        equipment.SetEquipSlotsForUnit(G.Character.GetProtoCharacter());
        equipment.FullCopyFrom(worn);
        ref var equipped = ref unit.Get<ecs.EquipmentData>();
        equipped.Equipment = equipment;
        equipped.InitWeaponDates();
        var inventory = unit.Get<ecs.InventoryData>().Inventory = new Inventory();
        inventory.Init(InventorySlots, InventorySlots, SlotsPerUpgrade, "@inventory_upgrade/character");
        ref var modifiers = ref unit.Get<ecs.Modifiers>();
        InitEquipmentOutfitMainAffix(ref modifiers, equipment);
        StatsHelper.InitEquipmentAdditionalAffixes(ref modifiers, equipment, EnumAffixInfluence.OWNER);
        unit.Add<ecs.StatusEffects>();

        var model = player.GetComponentInChildren<UnitModelController>()!;
        UnitParts.SetView(unit, model, skin, EnumHighlightType.NONE);
        UnitParts.SetBody(unit, player, model);
        float health = useStats ? StatsHelper.GetPlayerHealth(ref unit.Get<ecs.Modifiers>(), StatsHelper.GetBasePlayerInfo().hp) : skin.maxHp;
        UnitParts.SetHealth(unit, health, health);
        if (!previewer)
            UnitParts.ShowPlayerHealth(unit);
        unit.Get<ecs.DamageResolver>().Resolver = skin.damageResolver;
        UnitParts.SetCombat(unit, EnumParty.PLAYER);
        if (!previewer)
        {
            SetAbilities(unit);
            UnitParts.SetStates(unit, skin.states);
            UnitParts.StartScript(skin.script, unit);
        }
        UnitParts.Tie(unit, player.Object);
        return unit;
    }

    public static Transform SpawnPlayerObjectOnPosition(Transform? positionTrs) => UnitParts.CreateAt(Template, positionTrs);

    /// <summary>Adds the abilities that the player's clothes give.</summary>
    static void SetAbilities(Entity unit)
    {
        ref var abilities = ref unit.Get<ecs.Abilities>();
        foreach (var worn in G.Character.GetAbilities())
            abilities.Add(G.Configs.All<ConfAbility>().FirstOrDefault(conf => conf.name == worn.name)
                ?? throw new KeyNotFoundException($"{worn.strid} needs a ConfAbility of the same name, but there is no \"{worn.name}\""));
        unit.Set(new ecs.Stamina { max = FullCharge, current = FirstCharge });
        unit.Set(new ecs.StaminaRestore { per_sec = ChargePerSecond / StatsHelper.GetAbilityReloadTotal(1, unit) });
    }

    /// <summary>Adds the health that the player's clothes give.</summary>
    public static void InitEquipmentOutfitMainAffix(ref ecs.Modifiers modifiers, Equipment equipment)
    {
        foreach (var slot in equipment.Slots)
            if (StatsHelper.GetOutfitHealth(slot.Item) is > 0 and var hp)
                modifiers.Add(new ConfModifier { type = EnumModifier.HP_BOOST, value = hp });
    }
}
