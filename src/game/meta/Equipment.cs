// The equipment that a unit wears. For each worn item, one inventory slot stays free, so that there is room when the player takes the item off.
namespace Korvel.Vosk;

public sealed class EquipmentSlot(ConfEquipmentSlot conf)
{
    public ConfEquipmentSlot Conf { get; } = conf;

    public Item Item;

    public bool Occupied => Item.IsValid();

    public bool Empty => Item.IsEmpty();

    public ProtoEquipment? GetProtoEquipment() => Item.Equipment;

    public EquipmentSlot Clone() => new(Conf) { Item = Item };

    public void Reset() => Item = default;
}

public enum EquipmentEventType
{
    EQUIP = 0,
    UNEQUIP = 1,
    EQUIP_FROM_INVENTORY = 2,
    UNEQUIP_TO_INVENTORY = 3,
}

public readonly record struct EquipmentEvent(EquipmentEventType Type, Item Item, EquipmentSlot Slot)
{
    public static EquipmentEvent Equip(Item item, EquipmentSlot slot) => new(EquipmentEventType.EQUIP, item, slot);
    public static EquipmentEvent Unequip(Item item, EquipmentSlot slot) => new(EquipmentEventType.UNEQUIP, item, slot);
    public static EquipmentEvent EquipFromInventory(Item item, EquipmentSlot slot) => new(EquipmentEventType.EQUIP_FROM_INVENTORY, item, slot);
    public static EquipmentEvent UnequipToInventory(Item item, EquipmentSlot slot) => new(EquipmentEventType.UNEQUIP_TO_INVENTORY, item, slot);
}

[ScriptType]
public sealed partial class Equipment
{
    public delegate void OnChangeCb(EquipmentEvent e);

    public event OnChangeCb? OnChange;

    /// <summary>The equipment slots. Methods that take a type of slot use the first slot of that type.</summary>
    public List<EquipmentSlot> Slots { get; set; } = [];

    public void Notify(EquipmentEvent e) => OnChange?.Invoke(e);

    public void AddSlot(ConfEquipmentSlot slotConf) => Slots.Add(new(slotConf));

    public EquipmentSlot? FindSlot(EnumUnitEquipmentSlot name)
    {
        foreach (var slot in Slots)
            if (slot.Conf.name == name)
                return slot;
        return null;
    }

    public List<EquipmentSlot> FindSlots(params List<EnumUnitEquipmentSlot> names) => Slots.FindAll(slot => names.Contains(slot.Conf.name));

    public List<EquipmentSlot> FindSlotsFor(Item item) => FindSlots(TypesOf(item));

    public EquipmentSlot? GetEmptySlot(List<EnumUnitEquipmentSlot> slots)
    {
        foreach (var type in slots)
            if (FindSlot(type) is { Occupied: false } slot)
                return slot;
        return null;
    }

    public bool CanEquipOnSlot(Item item, EquipmentSlot slot) => CanEquipOnSlotType(item, slot.Conf.name);

    public bool CanEquipOnSlotType(Item item, EnumUnitEquipmentSlot slotType) => TypesOf(item).Contains(slotType);

    public bool HasFreeSlotFor(Item item) => GetEmptySlot(TypesOf(item)) != null;

    public bool SlotAlreadyOccupied(Item item) => item.Equipment != null && !HasFreeSlotFor(item);

    /// <summary>Puts an item into a slot and returns the item that was there.</summary>
    public Item Equip(EquipmentSlot? slot, Item item)
    {
        if (slot == null)
            return default;
        Item previous = default;
        if (!item.IsEmpty())
            (previous, slot.Item) = (slot.Item, item);
        Notify(EquipmentEvent.Equip(slot.Item, slot));
        return previous;
    }

    public Item Equip(Item item) => Equip(FindSlot(TypesOf(item).FirstOrDefault()), item);

    public Item EquipInSlot(Item item, EnumUnitEquipmentSlot slot)
    {
        if (slot == EnumUnitEquipmentSlot.NONE)
            throw new Exception("You can`t equip NONE slot");
        if (!CanEquipOnSlotType(item, slot))
            throw new Exception($"You can`t equip {item.Conf?.strid.Split('/')[^1]} in {slot}");
        return Equip(FindSlot(slot), item);
    }

    public Item EquipOnFreeSlot(Item item) => Equip(GetEmptySlot(TypesOf(item)), item);

    public Item EquipOnFreeSlot(ProtoEquipment equipment) => EquipOnFreeSlot(LootSpawn.Create(equipment.id, 1));

    public bool EquipFromInventory(Item item, EquipmentSlot slot, Inventory inventory)
    {
        if (!inventory.Take(ref item))
            return false;
        if (item.RequiresSlot())
            inventory.AddItemEx(Item.MakeReserved());
        if (!slot.Empty)
            UnequipToInventory(slot, inventory);
        Equip(slot, item);
        Notify(EquipmentEvent.EquipFromInventory(item, slot));
        return true;
    }

    public bool EquipFromInventory(Item item, Inventory inventory) =>
        FindSlotsFor(item) is [var slot, ..] && EquipFromInventory(item, slot, inventory);

    public bool EquipFromInventory(Item item, EnumUnitEquipmentSlot type, Inventory inventory) =>
        FindSlot(type) is { } slot && EquipFromInventory(item, slot, inventory);

    public bool EquipFromInventoryOnFreeSlot(Item item, Inventory inventory) =>
        GetEmptySlot(TypesOf(item)) is { } slot && EquipFromInventory(item, slot, inventory);

