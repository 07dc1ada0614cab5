using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using Korvel.Vosk.Outside;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Operations (fights against waves of enemies), from their card in the menu to their reward.</summary>
public class OperationTests
{
    [Theory]
    [InlineData("DeadCalm", "dead_calm", 1, 200)]
    [InlineData("LongWatch", "long_watch", 2, 260)]
    [InlineData("HoldTheMast", "hold_the_mast", 2, 320)]
    public void An_operation_lends_a_weapon_and_pays_in_full_only_the_first_time(string name, string config, int number, int coins)
    {
        string folder = Directory.CreateTempSubdirectory("operation").FullName, closed = "";
        using var driver = new GameDriver(folder);
        var counter = new CompleteGameTests.Counter();
        OutsideServices.Current.AppMetrics = counter;
        CompleteGameTests.Begin(driver);
        for (int i = 0; i < WorldNavigator.Levels.Count; i++)
            Save.Progress.SetCompleted(WorldNavigator.Locations.Find(location => i <= location.finish_level_index)!.id, WorldNavigator.Levels[i].id, true);
        G.Configs.Get<ConfSpecialOperation>("@operations/" + config).require_level = G.Configs.Get<ConfSpecialOperation>("@operations/dead_calm").require_level;
        string own = string.Join(' ', G.Character.Equipment.Slots.Select(static slot => slot.Item.ProtoId));
        for (int time = 0; time < 2; time++)
        {
            driver.Wait(1.5f);
            driver.Press("MainWindow", "Menu/Operations");
            Assert.EndsWith($" {(time == 0 ? coins : coins / 4)}", GameDriver.Text("MainWindow", $"Pages/Content/Operations/List/Cards/{name}/Pay/Coins"), StringComparison.Ordinal);
            long before = G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);
            driver.Press("MainWindow", $"Pages/Content/Operations/List/Cards/{name}/PlayOperationButton_{number}");
            driver.Until("the name of the operation", 2, () => GameDriver.Sees("LoadLevelWindow") && GameDriver.Text("LoadLevelWindow", "Title") == Localization.Translate("Operations/" + name));
            driver.Until("the operation", 15, static () => GameDriver.Sees("OperationWindow") && !GameDriver.Sees("LoadLevelWindow"));
            driver.Until("the seventh wave", 400, () => GameDriver.Text("OperationWindow", "Goal/Header").EndsWith(" 7", StringComparison.Ordinal), () =>
            {
                HealPlayerAndCover();
                driver.Fight();
            });
            closed = closed.Length > 0 ? closed : SavedRewardTests.CopyFolder(folder);
            driver.Hide();
            driver.Press("LevelPauseWindow", "Pause");
            driver.Press("LevelPauseWindow", "Panel/Card/Map");          // leaves without a confirmation, because the operation is won
            driver.Until("the reward", 20, static () => GameDriver.Sees("RewardOpenWindow"));
            long paid = G.Character.Inventory.GetTotalAmount(EnumStock.MONEY) - before;
            Assert.Equal(time == 0 ? coins : coins / 4, paid);
            Assert.Equal(own, string.Join(' ', G.Character.Equipment.Slots.Select(static slot => slot.Item.ProtoId)));
            driver.Until("the menu", 20, () =>
            {
                if (GameDriver.Sees("RewardOpenWindow"))
                    driver.Touch(GameDriver.Find("RewardOpenWindow", "Next"));
                return GameDriver.Sees("MainWindow") && !GameDriver.Sees("RewardOpenWindow");
            });
        }
        Assert.Equal(6, G.LMemory.GetOrInt(new("Operation" + name), 0));
        string[] once = [$"start @operations/{config}", $"win @operations/{config}"];
        Assert.Equal([.. once, .. once], counter.Heard);
        driver.Dispose();

