// Anything that the player can own, such as coins, a skin or a weapon. Item is a struct: store it back after changing it.
using Korvel.Asserts;

namespace Korvel.Vosk;

[ScriptType]
public struct Item
{
    /// <summary>Id of a placeholder, which keeps an inventory slot free for an item that the player wears.</summary>
    public const int RESERVED_SLOT_ID = 153107057;

    /// <summary>In a saved game, the id of an item is this number plus its position in the inventory or equipment.</summary>
    public const int ItemListCodeOffset = 10_000_000;

    const uint SlotlessId = 99689828;

    /// <summary>A higher level can only come from a damaged saved game.</summary>
    const uint HighestLevel = 999;

    static readonly uint[] TokenIds = [208825301, 260717385, 230335221, (uint)EnumStock.UPGRADE_TOKEN];

    ConfBase? _conf;
    AffixInfo[]? _affixes;
    long _amount;
    Sprite? _overridenIcon;
    int _cachedPower;

    public Item(uint protoId, long amount)
    {
        ProtoId = protoId;
        Amount = amount;
    }

    public uint ProtoId { get; set; }

    public long Amount
    {
        readonly get => _amount;
        set
        {
            if (value < 0)
                Error.Verify(false, "Bad value {0}", value);
            _amount = value;
        }
    }

    public bool IsNew { get; set; }

    /// <summary>The level, beginning at 0. Players see <see cref="UILevel"/>.</summary>
    public uint Level { get; set; }

    /// <summary>Rewards are shown in the order of this number, the lowest first.</summary>
    public int Priority { get; set; }

    public EnumItemQuality Grade { get; set; }

    public EnumColorMarkType Color { get; set; }

    public uint CraftLevel { get; private set; }

    public readonly uint UILevel => Level + 1;

    [NotForScripts]
    public readonly ReadOnlySpan<AffixInfo> Affixes => _affixes;

    /// <summary>The item's record in the design data, or null if <see cref="ProtoId"/> is 0.</summary>
    public ConfBase? Conf
    {
        get
        {
            if (ProtoId == 0)
                return null;
            if (_conf?.id != ProtoId)
                _conf = G.Configs.Get<ConfBase>(ProtoId);
            return _conf;
        }
    }

    public ProtoStock? Stock => Conf as ProtoStock;
    public ProtoItem? Proto => Conf as ProtoItem;
    public ProtoEquipment? Equipment => Conf as ProtoEquipment;
    public ProtoWeapon? Weapon => Conf as ProtoWeapon;
    public ProtoOutfitEquipment? OutfitEquipment => Conf as ProtoOutfitEquipment;
    public ConfBooster? Booster => Conf as ConfBooster;
    public ProtoUnit? Unit => Conf as ProtoUnit;

    public static Item Make(uint id, long amount, int priority = 0, bool markNew = false) =>
        new(id, amount) { Priority = priority, IsNew = markNew };

    public static Item MakeEmpty() => default;

    public static Item MakeReserved() => new(RESERVED_SLOT_ID, 1);

    /// <summary>Returns a copy of this item with the amount 0.</summary>
    public Item GetEmpty()
    {
        CalculatePower();
        var copy = this;
        copy._amount = 0;
        copy._overridenIcon = null;
        return copy;
    }

    public readonly bool IsEmpty() => ProtoId == 0 || _amount == 0;

    public readonly bool IsValid() => ProtoId != 0;

    public readonly bool ConfIsValid() => ProtoId != 0 && G.Configs.Find<ConfBase>(ProtoId) != null;

    public readonly bool IsReserved() => ProtoId == RESERVED_SLOT_ID;

    public bool IsUnique() => Proto is { is_unique: true };

    public readonly bool IsUpgradeToken() => TokenIds.Contains(ProtoId);

    public bool IsSkin() => Unit != null;

    public bool IsFull() => Stock is ProtoItem { slot_max: > 0 } proto && _amount >= proto.slot_max;

    /// <summary>Whether items with this record take inventory slots. Currencies, boosters and skins do not.</summary>
    public static bool TypeRequiresSlot(ConfBase? conf)
    {
        if (conf is not ProtoStock || conf.id == SlotlessId)
            return false;
        return conf.GetType() != typeof(ProtoStock) && conf.GetType() != typeof(ProtoUnit);
    }

    public bool TypeRequiresSlot() => TypeRequiresSlot(Stock);

    public bool RequiresSlot() => ProtoId != 0 && TypeRequiresSlot();

