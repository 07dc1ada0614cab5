// The player's items and progress. These functions do not save the game.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class PlayerNatives
{
    public static Character GetCharacter() => G.Character;

    public static int GetTotalPower() => G.Character.GetTotalPower();

    public static uint Save_GetSaveItemAmount(uint item) => (uint)G.Character.Inventory.GetTotalAmount(item);

    public static void Save_AddSaveItemAmount(uint item, long amount) => G.Character.Inventory.AddItem(new Item(item, Amount(amount)));

    /// <summary>Removes nothing if the player has less than this amount.</summary>
    public static void Save_RemoveSaveItemAmount(uint item, long amount) => G.Character.Inventory.ConsumeItem(item, Amount(amount));

    /// <summary>Calls a function whenever the player's amount of an item changes. Never ends by itself.</summary>
    public static Coroutine Save_SubscribeAmountChange(VM.Frame frame, uint id, VM.FuncPtr callback) =>
        CoroutinePool.New<AmountSubscription>(frame.vm).Begin(frame, id, callback);

    /// <summary>Returns the player's first weapon. If he has none, gives him the weapons of a new player.</summary>
    /// <param name="type">Not used.</param>
    public static ProtoWeapon? Save_GetEquippedWeapon(EnumItemType type)
    {
        var slot = EquippedWeapon();
        if (slot == null)
        {
            EquipDefaults();
            slot = EquippedWeapon() ?? throw new InvalidOperationException("The character has no weapon");
        }
        return (ProtoWeapon?)slot.GetProtoEquipment();
    }

    public static uint Save_GetUpgradeLevel(uint id) => Save.Upgrades.GetLevel(id);

    public static Item Loot_Create(uint id, uint amount) => LootSpawn.Create(id, amount);

    /// <summary>Returns the power of an item, or 0 if the item is not equipment.</summary>
    public static int Loot_Power(Item item) => item.CalculatePower();

    public static List<Item> GenerateLoot(ConfLootSheet loot_sheet) => LootHelper.GenerateLoot(loot_sheet);

    public static void AddLootToCharacter(List<Item> items) => LootHelper.AddLootToCharacter(items);

    public static List<Item> GenerateAndAddLootToCharacter(ConfLootSheet loot_sheet) => LootHelper.GenerateAndAddLootToCharacter(loot_sheet);

    /// <summary>Makes an item drop and fly to the player, but does not add it to his inventory.</summary>
    public static void SpawnDropItem(Vector3 position, Item item, Transform player, bool isFast)
    {
        if (item.Conf is not ProtoEntity proto)
            throw new NullReferenceException("Item proto is not set");
        if (string.IsNullOrEmpty(proto.prefab))
            throw new NullReferenceException($"Prefab not set at {proto.strid}");
        if (!player.IsAlive())
            throw new NullReferenceException("PLayer Transform is not set");
        var entity = Worlds.Level.NewEntity();
        DropLoot? drop = null;
        try
        {
            drop = Assets.Create<DropLoot>("Objects/DropLoot");
            drop.SetPosition(position);
            drop.SetItem(proto);
            drop.SetQuality(item.Grade);
            drop.SetPlayerTransform(player);
            drop.SetCompleteCallback(() => ecs.Integration.DestroyEntity(entity));
            drop.StartAnimation(isFast);
        }
        catch
        {
            entity.Destroy();
            if (drop.IsAlive())
                EngineObject.DestroyNow(drop.Object);
            throw;
        }
        entity.Add<ecs.LootTag>();
        entity.Set(new ecs.TRS(drop.Transform));
    }

    public static bool HasActiveDropLoot() => new FilterQuery().With<ecs.TRS>().With<ecs.LootTag>().In(Worlds.Level).Count > 0;

    public static void Chests_Save(EnumChestPlacement placement, uint proto_id, uint location = 0, uint progress = 0, uint max_progress = 0) =>
        Save.Chests.SaveChest(placement, proto_id, location, progress, max_progress);

    public static Chest? Chests_GetChest(EnumChestPlacement placement, uint location) => Save.Chests.GetChest(placement, location);

    public static List<Chest> Chests_GetLootChests() => Save.Chests.GetLootChests();

    public static void Chests_RemoveChest(Chest chest) => Save.Chests.RemoveChest(chest);

    public static uint Chests_SagaChestIndex() => Save.Chests.SagaChestIndex;

    public static void Chests_IncSagaChestIndex() => Save.Chests.IncSagaChestIndex();

    public static uint Energy_GetCurrent() => EnergyHelper.GetCurrentEnergy();

    public static void Energy_Add(int amount) => EnergyHelper.AddCurrentEnergy(Amount(amount));

    /// <summary>Takes energy. If there is not enough, it takes nothing.</summary>
    public static void Energy_Decrease(int amount) => EnergyHelper.DecreaseCurrentEnergy(Amount(amount));

    public static uint Energy_GetMax() => EnergyHelper.GetMaxEnergy();

    public static uint Energy_GetRegenAmount() => EnergyHelper.GetEnergyRegenAmount();

    /// <summary>Returns how many seconds it takes to regain one point of energy.</summary>
    public static double Energy_GetRegenInterval() => EnergyHelper.GetEnergyRegenInterval();

    /// <summary>Returns the level that the player has to play next: the first that is not won, or the last one.</summary>
    public static (uint Location, uint Level) GetCurrentLevelStartInfo()
    {
        uint location = WorldNavigator.GetCurrentLocation().id;
        var progress = Save.Progress.EnsureLocation(location);
        uint level = progress.GetEnabledLevel();
        return (location, level != 0 ? level : progress.GetLastCompletedLevel());
    }

    public static int GetLevelIndex() => Save.Progress.GetCompletedLevels();

    public static int Save_GetCompletedLevels() => Save.Progress.GetCompletedLevels();

    public static bool Save_IsLevelCompleted(uint location, uint level) => Save.Progress.IsLevelCompleted(location, level);

    public static void Save_SetLevelCompleted(uint location, uint level) => Save.Progress.SetCompleted(location, level, true);

    public static int GetStars(uint location, uint level) => Save.Progress.GetLevel(location, level)!.GetStars();

    public static bool IsLocationUnlocked(uint location_id) => WorldNavigator.IsLocationUnlocked(location_id);

    public static uint GetFirstLocation() => WorldNavigator.GetFirstLocation();

    public static List<ConfLocation> GetAllLocations() => WorldNavigator.Locations;

    public static List<uint> GetAllLocationsId() => WorldNavigator.GetLocationsId();

    public static List<ConfLevel> GetAllLevels() => WorldNavigator.Levels;

    public static List<uint> GetAllLevelsId() => WorldNavigator.GetLevelsId();

    /// <summary>Returns the weapons that the player gets for winning levels.</summary>
    public static List<ConfLevelReward> GetLevelRewards() => [.. G.Configs.All<ConfLevelReward>()];

    /// <summary>Whether the player can claim a reward of the current season.</summary>
    public static bool HasSeasonRewards() => G.Season.HasRewards;

    public static ConfBoss? GetBossConfByLocation(uint id) => Save.Progress.EnsureLocation(id).BossConf;

    public static bool Save_IsTutorialCompleted(string name) => Save.Tutorial.IsCompleted(name);

    public static void Save_SetTutorialCompleted(string name) => Save.Tutorial.AddCompleted(name);

    public static bool Save_IsFirstEntry() => Save.GlobalTime.IsFirstEntry;

    public static TimeSpan Save_DeltaAfterLastEntry() => Save.GlobalTime.DeltaAfterLastEntry();

    public static int Save_QualityKey() => Save.QualityKey;

    public static bool WasAskedToReview() => Save.Tech.WasAskedToReview;

    public static bool WasAskedNotificationPermission() => Save.Tech.WasAskedNotificationPermission;

    public static PersistentMemory LMemory() => G.LMemory;

    public static VarName VarName_New(string str) => new(str);

    public static VarName PVar_SecurityDroneTutorialIsCompleted() => PVar.SECURITY_DRONE_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_DoorPanelTutorialIsCompleted() => PVar.DOOR_PANEL_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_CameraTutorialIsCompleted() => PVar.CAMERA_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_CraneTutorialIsCompleted() => PVar.CRANE_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_BalconyTutorialIsCompleted() => PVar.BALCONY_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_CarGasTankTutorialIsCompleted() => PVar.CAR_GAS_TANK_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_RedBarrelTutorialIsCompleted() => PVar.RED_BARREL_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_FirstColorWeaponTutorialIsCompleted() => PVar.FIRST_COLOR_WEAPON_TUTORIAL;

    public static VarName PVar_SecondColorWeaponTutorialIsCompleted() => PVar.SECOND_COLOR_WEAPON_TUTORIAL;

    public static int Prefs_GetInt(string name, int defaultValue = 0) => Storage.Current.Preferences.GetInt(name, defaultValue);

    static uint Amount(long amount) => amount >= 0 ? (uint)Math.Min(amount, uint.MaxValue)
        : throw new ArgumentOutOfRangeException(nameof(amount), amount, "An amount is never negative");

    static EquipmentSlot? EquippedWeapon() =>
        G.Character.Equipment.FindSlots(EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2).Find(slot => slot.Occupied);

    static void EquipDefaults()
    {
        foreach (uint id in G.Configs.Get<ProtoCharacter>("@characters/player").default_equip)
        {
            var proto = G.Configs.Get<ProtoEquipment>(id);
            if (!proto.equipment_slot.Exists(slot => slot is EnumUnitEquipmentSlot.WEAPON_1 or EnumUnitEquipmentSlot.WEAPON_2))
                continue;
            if (G.Character.Equipment.GetEmptySlot(proto.equipment_slot) is { } slot)
                G.Character.Equipment.Equip(slot, new Item(id, 1));
        }
    }

    sealed class AmountSubscription : Coroutine
    {
        VM.Frame? _frame;
        VM.FuncPtr? _callback;
        uint _id;
        long _amount;

        public Coroutine Begin(VM.Frame frame, uint id, VM.FuncPtr callback)
        {
            callback.Retain();
            _frame = frame;
            _id = id;
            _callback = callback;
            _amount = G.Character.Inventory.GetTotalAmount(id);
            G.Character.Inventory.OnChange += Notice;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status) => status = BHS.RUNNING;

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            G.Character.Inventory.OnChange -= Notice;
            _callback!.Release();
            (_frame, _callback) = (null, null);
        }

        /// <summary>Calls the script's function if the amount has changed.</summary>
        void Notice(Inventory inventory, InventoryEvent e)
        {
            long amount = inventory.GetTotalAmount(_id);
            if (amount == _amount)
                return;
            _amount = amount;
            ScriptCallback.RunSafely(_frame!, _callback!, Val.NewInt(_frame!.vm, amount));
        }
    }
}