        // The game was closed after the victory, before it gave the reward. The next start gives it, and the one after that does not.
        for (int start = 0; start < 2; start++)
            using (var later = new GameDriver(closed))
            {
                later.Until("the menu", 20, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
                later.Wait(1);
                Assert.Equal((start == 0, coins), (GameDriver.Sees("RewardOpenWindow"), G.Character.Inventory.GetTotalAmount(EnumStock.MONEY)));
            }
    }

    [Fact]
    public void A_lost_operation_names_the_enemy_who_won_and_can_be_tried_again()
    {
        using var driver = new GameDriver();
        var counter = new CompleteGameTests.Counter();
        OutsideServices.Current.AppMetrics = counter;
        driver.BeginOperation("DeadCalm", next: "town_3");
        uint energy = EnergyHelper.GetCurrentEnergy();
        foreach (string answer in (string[])["Restart", "Ways/Map"])
        {
            driver.Until("enemies", 15, static () => GameDriver.Enemies.Count > 0);
            var killer = GameDriver.Enemies[0];
            string name = Localization.Translate(killer.Get<ecs.Unit>().proto!.name);
            new ConfQuill { module = "goals", fn = "goals.HurtBy" }.Execute(killer.ToVal(G.VM)).Release();
            GameDriver.Strike(GameDriver.Unit, by: killer);
            driver.Until("the defeat", 10, static () => GameDriver.Sees("LoseWindow"), static () => Assert.False(GameDriver.Sees("ReviveWindow")));
            Assert.Equal(("DEAD CALM · WAVE 1 / 6", name), (GameDriver.Text("LoseWindow", "Place"), GameDriver.Text("LoseWindow", "Card/Who")));
            driver.Press("LoseWindow", answer);
            if (answer == "Restart")
                driver.Until("the next try", 20, static () => GameDriver.Sees("OperationWindow") && !GameDriver.Sees("LoadLevelWindow"), static () => Assert.False(GameDriver.Sees("MainWindow")));
        }
        driver.Until("the menu", 20, static () => GameDriver.Sees("MainWindow"));
        driver.Wait(2);
        Assert.False(GameDriver.Sees("RewardOpenWindow"));
        Assert.Equal((0, 3), (G.Character.Inventory.GetTotalAmount(EnumStock.MONEY), UI.GetWindow<MainWindow>()!.GetActiveScreen()));
        Assert.Equal(energy - 5, EnergyHelper.GetCurrentEnergy());
        string[] once = ["start @operations/dead_calm", "loss @operations/dead_calm"];
        Assert.Equal([.. once, .. once], counter.Heard);
    }

    [Fact]
    public void A_medkit_repairs_the_cover_in_Hold_the_Mast_where_the_player_has_no_health()
    {
        using var driver = new GameDriver();
        driver.BeginOperation("HoldTheMast");
        driver.Until("the player is in cover", 10, static () => GameDriver.State(GameDriver.Unit) == "cover" && GameDriver.Sees("BoostersWindow"));
        var cover = GameDriver.Unit.Get<ecs.CurrentCover>().Entity;
        cover.Get<ecs.Health>().Current = 40;
        GameDriver.Unit.Get<ecs.Stamina>().current = 60;
        driver.Wait(0.2f);
        GameEventsService.MakeEvent("BoosterActivated", (int)G.Configs.Get<ProtoAbility>("@abilities/medkit").id);
        driver.Until("the cover is repaired", 1, () => cover.Get<ecs.Health>().Current >= 50);
    }

