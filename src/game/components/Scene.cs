// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
using Korvel.Vosk.Bindings;
using quill;

namespace ecs;

public partial struct MaterialsComponent
{
}

public partial struct ScriptableActions
{
    public List<ScriptableAction>? Actions;
}

/// <summary>From a unit to the goal of keeping it alive.</summary>
public partial struct TeammateLevelGoalLink
{
    [NotForScripts] public TeammateLevelGoal? Goal;

    /// <summary>
    /// Needs Goal to be set; a link without one fails here.
    /// </summary>
    public readonly void Complete() => Goal!.Complete();
}

public partial struct PlayerWeapon
{
    public EnumItemType Type;
}

[AuthoredRecord]
public partial struct BarrelRadius
{
    [Authored] public float Radius;
}

[AuthoredRecord]
public partial struct CameraHead
{
    [Authored] public Transform? Head;
}

public partial struct EntitiesInTrigger
{
    public List<Entity>? Entities;
}

public partial struct Highlight
{
}

public partial struct OverridenDamage
{
    public float Value;
}

public partial struct GameEventData
{
    public List<Val>? args;
}

public partial struct DTPath
{
    public SplineComputer? Spline;
}

public partial struct AssignedDTPaths
{
    /// <summary>
    /// Get indexes straight into this list, so it must be filled first, and an index outside 0 to
    /// Count − 1 throws.
    /// </summary>
    public List<Entity>? Paths;
}

[AuthoredRecord]
public partial struct Cover
{
    [Authored] public EnumCoverSizeType Size;
    [Authored] public EnumCoverSideType Side;
    [Authored] public Transform? FirePoint;
    [Authored] public Transform? DestroyedView;
}

public partial struct CurrentCover
{
    public Entity Entity;
    public bool InCover;
}

public partial struct CoverCameraData
{
    public Transform? InCoverCameraPoint;
    public Transform? OutCoverCameraPoint;
}

[AuthoredRecord]
public partial struct CoverLink
{
    [Authored] public Transform? Cover;
    [Authored] public Transform? CameraPoint;
    [Authored] public Transform? OutCoverCameraPoint;
}

public partial struct ColorMarksTag
{
    public List<EnumColorMarkType>? Colors;

    public void Add(EnumColorMarkType type)
    {
        // Keeps each mark in the list at most once. Remove relies on that: it takes out only the
        // first match, which is then the only one.
        if (!Contains(type))
            (Colors ??= []).Add(type);
    }

    /// <summary>
    /// Removing a mark that is not there, or before there is a list, does nothing.
    /// </summary>
    public readonly void Remove(EnumColorMarkType type) => Colors?.Remove(type);

    public readonly bool Contains(EnumColorMarkType type) => Colors?.Contains(type) == true;
}

/// <summary>How far a weapon's shots stray.</summary>
public partial struct Scatter
{
    /// <summary>
    /// Set both before ChangeTo is called, with Min not above Max: Math.Clamp throws otherwise.
    /// While both are 0, Current is held at 0.
    /// </summary>
    [NotForScripts] public float Min, Max;

    public float Current { get; private set; }

    /// <summary>
    /// The value is added to Current, not put in its place. With Min 1, Max 5 and Current 4, a
    /// value of 3 gives 5 and one of −10 gives 1. Current starts at 0, so it can lie below Min
    /// until the first call.
    /// </summary>
    public void ChangeTo(float value) => Current = Math.Clamp(Current + value, Min, Max);
}

public partial struct GunLaserComponent
{
    public GunLaser? GunLaser;
}

/// <summary>What a unit wears, and its firearms with their ammunition, in the order of their slots.</summary>
public partial struct EquipmentData
{
    public Equipment? Equipment;

    /// <summary>
    /// Null until InitWeaponDates or the first change of a weapon. Entries are found by their
    /// EquipmentSlot, so a position in the list says nothing about the slot.
    /// </summary>
    [NotForScripts] public List<WeaponData>? WeaponDates;

