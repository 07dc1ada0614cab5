using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>The game from its first start on, played through its windows; nothing of it is replaced.</summary>
public class RoundTests
{
    const string Pistol = "Weapons/Strip/WeaponItemView1/Numbers/Count";

    static uint Money => (uint)G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);

    [Fact]
    public void The_player_wins_loses_and_goes_on_after_the_next_start()
    {
        string folder = Directory.CreateTempSubdirectory("round").FullName;
        uint money;
        int stars, energy;
        using (var player = new Player(folder))
        {
            Begin(player);
            PlayLevelOne(player);
            LoseLevelTwo(player);

            player.Press("LoseWindow", "Restart");
            player.Until("the same level begins again", 15, InLevel);
            Assert.Equal("Yard2", Scenes.Active.Name);
            Win(player);
            player.Press("WinWindow", "Map", 20);
            player.Until("the menu", 10, () => Player.Sees("MainWindow") && !Player.Sees("WinWindow"));
            Assert.False(G.ECS!.Has(EnumWorld.LEVEL));
            player.Wait(2);
            (money, stars, energy) = (Money, Stars, Player.Number("StockCountersWindow", "Energy/Number"));
            Assert.True(stars > 0);
            player.Quit();
        }
        Assert.Single(Directory.GetFiles(folder, "*", SearchOption.AllDirectories), file => file.Contains("game.dat", StringComparison.Ordinal));

        using (var player = new Player(folder))
        {
            player.Until("the menu", 10, () => Player.Sees("MainWindow") && !G.MainLoaderIsVisible, () => Assert.False(Player.Sees("GDPRWindow")));
            player.Wait(1);
            Assert.Equal((money, stars), (Money, Stars));
            Assert.InRange(Player.Number("StockCountersWindow", "Energy/Number"), energy, energy + 1);
            player.Press("MainWindow", "Pages/Content/Level/Card/Play");
            player.Until("a level", 15, InLevel);
        }
    }

    static bool InLevel() => Player.Sees("PlayerWindow") && !Player.Sees("LoadLevelWindow");

    static int Stars => Save.Progress.Locations.Sum(location => location.GetStars());

    /// <summary>The loading screen asks for consent once; behind it waits the menu.</summary>
    static void Begin(Player player)
    {
        player.Press("GDPRWindow", "Card/Accept");
        player.Until("the menu", 10, () => Player.Sees("MainWindow") && !G.MainLoaderIsVisible);
        Assert.Equal("game", Scenes.Active.Name);
        Assert.Equal(1, UI.CanvasGroup.Alpha);
        Assert.Equal(80, Player.Number("StockCountersWindow", "Energy/Number"));
    }

    static void PlayLevelOne(Player player)
    {
        player.Press("MainWindow", "Pages/Content/Level/Card/Play");
        player.Until("the level", 15, InLevel);
        Assert.False(G.ECS!.Has(EnumWorld.MENU));
        Assert.Equal("Yard1", Scenes.Active.Name);
        Assert.Equal(75, G.Character.Inventory.GetTotalAmount(EnumStock.ENERGY));

        int full = Player.Number("PlayerWindow", Pistol);
        player.Until("the first enemies are in their cover", 20, () => Player.Enemies is { Count: 2 } all && all.TrueForAll(one => Player.State(one) != "run"));
        player.Wait(6);
        Assert.Equal("cover", Player.State(Player.Unit));
        Assert.Equal(100, Player.Number("PlayerWindow", "Health/Number"));  // they have fired, but not hit

        player.ComeOut();
        player.Until("an enemy hits who stands there", 15, () => Player.Unit.Get<ecs.Health>().Current < 100);
        player.Step();
        Assert.Equal((int)Player.Unit.Get<ecs.Health>().Current, Player.Number("PlayerWindow", "Health/Number"));
        player.Hide();

        Reload(player, full);
        Win(player);
        CheckResult(player);
    }

    static void Reload(Player player, int full)
    {
        player.Until("in cover", 5, () => Player.State(Player.Unit) == "cover");
        player.ComeOut();
        player.Until("shots leave the magazine", 5, () => Player.Number("PlayerWindow", Pistol) < full - 1);
        player.Hide();
        player.Press("PlayerWindow", "Reload/Button");
        player.Until("the bar runs", 1, () => Player.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveInScene);
        Assert.False(Player.Find("PlayerWindow", "Reload/Button").Object.ActiveInScene);
        player.Until("the magazine is full", 5, () => Player.Number("PlayerWindow", Pistol) == full);

        player.Press("PlayerWindow", "Weapons/Strip/WeaponItemView2");
        player.Until("the rifle is in the hand", 1, () => Player.Unit.Get<ecs.ActiveWeapon>().Slot == EnumUnitEquipmentSlot.WEAPON_2);
    }

    static void Win(Player player)
    {
        player.Until("all enemies are beaten", 150, () => !Player.Sees("PlayerWindow"), () => player.Fight());
        if (player.IsDown)
            player.Hide();
        player.Until("the level is won", 10, () => Player.Sees("WinWindow"));
    }

    /// <summary>What the window shows has been given already: the loot of the level, and the money of new stars.</summary>
    static void CheckResult(Player player)
    {
        player.Until("the buttons", 20, () => Player.Find("WinWindow", "Next").Object.ActiveInScene);
        Assert.Equal("4/4", Player.Text("WinWindow", "Card/Task1/Result"));
        Assert.InRange(Money, 40u, 61u + 45u);
    }

    static void LoseLevelTwo(Player player)
    {
        player.Press("WinWindow", "Next");
        player.Until("the next level", 15, InLevel, () => Assert.False(Player.Sees("MainWindow")));
        Assert.Equal("Yard2", Scenes.Active.Name);
        player.Until("death", 90, () => !Player.Unit.Get<ecs.Health>().IsAlive, () =>
        {
            if (Player.State(Player.Unit) == "cover")
                player.ComeOut();
        });
        player.Hide();
        player.Until("the level is lost", 10, () => Player.Sees("LoseWindow"));
    }
}