    [Theory]
    [InlineData("DeadCalm")]
    [InlineData("LongWatch")]
    [InlineData("HoldTheMast")]
    public void A_player_who_only_hides_loses_every_operation(string card)
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("operation").FullName);
        driver.BeginOperation(card);
        driver.Until("the defeat", 150, static () => GameDriver.Sees("LoseWindow"));
    }

    /// <summary>The player's cover breaks while the script waits to send another enemy. The operation must end anyway.</summary>
    [Fact]
    public void Hold_the_Mast_is_lost_with_its_cover_even_if_the_player_never_fires()
    {
        using var driver = new GameDriver();
        driver.BeginOperation("HoldTheMast");
        driver.Wait(30);
        GameDriver.Unit.Get<ecs.CurrentCover>().Entity.Get<ecs.Health>().Current = 0;
        driver.Until("the defeat", 10, static () => GameDriver.Sees("LoseWindow"));
        Assert.Equal(Localization.Translate("Operations/HoldTheMast/Rule"), GameDriver.Text("LoseWindow", "Card/Hint"));
        Assert.Contains(GameDriver.Text("LoseWindow", "Card/Who"), new[] { Localization.Translate("Characters/Gunner"), Localization.Translate("Characters/Heavy") });
    }

    [Fact]
    public void Enemies_jump_from_roof_to_roof_at_the_mast()
    {
        const float Roof = 2.95f, Middle = 0.4f;    // height of the roofs, and the x coordinate halfway between them
        using var driver = new GameDriver();
        driver.BeginOperation("HoldTheMast");
        var heights = new List<float>();
        driver.Until("an enemy between the roofs", 120, () => heights.Count > 10, () =>
        {
            HealPlayerAndCover();
            driver.Fight();
            heights.AddRange(GameDriver.Enemies.Select(static enemy => enemy.Get<ecs.TRS>().pos)
                .Where(static at => at.Y > Roof - 0.1f && MathF.Abs(at.X - Middle) < 0.4f).Select(static at => at.Y));
        });
        Assert.All(heights, static height => Assert.InRange(height, Roof + 0.3f, Roof + 2));
    }

    [Fact]
    public void A_deadly_head_shot_fills_the_magazine_in_Dead_Calm()
    {
        using var driver = new GameDriver();
        driver.BeginOperation("DeadCalm");
        int clip = 0, frames = 100;                 // frames since the last shot; starts high, because there was no shot yet
        bool isFilled = false;
        driver.Until("the magazine is full again right after a shot", 60, () => isFilled, () =>
        {
            HealPlayerAndCover();
            driver.Fight();
            if (GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity is not { IsAlive: true } weapon)
                return;
            int now = weapon.Get<ecs.WeaponClip>().Current;
            frames = now < clip ? 0 : frames + 1;
            isFilled = now > clip && frames < 5;    // reloading takes longer than 5 frames, so the head shot has filled the magazine
            clip = now;
        });
    }

    [Fact]
    public void The_first_victory_is_announced_even_if_another_lesson_is_on_the_screen()
    {
        using var driver = new GameDriver();
        driver.BeginOperation("DeadCalm");
        driver.Until("the sixth wave", 200, static () => GameDriver.Text("OperationWindow", "Goal/Header").EndsWith("6 / 6", StringComparison.Ordinal), Beat);
        driver.Until("the last enemy", 60, static () => GameDriver.Text("OperationWindow", "Goal/Progress") == "1", Beat);
        new ConfQuill { module = "lessons", fn = "lessons.Read" }.Execute(Val.NewStr(G.VM, "Medkit")).Release();
        driver.Wait(0.5f);
        Beat();
        driver.Until("the announcement", 2, static () => GameDriver.Sees("TutorialWindow") && GameDriver.Text("TutorialWindow", "Place/Lesson/Text") == Localization.Translate("Teach/Won"));

        static void Beat()
        {
            HealPlayerAndCover();
            if (GameDriver.Enemies is [var enemy, ..])
                GameDriver.Strike(enemy);
        }
    }

    /// <summary>Restores the health of the player and of his cover, so that both last until the end of the test.</summary>
    static void HealPlayerAndCover()
    {
        foreach (var hurt in new[] { GameDriver.Unit, GameDriver.Unit.Get<ecs.CurrentCover>().Entity })
            if (hurt.TryGet(out ecs.Health health) && health.IsAlive)
                hurt.Get<ecs.Health>().Current = hurt.Get<ecs.Health>().Max;
    }
}
