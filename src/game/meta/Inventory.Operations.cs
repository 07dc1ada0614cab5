// Adds, removes and sells items.
namespace Korvel.Vosk;

public sealed partial class Inventory
{
    public void AddItem(Item newItem) => AddItemEx(newItem);

    /// <summary>Adds an item. Ignores a second copy of a unique item.</summary>
    /// <returns>An item with the amount that found no room.</returns>
    public Item AddItemEx(Item newItem, Index slotIdx = default) =>
        newItem.IsUnique() && !CanAddItemAsUnique(newItem) ? newItem.GetEmpty() : Add(newItem, slotIdx);

    public List<Item> AddItems(List<ConfItemAmount> items) =>
        [.. items.Select(item => AddItemEx(LootSpawn.Generate(item.proto_id, item.amount)))];

    /// <summary>Puts a worn item back into the inventory. Unlike AddItem, accepts a second copy of a unique item.</summary>
    internal Item TakeBack(Item item) => Add(item, default);

    Item Add(Item newItem, Index slotIdx)
    {
        while (true)
        {
            var rest = StackItem(newItem, out _);
            if (rest.IsEmpty())
                return rest;
            var part = newItem.GetEmpty();
            var overflow = part.Add(rest);
            if (!PlaceAtSlot(part, ref slotIdx, false))
            {
                long left = MakeRoom() ? Add(part, slotIdx).Amount : part.Amount;
                part.Amount = left + overflow.Amount;
                return part;
            }
            Notify(new(InventoryEventType.ADDED, rest, part.Amount, slotIdx.Slot && part.RequiresSlot() ? slotIdx.Idx : 0));
            if (overflow.IsEmpty() || overflow.IsUnique())
                return overflow.GetEmpty();
            (newItem, slotIdx) = (overflow, default);
        }
    }

    public Item StackItem(Item newItem, out Index idx)
    {
        idx = FindUnfilledItemIdx(newItem.ProtoId, 0);
        if (!idx.Valid)
            return newItem;
        var entry = GetItem(idx);
        var rest = entry.Add(newItem);
        SetItem(idx, entry);
        Notify(InventoryEvent.Stacked(newItem, newItem.Amount - rest.Amount));
        return rest;
    }

    public bool PlaceAtSlot(Item item, ref Index slotIdx, bool dryRun)
    {
        if (slotIdx is { Valid: true, Slot: false } || !item.RequiresSlot())
        {
            if (!dryRun)
                _stocks.Add(item);
            return true;
        }
        if (!slotIdx.Valid || slotIdx.Idx >= TotalSlots || !_slots[slotIdx.Idx].IsEmpty())
        {
            int free = _slots.FindIndex(slot => slot.IsEmpty());
            if (free < 0)
                return false;
            slotIdx = new(free, true);
        }
        if (!dryRun)
            _slots[slotIdx.Idx] = item;
        return true;
    }

    public bool CanAddItem(Item item)
    {
        Index anywhere = default;
        return FindUnfilledItemIdx(item.ProtoId, item.Amount).Valid || PlaceAtSlot(item, ref anywhere, true);
    }

    public bool CanAddItemAsUnique(Item item) => GetTotalAmount(item) < 1;

    public Index FindItemIdx(Item item) => FindItemIdx(entry => entry.IsEquals(item));

    public Index FindItemIdx(Predicate<Item> sc)
    {
        int slot = _slots.FindIndex(sc);
        if (slot >= 0)
            return new(slot, true);
        int stock = _stocks.FindIndex(sc);
        return stock >= 0 ? new(stock, false) : default;
    }

    /// <summary>Returns the index of an equal item. If there is none, <see cref="Index.Valid"/> is false.</summary>
    internal Index FindSameItemIdx(Item item) => item.IsEmpty() ? default : FindItemIdx(entry => entry.IsSame(item));

    public Index FindUnfilledItemIdx(uint protoID, long requiredAmount)
    {
        return protoID == 0 ? default : FindItemIdx(HasRoom);

        bool HasRoom(Item entry)
        {
            if (entry.ProtoId != protoID || entry.IsFull())
                return false;
            return entry.Proto is not { } proto || proto.slot_max >= entry.Amount + requiredAmount;
        }
    }

