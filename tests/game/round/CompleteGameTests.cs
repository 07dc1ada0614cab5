using System.Globalization;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;
using Korvel.Vosk.Outside;

namespace Korvel.Vosk.Tests;

public class CompleteGameTests
{
    const string Rifle = "Weapons/Strip/WeaponItemView1", Pistol = "Weapons/Strip/WeaponItemView2", Clip = "/Numbers/Count";

    /// <summary>Records what the game reports about levels and operations to its analytics and attribution services.</summary>
    internal sealed class Counter : IAnalyticsService, IAttribution
    {
        public event Action<AttributionData?>? Changed { add { } remove { } }

        public List<string> Heard { get; } = [];

        public bool HandsDataOn => false;

        public void Report(string name, IReadOnlyDictionary<string, object?> parameters) =>
            Heard.AddRange(parameters.Where(_ => name is "Level" or "Operation").Select(pair => $"{pair.Key} {pair.Value}"));

        public void Start(AttributionConfig config) { }

        public void Track(string eventToken) => Heard.Add(eventToken);
    }

    static uint Money => (uint)G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);

    [Fact]
    public void A_player_can_win_and_lose_levels_and_continue_after_the_next_start()
    {
        string folder = Directory.CreateTempSubdirectory("round").FullName;
        uint money;
        int stars, energy;
        using (var driver = new GameDriver(folder))
        {
            var heard = new HashSet<string>();
            AudioOutput.Current.Heard = sound => heard.Add(sound);
            var counter = new Counter();
            OutsideServices.Current.AppMetrics = counter;
            Begin(driver);
            PlayLevelOne(driver);
            Assert.Empty(((string[])["bgm_menu", "bgm_fight", "bgm_attack", "button_click", "shot_rifle", "hit_head", "enemy_down", "enemy_aims",
                "enemy_rifle", "near_miss", "reload", "reload_in", "reload_ready", "step", "rewards_window"]).Except(heard));
            LoseLevelTwo(driver);

            driver.Press("LoseWindow", "Restart");
            driver.Until("the same level begins again", 15, GameDriver.IsInLevel);
            Assert.Equal("Yard2", Scenes.Active.Name);
            Win(driver);
            OpenChest(driver);
            Save.Tutorial.AddCompleted("FreeImprovement");              // otherwise, the arsenal's lesson would be waiting at only one of the two counts below
            driver.Press("WinWindow", "Arsenal", 20);
            driver.Until("the arsenal", 10, () => UI.GetWindow<MainWindow>()?.GetActiveScreen() == 1 && !GameDriver.Sees("WinWindow"));
            Assert.False(G.ECS!.Has(EnumWorld.LEVEL));
            driver.Wait(2);
            driver.Press("MainWindow", "Menu/Campaign");
            driver.Wait(1);
            string rest = CountInMemory();
            LeaveLevel(driver);
            Assert.Equal(rest, CountInMemory());
            Assert.Equal("start 1, win 1, start 2, loss 2, start 2, win 2, start 3", string.Join(", ", counter.Heard));
            money = Money;
            stars = Stars;
            energy = GameDriver.Number("StockCountersWindow", "Energy/Number");
            Assert.True(stars > 0);
            driver.Quit();
        }
        Assert.Equal(["game.dat", "game.dat.copy", "installation", "running"], Directory.GetFiles(Path.Combine(folder, "data")).Select(Path.GetFileName).Order());

        using (var driver = new GameDriver(folder))
        {
            driver.Until("the menu", 10, () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible, () => Assert.False(GameDriver.Sees("GDPRWindow")));
            driver.Wait(1);
            Assert.Equal((money, stars), (Money, Stars));
            Assert.InRange(GameDriver.Number("StockCountersWindow", "Energy/Number"), energy, energy + 1);
            driver.Play();
        }
    }

    [Fact]
    public void The_start_of_the_tenth_level_is_reported_as_a_milestone()
    {
        string folder = Directory.CreateTempSubdirectory("round").FullName;
        File.WriteAllText(Path.Combine(folder, LocalSettings.ServicesFile), "Attribution.level_start_10 = tenth");
        using var driver = new GameDriver(folder);
        var counter = new Counter();
        OutsideServices.Current.Attribution = counter;
        driver.Begin(10);
        Assert.Single(counter.Heard, "tenth");
    }

    /// <summary>Counts script values and entities, to find out whether a level has released everything that it created.</summary>
    static string CountInMemory() => $"{G.VM.PoolReport()}, entities {G.ECS!.Get(EnumWorld.GAME).World.EntityCount}";

    static int Stars => Save.Progress.Locations.Sum(location => location.GetStars());

    /// <summary>In the first two of these levels, more enemies can appear than the player has to beat for the first star.</summary>
    [Theory]
    [InlineData("yard_6")]
    [InlineData("river_3")]
    [InlineData("deep_4")]
    public void The_goal_above_a_fight_shows_the_target_of_the_first_star(string level)
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin(level));
        driver.Until("the short form of the goal", 10, static () => Scenes.FindFirst<GoalSmallView>() is { Object.ActiveInScene: true });
        Assert.Equal($"0 <color=#9DB4C2>/ {G.Configs.Get<ConfLevel>("@levels/" + level).star_1_value}</color>", Scenes.FindFirst<GoalSmallView>()!.GetComponentInChildren<Label>()!.Text);
    }

    /// <summary>Agrees at the first start that the game may collect data, and waits for the menu.</summary>
    internal static void Begin(GameDriver driver)
    {
        driver.Press("GDPRWindow", "Card/Accept");
        driver.Until("the menu", 10, () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
        Assert.Equal("game", Scenes.Active.Name);
        Assert.Equal(1, UI.CanvasGroup.Alpha);
        Assert.Equal(85, GameDriver.Number("StockCountersWindow", "Energy/Number"));
        Promote();
    }

    /// <summary>Gives the player the next profile level now, so that its window does not interrupt the test later.</summary>
    internal static void Promote()
    {
        G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, (uint)G.Character.GetRequiredExpForLevel()));
        Assert.Equal(1, G.Character.UpdateProfileLevel());
        G.Character.RememberRewardedLevel();
    }

    static void PlayLevelOne(GameDriver driver)
    {
        driver.Play();
        Assert.False(G.ECS!.Has(EnumWorld.MENU));
        Assert.Equal("Yard1", Scenes.Active.Name);
        Assert.Equal(80, G.Character.Inventory.GetTotalAmount(EnumStock.ENERGY));

        int full = GameDriver.Number("PlayerWindow", Rifle + Clip);
        driver.Until("the first enemy is in cover", 20, () => GameDriver.Enemies is [var first] && GameDriver.State(first) != "run");
        driver.Wait(6);
        Assert.Equal("cover", GameDriver.State(GameDriver.Unit));
        Assert.Equal(100, GameDriver.Number("PlayerWindow", "Health/Number"));  // the enemy has fired, but not hit

        driver.ComeOut();
        driver.Until("an enemy hits the player out of cover", 150, () => GameDriver.Unit.Get<ecs.Health>().Current < 100);
        driver.Step();
        Assert.Equal((int)GameDriver.Unit.Get<ecs.Health>().Current, GameDriver.Number("PlayerWindow", "Health/Number"));
        driver.Hide();

        Reload(driver, full);
        HitEnemies(driver);
        Win(driver);
        CheckResult(driver);
    }

    static void LeaveLevel(GameDriver driver)
    {
        driver.Play();
        Assert.EndsWith("/" + Scenes.Active.Name, G.Configs.All<ConfLevel>().Single(static level => level.level_id == 3).prefab);
        driver.Wait(5);
        driver.LeaveForMenu();
    }

    static void Reload(GameDriver driver, int full)
    {
        driver.Until("the player is in cover", 5, () => GameDriver.State(GameDriver.Unit) == "cover");
        if (GameDriver.Number("PlayerWindow", Rifle + Clip) == 0)
            driver.Until("an empty magazine fills by itself", 5, () => GameDriver.Number("PlayerWindow", Rifle + Clip) == full);
        driver.ComeOut();
        driver.Until("shots leave the magazine", 5, () => GameDriver.Number("PlayerWindow", Rifle + Clip) < full - 1);
        driver.Hide();
        driver.Press("PlayerWindow", "Reload/Button");
        driver.Until("the reload bar appears", 1, () => GameDriver.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveInScene);
        Assert.False(GameDriver.Find("PlayerWindow", "Reload/Button").Object.ActiveInScene);
        driver.Until("the magazine is full", 5, () => GameDriver.Number("PlayerWindow", Rifle + Clip) == full);
        driver.Wait(0.2f);                          // in cover, a weapon reloads automatically, but not if its magazine is full
        Assert.False(GameDriver.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveInScene);

        Take(Pistol, EnumUnitEquipmentSlot.WEAPON_1);
        Take(Rifle, EnumUnitEquipmentSlot.WEAPON_2);

        void Take(string button, EnumUnitEquipmentSlot slot)
        {
            driver.Press("PlayerWindow", button);
            driver.Until("the player holds the weapon", 1, () => GameDriver.Unit.Get<ecs.ActiveWeapon>().Slot == slot);
        }
    }

    /// <summary>Checks that each hit shows its damage in the same frame, and a deadly head shot also the word HEADSHOT.</summary>
    static void HitEnemies(GameDriver driver)
    {
        var seen = new HashSet<string>();
        float health = Health();
        driver.Until("an enemy falls by a shot in the head", 60, () => seen.Contains("HEADSHOT"), () =>
        {
            var texts = Scenes.FindAll<FloatTextUIItem>().Select(item => item.GetComponentInChildren<Label>()!.Text.Split(' ')[0]).ToList();
            if (Health() < health)
                Assert.NotEmpty(texts);
            health = Health();
            seen.UnionWith(texts);
            driver.Fight();
        });
        int[] numbers = [.. seen.Where(text => int.TryParse(text, out _)).Select(int.Parse)];
        var rifle = G.Configs.Get<ProtoWeapon>("@weapons/rifle/tier_1").level_stats[0];
        Assert.NotEmpty(numbers);
        Assert.All(numbers, number => Assert.True(number >= rifle.damage_min, $"{number} is less than the damage of the rifle"));

        static float Health() => GameDriver.Enemies.Sum(enemy => enemy.Get<ecs.Health>().Current);
    }

    internal static void Win(GameDriver driver)
    {
        driver.Until("all enemies are beaten", 150, () => !GameDriver.Sees("PlayerWindow"),
            () => driver.Fight(GameDriver.Enemies.Count % 2 == 0 ? "Chest" : "Head"));
        if (driver.IsDown)
            driver.Hide();
        driver.Step();
        // The pause button must be hidden, because a player who left the level now would lose his victory.
        driver.Until("the level is won", 10, () => GameDriver.Sees("WinWindow"), () => Assert.False(GameDriver.Sees("LevelPauseWindow")));
    }

    /// <summary>Checks that the player already owns what the window shows: the loot of the level and the coins for new stars.</summary>
    static void CheckResult(GameDriver driver)
    {
        driver.Until("the exit buttons", 20, () => GameDriver.Find("WinWindow", "Next").Object.ActiveInScene);
        uint all = G.Configs.Get<ConfLevel>("@levels/yard_1").star_1_value;
        Assert.Equal($"{all}/{all}", GameDriver.Text("WinWindow", "Card/Task1/Result"));
        Assert.Equal((int)Money, int.Parse(GameDriver.Find("WinWindow", "Card/Rewards").GetComponentInChildren<Label>()!.Text, CultureInfo.InvariantCulture));
        var level = Save.Progress.Locations[0].GetLevel(G.Configs.Get<ConfLevel>("@levels/yard_1").id)!;
        uint ofStars = (level.StarOne ? level.Conf.star_1_reward : 0) + (level.StarTwo ? level.Conf.star_2_reward : 0) + (level.StarThree ? level.Conf.star_3_reward : 0);
        Assert.True(level.StarOne);
        Assert.InRange(Money - ofStars, 40u, 79u);           // up to 60 from the level, and a coin from most enemies
    }

    /// <summary>Takes the rewards of the first chest, which opens by itself after two levels.</summary>
    static void OpenChest(GameDriver driver)
    {
        driver.Until("the chest", 10, () => GameDriver.Sees("ChestsOpenWindow"));
        long tokens = G.Character.Inventory.GetTotalAmount(EnumStock.UPGRADE_TOKEN);
        Assert.True(tokens >= 3);
        while (!GameDriver.Find("ChestsOpenWindow", "Claim").Object.ActiveInScene)
        {
            driver.Wait(0.5f);
            driver.Press("ChestsOpenWindow", "Next");
        }
        Assert.Contains(G.Character.Inventory.GetAllItems(), static item => item.OutfitEquipment != null);
        driver.Press("ChestsOpenWindow", "Claim");
    }

    static void LoseLevelTwo(GameDriver driver)
    {
        driver.Press("WinWindow", "Next");
        driver.Until("the next level", 15, GameDriver.IsInLevel, () => Assert.False(GameDriver.Sees("MainWindow")));
        Assert.Equal("Yard2", Scenes.Active.Name);
        GameDriver.Unit.Get<ecs.Health>().Current = 20;          // low, so that the enemies that are left can beat the player
        driver.Until("the player falls", 400, () => !GameDriver.Unit.Get<ecs.Health>().IsAlive, () =>
        {
            if (GameDriver.State(GameDriver.Unit) == "cover")
                driver.ComeOut();
            ref var health = ref GameDriver.Unit.Get<ecs.Health>();
            health.Current = MathF.Min(health.Current, 1);          // so that the next hit beats the player
        });
        driver.Hide();
        driver.Until("the level is lost", 15, () => GameDriver.Sees("LoseWindow"));
    }
}
