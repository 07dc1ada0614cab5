// The player's game around the levels: locations, energy, loot, chests, what is remembered.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class Campaign
{
    /// <summary>Location and level that the next start plays: the first that is not won yet.</summary>
    public static (uint Location, uint Level) GetCurrentLevelStartInfo()
    {
        var location = Save.Progress.EnsureLocation(WorldNavigator.GetCurrentLocation().id);
        uint level = location.GetEnabledLevel();
        return (location.ProtoID, level == 0 ? location.GetLastCompletedLevel() : level);
    }

    public static bool IsLocationUnlocked(uint location_id) => WorldNavigator.IsLocationUnlocked(location_id);

    public static int GetStars(uint location, uint level) => Save.Progress.GetLevel(location, level)!.GetStars();

    public static ConfBoss? GetBossConfByLocation(uint id) => Save.Progress.EnsureLocation(id).BossConf;

    public static uint GetFirstLocation() => WorldNavigator.GetFirstLocation();

    public static List<ConfLocation> GetAllLocations() => WorldNavigator.Locations;

    public static List<uint> GetAllLocationsId() => WorldNavigator.GetLocationsId();

    public static List<ConfLevel> GetAllLevels() => WorldNavigator.Levels;

    public static List<uint> GetAllLevelsId() => WorldNavigator.GetLevelsId();

    public static Character GetCharacter() => G.Character;

    public static int GetTotalPower() => G.Character.GetTotalPower();

    public static bool MainLoaderIsVisible() => G.MainLoaderIsVisible;

    public static Coroutine LoadScene(VM vm, string path) => CoroutinePool.New<TaskWait>(vm).For(G.LevelLoader!.LoadLevelAsync(path));

    /// <summary>The next level starts with a loader that knows of no scenes.</summary>
    public static Coroutine UnloadScene(VM vm) => CoroutinePool.New<TaskWait>(vm).For(G.LevelLoader!.UnloadLevelAsync(), G.ChangeLevelLoader);

    public static uint Energy_GetCurrent() => EnergyHelper.GetCurrentEnergy();

    /// <summary>Also above the limit.</summary>
    public static void Energy_Add(long amount) => EnergyHelper.AddCurrentEnergy(Amount(amount));

    /// <summary>All of it, or nothing where there is less.</summary>
    public static void Energy_Decrease(long amount) => EnergyHelper.DecreaseCurrentEnergy(Amount(amount));

    public static uint Energy_GetMax() => EnergyHelper.GetMaxEnergy();

    public static uint Energy_GetRegenAmount() => EnergyHelper.GetEnergyRegenAmount();

    /// <summary>Seconds; an int to scripts, but it keeps its fraction.</summary>
    public static float Energy_GetRegenInterval() => EnergyHelper.GetEnergyRegenInterval();

    public static Item Loot_Create(uint id, uint amount) => LootSpawn.Create(id, amount);

    public static List<Item> GenerateLoot(ConfLootSheet loot_sheet) => LootHelper.GenerateLoot(loot_sheet);

    public static void AddLootToCharacter(List<Item> items) => LootHelper.AddLootToCharacter(items);

    /// <summary>Gives what it gave; found chests stand in their own place and are not among it.</summary>
    public static List<Item> GenerateAndAddLootToCharacter(ConfLootSheet loot_sheet) => LootHelper.GenerateAndAddLootToCharacter(loot_sheet);

    public static void Chests_Save(EnumChestPlacement placement, uint proto_id, uint location = 0, uint progress = 0, uint max_progress = 0) =>
        Save.Chests.SaveChest(placement, proto_id, location, progress, max_progress);

    public static Chest? Chests_GetChest(EnumChestPlacement placement, uint location) => Save.Chests.GetChest(placement, location);

    public static List<Chest> Chests_GetLootChests() => Save.Chests.GetLootChests();

    public static void Chests_RemoveChest(Chest chest) => Save.Chests.RemoveChest(chest);

    public static uint Chests_SagaChestIndex() => Save.Chests.SagaChestIndex;

    public static void Chests_IncSagaChestIndex() => Save.Chests.IncSagaChestIndex();

    public static bool WasAskedToReview() => Save.Tech.WasAskedToReview;

    public static bool WasAskedNotificationPermission() => Save.Tech.WasAskedNotificationPermission;

    static uint Amount(long amount) => amount >= 0 ? (uint)Math.Min(amount, uint.MaxValue)
        : throw new ArgumentOutOfRangeException(nameof(amount), amount, "An amount cannot be negative");

    /// <summary>A task that fails ends the script with its failure. One that nobody waits for any more goes on.</summary>
    sealed class TaskWait : Coroutine
    {
        Task? _task;
        Action? _end;

        public TaskWait For(Task task, Action? end = null)
        {
            (_task, _end) = (task, end);
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (_task!.IsCompleted)
                _task.GetAwaiter().GetResult();
            else
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            var end = _end;
            (_task, _end) = (null, null);
            end?.Invoke();
        }
    }
}

/// <summary>Facts that outlive a run.</summary>
[Natives]
public static class Memory
{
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
}

/// <summary>What the game is told from outside, what it tells, and the device it runs on.</summary>
[Natives]
public static class Services
{
    public static bool GetRemoteBoolValue(string parameter) => Remote(parameter).BooleanValue;

    public static long GetRemoteIntValue(string parameter) => Remote(parameter).LongValue;

    public static double GetRemoteFloatValue(string parameter) => Remote(parameter).DoubleValue;

    public static string GetRemoteStringValue(string parameter) => Remote(parameter).StringValue;

    public static bool RemoteConfigs_IsRemoteReady() => G.RemoteConfigs.IsRemoteReady;

    public static void MetricsEvent(string group, string name, string value) => G.Metrics.AddEvent(group, name, value);

    public static void Vibration_Heavy() => Vibration.VibrateHeavy();

    public static void Vibration_Medium() => Vibration.VibrateMedium();

    public static void Vibration_Light() => Vibration.VibrateLight();

    static Remote.IConfigValue Remote(string parameter) =>
        G.RemoteConfigs.GetValue(parameter) ?? throw new KeyNotFoundException($"There is no value \"{parameter}\"");
}
