// The player between fights: his items, equipment, energy and profile level.
namespace Korvel.Vosk;

[ScriptType]
public sealed class Character : IPersistent
{
    public const int EXP_CONFIG = 249775129;

    public Character() => InitEquipmentSlots();

    /// <summary>Raised once with the new profile level, even if the player gains several levels together.</summary>
    public event Action<int>? OnProfileLevelUp;

    /// <summary>The profile level, beginning at 0. It is calculated from the experience and not saved.</summary>
    public int ProfileLevel { get; set; }

    public Equipment Equipment { get; } = new();

    public Inventory Inventory { get; } = new();

    public EnergyRegeneration EnergyRegeneration { get; } = new();

    static List<ConfPlayerScale> Scale => EnergyHelper.GetStats().scale_info;

    /// <summary>Raises the profile level if there is enough experience. Returns the number of levels gained.</summary>
    public int UpdateProfileLevel()
    {
        int gained = RaiseProfileLevel();
        if (gained > 0)
            OnProfileLevelUp?.Invoke(ProfileLevel);
        return gained;
    }

    int RaiseProfileLevel()
    {
        int before = ProfileLevel;
        ulong experience = GetTotalExpCount();
        while (ProfileLevel < Scale.Count - 1 && experience >= GetRequiredExpForLevel())
            ProfileLevel++;
        return ProfileLevel - before;
    }

    /// <summary>Returns the number of profile levels whose rewards the player has not received yet.</summary>
    public int GetLevelsToReward() => Math.Max(0, ProfileLevel - (int)Math.Clamp(G.LMemory.GetOrInt(PVar.REWARDED_PROFILE_LEVEL, 0), 0, int.MaxValue));

    public void RememberRewardedLevel() => G.LMemory.SetInt(PVar.REWARDED_PROFILE_LEVEL, ProfileLevel);

    public ulong GetTotalExpCount() => (ulong)Inventory.GetTotalAmount(EXP_CONFIG);

    public ulong GetRequiredExpForLevel() => Scale.AtLevel(ProfileLevel)!.exp_required;

    public ulong GetLevelExpCount() => GetTotalExpCount() - (ProfileLevel == 0 ? 0 : Scale[ProfileLevel - 1].exp_required);

    public uint GetUIProfileLevel() => Scale.AtLevel(ProfileLevel)!.level;

    public ProtoCharacter GetProtoCharacter() => G.Configs.Get<ProtoCharacter>("@characters/player");

    public void Load(DataGame data)
    {
        Inventory.Load(data.items, data.inventory);
        Equipment.Load(data, Inventory);
        RaiseProfileLevel();
        EnergyRegeneration.Load(data.energy);
        if (Equipment.Slots.Exists(slot => slot.Occupied))
            this.EquipWhatLevelsNeed(GetProtoCharacter());
        else
            InitDefaultEquipment();
    }

    /// <summary>Replaces the equipment slots with new ones, so the player wears nothing afterwards.</summary>
    public void InitEquipmentSlots()
    {
        Equipment.Slots.Clear();
        Equipment.SetEquipSlotsForUnit(GetProtoCharacter());
    }

    public void InitDefaultEquipment() => this.SetDefaultEquipForUnit(GetProtoCharacter());

    public void Save(DataGame data)
    {
        Inventory.Save(data.items, ref data.inventory);
        Equipment.Save(data);
        EnergyRegeneration.Save(ref data.energy);
    }