    /// <summary>Returns the level that decides how strong the item is. Upgrades and quality raise this level.</summary>
    public readonly uint GetEffectiveLevel() =>
        (uint)Math.Max(0, (int)Level + (int)CraftLevel + ItemHelper.ConvertQualityToLevel(Grade));

    public int CalculatePower()
    {
        if (_cachedPower == 0)
            _cachedPower = StatsHelper.CalculateEquipmentPower(this);
        return _cachedPower;
    }

    public void SetPower(int power) => _cachedPower = power;

    public uint GetSellCost() => (uint)(CalculatePower() * 0.1f);

    /// <summary>Returns the value of the item's first affix of this type, or 0.</summary>
    public readonly float TryGetAffixValue(EnumModifier type)
    {
        foreach (var affix in Affixes)
            if (affix.Conf?.type == type)
                return affix.GetAffixModifier().value;
        return 0;
    }

    public void SetAffixes(AffixInfo[] affixes) => _affixes = affixes;

    public Sprite? GetIcon()
    {
        if (_overridenIcon != null)
            return _overridenIcon;
        string? path = Stock?.icon ?? Booster?.icon;
        return path == null ? null : Assets.Load<Sprite>(path);
    }

    public void OverrideIcon(Sprite? icon) => _overridenIcon = icon;

    public ProtoStock GetCraftResource() => G.Configs.Get<ProtoStock>(Proto!.upgrade_resource);

    /// <summary>Returns the price of the next upgrade, or (0, 0) if there is none.</summary>
    public (int Money, int Resource) GetCurrentCraftPrice()
    {
        uint next = CraftLevel + 1;
        var row = ItemHelper.GetUpgradesInfo().upgrade_cost.Find(row => row.level == next);
        if (row == null)
            return (0, 0);
        if (Weapon != null)
            return (row.cost_weapon_money, row.cost_weapon_resource);
        if (OutfitEquipment is not { } outfit)
            return (0, 0);
        return outfit.equipment_slot.Contains(EnumUnitEquipmentSlot.ACCESSORY)
            ? (row.cost_accessory_money, row.cost_accessory_resource) : (row.cost_cloth_money, row.cost_cloth_resource);
    }

    public readonly bool IsMaxCraftLevel() => CraftLevel >= ItemHelper.GetMaxCraftLevelByQuality(Grade);

    public void SetCraftLevel(uint level)
    {
        CraftLevel = level;
        uint effective = GetEffectiveLevel();
        _affixes = _affixes?.Select(affix => new AffixInfo(affix.ID, affix.Quality, effective)).ToArray();
        _cachedPower = 0;
    }

    /// <summary>Adds another stack to this one, and returns what does not fit into the slot.</summary>
    public Item Add(Item other)
    {
        ProtoId = other.ProtoId;
        Level = other.Level;
        var stock = other.Stock;
        if (stock is ProtoItem { slot_max: > 0 } proto)
        {
            long room = proto.slot_max - _amount;
            if (room < other._amount)
            {
                if (room >= 1)
                {
                    other._amount -= room;
                    _amount += room;
                }
                return other;
            }
        }
        _amount = Math.Min(_amount + other._amount, uint.MaxValue);
        if (stock is { max: > 0 })
            _amount = Math.Min(_amount, stock.max);
        return default;
    }

    public Item Extract(long value)
    {
        var part = GetEmpty();
        part.Amount = value;
        Amount -= value;
        return part;
    }

    public void Sub(Item other) => Amount -= other._amount;

    /// <summary>Whether two items can form a stack. Color and upgrade level do not matter.</summary>
    public bool IsCompatible(Item other)
    {
        if (ProtoId != other.ProtoId)
            return false;
        if (Proto == null)              // a currency, which has no quality, level or affixes
            return true;
        return Grade == other.Grade && Level == other.Level && CompareAffixes(other);
    }

    public readonly bool CompareAffixes(Item other)
    {
        if (Affixes.Length != other.Affixes.Length)
            return false;
        foreach (var affix in Affixes)
            if (!Has(other.Affixes, affix.ID))
                return false;
        return true;

        static bool Has(ReadOnlySpan<AffixInfo> affixes, uint id)
        {
            foreach (var affix in affixes)
                if (affix.ID == id)
                    return true;
            return false;
        }
    }

    public bool IsEquals(Item other) => _amount == other._amount && CraftLevel == other.CraftLevel
        && IsCompatible(other) && CalculatePower() == other.CalculatePower();

