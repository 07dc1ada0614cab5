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
    List<(ProtoUnitEquipment Proto, Entity Entity)>? _worn;

    /// <summary>Returns what the unit wears in this slot, or no entity.</summary>
    public readonly Entity GetClothesWithType(EnumUnitEquipmentSlot type) => Find(type).Entity;

    public readonly ProtoUnitEquipment? GetProtoDressWithType(EnumUnitEquipmentSlot type) => Find(type).Proto;

    public readonly bool Has(Entity item) => _worn?.Exists(dress => dress.Entity == item) == true;

    [NotForScripts]
    public readonly bool Wears(ProtoUnitEquipment proto) => _worn?.Exists(dress => ReferenceEquals(dress.Proto, proto)) == true;

    public void AddDress(ProtoUnitEquipment dress, Entity dressEntity)
    {
        if (Wears(dress))
            throw new ArgumentException($"The unit already wears {dress.strid}");
        (_worn ??= []).Add((dress, dressEntity));
    }

    /// <summary>Takes off a piece of clothing. Does not destroy its entity.</summary>
    public readonly void Remove(Entity item)
    {
        if (_worn?.RemoveAll(dress => dress.Entity.SameAs(item)) is null or 0)
            throw new ArgumentException($"The unit does not wear {item}");
    }

    public readonly void DeleteDress(ProtoUnitEquipment proto)
    {
        int known = _worn?.FindIndex(dress => ReferenceEquals(dress.Proto, proto)) ?? -1;
        if (known < 0)
            throw new ArgumentException($"The unit does not wear {proto.strid}");
        Integration.DestroyEntity(_worn![known].Entity);
        _worn.RemoveAt(known);
    }

    readonly (ProtoUnitEquipment Proto, Entity Entity) Find(EnumUnitEquipmentSlot type) =>
        _worn?.Find(dress => dress.Proto.equipment_slot.FirstOrDefault() == type) ?? default;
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
