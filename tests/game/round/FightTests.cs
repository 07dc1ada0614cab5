using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Every level of the campaign, played by a person who goes by the picture.</summary>
public class FightTests
{
    const float LongestLevel = 300;

    [Fact]
    public void Nobody_walks_or_falls_into_walls_or_gets_lost_and_every_hit_that_is_seen_counts()
    {
        var faults = new List<string>();
        int played = 0;
        Parallel.For(1, 100, new() { MaxDegreeOfParallelism = 2 }, (level, rest) =>
        {
            string folder = Directory.CreateTempSubdirectory("fight").FullName;
            var (referee, watch) = (new Referee(), new BodyWatch());
            using (var driver = new GameDriver(folder, seed: level))
            {
                if (!driver.Begin(level))
                {
                    rest.Break();
                    return;
                }
                Host.Current.Draw = watch.Look;
                var person = new HumanBot(driver, level);
                for (float seconds = 0; GameDriver.Sees("PlayerWindow") && seconds < LongestLevel; seconds += GameDriver.Frame)
                {
                    person.Fight();
                    referee.Before();
                    driver.Step();
                    referee.After();
                }
                Host.Current.Draw = null;
            }
            Directory.Delete(folder, recursive: true);
            lock (faults)
            {
                played++;
                faults.AddRange(referee.Faults.Concat(watch.Faults).Select(fault => $"Level {level}: {fault}"));
            }
        });
        Assert.True(faults.Count == 0, string.Join('\n', faults));
        Assert.True(played >= 11);
    }

    [Fact]
    public void Whoever_falls_on_his_way_lies_there_and_goes_on_when_he_has_got_up()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        driver.Begin(1);
        driver.Until("he runs", 5, static () => GameDriver.State(GameDriver.Unit) == "run");
        driver.Wait(0.3f);
        GameDriver.Level.NewEntity().Set(new ecs.DamageEvent { receiver = GameDriver.Unit, inflictor = GameDriver.Unit, data = new() { Amount = 100000 } });
        driver.Wait(0.1f);
        var fell = GameDriver.Unit.Get<ecs.TRS>().pos;
        driver.Until("the offer", 3, static () => GameDriver.Sees("ReviveWindow"));
        Assert.Equal(fell, GameDriver.Unit.Get<ecs.TRS>().pos);
        GameEventsService.MakeEvent("Revive_Accept");
        driver.Until("he hides", 8, static () => GameDriver.Unit.Get<ecs.CurrentCover>().InCover);
        var unit = GameDriver.Unit;
        Assert.InRange(Vector3.Distance(unit.Get<ecs.TRS>().pos, unit.Get<ecs.CurrentCover>().Entity.Get<ecs.TRS>().pos), 0, 0.1f);
        Assert.InRange(Vector3.Distance(unit.Get<ecs.TRS>().pos, unit.Get<ecs.UnitView>().Model!.Transform.Position), 0, 0.1f);
    }

    [Fact]
    public void Whoever_runs_the_game_can_make_enemies_tougher()
    {
        Assert.Equal(1.5f * HealthOfTheFirst(""), HealthOfTheFirst("GameDifficulty = 2"), 0.01f);

        static float HealthOfTheFirst(string remote)
        {
            string folder = Directory.CreateTempSubdirectory("fight").FullName;
            File.WriteAllText(Path.Combine(folder, "remote.settings"), remote);
            using var driver = new GameDriver(folder);
            driver.Begin(1);
            driver.Until("an enemy with a bar", 20, static () => GameDriver.Enemies.Exists(static enemy => enemy.Has<ecs.HealthView>()));
            return GameDriver.Enemies.Find(static enemy => enemy.Has<ecs.HealthView>()).Get<ecs.Health>().Max;
        }
    }

    [Fact]
    public void A_helmet_flies_to_the_player_who_wins_it_and_is_given_once()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        driver.Prepare = () =>
        {
            foreach (var item in G.Configs.Get<ConfLootSheet>(WorldNavigator.Levels[1].reward_loot_table).items)
                if (item.type == EnumLootType.EQUIPMENT)
                    item.drop_chance = 100;
        };
        driver.Begin(2);
        int helmets = Helmets(), flying = 0;
        driver.Until("the level is won", 200, () => GameDriver.Sees("WinWindow"), () =>
        {
            if (GameDriver.Sees("PlayerWindow"))
                driver.Fight();
            else if (driver.IsDown)
                driver.Hide();
            flying = Math.Max(flying, Scenes.FindAll<DropLoot>().Count);
        });
        Assert.Equal(2, flying);                                 // and a vest
        Assert.Empty(Scenes.FindAll<DropLoot>());
        Assert.Equal(helmets + 1, Helmets());

        static int Helmets() => G.Character.Inventory.GetAllItems().Count(static item => item.Conf?.strid == "@outfits/helmet/tier_1");
    }

    /// <summary>What scripts remember outlives a level.</summary>
    [Fact]
    public void Whoever_has_left_the_duel_with_the_sight_in_his_hands_has_it_the_next_time_too()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        Assert.True(driver.Begin(23));
        driver.Until("the sight", 60, HasSight, Stand);
        Leave(driver);
        driver.Press("MainWindow", "Pages/Content/Level/Card/Play");
        driver.Press("BossDescriptionWindow", "Card/Close");
        driver.Until("the level", 15, static () => GameDriver.Sees("PlayerWindow") && !GameDriver.Sees("LoadLevelWindow"));
        driver.Until("the sight", 60, HasSight, Stand);

        static bool HasSight() => GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity is { IsAlive: true } weapon
            && weapon.Get<ecs.Weapon>().Proto!.strid == "@weapons/sniper_rifle/tier_1";
        static void Stand() => GameDriver.Unit.Get<ecs.Health>().Current = 100;
    }

    [Fact]
    public void The_helicopter_of_a_level_that_was_left_is_not_heard_in_the_menu()
    {
        using var driver = new GameDriver(Directory.CreateTempSubdirectory("fight").FullName);
        Assert.True(driver.Begin(18));
        driver.Until("Kestrel", 20, static () => Sound.IsPlaying("rotor"));
        Leave(driver);
        Assert.False(Sound.IsPlaying("rotor"));
    }

    static void Leave(GameDriver driver)
    {
        driver.Press("LevelPauseWindow", "Pause");
        driver.Press("LevelPauseWindow", "Panel/Card/Map");
        driver.Until("the menu", 10, static () => GameDriver.Sees("MainWindow"));
        driver.Wait(2);
    }
}
