namespace Korvel.Vosk;

public static class DeveloperKeys
{
    const uint ChestStep = 50;
    static readonly string[] Qualities = ["common", "uncommon", "rare", "epic", "legend"];

    public static void Run()
    {
        var keys = Keyboard.Current;
        if (keys.WentDown('P'))
            GiveItem();
        if (keys.WentDown('Z'))
            GiveStar(0);
        else if (keys.WentDown('X'))
            GiveStar(1);
        if (keys.WentDown('C') && UI.IsShowed<MainWindow>())
            FillChest();
    }

    static void GiveItem()
    {
        var sheet = G.Configs.Get<ConfLootSheet>("@loot/generate_sheet/generate_item_any_" + Qualities.RandomValue());
        var item = new LootGenerator(sheet).GenerateEquipment(sheet, 0);
        Log.Error($"{item.Conf!.strid}|{item.Grade}|{item.Affixes.Length}");
        G.Character.Inventory.AddItem(item);
    }

    /// <summary>Advances the star quest of a location by one star.</summary>
    static void GiveStar(int location) =>
        GameEventsService.MakeTaskEvent(EnumGoalsType.LOCATION_COLLECT_STAR, 1, WorldNavigator.GetLocationsId()[location]);

    static void FillChest()
    {
        uint location = WorldNavigator.GetCurrentLocation().id;
        if (Save.Chests.GetChest(EnumChestPlacement.SAGA_PROGRESS, location) is not { } chest)
        {
            var chests = G.Configs.Get<ConfSagaChests>("@loot/saga_chests").chests;
            var next = chests[(int)Math.Min(Save.Chests.SagaChestIndex, chests.Count - 1)];
            Save.Chests.SaveChest(EnumChestPlacement.SAGA_PROGRESS, next.chest, location, 0, next.points);
        }
        else if (chest.Progress < chest.MaxProgress)
        {
            Save.Chests.SaveChest(chest.Placement, chest.ProtoId, location, chest.Progress + ChestStep, chest.MaxProgress);
        }
        else
        {
            var conf = G.Configs.Get<ConfLootChest>(chest.ProtoId);
            var loot = LootHelper.GenerateAndAddLootToCharacter(G.Configs.Get<ConfLootSheet>(conf.loot_sheet));
            UI.GetOrCreate<ChestsOpenWindow>().InitChest(conf, loot);
            UI.Show<ChestsOpenWindow>();
            Save.Chests.RemoveChest(chest);
        }
    }
}