    /// <summary>Returns the index of the smallest stack with enough of this item.</summary>
    public Index FindConsumableItemIdx(Item item)
    {
        Index best = default;
        var least = (Excess: long.MaxValue, Other: true);
        foreach (var idx in GetItemIndices())
        {
            var entry = GetItem(idx);
            if (entry.ProtoId != item.ProtoId || entry.Amount < item.Amount || !entry.IsCompatible(item))
                continue;
            var found = (entry.Amount - item.Amount, !entry.IsSame(item));
            if (found.CompareTo(least) < 0)
                (best, least) = (idx, found);
        }
        return best;
    }

    /// <summary>Removes as many copies of an item as item.Amount says. If the player has fewer, removes none and returns false.</summary>
    public bool ConsumeItem(Item item)
    {
        var idx = FindConsumableItemIdx(item);
        return idx.Valid ? ConsumeItem(idx, item) : ConsumeItems(item);
    }

    public bool ConsumeItem(uint protoID, uint amount) => ConsumeItem(new Item(protoID, amount));

    public bool ConsumeItem(int slotIndex, Item item) => ConsumeItem(new Index(slotIndex, true), item);

    public bool ConsumeItem(Index idx, Item item)
    {
        var entry = GetItem(idx);
        if (!Holds(idx) || entry.Amount < item.Amount)
            return false;
        entry.Amount -= item.Amount;
        ListOf(idx)[idx.Idx] = entry.Amount == 0 && entry.RequiresSlot() ? default : entry;
        Notify(InventoryEvent.Consume(item));
        return true;
    }

    public bool ConsumeItems(Item item)
    {
        long need = item.Amount;
        if (GetTotalAmount(item) < need)
            return false;
        foreach (var idx in GetItemIndices().ToList())
        {
            if (need == 0)
                break;
            var part = GetItem(idx);
            if (part.IsEmpty() || part.ProtoId != item.ProtoId || !part.IsCompatible(item))
                continue;
            part.Amount = Math.Min(part.Amount, need);
            need -= part.Amount;
            ConsumeItem(idx, part);
        }
        return true;
    }

    /// <summary>Returns how many of an item the inventory holds, regardless of level and quality.</summary>
    public long GetTotalAmount(uint protoID) =>
        (IsStock(protoID) ? _stocks : _slots).Sum(entry => entry.ProtoId == protoID ? entry.Amount : 0);

    public long GetTotalAmount(EnumStock stock) => GetTotalAmount((uint)stock);

    /// <summary>Returns the amount of all items that can form a stack with this one.</summary>
    public long GetTotalAmount(Item item) =>
        (item.RequiresSlot() ? _slots : _stocks).Sum(entry => entry.ProtoId == item.ProtoId && entry.IsCompatible(item) ? entry.Amount : 0);

    public long GetTotalAmount(DataItem data) => GetTotalAmount(Item.Load(data, true));

    public long GetNewAmount(uint protoID) => GetTotalAmount(protoID);

    public static bool IsStock(uint protoID) => IsEnumStockValue(protoID) || !Item.TypeRequiresSlot(G.Configs.Get<ConfBase>(protoID));

    public static bool IsEnumStockValue(uint val) => val != 0 && Enum.IsDefined((EnumStock)val);

    public void Swap(int i1, int i2)
    {
        if (i1 == i2 || !IsSlot(i1) || !IsSlot(i2))
            return;
        (_slots[i1], _slots[i2]) = (_slots[i2], _slots[i1]);
        Notify(InventoryEvent.Change());
    }

    /// <summary>Moves an item onto another one. Swaps the two if they cannot form a stack.</summary>
    public static void SwapOrStack(Inventory from, int fromIdx, Inventory to, int toIdx)
    {
        if (!ItemsAreValidForSwap(from, fromIdx, to, toIdx))
            return;
        var (moved, there) = (from._slots[fromIdx], to._slots[toIdx]);
        if (!moved.IsCompatible(there) || moved.IsFull() || there.IsFull())
        {
            Swap(from, fromIdx, to, toIdx);
            return;
        }
        from._slots[fromIdx] = moved.Add(there);
        to._slots[toIdx] = moved.IsEmpty() ? default : moved;
        from.Notify(InventoryEvent.Change());
        if (to != from)
            to.Notify(InventoryEvent.Change());
    }