    /// <summary>
    /// Builds the list anew from the equipment, which must be set. Each Ammo starts again at the
    /// magazine's total, so counts kept in the old list are lost.
    /// </summary>
    public void InitWeaponDates() => WeaponDates = GetEquippedWeaponsData(Equipment!);

    /// <summary>
    /// Hands out the component's own list, so changes to it are seen here. Before there is one the
    /// caller gets an empty list that is not kept.
    /// </summary>
    public readonly List<WeaponData> GetEquippedWeaponsData() => WeaponDates ?? [];

    public static List<WeaponData> GetEquippedWeaponsData(Equipment equipment)
    {
        float bonus = StatsHelper.GetAffixesOwnerTypeInfluence(equipment, EnumModifier.MAGAZINE_INCREASE);
        // Empty slots are dropped before the conversion because CreateWeaponData needs an item.
        // The bonus belongs to the whole equipment, so it is read once and given to each weapon.
        return equipment.FindSlots(EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2)
            .FindAll(slot => slot.Occupied)
            .ConvertAll(slot => CreateWeaponData(slot.Item, slot.Conf.name, bonus));
    }

    public void EquipOnSlot(Item item, EnumUnitEquipmentSlot name)
    {
        // The item goes into the slot first: the next call reads the magazine bonus from the
        // equipment, which has to be the one with the new item.
        Equipment!.Equip(Equipment.FindSlot(name), item);
        ChangeWeaponDataForSlot(name, item);
    }

    public void ChangeWeaponDataForSlot(EnumUnitEquipmentSlot slot, Item newItem)
    {
        var data = CreateWeaponData(newItem, slot, StatsHelper.GetAffixesOwnerTypeInfluence(Equipment!, EnumModifier.MAGAZINE_INCREASE));
        // An entry for this slot is replaced where it stands, with fresh Ammo; without one the
        // weapon is added at the end. The entries of other slots keep their Ammo.
        int known = GetWeaponDataIndexForSlot(slot);
        if (known >= 0)
            WeaponDates![known] = data;
        else
            (WeaponDates ??= []).Add(data);
    }

    /// <summary>−1 when that slot holds no firearm.</summary>
    public readonly int GetWeaponDataIndexForSlot(EnumUnitEquipmentSlot slot) => WeaponDates?.FindIndex(data => data.EquipmentSlot == slot) ?? -1;

    /// <summary>
    /// For a slot without a firearm the index is −1 and the list throws. Ask
    /// GetWeaponDataIndexForSlot first where that can happen.
    /// </summary>
    public readonly WeaponData GetWeaponDataForSlot(EnumUnitEquipmentSlot slot) => GetEquippedWeaponsData()[GetWeaponDataIndexForSlot(slot)];

    /// <summary>
    /// The item must be a weapon, or the cast to ProtoWeapon throws. Its own magazine affix and the
    /// bonus of the whole equipment are summed before GetMagazineTotal applies them to the base
    /// size.
    /// </summary>
    public static WeaponData CreateWeaponData(Item item, EnumUnitEquipmentSlot slotType, float additionalIncreaseAffix) => new()
    {
        Item = item,
        EquipmentSlot = slotType,
        Ammo = StatsHelper.GetMagazineTotal((int)((ProtoWeapon)item.Equipment!).tech_stats.magazine,
            item.TryGetAffixValue(EnumModifier.MAGAZINE_INCREASE) + additionalIncreaseAffix),
    };
}

public partial struct GeneratedLoot
{
    List<Item>? _items;

    /// <summary>
    /// Copies the list, so what the caller does with its own afterwards does not change the loot.
    /// The items themselves are shared.
    /// </summary>
    [NotForScripts] public void Set(List<Item> items) => _items = [.. items];

    /// <summary>
    /// Hands out the stored list, not a copy: removing an item from it removes it from the loot.
    /// Before Set it is a new empty list each time, and what is added to that is not kept.
    /// </summary>
    public readonly List<Item> Get() => _items ?? [];
}

public partial struct InventoryData
{
    public Inventory? Inventory;
}
