// Everything that the player owns but does not wear. Equipment takes slots. All other items are in a list without a limit.
namespace Korvel.Vosk;

[ScriptType]
public sealed partial class Inventory
{
    public const int DEFAULT_SLOTS = 100;

    public delegate void OnChangeCb(Inventory inv, InventoryEvent e);

    readonly List<Item> _slots = new(DEFAULT_SLOTS), _stocks = [];
    int _defaultTotalSlots = DEFAULT_SLOTS;
    ConfInventoryUpgrades? _upgradeConf;

    /// <summary>Raised after each change. One operation can raise it several times.</summary>
    public event OnChangeCb? OnChange;

    public int SlotsPerUpgrade { get; private set; }

    public int MaxSlots { get; private set; }

    public int TotalSlots
    {
        get => _slots.Count;
        set
        {
            while (_slots.Count < value)
                _slots.Add(default);
            if (_slots.Count > value)
                _slots.RemoveRange(value, _slots.Count - value);
        }
    }

    /// <summary>The position of an item in the inventory, valid until the next change. The default value means "none".</summary>
    public record struct Index
    {
        public const int TYPE_SLOT = 1, TYPE_STOCK = 2;

        public Index(int idx, bool isSlot) => SetIndex(idx, isSlot);

        public int Type { get; private set; }

        public int Idx { get; private set; }

        public readonly bool Valid => Type >= 1 && Idx >= 0;

        public readonly bool Slot => Type == TYPE_SLOT;

        public void SetIndex(int idx, bool isSlot) => (Idx, Type) = (idx, isSlot ? TYPE_SLOT : TYPE_STOCK);

        public override readonly string ToString()
        {
            string list = Slot ? "slots" : "stocks";
            return $"{(Valid ? list : "invalid")}[{Idx}]";
        }
    }

    public void Init(int initTotalSlots, int maxSlots, int slotsPerUpgrade, string? upgradeConfStrId)
    {
        TotalSlots = initTotalSlots;
        if (upgradeConfStrId != null)
            _upgradeConf = G.Configs.Get<ConfInventoryUpgrades>(upgradeConfStrId);
        SlotsPerUpgrade = slotsPerUpgrade;
        MaxSlots = maxSlots;
        _defaultTotalSlots = TotalSlots;
    }

    public void Reset()
    {
        _slots.Clear();
        _stocks.Clear();
        TotalSlots = _defaultTotalSlots;
        Notify(InventoryEvent.Change());
    }

    public void Notify(InventoryEvent e) => OnChange?.Invoke(this, e);

    public Item GetItem(Index idx) => Holds(idx) ? ListOf(idx)[idx.Idx] : default;

    public Item GetSlot(int i) => GetItem(new(i, true));

    public void SetItem(Index idx, Item item)
    {
        if (Holds(idx))
            ListOf(idx)[idx.Idx] = item;
        else
            WarnInvalidIndex(idx);
        Notify(InventoryEvent.Added(item, item.Amount));
    }

    /// <summary>Does nothing, because an invalid index is not an error: its item may have been removed.</summary>
    public static void WarnInvalidIndex(Index idx) { }

    /// <summary>Returns the indices of all slots, including empty ones, and of all items without a slot.</summary>
    public IEnumerable<Index> GetItemIndices()
    {
        for (var items = GetItemIterator(); items.Next();)
            yield return items.Index;
    }

    public ItemIterator GetItemIterator() => new() { Inv = this };

    /// <summary>Goes through the inventory without allocating memory. Call <see cref="Next"/> before reading the first item.</summary>
    public struct ItemIterator
    {
        public Index Index { get; private set; }

        public Inventory Inv { get; init; }

        public int CurrIdx { get; private set; }

        /// <summary>0 while the iterator goes through the slots, then 1 while it goes through the items that take no slot.</summary>
        public int IteratorType { get; private set; }

        public bool Next()
        {
            if (IteratorType == 0 && CurrIdx >= Inv._slots.Count)
                (IteratorType, CurrIdx) = (1, 0);
            if (IteratorType == 1 && CurrIdx >= Inv._stocks.Count)
                return false;
            Index = new(CurrIdx++, IteratorType == 0);
            return true;
        }
    }

    public List<Item> GetAllItems() => [.. _slots.Concat(_stocks).Where(item => item.IsValid())];

    public int CountBusySlots() => CountBusySlots(_slots);

    public static int CountBusySlots(IEnumerable<Item> items) => items.Count(item => !item.IsEmpty());

    public void FillItems(List<Item> items, Predicate<Item> predicate) => items.AddRange(_slots.Where(item => predicate(item)));

    public int GetUpgradeStage() => SlotsPerUpgrade == 0 ? 0 : (TotalSlots - _defaultTotalSlots) / SlotsPerUpgrade;

    public int UpgradeSlotsCount() => MaxSlots - TotalSlots;

    public uint GetUpgradeCost() => CostForUpgradeNumber(GetUpgradeStage() + 1);

    public uint GetUpgradeCostAtStage(int n) => CostForUpgradeNumber(n);

