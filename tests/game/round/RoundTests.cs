using System.Globalization;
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
            OpenChest(player);
            player.Press("WinWindow", "Map", 20);
            player.Until("the menu", 10, () => Player.Sees("MainWindow") && !Player.Sees("WinWindow"));
            Assert.False(G.ECS!.Has(EnumWorld.LEVEL));
            player.Press("ProfileUpWindow", "Take");                // two levels won: the profile has risen
            player.Wait(2);
            string rest = Rest();
            LeaveLevel(player);
            Assert.Equal(rest, Rest());
            (money, stars, energy) = (Money, Stars, Player.Number("StockCountersWindow", "Energy/Number"));
            Assert.True(stars > 0);
            player.Quit();
        }
        Assert.Equal(["game.dat"], Directory.GetFiles(Path.Combine(folder, "data")).Select(Path.GetFileName));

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

    /// <summary>What scripts hold while the menu waits; a level must leave nothing behind.</summary>
    static string Rest() => $"{G.VM.PoolReport()}, entities {G.ECS!.Get(EnumWorld.GAME).World.EntityCount}";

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
        player.Until("the first enemies are in their cover", 20, () => Player.Enemies is { Count: 3 } all && all.TrueForAll(one => Player.State(one) != "run"));
        player.Wait(6);
        Assert.Equal("cover", Player.State(Player.Unit));
        Assert.Equal(100, Player.Number("PlayerWindow", "Health/Number"));  // they have fired, but not hit

        player.ComeOut();
        player.Until("an enemy hits who stands there", 15, () => Player.Unit.Get<ecs.Health>().Current < 100);
        player.Step();
        Assert.Equal((int)Player.Unit.Get<ecs.Health>().Current, Player.Number("PlayerWindow", "Health/Number"));
        player.Hide();

        Reload(player, full);
        HitSomebody(player);
        Win(player);
        CheckResult(player);
    }

    static void LeaveLevel(Player player)
    {
        player.Press("MainWindow", "Pages/Content/Level/Card/Play");
        player.Until("the third level", 15, InLevel);
        Assert.Equal("Yard3", Scenes.Active.Name);
        player.Wait(5);
        player.Press("LevelPauseWindow", "Pause");
        player.Press("LevelPauseWindow", "Panel/Card/Map");
        player.Until("the menu", 10, () => Player.Sees("MainWindow"));
        player.Wait(2);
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

    /// <summary>A hit shows its number in the same frame; a deadly one in the head says so besides.</summary>
    static void HitSomebody(Player player)
    {
        var seen = new HashSet<string>();
        float health = Health();
        player.Until("an enemy falls by a shot in the head", 60, () => seen.Contains("Headshot"), () =>
        {
            var texts = Scenes.FindAll<FloatTextUIItem>().Select(item => item.GetComponentInChildren<Label>()!.Text.Split(' ')[0]).ToList();
            if (Health() < health)
                Assert.NotEmpty(texts);
            health = Health();
            seen.UnionWith(texts);
            player.Fight();
        });
        int[] numbers = [.. seen.Where(text => int.TryParse(text, out _)).Select(int.Parse)];
        var rifle = G.Configs.Get<ProtoWeapon>("@weapons/rifle").level_stats[0];
        Assert.NotEmpty(numbers);
        Assert.All(numbers, number => Assert.True(number >= rifle.damage_min, $"{number} is less than the rifle does"));

        static float Health() => Player.Enemies.Sum(enemy => enemy.Get<ecs.Health>().Current);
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
        Assert.Equal("12/12", Player.Text("WinWindow", "Card/Task1/Result"));
        Assert.Equal((int)Money, int.Parse(Player.Find("WinWindow", "Card/Rewards").GetComponentInChildren<Label>()!.Text, CultureInfo.InvariantCulture));
        var level = Save.Progress.Locations[0].GetLevel(G.Configs.Get<ConfLevel>("@levels/yard_1").id)!;
        uint ofStars = (level.StarOne ? level.Conf.star_1_reward : 0) + (level.StarTwo ? level.Conf.star_2_reward : 0) + (level.StarThree ? level.Conf.star_3_reward : 0);
        Assert.True(level.StarOne);
        Assert.InRange(Money - ofStars, 40u, 60u);
    }

    /// <summary>Two levels fill the first chest, which then opens by itself.</summary>
    static void OpenChest(Player player)
    {
        player.Until("the chest", 10, () => Player.Sees("ChestsOpenWindow"));
        long tokens = G.Character.Inventory.GetTotalAmount(EnumStock.UPGRADE_TOKEN);
        Assert.True(tokens >= 3);
        while (!Player.Find("ChestsOpenWindow", "Claim").Object.ActiveInScene)
        {
            player.Wait(0.5f);
            player.Press("ChestsOpenWindow", "Next");
        }
        player.Press("ChestsOpenWindow", "Claim");
    }

    static void LoseLevelTwo(Player player)
    {
        player.Press("WinWindow", "Next");
        player.Until("the next level", 15, InLevel, () => Assert.False(Player.Sees("MainWindow")));
        Assert.Equal("Yard2", Scenes.Active.Name);
        player.Until("death", 200, () => !Player.Unit.Get<ecs.Health>().IsAlive, () =>
        {
            if (Player.State(Player.Unit) == "cover")
                player.ComeOut();
        });
        player.Hide();
        player.Until("the level is lost", 10, () => Player.Sees("LoseWindow"));
    }
}
