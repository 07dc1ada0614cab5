// The player outside of levels: what is owned and worn, the profile level that follows from experience, and energy.
namespace Korvel.Vosk;

[ScriptType]
public sealed class Character : IPersistent
{
    public const int EXP_CONFIG = 249775129;

    public Character() => InitEquipmentSlots();

    /// <summary>Raised once for all levels gained together, with the new one.</summary>
    public event Action<int>? OnProfileLevelUp;

    /// <summary>Row of the player's table, from 0. It follows from the experience and is not saved.</summary>
    public int ProfileLevel { get; set; }

    public Equipment Equipment { get; } = new();

    public Inventory Inventory { get; } = new();

    public EnergyRegeneration EnergyRegeneration { get; } = new();

    static List<ConfPlayerScale> Scale => EnergyHelper.GetStats().scale_info;

    /// <summary>Returns how many levels were gained.</summary>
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

    /// <summary>Levels whose rewards the player still gets, also from a run that ended before the menu was seen.</summary>
    public int GetLevelsToReward() => Math.Max(0, ProfileLevel - (int)Math.Clamp(G.LMemory.GetOrInt(PVar.REWARDED_PROFILE_LEVEL, 0), 0, int.MaxValue));

    /// <summary>The player has what the levels up to this one bring.</summary>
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

    /// <summary>Makes empty slots for all that a character can wear; what he wore is gone.</summary>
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

    /// <summary>
    /// Raises the craft level of a worn item, or of one in the inventory, by one, and takes the price. False, and nothing
    /// changes, when the player has no such item, cannot pay, or it is improved as far as it goes.
    /// </summary>
    /// <param name="item">Afterwards as it is now.</param>
    public bool Improve(ref Item item, bool isWorn, bool isFree)
    {
        var shown = item;
        var slot = isWorn ? Equipment.Slots.Find(slot => slot.Occupied && slot.Item.IsSame(shown)) : null;
        var index = isWorn ? default : Inventory.FindSameItemIdx(item);
        if (slot == null && !index.Valid || !CanImprove(item, isFree))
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
        if (item.IsMaxCraftLevel() || isFree)
            return !item.IsMaxCraftLevel();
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
    /// <summary>Through the inventory, so that each item has its slot there.</summary>
    public static void SetDefaultEquipForUnit(this Character character, ProtoCharacter unit)
    {
        foreach (uint id in unit.default_equip)
            character.EquipNew(id);
    }

    /// <summary>
    /// No level starts without a body and a weapon. Where there is none any more, because its record has gone, the player gets
    /// back what everybody begins with, or the same from the inventory.
    /// </summary>
    internal static void EquipWhatLevelsNeed(this Character character, ProtoCharacter unit)
    {
        var (equipment, inventory) = (character.Equipment, character.Inventory);
        bool hasBody = equipment.GetUnitFromSlot() != null, hasWeapon = equipment.Slots.Exists(slot => slot.Item.Weapon != null);
        foreach (uint id in unit.default_equip)
        {
            if (G.Configs.Get<ProtoEquipment>(id) switch { ProtoUnit => hasBody, ProtoWeapon => hasWeapon, _ => true })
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