    public uint GetNextNUpgradesCost(int num)
    {
        uint sum = 0;
        for (int i = 1; i <= num; i++)
            sum += CostForUpgradeNumber(GetUpgradeStage() + i);
        return sum;
    }

    public uint CostForUpgradeNumber(int n)
    {
        if (_upgradeConf is not { } conf)
            return 0;
        return conf.prices.Count == 0 ? 30 : (conf.prices.Find(row => row.upgrade_number == n) ?? conf.prices[^1]).price;
    }

    public void UpgradeSlots()
    {
        TotalSlots += SlotsPerUpgrade;
        Notify(InventoryEvent.UpgradeSlots());
    }

    /// <summary>Adds slots, rounded up to full steps of <see cref="SlotsPerUpgrade"/>.</summary>
    public void UnlockSlots(uint slots)
    {
        if (SlotsPerUpgrade <= 0)
            return;
        long upgrades = slots == 0 ? 1 : (slots + SlotsPerUpgrade - 1) / SlotsPerUpgrade;
        for (; upgrades > 0 && MaxSlots > TotalSlots; upgrades--)
            UpgradeSlots();
    }

    /// <param name="items">The list to add the items to.</param>
    public void Save(List<DataItem> items, ref DataInventoryInfo info)
    {
        int number = 0;
        foreach (var idx in GetItemIndices())
        {
            number++;
            var item = GetItem(idx);
            if (item.IsValid())
                items.Add(item.Save(number, EnumItemList.INVENTORY));
        }
        info.total_slots = (uint)TotalSlots;
    }

    public void Load(List<DataItem> items, DataInventoryInfo info) => LoadNew(items, info.total_slots);

    /// <summary>Loads the items, if possible into the slots that they had.</summary>
    public void LoadNew(List<DataItem> items, uint totalSlots)
    {
        Reset();
        TotalSlots = (int)Math.Clamp(totalSlots, (uint)_defaultTotalSlots, Math.Max(LargestSaved, (uint)_defaultTotalSlots));
        var homeless = new List<Item>();
        foreach (var data in items)
        {
            if (data.amount == 0 || data.list != (uint)EnumItemList.INVENTORY || !IsKnown(data))
                continue;
            var item = Item.Load(data, false);
            int slot = (int)(data.id % Item.ItemListCodeOffset) - 1;
            if (!item.RequiresSlot())
                _stocks.Add(item);
            else if (slot >= 0 && slot < TotalSlots && !_slots[slot].IsValid())
                _slots[slot] = item;
            else
                homeless.Add(item);
        }
        foreach (var item in homeless)
            AddItemEx(item);
    }

    /// <summary>Reserves this many inventory slots, so that the player has room to take off his equipment.</summary>
    internal void SetPlaceholders(int count)
    {
        for (int i = 0; i < _slots.Count; i++)
            if (_slots[i].IsReserved())
            {
                _slots[i] = count > 0 ? Item.MakeReserved() : default;
                count--;
            }
        for (int i = 0; i < _slots.Count && count > 0; i++)
            if (_slots[i].IsEmpty())
            {
                _slots[i] = Item.MakeReserved();
                count--;
            }
    }

    /// <summary>A saved game with more inventory slots than this is damaged.</summary>
    const uint LargestSaved = 10_000;

    internal static bool IsKnown(DataItem data)
    {
        if (data.protoId != 0 && G.Configs.Find<ConfBase>(data.protoId) != null)
            return true;
        GameData.LeaveOut($"There is no item {data.protoId}");
        return false;
    }

    bool Holds(Index idx) => idx.Valid && idx.Idx < ListOf(idx).Count;

    List<Item> ListOf(Index idx) => idx.Slot ? _slots : _stocks;
}

public enum InventoryEventType
{
    CHANGE = 0,
    UPGRADE_SLOTS = 1,
    CONSUME = 2,
    ADDED = 3,
    STACKED = 4,
    SWAP = 5,
    UPDATE_INDICATORS = 6,
}

/// <param name="Amount">Amount that was added to the inventory.</param>
/// <param name="UserArg">For SWAP, the index of the slot where the item was before. Otherwise 0.</param>
public readonly record struct InventoryEvent(InventoryEventType Type, Item Item = default, long Amount = 0, int UserArg = 0)
{
    public static InventoryEvent Change() => new(InventoryEventType.CHANGE);
    public static InventoryEvent Swap(int slotThatChanged, Item itemWasThereBefore) => new(InventoryEventType.SWAP, itemWasThereBefore, 0, slotThatChanged);
    public static InventoryEvent Consume(Item item) => new(InventoryEventType.CONSUME, item);
    public static InventoryEvent Added(Item item, long amount) => new(InventoryEventType.ADDED, item, amount);
    public static InventoryEvent Stacked(Item item, long amount) => new(InventoryEventType.STACKED, item, amount);
    public static InventoryEvent UpdateIndicators() => new(InventoryEventType.UPDATE_INDICATORS);
    public static InventoryEvent UpgradeSlots() => new(InventoryEventType.UPGRADE_SLOTS);
}
