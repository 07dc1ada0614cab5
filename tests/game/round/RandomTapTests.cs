using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public class RandomTapTests
{
    const int Touches = 5000;

    /// <summary>What the player owns: coins, parts, equipment and market upgrades.</summary>
    sealed record Wealth(long Money, long Tokens, string[] Things)
    {
        public static Wealth Now => new(Amount(EnumStock.MONEY), Amount(EnumStock.UPGRADE_TOKEN),
            [.. G.Character.Inventory.GetAllItems().Concat(G.Character.Equipment.Slots.Select(slot => slot.Item)).Where(item => item.Equipment != null)
                .SelectMany(item => Enumerable.Repeat($"{item.Equipment!.name} {item.CraftLevel}", (int)Math.Max(1, item.Amount)))
                .Concat(G.Configs.Get<ConfGameUpgrades>("@game_upgrades").all.Select(kind => $"Kind {kind} {Save.Upgrades.GetLevel(kind)}")).Order()]);

        static long Amount(EnumStock stock) => G.Character.Inventory.GetTotalAmount(stock);

        /// <summary>Whether one tap can lead to <paramref name="next"/>. A tap may buy, sell or upgrade one thing, or change nothing.</summary>
        public bool CanBecome(Wealth next)
        {
            var (gone, come) = (Things.ToList(), next.Things.ToList());
            foreach (string kept in next.Things)
                if (gone.Remove(kept))
                    come.Remove(kept);
            return (gone.Count, come.Count, Math.Sign(next.Money - Money), Math.Sign(next.Tokens - Tokens)) is
                (0, 0, 0, 0) or (0, 0, -1, 0) or (1, 0, 1, 0) or (0, 1, -1, 0) or (1, 1, <= 0, <= 0);
        }
    }

    [Fact]
    public void Five_thousand_taps_in_the_menu_neither_lose_nor_create_items()
    {
        using var driver = new GameDriver();
        driver.Press("GDPRWindow", "Card/Accept", 30);
        driver.Until("the menu", 10, () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
        Save.Progress.EnsureLocation(WorldNavigator.GetFirstLocation()).SetLevelCompleted(WorldNavigator.Levels[0].id, true);
        foreach (string thing in new[] { "@weapons/pistol/tier_1", "@weapons/pistol/tier_1", "@weapons/rifle/tier_1", "@outfits/helmet/tier_1", "@outfits/helmet/tier_1", "@outfits/belt/tier_1" })
            G.Character.Inventory.AddItem(LootSpawn.Create(G.Configs.Get<ProtoEquipment>(thing).id, 1));
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 80000));
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.UPGRADE_TOKEN, 200));
        driver.Wait(2);
        var chest = G.Configs.Get<ConfLootChest>("@chests/yard");
        UI.GetOrCreate<ChestsOpenWindow>().InitChest(chest, LootHelper.GenerateAndAddLootToCharacter(G.Configs.Get<ConfLootSheet>(chest.loot_sheet)));
        UI.Show<ChestsOpenWindow>();

        var (dice, seen) = (new Random(3), new HashSet<string>());
        var wealth = Wealth.Now;
        int changes = 0;
        for (int i = 0; i < Touches; i++)
        {
            if (i % 200 == 0)
                UI.GetWindow<MainWindow>()!.SetActiveScreen(i / 200 % 3);       // visits every page, whatever the random taps do
            var pixel = ChoosePixel(dice);
            if (Path(pixel) is not { } path || path.Contains("/Play") || path.Contains("/Auto"))
                continue;
            seen.UnionWith(UI.GetVisibleStack().Select(window => window.Name));
            driver.Touch(pixel);
            var now = Wealth.Now;
            bool isVideo = path.StartsWith("/Clip(", StringComparison.Ordinal);     // the market gives coins for a video
            Assert.True(wealth.CanBecome(isVideo && now.Money > wealth.Money ? now with { Money = wealth.Money } : now), $"Touch {i} on {path}: {wealth} {string.Join(',', wealth.Things)} became {now} {string.Join(',', now.Things)}");
            changes += wealth.Money != now.Money ? 1 : 0;
            wealth = now;
            if (isVideo)
                i--;                                    // this tap does not count, because it hit the video and not the menu
        }
        Assert.True(changes > 20, $"The coins have changed only {changes} times");
        Assert.Empty(((string[])["ChestsOpenWindow", "ItemInfoWindow", "LevelInfoWindow", "SettingsWindow", "EnergyAddWindow", "ConfirmationWindow"]).Except(seen));
    }

    /// <summary>Returns a random pixel, three times out of four on a button.</summary>
    static Vector2 ChoosePixel(Random dice)
    {
        var screen = Host.Current.ScreenSize;
        var buttons = UI.GetVisibleStack().SelectMany(window => window.GetComponentsInChildren<Button>()).ToList();
        if (buttons.Count == 0 || dice.Next(4) == 0)
            return new(dice.NextSingle() * screen.X, dice.NextSingle() * screen.Y);
        var rect = (RectTransform)buttons[dice.Next(buttons.Count)].Transform;
        return Vector2.Clamp(WindowStage.PixelOf(rect), Vector2.Zero, screen - Vector2.One);
    }

    /// <summary>Returns the names of the object at this pixel and of its parents, or null if there is no object.</summary>
    static string? Path(Vector2 pixel)
    {
        string path = "";
        for (var at = Pointer.Find(pixel)?.Transform; at is not null; at = at.Parent)
            path = $"/{at.Name}{path}";
        return path.Length == 0 ? null : path;
    }
}
