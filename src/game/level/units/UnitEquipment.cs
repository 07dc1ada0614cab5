// What a unit wears and carries in a level, and the loot that it drops.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

public struct EquipmentData
{
    public Equipment? Equipment;

    /// <summary>The unit's weapons, each with the size of its magazine.</summary>
    [NotForScripts] public List<WeaponData>? WeaponDates;

    public void InitWeaponDates() => WeaponDates = GetEquippedWeaponsData(Equipment!);

    public readonly List<WeaponData> GetEquippedWeaponsData() => WeaponDates ?? [];

    public static List<WeaponData> GetEquippedWeaponsData(Equipment equipment) =>
        equipment.FindSlots(EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2)
            .FindAll(slot => slot.Occupied)
            .ConvertAll(slot => CreateWeaponData(slot.Item, slot.Conf.name, equipment));

    /// <summary>Puts an item into an equipment slot. Throws an exception if the item does not belong there.</summary>
    public void EquipOnSlot(Item item, EnumUnitEquipmentSlot name)
    {
        Equipment!.EquipInSlot(item, name);
        if (item.Weapon != null)
            ChangeWeaponDataForSlot(name, item);
    }

    public void ChangeWeaponDataForSlot(EnumUnitEquipmentSlot slot, Item newItem)
    {
        var data = CreateWeaponData(newItem, slot, Equipment!);
        int known = GetWeaponDataIndexForSlot(slot);
        if (known >= 0)
            WeaponDates![known] = data;
        else
            (WeaponDates ??= []).Add(data);
    }

    public readonly int GetWeaponDataIndexForSlot(EnumUnitEquipmentSlot slot) => WeaponDates?.FindIndex(data => data.EquipmentSlot == slot) ?? -1;

    public readonly WeaponData GetWeaponDataForSlot(EnumUnitEquipmentSlot slot) => GetEquippedWeaponsData()[GetWeaponDataIndexForSlot(slot)];

    public static WeaponData CreateWeaponData(Item item, EnumUnitEquipmentSlot slotType, Equipment worn) =>
        new() { Item = item, EquipmentSlot = slotType, Ammo = StatsHelper.GetWeaponFigures(item, worn).Magazine };
}

/// <summary>Clothes of a unit. Each piece is an entity of its own.</summary>
public struct Dresses
{
    /// <summary>What the unit wears, with the entity of each piece. Null until the first piece is added.</summary>
    [NotForScripts] public Dictionary<ProtoUnitEquipment, Entity>? EntitiesDictionary;

    /// <summary>Returns what the unit wears in this slot, or no entity.</summary>
    public readonly Entity GetClothesWithType(EnumUnitEquipmentSlot type) => Find(type).Value;

    public readonly ProtoUnitEquipment? GetProtoDressWithType(EnumUnitEquipmentSlot type) => Find(type).Key;

    public readonly bool Has(Entity item) => EntitiesDictionary?.ContainsValue(item) == true;

    [NotForScripts]
    public readonly bool Wears(ProtoUnitEquipment proto) => EntitiesDictionary?.ContainsKey(proto) == true;

    public void AddDress(ProtoUnitEquipment dress, Entity dressEntity)
    {
        if (Wears(dress))
            throw new ArgumentException($"The unit already wears {dress.strid}");
        (EntitiesDictionary ??= []).Add(dress, dressEntity);
    }

    /// <summary>Takes off a piece of clothing. Does not destroy its entity.</summary>
    public readonly void Remove(Entity item)
    {
        if (EntitiesDictionary?.FirstOrDefault(dress => dress.Value.SameAs(item)).Key is not { } proto)
            throw new ArgumentException($"The unit does not wear {item}");
        EntitiesDictionary.Remove(proto);
    }

    public readonly void DeleteDress(ProtoUnitEquipment proto)
    {
        if (EntitiesDictionary == null || !EntitiesDictionary.Remove(proto, out var piece))
            throw new ArgumentException($"The unit does not wear {proto.strid}");
        Integration.DestroyEntity(piece);
    }

    readonly KeyValuePair<ProtoUnitEquipment, Entity> Find(EnumUnitEquipmentSlot type) =>
        EntitiesDictionary?.FirstOrDefault(dress => dress.Key.equipment_slot.FirstOrDefault() == type) ?? default;
}

/// <summary>A piece of clothing on a unit's body.</summary>
public readonly record struct DressView(Entity Entity)
{
    /// <summary>Attaches a piece of clothing to the body of a unit, but does not add it to the unit's <see cref="Dresses"/>.</summary>
    public static DressView Init(Entity unitEntity, ProtoUnitEquipment protoDress)
    {
        var model = unitEntity.Get<UnitView>().Model!;
        var bone = model.GetTransformFromEffectorByBodyPart(protoDress.equipment_slot.FirstOrDefault());
        var piece = Assets.Create<SceneObject>(protoDress.prefab, bone).Transform;
        piece.LocalPosition = protoDress.add_transform.t.GetVector();
        var entity = Worlds.Level.NewEntity();
        entity.Set(new TRS(piece));
        if (protoDress.isBoneMerge && model.Skin is { } skin)
            foreach (var part in piece.GetComponentsInChildren<Korvel.Engine.Animation.Skin>())
                BoneMerge.MergeSkin(part, skin);
        else if (protoDress.isBoneMerge)
            Log.Error("UnitMeshRenderer not found. bonemerge aborted");
        if (protoDress.maxHp > 0)
            entity.Set(new Health { Current = protoDress.maxHp, Max = protoDress.maxHp });
        return new(entity);
    }
}

public struct InventoryData
{
    public Inventory? Inventory;
}

public struct GeneratedLoot
{
    List<Item>? _items;

    [NotForScripts] public void Set(List<Item> items) => _items = [.. items];

    public readonly List<Item> Get() => _items ?? [];
}