    public bool UnequipToInventory(EquipmentSlot slot, Inventory inventory)
    {
        if (slot.Empty)
            return false;
        var moved = slot.Item;
        if (moved.RequiresSlot() && !inventory.ConsumeItem(Item.MakeReserved()))        // the placeholder that kept an inventory slot free for this item
            Log.Error("При снятии предмета не оказалось экипированного слота");
        var left = inventory.TakeBack(moved);
        if (!left.IsEmpty())
        {
            moved.Amount -= left.Amount;
            if (!moved.IsEmpty())
                inventory.ConsumeItem(moved);
        }
        Notify(EquipmentEvent.UnequipToInventory(moved, slot));
        return left.IsEmpty() && Unequip(slot);
    }

    public bool Unequip(EquipmentSlot slot)
    {
        if (Slots.Count == 0)
            return false;
        SetSlotItem(slot, default, out var left);
        Notify(EquipmentEvent.Unequip(left, slot));
        return true;
    }

    public void SetSlotItem(EquipmentSlot slot, Item item, out Item left) => (left, slot.Item) = (slot.Item, item);

    public ProtoEquipment? GetSlotEquipment(EnumUnitEquipmentSlot name) => FindSlot(name)?.GetProtoEquipment();

    public Item GetSlotItem(EnumUnitEquipmentSlot name) => FindSlot(name)?.Item ?? default;

    public bool IsSlotEmpty(EnumUnitEquipmentSlot name) => FindSlot(name) is not { Empty: false };

    /// <summary>Whether the slot holds an item of the same kind as "item", for example another helmet.</summary>
    public static bool SlotMatchesItem(EquipmentSlot slot, Item item) => slot.Occupied && TypesOf(item).Exists(TypesOf(slot.Item).Contains);

    public void Reset() => Slots.ForEach(slot => slot.Reset());

    public void FullCopyFrom(Equipment other)
    {
        Reset();
        foreach (var slot in other.Slots)
            if (!slot.Empty)
                EquipInSlot(slot.Item, slot.Conf.name);
    }

    /// <summary>Loads the worn items. Items for which there is no free slot go to the inventory.</summary>
    public void Load(DataGame data, Inventory inventory)
    {
        Reset();
        var homeless = LoadEquipment(data.items);
        inventory.SetPlaceholders(Slots.Count(slot => slot.Occupied && slot.Item.RequiresSlot()));
        homeless.ForEach(item => inventory.TakeBack(item));
    }

    /// <summary>Equips the saved items that were worn. Returns those for which there is no free slot.</summary>
    public List<Item> LoadEquipment(List<DataItem> items)
    {
        var homeless = new List<Item>();
        foreach (var saved in items)
        {
            if (saved.list != (uint)EnumItemList.EQUIP || !Inventory.IsKnown(saved))
                continue;
            var item = Item.Load(saved, true);
            if (item.Equipment == null)
                GameData.LeaveOut($"Item {saved.protoId} cannot be worn");
            else if (HasFreeSlotFor(item))
                EquipOnFreeSlot(item);
            else
                homeless.Add(item);
        }
        return homeless;
    }

    public void Save(DataGame data)
    {
        for (int i = 0; i < Slots.Count; i++)
            if (!Slots[i].Empty)
                data.items.Add(Slots[i].Item.Save(i, EnumItemList.EQUIP));
    }

    static List<EnumUnitEquipmentSlot> TypesOf(Item item) => item.Equipment?.equipment_slot ?? [];
}

public static class EquipmentExtension
{
    public static void SetEquipSlotsForUnit(this Equipment equipment, ProtoCharacter unit) => unit.equipment_slots.ForEach(equipment.AddSlot);

    public static void SetDefaultEquipForUnit(this Equipment equipment, ProtoCharacter unit)
    {
        foreach (uint id in unit.default_equip)
            equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>(id));
    }

    /// <summary>Returns the skin that the unit wears, or null.</summary>
    public static ProtoUnit? GetUnitFromSlot(this Equipment equipment) => equipment.GetSlotEquipment(EnumUnitEquipmentSlot.SKIN) as ProtoUnit;

    public static Color GetColorByColorMark(EnumColorMarkType colorMarkType) => colorMarkType switch
    {
        EnumColorMarkType.RED => new(1, 0.294f, 0.212f),
        EnumColorMarkType.GREEN => new(0.31f, 0.749f, 0.357f),
        EnumColorMarkType.BLUE => new(0.247f, 0.576f, 1),
        EnumColorMarkType.PURPLE => new(0.69f, 0.361f, 1),
        _ => new(0, 0, 0, 1),
    };

    /// <summary>Returns the shape that is shown with a color, for players who cannot distinguish colors.</summary>
    public static Sprite GetSignByColorMark(EnumColorMarkType colorMarkType) => Assets.Load<Sprite>("UI/Icons/" + colorMarkType switch
    {
        EnumColorMarkType.BLUE => "dot",
        EnumColorMarkType.PURPLE => "triangle",
        _ => "diamond",
    });
}

/// <summary>A weapon that a unit carries in a fight.</summary>
[ScriptType]
public sealed class WeaponData
{
    public Item Item;
    public EnumUnitEquipmentSlot EquipmentSlot;

    /// <summary>Size of the magazine, or -1 to use the size in the weapon's record.</summary>
    public int Ammo = -1;
}