    /// <summary>Upgrades an item by one level and takes the price. Returns false if that is not possible.</summary>
    /// <param name="item">The item to upgrade. It is replaced with the upgraded one.</param>
    /// <param name="isWorn">True if the player wears the item, false if it is in the inventory.</param>
    public bool Improve(ref Item item, bool isWorn, bool isFree)
    {
        var shown = item;
        var slot = isWorn ? Equipment.Slots.Find(slot => slot.Occupied && slot.Item.IsSame(shown)) : null;
        var index = isWorn ? default : Inventory.FindSameItemIdx(item);
        bool isFound = slot != null || index.Valid;
        if (!isFound || !CanImprove(item, isFree))
            return false;
        if (!isFree)
        {
            var (money, resource) = item.GetCurrentCraftPrice();
            Inventory.ConsumeItem(item.GetCraftResource().id, (uint)resource);
            Inventory.ConsumeItem((uint)EnumStock.MONEY, (uint)money);
        }
        item.SetCraftLevel(item.CraftLevel + 1);
        if (slot != null)
        {
            Equipment.Equip(slot, item);
            return true;
        }
        Inventory.SetItem(index, item);
        Inventory.UpdateIndicators();
        return true;
    }

    public bool CanImprove(Item item, bool isFree)
    {
        if (item.IsMaxCraftLevel())
            return false;
        if (isFree)
            return true;
        var (money, resource) = item.GetCurrentCraftPrice();
        return Inventory.GetTotalAmount(item.GetCraftResource().id) >= resource && Inventory.GetTotalAmount(EnumStock.MONEY) >= money;
    }

    public List<ProtoAbility> GetAbilities() =>
        [.. from slot in Equipment.Slots let proto = slot.GetProtoEquipment() where proto is { ability: not 0 } select G.Configs.Get<ProtoAbility>(proto.ability)];

    public int GetTotalPower() => Equipment.Slots.Sum(slot => slot.Empty ? 0 : slot.Item.CalculatePower());

    public float GetEquipHp() => Equipment.Slots.Sum(slot => StatsHelper.GetOutfitHealth(slot.Item));

    public ProtoUnit? GetEquippedUnit() => Equipment.GetUnitFromSlot();

    public int GetTotalHealth()
    {
        float increase = StatsHelper.GetAffixesOwnerTypeInfluence(Equipment, EnumModifier.HP_INCREASE);
        float boost = StatsHelper.GetAffixesOwnerTypeInfluence(Equipment, EnumModifier.HP_BOOST);
        return Numbers.ToInt32(StatsHelper.GetPlayerHealth(StatsHelper.GetBasePlayerInfo().hp, StatsHelper.GetMultiplierHpSumTotal(boost + GetEquipHp(), increase)));
    }

    public int GetMiddleWeaponDps()
    {
        var weapons = Equipment.FindSlots(EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2).FindAll(slot => slot.Occupied);
        return weapons.Count == 0 ? 0 : (int)weapons.Average(slot => (float)StatsHelper.GetPlayerWeaponDps(slot.Item, this));
    }
}

public static class CharacterExtension
{
    /// <summary>Creates the player's first equipment and equips it.</summary>
    public static void SetDefaultEquipForUnit(this Character character, ProtoCharacter unit)
    {
        foreach (uint id in unit.default_equip)
            character.EquipNew(id);
    }

    /// <summary>Makes sure that the player has a skin and a weapon equipped. No level can start without them.</summary>
    internal static void EquipWhatLevelsNeed(this Character character, ProtoCharacter unit)
    {
        var (equipment, inventory) = (character.Equipment, character.Inventory);
        bool hasBody = equipment.GetUnitFromSlot() != null, hasWeapon = equipment.Slots.Exists(slot => slot.Item.Weapon != null);
        foreach (uint id in unit.default_equip)
        {
            bool isNeeded = G.Configs.Get<ProtoEquipment>(id) switch { ProtoUnit => !hasBody, ProtoWeapon => !hasWeapon, _ => false };
            if (!isNeeded)
                continue;
            var owned = inventory.GetAllItems().Find(item => item.ProtoId == id && !item.IsEmpty());
            if (owned.IsEmpty())
                character.EquipNew(id);
            else
                equipment.EquipFromInventoryOnFreeSlot(owned, inventory);
        }
    }

    static void EquipNew(this Character character, uint id)
    {
        var item = LootSpawn.Generate(G.Configs.Get<ProtoEquipment>(id).id, 1);
        item.CalculatePower();
        character.Inventory.AddItem(item);
        character.Equipment.EquipFromInventoryOnFreeSlot(item, character.Inventory);
    }
}
