// The player's game as scripts see it: energy, places, stars, loot, chests.
using Korvel.Vosk.Progress;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class MetaNatives
{
    public static uint Energy_GetCurrent() => EnergyHelper.GetCurrentEnergy();

    public static void Energy_Add(int amount) => EnergyHelper.AddCurrentEnergy(Checked(amount));

    /// <summary>Nothing when there is less.</summary>
    public static void Energy_Decrease(int amount) => EnergyHelper.DecreaseCurrentEnergy(Checked(amount));

    public static uint Energy_GetMax() => EnergyHelper.GetMaxEnergy();

    public static uint Energy_GetRegenAmount() => EnergyHelper.GetEnergyRegenAmount();

    /// <summary>Seconds, and parts of them.</summary>
    public static float Energy_GetRegenInterval() => EnergyHelper.GetEnergyRegenInterval();

    public static ConfBoss? GetBossConfByLocation(uint id) => Save.Progress.EnsureLocation(id).BossConf;

    public static uint GetFirstLocation() => WorldNavigator.GetFirstLocation();

    public static List<ConfLocation> GetAllLocations() => WorldNavigator.Locations;

    public static List<uint> GetAllLocationsId() => WorldNavigator.GetLocationsId();

    public static List<ConfLevel> GetAllLevels() => WorldNavigator.Levels;

    public static List<uint> GetAllLevelsId() => WorldNavigator.GetLevelsId();

    public static List<Item> GenerateAndAddLootToCharacter(ConfLootSheet loot_sheet) => LootHelper.GenerateAndAddLootToCharacter(loot_sheet);

    public static void AddLootToCharacter(List<Item> items) => LootHelper.AddLootToCharacter(items);

    public static List<Item> GenerateLoot(ConfLootSheet loot_sheet) => LootHelper.GenerateLoot(loot_sheet);

    public static bool IsLocationUnlocked(uint location_id) => WorldNavigator.IsLocationUnlocked(location_id);

    public static int GetTotalPower() => G.Character.GetTotalPower();

    public static int GetStars(uint location, uint level) => Save.Progress.GetLevel(location, level)!.GetStars();

    public static bool MainLoaderIsVisible() => G.MainLoaderIsVisible;

    /// <summary>Where the player goes on: the first level that is not won, or the last.</summary>
    public static (uint Location, uint Level) GetCurrentLevelStartInfo()
    {
        uint location = WorldNavigator.GetCurrentLocation().id;
        var progress = Save.Progress.EnsureLocation(location);
        uint level = progress.GetEnabledLevel();
        return (location, level != 0 ? level : progress.GetLastCompletedLevel());
    }

    public static void Chests_Save(EnumChestPlacement placement, uint proto_id, uint location = 0, uint progress = 0, uint max_progress = 0) =>
        Save.Chests.SaveChest(placement, proto_id, location, progress, max_progress);

    public static Chest? Chests_GetChest(EnumChestPlacement placement, uint location) => Save.Chests.GetChest(placement, location);

    public static List<Chest> Chests_GetLootChests() => Save.Chests.GetLootChests();

    public static void Chests_RemoveChest(Chest chest) => Save.Chests.RemoveChest(chest);

    public static uint Chests_SagaChestIndex() => Save.Chests.SagaChestIndex;

    public static void Chests_IncSagaChestIndex() => Save.Chests.IncSagaChestIndex();

    public static string GetTranslationOrTerm(string term) => LocalizationHelper.GetTranslationOrTerm(term);

    public static Character GetCharacter() => G.Character;

    public static Item Loot_Create(uint id, uint amount) => LootSpawn.Create(id, amount);

    public static bool WasAskedToReview() => Save.Tech.WasAskedToReview;

    public static bool WasAskedNotificationPermission() => Save.Tech.WasAskedNotificationPermission;

    /// <summary>Shows it on its way to the player; the item itself is given by others.</summary>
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
            // Otherwise a level would wait for this one for ever.
            entity.Destroy();
            if (drop.IsAlive())
                EngineObject.DestroyNow(drop.Object);
            throw;
        }
        entity.Get<ecs.LootTag>();
        entity.Set(new ecs.TRS(drop.Transform));
    }

    public static bool HasActiveDropLoot() => new FilterQuery().With<ecs.TRS>().With<ecs.LootTag>().In(Worlds.Level).Count > 0;

    static uint Checked(int amount) => amount >= 0 ? (uint)amount : throw new ArgumentOutOfRangeException(nameof(amount), amount, "An amount cannot be negative");
}