    /// <summary>Whether two items are equal. <see cref="IsNew"/> does not matter.</summary>
    public readonly bool IsSame(Item other) => ProtoId == other.ProtoId && _amount == other._amount && Level == other.Level
        && CraftLevel == other.CraftLevel && Grade == other.Grade && Color == other.Color && Affixes.SequenceEqual(other.Affixes);

    public void MarkAsNew(bool isNew) => IsNew = isNew;

    public static uint Uid(int orderId) => (uint)(orderId + ItemListCodeOffset);

    public readonly DataItem Save(int orderID, EnumItemList list)
    {
        var data = ToData();
        data.id = Uid(orderID);
        data.list = (uint)list;
        return data;
    }

    public readonly DataItem ToData() => new()
    {
        amount = (uint)_amount, protoId = ProtoId, level = Level, affixes = SaveAffixes(), grade = Grade, color_mark = Color,
        is_new = IsNew, craft_level = CraftLevel,
    };

    public readonly List<DataAffix> SaveAffixes()
    {
        var saved = new List<DataAffix>(Affixes.Length);
        foreach (var affix in Affixes)
            saved.Add(affix.Save());
        return saved;
    }

    /// <summary>Makes an item from saved data. Corrects values that are no longer valid.</summary>
    public static Item Load(DataItem data, bool forceAmountAtLeastOne)
    {
        var item = new Item(data.protoId, data.amount == 0 && forceAmountAtLeastOne ? 1 : data.amount)
        {
            Level = data.level <= HighestLevel ? data.level : 0,
            Grade = Enum.IsDefined(data.grade) ? data.grade : EnumItemQuality.COMMON,
            Color = Enum.IsDefined(data.color_mark) ? data.color_mark : EnumColorMarkType.NONE,
            CraftLevel = Math.Min(data.craft_level, ItemHelper.GetMaxCraftLevel()), IsNew = data.is_new,
        };
        if (item.Stock is { max: > 0 } stock)
            item._amount = Math.Min(item._amount, stock.max);
        if (item.Proto is { slot_max: > 0 } proto)
            item._amount = Math.Min(item._amount, proto.slot_max);
        var affixes = new List<AffixInfo>();
        foreach (var affix in data.affixes ?? [])
            if (G.Configs.Find<ConfAffix>(affix.proto_id) != null)
                affixes.Add(AffixInfo.Load(affix));
            else
                GameData.LeaveOut($"Item {data.protoId} loses its affix {affix.proto_id}");
        item._affixes = affixes.Count > 0 ? [.. affixes] : null;
        if ((item.Level, item.Grade, item.Color, item.CraftLevel) != (data.level, data.grade, data.color_mark, data.craft_level)
            || item._amount < data.amount)
            GameData.LeaveOut($"Item {data.protoId} had impossible values");
        item.CalculatePower();
        return item;
    }

    /// <summary>Joins equal items into stacks, but not weapons and clothes.</summary>
    public static List<Item> StackItems(IEnumerable<Item> items)
    {
        var stacked = items.ToList();
        for (int i = 0; i < stacked.Count; i++)
        {
            var current = stacked[i];
            if (current.RequiresSlot())
                continue;
            for (int j = i + 1; j < stacked.Count;)
            {
                if (!current.IsCompatible(stacked[j]))
                {
                    j++;
                    continue;
                }
                current.Add(stacked[j]);
                stacked.RemoveAt(j);
            }
            stacked[i] = current;
        }
        return stacked;
    }

    public static List<Item> SortByPriority(IEnumerable<Item> items) => [.. items.OrderBy(item => item.Priority)];

    public override readonly string ToString() => $"{_amount} of {ProtoId}";
}

/// <summary>An affix is a bonus of an item, such as more damage.</summary>
public readonly record struct AffixInfo(uint ID, EnumItemQuality Quality, uint Level)
{
    public ConfAffix? Conf => ID == 0 ? null : G.Configs.Get<ConfAffix>(ID);

    public ConfModifier GetAffixModifier()
    {
        var conf = Conf!;
        return new() { type = conf.type, value = conf.GetValue(Quality, Level) };
    }

    /// <summary>Always 0: only the number of affixes counts for an item's power.</summary>
    public int GetPower() => 0;

    public DataAffix Save() => new() { proto_id = ID, level = Level, quality = Quality };

    public static AffixInfo Load(DataAffix data) => new(data.proto_id, data.quality, data.level);
}
