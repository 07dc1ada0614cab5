using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Location chests, energy and the rewards for profile levels.</summary>
public sealed class ChestTests : WindowTests
{
    public ChestTests() => WindowStage.BeginCampaign();

    static ConfLootChest Conf => G.Configs.Get<ConfLootChest>("@chests/yard");

    [Fact]
    public void The_menu_shows_how_full_the_chest_is()
    {
        const string chest = "Pages/Content/Level/Chest/View";
        uint location = WorldNavigator.GetFirstLocation();
        var menu = UI.Show<MainWindow>();
        _stage.Run(0.2f);
        Assert.False(menu.Transform.Find(chest)!.Object.ActiveInScene);
        Save.Chests.SaveChest(EnumChestPlacement.SAGA_PROGRESS, Conf.id, location, 3, 8);
        menu.GetLevelSection()!.Init();
        Assert.Equal("3 / 8", TextOf(menu, chest + "/Count"));

        Save.Chests.SaveChest(EnumChestPlacement.SAGA_PROGRESS, Conf.id, location, 7, 8);
        Assert.Equal("3 / 8", TextOf(menu, chest + "/Count"));
        _stage.Run(1);
        Assert.Equal("7 / 8", TextOf(menu, chest + "/Count"));
        Assert.True(_stage.Tap(menu, chest));
        Assert.Equal(3, UI.GetWindow<ChestInfoWindow>()!.Transform.Find("Card/Rewards")!.ChildCount);

        Save.Chests.SaveChest(EnumChestPlacement.SAGA_PROGRESS, Conf.id, location, 8, 8);
        _stage.Run(0.2f);
        Save.Chests.RemoveChest(Save.Chests.GetChest(EnumChestPlacement.SAGA_PROGRESS, location)!);
        Assert.False(menu.Transform.Find(chest)!.Object.ActiveInScene);
        Save.Chests.SaveChest(EnumChestPlacement.SAGA_PROGRESS, Conf.id, location, 1, 12);     // the new chest appears while the number on the old one still counts up
        _stage.Run(1);
        Assert.Equal("1 / 12", TextOf(menu, chest + "/Count"));
    }

    [Fact]
    public void Items_from_a_chest_stay_within_the_limits_that_its_window_shows()
    {
        foreach (string name in (string[])["yard", "snow", "deep"])
        {
            var sheet = G.Configs.Get<ConfLootSheet>(G.Configs.Get<ConfLootChest>("@chests/" + name).loot_sheet);
            var shown = LootHelper.GetPossibleLoot(sheet).Where(static possible => possible.Most.Equipment != null).ToDictionary(static possible => possible.Most.ProtoId);
            var given = Enumerable.Range(0, 4000).SelectMany(_ => LootHelper.GenerateLoot(sheet)).Where(static item => item.Equipment != null).ToLookup(static item => item.ProtoId);
            Assert.NotEmpty(given);
            Assert.All(given, same =>
            {
                var (least, most) = shown[same.Key];
                Assert.Equal((least.GetEffectiveLevel(), least.CalculatePower()), (same.Min(static item => item.GetEffectiveLevel()), same.Min(static item => item.CalculatePower())));
                Assert.Equal(most.GetEffectiveLevel(), same.Max(static item => item.GetEffectiveLevel()));
                Assert.InRange(same.Max(static item => item.CalculatePower()), most.CalculatePower() * 0.8, most.CalculatePower());
            });
        }
    }

    [Fact]
    public void A_chest_shows_its_items_one_after_the_other()
    {
        var window = UI.GetOrCreate<ChestsOpenWindow>();
        window.InitChest(Conf, [LootSpawn.Create((uint)EnumStock.MONEY, 70), LootSpawn.Create((uint)EnumStock.MONEY, 80)]);
        window.Show();
        _stage.Run(1);
        Assert.Equal("70", TextOf(window, "Big/WideRewardCell(Clone)/Count"));
        _stage.Tap(window, "Tip");
        _stage.Run(1);
        Assert.Equal("80", TextOf(window, "Big/WideRewardCell(Clone)/Count"));
        _stage.Tap(window, "Tip");
        _stage.Run(1);
        Assert.Equal((0, 2), (window.Transform.Find("Big")!.ChildCount, window.Transform.Find("Items")!.ChildCount));
        Assert.True(_stage.Tap(window, "Claim"));
        _stage.Run(0.1f);
        Assert.False(UI.IsShowed<ChestsOpenWindow>());
    }

    [Fact]
    public void Energy_costs_coins_and_without_enough_coins_nothing_is_sold()
    {
        UI.Show<StockCountersWindow>();
        var window = UI.Show<EnergyAddWindow>();
        _stage.Run(0.1f);
        uint before = EnergyHelper.GetCurrentEnergy();
        _stage.Tap(window, "Card/Buy");
        Assert.Equal(before, EnergyHelper.GetCurrentEnergy());
        _stage.Run(0.3f);                           // an earlier tap would be ignored as the second half of a double tap
        Assert.True(_stage.Tap(UI.GetWindow<SimpleConfirmationWindow>()!, "Card/Answers/Yes"));
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 380));
        _stage.Run(0.6f);
        _stage.Tap(window, "Card/Buy");
        Assert.Equal((before + 10, 30), (EnergyHelper.GetCurrentEnergy(), G.Character.Inventory.GetTotalAmount((uint)EnumStock.MONEY)));
        _stage.Run(0.6f);
        Assert.Contains("EnergyAddWindow", UI.GetVisibleStack().Select(shown => shown.Name));
        Assert.StartsWith($"{before + 10} /", TextOf(window, "Card/Current"));
    }

    [Fact]
    public void Each_profile_level_gives_its_own_reward()
    {
        G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, 300));
        UI.Show<MainWindow>();
        _stage.Run(0.1f);
        var window = UI.GetWindow<ProfileUpWindow>()!;
        Assert.Equal("3", TextOf(window, "Badge/Level"));
        Assert.InRange(G.Character.Inventory.GetTotalAmount((uint)EnumStock.MONEY), 200, 300);
        Assert.True(_stage.Tap(window, "Take"));
        _stage.Run(0.1f);
        Assert.False(UI.IsShowed<ProfileUpWindow>());
    }

    [Fact]
    public void Each_new_reward_and_each_new_profile_level_can_be_heard()
    {
        var heard = new List<string>();
        AudioOutput.Current.Heard = heard.Add;
        var rewards = UI.Prepare<RewardOpenWindow>();
        rewards.AddItems(LootSpawn.Create((uint)EnumStock.MONEY, 5));
        rewards.AddItems(LootSpawn.Create((uint)EnumStock.ENERGY, 5));
        rewards.Show();
        Assert.Equal(["star"], heard);
        rewards.Next();
        Assert.Equal(["star", "star"], heard);
        rewards.Close();

        heard.Clear();
        UI.Show<ProfileUpWindow, Character, int>(G.Character, 1);
        Assert.Equal(["star"], heard);
    }
}
