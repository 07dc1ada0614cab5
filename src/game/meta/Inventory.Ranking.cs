namespace Korvel.Vosk;

public sealed partial class Inventory
{
    /// <summary>Returns the strongest item for an equipment slot. This can be the worn item.</summary>
    public Item GetBestItemForEquip(EnumUnitEquipmentSlot slotType, Equipment equipment)
    {
        var best = equipment.GetSlotItem(slotType);
        int bestPower = best.IsValid() ? best.CalculatePower() : 0;
        foreach (var slot in _slots)
        {
            var item = slot;
            if (item.IsValid() && equipment.CanEquipOnSlotType(item, slotType) && item.CalculatePower() > bestPower)
                (best, bestPower) = (item, item.CalculatePower());
        }
        return best;
    }

    public bool IsBestItemForEquip(Item item, Equipment equipment) => IsBest(item, equipment, []);

    public bool HasBestItemForEquip(Equipment equipment)
    {
        var best = new Dictionary<EnumUnitEquipmentSlot, int>();
        return _slots.Exists(item => item.IsValid() && IsBest(item, equipment, best));
    }

    public int CombatPowerAndImportanceCompareFunc(Item p1, Item p2, Equipment equipment)
    {
        var best = new Dictionary<EnumUnitEquipmentSlot, int>();
        return RankOf(p1, equipment, best).CompareTo(RankOf(p2, equipment, best));
    }

    /// <summary>Sorts items by power. Items that are better than the worn ones come first.</summary>
    public void SortByPowerAndImportance(List<Item> list, Equipment equipment)
    {
        var best = new Dictionary<EnumUnitEquipmentSlot, int>();
        var sorted = list.OrderBy(item => RankOf(item, equipment, best)).ToList();
        list.Clear();
        list.AddRange(sorted);
    }

    (bool IsEmpty, bool IsOrdinary, int Weakness) RankOf(Item item, Equipment equipment, Dictionary<EnumUnitEquipmentSlot, int> best) =>
        item.IsEmpty() ? (true, true, 0) : (false, !IsBest(item, equipment, best), -item.CalculatePower());

    /// <param name="best">Cache: the highest power for each equipment slot. Empty at first.</param>
    bool IsBest(Item item, Equipment equipment, Dictionary<EnumUnitEquipmentSlot, int> best)
    {
        if (item.Equipment is not { } proto)
            return false;
        int power = item.CalculatePower();
        foreach (var type in proto.equipment_slot)
        {
            if (equipment.FindSlot(type) is not { } slot)
                continue;
            if (slot.Occupied && slot.Item.CalculatePower() == power)
                continue;                       // an item of equal power is no improvement
            if (!best.TryGetValue(type, out int greatest))
                best[type] = greatest = GetBestItemForEquip(type, equipment).CalculatePower();
            if (power == greatest)
                return true;
        }
        return false;
    }
}