    public void SwapOrStack(int fromIdx, int toIdx) => SwapOrStack(this, fromIdx, this, toIdx);

    public static void Swap(Inventory from, int fromIdx, Inventory to, int toIdx)
    {
        if (!ItemsAreValidForSwap(from, fromIdx, to, toIdx))
            return;
        (from._slots[fromIdx], to._slots[toIdx]) = (to._slots[toIdx], from._slots[fromIdx]);
        from.Notify(InventoryEvent.Swap(fromIdx, to._slots[toIdx]));
        if (to != from)
            to.Notify(InventoryEvent.Swap(toIdx, from._slots[fromIdx]));
    }

    public static bool ItemsAreValidForSwap(Inventory inv1, int idx1, Inventory inv2, int idx2)
    {
        if (!inv1.IsSlot(idx1) || !inv2.IsSlot(idx2))
            return false;
        bool isSameSlot = inv1 == inv2 && idx1 == idx2;
        return !isSameSlot && MayLieInSlot(inv1._slots[idx1]) && MayLieInSlot(inv2._slots[idx2]);
    }

    bool IsSlot(int index) => index >= 0 && index < TotalSlots;

    static bool MayLieInSlot(Item item) => item.ProtoId == 0 || item.RequiresSlot();

    /// <summary>Sells an item for coins. Returns false if the player does not have it.</summary>
    public bool SellSlot(Item item)
    {
        if (!Take(ref item))
            return false;
        AddItemEx(LootSpawn.Create((uint)EnumStock.MONEY, item.GetSellCost()));
        UI.GetWindow<StockCountersWindow>()?.SyncCoinsCounter(false);
        return true;
    }

    /// <summary>Takes an item out of the inventory. Returns false if the inventory does not have it.</summary>
    /// <param name="item">The item to take. Replaced with the one from the inventory, because the caller's copy may be out of date.</param>
    internal bool Take(ref Item item)
    {
        var idx = item.IsEmpty() ? default : FindConsumableItemIdx(item);
        if (!idx.Valid)
            return false;
        var taken = GetItem(idx);
        taken.Amount = item.Amount;
        item = taken;
        return ConsumeItem(idx, taken);
    }

    /// <summary>Sells the weakest item or, if none may be sold, adds a slot. Returns false if neither is possible.</summary>
    bool MakeRoom()
    {
        if (!GetSlotWithSmallPower().IsEmpty() || _slots.TrueForAll(static item => item.IsReserved()))
            return SellSlotWithMinPower();
        TotalSlots++;
        return true;
    }

    public bool SellSlotWithMinPower()
    {
        var weakest = GetSlotWithSmallPower();
        if (!weakest.IsEmpty())
            return SellSlot(weakest);
        Log.Error("Can't remove slot with min power");
        return false;
    }

    /// <summary>Returns the weakest item that may be sold without asking the player, or an empty item.</summary>
    public Item GetSlotWithSmallPower()
    {
        Item weakest = default;
        foreach (var slot in _slots)
        {
            var item = slot;
            if (item.IsEmpty() || item.IsReserved())
                continue;
            bool isWeakest = weakest.IsEmpty() || item.CalculatePower() < weakest.CalculatePower();
            if (isWeakest && ItemHelper.CanGetAgain(item))
                weakest = item;
        }
        return weakest;
    }

    public void MarkItemAsNew(Item item, bool isNew)
    {
        for (int i = 0; i < _slots.Count; i++)
        {
            var entry = _slots[i];
            if (!entry.IsEquals(item))
                continue;
            entry.IsNew = isNew;
            _slots[i] = entry;
        }
        UpdateIndicators();
    }

    public void UpdateIndicators() => Notify(InventoryEvent.UpdateIndicators());
}
